/*
 * Fills the shared colours C and provides the colour arithmetic for painting. applyTheme() copies
 * one row of each table into C, then, while Quor+ lasts, shifts the result towards the user's own
 * colours by way of HSL. soft() and ink() read C, so what they return fits only the theme that was
 * applied last.
 */
#include "ui/theme.h"

#include <array>

#include "store/clock.h"
#include "store/prefs.h"
#include "store/records.h"
#include "ui/ink.h"
#include "ui/overlay.h"
#include "ui/text.h"

Colours C;

// applyTheme() copies the slots by position, so their order here, in Colours and in that function
// must change together.
const Theme THEMES[3] = {
    {{fromRgb(0x111214), fromRgb(0x16171a), fromRgb(0x1b1c20), fromRgb(0x232529), fromRgb(0x2a2c31), fromRgb(0x31343a),
      fromRgb(0x25272c), fromRgb(0xf2f3f5), fromRgb(0xb5bac1), fromRgb(0x828790)},
     false},
    {{fromRgb(0x0a0b0d), fromRgb(0x0e1013), fromRgb(0x121418), fromRgb(0x191c21), fromRgb(0x20242a), fromRgb(0x2a2f36),
      fromRgb(0x1c1f24), fromRgb(0xeef0f3), fromRgb(0xb8bfc9), fromRgb(0x8a929e)},
     false},
    {{fromRgb(0xf2f3f5), fromRgb(0xeceef1), fromRgb(0xffffff), fromRgb(0xf6f7f9), fromRgb(0xeceef2), fromRgb(0xd2d7de),
      fromRgb(0xe4e7eb), fromRgb(0x14171c), fromRgb(0x3b424c), fromRgb(0x68717d)},
     true},
};

const Accent ACCENTS[5] = {
    {L"Blue", fromRgb(0x3d8bff), fromRgb(0x6ba8ff), fromRgb(0x1f6fe5), fromRgb(0x3d8bff)},
    {L"Cyan", fromRgb(0x1fb6d6), fromRgb(0x5fd0e8), fromRgb(0x1394b0), fromRgb(0x1fb6d6)},
    {L"Violet", fromRgb(0x8b6cff), fromRgb(0xa993ff), fromRgb(0x6e4ff0), fromRgb(0x8b6cff)},
    {L"Green", fromRgb(0x2fb67c), fromRgb(0x5fd09d), fromRgb(0x23925f), fromRgb(0x2fb67c)},
    {L"Orange", fromRgb(0xf08a2c), fromRgb(0xf5a960), fromRgb(0xd06d14), fromRgb(0xf08a2c)},
};

COLORREF mix(COLORREF a, COLORREF b, float t) {
    auto channel = [&](int shift) {
        int from = a >> shift & 0xFF, to = b >> shift & 0xFF;
        // The fraction is cut off. t must stay within 0 to 1: from 100 to 200 at t = 2 gives 300,
        // which the mask turns into 44.
        return (COLORREF)((int)(from + (to - from) * t) & 0xFF) << shift;
    };
    return channel(0) | channel(8) | channel(16);
}

COLORREF soft(COLORREF a, COLORREF b, float t) { return mix(a, b, C.light ? t * 0.7f : t); }

// From 0 to 1, as the guidelines for accessible web pages define it.
static float luminance(COLORREF c) {
    // Built at the first call and then kept, because ink() may compare colours up to 16 times and
    // each comparison needs six channels.
    static const auto LINEAR = [] {
        std::array<float, 256> table;
        for (int i = 0; i < 256; i++) {
            float v = float(i) / 255;
            table[size_t(i)] = v <= 0.04045f ? v / 12.92f : powf((v + 0.055f) / 1.055f, 2.4f);
        }
        return table;
    }();
    return 0.2126f * LINEAR[c & 0xFF] + 0.7152f * LINEAR[c >> 8 & 0xFF] + 0.0722f * LINEAR[c >> 16 & 0xFF];
}

float contrast(COLORREF a, COLORREF b) {
    // The 0.05 keeps the divisor above zero: black and white give 1.05 / 0.05 = 21, equal colours
    // give 1.
    float x = luminance(a) + 0.05f, y = luminance(b) + 0.05f;
    return x > y ? x / y : y / x;
}

COLORREF ink(COLORREF colour, COLORREF ground, float least) {
    const int STEPS = 16;
    COLORREF shown = colour;
    // Each step starts from the original colour, so step 4 is a quarter of the way to C.text. The
    // last step is C.text itself, returned even if it misses `least`.
    for (int i = 1; i <= STEPS && contrast(shown, ground) < least; i++) shown = mix(colour, C.text, float(i) / STEPS);
    return shown;
}

Hsl rgbToHsl(int rgb) {
    float r = (rgb >> 16 & 0xFF) / 255.0f, g = (rgb >> 8 & 0xFF) / 255.0f, b = (rgb & 0xFF) / 255.0f;
    float most = std::max({r, g, b}), least = std::min({r, g, b}), d = most - least;
    Hsl c;
    c.l = (most + least) / 2;
    // Greys keep hue and saturation 0. Going on would divide by zero.
    if (d == 0) return c;
    c.s = d / (c.l > 0.5f ? 2 - most - least : most + least);
    // The hue is counted in sixths of the circle; adding 6 keeps it from being negative when blue
    // exceeds green.
    if (most == r) c.h = (g - b) / d + (g < b ? 6 : 0);
    else if (most == g) c.h = (b - r) / d + 2;
    else c.h = (r - g) / d + 4;
    c.h /= 6;
    return c;
}

COLORREF hslToRgb(float h, float s, float l) {
    float q = l < 0.5f ? l * (1 + s) : l + s - l * s, p = 2 * l - q;
    // Wraps the hue once only, so h must be within 0 to 1. For h = 0, s = 1, l = 0.5, q is 1 and p
    // is 0, which gives pure red.
    auto channel = [&](float t) {
        if (t < 0) t += 1;
        if (t > 1) t -= 1;
        float v = t < 1 / 6.0f   ? p + (q - p) * 6 * t
                  : t < 1 / 2.0f ? q
                  : t < 2 / 3.0f ? p + (q - p) * (2 / 3.0f - t) * 6
                                 : p;
        return (int)lroundf(std::clamp(v, 0.0f, 1.0f) * 255);
    };
    return RGB(channel(h + 1 / 3.0f), channel(h), channel(h - 1 / 3.0f));
}

// ---- filling C ----

namespace {

// Backgrounds chosen with Quor+ keep the theme's lightness, and get the hue and some saturation of the user's colour.
void tintBackground(int rgb) {
    Hsl own = rgbToHsl(rgb);
    auto tint = [&](COLORREF& slot, float saturation) {
        float l = rgbToHsl(toRgb(slot)).l;
        // The slot's own lightness picks the factor, not the theme. A fully saturated choice gives
        // a dark slot 0.55 * 0.55, about 0.3; a grey one removes its tint.
        slot = hslToRgb(own.h, (l < 0.5f ? 0.55f : 0.35f) * std::min(0.55f, saturation), l);
    };
    for (COLORREF* slot : {&C.bg, &C.nav, &C.panel, &C.raised, &C.hover, &C.border, &C.alt}) tint(*slot, own.s);
    tint(C.textMuted, 0.4f * own.s);
}

// The lightness of the user's colour is limited to what is readable on the theme, and the result is never grey.
void replaceAccent(int rgb) {
    Hsl own = rgbToHsl(rgb);
    // A grey has hue 0, so it becomes a muted red.
    float s = std::max(0.45f, own.s);
    float l = C.light ? std::clamp(own.l, 0.3f, 0.48f) : std::clamp(own.l, 0.5f, 0.68f);
    C.accent = hslToRgb(own.h, s, l);
    C.accentHover = hslToRgb(own.h, s, C.light ? l + 0.08f : std::min(0.82f, l + 0.12f));
}

} // namespace

void applyTheme() {
    const Theme& theme = THEMES[std::clamp(g_prefs.theme, 0, 2)];
    const Accent& accent = ACCENTS[std::clamp(g_prefs.accent, 0, 4)];
    const COLORREF* s = theme.slots;
    // Replaces all of C, so tints never add up over repeated calls.
    C = {s[0], s[1], s[2], s[3], s[4], s[5], s[6], s[7], s[8], s[9], accent.dark, accent.darkHover, WHITE, theme.light};
    if (theme.light) {
        C.accent = accent.light;
        C.accentHover = accent.lightHover;
    }

    if (g_me.plusUntil <= serviceNow()) return; // own colours need Quor+
    // Negative means no own colour; 0 is black and counts as one.
    if (g_prefs.ctheme >= 0) tintBackground(g_prefs.ctheme);
    if (g_prefs.caccent >= 0) replaceAccent(g_prefs.caccent);
}

// Clearing the cache destroys its bitmaps, so no pointer from emojiBitmap() may be kept across
// this call.
void themeChanged() {
    g_emojiCache.clear(); // some pictures have the colour of the text
    RedrawWindow(g_hwnd, nullptr, nullptr, RDW_INVALIDATE | RDW_ALLCHILDREN);
    for (Overlay* o : g_overlays) InvalidateRect(o->hwnd, nullptr, FALSE);
}
