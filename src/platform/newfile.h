// Writes a whole file. Called to save something, on any thread.
#pragma once
#include <string>

namespace qv {
enum class For {
    us,   // readable by its owner only; replaces any file at that place
    user, // with usual permissions. A file that has appeared there meanwhile stays: then the new one is "name (2).txt"
};

// A file that takes its place at `path` only when it is complete. Until then it has no name, or a random one in the
// same folder, so that no other file is written to or removed, and no link is followed.
class NewFile {
public:
    explicit NewFile(const std::wstring& path, For whom = For::us);
    ~NewFile(); // removes a file that has not taken its place
    NewFile(const NewFile&) = delete;
    bool made() const { return fd >= 0; }
    bool write(const std::string& bytes);
    bool sync();      // waits until what was written is safely on the disk
    bool takePlace(); // moves the file to `path`; false if anything has failed so far
    bool finish();    // sync() and takePlace()
    std::wstring place() const;
    bool movedAside() const { return aside; } // the file got another name than the user chose

private:
    bool giveName();
    void stepAside();

    std::string path, tempName; // tempName: until it takes its place; empty if it has none
    std::string stateBefore;    // what was at `path` when this file was begun; empty: nothing, or it doesn't matter
    For whom;
    bool aside = false;
    int fd;
    bool whole;
};
} // namespace qv
