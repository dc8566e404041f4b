#include "platform/decoding.h"

#include <ctime>

// ---- the time limit ----

static int64_t workedSoFar() { // nanoseconds of this thread's work: a busy machine makes no picture unreadable
    timespec t{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &t);
    return t.tv_sec * 1'000'000'000 + t.tv_nsec;
}

qv::Effort::Effort(std::stop_token stop, double seconds)
    : stop(std::move(stop)), end(workedSoFar() + int64_t(seconds * 1e9)) {}

bool qv::Effort::spent() {
    constexpr unsigned EVERY = 16; // reading the clock takes as long as a short row
    over = over || stop.stop_requested() || (++asked % EVERY == 0 && workedSoFar() >= end);
    return over;
}

// ---- how far a picture is shrunk ----

static constexpr int64_t kHugePixels = 3072 * 3072, kMostKeptPixels = 4096 * 4096; // 36 and 64 MB

size_t QvDecoding::read(void* to, size_t count) {
    count = bytes.copy(static_cast<char*>(to), count, pos);
    pos += count;
    return count;
}

bool QvDecoding::huge() const { return shown && int64_t(size.cx) * size.cy > kHugePixels; }

int QvDecoding::step() const {
    if (!huge()) return 1;
    int step = shown->still ? std::max(int(std::max(size.cx, size.cy)) / shown->still, 1) : 1;
    while (int64_t(size.cx / step) * (size.cy / step) > kMostKeptPixels) step++;
    return step;
}

// ---- rows ----

bool QvRows::begin(int width, int height, int step) {
    surface_ = qv_newPicture(std::max(width / step, 1), std::max(height / step, 1));
    if (!surface_ || step == 1) return surface_;
    fullHeight_ = height;
    line_.resize(size_t(width));
    sums_.resize(size_t(width) * 4);
    settled_.resize(size_t(cairo_image_surface_get_height(surface_)));
    return true;
}

uint32_t* QvRows::pixels(int y) const {
    return reinterpret_cast<uint32_t*>(cairo_image_surface_get_data(surface_) +
                                       ptrdiff_t(y) * cairo_image_surface_get_stride(surface_));
}

uint32_t* QvRows::row(int y) { return shrinks() ? line_.data() : pixels(y); }

void QvRows::written(int y) {
    if (!shrinks()) return;
    int target = int(int64_t(y) * int64_t(settled_.size()) / fullHeight_);
    if (target != current_) settle();
    current_ = target;
    const auto* from = reinterpret_cast<const uint8_t*>(line_.data());
    uint32_t* __restrict sum = sums_.data(); // lets the compiler add several at once
    for (size_t i = 0, n = sums_.size(); i < n; i++) sum[i] += from[i];
    summed_++;
}

// Adds the summed rows to the average in their new row. An interlaced file comes back to the same row later.
void QvRows::settle() {
    if (!summed_) return;
    const size_t width = size_t(cairo_image_surface_get_width(surface_));
    auto* to = reinterpret_cast<uint8_t*>(pixels(current_));
    int& before = settled_[size_t(current_)];
    for (size_t x = 0, left = 0; x < width; x++) {
        size_t right = (x + 1) * line_.size() / width, columns = right - left, area = columns * (before + summed_);
        for (size_t channel = 0; channel < 4; channel++, to++) {
            size_t sum = *to * columns * before;
            for (size_t i = left; i < right; i++) sum += sums_[i * 4 + channel];
            *to = uint8_t((sum + area / 2) / area);
        }
        left = right;
    }
    before += std::exchange(summed_, 0);
    std::ranges::fill(sums_, 0);
}

cairo_surface_t* QvRows::finish() {
    settle();
    cairo_surface_mark_dirty(surface_);
    return std::exchange(surface_, nullptr);
}
