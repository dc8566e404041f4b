#include "messages/view/list.h"

#include <ranges>
#include <span>

#include "base/text.h"
#include "messages/composer/send.h"
#include "messages/navigation.h"
#include "messages/view/embeds.h"
#include "messages/view/jumps.h"
#include "messages/view/rows.h"
#include "messages/view/select.h"
#include "messages/view/toolbar.h"
#include "platform/reading.h"
#include "store/pages.h"
#include "store/permissions.h"
#include "ui/drag.h"
#include "ui/nextframe.h"
#include "ui/ui.h"

long long g_flashMid = 0;
unsigned g_flashAt = 0;
std::map<long long, uint32_t> g_msgBorn;
std::map<long long, long long> g_newSince;

namespace {

const long long GROUP_MS = 420000; // after this pause a message gets a header, even if the author is the same
const int PAD = 16;                // below the newest message
const int ASK_AHEAD = 300;         // request the next page when less than this is left above or below the view
const int NEAR_END = 5;            // counts as the end, because a touchpad rarely stops exactly there

// ---- rows ----

// Positions are measured from the bottom of the list upwards, as the scroll offset is.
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
    const Msg* data = nullptr; // address of the loaded messages, to notice that they have changed
    long long aimMid = 0;      // the message to which a jump is gliding

    // From the last frame:
    RECT area{};
    bool newerMissing = false; // the newest messages were not loaded
    long long topMid = 0;      // the topmost visible message
    long long heldMid = 0;     // holdView() keeps the lower edge of this message in place
    int heldAt = 0;            // where that edge was
};
ListState g_list;

int viewHeight() { return int(g_list.area.bottom - g_list.area.top); }

bool startsGroup(const std::vector<Msg>& msgs, size_t i) {
    const Msg& m = msgs[i];
    if (m.kind) return false;
    if (!i || m.reply || !m.via.empty()) return true; // the line about the answered message or command needs it
    const Msg& before = msgs[i - 1];
    return before.kind || before.uid != m.uid || before.pli != m.pli || m.ts - before.ts > GROUP_MS;
}

bool isJumbo(const Msg& m) {
    const int MOST = 27; // emoji; with more of them, or with text, all stay small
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

// Estimates the height of a row, with 8 pixels for each letter.
int estimate(const Msg& m, bool header, const ListView& v) {
    int line = lineHeight(F[FONT_BODY]) + px(3), perLine = std::max(10, v.textW / px(8));
    int lines = m.text.empty() ? 0 : 1 + int(m.text.size()) / perLine;
    lines += int(std::count(m.text.begin(), m.text.end(), L'\n'));
    return lines * line + rowFrameHeight(v, m, header);
}

int measure(Msg& m, bool header, const ListView& v) {
    if (!m.layout || m.layoutW != v.textW) {
        // A system message is an English sentence, even if it begins with a name that is read from right to left.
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

// Computes `below` of all rows. To be called whenever a height has changed.
void stackRows() {
    int below = px(PAD);
    for (Row& row : std::views::reverse(g_list.rows)) row.below = std::exchange(below, below + row.height);
}

// Makes a row for each loaded message. Keeps the heights that were measured.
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

// Returns the visible rows, and those up to `margin` pixels above or below the view.
std::span<Row> rowsInView(int margin = 0) {
    const int offset = int(lroundf(g_scroll[SCROLL_MESSAGES]));
    return rowsBetween(offset - margin, offset + viewHeight() + margin);
}

size_t indexOf(const Row& row) { return size_t(&row - g_list.rows.data()); }

// Returns null if the message is not loaded.
const Row* rowOf(long long mid) {
    const auto row = std::ranges::lower_bound(g_list.rows, mid, {}, &Row::mid);
    return row != g_list.rows.end() && row->mid == mid ? &*row : nullptr;
}

// Returns the lower edge of this message's row, or if it is not loaded, the edge above all newer messages.
int lowerEdge(long long mid) {
    const auto newer = std::ranges::upper_bound(g_list.rows, mid, {}, &Row::mid);
    return newer == g_list.rows.end() ? px(PAD) : newer->top();
}

int topAreaHeight(const ChanState& chan) { return chan.more ? px(46) : px(172); }

int maxScroll(const ChanState& chan) { return std::max(0, chan.height - viewHeight()); }

// ---- why did the view jump? ----

bool isAtEnd() { return g_scrollTo[SCROLL_MESSAGES] <= px(NEAR_END); }

// At its lower end the view moves on to each new message. It stays where it is while the newest messages are not
// loaded: the user goes on reading where the next page begins.
bool followsNewest() { return isAtEnd() && !g_list.newerMissing; }

void shiftView(int by) {
    for (float* offset : {g_scroll, g_scrollTo})
        offset[SCROLL_MESSAGES] = std::max(offset[SCROLL_MESSAGES] + float(by), 0.0f);
}

// A growing composer covers the lowest rows instead of pushing all rows up, but not the message that is being answered.
void letComposerCover(const RECT& area) {
    const int grown = int(g_list.area.bottom - area.bottom);
    const bool first = !std::exchange(g_list.area, area).bottom;
    if (first || followsNewest()) return;
    const int room = lowerEdge(g_replyTo) - int(g_scrollTo[SCROLL_MESSAGES]);
    shiftView(grown > 0 && room >= 0 && rowOf(g_replyTo) ? std::min(room, grown) : grown);
}

// Once the message of a jump is loaded, the view glides to it, or starts near it if its page has replaced the old view.
void landJump(const ChanState& chan) {
    const bool toNewest = g_jumpMid == PRESENT, loaded = toNewest ? !chan.missingFrom : rowOf(g_jumpMid) != nullptr;
    if (!loaded) return;
    const bool replaced = !rowOf(g_list.topMid);
    float &at = g_scroll[SCROLL_MESSAGES], &to = g_scrollTo[SCROLL_MESSAGES];
    if (toNewest) {
        g_list.newerMissing = false;
        to = 0;
        if (replaced) at = 0;
    } else {
        g_list.aimMid = g_flashMid = g_jumpMid;
        g_flashAt = GetTickCount();
        if (replaced) {
            g_list.heldMid = g_jumpMid;
            g_list.heldAt = lowerEdge(g_jumpMid);
            at = to = float(std::max(g_list.heldAt - viewHeight() / 2, 0));
        }
    }
    endJump(g_list.cid);
}

// Keeps what the user reads in place while rows above or below it come, go or change their height. Only rows near the
// view are measured; others may come near by that, hence several passes.
void holdView(std::vector<Msg>& msgs, const ListView& v) {
    bool changed = true;
    for (int pass = 0; pass < 4 && changed; pass++) {
        const int edge = lowerEdge(g_list.heldMid);
        if (g_list.heldMid && !followsNewest()) shiftView(edge - std::exchange(g_list.heldAt, edge));
        changed = false;
        for (Row& row : rowsInView(viewHeight() / 4)) {
            const size_t i = indexOf(row);
            row.header = startsGroup(msgs, i); // may have changed by an edit or a deletion
            const int height = measure(msgs[i], row.header, v);
            changed |= std::exchange(row.height, height) != height;
        }
        if (changed) stackRows();
    }
}

// Computes the target of a jump again in each frame, because the rows on the way are measured only when they are near.
void followAim(const ChanState& chan) {
    const Row* row = rowOf(g_list.aimMid);
    if (!row) {
        g_list.aimMid = 0;
        return;
    }
    const int above = std::max(px(40), (viewHeight() - row->height) / 2); // in the middle, or a high row near the top
    const int offset = std::clamp(row->top() + above - viewHeight(), 0, maxScroll(chan));
    g_scrollTo[SCROLL_MESSAGES] = float(offset);
    const bool waits = !offset && g_list.newerMissing; // for the next page, which belongs below the message
    if (g_scroll[SCROLL_MESSAGES] != float(offset)) g_animating = true;
    else if (!waits) g_list.aimMid = 0;
}

// Does everything that moves the view without the user.
void placeView(ChanState& chan, const ListView& v) {
    letComposerCover(v.area);
    landJump(chan);
    holdView(chan.msgs, v);
    chan.height = topAreaHeight(chan) + (g_list.rows.empty() ? px(PAD) : g_list.rows.front().top());
    // Only now, so that a page that has just arrived doesn't move the view to its end.
    g_list.newerMissing = chan.missingFrom;
    followAim(chan);
    scrollArea(v.area, SCROLL_MESSAGES, maxScroll(chan)); // not beyond the ends
    viewPlaced();
}

// Chooses what holdView() keeps in place in the next frame: the upper edge of the text nearest to the middle of the
// view. That is the lower edge of `mid - 1`.
void rememberView() {
    g_list.topMid = g_list.heldMid = 0;
    const std::span<Row> rows = rowsInView();
    if (rows.empty()) return;
    g_list.topMid = rows.front().mid;
    const int middle = int(g_list.area.top + g_list.area.bottom) / 2;
    auto away = [=](const TBox& text) { return std::max({int(text.r.top) - middle, middle - int(text.r.bottom), 0}); };
    const auto read = std::ranges::min_element(g_tboxes, {}, away);
    long long held = read == g_tboxes.end() ? g_list.topMid : read->mid - 1;
    if (g_hbShown && PtInRect(&g_hbRect, g_ctx->mouse)) held = g_hbMid - 1; // keeps the toolbar under the pointer
    g_list.heldMid = std::max(held, g_list.rows[0].mid); // the first row may lose its header when an older page arrives
    g_list.heldAt = lowerEdge(g_list.heldMid);
}

// ---- who asks for older messages? ----

// Returns the id before which a page must be requested to get the messages in view.
long long pageInView() {
    const size_t SOME = 25; // fewer than a page has
    const int low = int(g_scrollTo[SCROLL_MESSAGES]);
    const std::span<Row> rows = rowsBetween(low, low + viewHeight());
    if (followsNewest() || rows.empty()) return PRESENT;
    const size_t last = indexOf(rows.front()) + std::max(rows.size(), SOME) - 1;
    return g_list.rows[std::min(last, g_list.rows.size() - 1)].mid + 1;
}

// After a lost connection, marks the messages in view to be loaded again.
void markForReload(ChanState& chan) {
    chan.renewBefore = pageInView();
    if (chan.renewBefore != PRESENT) chan.missingFrom = chan.renewBefore; // newer messages are to be loaded later
}

// Requests one page at a time, the most urgent first: what a new connection must load again, what a jump waits for, or
// the next messages if the user is near one end of the loaded ones.
void askForPages(ChanState& chan, const ListView& v) {
    const float at = g_scrollTo[SCROLL_MESSAGES];
    const bool newer = chan.missingFrom && at <= px(ASK_AHEAD);
    const bool older = chan.more && at >= maxScroll(chan) - px(ASK_AHEAD);
    if (!chan.renewBefore && !g_jumpMid && !newer && !older) return;
    if (historyOutstanding(chan)) return frameIn(HISTORY_ANSWER_MS);

    if (chan.renewBefore == PRESENT) markForReload(chan); // the user may have scrolled up since
    if (chan.renewBefore) return requestHistory(v.cid, chan.renewBefore);
    if (const long long page = pageForJump(chan)) return requestHistory(v.cid, page);
    if (newer) return requestHistory(v.cid, nextPageBefore(chan, channelOf(v.cid).last));
    if (older) requestHistory(v.cid, chan.msgs.empty() ? chan.missingFrom : chan.msgs.front().mid);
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
    if (g_hbShown && g_hbRect.top <= y + px(9) && g_hbRect.bottom >= y - px(9)) { // ends beside the toolbar
        if (g_hbRect.left > v.textX) right = g_hbRect.left - px(8);
        else left = g_hbRect.right + px(8);
    }
    const int width = textSize(F[FONT_TAG], L"NEW") + px(14);
    const bool atLeft = !row.header && beginsRight(msg); // at the right, it would cover the first word
    RECT pill{atLeft ? left : right - width, y - px(8), atLeft ? left + width : right, y + px(9)};
    (atLeft ? left : right) = atLeft ? pill.right + px(6) : pill.left - px(6);
    if (right > left) fillRect({left, y, right, y + std::max(1, px(1))}, NEW_RED);
    fillR(pill, 5 * g_dpi, NEW_RED);
    txt(L"NEW", pill, F[FONT_TAG], WHITE, TEXT_CENTRE);
}

// Returns the first message of others after the one in g_newSince: the "NEW" line stands above it. 0 for none.
long long firstUnread(const std::vector<Msg>& msgs, long long cid) {
    auto since = g_newSince.find(cid);
    if (since == g_newSince.end()) return 0;
    auto later = std::upper_bound(msgs.begin(), msgs.end(), since->second,
                                  [](long long mid, const Msg& m) { return mid < m.mid; });
    later = std::find_if(later, msgs.end(), [](const Msg& m) { return m.uid != g_me.id; });
    return later == msgs.end() ? 0 : later->mid;
}

void paintRows(const ListView& v, ChanState& chan, int bottom) {
    // Messages with a recent seenTick stay in memory. Those near the view must, or they would be requested again.
    const int kept = std::max(viewHeight() / 2, px(ASK_AHEAD));
    for (const Row& row : rowsInView(kept)) chan.msgs[indexOf(row)].seenTick = chan.shownAt;

    const long long unread = firstUnread(chan.msgs, v.cid);
    const Msg *firstNew = nullptr, *under = nullptr; // `under` the pointer
    MsgRow newRow, underRow;
    for (const Row& row : rowsInView()) {
        const Msg& msg = chan.msgs[indexOf(row)];
        const MsgRow place{bottom - row.top(), bottom - row.below, row.header};
        if (row.mid == unread) {
            firstNew = &msg;
            newRow = place;
        }
        if (paintMessageRow(v, msg, place)) {
            under = &msg;
            underRow = place;
        }
    }
    if (under) paintHoverToolbar(v, *under, underRow);
    if (firstNew) paintUnreadLine(v, *firstNew, newRow);
}

void paintContent(const ListView& v, ChanState& chan) {
    const size_t regions = g_ctx->hits.size();
    const int bottom = v.area.bottom + int(lroundf(g_scroll[SCROLL_MESSAGES])) + entranceShift();
    const int top = bottom - chan.height;
    if (top + topAreaHeight(chan) > v.area.top) paintTopArea(v, chan, top);
    paintRows(v, chan, bottom);
    clipHits(regions, v.area);
    g_tboxesPrev = g_tboxes;
}

// ---- selected text ----

bool isLoaded(const ChanState& chan, long long mid) {
    return !chan.msgs.empty() && chan.msgs.front().mid <= mid && mid <= chan.msgs.back().mid;
}

// While the user drags a selection beyond the edge of the list, scrolls and extends the selection to the pointer.
// Called after painting, because it looks for the pointer among the texts of this frame.
void followSelection(const ListView& v, const ChanState& chan) {
    if (g_drag.kind != DRAG_TEXT || !g_drag.active || g_selCid != v.cid || !isLoaded(chan, g_selA.mid)) return;
    const int y = g_drag.curY;
    const float by = y < v.area.top || y >= v.area.bottom ? scrollAtEdge(y, v.area.top, v.area.bottom) : 0;
    float& to = g_scrollTo[SCROLL_MESSAGES];
    to = std::clamp(to - by, 0.0f, float(maxScroll(chan)));
    g_animating |= selFollow() || to != g_scroll[SCROLL_MESSAGES];
}

// Copying needs the layouts of all selected messages, also of those that are not in view.
void layOutSelection(ChanState& chan, const ListView& v) {
    const auto [begin, end] = std::minmax(g_selA.mid, g_selB.mid);
    for (Msg& m : chan.msgs)
        if (g_selOn && !m.layout && begin <= m.mid && m.mid <= end) measure(m, false, v); // makes the layout
}

ListView viewOf(RECT area, long long cid) {
    const Channel& c = channelOf(cid);
    ListView v;
    v.area = area;
    v.cid = cid;
    v.gid = c.kind == CH_DM ? 0 : c.gid;
    v.textX = area.left + px(20) + px(38) + px(14); // margin, avatar, gap
    v.textW = std::max(px(80), int(area.right) - v.textX - px(24));
    v.mayWrite = mayWriteIn(cid);
    v.mayReact = canIn(cid, Perm::AddReactions);
    v.mayPin = canIn(cid, Perm::ManageMessages | Perm::PinMessages);
    v.mayManage = moderates(c, Perm::ManageMessages);
    return v;
}

} // namespace

void paintMessages(RECT area, long long cid) {
    ChanState& chan = g_chan[cid];
    const ListView v = viewOf(area, cid);
    chan.shownAt = g_paintAt;
    g_tboxes.clear();
    if (!g_hbShown) g_hbMid = 0;
    g_hbShown = false;
    const bool selectionGone = chan.loaded && !(isLoaded(chan, g_selA.mid) && isLoaded(chan, g_selB.mid));
    if (g_selCid != cid || selectionGone) g_selOn = false;
    if (reviewJump(cid) || userScrolled()) g_list.aimMid = 0; // the user wants to go elsewhere
    if (!chan.loaded) {
        g_list.newerMissing = false; // the newest messages come first
        return paintPlaceholders(v);
    }

    syncRows(chan.msgs, v);
    placeView(chan, v);
    askForPages(chan, v);

    Clip clip(area);
    paintContent(v, chan);
    rememberView();
    followSelection(v, chan);
    layOutSelection(chan, v);
    paintPresentPill(area, cid); // after the rows, so it is above them
}

bool showsNewest(long long cid) {
    const ChanState& chan = chanStateOf(cid);
    // If the newest messages have just been loaded, the next frame puts them below the view.
    const bool atEnd = g_list.cid == cid ? followsNewest() : isAtEnd();
    if (chan.missingFrom || atEnd || chan.msgs.empty() || g_list.rows.empty()) return !chan.missingFrom && atEnd;
    const Row& newest = g_list.rows.back(); // messages that have arrived since the last frame have no row yet
    return newest.mid >= chan.msgs.back().mid && g_scrollTo[SCROLL_MESSAGES] < float(newest.top());
}

long long firstInView(long long cid) { return g_list.cid == cid ? g_list.topMid : 0; }

bool isMessageInView(long long cid, long long mid) {
    const Row* row = g_list.cid == cid ? rowOf(mid) : nullptr;
    const int low = int(lroundf(g_scrollTo[SCROLL_MESSAGES]));
    return row && row->below < low + viewHeight() && row->top() > low;
}

void forgetList() { g_list = {}; }

long long messageInView(long long cid) {
    if (!g_list.topMid || g_list.cid != cid || followsNewest()) return 0;
    const int middle = int(lroundf(g_scrollTo[SCROLL_MESSAGES])) + viewHeight() / 2;
    const std::span<Row> rows = rowsBetween(middle, middle + 1);
    return rows.empty() ? g_list.topMid : rows.front().mid;
}

ChanState keptInView(long long cid) {
    if (g_list.cid != cid || !chanStateOf(cid).loaded || chanStateOf(cid).msgs.empty()) return {};
    ChanState chan = std::move(g_chan[cid]);
    chan.loading = false; // a pending request was lost with the connection
    markForReload(chan);
    return chan;
}
