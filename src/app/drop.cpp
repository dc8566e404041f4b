// What a drop means: the new order is sent, and the service answers with the records that show it.
#include "app/shell.h"
#include "base/text.h"
#include "net/packet.h"
#include "net/session.h"
#include "plugins/plugins.h"
#include "servers/actions.h"
#include "servers/order.h"
#include "settings/server/answers.h"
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
    std::vector<long long> order = dropped(g_roleSlots, drag);
    showRoleOrder(order);
    g_net.send(Pkt{"role_order", {}}.s("gid", role->second.gid).s("rids", idsToCsv(order)));
}

// ---- channels ----

using Place = std::pair<long long, long long>; // channel, its category or 0

// The row just below the drop point, 0 for none.
static long long rowBelow(const DragState& drag) {
    for (const DragSlot& row : g_sideSlots)
        if (row.id != drag.id && middle(row) > drag.curY) return row.id;
    return 0;
}

// Of a channel whose category is gone, and of a category: 0.
static long long knownParent(long long cid) {
    const Channel& channel = channelOf(cid);
    return channel.kind != CH_CATEGORY && g_channels.count(channel.parent) ? channel.parent : 0;
}

static std::vector<Place> moveCategory(const std::vector<long long>& order, long long dragged, long long target) {
    std::vector<long long> categories;
    std::vector<Place> places;
    for (long long cid : order) {
        if (channelOf(cid).kind == CH_CATEGORY) {
            if (cid != dragged) categories.push_back(cid);
        } else if (!knownParent(cid)) {
            places.push_back({cid, 0});
        }
    }
    auto at = categories.end();
    if (channelOf(target).kind == CH_CATEGORY) {
        at = std::find(categories.begin(), categories.end(), target);
    } else if (target && !knownParent(target)) {
        at = categories.begin(); // loose channels stand above all categories
    } else if (target) {
        at = std::find(categories.begin(), categories.end(), channelOf(target).parent);
        if (at != categories.end()) ++at; // after the category that the target belongs to
    }
    categories.insert(at, dragged);

    for (long long category : categories) {
        places.push_back({category, 0});
        for (long long cid : order)
            if (channelOf(cid).kind != CH_CATEGORY && channelOf(cid).parent == category)
                places.push_back({cid, category});
    }
    return places;
}

static std::vector<Place> moveChannel(const std::vector<long long>& shown, long long dragged, long long target) {
    std::vector<long long> order = shown;
    std::erase(order, dragged);
    auto at = target ? std::find(order.begin(), order.end(), target) : order.end();
    long long parent = 0;
    if (target && channelOf(target).kind != CH_CATEGORY) {
        parent = knownParent(target);
    } else {
        for (auto above = at; above != order.begin() && !parent;) { // the category that ends here
            --above;
            parent = channelOf(*above).kind == CH_CATEGORY ? *above : knownParent(*above);
        }
    }
    order.insert(at, dragged);

    std::vector<Place> places;
    for (long long cid : order) places.push_back({cid, cid == dragged ? parent : knownParent(cid)});
    return places;
}

static void dropChannel(const DragState& drag) {
    if (!g_channels.count(drag.id) || !onlineOrToast()) return;
    const Channel& channel = channelOf(drag.id);
    std::vector<long long> order = orderedChannels(channel.gid);
    long long target = rowBelow(drag);
    if (target && knownParent(target) == drag.id) return; // a category over its own channels: a click that slipped
    auto places = (channel.kind == CH_CATEGORY ? moveCategory : moveChannel)(order, drag.id, target);
    auto stays = [&](const Place& place, long long cid) { return place == Place(cid, knownParent(cid)); };
    if (channel.kind == CH_CATEGORY && std::equal(places.begin(), places.end(), order.begin(), order.end(), stays))
        return;
    std::string text;
    for (auto [cid, parent] : places)
        text += (text.empty() ? "" : ",") + std::to_string(cid) + ":" + std::to_string(parent);
    g_net.send(Pkt{"channel_order", {}}.s("gid", channel.gid).s("order", text));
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
