/*
 * Draws the chooser anew in each frame and keeps no state between them. The colour is split into
 * hue, saturation and lightness; each slider replaces one of the three and passes the combined
 * colour to `onPick`, while a quick pick passes its own number. The knobs and the preview move
 * only when the caller passes the new colour in a later frame.
 */
#include "ui/colour_editor.h"

#include "ui/draw.h"
#include "ui/frame.h"
#include "ui/people.h"
#include "ui/text.h"
#include "ui/theme.h"
#include "ui/toasts.h"
#include "ui/widgets.h"

// Numbers in the form 0xRRGGBB, so that they compare directly with `colour`. A COLORREF has red
// and blue the other way round and needs fromRgb first.
static const int QUICK_PICKS[] = {0xff5d5d, 0xf08a2c, 0xf6c544, 0x2fb67c, 0x1fb6d6,
                                  0x3d8bff, 0x8b6cff, 0xe85da8, 0x5b6470};

static void preview(int x, int y, bool set, COLORREF colour) { // `set`: a colour has been chosen
    RECT swatch{x, y, x + px(76), y + px(76)};
    fillR(swatch, 16 * g_dpi, colour);
    strokeR(swatch, 16 * g_dpi, C.border);
    if (!set) txt(L"Off", swatch, F[FONT_LABEL], C.textMuted, TEXT_CENTRE);

    RECT box{x, y + px(84), x + px(76), y + px(84) + px(24)};
    wchar_t hex[16] = L"-";
    if (set) swprintf(hex, std::size(hex), L"#%02X%02X%02X", GetRValue(colour), GetGValue(colour), GetBValue(colour));
    fillR(box, 7 * g_dpi, C.nav);
    txt(hex, box, F[FONT_CAPTION], C.textDim, TEXT_CENTRE);
    if (!set) return;
    // The text is captured as a copy, because `hex` no longer exists when a click arrives.
    hit(box, about(colour, [text = std::wstring(hex)] {
            copyToClipboard(g_hwnd, text);
            toast(L"Copied " + text, L"", GREEN, Ic::Copy, 1500);
        }));
    tip(box, L"Copy");
}

// A slider whose track shows the colour of each value. `centre`: the colour of the knob.
static void colourSlider(const RECT& r, float value, const std::vector<COLORREF>& stops, COLORREF centre,
                         std::function<void(float)> onChange) {
    // The common slider comes first, so that the coloured track and the knob lie over what it
    // paints.
    slider(r, value, std::move(onChange));
    std::vector<Gdiplus::Color> colours;
    std::vector<float> places;
    for (size_t i = 0; i < stops.size(); i++) {
        colours.push_back(argb(255, stops[i]));
        // GDI+ needs places from exactly 0 to 1, so there must be at least two stops. Three stops
        // get 0, 0.5 and 1.
        places.push_back(i / float(stops.size() - 1));
    }
    // The brush reaches a pixel beyond both ends, because a gradient repeats there and the last
    // pixel could otherwise show the first colour.
    Gdiplus::LinearGradientBrush gradient({r.left - 1.0f, 0}, {r.right + 1.0f, 0}, colours.front(), colours.back());
    gradient.SetInterpolationColors(colours.data(), places.data(), (int)colours.size());
    int cy = r.top + px(14), w = r.right - r.left;
    Gdiplus::GraphicsPath bar;
    roundPath(bar, r.left, cy - px(5), w, px(10), 5 * g_dpi);
    g_g->FillPath(&gradient, &bar);

    float x = r.left + w * std::clamp(value, 0.0f, 1.0f);
    sliderKnob(x, cy, 9 + hovT(r));
    fillCircle(x, cy, 6 * g_dpi, centre);
}

static void quickPick(int x, int y, int pick, bool current, const std::function<void(int)>& onPick) {
    RECT r{x, y, x + px(24), y + px(24)};
    COLORREF colour = fromRgb(pick);
    if (current) {
        Gdiplus::Pen ring(argb(255, colour), 2 * g_dpi);
        g_g->DrawEllipse(&ring, x - 3 * g_dpi, y - 3 * g_dpi, 30 * g_dpi, 30 * g_dpi);
    }
    fillCircle(x + 12 * g_dpi, y + 12 * g_dpi, (10.5f + 1.5f * hovT(r)) * g_dpi, colour);
    hit(r, about(pick, [onPick, pick] { onPick(pick); }));
}

int colourEditor(int x, int y, int w, int colour, std::function<void(int)> onPick, bool brightness) {
    bool set = colour >= 0;
    auto [h, s, l] = set ? rgbToHsl(colour) : Hsl{0.6f, 0.7f, 0.55f}; // where the sliders are without a colour
    preview(x, y, set, set ? fromRgb(colour) : C.raised);

    // `right` works out as x + w: the 96 and 78 that lead to the sliders are taken off the width
    // again.
    int labels = x + px(96), sliders = labels + px(78), right = sliders + w - px(96) - px(78);
    auto row = [&](int top, const wchar_t* label, float value, const std::vector<COLORREF>& stops, auto colourAt) {
        txt(label, {labels, top, labels + px(78), top + px(28)}, F[FONT_CAPTION], C.textMuted);
        colourSlider({sliders, top, right, top + px(28)}, value, stops, set ? fromRgb(colour) : C.textMuted,
                     [onPick, colourAt](float v) { onPick(toRgb(colourAt(v))); });
    };
    std::vector<COLORREF> rainbow;
    // Seven stops, 60 degrees apart, from red round to red. Between neighbours only one channel
    // changes, so a linear gradient shows the true hues.
    for (int i = 0; i <= 6; i++) rainbow.push_back(hslToRgb(i / 6.0f, 1, 0.5f));
    row(y, L"Hue", h, rainbow, [s = s, l = l](float v) {
        return hslToRgb(std::min(v, 0.999f), std::max(s, 0.05f), l); // hue 1 would turn into 0, and grey has no hue
    });
    row(y + px(32), L"Saturation", s, {hslToRgb(0, 0, l), hslToRgb(h, 1, l)},
        [h = h, l = l](float v) { return hslToRgb(h, v, l); });
    if (brightness) // not down to black or up to white, which have no hue that the sliders could show
        row(y + px(64), L"Brightness", l, {hslToRgb(h, s, 0.08f), hslToRgb(h, s, 0.5f), hslToRgb(h, s, 0.92f)},
            [h = h, s = s](float v) { return hslToRgb(h, s, std::clamp(v, 0.08f, 0.92f)); }); // or the hue is lost

    // The last row ends at 64 + 28 = 92, or at 32 + 28 = 60 without brightness; 8 more separate
    // the picks from it.
    int top = y + px(brightness ? 100 : 68), left = sliders;
    txt(L"Quick picks", {labels, top, labels + px(78), top + px(24)}, F[FONT_CAPTION], C.textMuted);
    for (int pick : QUICK_PICKS) {
        // Picks that don't fit are left out. All nine need a width of 174 + 8 * 32 + 24 = 454
        // before scaling.
        if (left + px(24) > x + w) break;
        quickPick(left, top, pick, pick == colour, onPick);
        left += px(32);
    }
    return px(brightness ? 128 : 108); // without brightness, the preview is the highest part
}
