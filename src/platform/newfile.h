// Writing a whole file: whoever saves something comes in, on any thread.
#pragma once
#include <string>

namespace qv {
// A file that is being written, readable by its owner only. Until it takes its place it has no name, or a short random
// one of its own in the same folder: no file that lies there is written to or removed, and no link is followed.
class NewFile {
public:
    explicit NewFile(const std::wstring& path);
    ~NewFile(); // leaves nothing behind of a file that has not taken its place
    NewFile(const NewFile&) = delete;
    bool made() const { return fd >= 0; }
    bool write(const std::string& bytes);
    bool sync();      // waits until what was written is safely on the disk
    bool takePlace(); // of what lies at `path`, unless something went wrong before

private:
    bool giveName();

    std::string path, own; // own: empty while it has no name
    int fd;
    bool whole;
};
} // namespace qv
