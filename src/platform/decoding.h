// What the readers of the picture formats share: the work in hand, and the rows through which pixels reach a picture.
// Called only by the platform layer: codecs.cpp (BMP), png.cpp, jpeg.cpp and gif.cpp.
// Any thread; one decoding belongs to one.
#pragma once
#include <optional>

#include "platform/internal.h"
#include "platform/pictures.h"

// A still picture that is written row by row, and on the way shrunk to a `step`th of each side, so that it never exists
// in full. Rows come in any order; a new pixel is the average of those of its area that came.
class QvRows {
public:
    QvRows() = default;
    QvRows(const QvRows&) = delete;
    ~QvRows() { cairo_surface_destroy(surface_); }

    bool begin(int width, int height, int step); // false: no memory
    bool shrinks() const { return !line_.empty(); }
    uint32_t* row(int y);      // where its premultiplied pixels are to be written,
    void written(int y);       // and the word that they have been
    cairo_surface_t* finish(); // yours to release

private:
    uint32_t* pixels(int y) const;
    void settle();

    cairo_surface_t* surface_ = nullptr;
    int fullHeight_ = 0;
    std::vector<uint32_t> line_;
    std::vector<uint32_t> sums_; // of each channel of each old column, over the `summed_` rows that came for `current_`
    int current_ = 0, summed_ = 0;
    std::vector<int> settled_; // how many old rows each new one holds already
};

struct QvDecoding {
    Gdiplus::Image* image;
    const std::string& bytes;
    std::optional<qv::ShownAt> shown; // none: every pixel is wanted, whatever room it takes
    qv::Effort effort{};
    SIZE size{}; // set by the reader as soon as it knows
    size_t pos = 0;

    size_t read(void* to, size_t count); // the next bytes of the file, as many as there are
    bool huge() const;                   // too large to be held in full even for a moment
    int step() const;                    // for QvRows
};

// False leaves the image without a surface.
bool qv_decodePng(QvDecoding& work);
bool qv_decodeJpeg(QvDecoding& work);
bool qv_decodeGif(QvDecoding& work);
