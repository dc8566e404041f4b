/*
 * Paints the column at the window's left edge and changes the order of the servers. paintRail lays
 * out downwards: the home tile, up to four waiting conversations, a separating line, then the
 * scrolling server list in the room that is left. Painting and input are one pass: a tile's
 * painter also registers its click region for the frame. The list refills g_guildSlots while it
 * runs, and the drop line reads them in the same pass. A new order goes through saveGuildOrder,
 * which keeps it locally and sends it.
 */
#include "servers/rail.h"

#include "base/text.h"
#include "messages/navigation.h"
#include "messages/view/sight.h"
#include "modals/actions.h"
#include "modals/pieces.h"
#include "modals/stack.h"
#include "net/session.h"
#include "people/badges.h"
#include "platform/touch.h"
#include "servers/menus.h"
#include "store/order.h"
#include "store/records.h"
#include "store/screen.h"
#include "store/unread.h"
#include "ui/drag.h"
#include "ui/ink.h"
#include "ui/moving.h"
#include "ui/ui.h"
#include "voice/calls.h"

namespace {

// Sizes before px scales them. At scale 1 a tile has (84 - 46) / 2 = 19 free on each side, and two
// tiles are 58 - 46 = 12 apart.
const int COLUMN = 84, TILE = 46, PITCH = 58;
const unsigned long long SELECTION_KEY = 0x850D3FF45BD6B82FULL; // a second animation on the tile's rectangle

RECT tileAt(int top) {
    int x = (px(COLUMN) - px(TILE)) / 2;
    return {x, top, x + px(TILE), top + px(TILE)};
}

// The list passes as `allowed` whether the pointer is inside its area. Otherwise a tile that is
// partly scrolled out would light up from outside the list.
float hoverOf(const RECT& tile, bool allowed = true) {
    return animIn(tile, rectKey(tile), allowed && hovered(tile), 140);
}

// Paints the background of a tile, and a ring around the selected one.
void tileGround(const RECT& tile, bool selected, float over) {
    // Only the ring fades, by its alpha. The fill below switches at once, because it depends on
    // `selected` itself.
    float chosen = animTo(rectKey(tile) ^ SELECTION_KEY, selected ? 1.0f : 0.0f, 160);
    if (chosen > 0.01f) {
        RECT ring{tile.left - px(5), tile.top - px(5), tile.left - px(5) + px(TILE) + px(10),
                  tile.top - px(5) + px(TILE) + px(10)};
        // The radius is the tile's 14 plus the distance of 5, so that both curves run parallel. At
        // 46 + 10 = 56 the ring still fits into a PITCH of 58.
        strokeR(ring, 19 * g_dpi, C.accent, 2 * g_dpi, BYTE(chosen * 255));
    }
    fillR(tile, 14 * g_dpi, selected ? C.accent : mix(C.raised, C.hover, over));
}

void tileCount(const RECT& tile, int mentions) { countBubble(tile.right + px(6), tile.top + px(3), mentions, RED); }

// Up to four conversations with unread messages, the newest first, without the one that the user is reading. `total`:
// the number of unread messages in all conversations.
std::vector<long long> waitingConversations(int& total) {
    std::vector<long long> list;
    total = 0;
    for (long long cid : unreadChannels()) {
        const int count = channelOf(cid).kind == CH_DM ? countForMe(cid) : 0;
        total += count;
        // The conversation in sight counts in `total` but not in the list, so an empty list can
        // come with a total above 0. paintRail relies on this.
        if (count && !inSight(cid)) list.push_back(cid);
    }
    std::stable_sort(list.begin(), list.end(), dmBefore);
    // Cut after sorting, or a newer conversation could be dropped for an older one. `total` still
    // includes those cut off here.
    if (list.size() > 4) list.resize(4);
    return list;
}

void paintHome(const RECT& tile, bool selected) {
    float over = hoverOf(tile);
    tileGround(tile, selected, over);
    icon(Ic::MessageSquare, tile.left + 12 * g_dpi, tile.top + 12 * g_dpi, 22 * g_dpi,
         selected ? C.onAccent : mix(C.textDim, C.text, over));
    hit(tile, goHome);
    if (hovered(tile)) railTip(tile, L"Home");
}

void paintConversation(const RECT& tile, long long cid) {
    long long peer = channelOf(cid).peer;
    float over = hoverOf(tile);
    avatar(tile.left, tile.top, px(TILE), peer, wname(peer));
    if (over > 0.01f) {
        // The ring lies 3 outside the picture on each side, and a radius of half its side makes it
        // a circle.
        int side = px(TILE) + px(6), x = tile.left - px(3), y = tile.top - px(3);
        strokeR({x, y, x + side, y + side}, side / 2.0f, C.text, 2 * g_dpi, BYTE(over * 200));
    }
    tileCount(tile, countForMe(cid));
    hit(tile, [cid] { selectChannel(cid); });
    if (hovered(tile)) railTip(tile, wname(peer));
}

// ---- servers ----

struct Marks {
    int mentions = 0;
    bool unread = false;
};

// Returns what is unread in each server.
std::map<long long, Marks> collectMarks() {
    std::map<long long, Marks> marks;
    for (long long cid : unreadChannels()) {
        // The first unread channel of a server creates its entry with zeros, later ones add to it.
        // A channel with 2 mentions and one that is merely unread give {2, true}. A server without
        // unread channels has no entry.
        Marks& server = marks[channelOf(cid).gid];
        server.mentions += countForMe(cid);
        server.unread |= hasUnread(cid);
    }
    return marks;
}

void guildPicture(const RECT& tile, const Guild& g, COLORREF letters) {
    if (Gdiplus::Bitmap* picture = imageFor(g.icon)) drawImageShape(picture, tile.left, tile.top, px(TILE), 14 * g_dpi);
    else txt(initials(W(g.name)), tile, F[FONT_BODY_STRONG], letters, TEXT_CENTRE);
}

// Paints in layers over the picture: first the veil and lock, then the corner marks, so that the
// veil doesn't darken them. A number of mentions takes the place of the unread dot, and the open
// server gets no dot. The larger circle in the background colour under each small one leaves a gap
// 2 wide around it.
void guildMarks(const RECT& tile, long long gid, const Guild& g, const Marks& marks) {
    if (g.locked) {
        float cx = (tile.left + tile.right) / 2.0f, cy = (tile.top + tile.bottom) / 2.0f;
        fillR(tile, 14 * g_dpi, BLACK, 150);
        fillCircle(cx, cy, 13 * g_dpi, RED);
        icon(Ic::Lock, cx - 8 * g_dpi, cy - 8 * g_dpi, 16 * g_dpi, WHITE);
    }
    if (marks.mentions > 0) {
        tileCount(tile, marks.mentions);
    } else if (marks.unread && gid != g_selGuild) {
        fillCircle(tile.right - g_dpi, tile.top + g_dpi, 6 * g_dpi, C.bg);
        fillCircle(tile.right - g_dpi, tile.top + g_dpi, 4 * g_dpi, C.text);
    }
    if (g_myVoice && channelOf(g_myVoice).gid == gid) {
        fillCircle(tile.right - 2 * g_dpi, tile.bottom - 2 * g_dpi, 9 * g_dpi, C.bg);
        fillCircle(tile.right - 2 * g_dpi, tile.bottom - 2 * g_dpi, 7 * g_dpi, GREEN);
        icon(Ic::Volume1, tile.right - 8 * g_dpi, tile.bottom - 8 * g_dpi, 12 * g_dpi, WHITE);
    }
}

void paintGuild(const RECT& tile, long long gid, const Marks& marks, bool mouseInList, bool dragging) {
    // Registered before the early return below, so that the dragged server keeps its region while
    // only a faint place is painted for it.
    Hit* region = hit(
        tile, [gid] { selectGuild(gid); }, [gid] { guildMenu(gid); });
    region->drag = rowDrag(DRAG_RAIL, gid);
    if (dragging && gid == g_drag.id) return fillR(tile, 14 * g_dpi, C.raised, 90);
    const Guild& g = guildOf(gid);
    bool selected = g_selGuild == gid;
    tileGround(tile, selected, hoverOf(tile, mouseInList));
    guildPicture(tile, g, selected ? C.onAccent : C.text);
    guildMarks(tile, gid, g, marks);
    if (!dragging && mouseInList && hovered(tile)) railTip(tile, W(g.name), g.badge);
}

void paintDropLine() {
    const int top = dropLineY(g_guildSlots);
    if (top >= 0) fillR({px(14), top, px(COLUMN) - px(14), top + px(4)}, 2 * g_dpi, C.accent);
}

void paintDraggedGuild() {
    // Follows the pointer's y alone, with the tile's middle at the pointer; x stays that of the
    // column.
    RECT tile = tileAt(g_drag.curY - px(TILE) / 2);
    shadow(tile, 14 * g_dpi, px(12), 140);
    fillR(tile, 14 * g_dpi, C.raised);
    strokeR(tile, 14 * g_dpi, C.accent);
    guildPicture(tile, guildOf(g_drag.id), C.text);
    g_animating = true;
}

void openAddServer() {
    openModal(Mo::AddServer);
    suggestText(wname(g_me.id) + L"'s server");
}

void paintAddTile(const RECT& tile, bool mouseInList) {
    float over = hoverOf(tile, mouseInList);
    if (over > 0.01f) fillR(tile, 14 * g_dpi, soft(C.bg, GREEN, 0.18f), BYTE(over * 255));
    dashedR(tile, 14 * g_dpi, mix(C.border, GREEN, over), 2);
    icon(Ic::Plus, tile.left + 13 * g_dpi, tile.top + 13 * g_dpi, 20 * g_dpi, mix(C.textDim, ink(GREEN), over));
    hit(tile, openAddServer);
    if (mouseInList && hovered(tile)) railTip(tile, L"Add a server");
}

// The scroll position has to be settled first: the shift, keepRows and scrollArea come before the
// line that turns it into `top`. After that, one loop records the slots and paints the tiles, and
// the dragged tile comes last to lie over everything else in the list.
void paintGuildList(const RECT& area) {
    const auto guilds = orderedGuilds();
    // Conversations with unread messages push the list down. Unless it is at its top, its tiles stay where they are.
    static int lastTop = int(area.top);
    // Zero in the first frame, as lastTop starts with the current top. One more conversation at
    // scale 1 gives 58; adding 58 to the scroll cancels the move on screen. Position and target
    // get the same shift, so the distance still to scroll doesn't change.
    const float shift = float(area.top - std::exchange(lastTop, int(area.top)));
    if (g_scrollTo[SCROLL_RAIL] > 0) {
        g_scroll[SCROLL_RAIL] += shift;
        g_scrollTo[SCROLL_RAIL] += shift;
    }
    // `true`: the selected server also stays in view if the order changes on another device.
    keepRows(SCROLL_RAIL, 0, area.bottom - area.top, evenRows(guilds, 0, px(PITCH)), g_selGuild, true);
    // One row more than there are servers, for the add tile. The result is how far the list can
    // scroll, and it is negative if everything fits: 3 servers in a height of 600 give 4 * 58 + 10
    // - 600 = -358.
    scrollArea(area, SCROLL_RAIL, (int(guilds.size()) + 1) * px(PITCH) + px(10) - (area.bottom - area.top));
    Clip clip(area);
    size_t regions = g_ctx->hits.size();
    g_guildSlots.clear();
    takeDrops(DRAG_RAIL, area, SCROLL_RAIL);
    // The server can disappear from the records during a drag; then nothing more is painted for
    // it.
    bool dragging = g_drag.kind == DRAG_RAIL && g_drag.active && g_guilds.count(g_drag.id);
    bool mouseInList = hovered(area);
    auto marks = collectMarks();

    int top = area.top + px(6) - int(lroundf(g_scroll[SCROLL_RAIL]));
    for (long long gid : guilds) {
        RECT tile = tileAt(top);
        // From 8 above the tile to 50 below its top, which is 58 or one PITCH, so the slots adjoin
        // without gaps. Servers out of view get one as well, since this comes before the check for
        // visibility.
        g_guildSlots.push_back({gid, top - px(8), top + px(PITCH) - px(8)});
        top += px(PITCH);
        if (tile.bottom + px(20) > area.top && tile.top < area.bottom)
            paintGuild(tile, gid, lookUp(marks, gid), mouseInList, dragging);
    }
    if (dragging && overDropList()) paintDropLine();
    paintAddTile(tileAt(top), mouseInList);
    if (dragging) paintDraggedGuild();

    // Cuts only the regions registered since `regions` was taken. The home tile and the
    // conversations above stay as they are.
    clipHits(regions, area);
}

} // namespace

void paintRail(int top) {
    fillRect({0, top, px(COLUMN), g_H}, C.bg);
    int y = top + px(14), total = 0;
    auto waiting = waitingConversations(total);
    RECT home = tileAt(y);
    paintHome(home, g_selGuild == 0);
    if (waiting.empty() && total > 0) tileCount(home, total); // otherwise the conversations show their own
    y += px(PITCH);
    for (long long cid : waiting) {
        paintConversation(tileAt(y), cid);
        y += px(PITCH);
    }
    // y is already where a next tile would begin, so 6 above it is the middle of the gap of 12.
    int line = y - px(6);
    fillRect({px(26), line, px(COLUMN) - px(26), line + std::max(1, px(1))}, C.hover);
    paintGuildList({0, y + px(8), px(COLUMN), g_H});
}

static void paintRailTip(const RECT& item, const std::wstring& text, int serverBadge) {
    int badgeRoom = serverBadge < 0 ? 0 : px(26), height = px(38);
    // 13 on each side of the text, and 300 at most for a long name.
    int width = std::min(textSize(F[FONT_BODY_STRONG], text) + badgeRoom + px(26), px(300));
    float cy = (item.top + item.bottom) * 0.5f;
    int left = item.right + px(16), top = (int)cy - height / 2;
    RECT r{left, top, left + width, top + height};
    shadow(r, 10 * g_dpi, px(12), 120);

    fillR(r, 10 * g_dpi, C.raised);
    strokeR(r, 10 * g_dpi, C.border);
    const Gdiplus::PointF pointer[] = {
        {left + g_dpi, cy - 7 * g_dpi}, {left - 6 * g_dpi, cy}, {left + g_dpi, cy + 7 * g_dpi}};
    Gdiplus::SolidBrush inside(argb(255, C.raised));
    Gdiplus::Pen edge(argb(255, C.border));
    g_g->FillPolygon(&inside, pointer, 3); // over the outline, so that pointer and bubble become one shape
    // The base of the triangle lies 1 inside the bubble and stays open: only the two slanting
    // sides get a line.
    g_g->DrawLines(&edge, pointer, 3);

    if (serverBadge >= 0) drawServerBadge(serverBadge, left + px(10), (int)cy - px(9), px(18), false);
    txt(text, {left + badgeRoom + px(13), top, left + width + px(13) - px(20), top + height}, F[FONT_BODY_STRONG],
        C.text);
}

void railTip(RECT item, const std::wstring& text, int serverBadge) {
    // Captured by value, because `text` may be a temporary of the caller that is gone when g_late
    // runs. Nothing is shown for touch.
    if (!qv_byFinger()) g_late.push_back([=] { paintRailTip(item, text, serverBadge); });
}

// ---- the order of the servers ----

void moveGuild(long long gid, int delta) {
    auto order = orderedGuilds();
    auto at = std::find(order.begin(), order.end(), gid);
    if (at == order.end()) return;
    // Clamped to the list: the last of four servers moved by 1 stays at 3, and nothing is sent.
    int from = int(at - order.begin()), to = std::clamp(from + delta, 0, int(order.size()) - 1);
    if (from == to) return;
    order.erase(at);
    // `to` is the place in the finished list, so it needs no correction after the erase. B in A B
    // C D moved by 1: A C D remain, and inserting at 2 gives A C B D.
    order.insert(order.begin() + to, gid);
    saveGuildOrder(order);
}

void saveGuildOrder(const std::vector<long long>& order) {
    if (!onlineOrToast()) return;
    // A caller may pass g_guildOrder itself, which needs no copy. The new order shows at once,
    // without waiting for an answer, and the message carries the whole list instead of the single
    // move.
    if (&order != &g_guildOrder) g_guildOrder = order;
    g_net.send(Pkt("guild_order").s("order", idsToCsv(order)));
    repaint();
}
