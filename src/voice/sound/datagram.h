// Voice by UDP, without the socket: sealing and opening datagrams, and knowing whether they get through.
// Called by UdpVoice. A datagram is token, counter, AES-256-GCM ciphertext and tag; numbers are big-endian.
// One thread at a time. Times are milliseconds of a steady clock.
#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace sound {

struct Credentials {
    std::string token, key;

    static std::optional<Credentials> fromHex(std::string_view token, std::string_view key); // nothing when malformed
    bool operator==(const Credentials&) const = default;
};

class Seal {
public:
    enum Side : uint32_t { CLIENT = 1, SERVICE = 2 }; // part of the nonce: nobody opens what he has sealed himself

    // The same key may be given out again, so the counter follows the clock and never goes back in this process.
    Seal(Credentials credentials, Side mine);

    std::string close(std::string_view plain);
    std::optional<std::string> open(std::string_view datagram); // nothing for a forged, repeated or very old one

    const Credentials credentials;

private:
    bool firstTime(uint64_t counter);
    const Side mine;
    uint64_t newest = 0, seen = 0; // bit n: the counter `newest` - n has come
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

    // Only the answer to a hello shows that both ways are open; the voices of others may come while mine is lost.
    bool alive(int64_t now) const;
    bool doubtful(int64_t now) const; // a hello has waited too long: what is said had better take another way, too
    void forgetAnswers() {
        helloAt = askedAt = answerAt = NEVER;
    } // for a new socket; what was opened is still not opened again

    int64_t nextHello(bool talking = false) const; // when one is due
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
