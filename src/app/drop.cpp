// Carries out a drop: sends the new order. The service answers with the records that show it.
#include "app/shell.h"
#include "base/text.h"
#include "modals/actions.h"
#include "modals/requests.h"
#include "plugins/plugins.h"
#include "servers/rail.h"
#include "settings/server/answers.h"
#include "settings/settings.h"
#include "store/order.h"
#include "store/records.h"
#include "ui/scroll.h"

// Returns the rows as painted, but without the channels of a dragged category: they move with it.
static std::vector<DragSlot> rowsOf(const DragState& drag) {
    if (drag.kind == DRAG_ROLE) return g_roleSlots;
    if (drag.kind == DRAG_RAIL) return g_guildSlots;
    std::vector<DragSlot> rows = g_sideSlots;
    std::erase_if(rows, [&](const DragSlot& row) { return channelOf(row.id).parent == drag.id; });
    return rows;
}

// Returns the ids of the rows, with the dragged one where it was dropped.
static std::vector<long long> dropped(const std::vector<DragSlot>& rows, const DragState& drag) {
    std::vector<long long> ids;
    size_t at = 0;
    bool above = true;
    for (const DragSlot& row : rows) {
        if (row.id == drag.id) continue;
        ids.push_back(row.id);
        above = above && (row.top + row.bottom) / 2 <= drag.curY;
        at += above;
    }
    ids.insert(ids.begin() + at, drag.id);
    return ids;
}

static void dropServer(long long dragged, std::vector<long long> order) {
    if (!g_guilds.count(dragged)) return;
    for (long long gid : orderedGuilds()) // includes servers that have come since the last frame
        if (std::find(order.begin(), order.end(), gid) == order.end()) order.push_back(gid);
    saveGuildOrder(order);
}

static void dropRole(long long dragged, const std::vector<long long>& order) {
    auto role = g_roles.find(dragged);
    bool movable = std::ranges::count(g_roleSlots, dragged, &DragSlot::id); // I may have lost the permission meanwhile
    if (role != g_roles.end() && movable && onlineOrToast()) sendRoleOrder(role->second.gid, order);
}

// ---- channels ----

using Place = std::pair<long long, long long>; // a channel and its category, or 0. I may not see all categories

// A channel whose category I may not see is shown among those without a category.
static long long shownParent(const Place& place) { return g_channels.count(place.second) ? place.second : 0; }

static Pkt orderRequest(long long gid, const std::vector<Place>& places) {
    std::string text;
    for (auto [cid, parent] : places)
        text += (text.empty() ? "" : ",") + std::to_string(cid) + ":" + std::to_string(parent);
    return Pkt("channel_order").s("gid", gid).s("order", text);
}

static Pkt storedOrder(long long gid) {
    std::vector<Place> places;
    for (long long cid : orderedChannels(gid)) {
        const Channel& channel = channelOf(cid);
        places.push_back({cid, channel.kind == CH_CATEGORY ? 0 : channel.parent});
    }
    return orderRequest(gid, places);
}

// Returns the channels in the order of the last drop, even if the service has not confirmed it yet.
static std::vector<Place> channelPlaces(long long gid) {
    std::vector<Place> places;
    for (const std::string& item : splitOn(latest(storedOrder(gid)).g("order"), ',')) {
        long long cid = toI(item), parent = toI(item.substr(item.find(':') + 1));
        if (g_channels.count(cid)) places.push_back({cid, parent});
    }
    return places;
}

static long long parentIn(const std::vector<Place>& places, long long cid) {
    auto place = std::ranges::find(places, cid, &Place::first);
    return place == places.end() ? 0 : shownParent(*place);
}

// Returns the new order. `below`: the row below the place of the drop, or 0. A category takes its channels along, and
// is never inserted between those of another one.
static std::vector<Place> moveCategory(const std::vector<Place>& order, long long dragged, long long below) {
    std::vector<long long> categories;
    std::vector<Place> places;
    for (Place place : order) {
        if (channelOf(place.first).kind == CH_CATEGORY) {
            if (place.first != dragged) categories.push_back(place.first);
        } else if (!shownParent(place)) {
            places.push_back(place);
        }
    }
    auto at = categories.end();
    if (channelOf(below).kind == CH_CATEGORY) {
        at = std::find(categories.begin(), categories.end(), below);
    } else if (below && !parentIn(order, below)) {
        at = categories.begin(); // channels without a category stand above all categories
    } else if (below) {
        at = std::find(categories.begin(), categories.end(), parentIn(order, below));
        if (at != categories.end()) ++at; // after the category of that channel
    }
    categories.insert(at, dragged);

    for (long long category : categories) {
        places.push_back({category, 0});
        for (Place place : order)
            if (place.second == category) places.push_back(place);
    }
    return places;
}

// The same for a channel. It joins the category in which it was dropped.
static std::vector<Place> moveChannel(const std::vector<Place>& order, long long dragged, long long below) {
    std::vector<Place> places = order;
    const auto found = std::ranges::find(places, dragged, &Place::first);
    const Place old = found == places.end() ? Place() : *found;
    std::erase_if(places, [dragged](const Place& place) { return place.first == dragged; });
    auto at = below ? std::ranges::find(places, below, &Place::first) : places.end();
    long long parent = 0;
    if (below && channelOf(below).kind != CH_CATEGORY) {
        parent = parentIn(order, below);
    } else {
        for (auto above = at; above != places.begin() && !parent;) { // the category to which this place belongs
            --above;
            parent = channelOf(above->first).kind == CH_CATEGORY ? above->first : shownParent(*above);
        }
    }
    if (!parent && !shownParent(old)) parent = old.second; // stays in a category that I may not see
    places.insert(at, {dragged, parent});
    return places;
}

static void dropChannel(long long dragged, long long below, bool mayShow = false) {
    const bool gone = !g_channels.count(dragged) || (below && !g_channels.count(below)); // while the user was asked
    if (gone || !onlineOrToast()) return;
    const long long gid = channelOf(dragged).gid;
    const std::vector<Place> order = channelPlaces(gid);
    const auto move = channelOf(dragged).kind == CH_CATEGORY ? moveCategory : moveChannel;
    const std::vector<Place> places = move(order, dragged, below);
    const Channel& channel = channelOf(dragged);
    const long long category = std::ranges::find(places, dragged, &Place::first)->second;
    if (!mayShow && channel.kind != CH_CATEGORY && movingShows(channel, category))
        return askToShow(channel, [=] { dropChannel(dragged, below, true); });
    const Pkt wanted = orderRequest(gid, places);
    // The sidebar shows the stored order. If the last drop was lost with the connection, the user may repeat it.
    if (places != order || wanted.records != storedOrder(gid).records)
        sendWhole([gid] { return storedOrder(gid); }, wanted);
}

bool finishDrag(const DragState& drag) {
    if (drag.kind > DRAG_RAIL) { // a block of a plugin
        plFinishDrag(drag);
        return true;
    }
    const std::vector<DragSlot> rows = rowsOf(drag);
    std::vector<long long> order = dropped(rows, drag);
    if (std::ranges::equal(order, rows, {}, {}, &DragSlot::id)) return false;
    showDropped(drag.kind == DRAG_ROLE ? SCROLL_PANEL : drag.kind == DRAG_RAIL ? SCROLL_RAIL : SCROLL_SIDEBAR, drag.id);
    const auto below = std::next(std::ranges::find(order, drag.id));
    if (drag.kind == DRAG_ROLE) dropRole(drag.id, order);
    else if (drag.kind == DRAG_RAIL) dropServer(drag.id, order);
    else dropChannel(drag.id, below == order.end() ? 0 : *below);
    return true;
}
