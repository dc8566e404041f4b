// The connection to the service: finds a route, checks who answers, queues packets in both directions, reconnects.
// Called by all code that sends (g_net.send), by app/start, and by the dispatcher, which takes the incoming packets.
// Runs on the network thread; send, sendBulk and sendVoice may be called from any thread.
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

struct ssl_st; // SSL and SSL_CTX; only net/ and voice/ use OpenSSL
struct ssl_ctx_st;
struct Line;
struct TlsStream;

// Settings for each deployment of the service, and what the client says about itself. The address is a reserved name
// until there is a public service; --server replaces it.
inline const char* const SERVICE_HOST = "quorvel.example";
inline const int SERVICE_PORT = 47555;
inline const char* const SERVICE_WEB = "quorvel.example"; // host name of invite links, without a scheme
// Hosts of GIFs from the service's two providers. The second one also numbers its media hosts: "media1..."
inline const char* const GIF_MEDIA_A = "static.clips.test";
inline const char* const GIF_MEDIA_B = "media.gifs.test";
inline const char* const GIF_IMAGES_B = "i.gifs.test";
inline const char* const CLIENT_NAME = "Quorvel/2.0";
inline const int CLIENT_BUILD = 44;
inline const char* const CLIENT_OS = "mac"; // the one value that the service is known to accept

// Must be the program's first call into OpenSSL, or exit would clean the library up while the WebSocket route uses it.
void initTls();

enum NetState { NET_DOWN = 0, NET_CONNECTING = 1, NET_UP = 2 };

struct Net {
    Net();
    ~Net(); // call stop() first

    // ---- for any thread ----

    // Drops the packet without a connection, or before its "hello". Packets that wait when it is lost are dropped, too.
    void send(const Pkt& p);
    void sendBulk(const Pkt& p);  // for upload chunks and screen frames: sent only when nothing else waits
    void sendVoice(const Pkt& p); // sent first; only the ten newest packets wait

    std::atomic<int> state{NET_DOWN};
    std::atomic<int> connects{0};          // number of connections since the start; identifies the current one
    std::atomic<int> pingMs{-1};           // round-trip time, -1 until measured
    std::atomic<uint32_t> answeredPing{0}; // tick of the newest answered ping, at first of the connection; 0 for none
    std::atomic<bool> silent{false};       // an answer is overdue, but the connection may recover
    std::atomic<long long> queuedBytes{0}; // waiting in the normal and bulk queues; senders wait while there are many

    bool answers() const { return state == NET_UP && !silent; } // what the user is told

    // All requests sent before this tick have been answered, or never will be. Usually this is now, but less while
    // answers are delayed, for example behind a picture. Timeouts for answers must count up to this tick.
    uint32_t answeredUpTo() const;

    // ---- for the UI thread ----

    void start();                       // once, after `filter` is set and the main window exists
    void stop();                        // returns within a second, whatever the other side does
    void retryNow();                    // ends a pause or a hold, and connects immediately
    void answerFingerprint(bool trust); // the user's answer to WM_QV_VERIFY; after a refusal the client doesn't connect
    void forgetFingerprint();           // the next server counts as unknown

    std::string statusText();       // for the start screens; empty while connected
    std::string fingerprintAsked(); // the fingerprint that the user is asked about; empty if there is no question
    std::deque<Pkt> takeIncoming(); // all packets that wait, in order
    socklen_t peer(sockaddr_storage& address); // address of the connected server; returns its length, 0 if unknown

    std::string host = SERVICE_HOST; // set before start()
    int port = SERVICE_PORT;
    int webPort = 443;                // port of the WebSocket route; a direct connection to it is tried, too
    std::function<bool(Pkt&)> filter; // runs on the network thread; returns true if it has handled the packet
    // send() calls these on its caller's thread.
    std::function<bool(const Pkt&)> repeats; // true: the same was requested just before, so the packet is not sent
    std::function<void(const Pkt&)> sent;    // called after queueing a packet; sendBulk calls it for upload chunks
    std::atomic<bool> hold{false};           // the user distrusts the server: doesn't connect until retryNow()

    // ---- measurements that pace screen sharing ----

    void svAcked(unsigned long long total); // the other side has received `total` bytes of my screen

    struct SvMark {
        uint32_t tick;
        unsigned long long total;
    };
    std::atomic<bool> svAckOn{false};      // this service passes on acknowledgements of frames ("sack")
    std::atomic<long long> svRecvBytes{0}; // of the screen that I watch, on this connection
    std::mutex svMx;                       // guards the rest of this block
    std::deque<SvMark> svSent;             // when each frame was queued, and the number of bytes up to its end
    unsigned long long svTotal = 0;
    uint32_t rttMin = 0, rttPrevMin = 0; // shortest round trip of this and the previous 10 s; 0 for none
    uint32_t rttWindowAt = 0;

    // ---- internal, for the network thread ----

    void run();
    void session(); // one connection, from dialling to its end

    // A route is a port, or -1 for the WebSocket route. The caller owns the sockets and lines that these return.
    bool dialTls(Line& line, std::string& error);
    int dialPort(int port, int timeoutMs, std::string& error);
    static constexpr const char* UNRESOLVED = "Can't resolve the server address."; // other routes would fail, too
    int wsBridge(std::string& error, int& wire); // returns the local end of a stream that travels over port 443
    void rememberRoute(int used); // only once a packet has arrived: a web server may have the same certificate

    // While the connection is silent, a thread looks for another one. The first one to answer is used.
    void seekLine();
    void stopSeeking();
    bool mayDial() const { return !stopping && !seekingOver; }
    void interruptDialling();

    // Find out who answers. A certificate proves nothing: web servers may use the service's own, and some networks
    // answer in place of others. Only the service speaks its protocol. The pin is stored in known_server.txt.
    enum Peer { NO_SERVICE, STRANGER, SERVICE }; // STRANGER: the protocol is right, but not the certificate
    Peer whoAnswers(TlsStream& stream, int route, int patienceMs);
    static std::string certFp(ssl_st* tls);
    std::string knownFp();
    void storeFp(const std::string& fingerprint);
    bool askUser(const std::string& fingerprint, int route); // waits for answerFingerprint
    bool stillAnswers(const std::string& fingerprint, int route);

    void wake();                                                // interrupts the network thread's poll
    bool enqueue(std::deque<std::string>& queue, const Pkt& p); // returns false if there is no connection
    bool takeFrame(std::string& frame);                         // takes the next frame to send
    void clearQueues();
    void deliver(Pkt& p);       // to the filter, or else to the UI thread
    unsigned rest(unsigned ms); // pauses between two attempts; returns the length of the next pause
    void useSocket(int socket); // lets other threads shut down the socket that dialling waits for; -1 for none
    void setStatus(const std::string& text);
    void setState(int value);           // also tells the main window
    static void post(unsigned message); // posts to the main window, if it exists

    // Each mutex guards the members below it. No two are locked at the same time.
    std::mutex peerMx;
    sockaddr_storage peerAddr{};
    socklen_t peerLen = 0;

    std::mutex statusMx;
    std::string status;

    std::mutex sendMx;
    std::deque<std::string> normalQ, bulkQ, voiceQ; // encoded frames
    bool awaitsHello = false;                       // the UI thread has not sent "hello" on this connection yet

    std::mutex inMx;
    std::deque<Pkt> incoming;
    std::atomic<size_t> incomingBytes{0}; // while there are too many, nothing is read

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
    int wakeRecv = -1, wakeSend = -1; // for a datagram to ourselves, which interrupts poll
    sockaddr_in wakeAddr{};
    ssl_ctx_st* tlsCtx = nullptr;
    ssl_ctx_st* webCtx = nullptr;
    bool webVerified = false;   // the system trusts the certificate of the WebSocket route's web server
    bool mayNeedSignIn = false; // the web port's last answer may be from a network that wants a sign-in first
    std::atomic<int> route{0};  // the route that worked last; 0 for none
    bool routeLoaded = false;
    bool lastRoundFailed = false;                           // then the next round waits longer for answers
    std::atomic<bool> seekingOver{false}, nextFound{false}; // stops the search for another connection; has found one
    std::atomic<uint32_t> uploadedAt{0};                    // tick of the last upload piece, or 0
    const std::unique_ptr<Line> nextLine;                   // a connection found while the current one is silent
    std::thread thread, seeker;
};

extern Net g_net;
