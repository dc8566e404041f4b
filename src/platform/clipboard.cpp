// Memory blocks and the clipboard. The desktop library gives our texts to others. Theirs are read here, since it takes
// no text that comes in parts; pictures come by way of a small program, and one keeps our last text when we end.
#include <X11/Xlib.h>
#include <poll.h>

#include "platform/clipboard.h"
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

static unsigned long g_copiedAs = 0; // who owned the clipboard right after we had copied: we do for as long as it is so

static bool ours() { return g_copiedAs && qv_clipboardOwner() == g_copiedAs; }

void qv_copy(const std::string& text) {
    SDL_SetClipboardText(text.c_str());
    g_copiedAs = qv_clipboardOwner();
}

static std::string libraryText() {
    char* text = SDL_GetClipboardText();
    const std::string copy = text ? text : "";
    SDL_free(text);
    return copy;
}

// The property's bytes; taking them away tells the other program that it may write the next part.
static std::string takeProperty(Display* display, Window w, Atom property, Atom* type) {
    int format = 0;
    unsigned long count = 0, more = 0;
    unsigned char* data = nullptr;
    XGetWindowProperty(display, w, property, 0, INT32_MAX / 4, True, AnyPropertyType, type, &format, &count, &more,
                       &data);
    const std::string bytes(reinterpret_cast<char*>(data), data && format == 8 ? count : 0);
    if (data) XFree(data);
    return bytes;
}

// Over a connection of its own, where the desktop library reads no events away.
static std::optional<std::string> askForText(Display* display, ULONGLONG patience) {
    constexpr size_t limit = 32 << 20;
    const auto atom = [=](const char* name) { return XInternAtom(display, name, False); };
    const Atom property = atom("QUORVEL_PASTE"), inParts = atom("INCR");
    const Window w = XCreateSimpleWindow(display, DefaultRootWindow(display), 0, 0, 1, 1, 0, 0, 0);
    XSelectInput(display, w, PropertyChangeMask);
    XConvertSelection(display, atom("CLIPBOARD"), atom("UTF8_STRING"), property, w, CurrentTime);

    std::string text;
    bool begun = false;
    for (ULONGLONG deadline = GetTickCount64() + patience; text.size() <= limit;) {
        if (!XPending(display)) {
            if (GetTickCount64() >= deadline) return {};
            pollfd p = {ConnectionNumber(display), POLLIN, 0};
            poll(&p, 1, 10);
            qv_takeEvents(); // the desktop sees that we are alive
            continue;
        }
        XEvent e;
        XNextEvent(display, &e);
        Atom type = 0;
        if (e.type == SelectionNotify) {
            if (!e.xselection.property) return ""; // it has no text
            text = takeProperty(display, w, property, &type);
            if (type != inParts) return text;
            text.clear(); // only said how long it will be
            begun = true;
        } else if (begun && e.type == PropertyNotify && e.xproperty.state == PropertyNewValue) {
            const std::string part = takeProperty(display, w, property, &type);
            if (part.empty()) return text;
            text += part;
        }
        deadline = GetTickCount64() + patience;
    }
    return {};
}

std::optional<std::string> qv_clipboardText(ULONGLONG patience) {
    Display* display = qv_clipboardOwner() && !ours() ? XOpenDisplay(nullptr) : nullptr;
    if (!display) return libraryText();
    const auto text = askForText(display, patience);
    XCloseDisplay(display);
    return text;
}

void qv_leaveClipboard() {
    const std::string text = ours() ? libraryText() : "";
    if (text.empty()) return;
    if (!qv_giveTo({"wl-copy", "-t", "text/plain"}, text) && !qv_giveTo({"xclip", "-selection", "clipboard"}, text))
        return;
    for (int i = 0; i < 100 && ours(); i++) Sleep(10); // it takes the clipboard over in the background
}

BOOL OpenClipboard(HWND) { return TRUE; }
BOOL EmptyClipboard() { return TRUE; } // what is there stays until something replaces it
BOOL CloseClipboard() { return TRUE; }

BOOL IsClipboardFormatAvailable(UINT format) {
    constexpr ULONGLONG patience = 1000;
    return format == CF_UNICODETEXT && qv_clipboardText(patience) != ""; // whoever is late may well have some
}

HANDLE SetClipboardData(UINT format, HANDLE block) {
    if (format != CF_UNICODETEXT || !block) return block;
    const wchar_t* text = static_cast<wchar_t*>(GlobalLock(block));
    qv_copy(qv::u8(text, wcslen(text)));
    GlobalFree(block);
    return block; // only says that it went well
}

HANDLE GetClipboardData(UINT format) {
    static HGLOBAL given = nullptr;
    const std::wstring text = qv::wide(format == CF_UNICODETEXT ? qv_clipboardText().value_or("") : "");
    if (text.empty()) return nullptr;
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
