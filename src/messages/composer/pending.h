// Files that wait in the composer for the next message, and what tells kinds of files apart by name.
// Comes in here: attach button, drop, paste and recorder (addPendingFile); upload and message view.
// UI thread.
#pragma once
#include <memory>
#include <string>
#include <vector>

#include "platform/platform.h"

// Decoded beside the interface. All copies of a file's record share it.
struct PendingPicture {
    bool coming = false; // pasted just now: its file is still to be written
    bool ready = false;
    int width = 0, height = 0;                // 0: it is no picture, whatever its name says
    int held = 1;                             // see qv::heldAs; width and height are those in the file
    std::unique_ptr<Gdiplus::Bitmap> preview; // upright, its longer side has at most 160 pixels
};

struct PendingFile {
    std::wstring path;
    std::wstring name;               // without folders
    long long size = 0, changed = 0; // as it was when somebody looked; a size of 0: nobody has yet
    bool spoiler = false;
    std::shared_ptr<PendingPicture> picture;  // null for other kinds of files
    std::shared_ptr<const std::string> bytes; // of a recording for which the disk has no room
};
constexpr size_t PENDING_MAX = 10;
extern std::vector<PendingFile> g_pending; // empty while an upload runs

void addPendingFile(const std::wstring& path); // or shows why not
bool lookAtFile(PendingFile& file);            // fills in all but its path; false: it can't be sent, and that is told
bool isUnchanged(const PendingFile& file);     // since then
bool isComing(const PendingFile& file);        // from the clipboard, which may take a while
void addDroppedFiles(void* drop);              // an HDROP, which the caller releases
bool pasteFiles(); // false: other programs have copied neither files nor a picture, but perhaps a text

std::wstring extOf(const std::wstring& name); // in small letters, without the dot
bool isImageName(const std::wstring& name);
bool isVideoName(const std::wstring& name);
std::wstring lowerW(std::wstring text); // ASCII letters only
