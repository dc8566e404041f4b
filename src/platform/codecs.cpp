// Bytes into pictures and back: which format it is, BMP, saving, and the streams between.
// Every size is checked before memory is taken for it: a few bytes can claim any.
#include "platform/decoding.h"

namespace {

constexpr int64_t kMaxBmpPixels = 40'000'000;

const uint8_t* raw(const std::string& s) { return reinterpret_cast<const uint8_t*>(s.data()); }
uint32_t little32(const uint8_t* p) { return p[0] | uint32_t(p[1]) << 8 | uint32_t(p[2]) << 16 | uint32_t(p[3]) << 24; }

bool decodeBmp(QvDecoding& work) {
    const std::string& bytes = work.bytes;
    if (bytes.size() < 54) return false;
    const uint8_t* p = raw(bytes);
    int64_t offset = little32(p + 10), width = int32_t(little32(p + 18)), height = int32_t(little32(p + 22));
    int bits = p[28] | p[29] << 8;
    uint32_t compression = little32(p + 30);
    int64_t rows = std::abs(height), rowSize = (bits * width / 8 + 3) & ~int64_t(3);
    if (width <= 0 || !rows || (bits != 24 && bits != 32) || (compression != BI_RGB && compression != BI_BITFIELDS))
        return false;
    if (width > kMaxBmpPixels || rows > kMaxBmpPixels || width * rows > kMaxBmpPixels) return false;
    if (offset + rowSize * rows > int64_t(bytes.size())) return false;
    work.size = {int(width), int(rows)};
    QvRows picture;
    if (!picture.begin(int(width), int(rows), work.step())) return false;
    for (int y = 0; y < rows; y++) {
        if (work.effort.spent()) return false;
        const uint8_t* from = p + offset + (height > 0 ? rows - 1 - y : y) * rowSize;
        uint32_t* to = picture.row(y);
        for (int64_t x = 0; x < width; x++, from += bits / 8)
            to[x] = 0xFF000000u | uint32_t(from[2]) << 16 | uint32_t(from[1]) << 8 | from[0];
        picture.written(y);
    }
    work.image->surface = picture.finish();
    work.image->opaque = 1;
    return true;
}

bool decode(QvDecoding& work) {
    if (work.bytes.size() < 8) return false;
    if (work.bytes.starts_with("BM")) return decodeBmp(work);
    if (work.bytes.starts_with("GIF")) return qv_decodeGif(work);
    if (work.bytes.starts_with("\x89PNG")) return qv_decodePng(work);
    if (work.bytes.starts_with("\xFF\xD8")) return qv_decodeJpeg(work);
    return false;
}

cairo_status_t writePng(void* closure, const unsigned char* from, unsigned count) {
    static_cast<std::string*>(closure)->append(reinterpret_cast<const char*>(from), count);
    return CAIRO_STATUS_SUCCESS;
}

constexpr CLSID kPng = {0x557CF406, 0x1A04, 0x11D3, {0x9A, 0x73, 0, 0, 0xF8, 0x1E, 0xF3, 0x2E}};
constexpr CLSID kJpeg = {0x557CF401, 0x1A04, 0x11D3, {0x9A, 0x73, 0, 0, 0xF8, 0x1E, 0xF3, 0x2E}};

} // namespace

bool decodeInto(Gdiplus::Image* image, const std::string& bytes) {
    QvDecoding work{image, bytes};
    return decode(work);
}

qv::Picture qv::decodeWithinBudget(const std::string& bytes, ShownAt shown, Effort effort) {
    auto bitmap = std::make_unique<Gdiplus::Bitmap>(1, 1);
    cairo_surface_destroy(std::exchange(bitmap->surface, nullptr));
    QvDecoding work{bitmap.get(), bytes, shown, std::move(effort)};
    if (!decode(work)) bitmap.reset();
    return {std::move(bitmap), work.size, work.effort.wasSpent()};
}

// --- Saving -----------------------------------------------------------------------------------------------------

namespace Gdiplus {

Status GetImageEncodersSize(UINT* count, UINT* size) {
    *count = 2;
    *size = 2 * sizeof(ImageCodecInfo);
    return Ok;
}

Status GetImageEncoders(UINT, UINT, ImageCodecInfo* out) {
    out[0] = out[1] = {};
    out[0].Clsid = kPng, out[0].MimeType = L"image/png";
    out[1].Clsid = kJpeg, out[1].MimeType = L"image/jpeg";
    return Ok;
}

Status Image::Save(IStream* stream, const CLSID* encoder, const EncoderParameters* params) {
    if (!encoder || !stream || !surface) return InvalidParameter;
    std::string bytes;
    if (*encoder == kPng) {
        if (cairo_surface_write_to_png_stream(surface, writePng, &bytes) != CAIRO_STATUS_SUCCESS) bytes.clear();
    } else {
        int quality = 85;
        if (params && params->Count && params->Parameter[0].Value) memcpy(&quality, params->Parameter[0].Value, 4);
        bytes = qv_encodeJpeg(surface, std::clamp(quality, 1, 100));
    }
    if (bytes.empty()) return GenericError;
    stream->data += bytes;
    stream->pos = stream->data.size();
    return Ok;
}

Status Image::Save(const wchar_t* path, const CLSID* encoder, const EncoderParameters* params) {
    IStream encoded;
    if (Status s = Save(&encoded, encoder, params); s != Ok) return s;
    FILE* f = _wfopen(path, L"wb");
    if (!f) return Win32Error;
    bool whole = fwrite(encoded.data.data(), 1, encoded.data.size(), f) == encoded.data.size();
    return fclose(f) == 0 && whole ? Ok : Win32Error;
}

} // namespace Gdiplus

// --- Streams ----------------------------------------------------------------------------------------------------

ULONG IStream::Release() {
    ULONG left = --refs;
    if (int32_t(left) <= 0) delete this;
    return left;
}

HRESULT IStream::Read(void* out, ULONG count, ULONG* got) {
    uint64_t from = std::min<uint64_t>(pos, data.size()), n = std::min<uint64_t>(count, data.size() - from);
    memcpy(out, data.data() + from, n);
    pos = from + n;
    if (got) *got = ULONG(n);
    return S_OK;
}

IStream* SHCreateMemStream(const BYTE* data, UINT count) {
    auto* s = new IStream;
    if (data) s->data.assign(reinterpret_cast<const char*>(data), count);
    return s;
}

HRESULT CreateStreamOnHGlobal(HGLOBAL block, BOOL deleteOnRelease, IStream** out) {
    *out = new IStream;
    if (!block) return S_OK;
    (*out)->data.assign(static_cast<const char*>(GlobalLock(block)), GlobalSize(block));
    GlobalUnlock(block);
    if (deleteOnRelease) GlobalFree(block);
    return S_OK;
}
