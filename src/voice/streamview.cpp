// The watched screen share when it fills the window.
#include "store/records.h"
#include "ui/ui.h"
#include "voice/calls.h"
#include "voice/share.h"

namespace {

// Paints the watched stream over the whole window: a 16:9 picture on black, a waiting text while
// no picture can be drawn, and the controls on top. If there is nothing left to watch,
// paintStreamFullscreen() clears g_streamFs and returns false. controlsShown() keeps its progress
// between frames in static variables, and its result decides how far the chip, the closing button
// and the bar are slid out of view.
const COLORREF GREY = RGB(0xAA, 0xAC, 0xB4);

bool streamLives() {
    if (!g_watching || !g_myVoice) return false;
    return g_watching == g_me.id ? g_streaming : voiceOf(g_watching).stream;
}

RECT fit16to9(const RECT& area) {
    int w = area.right - area.left, h = area.bottom - area.top;
    // Compares the proportions without dividing. An area of 2000 by 900 is too wide (18000 >
    // 14400), so the picture is 1600 wide with 200 free on each side.
    if (w * 9 > h * 16) {
        int pw = h * 16 / 9, left = area.left + (w - pw) / 2;
        return {left, area.top, left + pw, area.bottom};
    }
    int ph = w * 9 / 16, top = area.top + (h - ph) / 2;
    return {area.left, top, area.right, top + ph};
}

// How far the controls are in view, 0 to 1: they come with the mouse and leave when it rests.
float controlsShown(const RECT& bar) {
    static unsigned last = GetTickCount();
    static float shown = 0;
    unsigned now = GetTickCount();
    // Six per second, so a full change takes about 167 ms. The limit of 0.1 s keeps the first
    // frame after a long pause from moving more than 0.6.
    float step = std::min((now - last) / 1000.0f, 0.1f) * 6;
    last = now;
    bool over = hovered(bar);
    if (over) g_fsMoveAt = now;
    bool wanted = over || now - g_fsMoveAt < STREAM_CONTROLS_MS;
    shown = std::clamp(shown + (wanted ? step : -step), 0.0f, 1.0f);
    // Set during the wait too, not only while sliding: the end of the wait is noticed only when
    // this runs again.
    if (wanted || (shown > 0 && shown < 1)) g_animating = true;
    return shown;
}

void stopFullscreenStream() {
    g_streamFs = false;
    stopWatching();
}

void paintLiveChip(int x, int y) {
    std::wstring name = wname(g_watching);
    RECT chip{x, y, x + px(70) + textSize(F[FONT_LABEL], name), y + px(30)};
    fillR(chip, 8 * g_dpi, BLACK, 160);
    badge(x + px(6), y + px(6), L"LIVE", RED);
    txt(name, {x + px(50), y, chip.right - px(2), chip.bottom}, F[FONT_LABEL], WHITE);
}

} // namespace

bool paintStreamFullscreen(RECT area) {
    if (!streamLives()) {
        g_streamFs = false;
        return false;
    }
    fillRect(area, BLACK);
    g_streamDirect = true;
    bool drawn = drawStream(g_watching, fit16to9(area));
    g_streamDirect = false;
    int cx = (area.left + area.right) / 2, cy = (area.top + area.bottom) / 2;
    if (!drawn) {
        txt(L"Waiting for the stream...", area, F[FONT_SMALL], GREY, TEXT_CENTRE);
        typingDots(cx - px(12), cy + px(24), GREY);
    }
    hit(area);

    RECT bar{cx - px(205), area.bottom - px(96), cx - px(205) + px(410), area.bottom - px(96) + px(76)};
    float shown = controlsShown(bar);
    if (shown <= 0.001f) return true;
    float rest = 1 - shown;
    // The fourth power makes the controls arrive fast and settle gently: half shown, only 1/16 of
    // the way is left.
    int slide = int(px(120) * rest * rest * rest * rest);
    paintLiveChip(area.left + px(16), area.top + px(16) - slide);
    if (g_watching != g_me.id) {
        int x = area.right - px(52), y = area.top + px(14) - slide;
        iconButton({x, y, x + px(36), y + px(34)}, Ic::X, stopFullscreenStream, false, WHITE, L"Stop watching", 18);
    }
    // Moved only now, so that controlsShown() tests the mouse against the bar's resting place.
    OffsetRect(&bar, 0, slide);
    fillR(bar, 38 * g_dpi, RGB(0x0E, 0x0F, 0x13), 205);
    strokeR(bar, 38 * g_dpi, RGB(0x3C, 0x3F, 0x48));
    voiceControls(bar, true);
    return true;
}
