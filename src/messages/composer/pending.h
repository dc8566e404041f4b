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
    bool ready = false;
    int width = 0, height = 0;                // 0: it is no picture, whatever its name says
    std::unique_ptr<Gdiplus::Bitmap> preview; // its longer side has at most 160 pixels
};

struct PendingFile {
    std::wstring path;
    std::wstring name;  // without folders
    long long size = 0; // when it was queued
    bool spoiler = false;
    std::shared_ptr<PendingPicture> picture; // null for other kinds of files
};
constexpr size_t PENDING_MAX = 10;
extern std::vector<PendingFile> g_pending; // empty while an upload runs

void addPendingFile(const std::wstring& path); // or shows why not
bool lookAtFile(PendingFile& file);            // fills in all but its path; false: it can't be sent, and that is told
void addDroppedFiles(void* drop);              // an HDROP, which the caller releases

std::wstring extOf(const std::wstring& name); // in small letters, without the dot
bool isImageName(const std::wstring& name);
bool isVideoName(const std::wstring& name);
std::wstring lowerW(std::wstring text); // ASCII letters only
