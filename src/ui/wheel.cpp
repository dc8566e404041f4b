#include "ui/wheel.h"

#include "ui/overlay.h"

int wheelBesidePopup(int turn) {
    constexpr int LEAST_TURN = 40;     // 120ths of a notch
    constexpr unsigned PAUSE_MS = 300; // after this another movement begins
    static int turned = 0;             // how far in this movement, while a popup is open
    static unsigned turnedAt = 0;
    const unsigned now = GetTickCount();
    if (now - std::exchange(turnedAt, now) > PAUSE_MS) turned = 0;
    turned += turn;
    const bool open = std::ranges::any_of(g_overlays, [](const Overlay* o) { return o->kind & OV_ANCHORED; });
    if (open && std::abs(turned) < LEAST_TURN) return 0;
    closeOverlays(OV_ANCHORED);
    return std::exchange(turned, 0);
}
