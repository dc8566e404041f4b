/*
 * Paints buttons, switches and sliders from the caller's values and, in the same call, registers
 * the region where a press or drag reaches them. Hover and switch progress is looked up by the
 * widget's rectangle and blends the colours of its states. Shapes are drawn first, letters and
 * icons above them, and regions and tooltips are registered last. The marks at the end are only
 * painted.
 */
#include "ui/widgets.h"

#include "ui/anim.h"
#include "ui/draw.h"
#include "ui/frame.h"
#include "ui/ink.h"
#include "ui/text.h"
#include "ui/theme.h"
#include "ui/toasts.h"
#include "ui/window.h"

// Second animations on a widget's rectangle: the keys of the first one are XORed with these.
constexpr unsigned long long CHECKED = 0x538454127b096493, SWITCHED = 0xdaa66d2c7ddf743f;

static int width(const RECT& r) { return r.right - r.left; }
static int height(const RECT& r) { return r.bottom - r.top; }

// ---- buttons ----

struct ButtonColours {
    COLORREF fill, outline, label;
};

// `h` runs from 0 to 1 with the hover. Accent and Success return one colour as both fill and
// outline, and button() recognises filled kinds by that.
static ButtonColours buttonColours(BtnKind kind, float h) {
    constexpr COLORREF greenHover = RGB(0x5b, 0xd2, 0x9f);
    COLORREF base = mix(C.raised, C.text, C.light ? 0.03f : 0.05f);
    switch (kind) {
    case BtnKind::Accent: {
        COLORREF fill = mix(C.accent, C.accentHover, h);
        return {fill, fill, WHITE};
    }
    case BtnKind::Subtle:
        return {mix(mix(C.panel, base, 0.7f), C.hover, h), mix(C.alt, C.border, 0.5f + 0.5f * h),
                mix(C.textDim, C.text, h)};
    // The label gets its ink for the fill at full hover, 0.1 + 0.1 = 0.2, so it keeps one colour
    // while the fill changes.
    case BtnKind::Danger:
        return {soft(C.panel, RED, 0.1f + 0.1f * h), mix(soft(C.panel, RED, 0.35f), RED, h),
                ink(RED, soft(C.panel, RED, 0.2f))};
    case BtnKind::Success: {
        COLORREF fill = mix(GREEN, greenHover, h);
        return {fill, fill, WHITE};
    }
    default: return {mix(base, C.hover, h), mix(C.border, mix(C.border, C.textMuted, 0.45f), h), C.text};
    }
}

void button(RECT r, const std::wstring& label, BtnKind kind, Action onClick, Ic ic, bool enabled) {
    ButtonColours colours = buttonColours(kind, enabled ? hovT(r) : 0);
    bool filled = colours.fill == colours.outline; // grey letters would be unreadable on a strong colour
    // A disabled fill is drawn with opacity 150 of 255, about 0.6, so the inner mix is roughly the
    // colour seen on a panel.
    if (!enabled) colours.label = filled ? mix(mix(C.panel, colours.fill, 0.6f), WHITE, 0.75f) : C.textMuted;
    RECT face = r;
    // Only the face shrinks under a press. The region and the tooltip keep `r`, so the edge can't
    // slip away from the pointer.
    if (enabled && hovered(r) && g_ctx->mouseDown) InflateRect(&face, -px(1.5f), -px(1));
    fillR(face, 9 * g_dpi, colours.fill, enabled ? 255 : 150);
    if (enabled || !filled) strokeR(face, 9 * g_dpi, colours.outline, 1, enabled ? 255 : 140);

    // If there is not enough room, it loses the icon first, then the letters get smaller, then the label is cut.
    int room = width(face) - 2 * px(12), iconRoom = ic == Ic::None ? 0 : px(17) + (label.empty() ? 0 : px(8));
    HFONT font = F[FONT_BUTTON];
    int full = textSize(font, label);
    // At scale 1, a face 100 wide has room for 76. An icon takes 25, so a label of 60 drops it but
    // keeps its font.
    if (iconRoom + full > room && !label.empty()) iconRoom = 0;
    if (full > room) full = textSize(font = F[FONT_LABEL], label);
    // A label is cut only if it is too wide even in the smaller font and without the icon.
    int shown = std::min(room - iconRoom, full);
    int x = face.left + (width(face) - iconRoom - shown) / 2;
    if (iconRoom) icon(ic, x, face.top + (height(face) - 17 * g_dpi) * 0.5f, 17 * g_dpi, colours.label);
    txt(label, {x + iconRoom, face.top, x + iconRoom + shown + px(2), face.bottom}, font, colours.label);

    // Without an action there is no region either, and no tooltip for a cut label.
    if (!enabled || !onClick) return;
    hit(r, std::move(onClick));
    if (shown < full) tip(r, label);
}

// Colour 0 means the usual colour of the state, so pure black can't be requested. Unlike button(),
// this shows its tooltip even without an action.
void iconButton(RECT r, Ic ic, Action onClick, bool active, COLORREF colour, const std::wstring& tooltip, float size) {
    float h = hovT(r), s = size * g_dpi;
    if (active) {
        fillR(r, 9 * g_dpi, mix(C.panel, C.accent, C.light ? 0.091f : 0.13f));
        if (!colour) colour = ink(C.accentHover);
    } else {
        if (h > 0.01f) fillR(r, 9 * g_dpi, C.text, (unsigned char)(18 * h)); // on C.panel this looks like C.hover
        if (!colour) colour = mix(C.textMuted, C.text, h);
    }
    icon(ic, r.left + (width(r) - s) * 0.5f, r.top + (height(r) - s) * 0.5f, s, colour);
    if (onClick) hit(r, std::move(onClick));
    if (!tooltip.empty()) tip(r, tooltip);
}

// ---- switches ----

void checkbox(RECT r, bool checked, const std::wstring& label, Action onClick, HFONT font) {
    int size = px(18), top = r.top + px(2);
    RECT box{r.left, top, r.left + size, top + size};
    float h = hovT(r), on = animTo(rectKey(r) ^ CHECKED, checked, 120);
    fillR(box, 5 * g_dpi, mix(C.nav, C.accent, on));
    // The outline changes at half progress, while the fill blends all the way.
    strokeR(box, 5 * g_dpi, on > 0.5f ? C.accent : mix(edge(), C.textDim, h));
    // The tick starts in the colour of the empty box, so it fades in.
    if (on > 0.05f) icon(Ic::Check, box.left + 2 * g_dpi, box.top + 2 * g_dpi, 14 * g_dpi, mix(C.nav, WHITE, on));
    if (!font) font = F[FONT_SMALL];
    int textTop = top + (size - lineHeight(font)) / 2; // the first line is beside the box
    txt(label, {r.left + size + px(10), textTop, r.right, r.bottom}, font, C.textDim, DT_WORDBREAK);
    hit(r, std::move(onClick)); // also without an action, so that a click doesn't reach what lies below
}

// All of `r` takes the click, not only the track, so a caption to the left of it works too.
void toggle(RECT r, bool on, Action onClick) {
    int w = px(40), h = px(22), top = r.top + (height(r) - h) / 2;
    RECT track{r.right - w, top, r.right, top + h};
    float t = animTo(rectKey(track) ^ SWITCHED, on, 180);
    fillR(track, 11 * g_dpi, mix(mix(C.raised, C.border, 0.5f), GREEN, t));
    strokeR(track, 11 * g_dpi, mix(C.border, GREEN, t));
    // Fast at first, then slow: at t = 0.5 the knob has already covered 1 - 0.0625, about 94 % of
    // its way.
    float eased = 1 - powf(1 - t, 4);
    fillCircle(track.left + 11 * g_dpi + (w - 22 * g_dpi) * eased, track.top + 11 * g_dpi, 8 * g_dpi,
               mix(C.textMuted, WHITE, t));
    hit(r, std::move(onClick));
}

// The two circles leave a ring 1 wide: radius 8 gives 8.5 outside and 7.5 inside.
void sliderKnob(float x, float y, float radius) {
    fillCircle(x, y, (radius + 0.5f) * g_dpi, C.light ? mix(C.border, C.textMuted, 0.4f) : C.border);
    fillCircle(x, y, (radius - 0.5f) * g_dpi, WHITE);
}

void slider(RECT r, float value, std::function<void(float)> onChange, COLORREF colour) {
    int w = width(r), cy = (r.top + r.bottom) / 2, top = cy - px(3);
    float v = std::clamp(value, 0.0f, 1.0f), h = hovT(r);
    RECT track{r.left, top, r.right, top + px(6)};
    fillR(track, 3 * g_dpi, edge());
    track.right = r.left + (int)(v * w);
    fillR(track, 3 * g_dpi, colour ? colour : C.accent);

    // The knob's centre goes from edge to edge of `r`, so at 0 and 1 half of it stands outside.
    sliderKnob(r.left + w * v, cy, 8 + h);

    // Runs after this frame, so it keeps its own copies. The width is at least 1 to avoid dividing
    // by zero. With left 100 and width 200, x = 150 gives 0.25, and positions beyond the ends give
    // 0 or 1.
    hit(r)->drag = [left = r.left, w = std::max(w, 1), onChange = std::move(onChange)](int x, int) {
        onChange(std::clamp((x - left) / (float)w, 0.0f, 1.0f));
    };
}

// ---- marks ----

void sectionLabel(int x, int y, int w, const std::wstring& text) {
    txt(text, {x, y, x + w, y + px(18)}, F[FONT_LABEL], C.textDim);
}

// A ringed planet, designed on 100 x 100 units. The ring is drawn in halves, one behind the planet and one before it.
void drawPlusMark(float x, float y, float size) {
    using namespace Gdiplus;
    auto outer = g_g->Save();
    g_g->TranslateTransform(x, y);
    g_g->ScaleTransform(size / 100, size / 100);

    LinearGradientBrush ringColours({4, 72}, {88, 44}, argb(255, RGB(0x6f, 0xd3, 0xff)),
                                    argb(255, RGB(0xff, 0x8e, 0xe6)));
    Pen ring(&ringColours, size < 24 ? 12 : 9); // thicker in a small mark, to stay visible
    auto halfRing = [&ring](float top, float height) {
        auto state = g_g->Save();
        g_g->TranslateTransform(46, 58);
        g_g->RotateTransform(-24);
        g_g->TranslateTransform(-46, -58);
        // Set after the rotation, so the cut runs along the tilted ring's long axis and not level.
        g_g->SetClip(RectF(-20, top, 140, height));
        g_g->DrawEllipse(&ring, 4, 44, 84, 28);
        // Also removes the clip, which would otherwise cut the planet in half.
        g_g->Restore(state);
    };
    // -20 + 78 = 58 is the ring's centre, where the clip of the front half begins, so the halves
    // meet.
    halfRing(-20, 78);
    LinearGradientBrush planet({30, 32}, {62, 84}, argb(255, RGB(0xd0, 0x7c, 0xff)), argb(255, RGB(0x4b, 0x6d, 0xff)));
    g_g->FillEllipse(&planet, 20, 32, 52, 52);
    SolidBrush shine(argb(0x38, WHITE));
    g_g->FillEllipse(&shine, 29, 40, 18, 18);
    halfRing(58, 60);
    g_g->Restore(outer);
}
