/*
 * Draws the robot check from g_cap; painting also drives the retry, since drawCaptcha keeps frames
 * coming while there is no picture and calls requestCaptcha, whose askedAt spaces the attempts.
 */
#include "auth/captcha.h"

#include "net/session.h"
#include "ui/ui.h"

CaptchaPic g_cap;

void requestCaptcha() {
    // Leaves askedAt alone, so waiting offline doesn't delay the next request.
    if (g_net.state != NET_UP) return;
    g_cap.askedAt = GetTickCount();
    fset(FIELD_CAPTCHA, L"");
    g_net.send(Pkt{"captcha_new", {}});
}

static void drawPicture(const RECT& r, float radius) {
    Gdiplus::GraphicsPath shape;
    roundPath(shape, r.left, r.top, r.right - r.left, r.bottom - r.top, radius);
    // The clip must not outlive this picture, or later drawing would be cut to it.
    auto state = g_g->Save();
    g_g->SetClip(&shape);
    g_g->SetInterpolationMode(Gdiplus::InterpolationModeNearestNeighbor); // keeps the edges of the letters hard
    g_g->DrawImage(g_cap.pic.get(), r.left, r.top, r.right - r.left, r.bottom - r.top);
    g_g->SetInterpolationMode(Gdiplus::InterpolationModeDefault);
    g_g->Restore(state);
}

static void newPicture() {
    requestCaptcha();
    g_focusField = FIELD_CAPTCHA;
}

void drawCaptcha(int x, int y, int w) {
    constexpr unsigned ASK_AGAIN_MS = 4000;
    // 46 holds the gap of 8 and the button of 36: at scale 1, w = 240 gives a box of 194, and the
    // button ends at 238.
    RECT box{x, y, x + std::min(w - px(46), px(220)), y + px(76)};
    float radius = 9 * g_dpi;
    fillR(box, radius, C.nav);
    if (g_cap.pic) {
        drawPicture(box, radius);
    } else {
        shimmerBlock(box, radius);
        g_animating = true;
        // The unsigned difference stays right when the tick count wraps.
        if (GetTickCount() - g_cap.askedAt > ASK_AGAIN_MS) requestCaptcha();
    }
    strokeR(box, radius, C.alt);
    int left = box.right + px(8), top = y + px(20);
    iconButton({left, top, left + px(36), top + px(36)}, Ic::RotateCw, newPicture, false, 0, L"New picture", 18);
}
