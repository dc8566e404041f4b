// Pictures in the size in which they are shown. Scaling a photograph takes longer than the rest of a frame, so the
// result is kept. Shrinking is done here, because cairo's filter for it is ten times slower.
#include "platform/capture.h"
#include "platform/internal.h"
#include "platform/kept.h"

#include <cmath>

namespace {

struct Scaled {
    cairo_surface_t* surface = nullptr;
    size_t bytes = 0;
    ~Scaled() { cairo_surface_destroy(surface); }
};
struct Scales : QvKept<std::unordered_map<std::string, Scaled>> {
    Scales() : QvKept(2000, 24 << 20) {}
};
constexpr int64_t kMaxPixels = 1 << 22, kLarge = 1 << 19;

// For each new pixel, the old ones that it covers: the first one, and the weights of `count` pixels, in 256ths.
struct Cover {
    int count;
    std::vector<int> first;
    std::vector<uint16_t> weights;

    Cover(double from, double size, int n) : count(int(std::ceil(size / n)) + 1) {
        for (int i = 0; i < n; i++) {
            double begin = from + i * size / n, length = size / n;
            first.push_back(int(begin));
            for (int k = 0, before = 0; k < count; k++) {
                int upTo = int(std::lround(256 * std::clamp((first.back() + k + 1 - begin) / length, 0.0, 1.0)));
                weights.push_back(uint16_t(upTo - before));
                before = upTo;
            }
        }
    }
};

struct Source {
    double x, y, w, h;
};

// Four channels, which the processor computes together. Every sum stays below 2^24, where floats are exact.
using Pixel = float __attribute__((vector_size(16)));

// Each new pixel is the average of the area that it covers.
void shrink(cairo_surface_t* from, const Source& s, cairo_surface_t* to, int w, int h) {
    const uint8_t* data = cairo_image_surface_get_data(from);
    int stride = cairo_image_surface_get_stride(from), width = cairo_image_surface_get_width(from);
    Cover across(s.x, s.w, w), down(s.y, s.h, h);
    int left = across.first.front(), right = std::min(width, across.first.back() + across.count);
    // One line that has been reduced in height only. The spare pixels at its end have no weight.
    std::vector<uint16_t> line(size_t(right - left + across.count) * 4);
    std::vector<Pixel> pixels(line.size() / 4);
    std::vector<float> weights(across.weights.begin(), across.weights.end());
    for (int y = 0; y < h; y++) {
        std::fill(line.begin(), line.end(), 0);
        for (int k = 0; k < down.count; k++) {
            uint16_t weight = down.weights[size_t(y * down.count + k)];
            if (!weight) continue;
            const uint8_t* row = data + ptrdiff_t(down.first[size_t(y)] + k) * stride + left * 4;
            uint16_t* __restrict sum = line.data(); // lets the compiler add several in one step
            for (int i = 0, n = (right - left) * 4; i < n; i++) sum[i] = uint16_t(sum[i] + row[i] * weight);
        }
        uint8_t* out = cairo_image_surface_get_data(to) + ptrdiff_t(y) * cairo_image_surface_get_stride(to);
        for (size_t i = 0; i < pixels.size(); i++)
            for (size_t channel = 0; channel < 4; channel++) pixels[i][channel] = line[i * 4 + channel];
        const float* weight = weights.data();
        for (int x = 0; x < w; x++, out += 4) {
            const Pixel* at = &pixels[size_t(across.first[size_t(x)] - left)];
            Pixel sum = {1 << 15, 1 << 15, 1 << 15, 1 << 15}; // a half, so that the result is rounded
            for (int k = 0; k < across.count; k++) sum += at[k] * *weight++;
            for (int channel = 0; channel < 4; channel++) out[channel] = uint8_t(int(sum[channel]) >> 16);
        }
    }
    cairo_surface_mark_dirty(to);
}

void stretch(cairo_surface_t* from, const Source& s, cairo_surface_t* to, int w, int h) {
    cairo_t* cr = cairo_create(to);
    cairo_scale(cr, w / s.w, h / s.h);
    cairo_set_source_surface(cr, from, -s.x, -s.y);
    cairo_pattern_set_extend(cairo_get_source(cr), CAIRO_EXTEND_PAD);
    cairo_pattern_set_filter(cairo_get_source(cr), CAIRO_FILTER_BILINEAR);
    cairo_paint(cr);
    cairo_destroy(cr);
}

// True if the picture gets clearly smaller. Closer to its full size, cairo's average of four neighbours is good enough.
bool isShrunk(double w, double h, int toW, int toH) {
    return toW <= w && toH <= h && (toW < 0.75 * w || toH < 0.75 * h);
}

} // namespace

SIZE fitInto(SIZE picture, SIZE box) {
    double scale = std::min(double(box.cx) / picture.cx, double(box.cy) / picture.cy);
    return {std::max(1, int(std::lround(picture.cx * scale))), std::max(1, int(std::lround(picture.cy * scale)))};
}

void resizePixels(const Pixels& from, const Pixels& to) {
    auto surfaceOf = [](const Pixels& p, cairo_format_t format) {
        return cairo_image_surface_create_for_data(p.data, format, p.width, p.height, p.width * 4);
    };
    cairo_surface_t *source = surfaceOf(from, CAIRO_FORMAT_RGB24), *target = surfaceOf(to, CAIRO_FORMAT_ARGB32);
    Source all{0, 0, double(from.width), double(from.height)};
    (isShrunk(all.w, all.h, to.width, to.height) ? shrink : stretch)(source, all, target, to.width, to.height);
    cairo_surface_destroy(source);
    cairo_surface_destroy(target);
}

cairo_surface_t* qv_scaledPicture(const Gdiplus::Image& image, double x, double y, double w, double h, int toW,
                                  int toH) {
    int64_t pixels = int64_t(toW) * toH;
    if (x < 0 || y < 0 || x + w > image.GetWidth() || y + h > image.GetHeight() || pixels > kMaxPixels) return nullptr;
    Scaled* kept = nullptr;
    if (!image.drawers) { // else the picture may be changing
        std::string key;
        auto add = [&](const auto& v) { key.append(reinterpret_cast<const char*>(&v), sizeof v); };
        add(image.number);
        add(image.changes);
        add(image.activeFrame);
        add(toW);
        add(toH);
        for (double v : {x, y, w, h}) add(float(v));
        Scales& all = qv_perThread<Scales>();
        kept = all.find(key);
        if (kept && kept->surface) return cairo_surface_reference(kept->surface);
        // Large ones are kept only when they are needed a second time: frames of a shared screen never are.
        if (!kept) {
            Scaled& added = all.add(key);
            if (pixels <= kLarge) kept = &added;
        }
    }
    bool shrinks = isShrunk(w, h, toW, toH);
    if (!shrinks && !kept) return nullptr; // drawing directly does the same as stretch()
    cairo_surface_t* scaled = qv_newPicture(toW, toH);
    if (!scaled) return nullptr;
    (shrinks ? shrink : stretch)(image.surface, {x, y, w, h}, scaled, toW, toH);
    if (kept) {
        kept->surface = cairo_surface_reference(scaled);
        qv_perThread<Scales>().grew(*kept, size_t(pixels) * 4);
    }
    return scaled;
}
