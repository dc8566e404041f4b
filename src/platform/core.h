// Text conversion, paths, files, processes, clocks, the clipboard, resources, protected data and the file dialogs.
// Called by the whole client. Any thread, but the clipboard and the dialogs belong to the UI thread. Paths are wide,
// with backslashes or slashes; each function turns them into UTF-8 with slashes and changes nothing else.
#pragma once
#include <cstdio>
#include <optional>
#include <string>
#include <vector>

#include "platform/types.h"

// --- Text -------------------------------------------------------------------------------------------------------

namespace qv {
std::string u8(const wchar_t* text, size_t count); // U+FFFD replaces what is not a character
std::wstring w32(const char* bytes, size_t count); // of a broken sequence U+FFFD replaces the first byte only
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
std::string fileOf(const wchar_t* path); // both return the path in UTF-8, with slashes for backslashes
std::string path(const std::wstring& path);
const std::string& program(); // this program's path; also right after an upgrade, which replaces the file
std::string exeDir();         // the program's folder, without a trailing slash
std::string dataDir();        // where programs keep the user's data, each in a folder of its own
std::string systemCountry();  // "DE" from de_DE.UTF-8, or empty
std::string computer();       // an id that no other computer has
std::string tempDir();        // a private folder of this run, removed at exit; empty if it can't be made
void clearOldTempDirs();      // those of runs that were killed
void copyText(wchar_t* dst, size_t capacity, const std::wstring& text); // cut to fit, and always ends with a NUL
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
struct SECURITY_ATTRIBUTES; // never used: each pointer to it is null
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

FILE* _wfopen(const wchar_t* path, const wchar_t* mode); // a file written with "w" can be read by its owner only
BOOL ReadFile(HANDLE h, void* buffer, DWORD count, DWORD* read, void* overlapped); // from a pipe; FALSE at its end
BOOL WriteFile(HANDLE h, const void* data, DWORD count, DWORD* written, void* overlapped);
BOOL CreateDirectoryW(const wchar_t* path, SECURITY_ATTRIBUTES*); // makes missing parents too
BOOL DeleteFileW(const wchar_t* path);
BOOL MoveFileExW(const wchar_t* from, const wchar_t* to, DWORD flags); // replaces `to`; if it is null, deletes `from`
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
DWORD WaitForSingleObject(HANDLE h, DWORD ms);                                     // events, locks and processes
HANDLE CreateMutexW(SECURITY_ATTRIBUTES*, BOOL initialOwner, const wchar_t* name); // a lock that processes share

DWORD GetTickCount(); // milliseconds since the program's start, plus 100,000; wraps after 49.7 days
ULONGLONG GetTickCount64();
namespace qv {
int64_t nanoseconds(); // by the same clock as GetTickCount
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
// Starts a program, without a shell; null if that fails. `input`, `output`: ends of pipes, or null for ours.
HANDLE startProgram(const std::vector<std::string>& args, HANDLE input, HANDLE output);
} // namespace qv
BOOL GetExitCodeProcess(HANDLE h, DWORD* code);
BOOL TerminateProcess(HANDLE h, UINT code);
HANDLE GetCurrentProcess();
BOOL SetPriorityClass(HANDLE h, DWORD priority);
[[noreturn]] void ExitProcess(UINT code);                                // immediately, without exit handlers
BOOL SetProcessWorkingSetSize(HANDLE h, size_t minimum, size_t maximum); // gives unused memory back to the system

// --- The clipboard ----------------------------------------------------------------------------------------------

enum : UINT { CF_UNICODETEXT = 13 };
BOOL IsClipboardFormatAvailable(UINT format);
namespace qv {
std::string clipboardPng(); // the copied picture as a PNG file, or empty. Any thread: it may take many seconds
}

// --- Installed files, protected data, opening -------------------------------------------------------------------

namespace qv {
// Contents of a file that is installed with the program; empty if it is missing.
std::string installedFile(const std::string& name);

// Encrypts data so that only this user can read it again. Returns an empty text if that fails.
std::string protect(const std::string& data);
std::optional<std::string> unprotect(const std::string& block); // no value if it can't be decrypted
} // namespace qv

// Opens a web address or a file with the desktop's program for it. A result above 32 means that it was started. Callers
// must check addresses that come from others.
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
    wchar_t* lpstrFile = nullptr; // several files: the folder, then each name, each followed by a NUL, and one more NUL
    DWORD nMaxFile = 0;
    const wchar_t* lpstrTitle = nullptr;
    DWORD Flags = 0;
    WORD nFileOffset = 0;
};
BOOL GetOpenFileNameW(OPENFILENAMEW* ofn); // runs the message loop until the user has chosen; FALSE if cancelled
BOOL GetSaveFileNameW(OPENFILENAMEW* ofn);
