// The protocol for voice over UDP: encrypts and decrypts datagrams, and finds out whether they arrive. Has no socket. A
// datagram is token, counter, AES-256-GCM ciphertext and tag; numbers are big-endian.
// Called by UdpVoice. One thread at a time. Times are milliseconds of a steady clock.
#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace sound {

struct Credentials {
    std::string token, key;

    static std::optional<Credentials> fromHex(std::string_view token, std::string_view key); // nothing if malformed
    bool operator==(const Credentials&) const = default;
};

class Seal {
public:
    enum Side : uint32_t { CLIENT = 1, SERVICE = 2 }; // part of the nonce: no side accepts its own datagrams

    // No counter may be used twice with one key, and the service may give out the same key again. So the counter starts
    // at the time of day, and never goes back while the program runs.
    Seal(Credentials credentials, Side mine);

    std::string close(std::string_view plain);
    std::optional<std::string> open(std::string_view datagram); // nothing if forged, repeated or very old

    const Credentials credentials;

private:
    bool firstTime(uint64_t counter);
    const Side mine;
    uint64_t newest = 0, seen = 0; // counters received; bit n of `seen` stands for `newest` - n
};

struct VoiceDatagram {
    long long uid;
    uint32_t sequence;
    std::string frame;
};

class UdpRoute {
public:
    explicit UdpRoute(Credentials credentials) : seal(std::move(credentials), Seal::CLIENT) {}
    const Credentials& credentials() const { return seal.credentials; }

    // True if a hello was answered lately. The voices of others prove nothing: they may arrive while mine is lost.
    bool alive(int64_t now) const;
    bool doubtful(int64_t now) const; // an answer is late: send voice through the session, too
    // For a new socket with the same key. Datagrams that were received before are still refused as repeated.
    void forgetAnswers() { helloAt = askedAt = answerAt = NEVER; }

    int64_t nextHello(bool talking = false) const; // the time at which to send it
    std::string hello(int64_t now);
    std::string voice(uint32_t sequence, std::string_view frame);
    std::optional<VoiceDatagram> take(std::string_view datagram, int64_t now);

private:
    static constexpr int64_t NEVER = INT64_MIN / 2;
    Seal seal;
    int64_t helloAt = NEVER, answerAt = NEVER;
    int64_t askedAt = NEVER; // the first hello since the last answer
};

} // namespace sound
