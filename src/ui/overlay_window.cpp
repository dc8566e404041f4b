// The window procedure of popups: their frames, how they fade in and out, and their mouse.
#include "platform/refresh.h"
#include "ui/anim.h"
#include "ui/drag.h"
#include "ui/draw.h"
#include "ui/overlay.h"
#include "ui/press.h"
#include "ui/text.h"
#include "ui/theme.h"

static void repaintOverlay(const Overlay* o) { InvalidateRect(o->hwnd, nullptr, FALSE); }

static float easeOut(float t) { return 1 - powf(1 - t, 4); }

// ---- fading ----

static void show(Overlay* o, float opacity, int dy) {
    SetLayeredWindowAttributes(o->hwnd, 0, (BYTE)(255 * opacity), LWA_ALPHA);
    if (o->slide) SetWindowPos(o->hwnd, nullptr, o->x, o->y + dy, 0, 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
}

static void stepIn(Overlay* o) {
    constexpr double FADE_MS = 150;
    if (o->fadeIn >= 1) return;
    o->fadeIn = (float)std::clamp((preciseMs() - o->openedAt) / FADE_MS, 0.0, 1.0);
    float t = easeOut(o->fadeIn);
    show(o, t, (int)(o->slide * (1 - t)));
}

// Moves back a little to where it came from, and fades from the opacity that it had reached.
static void stepOut(Overlay* o) {
    constexpr double FADE_MS = 120;
    o->fadeOut = (float)std::min((preciseMs() - o->closedAt) / FADE_MS, 1.0);
    float gone = easeOut(o->fadeOut);
    int drift = (int)(px(4) * gone);
    show(o, (1 - gone) * o->fadeIn, o->slide < 0 ? -drift : drift);
    if (o->fadeOut >= 1) destroyOverlayNow(o);
}

// ---- a frame ----

static COLORREF background(int kind) {
    if (kind == OV_TIP) return C.light ? 0x1C1714 : C.raised;
    if (kind & OV_MENU) return mix(C.panel, C.raised, 0.85f);
    if (kind & (OV_CARD | OV_NOTICE)) return C.raised;
    return C.panel;
}

// Tooltips of popups are painted inside them.
static void paintInlineTip(const RECT& client) {
    const RECT& a = g_inlineTipRect;
    int w = px(18) + textSize(F[FONT_LABEL], g_inlineTip), h = px(26), margin = px(4), gap = px(6);
    int x = (a.left + a.right) / 2 - w / 2, y = a.top - h - gap;
    x = std::max(margin, std::min<int>(x, client.right - w - margin));
    if (y < margin) y = a.bottom + gap;
    RECT r{x, y, x + w, y + h};
    shadow(r, 7 * g_dpi, px(8), 120);
    fillR(r, 7 * g_dpi, C.light ? 0x2D2723 : 0x100D0C);
    strokeR(r, 7 * g_dpi, C.border);
    txt(g_inlineTip, r, F[FONT_LABEL], 0xF3F0EE, TEXT_CENTRE);
}

constexpr int CORNER = 11; // radius

static void fitBackBuffer(Overlay* o, HDC dc, int w, int h) {
    if (!o->backDC) o->backDC = CreateCompatibleDC(dc);
    if (o->backBmp && o->bufW == w && o->bufH == h) return;
    HBITMAP old = o->backBmp;
    o->backBmp = CreateCompatibleBitmap(dc, std::max(w, 1), std::max(h, 1));
    SelectObject(o->backDC, o->backBmp);
    if (old) DeleteObject(old);
    o->bufW = w;
    o->bufH = h;
    if (o->kind != OV_TIP) qv::roundOff(o->hwnd, px(CORNER + 1)); // a little inside the outline
}

// Returns true if something in it moves.
static bool paintContent(Overlay* o, const RECT& client) {
    Gdiplus::Graphics graphics(o->backDC);
    graphics.SetSmoothingMode(Gdiplus::SmoothingModeAntiAlias);
    auto before = std::tuple(g_ctx, g_dc, g_g, g_hoverBlocked, g_animating);
    std::tie(g_ctx, g_dc, g_g, g_hoverBlocked, g_animating) = std::tuple(&o->ctx, o->backDC, &graphics, false, false);

    beginFrame();
    fillRect(client, background(o->kind));
    g_inlineTip.clear();
    if (auto paint = o->paint) paint(client);
    if (o->kind != OV_TIP) strokeR(client, CORNER * g_dpi, C.border);
    if (!g_inlineTip.empty()) paintInlineTip(client);
    endFrame();
    o->ctx.hover = hitIndexAt(o->ctx.mouse);

    bool moves = g_animating;
    std::tie(g_ctx, g_dc, g_g, g_hoverBlocked, g_animating) = before;
    return moves;
}

static void onPaint(Overlay* o) {
    bool moves = false;
    RECT client;
    GetClientRect(o->hwnd, &client);
    PAINTSTRUCT ps;
    HDC dc = BeginPaint(o->hwnd, &ps);
    if (!o->closing) { // else its last frame is shown again
        stepIn(o);
        fitBackBuffer(o, dc, client.right, client.bottom);
        moves = paintContent(o, client);
    }
    BitBlt(dc, 0, 0, o->bufW, o->bufH, o->backDC, 0, 0, SRCCOPY);
    EndPaint(o->hwnd, &ps);

    if (!IsWindow(o->hwnd)) return; // its own painter closed it
    if (o->closing) stepOut(o);
    else ovFrames(o->hwnd, moves || o->fadeIn < 1);
}

// ---- mouse ----

static POINT g_cornerAtMove; // corner of the popup when the mouse last moved in it

// Returns where the pointer is: a popup that moves under a resting pointer gets no mouse message. And the place in a
// message may still belong to the popup's old place.
static POINT pointerIn(Overlay* o, POINT p) {
    constexpr unsigned LATE_MS = 300;
    const bool rests = p.x == o->ctx.mouse.x && p.y == o->ctx.mouse.y;
    const bool moves = GetTickCount() - o->movedAt < LATE_MS;
    if (moves || (rests && (o->x != g_cornerAtMove.x || o->y != g_cornerAtMove.y))) {
        GetCursorPos(&p);
        ScreenToClient(o->hwnd, &p);
    }
    return p;
}

static void mouseMove(Overlay* o, POINT p) {
    g_cornerAtMove = {o->x, o->y};
    const bool selectedBefore = mouseSelects(o), shows = movePointer(o->ctx, o->hwnd, p);
    if (shows || mouseSelects(o) != selectedBefore) repaintOverlay(o);
}

static void mouseLeave(Overlay* o) {
    o->ctx.mouseInside = false;
    o->ctx.mouse = {-1, -1};
    repaintOverlay(o);
}

static void press(Overlay* o, POINT p) {
    if (!beginPress(o->ctx, o->hwnd, p)) return;
    g_dragSession++;
    runIn(o->ctx, o->ctx.drag, (int)p.x, (int)p.y);
    repaintOverlay(o);
}

static void release(Overlay* o, POINT p) {
    repaintOverlay(o);
    runIn(o->ctx, clickOf(o->ctx, p)); // may close the popup
    if (g_hwnd) UpdateWindow(g_hwnd);  // shows the text field that the click has opened: letters may follow
}

static HCURSOR cursorAt(Overlay* o) {
    POINT p;
    GetCursorPos(&p);
    ScreenToClient(o->hwnd, &p);
    int i = hitIndexAt(o->ctx, p);
    bool acts = i >= 0 && (o->ctx.hits[i].click || o->ctx.hits[i].drag);
    return LoadCursorW(nullptr, acts ? IDC_HAND : IDC_ARROW);
}

// ---- the procedure ----

static LRESULT answer(Overlay* o, UINT msg, WPARAM wp, LPARAM lp) {
    // Sent before the popup closed: the second half of a double click must not choose a row again.
    if (o->closing && msg >= WM_MOUSEMOVE && msg <= WM_MOUSEHWHEEL) return 0;
    POINT at{GET_X_LPARAM(lp), GET_Y_LPARAM(lp)};
    switch (msg) {
    case WM_PAINT: onPaint(o); return 0;
    case WM_ERASEBKGND: return 1; // the back buffer covers everything
    case WM_MOUSEACTIVATE: return MA_NOACTIVATE;
    case WM_SETCURSOR: SetCursor(cursorAt(o)); return 1;
    case WM_TIMER: // see frameIn
        KillTimer(o->hwnd, wp);
        repaintOverlay(o);
        return 0;

    case WM_MOUSEMOVE: mouseMove(o, at); return 0;
    case WM_MOUSELEAVE: mouseLeave(o); return 0;
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK: press(o, pointerIn(o, at)); return 0;
    case WM_LBUTTONUP: release(o, pointerIn(o, at)); return 0;
    case WM_RBUTTONDOWN: return 0; // popups have no context menus
    case WM_MOUSEWHEEL:
        o->scroll += (short)HIWORD(wp) * px(40) / -120.0f;
        repaintOverlay(o);
        return 0;
    }
    return DefWindowProcW(o->hwnd, msg, wp, lp);
}

LRESULT CALLBACK OverlayProc(HWND wnd, UINT msg, WPARAM wp, LPARAM lp) {
    if (msg == WM_NCCREATE) SetWindowLongPtrW(wnd, GWLP_USERDATA, (LONG_PTR)((const CREATESTRUCTW*)lp)->lpCreateParams);
    auto* o = (Overlay*)GetWindowLongPtrW(wnd, GWLP_USERDATA);
    if (!o || !o->hwnd) return DefWindowProcW(wnd, msg, wp, lp); // not created yet, or already closed
    OverlayUse use;
    if (msg == WM_DESTROY) { // the main window is destroyed, and its popups with it
        std::erase(g_overlays, o);
        destroyOverlayNow(o);
        return 0;
    }
    return answer(o, msg, wp, lp);
}
