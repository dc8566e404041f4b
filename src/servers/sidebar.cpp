/*
 * Paints the channel column: a header, a scrolling list and the panels at its foot. g_selGuild
 * decides between a server's channels and the home view with its conversations. Either view first
 * describes its rows as a RowList of ids, heights and painters; paintList then works out scrolling
 * and drop slots from these and runs only the painters of rows in view. A row's height is
 * therefore fixed before it is painted and has to agree with what its painter draws. Painters also
 * register the clicks, so their order decides which region wins.
 */
#include "servers/sidebar.h"

#include "base/text.h"
#include "messages/call/room.h"
#include "messages/navigation.h"
#include "modals/actions.h"
#include "people/badges.h"
#include "people/members.h"
#include "people/presence.h"
#include "servers/home.h"
#include "servers/menus.h"
#include "store/caches.h"
#include "store/order.h"
#include "store/permissions.h"
#include "store/records.h"
#include "store/screen.h"
#include "store/unread.h"
#include "ui/drag.h"
#include "ui/ink.h"
#include "ui/moving.h"
#include "ui/ui.h"
#include "voice/calls.h"

std::set<long long> g_collapsed;

namespace {

// The last two are what the list leaves free at the bottom, and have to suit the places that
// userPanel and voicePanel choose. These begin 66 and 128 above the window's end; the list ends 68
// above it, or 68 + 64 = 132 during a call.
const int COLUMN = 272, MARGIN = 12, USER_PANEL = 68, VOICE_PANEL = 64;
const unsigned long long SELECTION_KEY = 0x850D3FF45BD6B82FULL; // a second animation on the row's rectangle

int left(int x) { return x + px(MARGIN); }
// 272 - 2 * 12 = 248 at scale 1, the width on which the positions inside cards and rows are based.
int inner() { return px(COLUMN) - 2 * px(MARGIN); } // width between the margins

// A row of the list. Its painter runs only while the row is in view.
struct Row {
    long long id;
    int height;
    // Runs after the function that built the row has returned, so it has to capture by value. y is
    // the row's top on screen, known only once the list has its scroll position.
    std::function<void(int y)> paint;
    int slotTop = 0, slotBottom = 0; // the part that takes drops, from the row's top; 0: none
};
typedef std::vector<Row> RowList;

// ---- header ----

// In two lines if one is too short: a large number that is cut off would look like a smaller one.
void paintMemberLine(const RECT& r, long long gid) {
    const size_t count = membersOf(gid).size();
    std::wstring all = std::to_wstring(count) + (count == 1 ? L" member" : L" members"),
                 online = std::to_wstring(onlineMembers(gid)) + L" online", line = all + L", " + online;
    // Measured instead of guessed from the digits, because the width depends on font and numbers.
    if (textSize(F[FONT_CAPTION], line) <= r.right - r.left) return txt(line, r, F[FONT_CAPTION], C.textDim);
    int middle = (r.top + r.bottom) / 2;
    txt(all, {r.left, middle - px(16), r.right, middle}, F[FONT_CAPTION], C.textDim);
    txt(online, {r.left, middle, r.right, middle + px(16)}, F[FONT_CAPTION], C.textDim);
}

void showCard(long long gid, RECT r) { openServerCard(gid, toScreen(r)); }

void hideChannels() { g_hideChannels = true; }

// Returns the header's height.
int paintGuildHeader(int x, int top, long long gid) {
    const Guild& g = guildOf(gid);
    int l = left(x), w = inner();
    RECT card{l, top + px(12), l + w, top + px(98)};
    fillR(card, 16 * g_dpi, mix(C.raised, C.hover, 0.4f * hovT(card)));
    strokeR(card, 16 * g_dpi, C.border);
    RECT open{card.left, card.top, card.right - px(40), card.top + px(46)};
    // The button that hides the channels lies inside this region. It is registered later and so
    // gets its own clicks.
    hit(
        open, [gid](const RECT& r) { showCard(gid, r); }, [gid] { guildMenu(gid); });

    int iconX = card.left + px(12);
    drawGuildIcon(g, iconX, card.top + px(12), px(34), 10 * g_dpi);
    int nameX = iconX + px(34) + px(10);
    if (g.badge) {
        drawServerBadge(g.badge, nameX, card.top + px(20), px(16), true);
        nameX += px(22);
    }
    bool canHide = showsMyVoiceRoom();
    // Leaves out the menu button (42), the hide button if there is one (36) and a gap of 6: the
    // name ends 48 or 84 before the card's right edge.
    int nameEnd = card.right - px(42) - (canHide ? px(36) : 0) - px(6);
    txt(W(g.name), {nameX, card.top + px(12), nameEnd, card.top + px(46)}, F[FONT_HEADING], C.text);

    auto square = [&](int fromRight) {
        int bx = card.right - px(fromRight), by = card.top + px(14);
        return RECT{bx, by, bx + px(30), by + px(30)};
    };
    iconButton(
        square(42), Ic::ChevronDown, [gid] { guildMenu(gid); }, false, 0, L"Server menu", 16);
    if (canHide) iconButton(square(78), Ic::ChevronRight, hideChannels, false, 0, L"Hide channels", 16);

    // Ends at 150, before the Invite button, which begins at 248 - 86 = 162. The text is split
    // into two lines if these 138 are too narrow.
    paintMemberLine({card.left + px(12), card.top + px(52), card.left + px(150), card.top + px(76)}, gid);
    if (permsOf(gid, g_me.id) & Perm::CreateInvites) {
        int bx = card.right - px(86), by = card.top + px(50);
        button({bx, by, bx + px(74), by + px(28)}, L"Invite", BtnKind::Accent,
               [gid] { sendOrToast(Pkt("invite_create").s("gid", gid)); });
    }
    // The card ends at 98; the other 8 are the distance to the list.
    return px(106);
}

// ---- rows of a server ----

RowList guildRows(int x, long long gid) {
    int l = left(x), w = inner();
    bool manage = permsOf(gid, g_me.id) & Perm::ManageChannels;
    RowList rows;
    for (long long cid : orderedChannels(gid)) {
        const Channel& c = channelOf(cid);
        // A folded category hides its channels only while it exists itself. If it was deleted
        // while folded, its id may still be in g_collapsed, and without the last check its
        // channels would be hidden with no row left to unfold them.
        bool folded = c.parent && g_collapsed.count(c.parent) && g_channels.count(c.parent);
        // Categories always keep their row. The open channel and the room of my call stay visible
        // in a folded one, which is why sidebarCategoryRow leaves these two out of its sum.
        if (c.kind != CH_CATEGORY && folded && cid != g_selChan && cid != g_myVoice) continue;
        if (c.kind == CH_CATEGORY) {
            rows.push_back({cid, px(36), [=](int y) { sidebarCategoryRow(y, l, w, cid, gid, manage); }, px(4), px(36)});
        } else if (c.kind == CH_VOICE) {
            // An empty room needs only the card's top line; the other 42 are for the people. The
            // row is 8 higher than the card, 4 above and 4 below, and the drop slot covers exactly
            // the card.
            const int h = roomMembers(cid).empty() ? px(46) : px(88);
            auto paint = [=](int y) { voiceCard({l, y + px(4), l + w, y + px(4) + h}, cid, gid, manage); };
            rows.push_back({cid, px(8) + h, paint, px(4), px(4) + h});
        } else {
            // The slot from 1 to 41 is the rectangle that sidebarChannelRow fills; the rest of the
            // 43 separates the rows.
            rows.push_back({cid, px(43), [=](int y) { sidebarChannelRow(y, l, w, cid, manage); }, px(1), px(41)});
        }
    }
    return rows;
}

// ---- rows of the home view ----

void homeRow(int y, int x, Ic glyph, const wchar_t* label, int count, COLORREF colour, bool selected, Action onClick) {
    int l = left(x), w = inner();
    RECT r{l, y + px(2), l + w, y + px(42)};
    sidebarRow(r, selected, false);
    RECT tile{l + px(7), y + px(9), l + px(33), y + px(35)};
    fillR(tile, 8 * g_dpi, selected ? C.accent : C.raised);
    icon(glyph, tile.left + 5.5f * g_dpi, tile.top + 5.5f * g_dpi, 15 * g_dpi, selected ? C.onAccent : C.textDim);
    txt(label, {l + px(42), r.top, l + w - px(38), r.bottom}, F[selected ? FONT_BODY_STRONG : FONT_BODY],
        selected ? C.text : C.textDim);
    if (count) countBubble(l + w - px(8), (r.top + r.bottom) / 2, count, colour);
    hit(r, std::move(onClick));
}

void showFriendTab(int tab) {
    selectChannel(0);
    g_friendTab = tab;
}

void showFriends() {
    selectChannel(0);
    // Requests have a row of their own, so "Friends" must not open on them. Any other tab stays as
    // it was.
    if (g_friendTab == FriendPage::Requests) g_friendTab = FriendPage::Online;
}

void conversationsHeader(int y, int x) {
    int l = left(x), w = inner();
    txt(L"Direct messages", {l + px(6), y + px(12), l + w - px(34), y + px(30)}, F[FONT_LABEL], C.textMuted);
    int bx = l + w - px(26), by = y + px(8);
    iconButton(
        {bx, by, bx + px(24), by + px(24)}, Ic::Plus, [] { showFriendTab(FriendPage::All); }, false, 0, L"New message",
        15);
}

// Empty text means that there is no second line; conversationRow then centres the name in the
// whole row.
struct SecondLine {
    std::wstring text;
    COLORREF colour = 0;
};
SecondLine conversationLine(long long cid, long long peer) {
    // A call in this very conversation goes before the custom status, and someone who is offline
    // shows neither a status nor a placeholder.
    if (voiceOf(peer).cid == cid) return {L"In a call", ink(GREEN)};
    const User& user = userOf(peer);
    if (!user.custom.empty() && ustatus(peer) != "offline") return {W(user.custom), C.textMuted};
    return {};
}

void conversationRow(int y, int x, long long cid) {
    int l = left(x), w = inner();
    long long peer = channelOf(cid).peer;
    needName(peer);
    RECT r{l, y + px(2), l + w, y + px(54)};
    int middle = (r.top + r.bottom) / 2, mentions = countForMe(cid);
    bool selected = g_selChan == cid, strong = selected || hasUnread(cid), over = hovered(r);
    COLORREF ground = sidebarRow(r, selected, false);
    hit(
        r, [cid] { selectChannel(cid); }, [cid] { channelMenu(cid); });
    avatar(l + px(8), r.top + px(7), px(38), peer, wname(peer), ustatus(peer), ground);

    SecondLine second = conversationLine(cid, peer);
    // Name and second line give way to what stands at the right: 10 as margin, 28 for a number, 26
    // for the close button. With both, the text ends 64 before the edge, and the number moves left
    // by the same 26.
    int end = l + w - px(10) - (mentions ? px(28) : 0) - (over ? px(26) : 0), start = l + px(56);
    RECT name{start, r.top, end, r.bottom};
    if (!second.text.empty()) {
        name.top = r.top + px(7);
        name.bottom = r.top + px(27);
        txt(second.text, {start, r.top + px(27), end, r.top + px(43)}, F[FONT_CAPTION], second.colour);
    }
    txt(wname(peer), name, F[strong ? FONT_BODY_STRONG : FONT_BODY], strong ? C.text : C.textDim);
    if (mentions) countBubble(l + w - px(8) - (over ? px(26) : 0), middle, mentions, C.accent);
    if (over) {
        int bx = r.right - px(30), by = r.top + px(15);
        // Painted after the row's own region, so a click on it closes the conversation and doesn't
        // open it.
        iconButton(
            {bx, by, bx + px(22), by + px(22)}, Ic::X, [cid] { closeDm(cid); }, false, 0, L"Close DM", 13);
    }
}

RowList homeRows(int x) {
    int incoming = 0, requests = 0;
    for (auto& [uid, state] : g_friends) incoming += state == "incoming";
    std::vector<long long> conversations;
    // An open request is only counted, never listed, and a hidden one isn't counted either. Of the
    // others, a hidden conversation is listed only while it is the selected one.
    for (auto& [cid, c] : g_channels) {
        if (c.kind != CH_DM) continue;
        if (c.req == 1) requests += !c.hidden; // 1: not accepted yet
        else if (!c.hidden || cid == g_selChan) conversations.push_back(cid);
    }
    std::sort(conversations.begin(), conversations.end(), [](long long a, long long b) {
        // Newest first. The id decides between equal values of `last`, so two such conversations
        // can't change places from one frame to the next.
        return std::make_pair(channelOf(a).last, a) > std::make_pair(channelOf(b).last, b);
    });

    // Both are false for one row at a time: without an open conversation either "Friends" or
    // "Message requests" is selected, otherwise neither.
    bool home = !g_selChan, onRequests = g_friendTab == FriendPage::Requests;
    constexpr long long HEAD = INT64_MIN; // these rows have ids that no record has
    RowList rows;
    // The rows of this view leave the slot fields at 0, so nothing can be dropped on them.
    rows.push_back({HEAD, px(44), [=](int y) {
                        homeRow(y, x, Ic::Users, L"Friends", incoming, RED, home && !onRequests, showFriends);
                    }});
    rows.push_back({HEAD + 1, px(44), [=](int y) {
                        homeRow(y, x, Ic::Mail, L"Message requests", requests, C.accent, home && onRequests,
                                [] { showFriendTab(FriendPage::Requests); });
                    }});
    rows.push_back({HEAD + 2, px(34), [x](int y) { conversationsHeader(y, x); }});
    for (long long cid : conversations) rows.push_back({cid, px(54), [=](int y) { conversationRow(y, x, cid); }});
    return rows;
}

// ---- the list ----

void paintList(const RECT& area, int x, const RowList& rows) {
    int total = 0, view = area.bottom - area.top;
    std::vector<ListRow> places;
    // exchange returns the sum before this row, which is the row's top, and stores the sum after
    // it. Heights of 44, 44 and 34 give the tops 0, 44 and 88 and a total of 122.
    for (const Row& row : rows) places.push_back({row.id, std::exchange(total, total + row.height), row.height});
    // A conversation in which I write moves to the top of the home view, and the list scrolls there.
    const auto myNewest = [at = channelOf(g_selChan).last](const Msg& m) { return m.mid == at && m.uid == g_me.id; };
    // True while the newest message of the open conversation is mine; in a server it is always
    // false.
    const bool iWrote = !g_selGuild && std::ranges::any_of(chanStateOf(g_selChan).msgs, myNewest);
    keepRows(SCROLL_SIDEBAR, g_selGuild, view, std::move(places), g_selChan, iWrote);
    // The 10 are free space below the last row. keepRows and this call come before g_scroll is
    // read for y.
    scrollArea(area, SCROLL_SIDEBAR, total + px(10) - view);
    Clip clip(area);
    size_t regions = g_ctx->hits.size();
    g_sideSlots.clear();
    takeDrops(DRAG_SIDEBAR, area, SCROLL_SIDEBAR);
    int y = area.top - int(lroundf(g_scroll[SCROLL_SIDEBAR]));
    for (const Row& row : rows) {
        // Rows out of view take drops, too: "below the last visible row" is not the end of the list.
        if (row.slotBottom) g_sideSlots.push_back({row.id, y + row.slotTop, y + row.slotBottom});
        // A row that is partly in view is painted whole; the clip cuts it off.
        if (y + row.height > area.top && y < area.bottom) row.paint(y);
        y += row.height;
    }
    // The dragged channel may have been deleted meanwhile, so it is looked up before its name is
    // used.
    if (g_drag.kind == DRAG_SIDEBAR && g_channels.count(g_drag.id))
        paintDragGhost(g_sideSlots, DRAG_SIDEBAR, left(x), inner(), W(channelOf(g_drag.id).name));
    // Without this, a row half under the header or the panels would take clicks there.
    clipHits(regions, area);
}

} // namespace

COLORREF sidebarRow(RECT r, bool selected, bool unread) {
    const float near = C.light ? 1 : 0.69f; // so that the selected row stands out from the one under the pointer
    float over = hovT(r) * near, chosen = animIn(r, rectKey(r) ^ SELECTION_KEY, selected, 160);
    // The pointer has no effect on a selected row. The result is returned because painters need
    // the colour behind them, as conversationRow does for the avatar.
    COLORREF ground = mix(mix(C.nav, navSelected(), chosen), C.raised, selected ? 0 : over);
    // The column already has this colour from paintSidebarFoot, so a row at rest needs no fill.
    if (ground != C.nav) fillR(r, 11 * g_dpi, ground);
    if (unread && !selected) unreadMark(r);
    return ground;
}

void unreadMark(RECT r) {
    int middle = (r.top + r.bottom) / 2;
    // Stands 4 to 8 left of the row, inside the column's margin of 12.
    fillR({r.left - px(8), middle - px(4), r.left - px(4), middle + px(4)}, 2 * g_dpi, C.text);
}

void paintSidebarFoot(int x, int top) {
    fillRect({x, top, x + px(COLUMN), g_H}, C.nav);
    if (g_myVoice) voicePanel(left(x), inner());
    userPanel(left(x), inner());
}

void paintSidebar(int x, int top) {
    // Has to come first: it fills the whole column, not only its foot, and would cover header and
    // list.
    paintSidebarFoot(x, top);
    int header = px(52);
    if (g_selGuild) header = paintGuildHeader(x, top, g_selGuild);
    else txt(L"Home", {left(x) + px(4), top + px(12), left(x) + px(4) + inner(), top + px(46)}, F[FONT_TITLE], C.text);
    int bottom = g_H - px(USER_PANEL) - (g_myVoice ? px(VOICE_PANEL) : 0);
    paintList({x, top + header, x + px(COLUMN), bottom}, x, g_selGuild ? guildRows(x, g_selGuild) : homeRows(x));
}
