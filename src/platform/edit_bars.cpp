// The scroll bars of an edit control for code: slim thumbs over the text at its right and lower edge, there only while
// there is something to scroll. A press beside a thumb brings it under the pointer.
#include "platform/edit_internal.h"

using Bar = Edit::Bar;

namespace {
struct Track {
    LONG POINT::*along = nullptr;
    RECT strip;    // where the pointer can take it; empty if there is no bar
    int most = 0;  // the largest scroll position
    int thumb = 0; // its length
    int way = 0;   // how far the thumb can move
    int at = 0;
};
} // namespace

static Track trackOf(QvWnd* w, Bar bar) {
    if (!w->edit->code) return {};
    RECT client;
    GetClientRect(w, &client);
    const bool upright = bar == Bar::upright;
    const int breadth = editFont(w)->height * 3 / 4, shown = upright ? client.bottom : client.right;
    const int length = upright ? shown : shown - breadth; // the corner belongs to the upright bar
    Track t;
    t.along = upright ? &POINT::y : &POINT::x;
    t.most = editScrollRange(w).*t.along;
    if (!t.most || length <= 0) return {};
    t.thumb = std::max(3 * breadth, length * shown / (shown + t.most));
    t.way = length - t.thumb;
    if (t.way <= 0) return {};
    t.at = int(int64_t(t.way) * std::clamp(editScroll(w).*t.along, 0, t.most) / t.most);
    t.strip = upright ? RECT{client.right - breadth, 0, client.right, length}
                      : RECT{0, client.bottom - breadth, length, client.bottom};
    return t;
}

static Bar barAt(QvWnd* w, POINT at) {
    for (Bar bar : {Bar::upright, Bar::level})
        if (const Track t = trackOf(w, bar); PtInRect(&t.strip, at)) return bar;
    return Bar::none;
}

bool editOverBar(QvWnd* w, POINT at) { return w->edit->heldBar != Bar::none || barAt(w, at) != Bar::none; }

void editPaintBars(QvWnd* w, HDC dc) {
    for (Bar bar : {Bar::upright, Bar::level}) {
        const Track t = trackOf(w, bar);
        if (!t.most) continue;
        const RECT& s = t.strip;
        // A thumb is a thick line with round ends.
        const double half = std::min(s.right - s.left, s.bottom - s.top) / 2.0;
        for (double end : {t.at + half, t.at + t.thumb - half}) {
            if (bar == Bar::upright) cairo_line_to(dc->cr, s.left + half, end);
            else cairo_line_to(dc->cr, end, s.top + half);
        }
        const COLORREF c = dc->textColor;
        cairo_set_source_rgba(dc->cr, GetRValue(c) / 255.0, GetGValue(c) / 255.0, GetBValue(c) / 255.0,
                              w->edit->heldBar == bar ? 0.5 : 0.25);
        cairo_set_line_width(dc->cr, half);
        cairo_set_line_cap(dc->cr, CAIRO_LINE_CAP_ROUND);
        cairo_stroke(dc->cr);
    }
}

static bool grab(QvWnd* w, POINT at) {
    Edit& e = *w->edit;
    e.heldBar = barAt(w, at);
    if (e.heldBar == Bar::none) return false;
    const Track t = trackOf(w, e.heldBar);
    const int within = at.*t.along - t.at;
    e.heldAt = within >= 0 && within < t.thumb ? within : t.thumb / 2;
    SetCapture(w);
    return true;
}

static void drag(QvWnd* w, POINT at) {
    const Track t = trackOf(w, w->edit->heldBar);
    const int to = t.most ? std::clamp(at.*t.along - w->edit->heldAt, 0, t.way) : 0;
    // A press on the thumb moves nothing. But at 0 the text may still be scrolled by a little, too little for the bar.
    if (to == t.at && to != 0) return;
    if (t.most) editScroll(w).*t.along = int(int64_t(t.most) * to / t.way);
    SendMessageW(w, WM_VSCROLL, 0, 0); // for the control's owner, see edit_code.h
}

bool editBarMouse(QvWnd* w, UINT msg, POINT at) {
    const bool press = msg == WM_LBUTTONDOWN || msg == WM_LBUTTONDBLCLK;
    if (press ? !grab(w, at) : w->edit->heldBar == Bar::none) return false;
    InvalidateRect(w, nullptr, FALSE);
    if (msg == WM_LBUTTONUP) {
        w->edit->heldBar = Bar::none;
        ReleaseCapture();
    } else {
        drag(w, at);
    }
    return true;
}
