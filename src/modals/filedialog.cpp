#include "modals/filedialog.h"

#include <deque>

#include "base/diskwork.h"
#include "base/text.h"
#include "modals/asked.h"
#include "ui/ui.h"

namespace {

// File dialogs to open. The message loop does it, because a handler must not wait in the middle of its work.
std::deque<std::function<void()>> g_queue;
bool g_open = false;

void openSoon(std::function<void()> openDialog) {
    g_queue.push_back(std::move(openDialog));
    PostMessageW(g_hwnd, WM_QV_FILES, 0, 0);
}

// Returns the chosen path, or a folder and the names of several files in it. Empty if the user cancels.
std::vector<std::wstring> runDialog(BOOL (*dialog)(OPENFILENAMEW*), const wchar_t* filter, DWORD flags,
                                    const std::wstring& name = L"") {
    std::vector<wchar_t> buffer(32768);
    name.copy(buffer.data(), buffer.size() - 1);
    OPENFILENAMEW ofn;
    ofn.lStructSize = sizeof ofn;
    ofn.hwndOwner = g_hwnd;
    ofn.lpstrFilter = filter;
    ofn.lpstrFile = buffer.data();
    ofn.nMaxFile = DWORD(buffer.size());
    ofn.Flags = flags;
    std::vector<std::wstring> parts;
    if (!dialog(&ofn)) return parts;
    for (const wchar_t* part = buffer.data(); *part; part += parts.back().size() + 1) parts.emplace_back(part);
    return parts;
}

void openFiles(const wchar_t* filter, DWORD flags, const WithPath& withEach) {
    openSoon([=, stillShows = placeNow()] {
        const std::vector<std::wstring> parts =
            runDialog(GetOpenFileNameW, filter, OFN_EXPLORER | OFN_FILEMUSTEXIST | flags);
        if (!parts.empty() && !stillShows())
            return toast(L"That file wasn't used", L"You left the page or channel it was for.", AMBER, Ic::File, 4500);
        if (parts.size() == 1) withEach(parts[0]);
        for (size_t i = 1; i < parts.size(); i++) withEach(parts[0] + L"/" + parts[i]);
    });
}

} // namespace

void chooseFile(const wchar_t* filter, WithPath then) { openFiles(filter, 0, then); }
void chooseImage(WithBytes then) {
    chooseFile(L"Images\0*.png;*.jpg;*.jpeg;*.gif;*.bmp\0", [then](const std::wstring& path) {
        const auto bytes = std::make_shared<std::string>();
        const auto use = [=, stillShows = placeNow()](bool) {
            if (stillShows()) then(*bytes);
        };
        onFarDisk([=] { return readFile(path, *bytes); }, use);
    });
}
void chooseFiles(WithPath withEach) {
    openFiles(L"All files\0*.*\0Images\0*.png;*.jpg;*.jpeg;*.gif;*.bmp\0", OFN_ALLOWMULTISELECT, withEach);
}

void choosePlace(const std::wstring& name, WithPath then) {
    openSoon([=] {
        const DWORD flags = OFN_OVERWRITEPROMPT | OFN_PATHMUSTEXIST;
        for (const std::wstring& path : runDialog(GetSaveFileNameW, L"All files\0*.*\0", flags, name)) then(path);
    });
}

void openFileDialogs() {
    if (std::exchange(g_open, true)) return; // the call that is still in its loop opens the new one
    while (!g_queue.empty()) {
        const auto openDialog = std::move(g_queue.front());
        g_queue.pop_front();
        openDialog();
        repaint(); // as after a click
    }
    g_open = false;
}

bool fileDialogOpen() { return g_open; }
