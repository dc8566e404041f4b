// Finds a route to the service: its addresses, its ports, the WebSocket route, and which of them worked last.
#include <fcntl.h>
#include <netdb.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <unistd.h>

#include "base/text.h"
#include "net/line.h"
#include "net/session.h"
#include "net/trust.h"
#include "platform/platform.h"

static const int WEB_ROUTE = -1;
static const int CONNECT_MS = 3000, LAST_CONNECT_MS = 8000, HANDSHAKE_MS = 20000;

// ---- a connection ----

namespace {
// Shared with a thread that may still wait for a name server when nobody needs the answer any more.
struct Lookup {
    std::mutex mx;
    std::condition_variable done;
    bool finished = false;
    addrinfo* found = nullptr;
    ~Lookup() {
        if (found) freeaddrinfo(found);
    }
};
} // namespace

// Returns null if there is no address, or it is no longer wanted. A thread does the lookup: it may take half a minute.
static std::shared_ptr<Lookup> resolve(const std::string& host, int port, const std::function<bool()>& stillWanted) {
    auto lookup = std::make_shared<Lookup>();
    std::thread([lookup, host, portText = std::to_string(port)] {
        addrinfo hints{}, *found = nullptr;
        hints.ai_socktype = SOCK_STREAM;
        if (getaddrinfo(host.c_str(), portText.c_str(), &hints, &found)) found = nullptr;
        std::lock_guard lock(lookup->mx);
        lookup->found = found;
        lookup->finished = true;
        lookup->done.notify_all();
    }).detach();
    std::unique_lock lock(lookup->mx);
    while (!lookup->finished && stillWanted()) lookup->done.wait_for(lock, std::chrono::milliseconds(100));
    return lookup->finished && lookup->found ? lookup : nullptr;
}

static void prepare(int socket) {
    int yes = 1, unsent = 16 << 10;
    setsockopt(socket, IPPROTO_TCP, TCP_NODELAY, &yes, sizeof yes);
    // Nothing can overtake data that the system has accepted. Without this limit, that may be megabytes of an upload.
    setsockopt(socket, IPPROTO_TCP, TCP_NOTSENT_LOWAT, &unsent, sizeof unsent);
}

// Returns the first attempt that succeeded, or -1. Removes it from the list, and those that failed.
static int takeConnected(std::vector<pollfd>& attempts) {
    for (size_t i = 0; i < attempts.size();) {
        int socket = attempts[i].fd, error = 0;
        socklen_t size = sizeof error;
        if (!attempts[i].revents) {
            i++;
            continue;
        }
        attempts.erase(attempts.begin() + i);
        getsockopt(socket, SOL_SOCKET, SO_ERROR, &error, &size);
        if (!error) return socket;
        close(socket);
    }
    return -1;
}

int Net::dialPort(int port, int timeoutMs, std::string& error) {
    auto lookup = resolve(host, port, [this] { return mayDial(); });
    if (!lookup) {
        error = UNRESOLVED;
        return -1;
    }
    // Tries the first eight addresses at the same time: a dead one costs nothing if another one answers.
    std::vector<pollfd> attempts;
    int tried = 0;
    for (addrinfo* a = lookup->found; a && tried < 8; a = a->ai_next, tried++) {
        int s = socket(a->ai_family, a->ai_socktype | SOCK_NONBLOCK | SOCK_CLOEXEC, a->ai_protocol);
        if (s < 0) continue;
        if (connect(s, a->ai_addr, a->ai_addrlen) == 0 || errno == EINPROGRESS) attempts.push_back({s, POLLOUT, 0});
        else close(s);
    }
    int connected = -1;
    ULONGLONG deadline = GetTickCount64() + timeoutMs;
    while (connected < 0 && !attempts.empty() && mayDial()) {
        long long left = (long long)(deadline - GetTickCount64());
        if (left <= 0) break;
        // Other threads can't interrupt this poll, so it ends four times a second to ask mayDial() again.
        if (poll(attempts.data(), attempts.size(), int(std::min(left, 250LL))) > 0) connected = takeConnected(attempts);
    }
    for (const pollfd& attempt : attempts) close(attempt.fd);
    if (connected >= 0) prepare(connected);
    else error = "Can't reach the Quorvel server. Retrying...";
    return connected;
}

void Net::useSocket(int socket) {
    std::lock_guard lock(socketMx);
    socketInUse = socket;
    if (socket >= 0 && !mayDial()) shutdown(socket, SHUT_RDWR); // interruptDialling() didn't know this socket yet
}

// ---- the routes ----

static std::wstring routeFile() { return appDir() + L"\\route.txt"; }

static int readRoute() {
    std::string text;
    readFile(routeFile(), text);
    text = trim(text);
    long long port = toI(text);
    return text == "ws" ? WEB_ROUTE : port > 0 && port < 65536 ? int(port) : 0;
}

static std::vector<int> withoutRepeats(std::initializer_list<int> wanted) {
    std::vector<int> routes;
    for (int route : wanted)
        if (std::find(routes.begin(), routes.end(), route) == routes.end()) routes.push_back(route);
    return routes;
}

static std::atomic<bool> g_strangerAnswers{false};
bool strangerAnswers() { return g_strangerAnswers; }

bool Net::dialTls(Line& line, std::string& error) {
    if (!routeLoaded) route = readRoute();
    routeLoaded = true;
    if (!tlsCtx) tlsCtx = newTlsContext(TLS1_3_VERSION);

    // The route that worked last comes first. If there is none yet, it is the WebSocket route, because only that one
    // can confirm the service's certificate without a question to the user.
    const int remembered = route;
    const std::vector<int> routes = withoutRepeats({remembered ? remembered : WEB_ROUTE, port, webPort, WEB_ROUTE});
    std::string summary;
    bool reached = false, strangerFound = false;
    mayNeedSignIn = false;
    for (int candidate : routes) {
        if (!mayDial() || hold) break;
        bool web = candidate == WEB_ROUTE;
        std::string why;
        // The last route gets more time. After a failed round all do, because the network may just be slow.
        int wire = -1, limit = lastRoundFailed || candidate == routes.back() ? LAST_CONNECT_MS : CONNECT_MS;
        int connected = web ? wsBridge(why, wire) : dialPort(candidate, limit, why);
        if (connected < 0 && why == UNRESOLVED) {
            error = why;
            return false;
        }
        if (connected < 0 && !web) why = "no answer";
        if (connected >= 0) {
            reached = true;
            useSocket(connected);
            TlsStream stream;
            // The service expects this fixed name, whatever its host is called.
            const bool secure = stream.open(tlsCtx, connected, "quorvel-app", HANDSHAKE_MS);
            const Peer peer = secure ? whoAnswers(stream, candidate, limit) : NO_SERVICE;
            why = !secure ? tlsError() : peer == STRANGER ? "server identity not verified" : "not a Quorvel server";
            useSocket(-1);
            if (peer == SERVICE) {
                g_strangerAnswers = lastRoundFailed = false;
                line = {stream, web ? wire : fcntl(connected, F_DUPFD_CLOEXEC, 0), candidate};
                return true;
            }
            strangerFound |= peer == STRANGER;
            stream.close();
            if (wire >= 0) close(wire);
        }
        summary += (summary.empty() ? "" : ", ") + (web ? "web" : std::to_string(candidate)) + ": " + why;
    }
    g_strangerAnswers = strangerFound && !knownFp().empty();
    lastRoundFailed = true;
    if (mayNeedSignIn && !strangerFound) {
        error = "This network may want you to sign in first.";
        return false;
    }
    error = reached ? "Secure connection failed (" + summary + ")." : "Can't reach the Quorvel server.";
    if (!hold) error += " Retrying...";
    return false;
}

void Net::rememberRoute(int used) {
    if (route.exchange(used) != used) writeFile(routeFile(), used == WEB_ROUTE ? "ws" : std::to_string(used));
}
