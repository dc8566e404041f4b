/*
 * Paints the friends page: a header with tabs, then the form for adding a friend, the message
 * requests or a list of people, and in a wide window the column of running calls beside it.
 * paintFriends() is the entry; it picks the body by g_friendTab and works out the layout anew with
 * each paint from g_friends and g_channels. The buttons send requests and leave those lists as
 * they are, so a row changes when the data does. The lists share one scroll slot, and the offsets
 * given to keepRows() must match the ones used for painting.
 */
#include "servers/home.h"

#include "base/text.h"
#include "messages/navigation.h"
#include "messages/view/strip.h"
#include "modals/actions.h"
#include "modals/asked.h"
#include "people/card.h"
#include "people/person.h"
#include "people/presence.h"
#include "platform/reading.h"
#include "store/caches.h"
#include "store/messages.h"
#include "store/people.h"
#include "store/plain.h"
#include "store/records.h"
#include "ui/ink.h"
#include "ui/ui.h"
#include "ui/writing.h"

// Holds a FriendPage value. 0 to 3 also index FRIEND_TABS; the pages for adding and for message
// requests have no entry there, so they are handled before the table is used.
int g_friendTab = 0;

// The rows of the table below must stay in the order of the FriendPage values, because the same
// number picks the text here and the filter in peopleOf().
struct FriendTab {
    const wchar_t* label = L"";
    const wchar_t* emptyTitle = L"";
    const wchar_t* emptyText = L"";
    const wchar_t* heading = L"";
};
// The pages that list people.
static const FriendTab FRIEND_TABS[4] = {
    {L"Online", L"No one's around", L"Friends who are online show up here.", L"Online"},
    {L"All", L"No friends yet", L"Add friends by username to start chatting.", L"All friends"},
    {L"Pending", L"No pending requests", L"Requests you send or receive show up here.", L"Pending"},
    {L"Blocked", L"No one blocked", L"People you block show up here.", L"Blocked"},
};

namespace {

// Unscaled sizes that go through px() where they are used.
const int HEADER = 64, HAPPENING_W = 300, HAPPENING_FROM = 980;

typedef std::vector<long long> People;

struct Counts {
    int incoming = 0, friends = 0, online = 0;
};
// Incoming requests are counted before the check that skips everybody who isn't a friend. The
// comparisons add 0 or 1.
Counts countFriends() {
    Counts n;
    for (auto& [uid, state] : g_friends) {
        n.incoming += state == "incoming";
        if (state != "friend") continue;
        n.friends++;
        std::string status = ustatus(uid);
        n.online += status != "offline" && status != "invisible";
    }
    return n;
}

// "friend_remove" serves for removing a friend, ignoring a request and cancelling one; unblock()
// sends the same type.
void sendFriend(const char* type, long long uid) { sendOrToast(Pkt(type).s("uid", uid)); }

void unblock(long long uid) {
    // Nothing is announced if the request couldn't be sent. The name is looked up now and kept in
    // the callback, so the message doesn't depend on the record later.
    if (!sendOrToast(Pkt("friend_remove").s("uid", uid))) return;
    whenDone([name = wname(uid)] { toast(L"Unblocked", name, C.textMuted, Ic::Check, 2500); });
}

// ---- header ----

void showTab(int tab) {
    g_friendTab = tab;
    // The lists share this slot, so a new page has to start at the top. Position and target are
    // reset together; otherwise the two would disagree.
    g_scroll[SCROLL_FRIENDS] = g_scrollTo[SCROLL_FRIENDS] = 0;
    g_contentTick = ptick();
    startAnim();
}

void showAddFriend() {
    showTab(FriendPage::Add);
    g_focusField = FIELD_ADD_FRIEND;
}

// In a narrow window the tabs are closer together and have no numbers.
struct FriendTabs {
    // Measures the tabs before anything is painted, so paintTabs() can compare the total with the
    // room it has. The pending tab gets 26 more when it carries a bubble.
    std::wstring labels[4];
    int widths[4], inset, total;
    FriendTabs(const Counts& counts, bool narrow) : inset(px(narrow ? 5 : 14)), total(px(6)) {
        for (int i = 0; i < 4; i++) {
            labels[i] = FRIEND_TABS[i].label;
            if (!narrow && i == FriendPage::Online) labels[i] += L" " + std::to_wstring(counts.online);
            if (!narrow && i == FriendPage::All) labels[i] += L" " + std::to_wstring(counts.friends);
            widths[i] = textSize(F[FONT_LABEL], labels[i]) + 2 * inset +
                        (i == FriendPage::Pending && counts.incoming ? px(26) : 0);
            total += widths[i] + px(2);
        }
    }
};

void paintTabs(const RECT& home, const Counts& counts) {
    RECT bar{home.left + px(130), home.top + px(14), home.right - px(158), home.top + px(50)};
    FriendTabs tabs(counts, false);
    // The wide form is tried first and replaced by the narrow one if it doesn't fit. The bar is
    // then drawn as wide as the tabs chosen.
    if (tabs.total > bar.right - bar.left) tabs = FriendTabs(counts, true);
    bar.right = bar.left + tabs.total;
    fillR(bar, 11 * g_dpi, C.raised);
    int x = bar.left + px(3);
    for (int i = 0; i < 4; i++) {
        RECT tab{x, bar.top + px(3), x + tabs.widths[i], bar.top + px(33)};
        bool current = g_friendTab == i, bubble = i == FriendPage::Pending && counts.incoming;
        float over = hovT(tab);
        if (current) fillR(tab, 8 * g_dpi, C.text);
        else if (over > 0.01f) fillR(tab, 8 * g_dpi, C.hover, BYTE(255 * over));
        // Leaves out the 26 reserved for the bubble, so the text is centred in what remains and
        // doesn't run under the number.
        RECT label{tab.left + tabs.inset, tab.top, tab.right - tabs.inset - (bubble ? px(26) : 0), tab.bottom};
        txt(tabs.labels[i], label, F[FONT_LABEL], current ? C.panel : C.textDim, TEXT_CENTRE);
        if (bubble) countBubble(tab.right - px(10), bar.top + px(18), counts.incoming, RED);
        hit(tab, [i] { showTab(i); });
        x += tabs.widths[i] + px(2);
    }
}

void paintHeader(const RECT& home, const Counts& counts) {
    txt(L"Friends", {home.left + px(24), home.top, home.left + px(124), home.top + px(HEADER)}, F[FONT_TITLE], C.text);
    paintTabs(home, counts);
    BtnKind kind = g_friendTab == FriendPage::Add ? BtnKind::Neutral : BtnKind::Accent;
    button({home.right - px(150), home.top + px(13), home.right - px(24), home.top + px(51)}, L"Add friend", kind,
           showAddFriend, Ic::UserPlus);
    hline(home.left, home.right, home.top + px(HEADER), C.alt);
}

// ---- adding a friend ----

void sendFriendRequest() {
    // Shared by the field and the button, so both treat an empty name alike: nothing is sent.
    std::string name = nameIn(FIELD_ADD_FRIEND);
    if (!name.empty()) sendOrToast(Pkt("friend_add").s("username", name));
}

void paintAddFriend(int x, int y, int w) {
    txt(L"Add friend", {x, y, x + w, y + px(26)}, F[FONT_HEADING], C.text);
    txt(L"Add someone with their Quorvel username.", {x, y + px(30), x + w, y + px(50)}, F[FONT_SMALL], C.textMuted);
    int fy = y + px(62);
    field(FIELD_ADD_FRIEND, {x, fy, x + w - px(170), fy + px(46)}, sendFriendRequest);
    button({x + w - px(160), fy + px(3), x + w, fy + px(43)}, L"Send request", BtnKind::Accent, sendFriendRequest);
}

// ---- message requests ----

std::wstring requestPreviewLine(long long cid) {
    // Uses the newest message held in memory; a conversation with none there gets a general line.
    const ChanState& state = chanStateOf(cid);
    return state.msgs.empty() ? L"Sent you a message" : messageLine(state.msgs.back().content);
}

void messageRequestRow(int x, int y, int w, long long cid) {
    long long peer = channelOf(cid).peer;
    needName(peer);
    RECT row{x - px(10), y, x + w + px(10), y + px(66)};
    hit(row, [cid] { selectChannel(cid); });
    float over = hovT(row);
    if (over > 0.01f) fillR(row, 13 * g_dpi, C.raised, BYTE(255 * over));
    hline(x, x + w, y, C.alt);
    avatar(x, y + px(13), px(40), peer, wname(peer), ustatus(peer), C.panel);
    // The text ends 248 from the right and the buttons begin at 222, which leaves a gap of 26.
    int tx = x + px(52), end = x + w - px(248);
    txt(wname(peer), {tx, y + px(12), end, y + px(34)}, F[FONT_BODY_STRONG], C.text);
    txt(requestPreviewLine(cid), {tx, y + px(34), end, y + px(54)}, F[FONT_SMALL], C.textMuted);
    int top = y + px(15), bottom = y + px(51);
    button(
        {x + w - px(222), top, x + w - px(118), bottom}, L"Accept", BtnKind::Accent,
        [cid] { answerMessageRequest(cid, true); }, Ic::Check);
    button({x + w - px(110), top, x + w - px(6), bottom}, L"Decline", BtnKind::Subtle,
           [cid] { answerMessageRequest(cid, false); });
}

void paintMessageRequests(const RECT& home, int x, int y, int w) {
    txt(L"Message requests", {x, y, x + w, y + px(26)}, F[FONT_HEADING], C.text);
    const wchar_t* about =
        L"People outside your \"Who can DM you\" setting. They don't know you've read it until you reply or accept.";
    // The explanation wraps, so its height depends on the width; the list below starts after the
    // measured height.
    const int aboutH = measureTextH(about, F[FONT_SMALL], w);
    txt(about, {x, y + px(30), x + w, y + px(30) + aboutH}, F[FONT_SMALL], C.textMuted, DT_WORDBREAK);
    People requests;
    for (auto& [cid, c] : g_channels)
        if (c.kind == CH_DM && c.req == 1 && !c.hidden) requests.push_back(cid); // 1: not accepted yet
    // Latest activity first; requests with the same value keep the order of their ids, since
    // g_channels is walked in its own order and the sort is stable.
    std::stable_sort(requests.begin(), requests.end(),
                     [](long long a, long long b) { return channelOf(a).last > channelOf(b).last; });
    y += px(50) + aboutH;
    if (requests.empty()) txt(L"No message requests.", {x, y, x + w, y + px(24)}, F[FONT_BODY], C.textDim);
    // Taken before the scroll offset is subtracted from `y`: the list stays in place and the rows
    // move within it.
    RECT list{home.left, y, home.right, home.bottom};
    keepRows(SCROLL_FRIENDS, FriendPage::Requests, list.bottom - list.top, evenRows(requests, 0, px(70)));
    // The last argument is how far the list can scroll: ten rows with 20 below them in a view of
    // 500 give 700 + 20 - 500 = 220. The row step of 70 has to be the same here, in evenRows() and
    // in the loop.
    scrollArea(list, SCROLL_FRIENDS, int(requests.size()) * px(70) + px(20) - (list.bottom - list.top));
    Clip clip(list);
    size_t regions = g_ctx->hits.size();
    y -= int(lroundf(g_scroll[SCROLL_FRIENDS]));
    for (long long cid : requests) {
        // Rows out of view are skipped, but `y` still moves on, so the others keep their places.
        if (y + px(66) > list.top && y < list.bottom) messageRequestRow(x, y, w, cid);
        y += px(70);
    }
    clipHits(regions, list);
}

// ---- the lists of people ----

People peopleOf(int page) {
    std::vector<std::pair<std::string, long long>> named; // the sort key is made once for each person
    for (auto& [uid, state] : g_friends) {
        // The last case, blocked people, also takes any page value not named before it.
        bool listed = page == FriendPage::Online    ? state == "friend" && ustatus(uid) != "offline"
                      : page == FriendPage::All     ? state == "friend"
                      : page == FriendPage::Pending ? state == "incoming" || state == "outgoing"
                                                    : state == "blocked";
        if (!listed) continue;
        named.push_back({qv::sortKey(wname(uid)), uid});
    }
    // Sorts by key and then by id, so people with the same name don't change places between
    // paints.
    std::sort(named.begin(), named.end());
    People people;
    for (auto& [key, uid] : named) people.push_back(uid);
    return people;
}

void paintEmptyPage(const RECT& rc, const RECT& home, int page) {
    int middle = (rc.top + rc.bottom) / 2, cx = (home.left + home.right) / 2;
    txt(FRIEND_TABS[page].emptyTitle, {home.left, middle - px(60), home.right, middle - px(30)}, F[FONT_HEADING],
        C.text, TEXT_CENTRE);
    txt(FRIEND_TABS[page].emptyText, {home.left, middle - px(30), home.right, middle - px(6)}, F[FONT_SMALL],
        C.textMuted, TEXT_CENTRE);
    if (page <= FriendPage::All)
        button({cx - px(70), middle + px(8), cx + px(70), middle + px(48)}, L"Add friend", BtnKind::Neutral,
               showAddFriend, Ic::UserPlus);
}

void friendRequestRow(int x, int y, int w, long long uid) {
    needName(uid);
    avatar(x + px(16), y + px(4), px(40), uid, wname(uid), ustatus(uid), C.raised);
    int tx = x + px(68), end = x + w - px(252);
    txt(wname(uid), {tx, y + px(4), end, y + px(26)}, F[FONT_BODY_STRONG], C.text);
    // A request from an account that no longer exists can only be ignored, so the handle and the
    // Accept button are left out.
    if (accountExists(uid)) {
        txt(handleOf(uid), {tx, y + px(24), end, y + px(42)}, F[FONT_CAPTION], C.textMuted);
        button({x + w - px(206), y + px(6), x + w - px(114), y + px(42)}, L"Accept", BtnKind::Success,
               [uid] { sendFriend("friend_accept", uid); });
    }
    button({x + w - px(106), y + px(6), x + w - px(16), y + px(42)}, L"Ignore", BtnKind::Subtle,
           [uid] { sendFriend("friend_remove", uid); });
}

void paintRequestStrip(int x, int y, int w, const People& requests) {
    int n = int(requests.size());
    // 56 for head and margins and 54 a row: three requests make 218. paintPeople() uses the same
    // sum to place what follows, so the two must change together.
    RECT strip{x, y, x + w, y + px(56) + n * px(54)};
    fillR(strip, 16 * g_dpi, C.raised);
    strokeR(strip, 16 * g_dpi, C.border);
    RECT head{x + px(16), y + px(12), x + w - px(16), y + px(36)};
    txt(L"Friend requests", head, F[FONT_BODY_STRONG], C.text);
    txt(std::to_wstring(n) + L" waiting", head, F[FONT_CAPTION], C.textMuted, TEXT_RIGHT);
    for (int i = 0; i < n; i++) friendRequestRow(x, y + px(48) + i * px(54), w, requests[i]);
}

// The round buttons of a card, placed from the right. Colour 0: that of text.
struct CardButtons {
    // The left edge of the next button. add() moves it left by 46, a button of 38 and a gap of 8,
    // so the button added first stands furthest right.
    int x, y;
    void add(const wchar_t* label, Ic glyph, COLORREF colour, Action action) {
        RECT r{x, y, x + px(38), y + px(38)};
        float over = hovT(r);
        fillR(r, 12 * g_dpi, C.text, BYTE(20 + 20 * over)); // transparent: the card's background changes on hover
        icon(glyph, x + 10 * g_dpi, y + 10 * g_dpi, 18 * g_dpi, colour ? ink(colour) : mix(C.textDim, C.text, over));
        tip(r, label);
        hit(r, std::move(action));
        x -= px(46);
    }
};

void cardButtons(CardButtons at, long long uid, const std::string& state) {
    const bool known = accountExists(uid);
    if (state == "friend") {
        // A friend whose account is gone can't be called and gets a button for removal instead.
        // Message stays if there is a conversation to open.
        if (known) at.add(L"Call", Ic::Phone, GREEN, [uid] { openDm(uid, true); });
        else at.add(L"Remove friend", Ic::X, 0, [uid] { sendFriend("friend_remove", uid); });
        if (known || conversationWith(uid)) at.add(L"Message", Ic::MessageSquare, 0, [uid] { openDm(uid, false); });
    } else if (state == "incoming") {
        at.add(L"Ignore", Ic::X, RED, [uid] { sendFriend("friend_remove", uid); });
        if (known) at.add(L"Accept", Ic::Check, GREEN, [uid] { sendFriend("friend_accept", uid); });
    } else if (state == "outgoing") {
        at.add(L"Cancel request", Ic::X, 0, [uid] { sendFriend("friend_remove", uid); });
    } else if (state == "blocked") {
        at.add(L"Unblock", Ic::Ban, 0, [uid] { unblock(uid); });
    }
}

std::wstring cardLine(long long uid, const std::string& state) {
    if (state == "blocked") return L"Blocked";
    if (state == "incoming") return L"Incoming friend request";
    if (state == "outgoing") return L"Outgoing friend request";
    std::string status = ustatus(uid);
    const User& user = userOf(uid);
    // The person's own text is shown while they are not offline; otherwise the plain status takes
    // the line.
    return !user.custom.empty() && status != "offline" ? W(user.custom) : statusText(status);
}

void friendCard(int x, int y, int w, long long uid) {
    const std::string& state = friendOf(uid);
    needName(uid); // also tells whether the account still exists
    RECT card{x, y, x + w, y + px(74)};
    COLORREF ground = mix(C.nav, C.raised, hovT(card));
    fillR(card, 16 * g_dpi, ground);
    strokeR(card, 16 * g_dpi, C.alt);
    // The card opens with server 0, so no roles or joining date appear on it. The rectangle is
    // converted because openProfileCard() places itself in screen coordinates.
    hit(
        card, [uid](const RECT& r) { openProfileCard(uid, 0, toScreen(r)); }, [uid] { memberMenu(0, uid); });

    avatar(x + px(14), y + px(14), px(46), uid, wname(uid), ustatus(uid), ground);
    std::wstring name = wname(uid);
    const VoiceState& voice = voiceOf(uid);
    // Keeps the name clear of the buttons, and 50 shorter when the LIVE badge follows it: on a
    // card 320 wide it gets at most 140, or 90 with the badge.
    int tx = x + px(72), nameW = std::min(textSize(F[FONT_BODY_STRONG], name), w - px(voice.stream ? 230 : 180));
    txt(name, {tx, y + px(15), tx + nameW, y + px(37)}, F[FONT_BODY_STRONG], C.text);
    if (voice.stream) badge(x + px(80) + nameW, y + px(18), L"LIVE", RED);
    bool inCall = channelOf(voice.cid).kind == CH_DM; // only the colour of the line below the name tells it
    txt(cardLine(uid, state), {tx, y + px(38), x + w - px(128), y + px(56)}, F[FONT_CAPTION],
        inCall ? ink(GREEN) : C.textMuted);
    cardButtons({x + w - px(52), y + px(18)}, uid, state);
}

void paintPeople(const RECT& rc, const RECT& home, int page, int x, int y, int w) {
    People people = peopleOf(page), requests;
    if (people.empty()) return paintEmptyPage(rc, home, page);
    if (page <= FriendPage::All)
        for (auto& [uid, state] : g_friends)
            if (state == "incoming") requests.push_back(uid);
    // Two columns need a width of 560 and are used for the Online and All pages only, so request
    // and block lists stay in one.
    int columns = page <= FriendPage::All && w >= px(560) ? 2 : 1;
    // Rounds the rows up: five people in two columns need three rows. In a width of 652 each
    // column gets (652 - 12) / 2 = 320.
    int cw = (w - px(12) * (columns - 1)) / columns, rows = (int(people.size()) + columns - 1) / columns;
    // The strip's own height plus a gap of 18 below it, or 0 when there are no incoming requests
    // to show.
    int strip = requests.empty() ? 0 : px(18) + px(56) + int(requests.size()) * px(54);

    RECT list{home.left, y, home.right, rc.bottom};
    // Offsets from the top of the list: the first request row is 48 down, as paintRequestStrip()
    // paints it, and cards begin 30 below the strip, after the heading.
    std::vector<ListRow> places = evenRows(requests, px(48), px(54));
    // Column by column, as keepRows() compares neighbours: a new friend moves all in the same column alike.
    for (int column = 0; column < columns; column++)
        for (size_t i = size_t(column); i < people.size(); i += size_t(columns))
            places.push_back({people[i], strip + px(30) + int(i / columns) * px(86), px(86)});
    keepRows(SCROLL_FRIENDS, page, list.bottom - list.top, std::move(places));
    // The 50 is the heading's 30 and a margin of 20 at the bottom. Five people in two columns make
    // 50 + 3 * 86 = 308, plus the strip, less the visible height.
    scrollArea(list, SCROLL_FRIENDS, px(50) + strip + rows * px(86) - (list.bottom - list.top));
    Clip clip(list);
    size_t regions = g_ctx->hits.size();
    y -= int(lroundf(g_scroll[SCROLL_FRIENDS]));
    if (strip) paintRequestStrip(x, y, w, requests);
    y += strip;
    txt(FRIEND_TABS[page].heading + (L", " + std::to_wstring(people.size())), {x, y, x + w, y + px(20)}, F[FONT_LABEL],
        C.textMuted);
    y += px(30);
    for (size_t i = 0; i < people.size(); i++) {
        int cx = x + int(i % columns) * (cw + px(12)), cy = y + int(i / columns) * px(86);
        // A card is 74 high within a step of 86; those wholly outside the list are neither painted
        // nor given click regions.
        if (cy + px(74) > list.top && cy < list.bottom) friendCard(cx, cy, cw, people[i]);
    }
    clipHits(regions, list);
}

} // namespace

void paintFriends(RECT rc) {
    RECT home = rc;
    // From a width of 980 on, the page gives up 300 on the right: of 1000, the lists keep 700. In
    // a narrower window the column is left out.
    if (rc.right - rc.left >= px(HAPPENING_FROM)) home.right -= px(HAPPENING_W);
    Counts counts = countFriends();
    paintHeader(home, counts);
    int x = home.left + px(24), w = home.right - home.left - px(48);
    // Notices are painted first because their height pushes the body down; entranceShift() is
    // added to the body's position alone, so the header stays still.
    int notices = paintNotices(x, home.top + px(78), w);
    int y = home.top + px(HEADER) + notices + px(20) + entranceShift();
    // The two pages without a table entry are taken first, which leaves the clamp to keep the
    // index for paintPeople() between 0 and 3.
    if (g_friendTab == FriendPage::Add) paintAddFriend(x, y, w);
    else if (g_friendTab == FriendPage::Requests)
        paintMessageRequests({home.left, home.top, home.right, rc.bottom}, x, y, w);
    else paintPeople(rc, home, std::clamp(g_friendTab, 0, 3), x, y, w);
    if (home.right < rc.right) paintHappening({home.right, rc.top, rc.right, rc.bottom});
}
