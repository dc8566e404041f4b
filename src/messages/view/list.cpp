#include "messages/view/list.h"

#include <ranges>
#include <span>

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

// ---- rows ----

// Lengths count from the bottom of the content, as the scroll offset does.
struct Row {
    long long mid = 0;
    int height = 0; // an estimate until the row comes near the view
    int below = 0;  // the height of everything below the row
    bool header = false;
    int top() const { return below + height; }
};

struct ListState {
    long long cid = 0;
    std::vector<Row> rows;     // one for each loaded message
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

void stackRows() {
    int below = px(PAD);
    for (Row& row : std::views::reverse(g_list.rows)) row.below = std::exchange(below, below + row.height);
}

// Makes a row for each loaded message. What was measured stays.
void syncRows(const std::vector<Msg>& msgs, const ListView& v) {
    if (g_list.cid != v.cid) g_list = {.cid = v.cid};
    if (sameMessages(msgs)) return;
    const std::vector<Row> old = std::exchange(g_list.rows, {});
    g_list.rows.reserve(msgs.size());
    auto known = old.begin();
    for (size_t i = 0; i < msgs.size(); i++) {
        Row row{.mid = msgs[i].mid, .header = startsGroup(msgs, i)};
        while (known != old.end() && known->mid < row.mid) ++known;
        const bool same = known != old.end() && known->mid == row.mid && known->header == row.header;
        row.height = same ? known->height : estimate(msgs[i], row.header, v);
        g_list.rows.push_back(row);
    }
    g_list.data = msgs.data();
    stackRows();
}

std::span<Row> rowsBetween(int low, int high) {
    auto& rows = g_list.rows;
    const auto first = std::ranges::partition_point(rows, [=](const Row& row) { return row.below >= high; });
    return {first, std::partition_point(first, rows.end(), [=](const Row& row) { return row.top() > low; })};
}

int viewHeight() { return g_list.viewH; }

// The visible rows, and those up to `margin` pixels above and below the view.
std::span<Row> rowsInView(int margin = 0) {
    const int offset = int(lroundf(g_scroll[SCROLL_MESSAGES]));
    return rowsBetween(offset - margin, offset + viewHeight() + margin);
}

size_t indexOf(const Row& row) { return size_t(&row - g_list.rows.data()); }

// Null if the message is not loaded.
const Row* rowOf(long long mid) {
    const auto row = std::ranges::lower_bound(g_list.rows, mid, {}, &Row::mid);
    return row != g_list.rows.end() && row->mid == mid ? &*row : nullptr;
}

// The lower edge of this message's row. All newer messages lie below it, even if this one is not loaded.
int lowerEdge(long long mid) {
    const auto newer = std::ranges::upper_bound(g_list.rows, mid, {}, &Row::mid);
    return newer == g_list.rows.end() ? px(PAD) : newer->top();
}

void shiftView(int by) {
    g_scroll[SCROLL_MESSAGES] += float(by);
    g_scrollTo[SCROLL_MESSAGES] += float(by);
    g_list.aimAt += float(by);
}

void keepOffEnd() {
    for (float* offset : {g_scroll, g_scrollTo})
        offset[SCROLL_MESSAGES] = std::max(offset[SCROLL_MESSAGES], g_list.least);
}

// While the reader has scrolled up, what grows above or below the line that he reads must not move it.
void holdView() {
    keepOffEnd(); // he may have come to it since the last frame
    if (!g_list.topMid || g_scrollTo[SCROLL_MESSAGES] <= 0) return;
    int now = lowerEdge(g_list.heldMid);
    shiftView(now - g_list.below);
    g_list.below = now;
}

void measureNearView(std::vector<Msg>& msgs, const ListView& v) {
    for (int pass = 0; pass < 4; pass++) { // a changed height may bring others into view
        holdView();
        bool changed = false;
        for (Row& row : rowsInView(viewHeight() / 4)) {
            const size_t i = indexOf(row);
            row.header = startsGroup(msgs, i); // an edit or a deletion may have changed it
            const int height = measure(msgs[i], row.header, v);
            changed |= std::exchange(row.height, height) != height;
        }
        if (!changed) return;
        stackRows();
    }
}

void rememberView(const ListView& v) {
    g_list.topMid = 0;
    g_list.bottom = int(v.area.bottom);
    const std::span<Row> rows = rowsInView();
    if (rows.empty()) return;
    g_list.topMid = rows.front().mid;
    const int middle = int(v.area.top + v.area.bottom) / 2;
    auto away = [=](const TBox& text) { return std::max({int(text.r.top) - middle, middle - int(text.r.bottom), 0}); };
    const auto read = std::ranges::min_element(g_tboxes, {}, away);
    long long held = read == g_tboxes.end() ? g_list.topMid : read->mid - 1;
    if (g_hbShown && PtInRect(&g_hbRect, g_ctx->mouse)) held = g_hbMid - 1; // else its tools would slip away
    g_list.heldMid = std::max(held, g_list.rows[0].mid);                    // which loses its header to an older page
    g_list.below = lowerEdge(g_list.heldMid);
}

// ---- history ----

// The page that holds what is in view: before which message it is asked for.
long long pageInView() {
    const size_t SOME = 25; // fewer than a page has
    const int low = int(g_scrollTo[SCROLL_MESSAGES]);
    const std::span<Row> rows = rowsBetween(low, low + viewHeight());
    if (g_scrollTo[SCROLL_MESSAGES] <= 0 || rows.empty()) return PRESENT;
    const size_t last = indexOf(rows.front()) + std::max(rows.size(), SOME) - 1;
    return g_list.rows[std::min(last, g_list.rows.size() - 1)].mid + 1;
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

void aimAt(const Row& row, const ListView& v, int maxScroll) {
    int viewH = v.area.bottom - v.area.top, above = std::max(px(40), (viewH - row.height) / 2);
    int target = row.top() - viewH + above;
    g_scrollTo[SCROLL_MESSAGES] = g_list.aimAt = std::max(float(std::min(target, maxScroll)), g_list.least);
    g_list.aimMid = row.mid;
}

// The rows that a jump passes are measured on the way: what was their estimated height moves the end of the way.
// Whoever scrolls meanwhile is free to go.
void keepAim(const ListView& v, int maxScroll) {
    if (!g_list.aimMid) return;
    const Row* row = rowOf(g_list.aimMid);
    bool scrolled = g_scrollTo[SCROLL_MESSAGES] != g_list.aimAt;
    if (scrolled || !row) return void(g_list.aimMid = 0);
    aimAt(*row, v, maxScroll);
    const bool atEnd = g_list.aimAt < 1 && g_list.least > 0; // what belongs below it comes next
    if (g_scroll[SCROLL_MESSAGES] != g_list.aimAt) g_animating = true;
    else if (!atEnd) g_list.aimMid = 0;
}

// The newest ones are there. Or the page of a jump has taken the place of what was in view: there is no way that could
// pass by.
void landJump(const ChanState& chan, const ListView& v) {
    const bool passes = rowOf(g_list.topMid);
    if (g_jumpMid == PRESENT && !chan.end) {
        endJump(v.cid);
        g_scrollTo[SCROLL_MESSAGES] = g_list.least = 0;
        if (!passes) g_scroll[SCROLL_MESSAGES] = 0;
    }
    if (!g_jumpMid || passes || !rowOf(g_jumpMid)) return;
    g_list.topMid = g_list.heldMid = g_jumpMid;
    g_list.below = lowerEdge(g_jumpMid);
    const float middle = float(g_list.below - (v.area.bottom - v.area.top) / 2);
    g_scroll[SCROLL_MESSAGES] = g_scrollTo[SCROLL_MESSAGES] = std::max(middle, 0.0f);
}

void centreJump(std::vector<Msg>& msgs, const ListView& v, int maxScroll) {
    const auto msg = std::ranges::find(msgs, g_jumpMid, &Msg::mid);
    if (!g_jumpMid || msg == msgs.end()) return;
    Row& row = g_list.rows[size_t(msg - msgs.begin())];
    row.height = measure(*msg, row.header, v);
    stackRows();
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

void paintRows(const ListView& v, ChanState& chan, int bottom) {
    const int kept = std::max(viewHeight() / 2, px(ASK_AHEAD)); // with less, the list would ask for them again
    for (const Row& row : rowsInView(kept)) chan.msgs[indexOf(row)].seenTick = chan.shownAt;

    const long long unread = firstUnread(chan.msgs, v.cid);
    const Msg *firstNew = nullptr, *under = nullptr; // the mouse
    MsgRow newRow, underRow;
    for (const Row& row : rowsInView()) {
        const Msg& msg = chan.msgs[indexOf(row)];
        const MsgRow place{bottom - row.top(), bottom - row.below, row.header};
        if (row.mid == unread) firstNew = &msg, newRow = place;
        if (paintMessageRow(v, msg, place)) under = &msg, underRow = place;
    }
    if (under) paintHoverToolbar(v, *under, underRow);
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

    syncRows(chan.msgs, v);
    g_list.viewH = int(area.bottom - area.top);
    landJump(chan, v); // before the rows in view are measured, since these are others then
    if (g_list.bottom && g_scrollTo[SCROLL_MESSAGES] > 0) { // what grows below the list covers it
        const int by = g_list.bottom - int(area.bottom), room = lowerEdge(g_replyTo) - int(g_scrollTo[SCROLL_MESSAGES]);
        shiftView(by > 0 && room >= 0 && rowOf(g_replyTo) ? std::min(room, by) : by); // but not what one answers
    }
    measureNearView(chan.msgs, v); // once the view is where it belongs; the sum takes the new heights
    int viewH = area.bottom - area.top,
        total = topAreaHeight(chan) + (g_list.rows.empty() ? px(PAD) : g_list.rows.front().top());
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
    const int bottom = area.bottom + int(lroundf(g_scroll[SCROLL_MESSAGES])) + entranceShift(), top = bottom - total;
    if (top + topAreaHeight(chan) > area.top) paintTopArea(v, chan, top);
    paintRows(v, chan, bottom);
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
    const Row& newest = g_list.rows.back(); // what has come since stands below the view
    return newest.mid >= chan.msgs.back().mid && at < float(newest.top());
}

long long firstInView(long long cid) { return g_list.cid == cid ? g_list.topMid : 0; }

long long messageInView(long long cid) {
    if (!g_list.topMid || g_list.cid != cid || g_scrollTo[SCROLL_MESSAGES] <= 0) return 0;
    const int middle = int(lroundf(g_scrollTo[SCROLL_MESSAGES])) + viewHeight() / 2;
    const std::span<Row> rows = rowsBetween(middle, middle + 1);
    return rows.empty() ? g_list.topMid : rows.front().mid;
}

ChanState keptInView(long long cid) {
    if (g_list.cid != cid || !chanStateOf(cid).loaded || chanStateOf(cid).msgs.empty()) return {};
    ChanState chan = std::move(g_chan[cid]);
    chan.loading = false;
    askAgain(chan);
    return chan;
}
