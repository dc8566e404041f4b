// What the decoders of the picture formats share: the state of one decoding, and the writing of pixels into a picture.
// Called only by the platform layer: codecs.cpp (BMP), png.cpp, jpeg.cpp and gif.cpp.
// Any thread, but a decoding belongs to the thread that began it.
#pragma once
#include <optional>

#include "platform/internal.h"
#include "platform/pictures.h"

// A still picture that is written row by row, in any order. Each side is divided by `step` on the way, so that a huge
// picture never exists in full size: a new pixel is the average of the old ones that were written in its area.
class QvRows {
public:
    QvRows() = default;
    QvRows(const QvRows&) = delete;
    ~QvRows() { cairo_surface_destroy(surface_); }

    bool begin(int width, int height, int step); // false if there is no memory
    bool shrinks() const { return !line_.empty(); }
    uint32_t* row(int y);      // write the row's premultiplied pixels here,
    void written(int y);       // then call this
    cairo_surface_t* finish(); // the caller releases it

private:
    uint32_t* pixels(int y) const;
    void settle();

    cairo_surface_t* surface_ = nullptr;
    int fullHeight_ = 0;
    std::vector<uint32_t> line_;
    // For each old column and channel, of the `summed_` rows that fall into new row `current_`.
    std::vector<uint32_t> sums_;
    int current_ = 0, summed_ = 0;
    std::vector<int> settled_; // for each new row, how many old ones it contains already
};

struct QvDecoding {
    Gdiplus::Image* image;
    const std::string& bytes;
    std::optional<qv::ShownAt> shown; // no value: decode in full size, whatever memory that takes
    qv::Effort effort{};
    SIZE size{}; // of the picture in the file; set by the decoder
    size_t pos = 0;

    size_t read(void* to, size_t count); // copies the next bytes of the file, up to `count`; returns how many
    bool huge() const;                   // too large to be kept in full size even for a moment
    int step() const;                    // by which each side is divided, see QvRows
};

// Return false if they fail; then the image has no surface.
bool qv_decodePng(QvDecoding& work);
bool qv_decodeJpeg(QvDecoding& work);
bool qv_decodeGif(QvDecoding& work);
