// Choosing files: the desktop's own chooser, shown by a small program whose output names what was chosen.
#include "platform/internal.h"

using std::string;

namespace {
struct Question {
    string title, name; // name: what is proposed for a new file
    bool save, several;
    unsigned long over; // the window that it belongs to, or 0
};

Question questionOf(const OPENFILENAMEW* ofn, bool save) {
    Question q = {save ? "Save" : "Open", "", save, !save && ofn->Flags & OFN_ALLOWMULTISELECT,
                  qv_x11Window(ofn->hwndOwner)};
    if (ofn->lpstrTitle) q.title = qv::utf8(ofn->lpstrTitle);
    if (save && ofn->lpstrFile) q.name = qv::fileOf(ofn->lpstrFile);
    // Strangers name files, too. Theirs belongs into no other folder, and a name with a dot in front may be one that
    // shells and desktops obey, and that nobody sees.
    q.name.erase(0, q.name.rfind('/') + 1);
    q.name.erase(0, q.name.find_first_not_of('.'));
    return q;
}

std::vector<string> zenity(const Question& q) {
    std::vector<string> args = {"zenity", "--file-selection", "--title=" + q.title};
    if (q.over) args.insert(args.end(), {"--attach=" + std::to_string(q.over), "--modal"});
    if (q.several) args.insert(args.end(), {"--multiple", "--separator=\n"});
    if (q.save) args.insert(args.end(), {"--save", "--confirm-overwrite"});
    if (!q.name.empty()) args.push_back("--filename=" + q.name);
    return args;
}

std::vector<string> kdialog(const Question& q) {
    std::vector<string> args = {"kdialog", "--title=" + q.title};
    if (q.over) args.push_back("--attach=" + std::to_string(q.over));
    if (q.several) args.insert(args.end(), {"--multiple", "--separate-output"});
    args.emplace_back(q.save ? "--getsavefilename" : "--getopenfilename");
    // A whole path, since a bare name could be read as an option.
    const char* home = getenv("HOME");
    args.push_back((home && *home == '/' ? home : "") + ("/" + q.name));
    return args;
}

// The desktop must see that the program still answers, and a chooser that is moved must leave no trail on the window.
void keepAlive(QvWnd* owner) {
    if (qv_takeEvents() && qv_alive(owner)) qv_present(qv_top(owner));
}

bool mustEnd() { // at a log-out nobody waits for the choice
    std::lock_guard lock(qvs().queueMx);
    return std::ranges::any_of(qvs().queue, [](const auto& next) {
        const SDL_Event* e = std::get_if<SDL_Event>(&next);
        return e && e->type == SDL_QUIT;
    });
}

std::vector<string> pick(const OPENFILENAMEW* ofn, bool save) {
    const Question q = questionOf(ofn, save);
    int fd = -1;
    // A Wayland window could not be attached to ours.
    const std::vector<string> onX11 = {"GDK_BACKEND=x11", "QT_QPA_PLATFORM=xcb"};
    int pid = qv_spawnReading(zenity(q), &fd, onX11);
    if (pid < 0) pid = qv_spawnReading(kdialog(q), &fd, onX11);
    if (pid < 0) {
        MessageBoxW(ofn->hwndOwner, L"To choose files, Quorvel needs the program \"zenity\". Please install it.",
                    L"Quorvel", MB_OK | MB_ICONINFORMATION);
        return {};
    }
    const QvElsewhere window;
    bool attached = !q.over; // zenity takes --attach, but the file chooser of 3.44 pays no heed
    string output = qv_readAll(pid, fd, [&](size_t) {
        if (!attached) attached = qv_adoptDialog(ofn->hwndOwner, pid);
        keepAlive(ofn->hwndOwner);
        return !mustEnd();
    });
    output.erase(output.find_last_not_of("\r\n") + 1);
    std::vector<string> paths;
    for (size_t from = 0; from < output.size();) {
        const size_t end = q.several ? std::min(output.find('\n', from), output.size()) : output.size();
        if (output[from] == '/') paths.push_back(output.substr(from, end - from));
        from = end + 1;
    }
    return paths;
}

// The folder that holds all of them, directly or deeper: a list of recent files offers several folders at once.
string commonFolder(const std::vector<string>& paths) {
    string folder = paths[0].substr(0, paths[0].rfind('/'));
    for (const string& path : paths)
        while (!path.starts_with(folder + "/")) folder.erase(folder.rfind('/'));
    return folder;
}

BOOL answer(OPENFILENAMEW* ofn, const std::vector<string>& paths) {
    if (paths.empty() || !ofn->lpstrFile) return FALSE;
    std::wstring text;
    size_t offset;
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
