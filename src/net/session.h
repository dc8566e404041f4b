// The connection to the service: finding a route, checking who answers, the queues both ways, coming back after a loss.
// Called by everyone who sends (g_net.send), the shell that starts and stops it, the window that drains `incoming`. The
// network thread runs it; send, sendBulk and sendVoice may be called from any thread.
#pragma once
#include <atomic>
#include <condition_variable>
#include <cstdint>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <thread>

#include <netinet/in.h>
#include <sys/socket.h>

#include "net/packet.h"

struct ssl_st; // SSL and SSL_CTX; only net/ and voice/ know OpenSSL
struct ssl_ctx_st;
struct Line;
struct TlsStream;

// What a deployment of the service sets, and what the client says about itself. The address is a reserved name until
// there is a public service; --server takes its place.
inline const char* const SERVICE_HOST = "quorvel.example";
inline const int SERVICE_PORT = 47555;
inline const char* const SERVICE_WEB = "quorvel.example"; // host name of invite links, without a scheme
// Where GIF addresses of the service's two providers point to. The second one numbers its media hosts too: "media1..."
inline const char* const GIF_MEDIA_A = "static.clips.test";
inline const char* const GIF_MEDIA_B = "media.gifs.test";
inline const char* const GIF_IMAGES_B = "i.gifs.test";
inline const char* const CLIENT_NAME = "Quorvel/2.0";
inline const int CLIENT_BUILD = 44;
inline const char* const CLIENT_OS = "mac"; // the one value that the service is known to accept

// The program's first call into OpenSSL. Otherwise exit tears the library down while the WebSocket route still uses it.
void initTls();

enum NetState { NET_DOWN = 0, NET_CONNECTING = 1, NET_UP = 2 };

struct Net {
    Net();
    ~Net(); // after stop

    // ---- for every thread ----

    // Without a connection, or before its "hello", a packet is dropped. What waits when it is lost is not sent again.
    void send(const Pkt& p);
    void sendBulk(const Pkt& p);  // upload chunks and screen frames: leave when nothing else waits
    void sendVoice(const Pkt& p); // leaves first; only the ten newest wait

    std::atomic<int> state{NET_DOWN};
    std::atomic<int> connects{0};          // connections since the start: tells a new one from the old
    std::atomic<int> pingMs{-1};           // round trip, -1 until measured
    std::atomic<uint32_t> answeredPing{0}; // when the newest ping left that has been answered, 0 for none
    std::atomic<bool> silent{false};       // the service should have answered long ago; it may yet
    std::atomic<bool> hungUp{false};       // the last connection ended without having been silent
    std::atomic<long long> queuedBytes{0}; // waiting in the normal and bulk queues; senders pace themselves by it

    bool answers() const { return state == NET_UP && !silent; } // what people are told

    // What was asked before this moment has been answered, or never will be. It is the present one, unless answers are
    // still under way, behind a picture perhaps: whoever counts the seconds without one counts up to here.
    uint32_t answeredUpTo() const;

    // ---- for the UI thread ----

    void start();                       // once, after `filter` is set and the main window exists
    void stop();                        // returns within a second, whatever the other side does
    void retryNow();                    // ends a pause or a hold and dials
    void answerFingerprint(bool trust); // the user's answer to WM_QV_VERIFY; a refusal holds the connection
    void forgetFingerprint();           // the next server is a stranger again

    std::string statusText();                  // for the start screens; empty while connected
    std::string fingerprintAsked();            // what answerFingerprint is about; empty when nothing is asked any more
    std::deque<Pkt> takeIncoming();            // all packets that wait, in order
    socklen_t peer(sockaddr_storage& address); // where the session leads; 0 when unknown

    std::string host = SERVICE_HOST; // set before start
    int port = SERVICE_PORT;
    int webPort = 443;                // of the WebSocket route; also tried directly
    std::function<bool(Pkt&)> filter; // runs on the network thread; true: consumed there
    // These run on the sender's thread, for whatever goes through send().
    std::function<bool(const Pkt&)> repeats; // true: it has just been asked for, and is not sent again
    std::function<void(const Pkt&)> sent;    // what has been taken, and upload chunks
    std::atomic<bool> hold{false};           // no dialling until retryNow

    // ---- screen sharing paces itself by these ----

    void svAcked(unsigned long long total); // the other side has `total` bytes of my screen

    struct SvMark {
        uint32_t tick;
        unsigned long long total;
    };
    std::atomic<bool> svAckOn{false};
    std::atomic<long long> svRecvBytes{0};
    std::mutex svMx;           // guards the rest of this block
    std::deque<SvMark> svSent; // when each frame was queued, with the running total up to it
    unsigned long long svTotal = 0;
    uint32_t rttMin = 0, rttPrevMin = 0; // shortest round trip of this and the previous 10 s, 0 for none
    uint32_t rttWindowAt = 0;

    // ---- inside: the network thread ----

    void run();
    void session(); // one connection, from dialling to its end

    // Routes: a port, or -1 for the WebSocket route. The caller owns what they hand out.
    bool dialTls(Line& line, std::string& error);
    int dialPort(int port, int timeoutMs, std::string& error);
    static constexpr const char* UNRESOLVED = "Can't resolve the server address."; // the error that ends a dial at once
    int wsBridge(std::string& error, int& wire); // the local end of a stream that travels over port 443
    void rememberRoute(int used); // once it has carried a packet: the web server may have the same certificate

    // Beside a line that has fallen silent, a thread looks for the next one. Whichever answers first goes on.
    void seekLine();
    void stopSeeking();
    bool mayDial() const { return !stopping && !healed; }
    void interruptDialling();

    // Who answers. A certificate alone proves nothing, since web servers may show the service's own, and some networks
    // answer in everyone's place: the service is who speaks its protocol. The pin is one line of known_server.txt.
    enum Peer { NO_SERVICE, STRANGER, SERVICE };
    Peer whoAnswers(TlsStream& stream, int route, int patienceMs);
    static std::string certFp(ssl_st* tls);
    std::string knownFp();
    void storeFp(const std::string& fingerprint);
    bool askUser(const std::string& fingerprint, int route); // waits for answerFingerprint
    bool stillAnswers(const std::string& fingerprint, int route);

    void wake();                                                // ends the network thread's poll
    bool enqueue(std::deque<std::string>& queue, const Pkt& p); // false: there is no connection for it
    bool takeFrame(std::string& frame);                         // the next to leave
    void clearQueues();
    void deliver(Pkt& p);       // to the filter, else to the UI thread
    unsigned rest(unsigned ms); // between two attempts; gives the length of the next rest
    void useSocket(int socket); // the one that dialling waits for, so that others can shut it down; -1 for none
    void setStatus(const std::string& text);
    void setState(int value);           // and tells the main window
    static void post(unsigned message); // to the main window, when there is one

    // Each mutex guards the members beside it; no two are held at once.
    std::mutex peerMx;
    sockaddr_storage peerAddr{};
    socklen_t peerLen = 0;

    std::mutex statusMx;
    std::string status;

    std::mutex sendMx;
    std::deque<std::string> normalQ, bulkQ, voiceQ; // whole frames
    bool ungreeted = false;                         // this connection has not had its "hello"

    std::mutex inMx;
    std::deque<Pkt> incoming;
    std::atomic<size_t> incomingBytes{0}; // nothing is read while they are many

    std::mutex verifyMx;
    std::condition_variable verifyCv;
    int verifyDecision = -1; // -1 pending, 0 refused, 1 trusted
    std::string verifyFp;

    std::mutex waitMx;
    std::condition_variable waitCv;
    bool wakeNow = false;

    std::mutex socketMx;
    int socketInUse = -1;

    std::atomic<bool> stopping{false};
    int wakeRecv = -1, wakeSend = -1; // a datagram to ourselves ends a poll
    sockaddr_in wakeAddr{};
    ssl_ctx_st* tlsCtx = nullptr;
    ssl_ctx_st* webCtx = nullptr;
    bool webVerified = false;  // the system vouches for the WebSocket route's outer server
    bool portal = false;       // the web port's last answer may be a network's that wants one to sign in to it first
    std::atomic<int> route{0}; // that worked last: 0 none
    bool routeLoaded = false;
    bool patient = false;                          // the last round of dialling has failed: the way may be a long one
    std::atomic<bool> healed{false}, found{false}; // the silent line has spoken; the next one is there
    std::atomic<uint32_t> uploadedAt{0};           // when a piece of an upload left that begins anew on another line
    const std::unique_ptr<Line> next;
    std::thread thread, seeker;
};

extern Net g_net;
