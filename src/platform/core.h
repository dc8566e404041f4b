// Text conversion, paths, files, processes, clocks, the clipboard, resources, protected data and the file dialogs.
// Called by the whole client. Any thread may call, but for the clipboard and the dialogs (interface thread only). Paths
// are wide, with backslashes or slashes; each call turns them into UTF-8 with slashes and changes nothing else.
#pragma once
#include <cstdio>
#include <optional>
#include <string>
#include <vector>

#include "platform/types.h"

// --- Text -------------------------------------------------------------------------------------------------------

namespace qv {
std::string u8(const wchar_t* text, size_t count); // what is no character becomes U+FFFD
std::wstring w32(const char* bytes, size_t count); // a broken sequence gives U+FFFD for its first byte only
inline std::string utf8(const std::wstring& text) { return u8(text.data(), text.size()); }
inline std::wstring wide(const std::string& text) { return w32(text.data(), text.size()); }
// The byte offset in u8(text) before each character, and the total at the end.
std::vector<int> byteOffsets(const wchar_t* text, size_t count);
} // namespace qv

DWORD CharUpperBuffW(wchar_t* text, DWORD count);
int _wcsicmp(const wchar_t* a, const wchar_t* b);
int _wcsnicmp(const wchar_t* a, const wchar_t* b, size_t n);
int lstrcmpiW(const wchar_t* a, const wchar_t* b);

// --- Rectangles -------------------------------------------------------------------------------------------------

BOOL PtInRect(const RECT* r, POINT p);
BOOL EqualRect(const RECT* a, const RECT* b);
BOOL InflateRect(RECT* r, int dx, int dy);
BOOL OffsetRect(RECT* r, int dx, int dy);
BOOL IsRectEmpty(const RECT* r);
BOOL SetRect(RECT* r, int left, int top, int right, int bottom);
BOOL IntersectRect(RECT* out, const RECT* a, const RECT* b);

// --- Places and environment -------------------------------------------------------------------------------------

namespace qv {
std::string fileOf(const wchar_t* path); // the path rule: UTF-8, every backslash a slash
std::string path(const std::wstring& path);
const std::string& program(); // read once, valid after an upgrade too
std::string exeDir();         // without a trailing slash
std::string dataDir();
std::string systemCountry(); // "DE" from de_DE.UTF-8, or empty
std::string computer();      // a name that no other has
std::string tempDir();       // this run's own private folder, removed at exit; empty if none can be made
void clearOldTempDirs();     // of runs that were killed
void copyText(wchar_t* dst, size_t capacity, const std::wstring& text); // cut to fit, always terminated
} // namespace qv

DWORD GetLastError(); // per thread

// --- Files ------------------------------------------------------------------------------------------------------

inline const HANDLE INVALID_HANDLE_VALUE = reinterpret_cast<HANDLE>(intptr_t(-1));
enum : DWORD {
    FILE_ATTRIBUTE_DIRECTORY = 0x10,
    FILE_ATTRIBUTE_NORMAL = 0x80,
    INVALID_FILE_ATTRIBUTES = 0xFFFFFFFF,
    MOVEFILE_DELAY_UNTIL_REBOOT = 4
};
struct SECURITY_ATTRIBUTES; // always null
struct FILETIME {
    DWORD dwLowDateTime = 0, dwHighDateTime = 0;
};
struct WIN32_FILE_ATTRIBUTE_DATA {
    DWORD dwFileAttributes;
    FILETIME ftCreationTime, ftLastAccessTime, ftLastWriteTime;
    DWORD nFileSizeHigh, nFileSizeLow;
};
struct WIN32_FIND_DATAW {
    DWORD dwFileAttributes;
    FILETIME ftCreationTime, ftLastAccessTime, ftLastWriteTime;
    DWORD nFileSizeHigh, nFileSizeLow;
    wchar_t cFileName[4096];
};
enum GET_FILEEX_INFO_LEVELS { GetFileExInfoStandard = 0 };

FILE* _wfopen(const wchar_t* path, const wchar_t* mode); // a "w" mode leaves the file readable by its owner only
BOOL ReadFile(HANDLE h, void* buffer, DWORD count, DWORD* read, void* overlapped); // FALSE at the end of the data
BOOL WriteFile(HANDLE h, const void* data, DWORD count, DWORD* written, void* overlapped);
BOOL CreateDirectoryW(const wchar_t* path, SECURITY_ATTRIBUTES*); // makes missing parents too
BOOL DeleteFileW(const wchar_t* path);
BOOL MoveFileExW(const wchar_t* from, const wchar_t* to, DWORD flags); // replaces; a null target deletes at once
DWORD GetFileAttributesW(const wchar_t* path);
BOOL GetFileAttributesExW(const wchar_t* path, GET_FILEEX_INFO_LEVELS, void* out);
HANDLE FindFirstFileW(const wchar_t* pattern, WIN32_FIND_DATAW* out);
BOOL FindNextFileW(HANDLE search, WIN32_FIND_DATAW* out);
BOOL FindClose(HANDLE search);
BOOL CloseHandle(HANDLE h);

// --- Events, locks, time ----------------------------------------------------------------------------------------

enum : DWORD {
    INFINITE = 0xFFFFFFFF,
    WAIT_OBJECT_0 = 0,
    WAIT_TIMEOUT = 258,
    WAIT_FAILED = 0xFFFFFFFF,
    STILL_ACTIVE = 259,
    ERROR_FILE_NOT_FOUND = 2,
    ERROR_ALREADY_EXISTS = 183
};
struct SYSTEMTIME {
    WORD wYear, wMonth, wDayOfWeek, wDay, wHour, wMinute, wSecond, wMilliseconds;
};

HANDLE CreateEventW(SECURITY_ATTRIBUTES*, BOOL manualReset, BOOL initialState, const wchar_t* name);
BOOL SetEvent(HANDLE h);
BOOL ResetEvent(HANDLE h);
DWORD WaitForSingleObject(HANDLE h, DWORD ms);                                     // events, named locks and processes
HANDLE CreateMutexW(SECURITY_ATTRIBUTES*, BOOL initialOwner, const wchar_t* name); // a lock between processes

DWORD GetTickCount(); // milliseconds of the steady clock since the start, plus 100,000; wraps after 49.7 days
ULONGLONG GetTickCount64();
namespace qv {
int64_t nanoseconds(); // of the same clock
}
void Sleep(DWORD ms);
void GetLocalTime(SYSTEMTIME* out);

// --- Processes and pipes ----------------------------------------------------------------------------------------

enum : DWORD {
    STD_INPUT_HANDLE = DWORD(-10),
    STD_OUTPUT_HANDLE = DWORD(-11),
    NORMAL_PRIORITY_CLASS = 0x20,
    BELOW_NORMAL_PRIORITY_CLASS = 0x4000
};

BOOL CreatePipe(HANDLE* readEnd, HANDLE* writeEnd, SECURITY_ATTRIBUTES*, DWORD size);
HANDLE GetStdHandle(DWORD which);
namespace qv {
// Its input and output are ends of pipes, or ours where null is given. Null: it didn't start. No shell is involved.
HANDLE startProgram(const std::vector<std::string>& args, HANDLE input, HANDLE output);
} // namespace qv
BOOL GetExitCodeProcess(HANDLE h, DWORD* code);
BOOL TerminateProcess(HANDLE h, UINT code);
HANDLE GetCurrentProcess();
BOOL SetPriorityClass(HANDLE h, DWORD priority);
[[noreturn]] void ExitProcess(UINT code); // at once: no exit handlers
BOOL SetProcessWorkingSetSize(HANDLE h, size_t minimum, size_t maximum);

// --- The clipboard ----------------------------------------------------------------------------------------------

enum : UINT { CF_UNICODETEXT = 13 };
BOOL IsClipboardFormatAvailable(UINT format);
namespace qv {
std::string clipboardPng(); // the picture on the clipboard as PNG bytes; empty without one, and beside a text
}

// --- Installed files, protected data, opening -------------------------------------------------------------------

namespace qv {
std::string installedFile(const std::string& name); // that lies beside the program; empty when it is missing

// For nobody but this user. Empty when it can't be done.
std::string protect(const std::string& data);
std::optional<std::string> unprotect(const std::string& block);
} // namespace qv

// Hands a web address or a file to the desktop. Above 32: started. Callers check addresses that came from outside.
INT_PTR ShellExecuteW(HWND owner, const wchar_t* verb, const wchar_t* file, const wchar_t* parameters,
                      const wchar_t* folder, int show);

// --- File dialogs -----------------------------------------------------------------------------------------------

enum : DWORD {
    OFN_OVERWRITEPROMPT = 2,
    OFN_ALLOWMULTISELECT = 0x200,
    OFN_PATHMUSTEXIST = 0x800,
    OFN_FILEMUSTEXIST = 0x1000,
    OFN_EXPLORER = 0x80000
};
struct OPENFILENAMEW {
    DWORD lStructSize = 0;
    HWND hwndOwner = nullptr;
    const wchar_t* lpstrFilter = nullptr;
    wchar_t* lpstrFile = nullptr; // several files: the folder, then each name, each ended by a NUL, then one more
    DWORD nMaxFile = 0;
    const wchar_t* lpstrTitle = nullptr;
    DWORD Flags = 0;
    WORD nFileOffset = 0;
};
BOOL GetOpenFileNameW(OPENFILENAMEW* ofn); // runs the message loop until answered; FALSE when cancelled
BOOL GetSaveFileNameW(OPENFILENAMEW* ofn);
