// The sealed datagram, and when UDP counts as open.
#include <gtest/gtest.h>

#include "voice/sound/datagram.h"

using namespace sound;
using namespace std::string_literals;

namespace {

const std::string KEY(64, 'c');

// `route` is the client's end and `service` seals as the other end with the same credentials.
// Times are passed in as milliseconds, so no test waits. `credentials` must stay first, because
// the other two are built from it.
struct Datagrams : testing::Test {
    const Credentials credentials = *Credentials::fromHex("00fF10", KEY);
    UdpRoute route{credentials};
    Seal service{credentials, Seal::SERVICE};

    // A type byte of 1, eight bytes of uid (0x102), four of sequence (0xFF000007), then the frame,
    // numbers with the high byte first.
    std::string voice() { return service.close("\1\0\0\0\0\0\0\1\2\xFF\0\0\7opus"s); }
    std::string answer() { return service.close("\0"s); }
    bool heard(const std::string& datagram) { return route.take(datagram, 0).has_value(); }
};

} // namespace

TEST_F(Datagrams, OnlyWellFormedCredentialsAreAccepted) {
    EXPECT_EQ(credentials.token, "\0\xFF\x10"s);
    // Besides empty, odd and non-hex tokens, these are a sign, a prefix and a space, which lenient
    // number parsers let through.
    for (std::string token : {"", "abc", "0g", "-1", "0x", " 1"})
        EXPECT_FALSE(Credentials::fromHex(token, KEY)) << token;
    for (std::string key : {""s, KEY.substr(2), KEY + "cc", KEY.substr(1) + "z"})
        EXPECT_FALSE(Credentials::fromHex("ab", key)) << key;
}

TEST_F(Datagrams, CarryVoiceEncryptedBothWays) {
    const std::string sent = route.voice(0x01020304, "opus");
    EXPECT_EQ(sent.find("opus"), std::string::npos);
    // The client's own voice has no uid: after the type comes the sequence at once.
    EXPECT_EQ(service.open(sent), "\1\1\2\3\4opus"s);

    const auto came = route.take(voice(), 0);
    ASSERT_TRUE(came);
    EXPECT_EQ(std::tuple(came->uid, came->sequence, came->frame), std::tuple(0x102, 0xFF000007, "opus"));
}

TEST_F(Datagrams, ForgedTruncatedAndReflectedDatagramsAreIgnored) {
    const std::string genuine = voice();
    // Flips one bit in each byte and cuts at each length, down to nothing. The genuine datagram
    // must still pass at the end, so a refused one may not use up its counter.
    for (size_t i = 0; i < genuine.size(); i++) {
        std::string forged = genuine;
        forged[i] ^= 0x40;
        EXPECT_FALSE(heard(forged)) << i;
        EXPECT_FALSE(heard(genuine.substr(0, i))) << i;
    }
    EXPECT_FALSE(heard(route.voice(1, "long enough to pass for a voice from the service")));
    EXPECT_FALSE(heard(route.hello(0)));
    // Correctly sealed, but too short to hold a uid and a sequence.
    EXPECT_FALSE(heard(service.close("\1short")));
    EXPECT_FALSE(route.alive(0));
    EXPECT_TRUE(heard(genuine));
}

TEST_F(Datagrams, EachIsAcceptedOnceInAnyOrderWithinTheNewest64) {
    std::vector<std::string> sent;
    for (int i = 0; i < 70; i++) sent.push_back(voice());
    EXPECT_TRUE(heard(sent[0]));
    EXPECT_TRUE(heard(sent[69]));
    // With 69 as the newest, the window reaches back to 69 - 63 = 6, so 6 is just inside and 5 is
    // too old.
    EXPECT_TRUE(heard(sent[6]));
    EXPECT_FALSE(heard(sent[5]));
    route.forgetAnswers(); // the next call, with the same key
    for (size_t again : {0, 6, 69}) EXPECT_FALSE(heard(sent[again])) << again;
    EXPECT_TRUE(heard(sent[68]));
}

TEST_F(Datagrams, NoCounterIsUsedTwiceWithTheSameKey) {
    std::set<std::string> heads;
    // Each route is new, yet the 3 bytes of token and 8 of counter must differ: the count may not
    // restart with the object.
    for (int i = 0; i < 200; i++) heads.insert(UdpRoute(credentials).hello(0).substr(0, 3 + 8));
    EXPECT_EQ(heads.size(), 200u);
}

TEST_F(Datagrams, WhileTalkingARouteIsDoubtfulSoonAfterItsLastAnswer) {
    route.hello(0);
    route.take(answer(), 10);
    EXPECT_EQ(route.nextHello(true), 500);
    for (int64_t time : {500, 1000, 1500}) route.hello(time);
    EXPECT_FALSE(route.doubtful(1999));
    // The hellos from 500 on went unanswered. After the answer at 2100 no further hello is sent,
    // so silence until 9000 raises no doubt.
    EXPECT_TRUE(route.doubtful(2000));
    EXPECT_TRUE(route.alive(2000)) << "UDP is still tried";
    route.take(answer(), 2100);
    EXPECT_FALSE(route.doubtful(9000));
}

TEST_F(Datagrams, TheRouteIsAliveForTenSecondsAfterAnAnswer) {
    EXPECT_LE(route.nextHello(), 0);
    route.hello(0);
    EXPECT_EQ(route.nextHello(), 1000);
    route.take(voice(), 10);
    EXPECT_FALSE(route.alive(10)) << "hearing others does not show that I am heard";

    const std::string first = answer();
    route.take(first, 20);
    EXPECT_TRUE(route.alive(20));
    EXPECT_EQ(route.nextHello(), 5000);
    route.hello(5000);
    EXPECT_EQ(route.nextHello(), 6000) << "one lost hello must not end the route";
    // A replayed answer doesn't extend the life of the route, which still ends at 20 + 10000 =
    // 10020. A fresh one revives it even after that.
    route.take(first, 9000);
    EXPECT_TRUE(route.alive(10019));
    EXPECT_FALSE(route.alive(10020));
    route.take(answer(), 12000);
    EXPECT_TRUE(route.alive(12000));
}
