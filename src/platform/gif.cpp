// Decodes GIF with giflib. Each frame is kept as a whole picture, and a small file can have hundreds: hence the limits.
#include "platform/decoding.h"

#include <gif_lib.h>

namespace {

constexpr int64_t kMaxPixels = 40'000'000, kMaxDrawnPixels = 134'217'728; // of a frame, and of all of them
constexpr int kMaxFrames = 600;

int readGif(GifFileType* gif, GifByteType* to, int count) {
    return int(static_cast<QvDecoding*>(gif->UserData)->read(to, size_t(count)));
}

class Decoder {
public:
    Decoder(GifFileType* gif, QvDecoding& work)
        : gif_(gif), work_(work), image_(work.image), side_(work.shown ? work.shown->moving : 0) {}
    ~Decoder() { cairo_surface_destroy(canvas_); }

    bool run() {
        int64_t screen = int64_t(gif_->SWidth) * gif_->SHeight;
        if (gif_->SWidth < 1 || gif_->SHeight < 1 || screen > kMaxPixels) return false;
        work_.size = {gif_->SWidth, gif_->SHeight};
        if (!work_.huge() && !(canvas_ = qv_newPicture(gif_->SWidth, gif_->SHeight))) return false;
        for (int read = 0; read < kMaxFrames;) {
            GifRecordType type;
            if (DGifGetRecordType(gif_, &type) == GIF_ERROR) return false;
            if (type == TERMINATE_RECORD_TYPE) break;
            if (type == EXTENSION_RECORD_TYPE && !readExtension()) return false;
            if (type != IMAGE_DESC_RECORD_TYPE) continue;
            if (DGifGetImageDesc(gif_) == GIF_ERROR) return false;
            const GifImageDesc& d = gif_->Image;
            int64_t pixels = int64_t(d.Width) * d.Height;
            if (pixels > kMaxPixels) return false;
            if (work_.huge()) return readWithoutCanvas(d);
            int64_t kept = int64_t(image_->frames.size());
            if (kept && (kept + 1) * std::max(screen, pixels) > kMaxDrawnPixels) break;
            if (kept == 1) image_->frames[0] = reduced(image_->frames[0]); // so it is an animation
            if (kept && qv::pictureBytes() + bytesOf(image_->frames[0]) > qv::PICTURE_BUDGET) return firstFrameAlone();
            if (!readFrame(d)) return false;
            read++;
        }
        return !image_->frames.empty();
    }

private:
    static size_t bytesOf(cairo_surface_t* s) {
        return size_t(cairo_image_surface_get_stride(s)) * cairo_image_surface_get_height(s);
    }

    bool firstFrameAlone() { // there is no memory for the animation
        for (; image_->frames.size() > 1; image_->frames.pop_back()) cairo_surface_destroy(image_->frames.back());
        return true;
    }

    // Returns a smaller copy in place of the frame, or the frame itself if that is hardly larger than needed.
    cairo_surface_t* reduced(cairo_surface_t* frame) const {
        int w = cairo_image_surface_get_width(frame), h = cairo_image_surface_get_height(frame);
        double scale = double(side_) / std::max(w, h);
        if (!side_ || scale >= 0.7) return frame;
        Gdiplus::Bitmap whole(1, 1);
        cairo_surface_destroy(std::exchange(whole.surface, frame));
        whole.drawers = 1; // so that qv_scaledPicture() does not keep the result
        cairo_surface_t* small =
            qv_scaledPicture(whole, 0, 0, w, h, std::max(int(w * scale), 1), std::max(int(h * scale), 1));
        return small ? small : cairo_surface_reference(frame);
    }

    bool readExtension() {
        int code;
        GifByteType* block;
        if (DGifGetExtension(gif_, &code, &block) == GIF_ERROR) return false;
        while (block) {
            if (code == GRAPHICS_EXT_FUNC_CODE) DGifExtensionToGCB(block[0], block + 1, &control_);
            if (DGifGetExtensionNext(gif_, &block) == GIF_ERROR) return false;
        }
        return true;
    }

    const ColorMapObject* coloursOf(const GifImageDesc& d) const { return d.ColorMap ? d.ColorMap : gif_->SColorMap; }

    // Calls `take` with each line that is inside the picture, and its place there.
    template <class Take>
    bool readLines(const GifImageDesc& d, Take take) {
        std::vector<GifPixelType> line(size_t(d.Width));
        // An interlaced frame brings every eighth line first, then those between.
        constexpr int first[] = {0, 4, 2, 1}, step[] = {8, 8, 4, 2};
        for (int pass = 0; pass < (d.Interlace ? 4 : 1); pass++)
            for (int y = d.Interlace ? first[pass] : 0; y < d.Height; y += d.Interlace ? step[pass] : 1) {
                if (work_.effort.spent() || DGifGetLine(gif_, line.data(), d.Width) == GIF_ERROR) return false;
                if (d.Top + y < gif_->SHeight) take(line, d.Top + y);
            }
        return true;
    }

    // The frames of a huge picture would need too much memory, so only the first one is shown.
    bool readWithoutCanvas(const GifImageDesc& d) {
        const ColorMapObject* map = coloursOf(d);
        QvRows rows;
        if (!map || !rows.begin(gif_->SWidth, gif_->SHeight, work_.step())) return false;
        bool ok = readLines(d, [&](const std::vector<GifPixelType>& line, int y) {
            std::fill_n(rows.row(y), gif_->SWidth, 0);
            drawLine(line, d.Left, rows.row(y), *map);
            rows.written(y);
        });
        if (ok) image_->frames.push_back(rows.finish());
        return ok;
    }

    bool readFrame(const GifImageDesc& d) {
        const ColorMapObject* map = coloursOf(d); // null: the frame is only read to reach the next one
        cairo_surface_t* before = nullptr;
        if (control_.DisposalMode == DISPOSE_PREVIOUS && map && !(before = copyOfCanvas())) return false;
        bool ok = readLines(d, [&](const std::vector<GifPixelType>& line, int y) {
            if (map) drawLine(line, d.Left, row(y), *map);
        });
        ok = ok && (!map || keepFrame());
        if (map && control_.DisposalMode == DISPOSE_BACKGROUND) clear(d);
        if (before) {
            cairo_surface_destroy(canvas_);
            canvas_ = before;
        }
        control_ = {DISPOSAL_UNSPECIFIED, false, 0, NO_TRANSPARENT_COLOR};
        return ok;
    }

    uint32_t* row(int y) {
        return reinterpret_cast<uint32_t*>(cairo_image_surface_get_data(canvas_) +
                                           ptrdiff_t(y) * cairo_image_surface_get_stride(canvas_));
    }

    void drawLine(const std::vector<GifPixelType>& line, int left, uint32_t* to, const ColorMapObject& map) {
        int n = std::min(int(line.size()), gif_->SWidth - left);
        for (int x = 0; x < n; x++) {
            int index = line[size_t(x)];
            if (index == control_.TransparentColor || index >= map.ColorCount) continue;
            const GifColorType& c = map.Colors[index];
            to[left + x] = 0xFF000000u | uint32_t(c.Red) << 16 | uint32_t(c.Green) << 8 | c.Blue;
        }
    }

    void clear(const GifImageDesc& d) {
        int right = std::min(d.Left + d.Width, gif_->SWidth), bottom = std::min(d.Top + d.Height, gif_->SHeight);
        for (int y = d.Top; y < bottom; y++)
            if (d.Left < right) std::fill(row(y) + d.Left, row(y) + right, 0);
    }

    cairo_surface_t* copyOfCanvas() {
        cairo_surface_t* copy = qv_newPicture(gif_->SWidth, gif_->SHeight);
        if (!copy) return nullptr;
        memcpy(cairo_image_surface_get_data(copy), row(0), size_t(gif_->SWidth) * gif_->SHeight * 4);
        cairo_surface_mark_dirty(copy);
        return copy;
    }

    bool keepFrame() {
        cairo_surface_t* frame = copyOfCanvas();
        if (!frame) return false;
        image_->frames.push_back(image_->frames.empty() ? frame : reduced(frame));  // the first may be the only one
        image_->delays.push_back(control_.DelayTime < 1 ? 10 : control_.DelayTime); // hundredths of a second
        return true;
    }

    GifFileType* gif_;
    QvDecoding& work_;
    Gdiplus::Image* image_;
    int side_; // wanted length of a frame's longer side; 0: as in the file
    cairo_surface_t* canvas_ = nullptr;
    GraphicsControlBlock control_{DISPOSAL_UNSPECIFIED, false, 0, NO_TRANSPARENT_COLOR}; // of the next frame
};

} // namespace

bool qv_decodeGif(QvDecoding& work) {
    Gdiplus::Image* image = work.image;
    GifFileType* gif = DGifOpen(&work, readGif, nullptr);
    if (!gif) return false;
    bool ok = Decoder(gif, work).run();
    ok |= work.effort.spent() && !image->frames.empty(); // if the time is over, the frames so far are shown
    DGifCloseFile(gif, nullptr);
    if (ok) image->surface = cairo_surface_reference(image->frames[0]);
    if (!ok || image->frames.size() == 1) { // an image with one picture has no frames
        for (cairo_surface_t* f : image->frames) cairo_surface_destroy(f);
        image->frames.clear();
        image->delays.clear();
    }
    return ok;
}
