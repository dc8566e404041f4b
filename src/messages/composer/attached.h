// Files that wait in the composer for the next message, and what tells kinds of files apart by name.
// Called by attach button, drop, paste and recorder (addPendingFile); upload and message view.
// UI thread.
#pragma once
#include <memory>
#include <string>
#include <vector>

#include "platform/platform.h"

// What a look at a file has told. All copies of its record share that.
struct SeenFile {
    enum { NEVER, PASTED, COMING, READY } state = NEVER; // pasted: its file is still to be written
    long long size = 0, changed = 0;                     // as it was then; 0: it can't be sent, and that is told
    int width = 0, height = 0;                           // 0: it is no picture, whatever its name says
    int held = 1;                                        // see qv::heldAs; width and height are those in the file
    std::unique_ptr<Gdiplus::Bitmap> preview;            // upright, its longer side has at most 160 pixels
};

struct PendingFile {
    std::wstring path;
    std::wstring name; // without folders
    bool spoiler = false;
    std::shared_ptr<SeenFile> seen = std::make_shared<SeenFile>();
    std::shared_ptr<const std::string> bytes; // of a recording: it need not wait for the disk
};
constexpr size_t PENDING_MAX = 10;
extern std::vector<PendingFile> g_pending; // empty while an upload runs

void addPendingFile(const std::wstring& path); // or shows why not
// Beside the interface, unless somebody has; uploadFileSeen hears of it. False: it can't be sent, and that is told.
bool lookAtFile(PendingFile& file);
inline bool isComing(const PendingFile& f) {
    return f.seen->state == SeenFile::PASTED || f.seen->state == SeenFile::COMING;
}
bool readPart(const PendingFile& f, long long from, size_t length, std::string& part); // false: not as it was seen
void addDroppedFiles(void* drop); // an HDROP, which the caller releases
bool pasteFiles();                // false: other programs have copied neither files nor a picture, but perhaps a text

std::wstring extOf(const std::wstring& name); // in small letters, without the dot
bool isImageName(const std::wstring& name);
bool isVideoName(const std::wstring& name);
std::wstring lowerW(std::wstring text); // ASCII letters only
