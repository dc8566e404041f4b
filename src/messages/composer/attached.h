// Files attached to the message in the composer, and what a file's name tells about its kind.
// Called by the attach button, drop, paste and the recorder; by the upload and the message list. UI thread.
#pragma once
#include <memory>
#include <string>
#include <vector>

#include "platform/platform.h"

// What is known about a file after examining it. Copies of a PendingFile share it.
struct SeenFile {
    enum { NEVER, PASTED, COMING, READY } state = NEVER; // PASTED: the file has not been written yet
    long long size = 0, changed = 0; // bytes, time of change; size 0 when READY: can't be sent, and the user knows
    int width = 0, height = 0;       // 0 if the file is not a picture, whatever its name says
    int orientation = 1;             // see qv::cameraOrientation; width and height are those stored in the file
    std::unique_ptr<Gdiplus::Bitmap> preview; // upright; its longer side has at most 160 pixels
};

struct PendingFile {
    std::wstring path;
    std::wstring name; // without folders
    bool spoiler = false;
    std::shared_ptr<SeenFile> seen = std::make_shared<SeenFile>();
    std::shared_ptr<const std::string> bytes; // content of a recording, which may not be on the disk yet
};
constexpr size_t PENDING_MAX = 10;
extern std::vector<PendingFile> g_pending; // those in the composer; empty while an upload runs

void addPendingFile(const std::wstring& path); // attaches the file, or shows why that is impossible
// Examines the file in the background, once, then calls uploadFileSeen. False: it can't be sent, and the user was told.
bool lookAtFile(PendingFile& file);
inline bool isComing(const PendingFile& f) {
    return f.seen->state == SeenFile::PASTED || f.seen->state == SeenFile::COMING;
}
// Returns false if the file can't be read or has changed since it was examined.
bool readPart(const PendingFile& f, long long from, size_t length, std::string& part);
void addDroppedFiles(void* drop); // an HDROP, to be released by the caller
bool pasteFiles();                // returns false if other programs have copied neither files nor a picture

std::wstring extOf(const std::wstring& name); // in lower case, without the dot
bool isImageName(const std::wstring& name);
bool isVideoName(const std::wstring& name);
std::wstring lowerW(std::wstring text); // ASCII letters only
