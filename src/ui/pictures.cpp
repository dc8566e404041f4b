// Decoding pictures, drawing them in a shape, and stepping those that move.
#include "platform/kept.h"
#include "platform/pictures.h"
#include "store/caches.h"
#include "store/prefs.h"
#include "ui/draw.h"
#include "ui/nextframe.h"

using namespace Gdiplus;

Bitmap* bitmapFromBytes(const std::string& bytes) {
    constexpr double PATIENCE = qv::PICTURE_SECONDS / 20; // the window waits for it
    return bytes.empty() ? nullptr : qv::decodeWithinBudget(bytes, {}, qv::Effort({}, PATIENCE)).bitmap.release();
}

Bitmap* imageFor(const std::string& key, bool large) {
    if (key.empty()) return nullptr;
    if (dlOf(key).state == DL_NONE) requestPreview(key, !large);
    auto found = g_dl.find(key);
    if (found == g_dl.end()) return nullptr;
    found->second.lastUse = GetTickCount();
    return found->second.image.get(); // while it is loaded again, the earlier picture is used
}

// ---- pictures that move ----

static AnimInfo readFrames(const Bitmap& b) {
    AnimInfo info;
    info.frames = std::max((int)b.GetFrameCount(), 1);
    info.number = b.number;
    if (info.frames == 1) return info;
    for (int i = 0; i < info.frames; i++) {
        int ms = i < (int)b.delays.size() ? b.delays[i] * 10 : 0; // from hundredths of a second
        info.delays.push_back(ms < 20 ? 100 : ms);                // shorter delays are not meant seriously
        info.total += info.delays.back();
    }
    return info;
}

void animFrame(Bitmap* b) {
    if (!b) return;
    auto found = g_anim.find(b);
    if (found == g_anim.end() || found->second.number != b->number) {
        if (g_anim.size() > 4000) g_anim.clear(); // most belong to pictures that no longer exist
        found = g_anim.insert_or_assign(b, readFrames(*b)).first;
    }
    AnimInfo& info = found->second;
    if (info.frames < 2 || (g_prefs.game && g_prefs.gmmask & GAME_PICTURES)) return; // game mode stops them

    int t = GetTickCount() % info.total, due = 0;
    while (due < info.frames - 1 && t >= info.delays[due]) t -= info.delays[due++];
    if (due != info.current && b->SelectActiveFrame(due) == Ok) info.current = due;
    frameIn(unsigned(info.delays[due] - t));
}

// ---- pictures in a shape ----
// Scaling a photograph down to an avatar takes longer than everything else in its row, so the result is kept.

namespace {

struct Shaped {
    std::unique_ptr<Bitmap> picture;
    size_t bytes = 0;
};
using ShapeKey = std::tuple<uint32_t, UINT, int, float>; // picture, frame, size, radius

// A negative radius makes a circle.
std::unique_ptr<Bitmap> makeShaped(Bitmap* b, int size, float radius) {
    auto out = std::make_unique<Bitmap>(size, size);
    Graphics g(out.get());
    g.SetSmoothingMode(SmoothingModeAntiAlias);
    GraphicsPath shape;
    if (radius < 0) shape.AddEllipse(0, 0, size, size);
    else roundPath(shape, 0, 0, size, size, radius);
    g.SetClip(&shape);
    g.DrawImage(b, 0, 0, size, size);
    return out;
}

Bitmap* shaped(Bitmap* b, int size, float radius) {
    static QvKept<std::map<ShapeKey, Shaped>> kept(512, SIZE_MAX);
    const ShapeKey key{b->number, b->activeFrame, size, radius};
    if (Shaped* known = kept.find(key)) return known->picture.get();
    return (kept.add(key).picture = makeShaped(b, size, radius)).get();
}

} // namespace

void drawImageShape(Bitmap* b, int x, int y, int size, float radius) {
    if (!b || size < 1) return;
    animFrame(b);
    g_g->DrawImage(shaped(b, size, radius), x, y);
}

Bitmap* screenCopy(Bitmap* picture, int n) {
    int w = picture ? int(picture->GetWidth()) : 0, h = picture ? int(picture->GetHeight()) : 0;
    if (w < 1 || h < 1) return nullptr;
    double scale = std::min(double(n) / std::max(w, h), 1.0);
    // 1e-6: or the longer side might get n - 1 pixels, because the scale is rounded.
    int newW = std::max(int(w * scale + 1e-6), 1), newH = std::max(int(h * scale + 1e-6), 1);
    auto copy = std::make_unique<Bitmap>(newW, newH, PixelFormat32bppPARGB);
    if (copy->GetLastStatus() != Ok) return nullptr;
    Graphics(copy.get()).DrawImage(picture, 0, 0, newW, newH);
    return copy.release();
}
