// Files, folders and searches; closing of every kind of handle.
#include <dirent.h>
#include <fcntl.h>
#include <fnmatch.h>
#include <sys/stat.h>
#include <unistd.h>

#include <random>

#include "platform/internal.h"
#include "platform/newfile.h"

// Offers Windows-style file calls on top of POSIX ones, and a writer whose file appears under its
// real name only once its content has been written. Paths pass through qv::fileOf() before they
// reach the system. A NewFile gathers errors in `whole`: after write() calls, finish() syncs the
// file and moves it into place, and a failure at any step leads to false. Failures of the
// attribute, delete, folder and search calls go to t_lastError, apart from the plain results. A
// search reads its folder at once and then hands out stored entries, until FindClose() frees them.
enum : DWORD { ERROR_PATH_NOT_FOUND = 3, ERROR_ACCESS_DENIED = 5 };

struct QvFind {
    struct Entry {
        std::string name;
        struct stat st;
    };
    // Must stay the first member, because qv_tag() reads the first four bytes behind a handle.
    uint32_t tag = tagFind;
    std::vector<Entry> entries;
    // Index of the entry handed out last, not of the next one.
    size_t current = 0;
};

// --- Handles ----------------------------------------------------------------------------------------------------

uint32_t qv_tag(HANDLE h) { return h && h != INVALID_HANDLE_VALUE ? *static_cast<uint32_t*>(h) : 0; }

QvFile* qv_file(HANDLE h) { return qv_tag(h) == tagPipe ? static_cast<QvFile*>(h) : nullptr; }

BOOL CloseHandle(HANDLE h) {
    if (QvFile* f = qv_file(h)) {
        if (f->standard) return TRUE; // standard input and output stay open
        close(f->fd);
        delete f;
        return TRUE;
    }
    return qv_closeSync(h) || qv_closeProcess(h);
}

// --- Reading and writing ----------------------------------------------------------------------------------------

FILE* _wfopen(const wchar_t* path, const wchar_t* wideMode) {
    const std::string file = qv::fileOf(path), mode = qv::utf8(wideMode) + "e"; // e: closed in programs that we start
    if (mode.find('w') == std::string::npos) return fopen(file.c_str(), mode.c_str());
    // Files that the client writes can be read by their owner only, from the first moment on.
    const int access = mode.find('+') == std::string::npos ? O_WRONLY : O_RDWR;
    const int fd = open(file.c_str(), access | O_CREAT | O_TRUNC | O_CLOEXEC, 0600);
    if (fd < 0) return nullptr;
    // The mode given to open() counts only for a file that it creates; one that existed keeps its
    // old permissions without this.
    fchmod(fd, 0600);
    // fdopen() does not truncate, even with "w"; O_TRUNC has already done that.
    FILE* stream = fdopen(fd, mode.c_str());
    if (!stream) close(fd);
    return stream;
}

// Reads once, so it may deliver fewer bytes than asked for; callers must look at `readOut`.
BOOL ReadFile(HANDLE h, void* buffer, DWORD count, DWORD* readOut, void*) {
    const QvFile* f = qv_file(h);
    if (!f) return FALSE;
    ssize_t n;
    do n = read(f->fd, buffer, count);
    while (n < 0 && errno == EINTR);
    if (readOut) *readOut = DWORD(std::max<ssize_t>(n, 0));
    return n > 0 || (n == 0 && count == 0); // FALSE at the end of the pipe, too
}

// Unlike ReadFile(), goes on until everything is written or an error comes. After an error
// `written` tells how much went out before it.
BOOL WriteFile(HANDLE h, const void* data, DWORD count, DWORD* written, void*) {
    const QvFile* f = qv_file(h);
    if (!f) return FALSE;
    DWORD done = 0;
    while (done < count) {
        const ssize_t n = write(f->fd, static_cast<const char*>(data) + done, count - done);
        if (n >= 0) done += DWORD(n);
        else if (errno != EINTR) break;
    }
    if (written) *written = done;
    return done == count;
}

// --- Files that take their place when they are complete ----------------------------------------------------------

// Identifies a file and its state; empty if there is no file.
static std::string stateOf(const std::string& path) {
    struct stat st;
    // lstat() looks at a link itself, so even a link that leads nowhere counts as a file in this
    // place.
    if (lstat(path.c_str(), &st) != 0) return "";
    std::string state;
    // Device and inode change when another file takes the place, size and time when the same file
    // is rewritten.
    for (const long long part : {(long long)st.st_dev, (long long)st.st_ino, (long long)st.st_size,
                                 (long long)st.st_mtim.tv_sec, (long long)st.st_mtim.tv_nsec})
        state += std::to_string(part) + " ";
    return state;
}

// Returns a random name in the folder of `path`.
static std::string randomName(const std::string& path) {
    static thread_local std::random_device dice;
    // The same folder keeps the later rename() within one file system, which it requires. Without
    // a slash, npos + 1 is 0 and the folder part is empty.
    return path.substr(0, path.rfind('/') + 1) + "unfinished-" + std::to_string(dice());
}

// A file without a name disappears when the program ends, even by a crash. Not all file systems have such files.
qv::NewFile::NewFile(const std::wstring& widePath, For whom) : path(fileOf(widePath.c_str())), whom(whom) {
    const std::string folder = path.substr(0, path.rfind('/') + 1);
    const mode_t mode = whom == For::us ? 0600 : 0666; // the user's umask removes some of these permissions
    static const bool canBeNamed = access("/proc/self/fd", X_OK) == 0; // in giveName()
    fd = canBeNamed ? open(folder.empty() ? "." : folder.c_str(), O_TMPFILE | O_WRONLY | O_CLOEXEC, mode) : -1;
    if (!made()) {
        // O_EXCL refuses a name that is taken, so the loop rolls another one; any other error ends
        // it without a file.
        do fd = open((tempName = randomName(path)).c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, mode);
        while (!made() && errno == EEXIST);
    }
    whole = made();
    if (whom == For::user) stateBefore = stateOf(path);
}

// A name left in `tempName` means that the file never took its place, so it is removed.
// takePlace() clears the name to keep a finished file.
qv::NewFile::~NewFile() {
    if (!made()) return;
    close(fd);
    if (!tempName.empty()) unlink(tempName.c_str());
}

// Continues after short writes and interruptions. After a real error `whole` stays false, so later
// calls write nothing and takePlace() refuses.
bool qv::NewFile::write(const std::string& bytes) {
    for (size_t done = 0; whole && done < bytes.size();) {
        const ssize_t n = ::write(fd, bytes.data() + done, bytes.size() - done);
        if (n >= 0) done += size_t(n);
        else whole = errno == EINTR;
    }
    return whole;
}

bool qv::NewFile::sync() { return whole = whole && fsync(fd) == 0; }

// Only a file with a name can replace another one.
bool qv::NewFile::giveName() {
    const std::string self = "/proc/self/fd/" + std::to_string(fd);
    do {
        tempName = randomName(path);
        // linkat() never replaces a file, which is why the content first gets a random name and
        // rename() does the replacing.
        if (linkat(AT_FDCWD, self.c_str(), AT_FDCWD, tempName.c_str(), AT_SYMLINK_FOLLOW) == 0) return true;
    } while (errno == EEXIST);
    tempName.clear();
    return false;
}

// Chooses another name if another file has appeared where the user wants this one.
void qv::NewFile::stepAside() {
    if (whom == For::us || stateOf(path) == stateBefore) return;
    // For "a/report.txt" the stem is "a/report" and the kind ".txt", which gives "a/report
    // (2).txt", then "(3)". A dot in a folder's name, or one that starts the file's name, does not
    // begin a kind.
    const size_t name = path.rfind('/') + 1, dot = path.rfind('.');
    const size_t end = dot == std::string::npos || dot <= name ? path.size() : dot;
    const std::string stem = path.substr(0, end), kind = path.substr(end);
    for (int number = 2; !stateOf(path).empty(); number++, aside = true)
        path = stem + " (" + std::to_string(number) + ")" + kind;
}

// May differ from the path asked for once stepAside() has run, so ask after finish().
std::wstring qv::NewFile::place() const { return wide(path); }

bool qv::NewFile::takePlace() {
    whole = whole && (!tempName.empty() || giveName());
    // Must come before rename(), which would replace whatever is at `path`.
    stepAside();
    if (!whole || rename(tempName.c_str(), path.c_str()) != 0) return false;
    tempName.clear();
    return true;
}

// Writing to a slow USB stick may take longer than the client runs. So the user's file appears before it is safely on
// the disk, unless it replaces one: that stays until the new one is safe.
bool qv::NewFile::finish() {
    if (whom == For::us || !stateBefore.empty()) return sync() && takePlace();
    if (!takePlace()) return false;
    // The destructor no longer knows this file, as takePlace() has cleared `tempName`; so it is
    // removed here by its final name.
    if (!sync()) unlink(path.c_str());
    return whole;
}

// --- Folders, deleting, renaming --------------------------------------------------------------------------------

BOOL CreateDirectoryW(const wchar_t* widePath, SECURITY_ATTRIBUTES*) {
    std::string path = qv::fileOf(widePath);
    while (path.size() > 1 && path.back() == '/') path.pop_back();
    // Makes missing parents too: for "/a/b/c" first "/a", then "/a/b". Failures are ignored here,
    // since most parents exist already; the last mkdir() decides.
    for (size_t slash = path.find('/', 1); slash != std::string::npos; slash = path.find('/', slash + 1))
        mkdir(path.substr(0, slash).c_str(), 0700);
    if (mkdir(path.c_str(), 0700) == 0) return TRUE;
    t_lastError = errno == EEXIST ? DWORD(ERROR_ALREADY_EXISTS) : DWORD(ERROR_PATH_NOT_FOUND);
    return FALSE;
}

BOOL DeleteFileW(const wchar_t* path) {
    if (unlink(qv::fileOf(path).c_str()) == 0) return TRUE;
    t_lastError = errno == ENOENT ? DWORD(ERROR_FILE_NOT_FOUND) : DWORD(ERROR_ACCESS_DENIED);
    return FALSE;
}

// Without a target the file is deleted. The flags have no effect: rename() replaces an existing
// target in any case, and fails across file systems.
BOOL MoveFileExW(const wchar_t* from, const wchar_t* to, DWORD) {
    return to ? rename(qv::fileOf(from).c_str(), qv::fileOf(to).c_str()) == 0 : DeleteFileW(from);
}

// --- Attributes -------------------------------------------------------------------------------------------------

static DWORD attributesOf(const struct stat& st) {
    return S_ISDIR(st.st_mode) ? FILE_ATTRIBUTE_DIRECTORY : FILE_ATTRIBUTE_NORMAL;
}

// In steps of 100 ns since the year 1601.
static FILETIME fileTime(const timespec& t) {
    // The constant is the start of 1970, where Unix time begins, in these steps. A time of 1 s and
    // 500 ns adds 10000000 + 5 to it.
    const uint64_t v = uint64_t(t.tv_sec) * 10000000 + uint64_t(t.tv_nsec) / 100 + 116444736000000000;
    return {DWORD(v), DWORD(v >> 32)};
}

static bool examine(const std::string& path, struct stat* st) {
    // Follows links, so a link to a folder has the folder's attributes, and one that leads nowhere
    // counts as missing.
    if (stat(path.c_str(), st) == 0) return true;
    t_lastError = ERROR_FILE_NOT_FOUND;
    return false;
}

DWORD GetFileAttributesW(const wchar_t* path) {
    struct stat st;
    return examine(qv::fileOf(path), &st) ? attributesOf(st) : DWORD(INVALID_FILE_ATTRIBUTES);
}

// The level is ignored: `out` must always point to a WIN32_FILE_ATTRIBUTE_DATA.
BOOL GetFileAttributesExW(const wchar_t* path, GET_FILEEX_INFO_LEVELS, void* out) {
    struct stat st;
    if (!examine(qv::fileOf(path), &st)) return FALSE;
    *static_cast<WIN32_FILE_ATTRIBUTE_DATA*>(out) = {attributesOf(st),
                                                     fileTime(st.st_ctim),
                                                     fileTime(st.st_atim),
                                                     fileTime(st.st_mtim),
                                                     DWORD(uint64_t(st.st_size) >> 32),
                                                     DWORD(st.st_size)};
    return TRUE;
}

// --- Searching a folder -----------------------------------------------------------------------------------------

static void fillFind(const QvFind::Entry& entry, WIN32_FIND_DATAW* out) {
    *out = {};
    out->dwFileAttributes = attributesOf(entry.st);
    // A size of 5368709120 bytes (5 GiB) becomes 1 in the high half and 1073741824 in the low one.
    out->nFileSizeHigh = DWORD(uint64_t(entry.st.st_size) >> 32);
    out->nFileSizeLow = DWORD(entry.st.st_size);
    qv::copyText(out->cFileName, std::size(out->cFileName), qv::wide(entry.name));
}

// Splits "logs\*.txt" into the folder "logs/" and the mask "*.txt", which ignores case. Entries
// come in the order of readdir(), unsorted, and later changes to the folder don't show. A folder
// that can't be opened gives the same error as one without a match.
HANDLE FindFirstFileW(const wchar_t* pattern, WIN32_FIND_DATAW* out) {
    const std::string path = qv::fileOf(pattern);
    const size_t slash = path.rfind('/');
    const std::string folder = slash == std::string::npos ? "./" : path.substr(0, slash + 1);
    const std::string mask = slash == std::string::npos ? path : path.substr(slash + 1);
    std::vector<QvFind::Entry> found;
    if (DIR* dir = opendir(folder.c_str())) {
        while (const dirent* entry = readdir(dir)) {
            const std::string name = entry->d_name;
            struct stat st;
            if (name != "." && name != ".." && fnmatch(mask.c_str(), name.c_str(), FNM_CASEFOLD) == 0 &&
                stat((folder + name).c_str(), &st) == 0)
                found.push_back({name, st});
        }
        closedir(dir);
    }
    if (found.empty()) {
        t_lastError = ERROR_FILE_NOT_FOUND;
        return INVALID_HANDLE_VALUE;
    }
    // Has to happen before the next line moves the entries away.
    fillFind(found[0], out);
    return new QvFind{tagFind, std::move(found)};
}

// Takes only a handle from a successful FindFirstFileW(), as the cast checks nothing. Entry 0 was
// handed out there, so the index advances before it is used.
BOOL FindNextFileW(HANDLE search, WIN32_FIND_DATAW* out) {
    QvFind* find = static_cast<QvFind*>(search);
    if (find->current + 1 >= find->entries.size()) return FALSE;
    fillFind(find->entries[++find->current], out);
    return TRUE;
}

BOOL FindClose(HANDLE search) {
    delete static_cast<QvFind*>(search);
    return TRUE;
}
