// Only one client runs for each user. It listens on a local socket; a second start hands over its invite and asks the
// first to show itself. Each connection has one message: "SHOW", "DATA " and the invite, or "QUIT", each of them after
// "AT " and the time when the user asked for it, if that is known; or "WHERE", which is answered with the X display. A
// thread listens; it only posts to the main window.
#include "platform/instance.h"

#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <unistd.h>

#include "platform/internal.h"

static std::string ourScreen() {
    const char* display = getenv("DISPLAY");
    const std::string name = display ? display : "";
    return name.substr(0, name.find('.', name.find(':') + 1)); // ":0.0" is ":0"
}

namespace {
struct Listener { // shared by the main window and the thread
    int fd;
    const std::string screen = ourScreen();
    explicit Listener(int fd) : fd(fd) {}
    ~Listener() { close(fd); }
    void refuse() const { shutdown(fd, SHUT_RDWR); } // a second start then finds no client; also wakes the thread
};
} // namespace
static std::shared_ptr<Listener> g_listener;
static QvWnd* g_listeningWindow = nullptr;

static sockaddr_un address() {
    const std::string folder = qv::runtimeDir();
    const std::string path = (folder.empty() ? "/tmp" : folder) + "/quorvel-" + std::to_string(getuid()) + ".sock";
    sockaddr_un a = {};
    a.sun_family = AF_UNIX;
    path.copy(a.sun_path, 103); // fewer than fit, so a zero follows
    return a;
}

static int localSocket() { return socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0); }

// --- The running instance ---------------------------------------------------------------------------------------

static std::string readMessage(int fd) {
    timeval patience{3, 0}; // seconds: a program that connects and then hangs must not keep others waiting
    setsockopt(fd, SOL_SOCKET, SO_RCVTIMEO, &patience, sizeof patience);
    std::string message;
    char chunk[4096];
    for (;;) {
        ssize_t n = read(fd, chunk, sizeof chunk);
        if (n < 0 && errno == EINTR) continue;
        if (n <= 0 || message.size() > 65535) return message; // no real message is so long
        message.append(chunk, size_t(n));
    }
}

static void serve(std::shared_ptr<Listener> listener, QvWnd* main) {
    for (;;) {
        int fd = accept4(listener->fd, nullptr, nullptr, SOCK_CLOEXEC);
        if (fd < 0 && (errno == EINTR || errno == ECONNABORTED)) continue;
        if (fd < 0) break;
        std::string message = readMessage(fd);
        if (message == "WHERE") send(fd, listener->screen.data(), listener->screen.size(), MSG_NOSIGNAL);
        close(fd);
        // All messages go to the window, which ignores "WHERE".
        PostMessageW(main, QV_REMOTE_DATA, 0, reinterpret_cast<LPARAM>(new std::string(std::move(message))));
    }
    listener->refuse();
}

void qv_ipcHear(QvWnd* main, std::string text) {
    if (text.starts_with("AT ")) {
        char* end = nullptr;
        qvs().askedAt = strtoul(text.c_str() + 3, &end, 10);
        text.erase(0, size_t(end - text.c_str()) + 1);
    }
    if (text == "SHOW") main->proc(main, RegisterWindowMessageW(L"Quorvel.ShowYourWindow"), 0, 0);
    if (text == "QUIT") main->proc(main, WM_CLOSE, QV_CLOSE_QUITS, 0);
    if (text.starts_with("DATA ")) {
        COPYDATASTRUCT copy{0x1A71, DWORD(text.size() - 5), text.data() + 5}; // INVITE_TAG in app/shell.h
        main->proc(main, WM_COPYDATA, 0, reinterpret_cast<LPARAM>(&copy));
    }
    qvs().askedAt = 0;
}

void qv_ipcListen(QvWnd* main) {
    const sockaddr_un a = address();
    unlink(a.sun_path); // left by an instance that crashed
    int fd = localSocket();
    if (fd < 0) return;
    auto listener = std::make_shared<Listener>(fd);
    fchmod(fd, 0600); // so that the socket's file has this mode from its first moment on
    if (bind(fd, reinterpret_cast<const sockaddr*>(&a), sizeof a) != 0 || listen(fd, 4) != 0) return;
    g_listeningWindow = main;
    g_listener = listener;
    std::thread(serve, listener, main).detach();
}

void qv_ipcStop(QvWnd* w) {
    if (w != g_listeningWindow) return;
    unlink(address().sun_path);
    g_listener->refuse();
    g_listener.reset();
    g_listeningWindow = nullptr;
}

// --- The second start -------------------------------------------------------------------------------------------

static int connectToRunning() {
    const sockaddr_un a = address();
    int fd = localSocket();
    if (fd < 0) return -1;
    ucred peer = {};
    socklen_t size = sizeof peer;
    bool found = connect(fd, reinterpret_cast<const sockaddr*>(&a), sizeof a) == 0 &&
                 getsockopt(fd, SOL_SOCKET, SO_PEERCRED, &peer, &size) == 0 &&
                 peer.uid == getuid(); // in /tmp, another user could wait for our invites
    if (found) return fd;
    close(fd);
    return -1;
}

HWND FindWindowW(const wchar_t* className, const wchar_t*) {
    if (!className) return nullptr;
    const std::wstring name = className;
    for (QvWnd* w : qvs().wins)
        if (w->className == name && qv_alive(w)) return w;
    if (name != QV_MAIN_CLASS) return nullptr;
    int fd = connectToRunning();
    if (fd < 0) return nullptr;
    close(fd);
    return &qvs().remoteWnd;
}

bool qv_ipcSend(const std::string& text) {
    int fd = connectToRunning();
    if (fd < 0) return false;
    const std::string when = qv_startedAt() ? "AT " + std::to_string(qv_startedAt()) + " " : "", all = when + text;
    bool sent = send(fd, all.data(), all.size(), MSG_NOSIGNAL) == ssize_t(all.size());
    close(fd);
    if (sent && text == "SHOW") qv_endStartup(); // the other window shows, so the start is over
    return sent;
}

std::wstring qv_otherScreen() {
    int fd = connectToRunning();
    if (fd < 0) return L"";
    send(fd, "WHERE", 5, MSG_NOSIGNAL);
    shutdown(fd, SHUT_WR);
    const std::string screen = readMessage(fd);
    close(fd);
    return screen == ourScreen() ? L"" : qv::wide(screen);
}
