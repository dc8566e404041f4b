// JPEG with libjpeg. It reports an error by jumping out of its functions, so no object with a destructor may exist
// between its calls: they are in functions of plain values, and the objects that they need are made by the callers.
#include "platform/capture.h"
#include "platform/decoding.h"

#include <csetjmp>
#include <jpeglib.h>
#include <jerror.h>

namespace {

constexpr int64_t kMaxPixels = 80'000'000;
constexpr JDIMENSION kMaxFrameSide = 8192;
constexpr long kMostWorkingBytes = 150 << 20; // a progressive file needs memory for its full size

struct Errors {
    jpeg_error_mgr manager;
    jmp_buf back;
    bool ended = false, cutOff = false; // a file may lack its end mark, but no part of the picture
};

void leave(j_common_ptr info) { longjmp(reinterpret_cast<Errors*>(info->err)->back, 1); }

// Where the file ends, libjpeg adds an end mark. If it then meets that mark within the picture, a part is missing.
void notice(j_common_ptr info, int) {
    auto* e = reinterpret_cast<Errors*>(info->err);
    if (e->manager.msg_code == JWRN_JPEG_EOF) e->ended = true;
    if (e->manager.msg_code == JWRN_HIT_MARKER && e->ended) e->cutOff = true;
}

// Called for each row of each scan. A scan may take only a few bytes of the file, but goes over the whole picture.
void goOn(j_common_ptr info) {
    if (static_cast<QvDecoding*>(info->client_data)->effort.spent()) leave(info);
}

jpeg_error_mgr* prepare(Errors& e) {
    jpeg_std_error(&e.manager);
    e.manager.error_exit = leave;
    e.manager.emit_message = notice;
    return &e.manager;
}

struct Output {
    jpeg_destination_mgr manager;
    std::string* bytes;
    uint8_t block[16384];
};

void nextBlock(Output* o) {
    o->manager.next_output_byte = o->block;
    o->manager.free_in_buffer = sizeof o->block;
}

// Makes libjpeg write to `bytes`, block by block.
void writeTo(Output& o, std::string* bytes) {
    o.bytes = bytes;
    o.manager.init_destination = [](j_compress_ptr info) { nextBlock(reinterpret_cast<Output*>(info->dest)); };
    o.manager.empty_output_buffer = [](j_compress_ptr info) -> boolean {
        auto* o = reinterpret_cast<Output*>(info->dest);
        o->bytes->append(reinterpret_cast<char*>(o->block), sizeof o->block);
        nextBlock(o);
        return TRUE;
    };
    o.manager.term_destination = [](j_compress_ptr info) {
        auto* o = reinterpret_cast<Output*>(info->dest);
        o->bytes->append(reinterpret_cast<char*>(o->block), sizeof o->block - o->manager.free_in_buffer);
    };
}

// A frame that is shown small is decoded at a half, a quarter or an eighth, which skips most of the work.
bool planFrame(jpeg_decompress_struct& info, SIZE& size) {
    if (std::max(info.image_width, info.image_height) > kMaxFrameSide || jpeg_has_multiple_scans(&info)) return false;
    size = fitInto({int(info.image_width), int(info.image_height)}, size);
    while (info.scale_denom < 8 && info.image_width / (info.scale_denom * 2) >= JDIMENSION(size.cx))
        info.scale_denom *= 2;
    return true;
}

// Does the same for a huge picture. Returns the step by which QvRows has to shrink it further.
int planStill(jpeg_decompress_struct& info, const QvDecoding& work) {
    if (work.shown) info.mem->max_memory_to_use = kMostWorkingBytes;
    int step = work.step();
    for (; info.scale_denom < 8 && step % 2 == 0; step /= 2) info.scale_denom *= 2;
    return step;
}

// `frame`: null, or the box for a frame of a shared screen; it becomes the frame's size in that box.
bool decode(jpeg_decompress_struct& info, Errors& e, QvDecoding& work, SIZE* frame, QvRows& rows) {
    if (setjmp(e.back)) return false;
    jpeg_create_decompress(&info);
    jpeg_progress_mgr progress{};
    progress.progress_monitor = goOn;
    info.progress = &progress;
    info.client_data = &work;
    jpeg_mem_src(&info, reinterpret_cast<const uint8_t*>(work.bytes.data()), work.bytes.size());
    jpeg_read_header(&info, TRUE);
    // Each block of 64 samples takes a bit at least; a smaller file is cut off, and not worth the memory.
    int64_t pixels = int64_t(info.image_width) * info.image_height;
    if (pixels > kMaxPixels || pixels / 512 > int64_t(work.bytes.size())) return false;
    if (frame && !planFrame(info, *frame)) return false;
    work.size = {int(info.image_width), int(info.image_height)};
    const int step = planStill(info, work);
    info.out_color_space = JCS_EXT_BGRA; // the surface's own order, opaque
    jpeg_start_decompress(&info);
    if (!rows.begin(int(info.output_width), int(info.output_height), step)) return false;
    while (info.output_scanline < info.output_height) {
        const int y = int(info.output_scanline);
        JSAMPROW row = reinterpret_cast<JSAMPROW>(rows.row(y));
        jpeg_read_scanlines(&info, &row, 1);
        rows.written(y);
    }
    jpeg_finish_decompress(&info);
    return !e.cutOff;
}

// Puts translucent, premultiplied pixels on white.
void onWhite(const uint32_t* from, uint32_t* to, int count) {
    for (int x = 0; x < count; x++) {
        uint32_t white = 255 - (from[x] >> 24);
        to[x] = 0;
        for (int shift : {0, 8, 16}) to[x] |= std::min(255u, (from[x] >> shift & 255) + white) << shift;
    }
}

// `row`: memory for one row, if the picture may be translucent; null for an opaque one, which needs no copy.
bool encode(jpeg_compress_struct& info, Errors& e, const Pixels& picture, int quality, uint32_t* row, Output& out) {
    if (setjmp(e.back)) return false;
    jpeg_create_compress(&info);
    info.dest = &out.manager;
    info.image_width = JDIMENSION(picture.width);
    info.image_height = JDIMENSION(picture.height);
    info.input_components = 4;
    info.in_color_space = JCS_EXT_BGRX;
    jpeg_set_defaults(&info);
    jpeg_set_quality(&info, quality, TRUE);
    jpeg_start_compress(&info, TRUE);
    while (info.next_scanline < info.image_height) {
        uint32_t* from = reinterpret_cast<uint32_t*>(picture.data) + ptrdiff_t(info.next_scanline) * picture.width;
        if (row) onWhite(from, row, picture.width);
        JSAMPROW line = reinterpret_cast<JSAMPROW>(row ? row : from);
        jpeg_write_scanlines(&info, &line, 1);
    }
    jpeg_finish_compress(&info);
    return true;
}

cairo_surface_t* decoded(QvDecoding& work, SIZE* frame) {
    Errors e;
    jpeg_decompress_struct info{};
    info.err = prepare(e);
    QvRows rows;
    bool ok = decode(info, e, work, frame, rows);
    jpeg_destroy_decompress(&info);
    return ok ? rows.finish() : nullptr;
}

std::string encoded(const Pixels& picture, int quality, uint32_t* row) {
    Errors e;
    jpeg_compress_struct info{};
    info.err = prepare(e);
    std::string bytes;
    Output out;
    writeTo(out, &bytes);
    if (!encode(info, e, picture, quality, row, out)) bytes.clear();
    jpeg_destroy_compress(&info);
    return bytes;
}

Pixels pixelsOf(cairo_surface_t* s) {
    cairo_surface_flush(s);
    return {cairo_image_surface_get_data(s), cairo_image_surface_get_width(s), cairo_image_surface_get_height(s)};
}

} // namespace

// ---- how the camera was held ----

// How the camera was held is in a block before the picture: a table of numbered entries, in either byte order.
int qv::cameraOrientation(const std::string& jpeg) {
    constexpr unsigned NOTES = 0xFFE1, EXIF = 0x45786966, PICTURE = 0xDA, HELD = 0x112;
    bool little = false;
    const auto number = [&](size_t at, size_t bytes) { // 0 after the end of the file
        unsigned n = 0;
        for (size_t i = 0; i < bytes; i++) {
            const size_t from = at + (little ? bytes - 1 - i : i);
            n = n << 8 | (from < jpeg.size() ? uint8_t(jpeg[from]) : 0);
        }
        return n;
    };
    size_t block = 2; // after the file's own mark
    for (; number(block, 2) != NOTES || number(block + 4, 4) != EXIF; block += 2 + number(block + 2, 2))
        if (number(block, 1) != 0xFF || number(block + 1, 1) == PICTURE) return UPRIGHT;
    const size_t start = block + 10; // after the mark, the length and "Exif\0\0"
    little = number(start, 1) == 'I';
    const size_t table = start + number(start + 4, 4), count = number(table, 2); // of entries with 12 bytes
    for (size_t note = table + 2; note < std::min(table + 2 + 12 * count, jpeg.size()); note += 12)
        if (number(note, 2) == HELD) return std::clamp(int(number(note + 8, 2)), UPRIGHT, 8);
    return UPRIGHT;
}

static void turnUpright(Gdiplus::Image& picture, int held) {
    using namespace Gdiplus;
    constexpr RotateFlipType TURNS[] = {RotateNoneFlipNone, RotateNoneFlipNone, Rotate180FlipNone, Rotate180FlipNone,
                                        Rotate90FlipNone,   Rotate90FlipNone,   Rotate270FlipNone, Rotate270FlipNone};
    picture.RotateFlip(TURNS[held - qv::UPRIGHT]);
    if (held != 2 && held != 4 && held != 5 && held != 7) return; // not mirrored
    const Pixels p = pixelsOf(picture.surface);
    auto* row = reinterpret_cast<uint32_t*>(p.data);
    for (int y = 0; y < p.height; y++, row += p.width) std::reverse(row, row + p.width);
    cairo_surface_mark_dirty(picture.surface);
}

std::string qv::encodeLikeCamera(const Gdiplus::Bitmap& upright, int held, int quality) {
    using namespace std::string_literals;
    const std::unique_ptr<Gdiplus::Image> picture(upright.Clone());
    turnUpright(*picture, held == 6 ? 8 : held == 8 ? 6 : held); // 6, 8: quarter turns; the others undo themselves
    std::string jpeg = encodeJpeg(*picture, quality);
    if (held != UPRIGHT && !jpeg.empty()) // adds the block that cameraOrientation() reads, with just that entry
        jpeg.insert(2, "\xFF\xE1\0\x22"
                       "Exif\0\0MM\0\x2A\0\0\0\x08\0\x01\x01\x12\0\x03\0\0\0\x01\0"s +
                           char(held) + std::string(6, '\0'));
    return jpeg;
}

bool qv_decodeJpeg(QvDecoding& work) {
    cairo_surface_t* picture = decoded(work, nullptr);
    if (!picture) return false;
    work.image->surface = picture;
    work.image->opaque = 1;
    turnUpright(*work.image, qv::cameraOrientation(work.bytes));
    return true;
}

std::string qv::encodeJpeg(const Gdiplus::Image& picture, int quality) {
    std::vector<uint32_t> row(picture.GetWidth());
    return encoded(pixelsOf(picture.surface), quality, row.data());
}

std::string encodeFrame(const Pixels& picture, int quality) { return encoded(picture, quality, nullptr); }

std::unique_ptr<Gdiplus::Bitmap> decodeFrame(const std::string& jpeg, SIZE box, qv::Effort effort) {
    QvDecoding work{nullptr, jpeg, {}, std::move(effort)};
    cairo_surface_t* whole = decoded(work, &box); // `box` becomes the frame's size in it
    if (!whole) return nullptr;
    Pixels from = pixelsOf(whole);
    bool fits = from.width == box.cx && from.height == box.cy;
    auto frame = std::make_unique<Gdiplus::Bitmap>(fits ? 1 : box.cx, fits ? 1 : box.cy); // 1: replaced by `whole`
    if (fits) std::swap(frame->surface, whole);
    else resizePixels(from, pixelsOf(frame->surface));
    cairo_surface_mark_dirty(frame->surface);
    cairo_surface_destroy(whole);
    frame->opaque = 1;
    return frame;
}
