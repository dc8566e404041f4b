#include "messages/composer/pending.h"

#include "base/text.h"
#include "messages/composer/upload.h"
#include "servers/navigation.h"
#include "store/clock.h"
#include "store/records.h"
#include "ui/decoder.h"
#include "ui/ui.h"
#include "ui/writing.h"

static const long long FREE_LIMIT = 25LL << 20, PLUS_LIMIT = 1LL << 30;
static const int PREVIEW_SIDE = 160;

static void refuse(const wchar_t* title, const std::wstring& text, Ic glyph) { toast(title, text, AMBER, glyph, 4500); }

static std::shared_ptr<PendingPicture> readPicture(const std::wstring& path) {
    std::string bytes;
    if (!isImageName(path) || !readFile(path, bytes)) return nullptr;
    auto picture = std::make_shared<PendingPicture>();
    decodePicture(std::move(bytes), PREVIEW_SIDE, {PREVIEW_SIDE, PREVIEW_SIDE}, [picture](Decoded& decoded) {
        if (decoded.whole) {
            picture->width = decoded.size.cx;
            picture->height = decoded.size.cy;
            if (!decoded.small) decoded.small.reset(screenCopy(decoded.whole.get(), PREVIEW_SIDE)); // of one that moves
            picture->preview = std::move(decoded.small);
        }
        picture->ready = true;
        uploadPictureRead(picture.get());
        repaint();
    });
    return picture;
}

bool lookAtFile(PendingFile& f) {
    WIN32_FILE_ATTRIBUTE_DATA data;
    if (!GetFileAttributesExW(f.path.c_str(), GetFileExInfoStandard, &data))
        return refuse(L"Can't attach that file",
                      L"It is gone, or its name holds a backslash or an unreadable character.", Ic::File),
               false;
    if (data.dwFileAttributes & FILE_ATTRIBUTE_DIRECTORY) return false;

    f.name = f.path.substr(f.path.find_last_of(L"\\/") + 1);
    f.size = (long long)data.nFileSizeHigh << 32 | data.nFileSizeLow;
    if (f.size <= 0) return refuse(L"Empty file", f.name, Ic::File), false;
    bool plus = g_me.plusUntil > serviceNow();
    if (f.size > (plus ? PLUS_LIMIT : FREE_LIMIT))
        return refuse(L"File too large",
                      f.name + (plus ? L" is over 1 GB." : L" is over 25 MB. Quor+ raises this to 1 GB."), Ic::File),
               false;
    f.picture = readPicture(f.path);
    return true;
}

void addPendingFile(const std::wstring& path) {
    if (!g_selChan || g_up.active)
        return refuse(L"Can't attach right now",
                      g_up.active ? L"Wait for the current upload to finish." : L"Open a channel first.",
                      Ic::Paperclip);
    if (g_pending.size() >= PENDING_MAX)
        return refuse(L"Too many files", L"You can attach up to 10 files per message.", Ic::Paperclip);
    PendingFile f;
    f.path = path;
    if (!lookAtFile(f)) return;
    g_pending.push_back(std::move(f));
    wroteByHand();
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
