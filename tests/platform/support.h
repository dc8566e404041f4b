// An environment variable that is set while a test runs, and a temporary folder. Used by all tests.
#pragma once
#include <gtest/gtest.h>
#include <sys/stat.h>

#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>
#include <thread>

// A null value removes the variable.
class Variable {
public:
    // The pointer to the name is kept, not a copy, so the name must outlive this object. The old
    // value is copied before set(), because setenv() may invalidate what getenv() returned.
    Variable(const char* name, const char* value) : name(name) {
        if (const char* old = getenv(name)) before = old;
        else missing = true;
        set(value);
    }
    // A variable that was missing is removed again, as an empty one would not be the same to a
    // program.
    ~Variable() { set(missing ? nullptr : before.c_str()); }
    Variable(const Variable&) = delete;
    void set(const char* value) {
        if (value) setenv(name, value, 1);
        else unsetenv(name);
    }

private:
    const char* name;
    std::string before;
    bool missing = false;
};

class Folder {
public:
    Folder() {
        std::string name = (std::filesystem::temp_directory_path() / "qvtest-XXXXXX").string();
        // mkdtemp() writes the final name over the six X in this buffer.
        path = mkdtemp(name.data());
    }
    ~Folder() { // a thread of the client may still be writing there
        std::error_code busy;
        // The comma makes the error the condition of the loop: up to 200 tries, 10 ms apart, so
        // about two seconds before the folder is left behind.
        for (int i = 0; i < 200 && (std::filesystem::remove_all(path, busy), busy); i++)
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
    Folder(const Folder&) = delete;
    std::string operator/(const std::string& name) const { return path + "/" + name; }
    void write(const std::string& name, const std::string& text, int mode = 0644) const {
        std::ofstream(*this / name, std::ios::binary) << text;
        chmod((*this / name).c_str(), mode_t(mode));
    }
    std::string read(const std::string& name) const {
        std::stringstream out;
        out << std::ifstream(*this / name, std::ios::binary).rdbuf();
        return out.str();
    }
    std::string path;
};

// Gives the permission bits alone, or -1 if there is no such file.
inline int modeOf(const std::string& path) {
    struct stat st = {};
    return stat(path.c_str(), &st) ? -1 : int(st.st_mode & 0777);
}
