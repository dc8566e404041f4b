// Memory blocks and the clipboard. The desktop library carries text only; pictures come by way of a small program.
#include "platform/internal.h"

// --- Memory blocks ----------------------------------------------------------------------------------------------

// The size, the data, and as many zero bytes again as the size takes: text that fills a block still has its end.
static constexpr size_t margin = 16;

HGLOBAL GlobalAlloc(UINT, size_t size) {
    if (size > SIZE_MAX - 2 * margin) return nullptr;
    void* block = calloc(1, size + 2 * margin);
    if (block) *static_cast<uint64_t*>(block) = size;
    return block;
}

void* GlobalLock(HGLOBAL block) { return block ? static_cast<char*>(block) + margin : nullptr; }
BOOL GlobalUnlock(HGLOBAL) { return TRUE; }
size_t GlobalSize(HGLOBAL block) { return block ? *static_cast<uint64_t*>(block) : 0; }

HGLOBAL GlobalFree(HGLOBAL block) {
    free(block);
    return nullptr;
}

// --- Text -------------------------------------------------------------------------------------------------------

BOOL OpenClipboard(HWND) { return TRUE; }
BOOL EmptyClipboard() { return TRUE; } // what is there stays until something replaces it
BOOL CloseClipboard() { return TRUE; }

BOOL IsClipboardFormatAvailable(UINT format) { return format == CF_UNICODETEXT && SDL_HasClipboardText(); }

HANDLE SetClipboardData(UINT format, HANDLE block) {
    if (format != CF_UNICODETEXT || !block) return block;
    const wchar_t* text = static_cast<wchar_t*>(GlobalLock(block));
    SDL_SetClipboardText(qv::u8(text, wcslen(text)).c_str());
    GlobalFree(block);
    return block; // only says that it went well
}

HANDLE GetClipboardData(UINT format) {
    static HGLOBAL given = nullptr;
    if (!IsClipboardFormatAvailable(format)) return nullptr;
    char* bytes = SDL_GetClipboardText();
    const std::wstring text = qv::wide(bytes ? bytes : "");
    SDL_free(bytes);
    HGLOBAL block = GlobalAlloc(GMEM_MOVEABLE, (text.size() + 1) * sizeof(wchar_t));
    if (block) text.copy(static_cast<wchar_t*>(GlobalLock(block)), text.size());
    GlobalFree(given);
    return given = block;
}

// --- Pictures ---------------------------------------------------------------------------------------------------

std::string qv::clipboardPng() {
    constexpr size_t limit = 32 << 20;
    const ULONGLONG deadline = GetTickCount64() + 3000;
    const auto goOn = [=](size_t soFar) { return soFar <= limit && GetTickCount64() < deadline; };
    const std::vector<std::string> programs[] = {
        {"wl-paste", "-t", "image/png"},
        {"xclip", "-selection", "clipboard", "-t", "image/png", "-o"},
    };
    for (const auto& program : programs) {
        int fd = -1;
        const int pid = qv_spawnReading(program, &fd);
        if (pid < 0) continue;
        std::string picture = qv_readAll(pid, fd, goOn);
        if (picture.starts_with("\x89PNG\r\n\x1A\n")) return picture;
    }
    return "";
}
