/*
 * Encrypts and authenticates voice datagrams with AES-256-GCM, and judges whether the UDP route
 * works. A datagram is the token, an 8-byte counter, the encrypted contents and a tag. UdpRoute
 * puts a type byte before the contents and passes them to Seal::close(); take() gets them back
 * from Seal::open(), which refuses forged and repeated datagrams. The times of hellos and their
 * answers decide when the next one is due and whether the route is in doubt or dead.
 */
#include "voice/sound/datagram.h"

#include <openssl/evp.h>

#include <atomic>
#include <charconv>
#include <chrono>
#include <memory>

namespace sound {

static const size_t KEY = 32, COUNTER = 8, TAG = 16; // bytes

// Gives the lowest `size` bytes, the highest of them first: 258 in 4 bytes is 0, 0, 1, 2.
static std::string bigEndian(uint64_t value, size_t size) {
    std::string bytes;
    while (size--) bytes += char(value >> 8 * size);
    return bytes;
}

static uint64_t numberIn(std::string_view bytes) {
    uint64_t value = 0;
    for (unsigned char byte : bytes) value = value << 8 | byte;
    return value;
}

// Returns nothing if the text is not hexadecimal.
static std::string bytesOf(std::string_view hex) {
    if (hex.size() % 2) return "";
    std::string bytes;
    for (const char* at = hex.data(); at < hex.data() + hex.size(); at += 2) {
        unsigned char byte = 0;
        // Both digits must be consumed; in "4g" the parser stops after the first.
        if (std::from_chars(at, at + 2, byte, 16).ptr != at + 2) return "";
        bytes += char(byte);
    }
    return bytes;
}

std::optional<Credentials> Credentials::fromHex(std::string_view token, std::string_view key) {
    std::optional<Credentials> read(std::in_place, bytesOf(token), bytesOf(key));
    // Text that isn't hexadecimal has become empty by now, so these tests refuse it too.
    if (read->token.empty() || read->key.size() != KEY) read.reset();
    return read;
}

// ---- encryption ----

namespace {

// Encrypts or decrypts `text` in place. `head` ends with the counter; it is not encrypted, but protected by the tag.
// Both sides use the same key and may use the same counters, so the nonce also contains the sender.
bool gcm(bool sealing, const std::string& key, uint32_t sender, std::string_view head, std::string& text, char* tag) {
    auto in = [](std::string_view bytes) { return (const unsigned char*)bytes.data(); };
    // 4 bytes of sender and 8 of counter make the 12 bytes that GCM takes by default.
    const std::string nonce = bigEndian(sender, 4) + std::string(head.substr(head.size() - COUNTER));
    std::unique_ptr<EVP_CIPHER_CTX, void (*)(EVP_CIPHER_CTX*)> owner(EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free);
    EVP_CIPHER_CTX* cipher = owner.get();
    unsigned char* out = (unsigned char*)text.data();
    int size = 0;
    // The order is fixed: first the head, without output, then the text. When opening, the tag
    // must be set before the final step, which checks it; when sealing, it exists only after that
    // step. After a failure `text` may already be overwritten, so callers discard it.
    return cipher && EVP_CipherInit_ex(cipher, EVP_aes_256_gcm(), nullptr, in(key), in(nonce), sealing) == 1 &&
           EVP_CipherUpdate(cipher, nullptr, &size, in(head), int(head.size())) == 1 &&
           EVP_CipherUpdate(cipher, out, &size, out, int(text.size())) == 1 &&
           (sealing || EVP_CIPHER_CTX_ctrl(cipher, EVP_CTRL_GCM_SET_TAG, TAG, tag) == 1) &&
           EVP_CipherFinal_ex(cipher, out + size, &size) == 1 &&
           (!sealing || EVP_CIPHER_CTX_ctrl(cipher, EVP_CTRL_GCM_GET_TAG, TAG, tag) == 1);
}

std::atomic<uint64_t> g_counters[2]; // the last one used, for each side

} // namespace

Seal::Seal(Credentials credentials, Side mine) : credentials(std::move(credentials)), mine(mine) {
    using namespace std::chrono;
    // Leaves room for 65,536 datagrams in each millisecond, so that a new start never repeats a counter.
    const uint64_t now = uint64_t(duration_cast<milliseconds>(system_clock::now().time_since_epoch()).count()) << 16;
    std::atomic<uint64_t>& counter = g_counters[mine == SERVICE];
    // Only ever raises the counter, which the Seals of one side share. If another thread changes
    // it meanwhile, `last` is reloaded and compared again.
    for (uint64_t last = counter; last < now && !counter.compare_exchange_weak(last, now);) {}
}

std::string Seal::close(std::string_view plain) {
    const std::string head = credentials.token + bigEndian(++g_counters[mine == SERVICE], COUNTER);
    std::string text(plain), tag(TAG, 0);
    return gcm(true, credentials.key, mine, head, text, tag.data()) ? head + text + tag : "";
}

std::optional<std::string> Seal::open(std::string_view datagram) {
    const size_t headSize = credentials.token.size() + COUNTER;
    // Also refuses empty contents, so take() may read the first byte without a check.
    if (datagram.size() <= headSize + TAG || !datagram.starts_with(credentials.token)) return {};
    const std::string_view head = datagram.substr(0, headSize);
    std::string text(datagram.substr(headSize, datagram.size() - headSize - TAG));
    std::string tag(datagram.substr(datagram.size() - TAG));
    // The nonce is built with the other side as sender, so a datagram of our own that comes back
    // fails here.
    if (!gcm(false, credentials.key, mine == CLIENT ? SERVICE : CLIENT, head, text, tag.data())) return {};
    if (!firstTime(numberIn(head.substr(headSize - COUNTER)))) return {}; // after gcm: a forged counter has no effect
    return text;
}

bool Seal::firstTime(uint64_t counter) {
    constexpr uint64_t WINDOW = 64;
    if (counter > newest) {
        // Bit n of `seen` stands for the counter newest - n. Example: after 100, 103 shifts the
        // bits by 3. A late 101 then has age 2 and is accepted once, while 39 has age 64 and is
        // refused. A shift by 64 or more would be undefined, hence the 0.
        seen = counter - newest < WINDOW ? seen << (counter - newest) : 0;
        newest = counter;
    }
    const uint64_t age = newest - counter;
    if (age >= WINDOW || seen >> age & 1) return false;
    seen |= uint64_t(1) << age;
    return true;
}

// ---- contents ----

enum : char { HELLO = 0, VOICE = 1 };
static const int ASK_AGAIN_MS = 1000, KEEP_OPEN_MS = 5000, WHILE_TALKING_MS = 500;
static const int DOUBT_AFTER_MS = 1500, DEAD_AFTER_MS = 10000;

bool UdpRoute::alive(int64_t now) const { return now - answerAt < DEAD_AFTER_MS; }

bool UdpRoute::doubtful(int64_t now) const { return answerAt < askedAt && now - askedAt >= DOUBT_AFTER_MS; }

int64_t UdpRoute::nextHello(bool talking) const {
    // After a hello at 10000, the next is due at 15000 if it was answered, at 11000 if not, and at
    // 10500 while talking.
    return helloAt + (talking ? WHILE_TALKING_MS : answerAt >= helloAt ? KEEP_OPEN_MS : ASK_AGAIN_MS);
}

std::string UdpRoute::hello(int64_t now) {
    // Keeps the time of the first unanswered hello. If each repetition moved it, one every 1000 ms
    // would keep doubtful() from ever reaching its 1500.
    if (answerAt >= askedAt) askedAt = now;
    helloAt = now;
    return seal.close(std::string(1, HELLO));
}

std::string UdpRoute::voice(uint32_t sequence, std::string_view frame) {
    // Unlike the datagrams that take() reads, this one names no speaker: the sequence follows the
    // type directly.
    return seal.close(char(VOICE) + bigEndian(sequence, 4) + std::string(frame));
}

std::optional<VoiceDatagram> UdpRoute::take(std::string_view datagram, int64_t now) {
    constexpr size_t UID = 1, SEQUENCE = UID + 8, FRAME = SEQUENCE + 4; // offsets
    const std::optional<std::string> plain = seal.open(datagram);
    if (!plain) return {};
    if (plain->front() == HELLO) answerAt = now;
    // At least one byte must follow the 13 of type, speaker and sequence, so the reads below stay
    // inside.
    if (plain->front() != VOICE || plain->size() <= FRAME) return {};
    return VoiceDatagram{(long long)numberIn(plain->substr(UID, 8)), uint32_t(numberIn(plain->substr(SEQUENCE, 4))),
                         plain->substr(FRAME)};
}

} // namespace sound
