// Text conversion, paths, files, processes, clocks, the clipboard, resources, protected data and the file dialogs.
// The whole client comes in here. Any thread may call, but for the clipboard and the dialogs (interface thread only).
// Paths are wide, with backslashes or slashes; each call turns them into UTF-8 with slashes and changes nothing else.
#pragma once
#include <cstdio>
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

enum : UINT { CP_UTF8 = 65001 };
int MultiByteToWideChar(UINT codePage, DWORD flags, const char* src, int srcLen, wchar_t* dst, int capacity);
int WideCharToMultiByte(UINT codePage, DWORD flags, const wchar_t* src, int srcLen, char* dst, int capacity,
                        const char* defaultChar, BOOL* usedDefault);
DWORD CharUpperBuffW(wchar_t* text, DWORD count);
int lstrlenW(const wchar_t* text);
int64_t _wtoi64(const wchar_t* text);
int _wtoi(const wchar_t* text);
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
std::string exeDir(); // without a trailing slash; read once, valid after an upgrade too
std::string dataDir();
std::string systemCountry(); // "DE" from de_DE.UTF-8, or empty
std::string computer();      // a name that no other has
std::string tempDir();       // this run's own private folder, removed at exit; empty if none can be made
void clearOldTempDirs();     // of runs that were killed
void copyText(wchar_t* dst, size_t capacity, const std::wstring& text); // cut to fit, always terminated
} // namespace qv

// The three with a buffer: too small gives the size needed (with the NUL) and writes nothing.
DWORD GetEnvironmentVariableW(const wchar_t* name, wchar_t* buffer, DWORD size);
DWORD GetTempPathW(DWORD size, wchar_t* buffer);
DWORD GetModuleFileNameW(HMODULE module, wchar_t* buffer, DWORD size);
HMODULE GetModuleHandleW(const wchar_t* name);
BOOL GetModuleHandleExW(DWORD flags, const wchar_t* name, HMODULE* out);
HMODULE LoadLibraryW(const wchar_t* name);              // always null
void* GetProcAddress(HMODULE module, const char* name); // always null
const wchar_t* GetCommandLineW();
wchar_t** CommandLineToArgvW(const wchar_t* text, int* count); // one block for LocalFree
void* LocalFree(void* block);
DWORD GetLastError(); // per thread

// --- Files ------------------------------------------------------------------------------------------------------

inline const HANDLE INVALID_HANDLE_VALUE = reinterpret_cast<HANDLE>(intptr_t(-1));
enum : DWORD {
    GENERIC_READ = 0x80000000,
    GENERIC_WRITE = 0x40000000,
    FILE_SHARE_READ = 1,
    CREATE_ALWAYS = 2,
    OPEN_EXISTING = 3,
    OPEN_ALWAYS = 4,
    FILE_ATTRIBUTE_DIRECTORY = 0x10,
    FILE_ATTRIBUTE_NORMAL = 0x80,
    INVALID_FILE_ATTRIBUTES = 0xFFFFFFFF,
    MOVEFILE_REPLACE_EXISTING = 1,
    MOVEFILE_DELAY_UNTIL_REBOOT = 4
};
struct SECURITY_ATTRIBUTES {
    DWORD nLength = 0;
    void* lpSecurityDescriptor = nullptr;
    BOOL bInheritHandle = FALSE;
};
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
    DWORD nFileSizeHigh, nFileSizeLow, dwReserved0, dwReserved1;
    wchar_t cFileName[4096];
    wchar_t cAlternateFileName[14];
};
enum GET_FILEEX_INFO_LEVELS { GetFileExInfoStandard = 0 };

FILE* _wfopen(const wchar_t* path, const wchar_t* mode); // a "w" mode leaves the file readable by its owner only
HANDLE CreateFileW(const wchar_t* path, DWORD access, DWORD share, SECURITY_ATTRIBUTES*, DWORD disposition, DWORD flags,
                   HANDLE templateFile);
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
    WAIT_ABANDONED = 0x80,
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
LONG InterlockedExchange(volatile LONG* target, LONG value);

DWORD GetTickCount(); // milliseconds of the steady clock since the start, plus 100,000; wraps after 49.7 days
ULONGLONG GetTickCount64();
BOOL QueryPerformanceFrequency(LARGE_INTEGER* out);
BOOL QueryPerformanceCounter(LARGE_INTEGER* out);
void Sleep(DWORD ms);
void GetLocalTime(SYSTEMTIME* out);

// --- Processes and pipes ----------------------------------------------------------------------------------------

enum : DWORD {
    STD_INPUT_HANDLE = DWORD(-10),
    STD_OUTPUT_HANDLE = DWORD(-11),
    STARTF_USESTDHANDLES = 0x100,
    HANDLE_FLAG_INHERIT = 1,
    CREATE_NO_WINDOW = 0x08000000,
    NORMAL_PRIORITY_CLASS = 0x20,
    BELOW_NORMAL_PRIORITY_CLASS = 0x4000,
    SEM_FAILCRITICALERRORS = 1,
    SEM_NOGPFAULTERRORBOX = 2
};
struct STARTUPINFOW {
    DWORD cb = 0;
    DWORD dwFlags = 0;
    WORD wShowWindow = 0;
    HANDLE hStdInput = nullptr, hStdOutput = nullptr, hStdError = nullptr;
};
struct PROCESS_INFORMATION {
    HANDLE hProcess = nullptr, hThread = nullptr;
    DWORD dwProcessId = 0, dwThreadId = 0;
};

BOOL CreatePipe(HANDLE* readEnd, HANDLE* writeEnd, SECURITY_ATTRIBUTES*, DWORD size);
BOOL SetHandleInformation(HANDLE h, DWORD mask, DWORD flags);
HANDLE GetStdHandle(DWORD which);
// The command line is split at blanks outside double quotes; no shell ever sees it.
BOOL CreateProcessW(const wchar_t* application, wchar_t* commandLine, SECURITY_ATTRIBUTES*, SECURITY_ATTRIBUTES*,
                    BOOL inherit, DWORD flags, void* environment, const wchar_t* folder, STARTUPINFOW* startup,
                    PROCESS_INFORMATION* out);
BOOL GetExitCodeProcess(HANDLE h, DWORD* code);
BOOL TerminateProcess(HANDLE h, UINT code);
HANDLE GetCurrentProcess();
BOOL SetPriorityClass(HANDLE h, DWORD priority);
[[noreturn]] void ExitProcess(UINT code); // at once: no exit handlers
BOOL SetProcessWorkingSetSize(HANDLE h, size_t minimum, size_t maximum);
HANDLE GetProcessHeap();
size_t HeapCompact(HANDLE heap, DWORD flags);
UINT SetErrorMode(UINT mode);

// --- Memory blocks and the clipboard ----------------------------------------------------------------------------

enum : UINT { GMEM_MOVEABLE = 2, CF_TEXT = 1, CF_BITMAP = 2, CF_DIB = 8, CF_UNICODETEXT = 13 };
HGLOBAL GlobalAlloc(UINT flags, size_t size); // zero-filled
void* GlobalLock(HGLOBAL block);
BOOL GlobalUnlock(HGLOBAL block);
HGLOBAL GlobalFree(HGLOBAL block);
size_t GlobalSize(HGLOBAL block);

BOOL OpenClipboard(HWND owner);
BOOL EmptyClipboard();
BOOL CloseClipboard();
HANDLE SetClipboardData(UINT format, HANDLE block); // takes the block over when the format is text
HANDLE GetClipboardData(UINT format);               // valid until the next call; never freed by the caller
BOOL IsClipboardFormatAvailable(UINT format);
namespace qv {
std::string clipboardPng(); // the picture on the clipboard as PNG bytes; empty without one, and beside a text
}

// --- Resources, protected data, opening -------------------------------------------------------------------------

inline const wchar_t* const RT_RCDATA = reinterpret_cast<const wchar_t*>(10);
HRSRC FindResourceW(HMODULE module, const wchar_t* name, const wchar_t* type); // "EMOJIPACK", "APPLOGO"
HGLOBAL LoadResource(HMODULE module, HRSRC resource);
DWORD SizeofResource(HMODULE module, HRSRC resource);
void* LockResource(HGLOBAL resource);

enum : DWORD { CRYPTPROTECT_UI_FORBIDDEN = 1 };
struct DATA_BLOB {
    DWORD cbData = 0;
    BYTE* pbData = nullptr;
}; // results are released with LocalFree
BOOL CryptProtectData(DATA_BLOB* in, const wchar_t* description, DATA_BLOB* entropy, void* reserved, void* prompt,
                      DWORD flags, DATA_BLOB* out);
BOOL CryptUnprotectData(DATA_BLOB* in, wchar_t** description, DATA_BLOB* entropy, void* reserved, void* prompt,
                        DWORD flags, DATA_BLOB* out);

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
    DWORD nFilterIndex = 0;
    wchar_t* lpstrFile = nullptr; // several files: the folder, then each name, each ended by a NUL, then one more
    DWORD nMaxFile = 0;
    const wchar_t* lpstrInitialDir = nullptr;
    const wchar_t* lpstrTitle = nullptr;
    DWORD Flags = 0;
    WORD nFileOffset = 0;
    const wchar_t* lpstrDefExt = nullptr;
};
BOOL GetOpenFileNameW(OPENFILENAMEW* ofn); // runs the message loop until answered; FALSE when cancelled
BOOL GetSaveFileNameW(OPENFILENAMEW* ofn);
