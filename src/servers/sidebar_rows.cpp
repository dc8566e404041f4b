/*
 * Paints the rows of a server's list: categories, text channels and the cards of voice rooms. Each
 * painter gets its place from the list, reads the records anew and registers the row's region
 * before its buttons, so that a button on a row gets its own clicks. canManage adds dragging and
 * the buttons for creating and editing. The only state changed directly here is g_collapsed, which
 * the list reads to leave out channels. voiceCard works out people, streamer and tint once and
 * hands them to the helpers for ground and people.
 */
#include "base/text.h"
#include "messages/call/tiles.h"
#include "messages/navigation.h"
#include "modals/actions.h"
#include "servers/menus.h"
#include "servers/sidebar.h"
#include "settings/settings.h"
#include "store/records.h"
#include "store/screen.h"
#include "store/unread.h"
#include "ui/drag.h"
#include "ui/ink.h"
#include "ui/ui.h"
#include "voice/calls.h"
#include "voice/share.h"

namespace {

void toggleFold(long long cid) {
    // erase returns how many ids it removed. 0 means that the category was open, so it is folded
    // now.
    if (!g_collapsed.erase(cid)) g_collapsed.insert(cid);
}

// Makes a row react to clicks and drags. Called before its buttons are painted, because the last region gets the click.
void rowHit(RECT r, long long cid, Action onClick, bool canManage) {
    Hit* region = hit(r, std::move(onClick), [cid] { channelMenu(cid); });
    if (canManage) region->drag = rowDrag(DRAG_SIDEBAR, cid);
}

} // namespace

void sidebarCategoryRow(int y, int x, int w, long long cid, long long gid, bool canManage) {
    RECT head{x, y + px(12), x + w - (canManage ? px(28) : 0), y + px(12) + px(20)};
    int mentions = 0;
    bool folded = g_collapsed.count(cid), unread = false; // one of the hidden channels is unread
    // The selected channel and the room of my call stay visible when their category is folded.
    for (long long hidden : folded ? unreadChannels() : std::vector<long long>()) {
        // An open category has nothing to add up, as its channels show their own marks. A folded
        // one speaks for those that have no row.
        if (channelOf(hidden).parent != cid || hidden == g_selChan || hidden == g_myVoice) continue;
        mentions += countForMe(hidden);
        unread |= hasUnread(hidden);
    }
    COLORREF colour = unread ? C.text : mix(C.textMuted, C.textDim, hovT(head));
    std::wstring name = W(channelOf(cid).name);
    // Registered while `head` still has its full width. It is narrowed below for the text, but a
    // click on the number has to fold the category, too.
    rowHit(
        head, cid, [cid] { toggleFold(cid); }, canManage);
    if (unread) unreadMark(head);
    if (mentions) countBubble(head.right - px(8), (head.top + head.bottom) / 2, mentions, C.accent);
    if (mentions) head.right -= px(30);
    txt(name, {head.left + px(6), head.top, head.right - px(18), head.bottom}, F[FONT_LABEL], colour);
    // Right behind the name, or at the edge if the name is too long. With a head 220 wide, a name
    // of 100 puts it at 6 + min(202, 106) = 112; one of 250 puts it at 208, where its 12 end
    // exactly at the edge.
    int chevron =
        head.left + px(6) + std::min(int(head.right - head.left) - px(18), px(6) + textSize(F[FONT_LABEL], name));
    icon(folded ? Ic::ChevronRight : Ic::ChevronDown, float(chevron), head.top + 4 * g_dpi, 12 * g_dpi, colour);
    if (!canManage) return;
    int bx = x + w - px(26), by = y + px(10);
    iconButton(
        {bx, by, bx + px(24), by + px(24)}, Ic::Plus, [=] { openCreateChannel(gid, CH_TEXT, cid); }, false, 0,
        L"Create channel", 15);
}

void sidebarChannelRow(int y, int x, int w, long long cid, bool canManage) {
    const Channel& c = channelOf(cid);
    RECT r{x, y + px(1), x + w, y + px(1) + px(40)};
    bool muted = chanMuted(cid), unread = hasUnread(cid), selected = g_selChan == cid;
    int mentions = countForMe(cid);
    sidebarRow(r, selected, unread);
    float over = hovT(r);
    // Selected or unread goes before muted, so a muted channel with something unread isn't dimmed.
    // A dimmed name doesn't react to the pointer.
    COLORREF colour = selected || unread ? C.text
                      : muted            ? mix(C.textMuted, C.nav, 0.35f)
                                         : mix(C.textMuted, C.textDim, over);
    rowHit(
        r, cid, [cid] { selectChannel(cid); }, canManage);

    int tx = r.left + px(7), ty = r.top + (r.bottom - r.top - px(26)) / 2;
    fillR({tx, ty, tx + px(26), ty + px(26)}, 8 * g_dpi, selected ? C.accent : C.raised);
    icon(c.priv ? Ic::Lock : Ic::Hash, tx + 5.5f * g_dpi, ty + 5.5f * g_dpi, 15 * g_dpi,
         selected ? C.onAccent : colour);

    // Appears once the hover fade has passed 0.3, and stays on the selected channel.
    bool gear = canManage && (over > 0.3f || selected);
    // The name begins at 42, so 14 remain free at the right. In a row 248 wide it gets 192, and
    // 132 beside both number and gear.
    int room = w - px(56) - (mentions ? px(30) : 0) - (gear ? px(30) : 0);
    txt(W(c.name), {r.left + px(42), r.top, r.left + px(42) + room, r.bottom},
        F[selected || unread ? FONT_BODY_STRONG : FONT_BODY], colour);
    // Moves left by 30 when the gear takes its place.
    if (mentions) countBubble(r.right - px(8) - (gear ? px(30) : 0), (r.top + r.bottom) / 2, mentions, C.accent);
    if (gear) {
        int bx = r.right - px(32), by = r.top + px(7);
        iconButton(
            {bx, by, bx + px(26), by + px(26)}, Ic::Settings, [cid] { openChannelSettings(cid); }, false, 0,
            L"Edit channel", 14);
    }
}

// ---- voice rooms ----

namespace {

typedef std::vector<long long> People;

// Returns the first person in the room's order who shares a screen, or 0. My own state comes from
// g_streaming, that of others from their voice record.
long long sharer(const People& people) {
    for (long long uid : people)
        if (uid == g_me.id ? g_streaming : voiceOf(uid).stream) return uid;
    return 0;
}

void cardGround(const RECT& r, bool empty, bool joined, bool selected, float over, COLORREF tint) {
    if (empty) {
        float t = selected && !joined ? 1 : over;
        if (t > 0.01f) fillR(r, 14 * g_dpi, mix(C.nav, C.raised, t));
        dashedR(r, 14 * g_dpi, C.border);
    } else {
        fillR(r, 14 * g_dpi, tint);
        strokeR(r, 14 * g_dpi, joined ? GREEN : selected ? C.accent : C.border);
    }
}

// Paints who is in the room: up to five pictures, the number of other people, and a short text.
void cardPeople(const RECT& r, const People& people, long long cid, bool joined, long long streamer, COLORREF tint) {
    const int SHOWN = 5;
    int n = int(people.size()), x = r.left + px(12), y = r.top + px(46);
    std::wstring names;
    // Runs over everybody, not only the five shown, because the tip lists all names. The pictures
    // are 30 wide in steps of 22, so each covers 8 of the one before.
    for (int i = 0; i < n; i++) {
        if (i < SHOWN) voiceAvatar(x + i * px(22), y, px(30), people[i], tint);
        names += (i ? L", " : L"") + isolated(wname(people[i]));
    }
    // The last picture ends at n * 22 + 8, so this leaves a gap of 4 behind it. With 8 people,
    // five pictures and "+3" are shown.
    int end = x + px(12) + std::min(n, SHOWN) * px(22);
    if (n > SHOWN) {
        txt(L"+" + std::to_wstring(n - SHOWN), {end - px(4), y, end + px(26), y + px(30)}, F[FONT_LABEL], C.textDim);
        end += px(28);
    }
    tip({x, y, end, y + px(30)}, names);

    std::wstring line = joined     ? L"You are here"
                        : streamer ? isolated(wname(streamer)) + L" is sharing"
                                   : std::to_wstring(n) + (n == 1 ? L" person" : L" people");
    // Without the Join button 18 stay free at the right, with it 80: 62 for the button, 12 as
    // margin, 6 as gap. In a card 248 wide, 3 people end at 90 and leave 78 for the text; 5 people
    // end at 134 and leave 34, which is less than 44.
    int room = r.right - px(joined ? 18 : 80) - end, narrowest = px(44);
    if (room >= narrowest) { // five pictures and the button leave no room for this text
        // At most 32 high, and centred on the pictures, which are 30 high.
        int h = std::min(measureTextH(line, F[FONT_SMALL], room), px(32)), top = y + (px(30) - h) / 2;
        txt(line, {end, top, end + room, top + h}, F[FONT_SMALL], joined ? ink(GREEN, tint) : C.textDim,
            DT_WORDBREAK | DT_END_ELLIPSIS);
    }
    if (!joined) {
        int bx = r.right - px(62) - px(12);
        button({bx, y + px(1), bx + px(62), y + px(29)}, L"Join", BtnKind::Success, [cid] { joinVoice(cid, false); });
    }
}

// Paints "3/8" for 3 people in a room for 8, in red if it is full. Returns x where the free space to its left ends.
int limitPill(int right, int top, int count, int limit) {
    std::wstring text = std::to_wstring(count) + L"/" + std::to_wstring(limit);
    // `>=`, so a room with more people than its limit counts as full, too.
    bool full = count >= limit;
    int w = px(12) + textSize(F[FONT_CAPTION], text);
    RECT pill{right - w, top + px(7), right, top + px(23)};
    COLORREF ground = full ? soft(C.panel, RED, 0.25f) : C.nav;
    fillR(pill, 8 * g_dpi, ground);
    txt(text, pill, F[FONT_CAPTION], full ? ink(RED, ground) : C.textDim, TEXT_CENTRE);
    return pill.left - px(6);
}

} // namespace

// The top line is laid out from right to left: `end` is where the free space ends, and each mark
// moves it further left by its own width. The name comes last and gets what remains. The height
// comes from guildRows, which makes the card 46 high without people and 88 with them, so
// cardPeople may run only in a room that isn't empty.
void voiceCard(RECT r, long long cid, long long gid, bool canManage) {
    const Channel& c = channelOf(cid);
    People people = roomMembers(cid);
    bool empty = people.empty(), joined = g_myVoice == cid, selected = g_selChan == cid;
    float over = hovT(r);
    long long streamer = sharer(people);
    COLORREF tint = joined ? soft(C.raised, GREEN, 0.16f) : mix(C.raised, C.hover, 0.6f * over);
    cardGround(r, empty, joined, selected, over, tint);
    // Comes before the chat and Join buttons, which lie inside the card and have to win over it.
    rowHit(
        r, cid, [cid] { selectChannel(cid); }, canManage);

    int top = r.top + px(8), end = r.right - px(8);
    icon(empty ? Ic::Volume1 : Ic::Volume2, float(r.left + px(12)), top + 7 * g_dpi, 16 * g_dpi,
         empty ? C.textMuted : ink(GREEN, tint));
    iconButton(
        {end - px(30), top, end, top + px(30)}, Ic::MessageSquare, [cid] { openVoiceChat(cid); }, false, 0,
        L"Open the chat of " + isolated(W(c.name)), 15);
    if (const int mentions = countForMe(cid)) countBubble(end + px(2), top + px(5), mentions, C.accent);
    else if (hasUnread(cid))
        fillCircle(float(end - px(5)), float(top + px(6)), 4 * g_dpi, C.text); // as on its server
    // The chat button's 30 and a gap of 6. In a card 248 wide, `end` goes from 240 to 204, and
    // with the LIVE badge on to 162.
    end -= px(36);
    if (streamer) {
        end -= px(38);
        badge(end, top + px(6), L"LIVE", RED);
        end -= px(4);
    }
    if (c.limit > 0) {
        // A limit of 0 means none. An empty room with a limit shows "0/8" in place of the word
        // "Empty".
        end = limitPill(end, top, int(people.size()), c.limit);
    } else if (empty) {
        txt(L"Empty", {end - px(52), top, end - px(4), top + px(30)}, F[FONT_CAPTION], C.textMuted, TEXT_RIGHT);
        end -= px(52);
    }
    txt(W(c.name), {r.left + px(36), top, end - px(2), top + px(30)}, F[empty ? FONT_BODY : FONT_BODY_STRONG],
        empty ? C.textDim : C.text);
    if (!empty) cardPeople(r, people, cid, joined, streamer, tint);
}
