// The places of windows: of a top-level window on the screen, of a child in its parent; both in client pixels.
#include "platform/capture.h"
#include "platform/internal.h"

void qv_syncFromSdl(QvWnd* w) {
    if (!w->sdlWindow) return;
    int x = 0, y = 0, width = 0, height = 0, pixelsWide = 0, pixelsHigh = 0;
    SDL_GetWindowPosition(w->sdlWindow, &x, &y);
    SDL_GetWindowSize(w->sdlWindow, &width, &height);
    SDL_GetWindowSizeInPixels(w->sdlWindow, &pixelsWide, &pixelsHigh);
    w->pixelRatio = width > 0 ? float(pixelsWide) / width : 1;
    float scale = qvs().pixelsPerPoint;
    w->rect.left = qv_nearest(x * scale);
    w->rect.top = qv_nearest(y * scale);
    w->rect.right = w->rect.left + pixelsWide;
    w->rect.bottom = w->rect.top + pixelsHigh;
}

POINT qv_screenOrigin(QvWnd* w) {
    POINT p;
    for (; w; w = w->parent) {
        p.x += w->rect.left;
        p.y += w->rect.top;
    }
    return p;
}

static void placeChild(QvWnd* w, int x, int y, int cx, int cy, UINT flags) {
    RECT before = w->rect;
    if (!(flags & SWP_NOMOVE)) OffsetRect(&w->rect, x - before.left, y - before.top);
    if (!(flags & SWP_NOSIZE)) {
        w->rect.right = w->rect.left + cx;
        w->rect.bottom = w->rect.top + cy;
    }
    if (flags & SWP_SHOWWINDOW) w->visible = 1;
    if (flags & SWP_HIDEWINDOW) w->visible = 0;
    qv_childMoved(qv_top(w));
    if (!(flags & SWP_NOSIZE) && !EqualRect(&before, &w->rect)) w->proc(w, WM_SIZE, 0, MAKELPARAM(cx, cy));
}

static void placeTop(QvWnd* w, HWND after, int x, int y, int cx, int cy, UINT flags) {
    float scale = qvs().pixelsPerPoint, ratio = w->pixelRatio > 0 ? w->pixelRatio : 1;
    RECT before = w->rect;
    const RECT asked{x, y, x + cx, y + cy};
    if (EqualRect(&asked, &before)) flags |= SWP_NOMOVE | SWP_NOSIZE; // else GNOME puts a maximised one over its panels
    if (!(flags & SWP_NOSIZE))
        SDL_SetWindowSize(w->sdlWindow, std::max(1, qv_nearest(cx / ratio)), std::max(1, qv_nearest(cy / ratio)));
    if (!(flags & SWP_NOMOVE)) SDL_SetWindowPosition(w->sdlWindow, qv_nearest(x / scale), qv_nearest(y / scale));
    if (after == HWND_TOPMOST || after == HWND_NOTOPMOST)
        SDL_SetWindowAlwaysOnTop(w->sdlWindow, after == HWND_TOPMOST ? SDL_TRUE : SDL_FALSE);
    if (flags & SWP_SHOWWINDOW) ShowWindow(w, SW_SHOWNOACTIVATE);
    if (flags & SWP_HIDEWINDOW) ShowWindow(w, SW_HIDE);

    qv_syncFromSdl(w);
    if (!(flags & SWP_NOMOVE)) OffsetRect(&w->rect, x - w->rect.left, y - w->rect.top); // undoes rounding
    if (flags & SWP_NOSIZE || qv_sizeOf(w) == MAKELPARAM(before.right - before.left, before.bottom - before.top))
        return;
    w->needPaint = 1;
    qvs().reportedSize[w] = qv_sizeOf(w);
    w->proc(w, WM_SIZE, 0, qv_sizeOf(w));
}

BOOL SetWindowPos(HWND w, HWND after, int x, int y, int cx, int cy, UINT flags) {
    if (!qv_alive(w)) return FALSE;
    if (w->sdlWindow) placeTop(w, after, x, y, cx, cy, flags);
    else placeChild(w, x, y, cx, cy, flags);
    return TRUE;
}

BOOL GetClientRect(HWND w, RECT* r) {
    *r = {};
    if (!w) return FALSE;
    *r = {0, 0, w->rect.right - w->rect.left, w->rect.bottom - w->rect.top};
    return TRUE;
}

BOOL GetWindowRect(HWND w, RECT* r) {
    if (!GetClientRect(w, r)) return FALSE;
    POINT origin = qv_screenOrigin(w);
    return OffsetRect(r, origin.x, origin.y);
}

BOOL ClientToScreen(HWND w, POINT* p) {
    if (!w) return FALSE;
    POINT origin = qv_screenOrigin(w);
    *p = {p->x + origin.x, p->y + origin.y};
    return TRUE;
}

BOOL ScreenToClient(HWND w, POINT* p) {
    if (!w) return FALSE;
    POINT origin = qv_screenOrigin(w);
    *p = {p->x - origin.x, p->y - origin.y};
    return TRUE;
}

// --- When monitors are removed or added -------------------------------------------------------------------------

// The place of the main window.
static struct {
    RECT chosen;                 // where the user has put it
    int layout = 0;              // MonitorLayout::mark at that time
    std::optional<RECT> standIn; // where we have put it while its monitor is away
    std::vector<RECT> monitors;  // the monitors that show a part of it
} g_place;

void qv_keepInSight(QvWnd* w) {
    auto& [chosen, layout, standIn, monitors] = g_place;
    const auto [all, mark, order, names] = monitorLayout();
    KillTimer(w, QV_SIGHT_TIMER);
    // An empty one, which will never be found again: so next time the window's own monitor counts as gone.
    if (all.empty()) return monitors.assign(1, {});
    const auto isThere = [&](const RECT& monitor) {
        return std::ranges::any_of(all, [&](auto& m) { return EqualRect(&m, &monitor); });
    };
    const bool monitorsStay = std::ranges::all_of(monitors, isThere);
    if (qv_isInState(w, "_NET_WM_STATE_MAXIMIZED_VERT")) {
        if (standIn) chosen = *std::exchange(standIn, {}); // maximised there, so the user accepts the place
        if (monitorsStay) monitors = all;                  // when it is restored, it may be on any of them
        return;
    }

    RECT place = w->rect;
    const auto shows = [&](POINT p) { return std::ranges::any_of(all, [p](auto& m) { return PtInRect(&m, p); }); };
    // While its monitors stay, the user wants the window where it is, even partly out of sight.
    const bool inSight = monitorsStay || (shows({place.left, place.top}) && shows({place.right - 1, place.bottom - 1}));
    // Only a move to the side is the user's: a panel may have moved the window down.
    const bool byUser = !standIn || place.left != standIn->left || place.right != standIn->right;
    if (inSight && byUser) {
        chosen = place;
        layout = mark;
    } else if (mark == layout) { // the same monitors are back, and not a projector in their place
        place = chosen;
    } else if (!inSight) {
        place = qv_middleOf(MonitorFromWindow(w, 0), place.right - place.left, place.bottom - place.top);
    }
    standIn = EqualRect(&place, &chosen) ? std::nullopt : std::optional(place);
    monitors = all;
    std::erase_if(monitors, [&, part = RECT{}](auto& m) mutable { return !IntersectRect(&part, &place, &m); });
    SetWindowPos(w, nullptr, place.left, place.top, place.right - place.left, place.bottom - place.top, SWP_NOZORDER);
}
