#include "messages/composer/pending.h"

#include <ctime>

#include "messages/composer/upload.h"
#include "net/records.h"
#include "servers/navigation.h"
#include "ui/ui.h"

static const long long FREE_LIMIT = 25LL << 20, PLUS_LIMIT = 1LL << 30;
static const int PREVIEW_SIDE = 160;

static void refuse(const wchar_t* title, const std::wstring& text, Ic glyph) { toast(title, text, AMBER, glyph, 4500); }

// The longer side gets the preview's size, also when the picture is smaller.
static void readPicture(PendingFile& f) {
    if (!isImageName(f.name)) return;
    std::unique_ptr<Gdiplus::Bitmap> picture(Gdiplus::Bitmap::FromFile(f.path.c_str()));
    if (!picture || picture->GetLastStatus() != Gdiplus::Ok) return;
    int w = int(picture->GetWidth()), h = int(picture->GetHeight());
    double scale = double(PREVIEW_SIDE) / std::max(w, h);
    int pw = std::max(1, int(w * scale + 1e-6)), ph = std::max(1, int(h * scale + 1e-6));
    f.preview = std::make_shared<Gdiplus::Bitmap>(pw, ph, Gdiplus::PixelFormat32bppARGB);
    Gdiplus::Graphics(f.preview.get()).DrawImage(picture.get(), 0, 0, pw, ph);
    f.isImage = true;
    f.width = w;
    f.height = h;
}

void addPendingFile(const std::wstring& path) {
    if (!g_selChan || g_up.active)
        return refuse(L"Can't attach right now",
                      g_up.active ? L"Wait for the current upload to finish." : L"Open a channel first.", Ic::Paperclip);
    if (g_pending.size() >= PENDING_MAX)
        return refuse(L"Too many files", L"You can attach up to 10 files per message.", Ic::Paperclip);
    WIN32_FILE_ATTRIBUTE_DATA data;
    if (!GetFileAttributesExW(path.c_str(), GetFileExInfoStandard, &data)) return;
    if (data.dwFileAttributes & FILE_ATTRIBUTE_DIRECTORY) return;

    PendingFile f;
    f.path = path;
    f.name = path.substr(path.find_last_of(L"\\/") + 1);
    f.size = (long long)data.nFileSizeHigh << 32 | data.nFileSizeLow;
    if (f.size <= 0) return refuse(L"Empty file", f.name, Ic::File);
    bool plus = g_me.plusUntil > time(nullptr);
    if (f.size > (plus ? PLUS_LIMIT : FREE_LIMIT))
        return refuse(L"File too large",
                      f.name + (plus ? L" is over 1 GB." : L" is over 25 MB. Quor+ raises this to 1 GB."), Ic::File);
    readPicture(f);
    g_pending.push_back(std::move(f));
    repaint();
}

void addDroppedFiles(void* drop) {
    UINT count = DragQueryFileW(drop, 0xFFFFFFFF, nullptr, 0);
    for (UINT i = 0; i < count; i++) {
        std::wstring path(DragQueryFileW(drop, i, nullptr, 0), L'\0');
        DragQueryFileW(drop, i, path.data(), UINT(path.size()) + 1);
        if (!path.empty()) addPendingFile(path);
    }
    if (g_selChan) g_focusField = FIELD_COMPOSER;
}
