// File dialogs: the desktop's own, shown by its portal or by a small program that prints the chosen paths.
#include "platform/chooser.h"
#include "platform/internal.h"

using std::string;

namespace {
string g_savedIn; // the folder in which a file was saved last; ends with "/"

string usersHome() {
    const char* home = getenv("HOME");
    return home && *home == '/' ? home : "";
}

// The name may come from somebody else. It must not lead into another folder, nor begin with a dot: such files are
// hidden, and shells and desktops obey some of them.
string safeName(string name) {
    std::erase_if(name, [](unsigned char c) { return c < ' '; });
    name.erase(0, name.rfind('/') + 1);
    name.erase(0, name.find_first_not_of('.'));
    return name;
}

// Reads "Images\0*.png;*.jpg\0". For portals "a" and "A" differ, but cameras write "BOAT.JPG": so "a" becomes "[aA]".
std::vector<std::pair<string, string>> filtersOf(const wchar_t* pairs) {
    std::vector<std::pair<string, string>> filters;
    for (const wchar_t* at = pairs; at && *at; at += wcslen(at) + 1) {
        const string name = qv::utf8(at);
        string patterns;
        at += wcslen(at) + 1;
        for (const char c : qv::utf8(at)) {
            if (c == ';') patterns += ' ';
            else if (isalpha(uint8_t(c))) patterns += {'[', char(tolower(c)), char(toupper(c)), ']'};
            else patterns += c;
        }
        filters.emplace_back(name, patterns == "*.*" ? "*" : patterns); // "*.*" is meant to include names without a dot
    }
    return filters;
}

QvQuestion questionOf(const OPENFILENAMEW* ofn, bool save) {
    QvQuestion q = {save ? "Save" : "Open",
                    usersHome() + "/",
                    save,
                    !save && ofn->Flags & OFN_ALLOWMULTISELECT,
                    qv_x11Window(ofn->hwndOwner),
                    filtersOf(save ? nullptr : ofn->lpstrFilter)};
    if (ofn->lpstrTitle) q.title = qv::utf8(ofn->lpstrTitle);
    if (save && !g_savedIn.empty()) q.path = g_savedIn;
    if (save && ofn->lpstrFile) q.path += safeName(qv::fileOf(ofn->lpstrFile));
    return q;
}

std::vector<string> zenity(const QvQuestion& q) {
    std::vector<string> args = {"zenity", "--file-selection", "--title=" + q.title};
    // Not --modal: GNOME creates such a window again when it learns its owner, and the keyboard is lost.
    if (q.owner) args.push_back("--attach=" + std::to_string(q.owner));
    if (q.several) args.insert(args.end(), {"--multiple", "--separator=\n"});
    if (q.save) args.insert(args.end(), {"--save", "--confirm-overwrite", "--filename=" + q.path});
    return args;
}

std::vector<string> kdialog(const QvQuestion& q) {
    std::vector<string> args = {"kdialog", "--title=" + q.title};
    if (q.owner) args.push_back("--attach=" + std::to_string(q.owner));
    if (q.several) args.insert(args.end(), {"--multiple", "--separate-output"});
    args.emplace_back(q.save ? "--getsavefilename" : "--getopenfilename");
    args.push_back(q.path);
    return args;
}

// Calls `ask` on a thread of its own and runs the message loop until the user has answered. Only the owner window takes
// no input meanwhile. `pid`: the process that shows the dialog, or 0.
using Answer = std::optional<string>;
Answer answerOf(QvWnd* owner, int pid, const std::function<Answer(const std::atomic<bool>& wanted)>& ask) {
    std::atomic<bool> wanted{true}, ended{false};
    Answer output;
    std::thread asking([&] {
        output = ask(wanted);
        ended = true;
        PostMessageW(nullptr, QV_DIALOG_ENDED, 0, 0); // ends the wait for a message
    });
    QvState& s = qvs();
    s.dialog = {qv_top(owner), pid, GetTickCount()};
    if (owner) { // the pointer now counts as outside the window, so that no tooltip stays
        SDL_Event leaves = {};
        leaves.window = {.type = SDL_WINDOWEVENT, .windowID = qv_top(owner)->sdlId, .event = SDL_WINDOWEVENT_LEAVE};
        SDL_PushEvent(&leaves);
    }
    constexpr UINT_PTR LOOK = 0xD1A;
    // Looks for the dialog's window, to attach it to ours: the file dialog of zenity 3.44 ignores --attach.
    SetTimer(nullptr, LOOK, 30, nullptr);
    for (MSG msg; !ended && (!owner || qv_alive(s.dialog.owner)) && GetMessageW(&msg, nullptr, 0, 0);) {
        DispatchMessageW(&msg);
        if (msg.message == WM_TIMER && msg.wParam == LOOK && (!owner || (s.dialog.seen = qv_showDialog(owner, pid))))
            KillTimer(nullptr, LOOK);
    }
    KillTimer(nullptr, LOOK);
    const bool closed = s.dialog.seen || !ended; // by the user, who needs no second dialog
    s.dialog = {};
    wanted = false; // if the client ends, `ask` must not wait any longer
    asking.join();
    return output || !closed ? output : ""; // "": the user has chosen nothing
}

// No value if there is no such program.
Answer askProgram(const OPENFILENAMEW* ofn, const QvQuestion& q) {
    int fd = -1;
    // A Wayland window could not be attached to ours, nor could one that the portal shows for a newer zenity.
    const std::vector<string> variables = {"GDK_BACKEND=x11", "QT_QPA_PLATFORM=xcb", "GDK_DEBUG=no-portals"};
    int pid = qv_spawnReading(zenity(q), &fd, variables);
    if (pid < 0) pid = qv_spawnReading(kdialog(q), &fd, variables);
    if (pid < 0) return {};
    return answerOf(ofn->hwndOwner, pid, [&](const std::atomic<bool>& wanted) {
        return qv_readAll(pid, fd, [&](size_t) { return wanted.load(); });
    });
}

// Asks the user for files. The portal comes last if it has not answered lately.
std::vector<string> pick(const OPENFILENAMEW* ofn, bool save) {
    if (qvs().quit) return {}; // the client is closing
    const QvQuestion q = questionOf(ofn, save);
    const QvInputPause noInput;
    const auto askPortal = [&] {
        return answerOf(ofn->hwndOwner, 0, [&](const auto& wanted) { return qv_askPortal(q, wanted); });
    };
    const bool portalFirst = qv_portalAnswers();
    Answer answer = portalFirst ? askPortal() : std::nullopt;
    if (!answer && !qvs().quit) answer = askProgram(ofn, q);
    if (!answer && !qvs().quit && !portalFirst) answer = askPortal(); // there is no such program
    if (qvs().quit) return {};
    if (!answer) {
        MessageBoxW(ofn->hwndOwner, L"To choose files, Quorvel needs the program \"zenity\". Please install it.",
                    L"Quorvel", MB_OK | MB_ICONINFORMATION);
        return {};
    }
    string& output = *answer;
    output.erase(output.find_last_not_of("\r\n") + 1);
    std::vector<string> paths;
    for (size_t from = 0; from < output.size();) { // one a line; a single path may contain line breaks
        const size_t end = q.several ? std::min(output.find('\n', from), output.size()) : output.size();
        if (output[from] == '/') paths.push_back(output.substr(from, end - from));
        from = end + 1;
    }
    if (save && !paths.empty()) g_savedIn = paths[0].substr(0, paths[0].rfind('/') + 1);
    return paths;
}

// Returns the innermost folder that contains all files: a list of recent files offers several folders at once.
string commonFolder(const std::vector<string>& paths) {
    string folder = paths[0].substr(0, paths[0].rfind('/'));
    for (const string& path : paths)
        while (!path.starts_with(folder + "/")) folder.erase(folder.rfind('/'));
    return folder;
}

// Stores one path; or of several files the folder and then the names. Each ends with a NUL, and the list with another.
BOOL answer(OPENFILENAMEW* ofn, const std::vector<string>& paths) {
    if (paths.empty() || !ofn->lpstrFile) return FALSE;
    std::wstring text;
    size_t offset; // where the first file's name begins
    if (paths.size() == 1) {
        text = qv::wide(paths[0]) + L'\0';
        offset = text.rfind(L'/') + 1;
    } else {
        const string folder = commonFolder(paths);
        text = qv::wide(folder.empty() ? "/" : folder) + L'\0';
        offset = text.size();
        for (const string& path : paths) text += qv::wide(path.substr(folder.size() + 1)) + L'\0';
    }
    text += L'\0';
    if (text.size() > ofn->nMaxFile) return FALSE;
    text.copy(ofn->lpstrFile, text.size());
    ofn->nFileOffset = WORD(offset);
    return TRUE;
}
} // namespace

BOOL GetOpenFileNameW(OPENFILENAMEW* ofn) { return answer(ofn, pick(ofn, false)); }
BOOL GetSaveFileNameW(OPENFILENAMEW* ofn) { return answer(ofn, pick(ofn, true)); }
