#include "ui/scroll.h"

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
