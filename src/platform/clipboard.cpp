// The clipboard. SDL gives our texts to other programs. What those have copied is read here, because SDL reads neither
// pictures nor long texts, which come in parts. When the client ends, a small program keeps its last text.
#include <X11/Xlib.h>
#include <poll.h>

#include <charconv>
#include <sstream>

#include "platform/clipboard.h"
#include "platform/internal.h"

static unsigned long g_copiedAs = 0; // the clipboard's owner right after we copied; it is us while that doesn't change

static bool ours() { return g_copiedAs && qv_clipboardOwner() == g_copiedAs; }

// Some programs also copy the NUL at the end of their text. What follows a NUL would be lost here.
void qv_copy(std::string text) {
    std::erase(text, '\0');
    SDL_SetClipboardText(text.c_str());
    g_copiedAs = qv_clipboardOwner();
}

static std::string libraryText() {
    char* text = SDL_GetClipboardText();
    const std::string copy = text ? text : "";
    SDL_free(text);
    return copy;
}

// Returns the property's bytes and deletes it, which tells the other program to write the next part.
static std::string takeProperty(Display* display, Window w, Atom property, Atom* type) {
    int format = 0;
    unsigned long count = 0, more = 0;
    unsigned char* data = nullptr;
    XGetWindowProperty(display, w, property, 0, INT32_MAX / 4, True, AnyPropertyType, type, &format, &count, &more,
                       &data);
    const size_t unit = format == 32 ? sizeof(long) : size_t(format / 8); // 32 bits come as a long
    const std::string bytes(reinterpret_cast<char*>(data), data ? count * unit : 0);
    if (data) XFree(data);
    return bytes;
}

namespace {

// Limits for waiting, and what to do meanwhile.
struct Patience {
    ULONGLONG ms;                        // for each part
    size_t most = 32 << 20;              // bytes; with more, the program counts as not answering
    bool (*meanwhile)() = qv_takeEvents; // shows the desktop that we are alive; its result doesn't matter
    DWORD headStartMs = 50;              // for KWin, see below
};

// Asks the program that has copied something for it in a form, such as "image/png". Returns "" if it has none in that
// form, and no value if it doesn't answer.
std::optional<std::string> askFor(const char* form, Display* display, const Patience& patience) {
    const auto atom = [=](const char* name) { return XInternAtom(display, name, False); };
    const Atom property = atom("QUORVEL_PASTE"), inParts = atom("INCR");
    const Window w = XCreateSimpleWindow(display, DefaultRootWindow(display), 0, 0, 1, 1, 0, 0, 0);
    XSelectInput(display, w, PropertyChangeMask);
    XConvertSelection(display, atom("CLIPBOARD"), atom(form), property, w, CurrentTime);

    std::string bytes;
    bool begun = false;
    for (ULONGLONG deadline = GetTickCount64() + patience.ms; bytes.size() <= patience.most;) {
        if (!XPending(display)) {
            if (GetTickCount64() >= deadline) return {};
            pollfd p = {ConnectionNumber(display), POLLIN, 0};
            poll(&p, 1, 10);
            patience.meanwhile();
            continue;
        }
        XEvent e;
        XNextEvent(display, &e);
        Atom type = 0;
        if (e.type == SelectionNotify) {
            if (!e.xselection.property) return "";
            bytes = takeProperty(display, w, property, &type);
            if (type != inParts) return bytes;
            bytes.clear(); // these were only the length
            begun = true;
            // KWin passes on what a Wayland program has copied. If a part is fetched before KWin has read all of it,
            // the rest of that part is rubbish. With a head start KWin reads faster than we fetch.
            Sleep(patience.headStartMs);
        } else if (begun && e.type == PropertyNotify && e.xproperty.state == PropertyNewValue) {
            const std::string part = takeProperty(display, w, property, &type);
            if (part.empty()) return bytes; // the end
            bytes += part;
        }
        deadline = GetTickCount64() + patience.ms;
    }
    return {};
}

struct Offer {
    bool text = false, files = false, picture = false;
};

std::optional<Offer> offerOf(Display* display) { // no value: no answer
    const auto answer = askFor("TARGETS", display, {1000});
    if (!answer) return {};
    std::vector<Atom> forms(answer->size() / sizeof(Atom));
    memcpy(forms.data(), answer->data(), forms.size() * sizeof(Atom));
    const auto has = [&](const char* form) { return std::ranges::count(forms, XInternAtom(display, form, False)) > 0; };
    // Very simple programs have a text, but no list of forms.
    return Offer{forms.empty() || has("UTF8_STRING") || has("STRING") || has("text/plain"), has("text/uri-list"),
                 has("image/png")};
}

// Opens an X connection on which SDL doesn't take the events away. Null if no other program has copied anything.
using Connection = std::unique_ptr<Display, decltype(&XCloseDisplay)>;
Connection connectToOthers() {
    return {qv_clipboardOwner() && !ours() ? XOpenDisplay(nullptr) : nullptr, XCloseDisplay};
}

std::string decodeAddress(std::string_view address) { // "%20" is a blank
    std::string text;
    for (size_t i = 0; i < address.size(); i++) {
        unsigned code = 0;
        const char* digits = address.data() + i + 1;
        const bool coded = address[i] == '%' && i + 2 < address.size() &&
                           std::from_chars(digits, digits + 2, code, 16).ptr == digits + 2;
        text += coded ? char(code) : address[i];
        i += coded ? 2 : 0;
    }
    return text;
}

// Returns the paths of the files on this computer among addresses, one a line.
std::vector<std::wstring> filesIn(const std::string& addresses) {
    std::vector<std::wstring> paths;
    std::istringstream lines(addresses);
    for (std::string line; std::getline(lines, line);) {
        while (line.ends_with('\r') || line.ends_with('\0')) line.pop_back();
        for (const std::string_view start : {"file://localhost/", "file:///"}) // the path begins with its last slash
            if (line.starts_with(start))
                paths.push_back(qv::wide(decodeAddress(std::string_view(line).substr(start.size() - 1))));
    }
    return paths;
}

} // namespace

std::optional<std::string> qv_clipboardText(ULONGLONG patience) {
    const Connection others = connectToOthers();
    if (!others) return libraryText();
    const std::optional<Offer> offer = offerOf(others.get());
    if (!offer) return {};
    if (!offer->text) return "";
    std::optional<std::string> text = askFor("UTF8_STRING", others.get(), {patience});
    if (text == "") text = askFor("text/plain", others.get(), {patience});
    if (text) std::erase(*text, '\0');
    return text;
}

// A program that offers both a text and a picture means the text.
qv::Copied qv::copiedByOthers() {
    const Connection others = connectToOthers();
    const Offer offer = others ? offerOf(others.get()).value_or(Offer{}) : Offer{};
    Copied copied;
    if (offer.files) copied.files = filesIn(askFor("text/uri-list", others.get(), {1000}).value_or(""));
    const bool noTextOrFiles = !offer.text && copied.files.empty();
    copied.picture = offer.picture && noTextOrFiles;
    copied.elsewhere = offer.files && !offer.picture && noTextOrFiles;
    return copied;
}

// True if the PNG has its last chunk. Each has 12 bytes besides its data: length, type and checksum. Some programs add
// bytes after the last.
static bool isCompletePng(const std::string& png) {
    const auto byte = [&](size_t i) { return size_t(uint8_t(png[i])); };
    for (size_t at = 8; at + 12 <= png.size();) {
        if (png.compare(at + 4, 4, "IEND") == 0) return true;
        at += 12 + (byte(at) << 24 | byte(at + 1) << 16 | byte(at + 2) << 8 | byte(at + 3));
    }
    return false;
}

std::string qv::clipboardPng() {
    const Connection others(XOpenDisplay(nullptr), XCloseDisplay);
    std::string png;
    for (const DWORD headStartMs : {50, 500, 2000}) {                                // longer if the computer is busy
        const Patience patience{15000, 512 << 20, [] { return true; }, headStartMs}; // not qv_takeEvents: any thread
        png = others ? askFor("image/png", others.get(), patience).value_or("") : "";
        if (png.empty() || isCompletePng(png)) break;
    }
    return png.starts_with("\x89PNG\r\n\x1A\n") ? png : "";
}

void qv_handOverClipboard() {
    const std::string text = ours() ? libraryText() : "";
    if (text.empty()) return;
    if (!qv_runWithInput({"wl-copy", "-t", "text/plain"}, text) &&
        !qv_runWithInput({"xclip", "-selection", "clipboard"}, text))
        return;
    for (int i = 0; i < 100 && ours(); i++) Sleep(10); // the program takes the clipboard over in the background
}

BOOL IsClipboardFormatAvailable(UINT format) {
    if (format != CF_UNICODETEXT) return FALSE;
    const Connection others = connectToOthers();
    if (!others) return !libraryText().empty();
    return offerOf(others.get()).value_or(Offer{.text = true}).text; // a program that answers late may well have a text
}
