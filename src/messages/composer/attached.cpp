/*
 * Keeps the list of files waiting in the composer and finds out whether each one can be sent.
 * Picked, dropped and pasted files pass hasRoom and then attach. The examination runs in the
 * background and leaves its results in the SeenFile that all copies of a PendingFile share, so the
 * strip and the upload see them without being handed anything. readPart later compares the file
 * with the size and time recorded there, which is why the examination must come first.
 */
#include "messages/composer/attached.h"

#include "base/diskwork.h"
#include "base/text.h"
#include "messages/composer/upload.h"
#include "modals/stack.h"
#include "platform/clipboard.h"
#include "store/clock.h"
#include "store/messages.h"
#include "store/permissions.h"
#include "store/records.h"
#include "store/screen.h"
#include "ui/crop.h"
#include "ui/decoder.h"
#include "ui/ui.h"
#include "ui/writing.h"

std::vector<PendingFile> g_pending;

// Both limits are inclusive: examine refuses only sizes above them, so 26,214,400 bytes still pass
// without Quor+.
static const long long FREE_LIMIT = 25LL << 20, PLUS_LIMIT = 1LL << 30;
static const int PREVIEW_SIDE = 160;

static void refuse(const wchar_t* title, const std::wstring& text) { toast(title, text, AMBER, Ic::Paperclip, 4500); }

// The cast has to come before the shift, because a 32-bit value can't be shifted by 32. High 1 and
// low 5 give 4294967301.
static long long joined(DWORD high, DWORD low) { return (long long)high << 32 | low; }
static long long sizeIn(const WIN32_FILE_ATTRIBUTE_DATA& data) { return joined(data.nFileSizeHigh, data.nFileSizeLow); }
static long long changeIn(const WIN32_FILE_ATTRIBUTE_DATA& data) {
    return joined(data.ftLastWriteTime.dwHighDateTime, data.ftLastWriteTime.dwLowDateTime);
}

// Ends the examination. A file that can't be sent, which has no size, disappears from the composer.
static void examined(const std::shared_ptr<SeenFile>& seen) {
    seen->state = SeenFile::READY;
    // Compares records, not paths: the same file may be attached twice, and each entry has its own
    // record.
    std::erase_if(g_pending, [&](const PendingFile& f) { return f.seen == seen && !seen->size; });
    uploadFileSeen(*seen);
    repaint();
}

// The lambdas copy `path` and `name`, because the caller's PendingFile is moved away before they
// run.
static void examine(const std::wstring& path, const std::wstring& name, const std::shared_ptr<SeenFile>& seen) {
    struct Found {
        WIN32_FILE_ATTRIBUTE_DATA data;
        std::string picture;
    };
    // Shared by both callbacks and zeroed on creation, so a failed query leaves size 0.
    const auto found = std::make_shared<Found>();
    const bool plus = g_me.plusUntil > serviceNow();
    const long long most = plus ? PLUS_LIMIT : FREE_LIMIT;
    seen->state = SeenFile::COMING;
    const auto read = [=] {
        if (!GetFileAttributesExW(path.c_str(), GetFileExInfoStandard, &found->data)) return false;
        // Above the limit the content is never loaded, since the file will be refused anyway.
        if (isImageName(path) && sizeIn(found->data) <= most) readFile(path, found->picture);
        return true;
    };
    onFarDisk(read, [=](bool there) {
        const long long size = sizeIn(found->data);
        // Every refusal leaves `seen->size` at 0, which examined takes as the sign to drop the
        // file. Only the last branch sets it.
        if (!there)
            refuse(L"Can't attach that file",
                   L"It's gone, or its name contains a backslash or an unreadable character.");
        else if (found->data.dwFileAttributes & FILE_ATTRIBUTE_DIRECTORY)
            refuse(L"Can't attach a folder", L"Put " + isolated(name) + L" in a ZIP file first.");
        else if (size <= 0) refuse(L"Empty file", name);
        else if (size > most)
            refuse(L"File too large",
                   isolated(name) + (plus ? L" is over 1 GB." : L" is over 25 MB. Quor+ raises this to 1 GB."));
        else seen->size = size;
        seen->changed = changeIn(found->data);
        if (!seen->size || found->picture.empty()) return examined(seen);
        // If decoding fails, width and height stay 0 and the file is still sent, as an ordinary
        // one.
        const auto decoded = [seen](Decoded& picture) {
            if (picture.whole) {
                seen->width = picture.size.cx;
                seen->height = picture.size.cy;
                seen->orientation = qv::cameraOrientation(picture.bytes);
                // An animated picture comes without a small copy.
                if (!picture.small) picture.small.reset(screenCopy(picture.whole.get(), PREVIEW_SIDE));
                seen->preview = std::move(picture.small);
            }
            examined(seen);
        };
        decodePicture(std::move(found->picture), PREVIEW_SIDE, {PREVIEW_SIDE, PREVIEW_SIDE}, decoded);
    });
}

bool lookAtFile(PendingFile& f) {
    // Without a separator find_last_of returns npos, and npos + 1 is 0, so the whole path becomes
    // the name.
    f.name = f.path.substr(f.path.find_last_of(L"\\/") + 1);
    // A PASTED file is passed over here, because it isn't on the disk yet; pastePicture examines
    // it after writing.
    if (f.seen->state == SeenFile::NEVER) examine(f.path, f.name, f.seen);
    return isComing(f) || f.seen->size;
}

bool readPart(const PendingFile& f, long long from, size_t length, std::string& part) {
    if (f.bytes) {
        part = f.bytes->substr(size_t(from), length);
        return true;
    }
    part.resize(length);
    FILE* file = _wfopen(f.path.c_str(), L"rb");
    // A short read counts as a failure, so `part` never reaches the caller as valid with a tail of
    // zeros.
    const bool whole = file && fseeko(file, from, SEEK_SET) == 0 && fread(part.data(), 1, length, file) == length;
    if (file) fclose(file);
    WIN32_FILE_ATTRIBUTE_DATA now;
    // Queried after the reading, so that a change made meanwhile is noticed too.
    const bool same = whole && GetFileAttributesExW(f.path.c_str(), GetFileExInfoStandard, &now) &&
                      f.seen->size == sizeIn(now) && f.seen->changed == changeIn(now);
    if (!same) Sleep(500); // another program may still be writing the file
    return same;
}

// Returns null if files can be attached. Also called for a drop on a window without a composer: `shownAt` is old then.
static const wchar_t* whyNotNow() {
    const Channel& c = channelOf(g_selChan);
    // The first reason that applies is shown, so temporary obstacles come before missing
    // permissions.
    if (g_up.active) return L"Wait for the current upload to finish.";
    if (g_mo.kind != Mo::None || g_crop.open) return L"Close this dialog first.";
    if (!g_selChan || chanStateOf(g_selChan).shownAt != g_paintAt) return L"Open a channel first.";
    if (c.req == 1) return L"Accept the message request first.";
    if (c.gid && memberOf(c.gid, g_me.id).mu > serviceNow()) return L"You're muted in this server.";
    if (!canIn(g_selChan, Perm::SendMessages)) return L"You can't send messages here.";
    return canIn(g_selChan, Perm::AttachFiles) ? nullptr : L"You can't send files here.";
}

// Tells the user the reason itself; callers just return.
static bool hasRoom() {
    if (const wchar_t* why = whyNotNow()) {
        refuse(L"Can't attach right now", why);
        return false;
    }
    if (g_pending.size() < PENDING_MAX) return true;
    refuse(L"Too many files", L"You can attach up to 10 files per message.");
    return false;
}

static void attach(PendingFile f) {
    g_pending.push_back(std::move(f));
    wroteByHand();
    repaint();
}

void addPendingFile(const std::wstring& path) {
    if (!hasRoom()) return;
    PendingFile f{.path = path};
    // The result can be ignored: a new record is always COMING here, and a refusal removes the
    // file later.
    lookAtFile(f);
    attach(std::move(f));
}

static void refuseRemote() { refuse(L"Can't attach that", L"Save it as a file on this computer first."); }

void addDroppedFiles(void* drop) {
    UINT count = DragQueryFileW(drop, 0xFFFFFFFF, nullptr, 0);
    if (!count) refuseRemote(); // only files that are not on this computer
    for (UINT i = 0; i < count; i++) {
        // Without a buffer the call returns the length without the terminator. For 12 characters
        // the next call is told 13, and the terminator lands on the one the string already has.
        std::wstring path(DragQueryFileW(drop, i, nullptr, 0), L'\0');
        DragQueryFileW(drop, i, path.data(), UINT(path.size()) + 1);
        if (!path.empty()) addPendingFile(path);
    }
    if (!whyNotNow()) g_focusField = FIELD_COMPOSER;
}

// ---- from the clipboard ----

// Each picture gets a folder of its own, because others see its name, and two pictures pasted within a second would
// have the same one. It is attached before it is written, so that a message sent meanwhile includes it.
static void pastePicture() {
    static int number = 0;
    if (!hasRoom()) return;
    const std::wstring folder = qv::wide(qv::tempDir()) + L"/picture-" + std::to_wstring(++number) + L"/";
    CreateDirectoryW(folder.c_str(), nullptr);
    SYSTEMTIME t;
    GetLocalTime(&t);
    wchar_t name[64];
    swprintf(name, std::size(name), L"screenshot-%04d%02d%02d-%02d%02d%02d.png", t.wYear, t.wMonth, t.wDay, t.wHour,
             t.wMinute, t.wSecond);
    PendingFile f{.path = folder + name, .name = name};
    // Counts as coming, so the tile shimmers and nobody examines a file that doesn't exist yet.
    f.seen->state = SeenFile::PASTED;
    // Reading the clipboard can wait for the program that owns the picture, so it has a thread of
    // its own.
    std::thread([path = f.path, name = f.name, seen = f.seen] {
        const auto png = std::make_shared<const std::string>(qv::clipboardPng());
        const wchar_t* problem =
            png->empty() ? L"That picture couldn't be pasted. The program you copied it from isn't responding."
                         : L"That picture couldn't be pasted. Is the disk full?";
        onDisk([=] { return !png->empty() && writeFile(path, *png); },
               [=](bool written) {
                   if (written) return examine(path, name, seen);
                   toastErr(problem);
                   // The size is still 0, so this takes the picture out of the composer again.
                   examined(seen);
               });
    }).detach();
    attach(std::move(f));
}

// Returns true even if every file was refused, because the clipboard did hold files.
bool pasteFiles() {
    const qv::Copied copied = qv::copiedByOthers();
    for (const std::wstring& path : copied.files) addPendingFile(path);
    if (copied.picture) pastePicture();
    if (copied.elsewhere) refuseRemote();
    return copied.picture || copied.elsewhere || !copied.files.empty();
}
