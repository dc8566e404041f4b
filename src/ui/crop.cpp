/*
 * Lets the user move and zoom a picture behind a fixed frame, then encodes the part that shows.
 * openCropper fills g_crop, and paintCropDialog draws from it in each frame and attaches the
 * handlers that change zoom and centre. visiblePart turns these two into a rectangle, which the
 * crop box, the previews and the result share, so they agree. Changes to zoom or centre must end
 * with cropClamp, which keeps that rectangle inside the picture. Applying or cancelling resets
 * g_crop and so frees the picture.
 */
#include "ui/crop.h"

#include "base/text.h"
#include "platform/pictures.h"
#include "store/records.h"
#include "ui/anim.h"
#include "ui/draw.h"
#include "ui/fields.h"
#include "ui/frame.h"
#include "ui/people.h"
#include "ui/text.h"
#include "ui/theme.h"
#include "ui/toasts.h"
#include "ui/widgets.h"

CropState g_crop;

using Gdiplus::RectF;

// ---- opening ----

void openCropper(const std::string& file, int mode, const std::wstring& title,
                 std::function<void(const std::string&)> done) {
    // Decoded before g_crop is touched: if this fails, a dialog that is already open stays as it
    // was, and `done` isn't called.
    std::unique_ptr<Gdiplus::Bitmap> picture = qv::decodeWithinBudget(file, {}).bitmap;
    if (!picture) return toastErr(L"That image couldn't be opened.");
    // The reset brings back zoom 1, the middle of the picture and a square result of up to 256 x
    // 256. Only a banner replaces shape and size below.
    g_crop = {};
    g_crop.image = std::move(picture);
    g_crop.mode = mode;
    g_crop.title = title;
    g_crop.done = std::move(done);
    g_crop.opened = GetTickCount();
    g_crop.hint = L"Drag to move the picture, zoom in or out to fit.";
    if (mode == CROP_BANNER) {
        g_crop.aspect = 3.75f;
        g_crop.outW = 1500;
        g_crop.outH = 400;
        g_crop.hint = L"Drag to choose the part that shows, zoom in or out to fit.";
    }
    g_crop.open = true;
    cropClamp();
    SetFocus(g_hwnd); // else a text field would keep getting the keys
    repaint();
}

// ---- the part that shows ----

// In pixels of the picture: the largest rectangle of the wanted shape, divided by the zoom.
static RectF visiblePart() {
    // Needs an image. Example: for 1600 x 900 pixels, aspect 1 and zoom 2, the height is the
    // limit, so the part is 900 / 2 = 450 pixels square. With the centre at 0.5 it starts at 800 -
    // 225 = 575 and 450 - 225 = 225.
    float iw = g_crop.image->GetWidth(), ih = g_crop.image->GetHeight();
    bool wide = iw / ih > g_crop.aspect;
    float w = (wide ? ih * g_crop.aspect : iw) / g_crop.zoom, h = (wide ? ih : iw / g_crop.aspect) / g_crop.zoom;
    return {g_crop.centreX * iw - w / 2, g_crop.centreY * ih - h / 2, w, h};
}

void cropClamp() {
    if (!g_crop.image) return;
    // The zoom is limited first, because the size of the part, and with it the range of the
    // centre, depends on it.
    g_crop.zoom = std::clamp(g_crop.zoom, 1.0f, 5.0f);
    RectF part = visiblePart();
    // Not std::clamp: rounding may make `half` a little larger than 0.5.
    auto keep = [](float& centre, float half) { centre = centre < half ? half : std::min(1 - half, centre); };
    // In a picture 1600 pixels wide, a part of 450 has a half of 0.14, so the centre stays between
    // 0.14 and 0.86. A part as wide as the picture holds it at 0.5.
    keep(g_crop.centreX, part.Width / 2 / g_crop.image->GetWidth());
    keep(g_crop.centreY, part.Height / 2 / g_crop.image->GetHeight());
}

static void setZoom(float zoom) {
    g_crop.zoom = zoom;
    cropClamp();
}

static void pan(int x, int y, int boxWidth) {
    if (!g_crop.image) return;
    // The first call of a drag only records where it began. Each call then calculates from that
    // start and not from the previous position, so neither rounding nor the limits add up on the
    // way.
    if (!std::exchange(g_crop.dragging, true)) {
        g_crop.dragX = x;
        g_crop.dragY = y;
        g_crop.dragCentreX = g_crop.centreX;
        g_crop.dragCentreY = g_crop.centreY;
    }
    float pixels = visiblePart().Width / boxWidth; // of the picture, for each pixel of the screen
    // Subtracted, because the picture follows the pointer and the part therefore moves the other
    // way. With 450 pixels shown in a box of 300, 100 pixels to the right move the centre by 150
    // pixels of the picture to the left.
    g_crop.centreX = g_crop.dragCentreX - (x - g_crop.dragX) * pixels / g_crop.image->GetWidth();
    g_crop.centreY = g_crop.dragCentreY - (y - g_crop.dragY) * pixels / g_crop.image->GetHeight();
    cropClamp();
}

static void closeCropper() { g_crop = {}; }

// Returns the visible part as a picture file: at most outW x outH pixels, and never enlarged.
static std::string encoded() {
    RectF part = visiblePart();
    // The 1 prevents enlarging: a part of 450 pixels shrinks to 256, but one of 200 stays at 200.
    // The inner limits keep a tiny part from giving a huge quotient.
    float scale = std::min({g_crop.outW / std::max(part.Width, 1.0f), g_crop.outH / std::max(part.Height, 1.0f), 1.0f});
    int w = std::max(16, (int)lroundf(part.Width * scale)), h = std::max(16, (int)lroundf(part.Height * scale));
    bool banner = g_crop.mode == CROP_BANNER;
    // Rounding the two sides separately could make them differ by a pixel; avatars and icons must
    // be square.
    if (!banner) w = h = std::min(w, h);
    Gdiplus::Bitmap out(w, h, banner ? Gdiplus::PixelFormat24bppRGB : Gdiplus::PixelFormat32bppARGB);
    {
        // The block ends the Graphics object, and with it any pending drawing, before the bitmap
        // is encoded.
        Gdiplus::Graphics graphics(&out);
        graphics.DrawImage(g_crop.image.get(), {0, 0, (float)w, (float)h}, part);
    }
    if (banner) return qv::encodeJpeg(out, 90);
    constexpr size_t LARGEST_PNG = 245760; // bytes; a JPEG is smaller, but has no transparent parts
    std::string png = qv::encodePng(out);
    return png.size() > LARGEST_PNG ? qv::encodeJpeg(out, 88) : png;
}

static void apply() {
    if (!g_crop.image) return;
    // The order matters: encoding needs the picture, which closing frees, and `done` must be moved
    // out before the reset. It runs last, so that a dialog it opens isn't closed again. If
    // encoding fails, the dialog closes all the same.
    std::string bytes = encoded();
    auto done = std::move(g_crop.done);
    closeCropper();
    if (bytes.empty()) toastErr(L"That image couldn't be saved.");
    else if (done) done(bytes);
}

// ---- the dialog ----

static void shapePath(Gdiplus::GraphicsPath& path, const RectF& r, float radius) { // a radius below 0: an ellipse
    if (radius < 0) path.AddEllipse(r.X, r.Y, r.Width, r.Height);
    else roundPath(path, r.X, r.Y, r.Width, r.Height, radius);
}

// Scaling a photograph takes longer than the rest of the frame, so it happens once for each change.
static void updateView(int w, int h) {
    RectF part = visiblePart(), &shown = g_crop.viewPart;
    // Comparing floats exactly is enough, since unchanged zoom and centre give the same numbers
    // again. A new picture starts without a view, so an old one can't pass as current.
    bool current = g_crop.view && (int)g_crop.view->GetWidth() == w && (int)g_crop.view->GetHeight() == h &&
                   part.X == shown.X && part.Y == shown.Y && part.Width == shown.Width && part.Height == shown.Height;
    if (current) return;
    g_crop.view = std::make_unique<Gdiplus::Bitmap>(w, h);
    shown = part;
    Gdiplus::Graphics graphics(g_crop.view.get());
    graphics.DrawImage(g_crop.image.get(), {0, 0, (float)w, (float)h}, part);
}

// `band`: how much of its height shows, in the middle
static void drawView(const RectF& to, float radius, float band = 1) {
    auto state = g_g->Save();
    Gdiplus::GraphicsPath shape;
    shapePath(shape, to, radius);
    g_g->SetClip(&shape);
    float w = g_crop.view->GetWidth(), h = g_crop.view->GetHeight();
    // A band of 0.5 in a view 160 high takes the 80 rows from 40 on. The view must have been made
    // before, which cropBox does earlier in the frame.
    g_g->DrawImage(g_crop.view.get(), to, {0, h * (1 - band) / 2, w, h * band});
    g_g->Restore(state);
}

// The corners with which a picture of that size is shown later; below 0: a circle.
static float finalRadius(float side) { return g_crop.mode == CROP_AVATAR ? -1 : 0.28f * side; }

static void cropBox(const RECT& r) {
    using namespace Gdiplus;
    // Shows through where the picture is transparent.
    fillR(r, 14 * g_dpi, C.bg);
    RectF box(r.left, r.top, r.right - r.left, r.bottom - r.top);
    updateView(r.right - r.left, r.bottom - r.top);
    drawView(box, 14 * g_dpi);

    auto state = g_g->Save();
    GraphicsPath inside, mask, shape;
    roundPath(inside, box.X, box.Y, box.Width, box.Height, 14 * g_dpi);
    g_g->SetClip(&inside);
    bool banner = g_crop.mode == CROP_BANNER;
    float inset = banner ? 0 : px(10);
    RectF frame(box.X + inset, box.Y + inset, box.Width - 2 * inset, box.Height - 2 * inset);
    float radius = banner ? 12 * g_dpi : finalRadius(frame.Width);
    if (!banner) {
        // A pixel larger than the box on each side, so that the soft edge of the mask falls
        // outside the clip.
        mask.AddRectangle({box.X - 1, box.Y - 1, box.Width + 2, box.Height + 2});
        mask.StartFigure();
        shapePath(mask, frame, radius); // a path is filled alternately, so everything except the shape gets dark
        SolidBrush dark(argb(150, BLACK));
        g_g->FillPath(&dark, &mask);
    }
    shapePath(shape, frame, radius);
    Pen edge(argb(220, WHITE), 2 * g_dpi);
    g_g->DrawPath(&edge, &shape);
    if (g_crop.dragging) {
        Pen guide(argb(90, WHITE), g_dpi);
        for (int i = 1; i < 3; i++) {
            float x = box.X + box.Width * i / 3, y = box.Y + box.Height * i / 3;
            g_g->DrawLine(&guide, x, box.Y, x, box.Y + box.Height);
            g_g->DrawLine(&guide, box.X, y, box.X + box.Width, y);
        }
    }
    g_g->Restore(state);

    // pan isn't told when the button is released. The next frame notices it here, and the drag
    // after that records a new start.
    if (!g_mainCtx.mouseDown) g_crop.dragging = false;
    hit(r)->drag = [w = r.right - r.left](int x, int y) { pan(x, y, w); };
}

static void zoomRow(int x, int y, int w) {
    int size = px(36), in = x + w - px(96);
    iconButton(
        {x, y, x + size, y + size}, Ic::Minus, [] { setZoom(g_crop.zoom - 0.25f); }, false, 0, L"Zoom out");
    // Maps zoom 1 to 5 onto 0 to 1 and back: zoom 3 gives 0.5, and 0.5 * 4 + 1 is 3 again. The
    // numbers must match the limits in cropClamp. The buttons may overshoot these, as setZoom
    // corrects it.
    slider({x + size + px(10), y + px(4), in - px(10), y + px(4) + px(28)}, (g_crop.zoom - 1) * 0.25f,
           [](float v) { setZoom(v * 4 + 1); });
    iconButton(
        {in, y, in + size, y + size}, Ic::Plus, [] { setZoom(g_crop.zoom + 0.25f); }, false, 0, L"Zoom in");
    txt(std::to_wstring(lroundf(g_crop.zoom * 100)) + L"%", {x + w - px(54), y, x + w, y + size}, F[FONT_LABEL],
        C.textDim, TEXT_RIGHT);
}

static void squarePreviews(int x, int y) {
    for (int length : {80, 48, 32}) {
        int size = px(length);
        // The three sizes share a bottom edge: the one of 48 starts 80 - 48 = 32 lower than the
        // largest.
        drawView(RectF(x, y + px(80) - size, size, size), finalRadius(size));
        x += size + px(18);
    }
}

static void bannerPreviews(int x, int y, int w) {
    int cardW = std::min(w, px(300)), cardRight = x + cardW, left = cardRight + px(20), room = x + w - left;
    drawView(RectF(x, y, cardW, px(80)), 12 * g_dpi);
    // A disc of radius 30 under the avatar of 52 leaves a rim of 4. Both have their centre at 18 +
    // 26 = 44 across and 50 + 26 = 76 down.
    fillCircle(x + 44 * g_dpi, y + px(80) - 4 * g_dpi, 30 * g_dpi, C.panel);
    avatar(x + px(18), y + px(80) - px(30), px(52), g_me.id, wname(g_me.id), "", C.panel);
    txt(L"Profile card", {x + px(76), y + px(88), cardRight, y + px(88) + px(18)}, F[FONT_CAPTION], C.textMuted);
    if (room <= px(120)) return;
    // This strip is flatter than the banner, so only a band of it shows. With 272 of room, that is
    // 60 * 3.75 / 272 = 0.83 of the height.
    drawView(RectF(left, y + px(10), room, px(60)), 10 * g_dpi, px(60) * g_crop.aspect / room);
    txt(L"Full profile", {left, y + px(88), left + room, y + px(88) + px(18)}, F[FONT_CAPTION], C.textMuted);
}

void paintCropDialog() {
    if (!g_crop.open || !g_crop.image) return;
    g_fieldsHidden = false; // nothing covers this dialog
    float t = std::min(1.0f, (GetTickCount() - g_crop.opened) / 220.0f);
    // Fast at first, then slowing down: after 110 of the 220 ms, 1 - 0.5^4 = 0.94 is reached. The
    // value drives both the dark background and the slide of the card.
    float shown = g_reducedMotion ? 1 : 1 - powf(1 - t, 4);
    if (shown < 1) g_animating = true;
    RECT window{0, 0, g_W, g_H};
    blendRect(window, BLACK, (unsigned char)(160 * shown));
    hit(window); // so that clicks don't reach what lies below

    bool banner = g_crop.mode == CROP_BANNER;
    // `rest` is the height of everything but the box and the previews, and must be changed
    // together with the steps of `y` below.
    int w = std::min(g_W - px(32), px(banner ? 640 : 520)), inner = w - px(48);
    // In a low window the pictures are smaller, and in a very low one there are no previews, so that the buttons fit.
    int rest = px(20) + px(96) + px(56) + px(72), room = g_H - px(32) - rest, previews = px(30) + px(banner ? 132 : 96);
    // Example without scaling: an avatar in a window 500 high has room for 500 - 32 - 244 = 224.
    // Previews of 126 would leave 98, so they are dropped and the box gets all 224.
    if (room - previews < px(120)) previews = 0;
    int boxH = std::min({room - previews, int(inner / g_crop.aspect), px(300)}), boxW = int(boxH * g_crop.aspect);
    int height = rest + previews + boxH;
    // The card starts up to 14 lower and rises into place as `shown` nears 1.
    int left = (g_W - w) / 2, top = std::max((g_H - height) / 2, px(16)) + (int)(px(14) * (1 - shown));
    RECT card{left, top, left + w, top + height};
    shadow(card, 18 * g_dpi, px(30), 140);
    fillR(card, 18 * g_dpi, C.panel);
    strokeR(card, 18 * g_dpi, C.alt);
    hit(card);

    int x = left + px(24), y = top + px(22), closeLeft = card.right - px(52);
    txt(g_crop.title, {x, y, x + inner - px(40), y + px(30)}, F[FONT_TITLE], C.text);
    iconButton({closeLeft, top + px(18), closeLeft + px(34), top + px(18) + px(34)}, Ic::X, closeCropper, false, 0,
               L"Cancel (Esc)", 18);
    y += px(34);
    txt(g_crop.hint, {x, y, x + inner, y + px(20)}, F[FONT_SMALL], C.textMuted);
    y += px(40);
    int boxLeft = x + (inner - boxW) / 2;
    // Must come before the previews, which draw the view that it updates.
    cropBox({boxLeft, y, boxLeft + boxW, y + boxH});
    y += boxH + px(20);
    zoomRow(x, y, inner);
    if (previews) {
        sectionLabel(x, y + px(56), inner, L"Preview");
        y += px(56) + px(30);
        if (banner) bannerPreviews(x, y, inner);
        else squarePreviews(x, y);
    }

    // Measured from the bottom of the card and not from `y`, so the buttons stay in place with or
    // without previews.
    int bottom = card.bottom - px(24), buttonTop = bottom - px(40), applyLeft = card.right - px(24) - px(130);
    button({applyLeft, buttonTop, applyLeft + px(130), bottom}, L"Apply", BtnKind::Accent, apply, Ic::Check);
    button({applyLeft - px(120), buttonTop, applyLeft - px(120) + px(110), bottom}, L"Cancel", BtnKind::Subtle,
           closeCropper);
}
