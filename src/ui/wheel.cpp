#include "ui/wheel.h"

#include "ui/overlay.h"

int scrollBeside(int turn) {
    constexpr int SCROLLS = 40;     // 120ths of a notch
    constexpr unsigned PAUSE = 300; // ms, after which another movement begins
    static int turned = 0;          // how far in this movement, while a popup is open
    static unsigned turnedAt = 0;
    const unsigned now = GetTickCount();
    if (now - std::exchange(turnedAt, now) > PAUSE) turned = 0;
    turned += turn;
    const bool open = std::ranges::any_of(g_overlays, [](const Overlay* o) { return o->kind & OV_ANCHORED; });
    if (open && std::abs(turned) < SCROLLS) return 0;
    closeOverlays(OV_ANCHORED);
    return std::exchange(turned, 0);
}
