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

// Runs at the press and on every move. A press beside the thumb brings its middle under the mouse.
static void dragThumb(int y, const RECT& track, int thumbTop, int thumb, const ScrollArea& area) {
    static int session = -1, grab = 0;
    if (std::exchange(session, g_dragSession) != g_dragSession)
        grab = y < thumbTop || y > thumbTop + thumb ? thumb / 2 : y - thumbTop;
    float way = std::max<int>(track.bottom - track.top - thumb, 1);
    float at = std::clamp((y - grab - track.top) / way, 0.0f, 1.0f);
    g_scroll[area.id] = g_scrollTo[area.id] = area.max * (area.id == SCROLL_MESSAGES ? 1 - at : at);
}

static void drawScrollbar(const ScrollArea& area, bool interactive) {
    constexpr unsigned long long OVER_TRACK = 0x3db844f03f7a1b76, NEAR = 0xdbefbea9bec4978d;
    const RECT& r = area.rect;
    int height = r.bottom - r.top;
    RECT track{r.right - px(12), r.top + px(4), r.right, r.bottom + px(4) - px(8)};
    float at = std::clamp(g_scroll[area.id] / area.max, 0.0f, 1.0f);
    if (area.id == SCROLL_MESSAGES) at = 1 - at;

    bool overTrack = interactive && hovered(track), near = interactive && (overTrack || hovered(r));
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

static struct {
    long long list = 0, chosen = 0, left = 0, wanted = 0, held = 0, dropped = 0;
    float droppedAt = 0;       // the offset then: whoever scrolls on is not led back
    std::vector<ListRow> rows; // of the last frame
} g_lists[SCROLL_COUNT];

std::vector<ListRow> evenRows(const std::vector<long long>& ids, int top, int height) {
    std::vector<ListRow> rows;
    for (long long id : ids) rows.push_back({id, std::exchange(top, top + height), height});
    return rows;
}

void showRow(int id, long long row) { g_lists[id].wanted = row; }
void showDropped(int id, long long row) { g_lists[id].dropped = row, g_lists[id].droppedAt = g_scrollTo[id]; }
void seeRows(int id, std::vector<ListRow> seen) { g_lists[id].rows = std::move(seen); }

void keepRows(int id, long long list, int view, const FindRow& find, long long chosen, bool writes) {
    auto& last = g_lists[id];
    float &at = g_scroll[id], &to = g_scrollTo[id];
    if (std::exchange(last.list, list) != list) {
        last.rows.clear();
        at = to = 0;
    }
    const auto way = [&](size_t i) -> std::optional<int> {
        const ListRow row = i < last.rows.size() ? find(last.rows[i].id) : ListRow{};
        return row.height ? std::optional(row.top - last.rows[i].top) : std::nullopt;
    };
    // One that goes with neither of its neighbours has changed places: somebody has written, or gone offline.
    const auto leaves = [&](const ListRow& row) {
        const size_t i = size_t(&row - last.rows.data());
        return !way(i) || (way(i) != way(i - 1) && way(i) != way(i + 1));
    };
    const auto seen = [&](const ListRow& row) { return row.top < at + view && row.top + row.height > at; };
    for (const ListRow& row : last.rows) {
        const size_t i = size_t(&row - last.rows.data()); // a category takes along what lies below it
        if (row.id == chosen && seen(row) && leaves(row)) last.left = chosen;
        if (row.id == last.dropped && std::abs(to - last.droppedAt) < px(60) && way(i) != (i ? way(i - 1) : 0))
            last.wanted = find(row.id).height ? row.id : 0, last.dropped = 0; // else it is in a folded category
    }
    if (std::exchange(last.chosen, chosen) != chosen || (writes && chosen && last.left == chosen))
        last.wanted = chosen, last.left = 0;

    // Half in view is enough, unless it is this one that grows.
    const auto holds = [&](const ListRow& row) {
        const bool half = row.top + row.height / 2 >= at;
        return seen(row) && (row.top >= at || (half && find(row.id).height == row.height)) && !leaves(row);
    };
    auto held = to > 0 ? std::ranges::find_if(last.rows, holds) : last.rows.end();
    // In a grid whoever comes moves the others to the next column, and back: one and the same row is followed.
    for (auto row = held; row != last.rows.end(); ++row)
        if (row->id == last.held && row->top == held->top && !leaves(*row)) held = row;
    last.held = held == last.rows.end() ? 0 : held->id;
    if (last.held) {
        const float by = float(*way(size_t(held - last.rows.begin())));
        at += by, to += by;
    }

    const ListRow row = last.wanted ? find(last.wanted) : ListRow{};
    if (!row.height) return;
    last.wanted = 0;
    const float least = float(row.top + row.height - view), most = float(row.top);
    if (to >= most + float(row.height) || to <= least - float(row.height)) at = to = float(row.top - view / 2);
    else if (to > most || to < least) at = to = std::clamp(to, std::min(least, most), most);
}

void keepRows(int id, long long list, int view, std::vector<ListRow> rows, long long chosen, bool writes) {
    const auto find = [&rows](long long row) {
        const auto found = std::ranges::find(rows, row, &ListRow::id);
        return found == rows.end() ? ListRow{} : *found;
    };
    keepRows(id, list, view, find, chosen, writes);
    seeRows(id, std::move(rows));
}
