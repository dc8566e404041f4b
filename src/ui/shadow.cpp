// Soft shadows. For each kind one small picture is kept: its corners are drawn as they are, its edges are stretched.
#include "ui/draw.h"
#include "ui/theme.h"

using namespace Gdiplus;

// Pixels between the corners; the middle one is stretched, so that no corner reaches into an edge.
constexpr int MIDDLE = 5;

struct Corner { // of the shadow; size(): from the outermost pixel to where nothing changes any more
    int radius, blur;
    int size() const { return blur + std::max(radius, blur); }
};

static std::unique_ptr<Bitmap> makeShadow(Corner corner, int darkness) {
    int side = 2 * corner.size() + MIDDLE;
    auto picture = std::make_unique<Bitmap>(side, side);
    float middle = side / 2.0f, straight = middle - corner.blur - corner.radius;
    for (int y = 0; y < side; y++)
        for (int x = 0; x < side; x++) {
            // Distance to the outline of a rounded square, below 0 inside it
            float dx = fabsf(x + 0.5f - middle) - straight, dy = fabsf(y + 0.5f - middle) - straight;
            float distance =
                hypotf(std::max(dx, 0.0f), std::max(dy, 0.0f)) + std::min(std::max(dx, dy), 0.0f) - corner.radius;
            float t = std::clamp(0.5f - distance / (2 * corner.blur), 0.0f, 1.0f);
            picture->SetPixel(x, y, argb((unsigned char)lroundf(darkness * t * t * (3 - 2 * t)), BLACK));
        }
    return picture;
}

void shadow(const RECT& r, float radius, int size, unsigned char a) {
    int w = r.right - r.left, h = r.bottom - r.top, most = std::min(w, h) / 2;
    Corner corner{std::min((int)lroundf(radius), most), std::min(std::max(size * 5 / 8, 1), most)};
    if (corner.blur < 1) return;
    // Blur and drop together reach about `size` pixels below the element.
    int darkness = a * (C.light ? 3 : 8) / 10, drop = size / 3; // on a light background the same black would look dirty

    static std::map<std::tuple<int, int, int>, std::unique_ptr<Bitmap>> kept;
    std::unique_ptr<Bitmap>& picture = kept[{corner.radius, corner.blur, darkness}];
    if (!picture) picture = makeShadow(corner, darkness);

    // Not under the element: a translucent one would be darkened.
    auto state = g_g->Save();
    int inset = corner.radius + 1, c = corner.size();
    RectF all(r.left - corner.blur, r.top - corner.blur + drop, w + 2 * corner.blur, h + 2 * corner.blur);
    GraphicsPath around;
    around.AddRectangle(all);
    if (w > 2 * inset && h > 2 * inset)
        around.AddRectangle(RectF(r.left + inset, r.top + inset, w - 2 * inset, h - 2 * inset));
    g_g->SetClip(&around);

    float far = c + MIDDLE, centre = c + MIDDLE / 2;
    const struct {
        float from, length, to, toLength;
    } columns[] = {{0, c * 1.0f, all.X, c * 1.0f},
                   {centre, 1, all.X + c, all.Width - 2 * c},
                   {far, c * 1.0f, all.X + all.Width - c, c * 1.0f}},
      rows[] = {{0, c * 1.0f, all.Y, c * 1.0f},
                {centre, 1, all.Y + c, all.Height - 2 * c},
                {far, c * 1.0f, all.Y + all.Height - c, c * 1.0f}};
    for (const auto& row : rows)
        for (const auto& column : columns)
            if (column.toLength > 0 && row.toLength > 0)
                g_g->DrawImage(picture.get(), RectF(column.to, row.to, column.toLength, row.toLength),
                               RectF(column.from, row.from, column.length, row.length));
    g_g->Restore(state);
}
