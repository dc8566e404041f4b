/*
 * Paints the panel of the incoming call on top of the darkened window. Everything comes from
 * g_ringCid, g_ringFrom and g_ringTick, which ring.cpp sets before it asks for a repaint; a click
 * leads back there, to declineCall() or answerCall().
 */
#include "messages/call/ring.h"
#include "store/caches.h"
#include "ui/ui.h"
#include "voice/calls.h"

namespace {

void ringButton(RECT r, Ic id, COLORREF colour, const wchar_t* label, Action onClick) {
    float over = animTo(rectKey(r), hovered(r) ? 1.0f : 0.0f, 140);
    fillR(r, 23 * g_dpi, mix(colour, WHITE, 0.15f * over));
    icon(id, r.left + 19 * g_dpi, r.top + 12 * g_dpi, 22 * g_dpi, WHITE);
    tip(r, label);
    hit(r, std::move(onClick));
}

} // namespace

void paintRingPanel() {
    blendRect({0, 0, g_W, g_H}, RING_SHADE, RING_SHADE_ALPHA);
    hit({0, 0, g_W, g_H}); // what lies below doesn't react

    // Falls from 1 to 0 in 280 ms. The fourth power lets the panel rise fast and settle gently:
    // after 140 ms, 0.5 leaves 16 * 0.0625 = 1 px to go.
    float rest = g_reducedMotion ? 0 : 1 - std::min(1.0f, (ptick() - g_ringTick) / 280.0f);
    RECT panel = ringPanel();
    OffsetRect(&panel, 0, int(px(16) * rest * rest * rest * rest));
    shadow(panel, 18 * g_dpi, px(30), 150);
    fillR(panel, 18 * g_dpi, C.panel);
    strokeR(panel, 18 * g_dpi, C.border);
    hit(panel);
    g_animating |= rest > 0; // afterwards TIMER_VOICE repaints the pulse

    int cx = (panel.left + panel.right) / 2, top = panel.top;
    float pulse = float(GetTickCount() / 600 % 2);
    fillCircle(float(cx), top + 76 * g_dpi, (45 + 5 * pulse) * g_dpi, soft(C.panel, GREEN, 0.16f));
    needName(g_ringFrom);
    avatar(cx - px(40), top + px(36), px(80), g_ringFrom, wname(g_ringFrom));
    txt(wname(g_ringFrom), {panel.left + px(16), top + px(128), panel.right - px(16), top + px(156)}, F[FONT_HEADING],
        C.text, TEXT_CENTRE | DT_END_ELLIPSIS);
    txt(L"Incoming call", {panel.left, top + px(154), panel.right, top + px(174)}, F[FONT_SMALL], C.textMuted,
        TEXT_CENTRE);

    // The buttons capture this copy, so that a click concerns the call that was painted, even if
    // g_ringCid has changed since.
    long long cid = g_ringCid;
    auto place = [&](int x) { return RECT{x, top + px(186), x + px(60), top + px(186) + px(46)}; };
    ringButton(place(cx - px(80)), Ic::PhoneOff, RED, L"Decline", [cid] { declineCall(cid); });
    ringButton(place(cx + px(20)), Ic::Phone, GREEN, L"Answer", [cid] { answerCall(cid); });
}
