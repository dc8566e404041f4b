#include "messages/call/streamview.h"

#include "messages/call/room.h"
#include "store/records.h"
#include "ui/ui.h"
#include "voice/calls.h"
#include "voice/share.h"

namespace {

const COLORREF GREY = RGB(0xAA, 0xAC, 0xB4);

bool streamLives() {
    if (!g_watching || !g_myVoice) return false;
    return g_watching == g_me.id ? g_streaming : voiceOf(g_watching).stream;
}

// Returns how far the controls have slid into view, from 0 to 1. They disappear while the pointer rests.
float controlsShown(const RECT& bar) {
    static unsigned last = GetTickCount();
    static float shown = 0;
    unsigned now = GetTickCount();
    float step = std::min((now - last) / 1000.0f, 0.1f) * 6; // takes a sixth of a second
    last = now;
    bool over = hovered(bar);
    if (over) g_fsMoveAt = now;
    // Without a connection the picture stands still, so keep the controls visible.
    bool wanted = over || !insideCall() || now - g_fsMoveAt < STREAM_CONTROLS_MS;
    shown = std::clamp(shown + (wanted ? step : -step), 0.0f, 1.0f);
    if (wanted || (shown > 0 && shown < 1)) g_animating = true; // a later frame must see that the pointer rests
    return shown;
}

void stopFullscreenStream() {
    g_streamFs = false;
    stopWatching();
}

void toggleStageSize() {
    g_stageFull = !g_stageFull;
    repaint();
}

std::wstring captionOf(long long uid) {
    if (!insideCall()) return L"Reconnecting...";
    if (uid != g_me.id) return wname(uid);
    return L"Your screen  \u2022  " + (g_viewers ? std::to_wstring(g_viewers) : L"nobody") + L" watching";
}

void paintLiveChip(long long uid, int x, int y, int mostRight) {
    std::wstring name = captionOf(uid);
    RECT chip{x, y, std::min(x + px(70) + textSize(F[FONT_LABEL], name), mostRight), y + px(30)};
    fillR(chip, 8 * g_dpi, BLACK, 160);
    liveBadge(x + px(6), y + px(6));
    txt(name, {x + px(50), y, chip.right - px(2), chip.bottom}, F[FONT_LABEL], WHITE);
}

// Paints a button that is readable on any picture. `right` is its right edge, and becomes that of the next button.
void stageButton(int& right, int y, Ic glyph, const std::wstring& label, Action onClick) {
    RECT r{right - px(42) - textSize(F[FONT_CAPTION], label), y, right, y + px(30)};
    fillR(r, 8 * g_dpi, mix(BLACK, WHITE, 0.22f * hovT(r)), 190);
    icon(glyph, r.left + 10 * g_dpi, y + 8 * g_dpi, 14 * g_dpi, WHITE);
    txt(label, {r.left + px(30), y, r.right, r.bottom}, F[FONT_CAPTION], WHITE);
    hit(r, std::move(onClick));
    right = r.left - px(6);
}

// Paints the picture on black. If there is none yet, says so and returns false.
bool paintPicture(long long uid, const RECT& area) {
    fillRect(area, BLACK);
    if (drawStream(uid, area)) return true;
    if (area.right - area.left < px(240)) return false; // no room for the text
    txt(L"Waiting for the stream...", area, F[FONT_SMALL], GREY, TEXT_CENTRE);
    typingDots((area.left + area.right) / 2 - px(12), (area.top + area.bottom) / 2 + px(24), GREY);
    return false;
}

// Painting the background over the corners is much faster than drawing a large picture through a rounded clip.
void roundOff(const RECT& r, float radius) {
    Gdiplus::GraphicsPath outside;
    float x = float(r.left), y = float(r.top), w = float(r.right - r.left), h = float(r.bottom - r.top);
    outside.AddRectangle({x, y, w, h});
    roundPath(outside, x, y, w, h, radius);
    Gdiplus::SolidBrush ground(argb(255, C.bg));
    g_g->FillPath(&ground, &outside);
}

} // namespace

RECT fit16to9(const RECT& area) {
    int w = area.right - area.left, h = area.bottom - area.top;
    if (w * 9 > h * 16) {
        int pw = h * 16 / 9, left = area.left + (w - pw) / 2;
        return {left, area.top, left + pw, area.bottom};
    }
    int ph = w * 9 / 16, top = area.top + (h - ph) / 2;
    return {area.left, top, area.right, top + ph};
}

void liveBadge(int x, int y) {
    RECT r{x, y, x + textSize(F[FONT_TAG], L"LIVE") + px(12), y + px(18)};
    fillR(r, 5 * g_dpi, mix(RED, BLACK, 0.12f));
    txt(L"LIVE", r, F[FONT_TAG], WHITE, TEXT_CENTRE);
}

bool paintStreamCard(long long uid, const RECT& r, float radius) {
    bool drawn = paintPicture(uid, r);
    roundOff(r, radius);
    return drawn;
}

void paintStage(long long uid, const RECT& r) {
    bool drawn = paintStreamCard(uid, r, 12 * g_dpi);
    strokeR(r, 12 * g_dpi, C.border);
    hit(r, toggleStageSize);
    // The buttons and the name hide part of the picture, so they appear only under the pointer.
    float shown = animTo(rectKey(r), !drawn || hovered(r), 160);
    if (shown <= 0.001f) return;
    Clip clip(r);
    int y = r.top + px(10) - int(px(42) * (1 - shown) * (1 - shown)), right = r.right - px(10);
    size_t firstHit = g_ctx->hits.size();
    stageButton(right, y, Ic::X, uid == g_me.id ? L"Hide" : L"Stop watching", stopWatching);
    stageButton(right, y, g_stageFull ? Ic::Minimize2 : Ic::Maximize2, g_stageFull ? L"Smaller" : L"Larger",
                toggleStageSize);
    clipHits(firstHit, r);
    paintLiveChip(uid, r.left + px(10), y, right);
}

void toggleStreamFullscreen() {
    g_streamFs = !g_streamFs;
    g_fsMoveAt = GetTickCount();
    repaint();
}

void leaveEndedShare() { g_streamFs = g_streamFs && streamLives(); }

void paintStreamFullscreen(RECT area) {
    paintPicture(g_watching, area);
    int cx = (area.left + area.right) / 2;
    hit(area); // what lies below doesn't react

    RECT bar{cx - px(205), area.bottom - px(96), cx - px(205) + px(410), area.bottom - px(96) + px(76)};
    float shown = controlsShown(bar);
    if (shown <= 0.001f) return;
    float rest = 1 - shown;
    int slide = int(px(120) * rest * rest * rest * rest);
    paintLiveChip(g_watching, area.left + px(16), area.top + px(16) - slide, area.right - px(64));
    if (g_watching != g_me.id) {
        int x = area.right - px(52), y = area.top + px(14) - slide;
        RECT close{x, y, x + px(36), y + px(34)};
        fillR(close, 9 * g_dpi, BLACK, 160); // readable on a white picture, too
        iconButton(close, Ic::X, stopFullscreenStream, false, WHITE, L"Stop watching", 18);
    }
    OffsetRect(&bar, 0, slide);
    fillR(bar, 38 * g_dpi, RGB(0x0E, 0x0F, 0x13), 205);
    strokeR(bar, 38 * g_dpi, RGB(0x3C, 0x3F, 0x48));
    voiceControls(bar, true);
}
