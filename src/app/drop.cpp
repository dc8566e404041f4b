// What a drop means: the new order is sent, and the service answers with the records that show it.
#include "app/shell.h"
#include "base/text.h"
#include "plugins/plugins.h"
#include "servers/actions.h"
#include "servers/order.h"
#include "settings/server/answers.h"
#include "store/changes.h"
#include "store/records.h"

static int middle(const DragSlot& row) { return (row.top + row.bottom) / 2; }

// The ids as drawn, with the dragged one where it was dropped.
static std::vector<long long> dropped(const std::vector<DragSlot>& rows, const DragState& drag) {
    std::vector<long long> ids;
    size_t at = 0;
    bool above = true;
    for (const DragSlot& row : rows) {
        if (row.id == drag.id) continue;
        ids.push_back(row.id);
        above = above && middle(row) <= drag.curY;
        at += above;
    }
    ids.insert(ids.begin() + at, drag.id);
    return ids;
}

static void dropServer(const DragState& drag) {
    if (!g_guilds.count(drag.id)) return;
    std::vector<long long> order = dropped(g_guildSlots, drag);
    for (long long gid : orderedGuilds()) // those that were not drawn
        if (std::find(order.begin(), order.end(), gid) == order.end()) order.push_back(gid);
    saveGuildOrder(order);
}

static void dropRole(const DragState& drag) {
    auto role = g_roles.find(drag.id);
    bool movable = std::ranges::count(g_roleSlots, drag.id, &DragSlot::id); // the right may have gone on the way
    if (role == g_roles.end() || !movable || !onlineOrToast()) return;
    sendRoleOrder(role->second.gid, dropped(g_roleSlots, drag));
}

// ---- channels ----

using Place = std::pair<long long, long long>; // channel, its category or 0, also one that I may not see

// The row just below the drop point, 0 for none.
static long long rowBelow(const DragState& drag) {
    for (const DragSlot& row : g_sideSlots)
        if (row.id != drag.id && middle(row) > drag.curY) return row.id;
    return 0;
}

// A channel whose category is not known here stands among the loose ones.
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

// As the last drop has left them.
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

static std::vector<Place> moveCategory(const std::vector<Place>& order, long long dragged, long long target) {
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
    if (channelOf(target).kind == CH_CATEGORY) {
        at = std::find(categories.begin(), categories.end(), target);
    } else if (target && !parentIn(order, target)) {
        at = categories.begin(); // loose channels stand above all categories
    } else if (target) {
        at = std::find(categories.begin(), categories.end(), parentIn(order, target));
        if (at != categories.end()) ++at; // after the category that the target belongs to
    }
    categories.insert(at, dragged);

    for (long long category : categories) {
        places.push_back({category, 0});
        for (Place place : order)
            if (place.second == category) places.push_back(place);
    }
    return places;
}

static std::vector<Place> moveChannel(const std::vector<Place>& order, long long dragged, long long target) {
    std::vector<Place> places = order;
    const auto held = std::ranges::find(places, dragged, &Place::first);
    const Place old = held == places.end() ? Place() : *held;
    std::erase_if(places, [dragged](const Place& place) { return place.first == dragged; });
    auto at = target ? std::ranges::find(places, target, &Place::first) : places.end();
    long long parent = 0;
    if (target && channelOf(target).kind != CH_CATEGORY) {
        parent = parentIn(order, target);
    } else {
        for (auto above = at; above != places.begin() && !parent;) { // the category that ends here
            --above;
            parent = channelOf(above->first).kind == CH_CATEGORY ? above->first : shownParent(*above);
        }
    }
    if (!parent && !shownParent(old)) parent = old.second; // it was only moved among the loose ones
    places.insert(at, {dragged, parent});
    return places;
}

static void dropChannel(const DragState& drag) {
    if (!g_channels.count(drag.id) || !onlineOrToast()) return;
    const long long gid = channelOf(drag.id).gid, target = rowBelow(drag);
    const bool category = channelOf(drag.id).kind == CH_CATEGORY;
    const std::vector<Place> order = channelPlaces(gid);
    if (target && parentIn(order, target) == drag.id) return; // a category over its own channels: a click that slipped
    const std::vector<Place> places = (category ? moveCategory : moveChannel)(order, drag.id, target);
    if (category && places == order) return;
    sendWhole([gid] { return storedOrder(gid); }, orderRequest(gid, places));
}

void finishDrag(const DragState& drag) {
    switch (drag.kind) {
    case DRAG_ROLE: dropRole(drag); break;
    case DRAG_SIDEBAR: dropChannel(drag); break;
    case DRAG_RAIL: dropServer(drag); break;
    case DRAG_BLOCK:
    case DRAG_NEW_BLOCK: plFinishDrag(drag); break;
    }
}
