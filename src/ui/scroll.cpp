#include "ui/scroll.h"

#include <optional>

#include "ui/drag.h"
#include "ui/draw.h"
#include "ui/frame.h"
#include "ui/moving.h"
#include "ui/theme.h"

float g_scroll[SCROLL_COUNT] = {}, g_scrollTo[SCROLL_COUNT] = {};
std::vector<ScrollArea> g_scrollAreas;

void scrollArea(const RECT& r, int id, int max) {
    max = std::max(max, 0);
    for (float* offset : {&g_scroll[id], &g_scrollTo[id]}) *offset = std::clamp(*offset, 0.0f, (float)max);
    g_scrollAreas.push_back({r, id, max});
}

// Called at the press and at every move. A press beside the thumb moves its middle under the mouse.
static void dragThumb(int y, const RECT& track, int thumbTop, int thumb, const ScrollArea& area) {
    static int session = -1, grab = 0;
    if (std::exchange(session, g_dragSession) != g_dragSession)
        grab = y < thumbTop || y > thumbTop + thumb ? thumb / 2 : y - thumbTop;
    float way = std::max<int>(track.bottom - track.top - thumb, 1);
    float at = std::clamp((y - grab - track.top) / way, 0.0f, 1.0f);
    g_scroll[area.id] = g_scrollTo[area.id] = area.max * (area.id == SCROLL_MESSAGES ? 1 - at : at);
}

static void drawScrollbar(const ScrollArea& area, bool interactive) {
    constexpr unsigned long long OVER_TRACK = 0x3db844f03f7a1b76, NEAR = 0xdbefbea9bec4978d; // see rectKey
    const RECT& r = area.rect;
    int height = r.bottom - r.top;
    RECT track{r.right - px(12), r.top + px(4), r.right, r.bottom + px(4) - px(8)};
    float at = std::clamp(g_scroll[area.id] / area.max, 0.0f, 1.0f);
    if (area.id == SCROLL_MESSAGES) at = 1 - at; // its offset counts from the bottom

    bool overTrack = interactive && hovered(track), near = interactive && (overTrack || hovered(r));
    // Made from the number of the area, not from its rectangle, so the animations go on when its size changes.
    unsigned long long key = (unsigned long long)area.id << 48 | ((unsigned long long)area.id * 0x10000 + 0x10000);
    float wide = animIn(track, key ^ OVER_TRACK, overTrack, 120);
    float visible = animIn(track, key ^ NEAR, near ? 1 : 0.45f, 200);

    float length = height - px(8), thumb = std::max((float)height * length / (area.max + height), (float)px(32));
    float w = (4 + 3 * wide) * g_dpi;
    int left = (int)(track.right - 3 * g_dpi - w), right = left + (int)ceilf(w),
        top = (int)(track.top + (length - thumb) * at);
    if (wide > 0.01f) fillR({left, track.top, right, track.bottom}, w / 2, C.raised, (unsigned char)(wide * 140));
    fillR({left, top, right, top + (int)thumb}, w / 2, mix(C.border, C.textMuted, 0.35f + 0.45f * wide),
          (unsigned char)(visible * 255));

    if (interactive) hit(track)->drag = [=](int, int y) { dragThumb(y, track, top, (int)thumb, area); };
}

void drawScrollbars(bool interactive) {
    for (const ScrollArea& area : g_scrollAreas)
        if (area.max && area.rect.bottom - area.rect.top >= px(48)) drawScrollbar(area, interactive);
}

// ---- lists ----

namespace {

struct List {
    long long list = 0;        // the list that the area showed in its last frame
    std::vector<ListRow> rows; // of that frame
    long long held = 0;        // the row that was kept at its place on the screen
    long long wanted = 0;      // the row to scroll to as soon as it exists
    long long chosen = 0, dropped = 0;
    bool chosenLeft = false; // others have moved the chosen row while it was in view
    float droppedAt = 0;     // the offset when the row was dropped
};
List g_lists[SCROLL_COUNT];

// Compares a list with its last frame. `i` is the index of a row in that frame; outside the list, rows are empty.
struct Change {
    List& last;
    const FindRow& find; // in this frame
    int view;
    float &at, &to;

    int indexOf(long long id) const { return int(std::ranges::find(last.rows, id, &ListRow::id) - last.rows.begin()); }
    ListRow row(int i) const { return i >= 0 && i < int(last.rows.size()) ? last.rows[size_t(i)] : ListRow{}; }
    bool inView(int i) const { return row(i).top < at + view && row(i).top + row(i).height > at; }
    std::optional<int> moved(int i) const { // by how many pixels; nothing if the row is gone
        const ListRow now = row(i).height ? find(row(i).id) : ListRow{};
        return now.height ? std::optional(now.top - row(i).top) : std::nullopt;
    }
    // True if the row is gone, or has moved unlike both neighbours, as when a member goes offline.
    bool leftPlace(int i) const { return !moved(i) || (moved(i) != moved(i - 1) && moved(i) != moved(i + 1)); }
};

// A dropped row is wanted once it has moved without the row above it, unless the user has scrolled on by then.
void wantDropped(const Change& c) {
    const int i = c.indexOf(c.last.dropped);
    const bool waits = c.row(i).height && std::abs(c.to - c.last.droppedAt) < px(60);
    if (!waits || c.moved(i) == (i ? c.moved(i - 1) : 0)) return;
    const long long dropped = std::exchange(c.last.dropped, 0);
    c.last.wanted = c.find(dropped).height ? dropped : 0; // 0 if it is in a folded category
}

// The chosen row is wanted if it is a new choice, or if the list `follows` it after others have moved it.
void wantChosen(const Change& c, long long chosen, bool follows) {
    const int i = c.indexOf(chosen);
    if (c.inView(i) && c.leftPlace(i)) c.last.chosenLeft = true;
    const bool another = std::exchange(c.last.chosen, chosen) != chosen;
    if (!another && !(follows && chosen && c.last.chosenLeft)) return;
    c.last.wanted = chosen;
    c.last.chosenLeft = false;
}

// Keeps a row still on the screen: the first one that is at least half visible (wholly, if its height has changed) and
// has not left its place among the others. At the top of the list nothing is held, so that new rows appear.
void holdView(const Change& c) {
    const auto holds = [&](int i) {
        const ListRow row = c.row(i);
        const bool whole = row.top >= c.at, half = row.top + row.height / 2 >= c.at;
        return c.inView(i) && (whole || (half && c.find(row.id).height == row.height)) && !c.leftPlace(i);
    };
    int held = c.to > 0 ? 0 : int(c.last.rows.size());
    while (c.row(held).height && !holds(held)) held++;
    // In a grid, a new row moves the others to the next column and back. There the same row goes on holding the view.
    const int before = c.indexOf(c.last.held);
    if (before > held && c.row(before).top == c.row(held).top && !c.leftPlace(before)) held = before;
    c.last.held = c.row(held).id;
    const int by = c.moved(held).value_or(0);
    c.at += float(by);
    c.to += float(by);
}

// The wanted row comes into view by the shortest way, or into the middle if it was far away.
void showWanted(const Change& c) {
    const ListRow row = c.last.wanted ? c.find(c.last.wanted) : ListRow{};
    if (!row.height) return;
    c.last.wanted = 0;
    const float least = float(row.top + row.height - c.view), most = float(row.top), height = float(row.height);
    if (c.to >= most + height || c.to <= least - height) c.at = c.to = float(row.top - c.view / 2);
    else if (c.to > most || c.to < least) c.at = c.to = std::clamp(c.to, std::min(least, most), most);
}

} // namespace

std::vector<ListRow> evenRows(const std::vector<long long>& ids, int top, int height) {
    std::vector<ListRow> rows;
    for (long long id : ids) rows.push_back({id, std::exchange(top, top + height), height});
    return rows;
}

void scrollToRow(int id, long long row) { g_lists[id].wanted = row; }
void showDropped(int id, long long row) {
    g_lists[id].dropped = row;
    g_lists[id].droppedAt = g_scrollTo[id];
}
void noteVisibleRows(int id, std::vector<ListRow> seen) { g_lists[id].rows = std::move(seen); }

void keepRows(int id, long long list, int view, const FindRow& find, long long chosen, bool follows) {
    const Change change{g_lists[id], find, view, g_scroll[id], g_scrollTo[id]};
    if (std::exchange(change.last.list, list) != list) {
        change.last.rows.clear();
        change.at = change.to = 0;
    }
    wantDropped(change);
    wantChosen(change, chosen, follows);
    holdView(change);
    showWanted(change);
}

void keepRows(int id, long long list, int view, std::vector<ListRow> rows, long long chosen, bool follows) {
    const auto find = [&rows](long long row) {
        const auto found = std::ranges::find(rows, row, &ListRow::id);
        return found == rows.end() ? ListRow{} : *found;
    };
    keepRows(id, list, view, find, chosen, follows);
    noteVisibleRows(id, std::move(rows));
}
