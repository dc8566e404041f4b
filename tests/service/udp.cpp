/*
 * Decrypts voice datagrams from clients and passes the voice to forwardVoice, which comes back
 * through forward to reach listeners by UDP. Both directions use the same layout: an 8-byte token,
 * an 8-byte counter, the encrypted text and a 16-byte tag. offer gives a session its token and
 * key, but forward uses a peer only once take has accepted a datagram from it, because that sets
 * the address and the time of last contact.
 */
#include "requests.h"

#include <arpa/inet.h>
#include <openssl/evp.h>
#include <openssl/rand.h>
#include <unistd.h>

#include <algorithm>

namespace standin {

static const size_t TOKEN = 8, HEAD = TOKEN + 8, TAG = 16; // bytes; the head is the token and the counter
static const char TO_SERVICE = 1, FROM_SERVICE = 2;
static const char HELLO = 0, VOICE = 1;

static unsigned char* raw(std::string& bytes) { return (unsigned char*)bytes.data(); }

// Highest byte first, dropping what doesn't fit: packed(258, 4) gives 0, 0, 1, 2.
static std::string packed(uint64_t value, size_t size) {
    std::string bytes(size, 0);
    for (size_t i = size; i--; value >>= 8) bytes[i] = char(value);
    return bytes;
}

// The reverse of packed, by recursion: the bytes before the last one, shifted by 8, plus the last
// one. A size of 0 ends it with 0.
static uint64_t unpacked(const std::string& bytes, size_t at, size_t size) {
    return size ? unpacked(bytes, at, size - 1) << 8 | (unsigned char)bytes[at + size - 1] : 0;
}

static std::string randomBytes(size_t size) {
    std::string bytes(size, 0);
    RAND_bytes(raw(bytes), int(size));
    return bytes;
}

static std::string hex(const std::string& bytes) {
    std::string text;
    for (unsigned char byte : bytes) text += {"0123456789abcdef"[byte >> 4], "0123456789abcdef"[byte & 15]};
    return text;
}

// Works in place: seals a datagram from the service and fills in its tag, or opens one to the service and checks it.
static bool cipher(std::string& datagram, std::string key, char direction) {
    const bool sealing = direction == FROM_SERVICE;
    // Both directions share a key and their counters may coincide, so the direction is part of the
    // nonce; GCM breaks if one repeats under the same key. 4 bytes and the counter's 8 make the 12
    // that GCM expects.
    std::string nonce = packed(uint64_t(direction), 4) + datagram.substr(TOKEN, 8);
    unsigned char *text = raw(datagram) + HEAD, *tag = raw(datagram) + datagram.size() - TAG;
    int size = 0;
    EVP_CIPHER_CTX* gcm = EVP_CIPHER_CTX_new();
    EVP_CipherInit(gcm, EVP_aes_256_gcm(), raw(key), raw(nonce), sealing);
    // Without an output buffer, the head is covered by the tag but stays readable; take needs the
    // token to find the key.
    EVP_CipherUpdate(gcm, nullptr, &size, raw(datagram), HEAD);
    EVP_CipherUpdate(gcm, text, &size, text, int(tag - text));
    // The tag to compare must be set before the final step, while a new one can be fetched only
    // after it.
    if (!sealing) EVP_CIPHER_CTX_ctrl(gcm, EVP_CTRL_AEAD_SET_TAG, TAG, tag);
    const bool genuine = EVP_CipherFinal(gcm, tag, &size) == 1;
    if (sealing) EVP_CIPHER_CTX_ctrl(gcm, EVP_CTRL_AEAD_GET_TAG, TAG, tag);
    EVP_CIPHER_CTX_free(gcm);
    return genuine;
}

// ---- the socket ----

bool Udp::open(int port) {
    socket = ::socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0);
    const sockaddr_in address{AF_INET, htons(uint16_t(port)), {htonl(INADDR_LOOPBACK)}};
    // close() sets the socket to -1, so a failed bind makes open return false.
    if (bind(socket, (const sockaddr*)&address, sizeof address)) close();
    return socket >= 0;
}

void Udp::close() {
    if (socket >= 0) ::close(socket);
    socket = -1;
}

void Udp::receive() {
    char bytes[2048];
    sockaddr_in from{};
    socklen_t length = sizeof from;
    // Reads until the non-blocking socket has nothing left. A datagram cut off at 2048 bytes fails
    // the tag check later.
    for (ssize_t size; (size = recvfrom(socket, bytes, sizeof bytes, 0, (sockaddr*)&from, &length)) >= 0;)
        take(std::string(bytes, size_t(size)), from);
}

void Udp::send(const std::string& token, const std::string& plain) {
    Peer& peer = peers[token];
    std::string datagram = token + packed(++peer.sent, 8) + plain + std::string(TAG, 0);
    cipher(datagram, peer.key, FROM_SERVICE);
    // Holds copies of the datagram and the address, because it may run after the peer has changed.
    auto leave = [this, datagram, to = peer.address] {
        sendto(socket, datagram.data(), datagram.size(), 0, (const sockaddr*)&to, sizeof to);
    };
    // The dice give 0 to 99, so 0 loses nothing and 100 everything. The counter has already gone
    // up, so a loss leaves a gap in it.
    if (int(dice() % 100) < lossPercent) return;
    if (jitterMs) s.later(int(dice() % unsigned(jitterMs + 1)), leave);
    else leave();
}

// ---- datagrams ----

void Udp::offer(const Client& c, Pkt& ok) {
    ok.s("utok", "").s("ukey", "");
    if (!offered || socket < 0) return;
    // Searched by session, so that joining again keeps the token, the key and the running counter.
    auto peer = std::find_if(peers.begin(), peers.end(), [&](auto& known) { return known.second.session == c.token; });
    if (peer == peers.end()) peer = peers.emplace(randomBytes(TOKEN), Peer{randomBytes(32), c.token}).first;
    peer->second.client = c.no;
    peer->second.heardAt = 0; // the client will use a new socket
    ok.s("utok", hex(peer->first)).s("ukey", hex(peer->second.key));
}

void Udp::take(const std::string& datagram, const sockaddr_in& from) {
    auto found = peers.find(datagram.substr(0, TOKEN));
    std::string opened = datagram;
    // A loss of 100 percent also cuts the way in; lower values affect only sending. The text must
    // have at least one byte, as plain[0] is read below.
    if (lossPercent == 100 || found == peers.end() || datagram.size() <= HEAD + TAG) return;
    Peer& peer = found->second;
    if (!cipher(opened, peer.key, TO_SERVICE)) return;
    // Noted only after the tag was checked, so a damaged datagram can't use up a counter.
    if (!peer.counters.insert(unpacked(datagram, TOKEN, 8)).second) {
        repeats++;
        return;
    }
    // The set is sorted, so this drops the lowest counter.
    if (peer.counters.size() > 10000) peer.counters.erase(peer.counters.begin());
    peer.address = from;
    peer.heardAt = nowMs();

    const std::string plain = opened.substr(HEAD, opened.size() - HEAD - TAG);
    if (plain[0] == HELLO) send(found->first, {HELLO});
    // One byte for the kind and four for "q" come before the sound, so 5 bytes or fewer carry
    // none.
    if (plain[0] != VOICE || plain.size() <= 5) return;
    voices++;
    const Pkt va = packet("va").s("d", plain.substr(5)).s("c", "o").s("q", Id(unpacked(plain, 1, 4)));
    for (Client& c : s.clients)
        if (c.no == peer.client) forwardVoice(s, c, va);
}

bool Udp::forward(const Client& to, const Pkt& va) {
    if (va.g("c") != "o" || va.g("q").empty()) return false;
    for (auto& [token, peer] : peers) {
        if (peer.client != to.no || nowMs() - peer.heardAt > 10000) continue;
        // The speaker's id takes 8 more bytes here, so the sound starts at byte 13 instead of 5.
        send(token, VOICE + packed(uint64_t(toNum(va.g("u"))), 8) + packed(uint64_t(toNum(va.g("q"))), 4) + va.g("d"));
        return true;
    }
    return false;
}

} // namespace standin
