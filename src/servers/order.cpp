#include "servers/order.h"

#include "base/text.h"
#include "net/session.h"
#include "servers/actions.h"
#include "store/records.h"
#include "ui/drag.h"
#include "ui/ui.h"

std::vector<long long> g_guildOrder;

std::vector<long long> orderedGuilds() {
    std::vector<long long> order;
    std::set<long long> listed;
    for (long long gid : g_guildOrder)
        if (g_guilds.count(gid) && listed.insert(gid).second) order.push_back(gid);
    for (auto& [gid, guild] : g_guilds)
        if (!listed.count(gid)) order.push_back(gid);
    return order;
}

std::vector<long long> orderedChannels(long long gid) {
    std::vector<long long> loose, categories;
    std::map<long long, std::vector<long long>> children;
    for (auto& [cid, c] : g_channels) {
        if (c.kind == CH_DM || c.gid != gid) continue;
        if (c.kind == CH_CATEGORY) categories.push_back(cid);
        else if (!c.parent || !g_channels.count(c.parent)) loose.push_back(cid);
        else children[c.parent].push_back(cid);
    }
    // Voice channels come after the text channels, whatever their positions.
    auto before = [](long long a, long long b) {
        const Channel &x = channelOf(a), &y = channelOf(b);
        bool voiceX = x.kind == CH_VOICE, voiceY = y.kind == CH_VOICE;
        return std::tie(voiceX, x.pos, a) < std::tie(voiceY, y.pos, b);
    };
    std::sort(loose.begin(), loose.end(), before);
    std::sort(categories.begin(), categories.end(), before);
    std::vector<long long> order = std::move(loose);
    for (long long category : categories) {
        order.push_back(category);
        auto& own = children[category];
        std::sort(own.begin(), own.end(), before);
        order.insert(order.end(), own.begin(), own.end());
    }
    return order;
}

bool dmBefore(long long a, long long b) { return channelOf(a).last > channelOf(b).last; }

void moveGuild(long long gid, int delta) {
    auto order = orderedGuilds();
    auto at = std::find(order.begin(), order.end(), gid);
    if (at == order.end()) return;
    int from = int(at - order.begin()), to = std::clamp(from + delta, 0, int(order.size()) - 1);
    if (from == to) return;
    order.erase(at);
    order.insert(order.begin() + to, gid);
    saveGuildOrder(order);
}

void saveGuildOrder(const std::vector<long long>& order) {
    if (!onlineOrToast()) return;
    if (&order != &g_guildOrder) g_guildOrder = order;
    g_net.send(Pkt("guild_order").s("order", idsToCsv(order)));
    repaint();
}

// ---- dragging rows ----

std::function<void(int, int)> rowDrag(int kind, long long id) {
    return [kind, id](int x, int y) { followPointer(kind, {x, y}, id); };
}

int dropLineY(const std::vector<DragSlot>& slots) {
    int y = -1;
    for (const DragSlot& slot : slots) {
        if (slot.id == g_drag.id) continue;
        if ((slot.top + slot.bottom) / 2 > g_drag.curY) return slot.top;
        y = slot.bottom;
    }
    return y;
}

void paintDragGhost(const std::vector<DragSlot>& slots, int kind, int x, int w, const std::wstring& title) {
    if (g_drag.kind != kind || !g_drag.active) return;
    int line = overDropList() ? dropLineY(slots) : -1;
    if (line >= 0) {
        int top = line - px(2);
        fillR({x, top, x + w, top + px(3)}, 1.5f * g_dpi, C.accent);
        fillCircle(float(x), float(line), 4 * g_dpi, C.accent);
    }
    int top = g_drag.curY - px(17);
    RECT label{x + px(10), top, x + w - px(10), top + px(34)};
    shadow(label, 9 * g_dpi, px(12), 120);
    fillR(label, 9 * g_dpi, C.raised);
    strokeR(label, 9 * g_dpi, C.accent);
    icon(Ic::Ellipsis, label.left + 8 * g_dpi, label.top + 8 * g_dpi, 18 * g_dpi, C.textMuted);
    txt(title, {label.left + px(32), label.top, label.right - px(8), label.bottom}, F[FONT_LABEL], C.text);
    g_animating = true;
}
