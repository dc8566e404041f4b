// Writing a whole file. Called by whoever saves something, on any thread.
#pragma once
#include <string>

namespace qv {
enum class For {
    us,   // readable by its owner only, and in place of whatever lies there
    user, // as his other files. What has appeared there since he chose the place stays: then it is "name (2).txt"
};

// A file that is being written. Until it takes its place it has no name, or a short random one of its own in the same
// folder: no file that lies there is written to or removed, and no link is followed.
class NewFile {
public:
    explicit NewFile(const std::wstring& path, For whom = For::us);
    ~NewFile(); // leaves nothing behind of a file that has not taken its place
    NewFile(const NewFile&) = delete;
    bool made() const { return fd >= 0; }
    bool write(const std::string& bytes);
    bool sync();      // waits until what was written is safely on the disk
    bool takePlace(); // of what lies at `path`, unless something went wrong before
    bool finish();    // both
    std::wstring place() const;
    bool movedAside() const { return aside; } // to another name than the user's

private:
    bool giveName();
    void stepAside();

    std::string path, own; // own: empty while it has no name, or has taken its place
    std::string replaces;  // the file that lay there when this one was begun; empty: none, or it does not matter
    For whom;
    bool aside = false;
    int fd;
    bool whole;
};
} // namespace qv
