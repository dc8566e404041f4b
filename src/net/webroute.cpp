// The WebSocket route, for networks that allow only web traffic: the session's bytes travel as WebSocket frames inside
// a TLS connection to port 443. A thread of its own connects it with a local socket, which the session uses.
#include <fcntl.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <openssl/evp.h>
#include <openssl/rand.h>
#include <openssl/x509v3.h>

#include "base/text.h"
#include "base/webhost.h"
#include "net/session.h"
#include "net/tls.h"
#include "platform/platform.h"

static const int CONNECT_MS = 8000, ANSWER_MS = 20000;

// ---- certificates ----

// True if the system's certificate store trusts this server under that name.
static bool systemVouches(ssl_st* tls, const std::string& host) {
    STACK_OF(X509)* chain = SSL_get_peer_cert_chain(tls);
    if (!chain || !sk_X509_num(chain)) return false;
    X509_STORE* store = X509_STORE_new();
    X509_STORE_CTX* check = X509_STORE_CTX_new();
    X509_STORE_set_default_paths(store);
    X509_STORE_load_file(store, "/etc/ssl/cert.pem"); // some systems have theirs here; others have no such file
    bool trusted = false;
    if (X509_STORE_CTX_init(check, store, sk_X509_value(chain, 0), chain)) {
        X509_VERIFY_PARAM* rules = X509_STORE_CTX_get0_param(check);
        trusted = (X509_VERIFY_PARAM_set1_ip_asc(rules, host.c_str()) ||
                   X509_VERIFY_PARAM_set1_host(rules, host.c_str(), host.size())) &&
                  X509_STORE_CTX_set_purpose(check, X509_PURPOSE_SSL_SERVER) && X509_verify_cert(check) == 1;
    }
    X509_STORE_CTX_free(check);
    X509_STORE_free(store);
    return trusted;
}

// ---- the upgrade ----

// Reads byte by byte, because what follows the header already belongs to the stream. After an error, returns what came.
static std::string readHeader(TlsStream& web) {
    unsigned long long deadline = GetTickCount64() + ANSWER_MS;
    std::string header;
    while (!header.ends_with("\r\n\r\n") && header.size() < 4096) {
        char byte;
        long got = web.read(&byte, 1);
        if (got < 0 || (got == 0 && !web.await(deadline))) break;
        if (got) header += byte;
    }
    return header;
}

static std::string randomKey() {
    unsigned char bytes[16], text[25];
    RAND_bytes(bytes, sizeof bytes);
    return std::string((const char*)text, size_t(EVP_EncodeBlock(text, bytes, sizeof bytes)));
}

// Returns the reason if the server refuses, or an empty text. `answer` gets the header that the server has sent.
static std::string upgrade(TlsStream& web, const std::string& host, std::string& answer) {
    std::string request = "GET /app HTTP/1.1\r\nHost: " + host + "\r\nUpgrade: websocket\r\nConnection: Upgrade\r\n" +
                          "Sec-WebSocket-Key: " + randomKey() +
                          "\r\nSec-WebSocket-Version: 13\r\nUser-Agent: " + CLIENT_NAME + "\r\n\r\n";
    if (!web.say(request, GetTickCount64() + ANSWER_MS)) return "closed by the other side";
    answer = readHeader(web);
    if (answer.starts_with("HTTP/1.1 101")) return {};
    size_t blank = answer.find(' ');
    return "web answered " + (blank == std::string::npos ? "nothing" : answer.substr(blank + 1, 3));
}

// ---- the bridge ----

namespace {

// Bytes that one side could not accept yet.
struct Backlog {
    std::string bytes;
    size_t dropped = 0;

    const char* data() const { return bytes.data() + dropped; }
    size_t size() const { return bytes.size() - dropped; }
    bool full() const { return size() > 64 << 10; } // then the other side is not read, or memory would grow
    void drop(size_t count) {
        dropped += count;
        if (dropped * 2 < bytes.size()) return; // wait until moving the rest costs less than what was dropped
        bytes.erase(0, dropped);
        dropped = 0;
    }
};

// The session's own data never reaches this limit, only answers to the pings of a server that doesn't read them.
const size_t MOST_UNSENT = 256 << 10;
// Data that the session has handed over can't be overtaken, and on this route all voice travels in the session. So only
// this much may wait in the local socket, and as much in the bridge.
const int MOST_WAITING = 16 << 10;
const size_t LONGEST_PING = 125;
enum : int { BINARY = 2, CLOSE = 8, PING = 9, PONG = 10 }; // opcodes of WebSocket frames; 0 and 1 are data, too
const int LAST_WORDS_MS = 2000;                            // for data that is left after the session has hung up

// Neither direction waits for the other: an upload in a slow network must not delay what arrives.
class Bridge {
public:
    Bridge(const TlsStream& web, int local) : web(web), local(local) {}
    void run();

private:
    bool wantsWeb() const { return !webClosed && !localClosed && !toLocal.full() && toWeb.size() < MOST_UNSENT; }
    bool wantsLocal() const { return !localClosed && toWeb.size() < MOST_WAITING; }
    bool wait();
    void readWeb();
    void readLocal();
    void writeWeb();
    void writeLocal();
    bool takeFrame();
    void sendFrame(int opcode, const char* payload, size_t size);

    TlsStream web;
    int local;
    bool webClosed = false, localClosed = false;
    bool localReadable = true, localWritable = true;
    unsigned long long deadline = 0; // set when the session has hung up
    Backlog arrived;                 // from the web server, not yet a whole frame
    Backlog toWeb, toLocal;
};

} // namespace

void Bridge::run() {
    // What one side sent before it closed is still passed on to the other.
    while ((!webClosed || toLocal.size()) && (!localClosed || toWeb.size()) && wait()) {
        readWeb();
        readLocal();
        writeWeb();
        writeLocal();
    }
    web.close();
    close(local);
}

bool Bridge::wait() {
    bool ready = (wantsWeb() && !web.readNeeds) || (toWeb.size() && !web.writeNeeds) ||
                 (wantsLocal() && localReadable) || (toLocal.size() && localWritable);
    short webEvents = (wantsWeb() ? web.readNeeds : 0) | (toWeb.size() ? web.writeNeeds : 0);
    short localEvents = (wantsLocal() ? POLLIN : 0) | (toLocal.size() ? POLLOUT : 0);
    // Even if no events are wanted, poll reports a hang-up, again and again. The session's first one sets the deadline.
    pollfd sides[] = {{webEvents ? web.socket : -1, webEvents, 0},
                      {localEvents || !deadline ? local : -1, localEvents, 0}};
    // If nothing happens for a minute although data is waiting, the bridge ends.
    int patience = toWeb.size() || toLocal.size() ? 60000 : -1;
    if (deadline) patience = int(deadline - GetTickCount64());
    if (deadline && patience <= 0) return false;
    int events = poll(sides, 2, ready ? 0 : patience);
    if (events < 0) return errno == EINTR;
    web.polled(sides[0].revents);
    if (sides[1].revents & POLLHUP && !deadline) deadline = GetTickCount64() + LAST_WORDS_MS;
    // After a hang-up or an error both are true, so that the next read or write reports it.
    if (sides[1].revents & ~POLLOUT) localReadable = true;
    if (sides[1].revents & ~POLLIN) localWritable = true;
    return ready || events;
}

void Bridge::readWeb() {
    if (!wantsWeb() || web.readNeeds) return;
    char piece[16384];
    long got = web.read(piece, sizeof piece);
    if (got > 0) arrived.bytes.append(piece, size_t(got));
    webClosed = got < 0;
    while (!webClosed && takeFrame()) {}
}

// Handles one frame from the web server. Returns false if the next one is not complete yet, or the connection is over.
// A length of 126 or 127 says that the real one follows, in 2 or 8 bytes.
bool Bridge::takeFrame() {
    auto byte = [this](size_t i) { return size_t((unsigned char)arrived.data()[i]); };
    if (arrived.size() < 2) return false;
    int opcode = int(byte(0) & 0x0F);
    bool masked = byte(1) & 0x80;
    size_t length = byte(1) & 0x7F, at = 2;
    size_t more = length == 126 ? 2 : length == 127 ? 8 : 0;
    size_t header = 2 + more + (masked ? 4 : 0);
    if (arrived.size() < header) return false;
    if (more) length = 0;
    while (more--) length = length << 8 | byte(at++);
    if (length > (opcode == PING ? LONGEST_PING : 64 << 20)) {
        webClosed = true;
        return false;
    }
    if (arrived.size() < header + length) return false;

    std::string payload(arrived.data() + header, length);
    if (masked)
        for (size_t i = 0; i < length; i++) payload[i] ^= arrived.data()[at + i % 4];
    arrived.drop(header + length);
    if (opcode <= BINARY) toLocal.bytes += payload; // continuation, text and binary frames form one stream
    if (opcode == CLOSE) webClosed = true;
    if (opcode == PING) sendFrame(PONG, payload.data(), payload.size());
    return !webClosed;
}

void Bridge::sendFrame(int opcode, const char* payload, size_t size) {
    int more = size < 126 ? 0 : size < 65536 ? 2 : 8;
    // The highest bits say that the message ends with this frame, and that it is masked, as those of clients must be.
    std::string frame{char(0x80 | opcode), char(0x80 | (more == 0 ? size : more == 2 ? 126 : 127))};
    while (more--) frame += char(size >> 8 * more);
    unsigned char mask[4];
    RAND_bytes(mask, sizeof mask);
    frame.append((const char*)mask, sizeof mask);
    size_t at = frame.size();
    frame.append(payload, size);
    for (size_t i = 0; i < size; i++) frame[at + i] ^= mask[i % 4];
    toWeb.bytes += frame;
}

void Bridge::readLocal() {
    if (!wantsLocal() || !localReadable) return;
    char piece[MOST_WAITING];
    ssize_t got = recv(local, piece, sizeof piece, MSG_DONTWAIT);
    localReadable = got > 0 || errno == EINTR;
    if (got > 0) return sendFrame(BINARY, piece, size_t(got));
    localClosed = got == 0 || (errno != EAGAIN && errno != EINTR);
    if (localClosed) sendFrame(CLOSE, nullptr, 0);
}

void Bridge::writeWeb() {
    if (!toWeb.size() || web.writeNeeds) return;
    long sent = web.write(toWeb.data(), toWeb.size());
    if (sent > 0) toWeb.drop(size_t(sent));
    if (sent < 0) toWeb = {}; // the web server has closed; what it sent before is still read
}

void Bridge::writeLocal() {
    if (!toLocal.size() || !localWritable) return;
    ssize_t sent = send(local, toLocal.data(), toLocal.size(), MSG_DONTWAIT | MSG_NOSIGNAL);
    localWritable = sent > 0 || errno == EINTR;
    if (sent > 0) toLocal.drop(size_t(sent));
    else if (errno != EAGAIN && errno != EINTR) toLocal = {}; // the session has hung up
}

// ---- opening the route ----

// Some networks answer in place of every server until the user has signed in to them: with a redirection to another
// host, with the status for this case, or with a page of their own.
static bool wantsSignIn(const std::string& header, const std::string& host) {
    const std::string text = lowerAscii(header), mark = "\r\nlocation:";
    const size_t at = text.find(mark);
    const std::string line = at == std::string::npos ? "" : text.substr(at + mark.size());
    const std::string there = U(webHost(W(trim(line.substr(0, line.find('\r'))))));
    const std::string status = text.substr(std::min(text.size(), text.find(' ') + 1), 3);
    return status == "511" || status == "200" || (status[0] == '3' && !there.empty() && there != lowerAscii(host));
}

// True if a network answers in unencrypted HTTP. The handshake has read its first letters as the head of a TLS record.
static bool speaksClearHttp(int socket) {
    char next[2] = {};
    return recv(socket, next, sizeof next, MSG_DONTWAIT) == sizeof next && next[0] == '1' && next[1] == '.';
}

int Net::wsBridge(std::string& error, int& wire) {
    webVerified = mayNeedSignIn = false;
    if (!webCtx) webCtx = newTlsContext(TLS1_2_VERSION);
    int connected = dialPort(webPort, CONNECT_MS, error);
    if (connected < 0) {
        if (error != UNRESOLVED) error = "no answer";
        return -1;
    }
    useSocket(connected);
    TlsStream web;
    error = web.open(webCtx, connected, host.c_str(), ANSWER_MS) ? "" : tlsError();
    if (error.empty()) {
        std::string answer;
        webVerified = systemVouches(web.tls, host);
        error = upgrade(web, host, answer);
        // A server that the system or the pin knows is no sign-in page.
        mayNeedSignIn = !webVerified && certFp(web.tls) != knownFp() && wantsSignIn(answer, host);
    } else {
        mayNeedSignIn = speaksClearHttp(connected);
    }
    useSocket(-1);
    int ends[2];
    if (error.empty() && socketpair(AF_UNIX, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0, ends))
        error = "local socket error";
    if (!error.empty()) {
        web.close();
        return -1;
    }
    wire = fcntl(connected, F_DUPFD_CLOEXEC, 0);
    setsockopt(ends[0], SOL_SOCKET, SO_SNDBUF, &MOST_WAITING, sizeof MOST_WAITING);
    // The bridge may outlive the session and even the client, so it knows nothing but its two sockets.
    std::thread([web, local = ends[1]] { Bridge(web, local).run(); }).detach();
    return ends[0];
}
