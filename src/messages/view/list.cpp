#include "messages/view/list.h"

#include "base/text.h"
#include "messages/composer/send.h"
#include "messages/view/embeds.h"
#include "messages/view/jumps.h"
#include "messages/view/rows.h"
#include "messages/view/select.h"
#include "messages/view/toolbar.h"
#include "platform/reading.h"
#include "servers/navigation.h"
#include "servers/permissions.h"
#include "store/pages.h"
#include "ui/drag.h"
#include "ui/nextframe.h"
#include "ui/ui.h"

long long g_flashMid = 0;
unsigned g_flashAt = 0;
std::map<long long, uint32_t> g_msgBorn;
std::map<long long, long long> g_newSince;

namespace {

const long long GROUP_MS = 420000; // a later message of the same author gets a header of its own
const int PAD = 16;                // below the newest message
const int ASK_AHEAD = 300;         // more are asked for when so much is left above or below the view
const float A_HAIR = 0.25f;        // from the end, while newer ones are to come: they must not move the view

// ---- heights ----
// Only rows near the view are laid out. The others keep the height they had, or an estimate: offsets count from the
// bottom, and the view is held by the text in its middle, whatever changes above or below it.

struct RowSize {
    long long mid = 0;
    int h = 0;
    bool header = false;
};

struct ListState {
    long long cid = 0;
    std::vector<RowSize> rows; // one for each loaded message
    const Msg* data = nullptr; // with size and ends, tells that the messages changed
    long long topMid = 0;      // the topmost visible row of the last frame
    long long heldMid = 0;     // the row above the text by which the view is held, and what lay below it
    int below = 0;
    int viewH = 0, bottom = 0;
    float least = 0;      // the offset of the end
    long long aimMid = 0; // where a jump is gliding to, and the offset it was last sent to
    float aimAt = 0;
};
ListState g_list;

bool startsGroup(const std::vector<Msg>& msgs, size_t i) {
    const Msg& m = msgs[i];
    if (m.kind) return false;
    if (!i || m.reply || !m.via.empty()) return true;
    const Msg& before = msgs[i - 1];
    return before.kind || before.uid != m.uid || before.pli != m.pli || m.ts - before.ts > GROUP_MS;
}

bool isJumbo(const Msg& m) {
    const int MOST = 27;
    if (m.kind || m.text.empty()) return false;
    int emoji = 0;
    for (size_t i = 0; i < m.text.size();) {
        if (iswspace(wint_t(m.text[i]))) {
            i++;
            continue;
        }
        size_t n = emojiLen(m.text, i);
        if (!n || ++emoji > MOST) return false;
        i += n;
    }
    return emoji > 0;
}

int estimate(const Msg& m, bool header, const ListView& v) {
    int line = lineHeight(F[FONT_BODY]) + px(3), perLine = std::max(10, v.textW / px(8));
    int lines = m.text.empty() ? 0 : 1 + int(m.text.size()) / perLine;
    lines += int(std::count(m.text.begin(), m.text.end(), L'\n'));
    return lines * line + rowFrameHeight(v, m, header);
}

int measure(Msg& m, bool header, const ListView& v) {
    if (!m.layout || m.layoutW != v.textW) {
        // A system line is an English sentence, also where it begins with a name that is read to the left.
        const bool turned = m.kind && !qv::readsPlainly(m.text);
        m.layout = rtLayout(turned ? L'\u200E' + m.text : m.text, v.textW, isJumbo(m));
        m.layoutW = v.textW;
    }
    bool shown = m.kind || (!m.text.empty() && !gifOnly(m));
    return (shown ? m.layout->height : 0) + rowFrameHeight(v, m, header);
}

bool sameMessages(const std::vector<Msg>& msgs) {
    const auto& rows = g_list.rows;
    if (g_list.data != msgs.data() || rows.size() != msgs.size()) return false;
    return rows.empty() || (rows.front().mid == msgs.front().mid && rows.back().mid == msgs.back().mid);
}

void syncRows(const std::vector<Msg>& msgs, const ListView& v) {
    if (g_list.cid != v.cid) g_list = {.cid = v.cid};
    if (sameMessages(msgs)) return;
    std::vector<RowSize> old = std::exchange(g_list.rows, {});
    g_list.rows.reserve(msgs.size());
    size_t k = 0;
    for (size_t i = 0; i < msgs.size(); i++) {
        RowSize row{msgs[i].mid, 0, startsGroup(msgs, i)};
        while (k < old.size() && old[k].mid < row.mid) k++;
        bool known = k < old.size() && old[k].mid == row.mid;
        row.h = known && old[k].header == row.header ? old[k].h : estimate(msgs[i], row.header, v);
        g_list.rows.push_back(row);
    }
    g_list.data = msgs.data();
}

int rowsHeight() {
    int sum = 0;
    for (const RowSize& row : g_list.rows) sum += row.h;
    return sum;
}

// The rows that reach into a band of the content, counted in pixels from its bottom. False for none.
bool rowsBetween(int low, int high, size_t& first, size_t& last, int& firstTop) {
    int at = px(PAD);
    bool any = false;
    for (size_t i = g_list.rows.size(); i-- > 0;) {
        int top = at + g_list.rows[i].h;
        if (top > low && at < high) {
            if (!any) last = i;
            any = true;
            first = i;
            firstTop = top;
        }
        at = top;
        if (at >= high) break;
    }
    return any;
}

void shiftView(int by) {
    g_scroll[SCROLL_MESSAGES] += float(by);
    g_scrollTo[SCROLL_MESSAGES] += float(by);
    g_list.aimAt += float(by);
}

int belowRow(long long mid) {
    int sum = px(PAD);
    for (size_t i = g_list.rows.size(); i-- > 0;) {
        if (g_list.rows[i].mid <= mid) return sum;
        sum += g_list.rows[i].h;
    }
    return sum;
}

void keepOffEnd() {
    for (float* offset : {g_scroll, g_scrollTo})
        offset[SCROLL_MESSAGES] = std::max(offset[SCROLL_MESSAGES], g_list.least);
}

// While the reader has scrolled up, what grows above or below the line that he reads must not move it.
void holdView() {
    keepOffEnd(); // he may have come to it since the last frame
    if (!g_list.topMid || g_scrollTo[SCROLL_MESSAGES] <= 0) return;
    int now = belowRow(g_list.heldMid);
    shiftView(now - g_list.below);
    g_list.below = now;
}

void measureNearView(std::vector<Msg>& msgs, const ListView& v) {
    int viewH = v.area.bottom - v.area.top;
    for (int pass = 0; pass < 4; pass++) { // a changed height may bring others into view
        holdView();
        int bottom = int(lroundf(g_scroll[SCROLL_MESSAGES])), firstTop = 0;
        size_t first = 0, last = 0;
        if (!rowsBetween(bottom - viewH / 4, bottom + viewH + viewH / 4, first, last, firstTop)) return;
        bool changed = false;
        for (size_t i = first; i <= last; i++) {
            RowSize& row = g_list.rows[i];
            row.header = startsGroup(msgs, i); // an edit or a deletion may have changed it
            int h = measure(msgs[i], row.header, v);
            changed |= h != row.h;
            row.h = h;
        }
        if (!changed) return;
    }
}

void rememberView(const ListView& v) {
    int bottom = int(lroundf(g_scroll[SCROLL_MESSAGES])), firstTop = 0;
    size_t first = 0, last = 0;
    g_list.topMid = 0;
    g_list.viewH = int(v.area.bottom - v.area.top);
    g_list.bottom = int(v.area.bottom);
    if (!rowsBetween(bottom, bottom + int(v.area.bottom - v.area.top), first, last, firstTop)) return;
    g_list.topMid = g_list.rows[first].mid;
    const int middle = int(v.area.top + v.area.bottom) / 2;
    auto away = [=](const TBox& text) { return std::max({int(text.r.top) - middle, middle - int(text.r.bottom), 0}); };
    const auto read = std::ranges::min_element(g_tboxes, {}, away);
    long long held = read == g_tboxes.end() ? g_list.topMid : read->mid - 1;
    if (g_hbShown && PtInRect(&g_hbRect, g_ctx->mouse)) held = g_hbMid - 1; // else its tools would slip away
    g_list.heldMid = std::max(held, g_list.rows[0].mid);                    // which loses its header to an older page
    g_list.below = belowRow(g_list.heldMid);
}

// ---- history ----

// The page that holds what is in view: before which message it is asked for.
long long pageInView() {
    const size_t SOME = 25; // fewer than a page has
    const int low = int(g_scrollTo[SCROLL_MESSAGES]);
    size_t first = 0, last = 0;
    int firstTop = 0;
    if (g_scrollTo[SCROLL_MESSAGES] <= 0 || !rowsBetween(low, low + g_list.viewH, first, last, firstTop))
        return PRESENT;
    return g_list.rows[std::min(std::max(last, first + SOME - 1), g_list.rows.size() - 1)].mid + 1;
}

void askAgain(ChanState& chan) {
    chan.again = pageInView();
    if (chan.again != PRESENT) chan.end = chan.again; // what has come since is not there
}

// What comes next at either end, before the reader gets there.
void askAhead(ChanState& chan, const ListView& v, int maxScroll) {
    const float at = g_scrollTo[SCROLL_MESSAGES];
    const bool newer = chan.end && at <= px(ASK_AHEAD), older = chan.more && at >= maxScroll - px(ASK_AHEAD);
    if (!chan.again && !newer && !older) return;
    if (historyOutstanding(chan)) return frameIn(HISTORY_ANSWER_MS);
    if (chan.again == PRESENT) askAgain(chan); // he may have scrolled up since
    if (chan.again) requestHistory(v.cid, chan.again);
    else if (newer) requestHistory(v.cid, nextPageBefore(chan, channelOf(v.cid).last));
    else requestHistory(v.cid, chan.msgs.empty() ? chan.end : chan.msgs.front().mid);
}

// ---- the way to the message of a jump ----

void aimAt(const RowSize& row, const ListView& v, int maxScroll) {
    int viewH = v.area.bottom - v.area.top, above = std::max(px(40), (viewH - row.h) / 2);
    int target = belowRow(row.mid) + row.h - viewH + above;
    g_scrollTo[SCROLL_MESSAGES] = g_list.aimAt = std::max(float(std::min(target, maxScroll)), g_list.least);
    g_list.aimMid = row.mid;
}

// The rows that a jump passes are measured on the way: what was their estimated height moves the end of the way.
// Whoever scrolls meanwhile is free to go.
void keepAim(const ListView& v, int maxScroll) {
    if (!g_list.aimMid) return;
    const auto row = std::ranges::find(g_list.rows, g_list.aimMid, &RowSize::mid);
    bool scrolled = g_scrollTo[SCROLL_MESSAGES] != g_list.aimAt;
    if (scrolled || row == g_list.rows.end()) return void(g_list.aimMid = 0);
    aimAt(*row, v, maxScroll);
    const bool atEnd = g_list.aimAt < 1 && g_list.least > 0; // what belongs below it comes next
    if (g_scroll[SCROLL_MESSAGES] != g_list.aimAt) g_animating = true;
    else if (!atEnd) g_list.aimMid = 0;
}

bool hasRow(long long mid) {
    return std::ranges::any_of(g_list.rows, [=](const RowSize& row) { return row.mid == mid; });
}

// The newest ones are there. Or the page of a jump has taken the place of what was in view: there is no way that could
// pass by.
void landJump(const ChanState& chan, const ListView& v) {
    const bool passes = hasRow(g_list.topMid);
    if (g_jumpMid == PRESENT && !chan.end) {
        endJump(v.cid);
        g_scrollTo[SCROLL_MESSAGES] = g_list.least = 0;
        if (!passes) g_scroll[SCROLL_MESSAGES] = 0;
    }
    if (!g_jumpMid || passes || !hasRow(g_jumpMid)) return;
    g_list.topMid = g_list.heldMid = g_jumpMid;
    g_list.below = belowRow(g_jumpMid);
    const float middle = float(g_list.below - (v.area.bottom - v.area.top) / 2);
    g_scroll[SCROLL_MESSAGES] = g_scrollTo[SCROLL_MESSAGES] = std::max(middle, 0.0f);
}

void centreJump(std::vector<Msg>& msgs, const ListView& v, int maxScroll) {
    const auto msg = std::ranges::find(msgs, g_jumpMid, &Msg::mid);
    if (!g_jumpMid || msg == msgs.end()) return;
    RowSize& row = g_list.rows[size_t(msg - msgs.begin())];
    row.h = measure(*msg, row.header, v);
    aimAt(row, v, maxScroll);
    g_flashMid = row.mid;
    g_flashAt = GetTickCount();
    endJump(v.cid);
    g_animating = true;
}

// ---- painting ----

void paintPlaceholders(const ListView& v) {
    int y = v.area.bottom - px(24);
    const float widths[7] = {0.35f, 0.7f, 0.55f, 0.4f, 0.75f, 0.6f, 0.45f};
    for (float w : widths) {
        if (v.area.top + px(60) >= y) break;
        y -= px(64);
        fillCircle(v.area.left + px(20) + px(38) / 2.0f, y + px(38) / 2.0f, px(38) / 2.0f, C.raised);
        shimmerBlock({v.textX, y + px(2), v.textX + px(110), y + px(14)}, 6 * g_dpi);
        shimmerBlock({v.textX, y + px(24), v.textX + int(w * v.textW), y + px(36)}, 6 * g_dpi);
    }
}

int topAreaHeight(const ChanState& chan) { return chan.more ? px(46) : px(172); }

void paintTopArea(const ListView& v, const ChanState& chan, int y) {
    const RECT& a = v.area;
    if (chan.more) {
        txt(L"Loading older messages...", {a.left, y + px(12), a.right, y + px(34)}, F[FONT_CAPTION], C.textMuted,
            TEXT_CENTRE);
        return;
    }
    const Channel& c = channelOf(v.cid);
    int x = a.left + px(20), top = y + px(30), size = px(68);
    std::wstring title, line;
    if (c.kind == CH_DM) {
        title = wname(c.peer);
        line = L"This is the beginning of your direct messages with " + isolated(title) + L".";
        avatar(x, top, size, c.peer, title);
    } else {
        title = L"Welcome to #" + isolated(W(c.name));
        line = L"This is the start of the #" + isolated(W(c.name)) + L" channel.";
        fillCircle(x + size / 2.0f, top + size / 2.0f, size / 2.0f, C.raised);
        icon(Ic::Hash, x + 17 * g_dpi, top + 17 * g_dpi, 34 * g_dpi, C.text);
    }
    txt(title, {x, top + px(78), a.right - px(20), top + px(106)}, F[FONT_TITLE], C.text);
    txt(line, {x, top + px(108), a.right - px(20), top + px(128)}, F[FONT_SMALL], C.textMuted);
}

void paintUnreadLine(const ListView& v, const Msg& msg, const MsgRow& row) {
    const COLORREF NEW_RED = RGB(0xF2, 0x3F, 0x43);
    if (row.top + px(4) < v.area.top || row.top > v.area.bottom) return;
    int y = row.top + px(2), left = v.area.left + px(20), right = v.area.right - px(16);
    if (g_hbShown && g_hbRect.top <= y + px(9) && g_hbRect.bottom >= y - px(9)) { // beside the toolbar
        if (g_hbRect.left > v.textX) right = g_hbRect.left - px(8);
        else left = g_hbRect.right + px(8);
    }
    const int width = textSize(F[FONT_TAG], L"NEW") + px(14);
    const bool atLeft = !row.header && beginsRight(msg); // else it would lie on the text's first word
    RECT pill{atLeft ? left : right - width, y - px(8), atLeft ? left + width : right, y + px(9)};
    (atLeft ? left : right) = atLeft ? pill.right + px(6) : pill.left - px(6);
    if (right > left) fillRect({left, y, right, y + std::max(1, px(1))}, NEW_RED);
    fillR(pill, 5 * g_dpi, NEW_RED);
    txt(L"NEW", pill, F[FONT_TAG], WHITE, TEXT_CENTRE);
}

// The first message of others after the one that I had read.
long long firstUnread(const std::vector<Msg>& msgs, long long cid) {
    auto since = g_newSince.find(cid);
    if (since == g_newSince.end()) return 0;
    auto later = std::upper_bound(msgs.begin(), msgs.end(), since->second,
                                  [](long long mid, const Msg& m) { return mid < m.mid; });
    later = std::find_if(later, msgs.end(), [](const Msg& m) { return m.uid != g_me.id; });
    return later == msgs.end() ? 0 : later->mid;
}

void paintRows(const ListView& v, ChanState& chan, int shift) {
    int viewH = v.area.bottom - v.area.top, scroll = int(lroundf(g_scroll[SCROLL_MESSAGES])), firstTop = 0;
    size_t first = 0, last = 0;
    int around = std::max(viewH / 2, px(ASK_AHEAD)); // if less of them were kept, the list would ask for them again
    if (rowsBetween(scroll - around, scroll + viewH + around, first, last, firstTop))
        for (size_t i = first; i <= last; i++) chan.msgs[i].seenTick = chan.shownAt;

    long long unread = firstUnread(chan.msgs, v.cid);
    const Msg *firstNew = nullptr, *under = nullptr; // the mouse
    MsgRow newRow, underRow;
    if (rowsBetween(scroll, scroll + viewH, first, last, firstTop)) {
        int y = v.area.bottom + scroll - firstTop + shift;
        for (size_t i = first; i <= last; i++) {
            const RowSize& row = g_list.rows[i];
            const MsgRow place{y, y + row.h, row.header};
            if (row.mid == unread) firstNew = &chan.msgs[i], newRow = place;
            if (paintMessageRow(v, chan.msgs[i], place)) under = &chan.msgs[i], underRow = place;
            y += row.h;
        }
        if (under) paintHoverToolbar(v, *under, underRow);
    }
    if (firstNew) paintUnreadLine(v, *firstNew, newRow);
}

bool isLoaded(const ChanState& chan, long long mid) {
    return !chan.msgs.empty() && chan.msgs.front().mid <= mid && mid <= chan.msgs.back().mid;
}

// Beyond the edge a drag that marks text moves the list. The mark's end follows what passes under the hand.
void followMark(const ListView& v, const ChanState& chan, int maxScroll) {
    if (g_drag.kind != DRAG_TEXT || !g_drag.active || g_selCid != v.cid || !isLoaded(chan, g_selA.mid)) return;
    const int y = g_drag.curY;
    const float by = y < v.area.top || y >= v.area.bottom ? scrollAtEdge(y, v.area.top, v.area.bottom) : 0;
    float& to = g_scrollTo[SCROLL_MESSAGES];
    to = std::max(std::min(to - by, float(maxScroll)), g_list.least);
    g_animating |= selFollow() || to != g_scroll[SCROLL_MESSAGES];
}

ListView viewOf(RECT area, long long cid) {
    const Channel& c = channelOf(cid);
    ListView v;
    v.area = area;
    v.cid = cid;
    v.gid = c.kind == CH_DM ? 0 : c.gid;
    v.textX = area.left + px(20) + px(38) + px(14);
    v.textW = std::max(px(80), int(area.right) - v.textX - px(24));
    v.mayReact = canIn(cid, Perm::AddReactions);
    v.mayPin = canIn(cid, Perm::ManageMessages | Perm::PinMessages);
    v.mayManage = permsOf(v.gid, g_me.id) & Perm::ManageMessages;
    return v;
}

} // namespace

void paintMessages(RECT area, long long cid) {
    g_tboxes.clear();
    if (!g_hbShown) g_hbMid = 0;
    g_hbShown = false;
    if (g_selOn && g_selCid != cid) g_selOn = false;
    ChanState& chan = g_chan[cid];
    chan.shownAt = g_paintAt;
    ListView v = viewOf(area, cid);
    if (reviewJump(cid)) g_list.aimMid = 0; // first: what moves the offset from here on is not its reader
    if (!chan.loaded) return paintPlaceholders(v);
    if (g_selOn && !(isLoaded(chan, g_selA.mid) && isLoaded(chan, g_selB.mid))) g_selOn = false; // its text is gone

    syncRows(chan.msgs, v); // all below counts on a row for each message
    landJump(chan, v);      // before the rows in view are measured, since these are others then
    if (g_list.bottom && g_scrollTo[SCROLL_MESSAGES] > 0) { // what grows below the list covers it
        const int by = g_list.bottom - int(area.bottom), room = belowRow(g_replyTo) - int(g_scrollTo[SCROLL_MESSAGES]);
        shiftView(by > 0 && room >= 0 && hasRow(g_replyTo) ? std::min(room, by) : by); // but not what one answers
    }
    measureNearView(chan.msgs, v); // once the view is where it belongs; the sum takes the new heights
    int viewH = area.bottom - area.top, total = topAreaHeight(chan) + rowsHeight() + px(PAD);
    int maxScroll = std::max(0, total - viewH);
    chan.height = total;
    g_list.least = chan.end ? A_HAIR : 0; // not before the view is held: who was at the old end stays there
    keepAim(v, maxScroll);                // an offset that scrollArea has cut would look like one that the reader chose
    centreJump(chan.msgs, v, maxScroll);
    scrollArea(area, SCROLL_MESSAGES, maxScroll);
    keepOffEnd();          // where all fits into the view, scrollArea has gone to the end
    askForJump(chan, cid); // one page at a time, and a jump's comes before those at the edges
    askAhead(chan, v, maxScroll);

    Clip clip(area);
    size_t regions = g_ctx->hits.size();
    int shift = entranceShift(), top = area.bottom + int(lroundf(g_scroll[SCROLL_MESSAGES])) - total + shift;
    if (top + topAreaHeight(chan) > area.top) paintTopArea(v, chan, top);
    paintRows(v, chan, shift);
    rememberView(v); // by the texts that the rows have noted
    clipHits(regions, area);
    g_tboxesPrev = g_tboxes;
    followMark(v, chan, maxScroll); // in the texts where they stand now; what it adds is measured next
    const auto [begin, end] = std::minmax(g_selA.mid, g_selB.mid);
    for (Msg& m : chan.msgs) // a page that came anew; what is marked is copied by its layout
        if (g_selOn && !m.layout && begin <= m.mid && m.mid <= end) measure(m, false, v);
    paintPresentPill(area, cid); // over the rows, and takes the mouse from them
}

bool showsNewest(long long cid) {
    const ChanState& chan = chanStateOf(cid);
    const float at = g_scrollTo[SCROLL_MESSAGES];
    if (chan.end || at <= 0 || chan.msgs.empty() || g_list.rows.empty()) return !chan.end && at <= 0;
    const RowSize& newest = g_list.rows.back(); // what has come since stands below the view
    return newest.mid >= chan.msgs.back().mid && at < float(px(PAD) + newest.h);
}

long long firstInView(long long cid) { return g_list.cid == cid ? g_list.topMid : 0; }

long long messageInView(long long cid) {
    if (!g_list.topMid || g_list.cid != cid || g_scrollTo[SCROLL_MESSAGES] <= 0) return 0;
    int middle = int(lroundf(g_scrollTo[SCROLL_MESSAGES])) + g_list.viewH / 2, firstTop = 0;
    size_t first = 0, last = 0;
    return rowsBetween(middle, middle + 1, first, last, firstTop) ? g_list.rows[first].mid : g_list.topMid;
}

ChanState keptInView(long long cid) {
    if (g_list.cid != cid || !chanStateOf(cid).loaded || chanStateOf(cid).msgs.empty()) return {};
    ChanState chan = std::move(g_chan[cid]);
    chan.loading = false;
    askAgain(chan);
    return chan;
}
