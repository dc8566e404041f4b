// The connection at work: sends and receives packets, keeps the connection alive, and reconnects after a loss.
#include "net/session.h"

#include <netinet/tcp.h>
#include <poll.h>
#include <pthread.h>
#include <unistd.h>

#include <random>

#include "base/mainwindow.h"
#include "net/line.h"
#include "net/trip.h"
#include "platform/platform.h"

Net g_net;

static const size_t MAX_FRAME = 16 << 20;
static const size_t MAX_VOICE = 10;         // packets: a slow connection drops old voice instead of delaying new voice
static const size_t MAX_INCOMING = 8 << 20; // bytes that may wait for the UI thread
static const DWORD PING_MS = 5000, SILENCE_MS = 75000, STALL_MS = 20000, GOODBYE_MS = 250;
static const DWORD CHECK_MS = 1000, UNUSUAL_MS = 8500, OVERDUE_MS = 3500, OVERDUE_AWAKE_MS = 1000; // see overdue()
static const long long NAP_MS = 2000; // a shorter sleep of the computer doesn't matter
static const DWORD FIRST_REST_MS = 1000, LONGEST_REST_MS = 15000, STEADY_MS = 30000;
static const DWORD SEEK_REST_MS = 2000; // short, because the silent connection ends before there are many attempts

void initTls() { OPENSSL_init_ssl(OPENSSL_INIT_NO_ATEXIT, nullptr); }

// ---- start and end ----

Net::Net() : nextLine(std::make_unique<Line>()) {}

void Net::start() {
    wakeRecv = socket(AF_INET, SOCK_DGRAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
    wakeSend = socket(AF_INET, SOCK_DGRAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
    wakeAddr.sin_family = AF_INET;
    wakeAddr.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof wakeAddr;
    bind(wakeRecv, (sockaddr*)&wakeAddr, size);
    getsockname(wakeRecv, (sockaddr*)&wakeAddr, &size);
    thread = std::thread([this] {
        pthread_setname_np(pthread_self(), "network");
        run();
    });
}

void Net::stop() {
    stopping = true;
    wake();
    interruptDialling();
    {
        std::lock_guard lock(verifyMx);
        verifyDecision = 0; // ends askUser()
        verifyCv.notify_all();
    }
    if (thread.joinable()) thread.join();
}

void Net::interruptDialling() {
    {
        std::lock_guard lock(socketMx);
        if (socketInUse >= 0) shutdown(socketInUse, SHUT_RDWR); // what waits for it then fails
    }
    std::lock_guard lock(waitMx);
    waitCv.notify_all(); // ends rest()
}

Net::~Net() {
    if (wakeRecv >= 0) close(wakeRecv);
    if (wakeSend >= 0) close(wakeSend);
    SSL_CTX_free(tlsCtx);
    SSL_CTX_free(webCtx);
}

void Net::run() {
    DWORD pause = FIRST_REST_MS;
    while (!stopping) {
        setState(NET_CONNECTING);
        DWORD began = GetTickCount();
        session();
        setState(NET_DOWN);
        if (GetTickCount() - began > STEADY_MS) pause = FIRST_REST_MS; // this was no quick failure
        if (!*nextLine) pause = rest(pause); // else session() continues immediately with the connection that was found
    }
    nextLine->close();
}

// The length is random: after an outage of the service, not all clients come back at the same moment.
unsigned Net::rest(unsigned ms) {
    const std::string addresses = networkAddresses();
    const long long slept = sleptMs();
    const ULONGLONG until = GetTickCount64() + ms / 2 + std::random_device()() % ms;
    std::unique_lock lock(waitMx);
    while (!wakeNow && mayDial() && (hold || GetTickCount64() < until)) {
        waitCv.wait_for(lock, std::chrono::milliseconds(std::min(until - GetTickCount64(), ULONGLONG(CHECK_MS / 2))));
        // In another network, or after a sleep, the next attempt may succeed.
        wakeNow |= !hold && (networkAddresses() != addresses || sleptMs() > slept + NAP_MS);
    }
    DWORD next = wakeNow ? FIRST_REST_MS : std::min(ms * 2, LONGEST_REST_MS);
    wakeNow = false;
    return next;
}

void Net::retryNow() {
    std::lock_guard lock(waitMx);
    hold = false;
    wakeNow = true;
    waitCv.notify_all();
}

// ---- state for other threads ----

void Net::post(unsigned message) {
    if (g_hwnd) PostMessageW(g_hwnd, message, 0, 0);
}

void Net::setState(int value) {
    state = value;
    post(WM_QV_CONNECTION);
}

void Net::setStatus(const std::string& text) {
    std::lock_guard lock(statusMx);
    status = text;
}

std::string Net::statusText() {
    std::lock_guard lock(statusMx);
    return status;
}

socklen_t Net::peer(sockaddr_storage& address) {
    std::lock_guard lock(peerMx);
    address = peerAddr;
    return peerLen;
}

// The service answers in order. So when a ping is answered, all requests sent before it have been answered.
uint32_t Net::answeredUpTo() const {
    constexpr DWORD LATE_MS = 1000, NEVER_MS = 180'000; // a service that needs more answers no pings at all
    const DWORD now = GetTickCount(), answered = answeredPing, ago = now - answered;
    return answers() && answered && ago > PING_MS + LATE_MS && ago < NEVER_MS ? answered : now;
}

std::deque<Pkt> Net::takeIncoming() {
    std::lock_guard lock(inMx);
    if (incomingBytes.exchange(0) > MAX_INCOMING) wake(); // the network thread has stopped reading
    return std::exchange(incoming, {});
}

// ---- sending ----

void Net::send(const Pkt& p) {
    if (repeats && repeats(p)) return;
    if (enqueue(normalQ, p) && sent) sent(p);
}
void Net::sendVoice(const Pkt& p) { enqueue(voiceQ, p); }

void Net::sendBulk(const Pkt& p) {
    // A frame of my shared screen, with its data in "d": svAcked() measures how long it takes.
    if (state == NET_UP && svAckOn && p.type == "sv" && !p.records.empty() && p.records[0].count("d")) {
        std::lock_guard lock(svMx);
        svTotal += p.records[0].at("d").size();
        svSent.push_back({GetTickCount(), svTotal});
    }
    if (!enqueue(bulkQ, p) || p.type != "upload_chunk") return;
    uploadedAt = GetTickCount();
    if (sent) sent(p);
}

bool Net::enqueue(std::deque<std::string>& queue, const Pkt& p) {
    if (state != NET_UP) return false;
    std::string frame = encode(p);
    {
        std::lock_guard lock(sendMx);
        if (state != NET_UP) return false; // lost meanwhile: the next connection must not begin with this packet
        // Dialling has sent it already, because the answer shows who is there.
        if (p.type == "hello") {
            awaitsHello = false;
            return true;
        }
        if (awaitsHello && p.type != "ping") return false; // so far only keepAlive() knows this connection
        if (&queue != &voiceQ) queuedBytes += (long long)frame.size();
        queue.push_back(std::move(frame));
        if (voiceQ.size() > MAX_VOICE) voiceQ.pop_front();
    }
    wake();
    return true;
}

bool Net::takeFrame(std::string& frame) {
    std::lock_guard lock(sendMx);
    for (std::deque<std::string>* queue : {&voiceQ, &normalQ, &bulkQ}) {
        if (queue->empty()) continue;
        frame = std::move(queue->front());
        queue->pop_front();
        if (queue != &voiceQ) queuedBytes -= (long long)frame.size();
        return true;
    }
    return false;
}

void Net::clearQueues() {
    {
        std::lock_guard lock(sendMx);
        for (std::deque<std::string>* queue : {&voiceQ, &normalQ, &bulkQ}) queue->clear();
        queuedBytes = 0;
        awaitsHello = false;
    }
    std::lock_guard lock(svMx);
    svSent.clear();
    svTotal = 0;
    rttMin = rttPrevMin = 0;
    svRecvBytes = 0;
    svAckOn = false;
}

void Net::wake() { sendto(wakeSend, "\1", 1, 0, (sockaddr*)&wakeAddr, sizeof wakeAddr); }

void Net::svAcked(unsigned long long total) {
    std::lock_guard lock(svMx);
    DWORD now = GetTickCount(), sent = 0;
    if (svSent.empty() || svSent.front().total > total) return;
    for (; !svSent.empty() && svSent.front().total <= total; svSent.pop_front()) sent = svSent.front().tick;
    DWORD trip = std::max(now - sent, DWORD(1)); // 0 would mean that there is none
    if (now - rttWindowAt > 10000) {
        rttPrevMin = rttMin;
        rttWindowAt = now;
        rttMin = trip;
    } else if (!rttMin || rttMin > trip) {
        rttMin = trip;
    }
}

// ---- one connection ----

namespace {

// Reads and writes frames in pieces, as the socket allows, so that neither direction waits for the other.
class Link {
public:
    Link(Net& net, Line& line) : net(net), line(line), stream(line.stream) {}
    void run(); // returns when the connection is over

private:
    bool incomingIsFull() const { return net.incomingBytes > MAX_INCOMING; } // then nothing is read
    bool wait();
    bool receive();
    bool transmit();
    bool keepAlive();
    void heard();
    bool overdue(DWORD now) const;
    bool getsMoreTime(DWORD now);
    void setSilent(bool on);
    void sayGoodbye();

    Net& net;
    Line& line;
    TlsStream& stream;
    std::string in = std::string(4, 0), out; // the length of a frame, then its body; a whole frame
    size_t inAt = 0, outAt = 0;
    bool inBody = false;
    bool cannotSend = false; // the service accepts no more data; what it said last, perhaps the reason, is still read
    bool progressed = true;  // something was read or written since the last wait, so there may be more
    DWORD heardAt = GetTickCount(), sentAt = heardAt;
    DWORD pingAt = heardAt - 4000; // early, because the first ping measures the round trip
    DWORD unansweredSince = 0;     // tick of the first ping since the service was last heard; 0 for none
    DWORD nextFoundAt = 0;         // tick at which another connection was found while this one is silent; 0 for none
    DWORD checkedAt = heardAt - CHECK_MS;
    long long slept = sleptMs();
    bool awoke = false; // the computer has slept, and the service was not heard since
};

} // namespace

void Link::run() {
    // Receives before it sends, or answers would wait behind an upload.
    while (!net.stopping && wait() && receive() && transmit() && keepAlive()) {}
    if (!net.stopping) return;
    // Packets that were queued before quitting are still sent, as far as the socket accepts them immediately.
    do { progressed = false; } while (transmit() && progressed);
    if (!cannotSend) sayGoodbye();
}

// Closing a socket with unread answers resets the connection, and the service loses what it has not read by then. So
// the client only stops sending, and reads until the service hangs up.
void Link::sayGoodbye() {
    SSL_shutdown(stream.tls);
    shutdown(stream.socket, SHUT_WR);
    const ULONGLONG deadline = GetTickCount64() + GOODBYE_MS;
    pollfd answer{stream.socket, POLLIN, 0};
    char bytes[4096];
    for (long long left; (left = (long long)(deadline - GetTickCount64())) > 0;)
        if (poll(&answer, 1, int(left)) <= 0 || recv(stream.socket, bytes, sizeof bytes, 0) <= 0) return;
}

bool Link::wait() {
    short needs = short((incomingIsFull() ? 0 : stream.readNeeds) | stream.writeNeeds);
    // If no events are wanted, poll would still report a hang-up, again and again: -1 leaves the socket out.
    pollfd wanted[] = {{needs ? stream.socket : -1, needs, 0}, {net.wakeRecv, POLLIN, 0}};
    const DWORD now = GetTickCount();
    const int limit =
        progressed ? 0 : std::max(0, std::min(int(pingAt + PING_MS - now), int(checkedAt + CHECK_MS - now)));
    progressed = false;
    if (!limit && !stream.readNeeds && !stream.writeNeeds) return true; // poll could report nothing new
    if (poll(wanted, 2, limit) < 0) return errno == EINTR;
    char bytes[64];
    if (wanted[1].revents)
        while (recv(net.wakeRecv, bytes, sizeof bytes, 0) > 0) {}
    stream.polled(wanted[0].revents);
    return true;
}

// Reads one frame at most, so that sending gets its turn.
bool Link::receive() {
    if (incomingIsFull()) {
        heard(); // the service is not silent: we don't read
        return true;
    }
    while (!stream.readNeeds) {
        long got = stream.read(in.data() + inAt, in.size() - inAt);
        if (got < 0) return false;
        if (!got) break;
        progressed = true;
        heard();
        inAt += size_t(got);
        if (inAt < in.size()) continue;
        inAt = 0;
        inBody = !inBody;
        if (inBody) {
            size_t size = 0;
            for (char byte : in) size = size << 8 | (unsigned char)byte;
            if (!size || size > MAX_FRAME) return false;
            in.resize(size);
            continue;
        }
        std::string body = std::exchange(in, std::string(4, 0));
        Pkt p;
        if (!decode(body, p)) return false;
        net.rememberRoute(line.route);
        net.deliver(p);
        break;
    }
    return true;
}

bool Link::transmit() {
    if (cannotSend) return !stream.readNeeds; // until everything that has arrived is read
    if (stream.writeNeeds) return true;
    if (outAt == out.size()) {
        outAt = 0;
        out.clear();
        if (!net.takeFrame(out)) return true;
        sentAt = GetTickCount();
    }
    long sent = stream.write(out.data() + outAt, out.size() - outAt);
    if (!sent) return true;
    progressed = true;
    cannotSend = sent < 0;
    if (cannotSend) return true;
    sentAt = GetTickCount();
    outAt += size_t(sent);
    return true;
}

void Link::heard() {
    heardAt = GetTickCount();
    unansweredSince = 0;
    awoke = false;
    if (net.silent && !goesUnheard(line.wire)) setSilent(false); // else the service doesn't get what we send
}

// Only this function decides if the connection still works.
bool Link::keepAlive() {
    const DWORD now = GetTickCount();
    if (now - checkedAt >= CHECK_MS) {
        checkedAt = now;
        if (addressGone(line.wire)) return false;
        line.repeatOften(now - heardAt > PING_MS);
        if (!net.silent && goesUnheard(line.wire)) setSilent(true);
        if (const long long all = sleptMs(); all > slept + NAP_MS) {
            slept = all;
            awoke = true;
            pingAt = now - PING_MS; // the next ping is due now
        }
    }
    if (now - pingAt >= PING_MS) {
        pingAt = now;
        if (!unansweredSince) unansweredSince = now;
        net.send(Pkt{"ping", {{{"t", std::to_string(now)}}}});
    }
    if (!net.silent && overdue(now)) setSilent(true);
    if (net.nextFound && !getsMoreTime(now)) return false; // session() continues with the one that was found
    // A frame that has stopped halfway, in either direction, ends the connection sooner than silence does.
    if (outAt < out.size() && now - sentAt > STALL_MS) return false;
    return now - heardAt <= (inBody || inAt ? STALL_MS : SILENCE_MS);
}

// An answer that is only slow doesn't count: nothing at all must have arrived for an unusual time. After a sleep, the
// service has to answer the next ping soon.
bool Link::overdue(DWORD now) const {
    if (!unansweredSince) return false;
    return awoke ? now - unansweredSince > OVERDUE_AWAKE_MS
                 : now - unansweredSince > OVERDUE_MS && now - heardAt > UNUSUAL_MS;
}

// True if this connection gets more time although another one was found: an upload would start again on that one, and
// would never end if all connections stall now and then. The additional time is as long as the silence was.
bool Link::getsMoreTime(DWORD now) {
    constexpr DWORD LONGEST_MS = 20000, PIECE_MS = 30000; // a piece may take so long on a slow connection
    if (!nextFoundAt) nextFoundAt = now;
    const DWORD uploadedAt = net.uploadedAt, latest = GetTickCount(); // it may be later than `now`
    const bool uploads = uploadedAt && latest - uploadedAt < latest - heardAt + PIECE_MS;
    return uploads && now - nextFoundAt < std::min(nextFoundAt - heardAt, LONGEST_MS);
}

void Link::setSilent(bool on) {
    nextFoundAt = 0;
    net.silent = on;
    Net::post(WM_QV_CONNECTION);
    net.stopSeeking();
    if (on) net.seeker = std::thread([&net = net] { net.seekLine(); });
    else net.nextLine->close(); // the connection that was found is not needed any more
}

void Net::seekLine() {
    pthread_setname_np(pthread_self(), "next line");
    std::string error;
    for (; mayDial(); rest(SEEK_REST_MS)) {
        if (!dialTls(*nextLine, error)) continue;
        nextFound = true;
        return wake();
    }
}

void Net::stopSeeking() {
    seekingOver = true;
    interruptDialling();
    if (seeker.joinable()) seeker.join();
    seekingOver = nextFound = false;
}

// Estimates the memory that the packet uses. Each field needs about 100 bytes more than when encoded.
static size_t weightOf(const Pkt& p) {
    size_t bytes = sizeof p + p.type.size() + p.records.size() * sizeof(Rec);
    for (const Rec& rec : p.records)
        for (const auto& [key, value] : rec) bytes += 100 + key.size() + value.size();
    return bytes;
}

void Net::deliver(Pkt& p) {
    if (filter && filter(p)) return;
    {
        std::lock_guard lock(inMx);
        incomingBytes += weightOf(p);
        incoming.push_back(std::move(p));
        if (incoming.size() > 1) return; // the UI thread knows already; more messages would delay the user's keys
    }
    post(WM_QV_PACKETS);
}

static thread_local int g_sessionSocket = -1;

std::optional<uint32_t> sessionTripMs() {
    tcp_info info{};
    socklen_t size = sizeof info;
    if (getsockopt(g_sessionSocket, IPPROTO_TCP, TCP_INFO, &info, &size)) return std::nullopt;
    return info.tcpi_rtt / 1000;
}

void Net::session() {
    clearQueues(); // again, because packets could be queued until the last connection counted as lost
    std::string error;
    Line line = std::exchange(*nextLine, {});
    if (!line && !dialTls(line, error)) return setStatus(error);
    {
        std::lock_guard lock(peerMx);
        peerLen = sizeof peerAddr;
        bool known = getpeername(line.stream.socket, (sockaddr*)&peerAddr, &peerLen) == 0;
        if (!known || peerAddr.ss_family == AF_UNIX) peerLen = 0; // the WebSocket route: only the bridge is connected
    }
    setStatus("");
    pingMs = -1;
    answeredPing = GetTickCount(); // as if answered now, because a busy service is late with the first one, too
    {
        std::lock_guard lock(sendMx);
        awaitsHello = true;
    }
    connects++;
    setState(NET_UP);
    g_sessionSocket = line.stream.socket;
    Link(*this, line).run();
    g_sessionSocket = -1;
    stopSeeking();
    silent = false;
    if (stopping) line.close();
    else line.abandon();
    clearQueues();
    setStatus("Connection lost. Reconnecting...");
}
