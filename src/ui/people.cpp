/*
 * Paints round avatars with status dots, outlined tags, count bubbles and loading placeholders,
 * and copies text with a notice. The painters keep nothing between frames: each call gets its
 * place in pixels and draws at once, later shapes over earlier ones. An avatar looks up its
 * picture on every call, so one that has finished loading appears at the next repaint.
 */
#include "ui/people.h"

#include "net/session.h"
#include "platform/clipboard.h"
#include "platform/reading.h"
#include "store/records.h"
#include "ui/anim.h"
#include "ui/draw.h"
#include "ui/frame.h"
#include "ui/icons.h"
#include "ui/ink.h"
#include "ui/moving.h"
#include "ui/text.h"
#include "ui/theme.h"
#include "ui/toasts.h"
#include "ui/window.h"

const COLORREF AVATAR_COLORS[6] = {fromRgb(0x34c77b), fromRgb(0x16a6b6), fromRgb(0xff9f43),
                                   fromRgb(0xb07cff), fromRgb(0xf6c544), fromRgb(0x3d8bff)};

// `size` is already in real pixels, so the limits go through px as well. The largest must be
// tested first.
static HFONT letterFont(int size) {
    return size >= px(64)   ? F[FONT_DISPLAY]
           : size >= px(40) ? F[FONT_HEADING]
           : size >= px(30) ? F[FONT_BODY_STRONG]
                            : F[FONT_LABEL];
}

void avatar(int x, int y, int size, long long uid, const std::wstring& name, const std::string& status,
            COLORREF ringGap, bool ring) {
    float half = size / 2.0f, cx = x + half, cy = y + half;
    if (ring) {
        // The smaller disc covers the middle of the green one, which leaves a green ring and a
        // gap, each 1.5 scaled pixels wide.
        fillCircle(cx, cy, half + 3 * g_dpi, GREEN);
        fillCircle(cx, cy, half + 1.5f * g_dpi, ringGap ? ringGap : C.panel);
    }
    Gdiplus::Bitmap* picture = uid == 0 ? appLogo() : imageFor(uid == g_me.id ? g_me.avatar : userOf(uid).avatar);
    if (picture) {
        drawImageShape(picture, x, y, size, -1);
    } else {
        // Unsigned, because a negative remainder would index before the array. A uid keeps its
        // colour: 8 % 6 is entry 2.
        fillCircle(cx, cy, half, AVATAR_COLORS[(unsigned long long)uid % std::size(AVATAR_COLORS)]);
        std::wstring letter = name.empty() ? L"?" : qv::letterAt(name, 0);
        CharUpperBuffW(letter.data(), DWORD(letter.size()));
        txt(letter, {x, y, x + size, y + size}, letterFont(size), WHITE, TEXT_CENTRE);
    }
    if (status.empty()) return;
    // At scale 1, a size of 40 gives a dot of radius 6, centred 6.4 from the right and bottom
    // edges, on a disc of radius 8.28 that separates it from the picture.
    float dot = std::max(0.15f * size, 4 * g_dpi), inset = 0.16f * size;
    fillCircle(x + size - inset, y + size - inset, dot + std::max(0.38f * dot, 2 * g_dpi), ringGap);
    fillCircle(x + size - inset, y + size - inset, dot, statusColor(status));
}

// ---- tags and counts ----

void badge(int x, int y, const std::wstring& text, COLORREF colour) {
    RECT r{x, y, x + textSize(F[FONT_TAG], text) + px(10), y + px(17)};
    COLORREF ground = soft(C.panel, colour, 0.12f);
    fillR(r, 5 * g_dpi, ground);
    strokeR(r, 5 * g_dpi, colour, 1, 160);
    txt(text, r, F[FONT_TAG], ink(colour, ground), TEXT_CENTRE);
}

// The bubble grows to the left from `right`. Its least width equals its height, so a single digit
// gets a circle; 100 and more become "99+".
void countBubble(int right, int cy, int n, COLORREF colour) {
    std::wstring text = n < 100 ? std::to_wstring(n) : L"99+";
    int width = std::max(px(18), textSize(F[FONT_TAG], text) + px(10)), top = cy - px(9);
    RECT r{right - width, top, right, top + px(18)};
    fillR(r, 9 * g_dpi, colour);
    txt(text, r, F[FONT_TAG], WHITE, TEXT_CENTRE);
}

// ---- the rest ----

// A band of light runs across the whole window, so that all placeholders are lit together.
void shimmerBlock(RECT r, float radius) {
    fillR(r, radius, C.raised);
    if (g_reducedMotion || !g_net.answers()) return; // without a connection nothing is loading, maybe for hours
    int sweep = std::max(g_W, 400), half = px(60);
    float phase = GetTickCount() % 1300 / 1300.0f;
    // Runs from a third of the sweep before the left edge to beyond the right one: with a sweep of
    // 1200, from -400 to almost 1520. The band is then clipped to this block.
    int centre = (int)(sweep * phase * 1.6f) - sweep / 3;
    RECT band{std::max<int>(centre - half, r.left), r.top, std::min<int>(centre + half, r.right), r.bottom};
    if (band.left < band.right) fillR(band, radius, C.hover, 140);
    moveIn(r);
}

void copyToClipboard(HWND, const std::wstring& text) { qv_copy(qv::utf8(text)); }

void copyAndSay(const std::wstring& text) {
    copyToClipboard(g_hwnd, text);
    toast(L"Copied", L"", C.textMuted, Ic::Copy, 1500);
}

void copyId(long long id) {
    copyToClipboard(g_hwnd, std::to_wstring(id));
    toast(L"ID copied", std::to_wstring(id), C.textMuted, Ic::CodeXml, 1500);
}

// Any other status, an empty one included, gets the muted colour.
COLORREF statusColor(const std::string& status) {
    if (status == "online") return GREEN;
    if (status == "idle") return AMBER;
    if (status == "dnd") return RED;
    return C.textMuted;
}
