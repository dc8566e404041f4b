#include "messages/view/previews.h"

#include "base/base64.h"
#include "base/diskwork.h"
#include "modals/filedialog.h"
#include "platform/pictures.h"
#include "store/screen.h"
#include "ui/ui.h"

using namespace Gdiplus;

Att findAtt(const std::string& fid) {
    for (const auto& [cid, chan] : g_chan)
        for (const Msg& m : chan.msgs)
            for (const Att& att : m.att)
                if (att.fid == fid) return att;
    return {};
}

// ---- the tiny preview that comes with the message ----

// Returns the longer side of a JPEG or PNG picture according to its header, -1 for other files. A few bytes can claim
// millions of pixels, so this is checked before decoding.
static int claimedSide(const std::string& file) {
    auto byte = [&](size_t i) { return i < file.size() ? (unsigned char)file[i] : 0; };
    auto word = [&](size_t i) { return byte(i) << 8 | byte(i + 1); };
    // In a PNG each side has 32 bits. If any of the upper 16 is set, the picture is far too large.
    if (file.starts_with("\x89PNG")) return word(16) || word(20) ? INT_MAX : std::max(word(18), word(22));
    if (!file.starts_with("\xFF\xD8")) return -1;
    for (size_t i = 2; i < file.size();) {
        while (i < file.size() && byte(i) != 0xFF) i++;
        while (byte(i) == 0xFF) i++;
        int marker = byte(i++);
        if (marker < 0xC0 || (marker >= 0xD0 && marker < 0xD8)) continue; // these markers have no length
        bool hasSize = marker < 0xD0 && marker != 0xC4 && marker != 0xC8 && marker != 0xCC; // a frame header
        if (hasSize) return std::max(word(i + 3), word(i + 5));
        i += size_t(word(i));
    }
    return -1;
}

Bitmap* tinyFor(const Att& att, Dl& dl) {
    const int MOST = 64;         // pixels of the longer side
    const double QUICKLY = 0.02; // seconds; the frame waits for this picture
    if (dl.tiny || dl.tinyTried || att.th.empty()) return dl.tiny.get();
    dl.tinyTried = true;
    std::string file = fromBase64(att.th);
    int side = claimedSide(file);
    if (side < 1 || side > MOST) return nullptr;
    dl.tiny.reset(smoothTiny(qv::decodeWithinBudget(file, {}, qv::Effort({}, QUICKLY)).bitmap.get()));
    return dl.tiny.get();
}

// Blurs a line: each pixel becomes the mean of the five around it. `step`: bytes from one pixel to the next.
static void soften(const BYTE* from, BYTE* to, int length, int step) {
    for (int i = 0; i < length; i++)
        for (int channel = 0; channel < 4; channel++) {
            int sum = 0;
            for (int k = i - 2; k <= i + 2; k++) sum += from[std::clamp(k, 0, length - 1) * step + channel];
            to[i * step + channel] = BYTE(sum / 5);
        }
}

Bitmap* smoothTiny(Bitmap* picture) {
    if (!picture) return nullptr;
    int w = std::max(int(picture->GetWidth()) * 3, 1), h = std::max(int(picture->GetHeight()) * 3, 1);
    Bitmap* smooth = new Bitmap(w, h);
    Graphics(smooth).DrawImage(picture, 0, 0, w, h);
    BitmapData pixels;
    if (smooth->LockBits(nullptr, ImageLockModeRead | ImageLockModeWrite, PixelFormat32bppARGB, &pixels) != Ok)
        return smooth;
    BYTE* data = static_cast<BYTE*>(pixels.Scan0);
    std::vector<BYTE> between(size_t(pixels.Stride) * size_t(h));
    for (int round = 0; round < 2; round++) {
        for (int y = 0; y < h; y++) soften(data + y * pixels.Stride, &between[size_t(y * pixels.Stride)], w, 4);
        for (int x = 0; x < w; x++) soften(&between[size_t(x * 4)], data + x * 4, h, pixels.Stride);
    }
    smooth->UnlockBits(&pixels);
    return smooth;
}

// ---- drawing ----

// The outermost pixels fade out. So the picture is drawn a little larger, and the caller's clip cuts them off.
void drawBlurred(Bitmap* smoothed, RECT r) {
    float w = float(r.right - r.left), h = float(r.bottom - r.top);
    float margin = std::max(w / float(smoothed->GetWidth()), 6.0f);
    g_g->DrawImage(smoothed, RectF(r.left - margin, r.top - margin, w + 2 * margin, h + 2 * margin));
}

void drawFilling(Bitmap* picture, RECT r, float opacity) {
    float pw = float(picture->GetWidth()), ph = float(picture->GetHeight());
    float w = float(r.right - r.left), h = float(r.bottom - r.top);
    float scale = std::max(w / pw, h / ph), sw = std::min(w / scale, pw), sh = std::min(h / scale, ph);
    g_g->DrawImage(picture, RectF(float(r.left), float(r.top), w, h), RectF((pw - sw) / 2, (ph - sh) / 2, sw, sh),
                   opacity);
}

void drawWhole(Bitmap* picture, RECT r, float opacity) {
    const float pw = float(picture->GetWidth()), ph = float(picture->GetHeight());
    const float w = float(r.right - r.left), h = float(r.bottom - r.top), scale = std::min(w / pw, h / ph);
    const float marginX = (w - pw * scale) / 2, marginY = (h - ph * scale) / 2;
    if (marginX < 1 && marginY < 1) return drawFilling(picture, r, opacity); // only because the sides were rounded
    g_g->DrawImage(picture, RectF(float(r.left) + marginX, float(r.top) + marginY, pw * scale, ph * scale),
                   RectF(0, 0, pw, ph), opacity);
}

bool standsOtherwise(const Att& att, const Bitmap* picture) {
    const auto sign = [](int w, int h) { return (w > h) - (w < h); };
    return picture && sign(att.w, att.h) * sign(int(picture->GetWidth()), int(picture->GetHeight())) < 0;
}

void drawMissing(const RECT& r, float radius, bool comes) {
    if (comes) return shimmerBlock(r, radius);
    const float SIDE = 32 * g_dpi;
    fillR(r, radius, C.nav);
    icon(Ic::Image, (r.left + r.right - SIDE) / 2, (r.top + r.bottom - SIDE) / 2, SIDE, C.textMuted);
}

RoundClip::RoundClip(RECT r, float radius) : state(g_g->Save()) {
    GraphicsPath path;
    roundPath(path, float(r.left), float(r.top), float(r.right - r.left), float(r.bottom - r.top), radius);
    g_g->SetClip(&path);
}
RoundClip::~RoundClip() { g_g->Restore(state); }

// ---- saving ----

void tellSaved(const wchar_t* title, const qv::NewFile& file) {
    toast(file.movedAside() ? L"Saved under another name" : title, file.place(), GREEN, Ic::Download, 4500);
}

static void write(const std::wstring& path, const std::string& bytes, qv::For whom = qv::For::user,
                  const std::function<void()>& saved = {}) {
    const auto file = std::make_shared<qv::NewFile>(path, whom);
    onUsersDisk([=] { return file->write(bytes) && file->finish(); },
                [=](bool good) {
                    if (!good) return toastErr(L"Couldn't write that file.");
                    tellSaved(L"Saved", *file);
                    if (saved) saved();
                });
}

void saveBytes(const std::wstring& name, const std::string& bytes, qv::For whom, std::function<void()> saved) {
    choosePlace(name, [=](const std::wstring& path) { write(path, bytes, whom, saved); });
}

void saveAttachment(const Att& att) {
    choosePlace(att.wname, [fid = att.fid, name = att.wname](const std::wstring& path) {
        const Dl& dl = dlOf(fid);
        if (dl.state == DL_READY && !dl.bytes.empty()) return write(path, dl.bytes);
        if (g_scr != Scr::Main) return toastErr(L"You are signed out, so that file can't be downloaded.");
        if (!startSave(fid, path)) return toastErr(L"Couldn't create that file.");
        toast(L"Downloading", name, C.accent, Ic::Download, 2500, [fid] { return !dlOf(fid).saves.empty(); });
    });
}
