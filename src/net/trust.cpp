// Checks who answers: compares the fingerprint of the certificate with the pin, and renews the pin.
#include <openssl/ssl.h>
#include <openssl/x509.h>

#include "base/diskwork.h"
#include "base/mainwindow.h"
#include "base/text.h"
#include "net/session.h"
#include "net/tls.h"
#include "net/trust.h"
#include "platform/platform.h"

static std::wstring pinFile() { return appDir() + L"\\known_server.txt"; }

// A pin that couldn't be saved is valid until the program ends. Otherwise every new connection would ask the user
// again, and accept any server as the first one.
static std::mutex unsavedMx;
static std::string unsavedPin;
static std::atomic<bool> failureUntold{false};

bool takePinFailure() { return failureUntold.exchange(false); }

std::string Net::certFp(ssl_st* tls) {
    X509* certificate = SSL_get1_peer_certificate(tls);
    unsigned char digest[32];
    bool made = certificate && X509_digest(certificate, EVP_sha256(), digest, nullptr) == 1;
    X509_free(certificate);
    if (!made) return {};
    std::string text;
    for (unsigned char byte : digest) {
        char pair[4];
        snprintf(pair, sizeof pair, "%02X:", byte);
        text += pair;
    }
    text.pop_back();
    return text;
}

std::string Net::knownFp() {
    std::string text, key = host + ":" + std::to_string(port) + " ";
    readFile(pinFile(), text);
    std::lock_guard lock(unsavedMx);
    for (const std::string& line : splitOn(unsavedPin + text, '\n')) // the unsaved one is newer
        if (line.starts_with(key)) return trim(line.substr(key.size()));
    return {};
}

void Net::storeFp(const std::string& fingerprint) {
    std::string line = host + ":" + std::to_string(port) + " " + fingerprint + "\n";
    bool saved = writeFile(pinFile(), line);
    std::lock_guard lock(unsavedMx);
    unsavedPin = saved ? "" : line;
    failureUntold = !saved;
}

void finishPin() {
    std::lock_guard lock(unsavedMx);
    if (!unsavedPin.empty()) onDisk([pin = unsavedPin] { return writeFile(pinFile(), pin); });
}

void Net::forgetFingerprint() {
    DeleteFileW(pinFile().c_str());
    std::lock_guard lock(unsavedMx);
    unsavedPin.clear();
}

// Sends a ping and looks at the beginning of the answer, which the session reads later. A frame begins with a zero
// byte, and no text does. HTTP/2 does, too, but has a zero where our frames have the length of their type.
static bool speaksOurProtocol(TlsStream& stream, int patienceMs) {
    const ULONGLONG deadline = GetTickCount64() + patienceMs;
    // Contains the end of an HTTP request, because a web server would wait for it.
    const Pkt ping = Pkt("ping").s("t", (long long)GetTickCount()).s("web", "\r\n\r\n");
    char head[5] = {};
    if (!stream.say(encode(ping), deadline)) return false;
    long got;
    while ((got = stream.peek(head, sizeof head)) == 0 && stream.await(deadline)) {}
    return got > 0 && !head[0] && (got < long(sizeof head) || head[4]);
}

// In two cases the protocol needs no check: the known certificate at the service's own port, and the WebSocket route
// through a web server that the system trusts. The latter may also bring a new certificate.
Net::Peer Net::whoAnswers(TlsStream& stream, int route, int patienceMs) {
    const std::string seen = certFp(stream.tls), pin = knownFp();
    if (seen.empty()) return NO_SERVICE;
    const bool known = seen == pin, vouched = route < 0 && webVerified; // below 0: the WebSocket route
    if (vouched && !known) storeFp(seen);
    // The service accepts no other packet, such as the ping of speaksOurProtocol(), before this one.
    const Pkt hello = Pkt("hello").s("client", CLIENT_NAME).s("ver", CLIENT_BUILD).s("os", CLIENT_OS);
    if (!stream.say(encode(hello), GetTickCount64() + patienceMs)) return NO_SERVICE;
    if (vouched || (known && route == port && port != webPort)) return SERVICE;
    if (!speaksOurProtocol(stream, patienceMs)) return NO_SERVICE;
    if (known) return SERVICE;
    // The user can't recognize the built-in service's certificate, so only the WebSocket route may confirm a new one.
    // There is no question either while a silent connection is replaced (NET_UP): its server was known.
    const bool mayAsk = pin.empty() && host != SERVICE_HOST && state != NET_UP;
    if (!mayAsk || !askUser(seen, route)) return STRANGER;
    storeFp(seen);
    return SERVICE;
}

// While the question is open, looks whether the same server still answers there, and withdraws the question if not.
bool Net::askUser(const std::string& fingerprint, int route) {
    constexpr std::chrono::seconds BETWEEN_LOOKS(5);
    {
        std::lock_guard lock(verifyMx);
        verifyFp = fingerprint;
        verifyDecision = -1; // no answer yet; later 1 if the user trusts the server
    }
    post(WM_QV_VERIFY);
    std::unique_lock lock(verifyMx);
    while (!verifyCv.wait_for(lock, BETWEEN_LOOKS, [this] { return verifyDecision != -1 || stopping; })) {
        lock.unlock();
        const bool there = route < 0 || stillAnswers(fingerprint, route); // which can only look at ports
        lock.lock();
        if (there || verifyDecision != -1) continue;
        verifyFp.clear();
        post(WM_QV_VERIFY);
        return false;
    }
    return verifyDecision == 1;
}

// Returns false if another server answers now: then it may have been the network that answered before.
bool Net::stillAnswers(const std::string& fingerprint, int route) {
    constexpr int PATIENCE_MS = 3000;
    std::string error;
    const int socket = dialPort(route, PATIENCE_MS, error);
    if (socket < 0) return true;
    useSocket(socket);
    TlsStream stream;
    const bool other = stream.open(tlsCtx, socket, "quorvel-app", PATIENCE_MS) && certFp(stream.tls) != fingerprint;
    useSocket(-1);
    stream.close();
    return !other;
}

std::string Net::fingerprintAsked() {
    std::lock_guard lock(verifyMx);
    return verifyFp;
}

void Net::answerFingerprint(bool trust) {
    if (!trust) {
        // This is newer than a "Try again" that was pressed before the question appeared.
        std::lock_guard lock(waitMx);
        hold = true;
        wakeNow = false;
    }
    std::lock_guard lock(verifyMx);
    verifyDecision = trust;
    verifyCv.notify_all();
}
