/*
 * Collects files for the next message from paths, drops and the clipboard, and checks each before
 * it joins g_pending. lookAtFile() records size and time of change, which isUnchanged() compares
 * later, and starts reading a picture in the background. A pasted picture goes the other way
 * round: it joins the list first, is written to disk, and is looked at only then. Threads do the
 * slow reading; their results come back through onDisk() callbacks, which may touch the list and
 * the interface.
 */
#include "messages/composer/pending.h"

#include "base/diskwork.h"
#include "base/text.h"
#include "messages/composer/upload.h"
#include "platform/clipboard.h"
#include "servers/navigation.h"
#include "servers/permissions.h"
#include "store/clock.h"
#include "store/records.h"
#include "ui/decoder.h"
#include "ui/ui.h"
#include "ui/writing.h"

static const long long FREE_LIMIT = 25LL << 20, PLUS_LIMIT = 1LL << 30;
static const int PREVIEW_SIDE = 160;

static void refuse(const wchar_t* title, const std::wstring& text, Ic glyph) { toast(title, text, AMBER, glyph, 4500); }

static std::shared_ptr<PendingPicture> readPicture(const std::wstring& path) {
    if (!isImageName(path)) return nullptr;
    auto picture = std::make_shared<PendingPicture>();
    // Holds a share of the picture, so the result has a place to go even if the file has left the
    // list. If decoding fails, width and height stay 0 but ready is still set: the wait is over
    // either way.
    auto took = [picture](Decoded& decoded) {
        if (decoded.whole) {
            picture->width = decoded.size.cx;
            picture->height = decoded.size.cy;
            picture->held = qv::heldAs(decoded.bytes);
            if (!decoded.small) decoded.small.reset(screenCopy(decoded.whole.get(), PREVIEW_SIDE)); // of one that moves
            picture->preview = std::move(decoded.small);
        }
        picture->ready = true;
        uploadPictureRead(picture.get());
        repaint();
    };
    // A phone or another computer may take its time, or never answer: nothing else waits for that.
    std::thread([=] {
        const auto bytes = std::make_shared<std::string>();
        readFile(path, *bytes);
        // The job itself does nothing. It is there for its callback, which takes the bytes from
        // this thread back to where decoding may be started.
        onDisk([] { return true; },
               [=](bool) {
                   decodePicture(std::move(*bytes), PREVIEW_SIDE, {PREVIEW_SIDE, PREVIEW_SIDE}, took);
               });
    }).detach();
    return picture;
}

// The cast has to come before the shift, since a DWORD has only 32 bits: high = 1 and low = 0 give
// 4294967296.
static long long joined(DWORD high, DWORD low) { return (long long)high << 32 | low; }
static long long sizeIn(const WIN32_FILE_ATTRIBUTE_DATA& data) { return joined(data.nFileSizeHigh, data.nFileSizeLow); }
static long long changeIn(const WIN32_FILE_ATTRIBUTE_DATA& data) {
    return joined(data.ftLastWriteTime.dwHighDateTime, data.ftLastWriteTime.dwLowDateTime);
}

bool isUnchanged(const PendingFile& f) {
    // A recording held in memory can't be changed by other programs, so the disk isn't asked.
    if (f.bytes) return true;
    WIN32_FILE_ATTRIBUTE_DATA data;
    return GetFileAttributesExW(f.path.c_str(), GetFileExInfoStandard, &data) && f.size == sizeIn(data) &&
           f.changed == changeIn(data);
}

bool isComing(const PendingFile& f) { return f.picture && f.picture->coming; }

bool lookAtFile(PendingFile& f) {
    // Stays 0 on each early return below, so a refused file never looks as if it had been
    // examined.
    f.size = 0;
    WIN32_FILE_ATTRIBUTE_DATA data;
    if (!GetFileAttributesExW(f.path.c_str(), GetFileExInfoStandard, &data))
        return refuse(L"Can't attach that file",
                      L"It is gone, or its name holds a backslash or an unreadable character.", Ic::File),
               false;
    if (data.dwFileAttributes & FILE_ATTRIBUTE_DIRECTORY) return false;

    // Without a separator, find_last_of() returns npos, and npos + 1 is 0: the whole path is the
    // name.
    f.name = f.path.substr(f.path.find_last_of(L"\\/") + 1);
    const long long size = sizeIn(data);
    if (size <= 0) return refuse(L"Empty file", f.name, Ic::File), false;
    bool plus = g_me.plusUntil > serviceNow();
    // A file of exactly the limit passes: 25 << 20 is 26214400 bytes, and one more is refused.
    if (size > (plus ? PLUS_LIMIT : FREE_LIMIT))
        return refuse(L"File too large",
                      f.name + (plus ? L" is over 1 GB." : L" is over 25 MB. Quor+ raises this to 1 GB."), Ic::File),
               false;
    f.size = size;
    f.changed = changeIn(data);
    // Replaces the picture by a new one on each successful look. pictureCame() relies on that.
    f.picture = readPicture(f.path);
    return true;
}

// Null when files may be attached. A drop reaches a channel that shows no composer, too.
static const wchar_t* whyNotNow() {
    const Channel& c = channelOf(g_selChan);
    if (g_up.active) return L"Wait for the current upload to finish.";
    if (!g_selChan) return L"Open a channel first.";
    if (c.req == 1) return L"Accept the message request first.";
    // Outside a server gid is 0, and there is no membership to ask about.
    if (c.gid && memberOf(c.gid, g_me.id).mu > serviceNow()) return L"You're muted in this server.";
    if (!canIn(g_selChan, Perm::SendMessages)) return L"You can't send messages here.";
    return canIn(g_selChan, Perm::AttachFiles) ? nullptr : L"You can't send files here.";
}

static bool hasRoom() {
    if (const wchar_t* why = whyNotNow()) return refuse(L"Can't attach right now", why, Ic::Paperclip), false;
    if (g_pending.size() >= PENDING_MAX)
        return refuse(L"Too many files", L"You can attach up to 10 files per message.", Ic::Paperclip), false;
    return true;
}

static void attach(PendingFile f) {
    g_pending.push_back(std::move(f));
    wroteByHand();
    repaint();
}

void addPendingFile(const std::wstring& path) {
    // Asked again for each file of a drop or paste: with 8 waiting and 4 more dropped, two are
    // added and the other two are refused.
    if (!hasRoom()) return;
    PendingFile f;
    f.path = path;
    if (lookAtFile(f)) attach(std::move(f));
}

void addDroppedFiles(void* drop) {
    UINT count = DragQueryFileW(drop, 0xFFFFFFFF, nullptr, 0);
    for (UINT i = 0; i < count; i++) {
        // The length comes without the terminating null, but the buffer size in the next call
        // includes it: a path of 12 characters needs 13. The null lands on the string's own
        // terminator.
        std::wstring path(DragQueryFileW(drop, i, nullptr, 0), L'\0');
        DragQueryFileW(drop, i, path.data(), UINT(path.size()) + 1);
        if (!path.empty()) addPendingFile(path);
    }
    if (g_selChan) g_focusField = FIELD_COMPOSER;
}

// ---- from the clipboard ----

// `problem`: null when the file is there now.
static void pictureCame(PendingPicture& picture, const wchar_t* problem) {
    picture.coming = false;
    picture.ready = true; // until the file itself is looked at
    for (PendingFile& f : g_pending)
        if (f.picture.get() == &picture && !problem) lookAtFile(f);
    // A successful lookAtFile() has given its file another picture. Those that still hold this one
    // have failed, or there was a problem from the start. The caller's share keeps `picture` alive
    // beyond this line.
    std::erase_if(g_pending, [&](const PendingFile& f) { return f.picture.get() == &picture; }); // can't be sent
    if (problem) toastErr(problem);
    // If the message was sent meanwhile, its file is no longer in g_pending and the loop above
    // missed it, so the upload is told separately.
    uploadPictureRead(&picture);
    repaint();
}

// In a folder of its own: others see the name, and two pictures may come within a second. It waits among the files at
// once, so that a message that is sent meanwhile takes it along.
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
    PendingFile f{.path = folder + name, .name = name, .picture = std::make_shared<PendingPicture>()};
    f.picture->coming = true;
    // Takes copies of path and picture, because f is moved into the list below while the thread
    // runs.
    std::thread([path = f.path, picture = f.picture] {
        const auto png = std::make_shared<const std::string>(qv::clipboardPng());
        // Chosen before writing: an empty PNG skips writeFile() and so also ends as not written,
        // but the cause is then the clipboard and not the disk.
        const wchar_t* problem = png->empty()
                                     ? L"That picture couldn't be pasted. The program it was copied in doesn't answer."
                                     : L"That picture couldn't be pasted. Is the disk full?";
        onDisk([=] { return !png->empty() && writeFile(path, *png); },
               [=](bool written) { pictureCame(*picture, written ? nullptr : problem); });
    }).detach();
    attach(std::move(f));
}

bool pasteFiles() {
    const qv::Copied copied = qv::copiedByOthers();
    for (const std::wstring& path : copied.files) addPendingFile(path);
    if (copied.picture) pastePicture();
    // Tells what was found, not what was attached: it is true even if each file was refused.
    return copied.picture || !copied.files.empty();
}
