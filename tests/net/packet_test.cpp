#include "net/packet.h"

#include <random>

#include <gtest/gtest.h>

using namespace std::string_literals;

static std::string bytes(const char* hex) {
    std::string out;
    for (const char* c = hex; *c;) {
        if (*c == ' ') {
            c++;
            continue;
        }
        out += char(std::stoi(std::string(c, 2), nullptr, 16));
        c += 2;
    }
    return out;
}

// The service is written by other people: these bytes were agreed on, and don't depend on what encode() returns.
TEST(Packet, EncodesTheAgreedBytes) {
    Pkt ping{"ping", {}};
    ping.s("t", "5000");
    EXPECT_EQ(encode(ping), bytes("00 00 00 13 04 70 69 6e 67 00 01 00 01 01 74 00 00 00 04 35 30 30 30"));

    Pkt history{"history", {{{"more", "0"}, {"cid", "402"}}, {{"uid", "102"}, {"mid", "1001"}, {"content", "hi"}}}};
    std::string frame = bytes("00 00 00 48 07 68 69 73 74 6f 72 79 00 02 00 02"
                              "03 63 69 64 00 00 00 03 34 30 32 04 6d 6f 72 65"
                              "00 00 00 01 30 00 03 07 63 6f 6e 74 65 6e 74 00"
                              "00 00 02 68 69 03 6d 69 64 00 00 00 04 31 30 30"
                              "31 03 75 69 64 00 00 00 03 31 30 32");
    EXPECT_EQ(encode(history), frame);
    Pkt read;
    ASSERT_TRUE(decode(frame.substr(4), read));
    EXPECT_EQ(read.type, "history");
    EXPECT_EQ(read.records, history.records);
}

TEST(Packet, FieldsAreEncodedInByteOrder) {
    Pkt p{"t", {}};
    p.s("ab", 1).s("\xC3\xA4", 2).s("b", 3).s("B", 4LL).s("a", "5");
    std::string frame = encode(p);
    size_t last = 0;
    for (const char* key : {"\1B", "\1a", "\2ab", "\1b", "\2\xC3\xA4"}) {
        size_t at = frame.find(key, 9);
        ASSERT_NE(at, std::string::npos) << key;
        EXPECT_GT(at, last) << key;
        last = at;
    }
}

TEST(Packet, OversizedPacketsAreCut) {
    Pkt p{std::string(300, 't'), std::vector<Rec>(1001)};
    for (int i = 0; i < 65; i++) p.records[0]["k" + std::to_string(100 + i)] = "v";
    p.records[1][std::string(300, 'k')] = std::string(70000, '\0');
    Pkt read;
    ASSERT_TRUE(decode(encode(p).substr(4), read));
    EXPECT_EQ(read.type, std::string(255, 't'));
    ASSERT_EQ(read.records.size(), 1000u);
    EXPECT_EQ(read.records[0].size(), 64u);
    EXPECT_EQ(read.records[0].count("k164"), 0u);
    EXPECT_EQ(read.records[1].at(std::string(255, 'k')), std::string(70000, '\0'));
}

TEST(Packet, BadBodiesAreRefused) {
    Pkt p;
    EXPECT_TRUE(decode("\0\0\0"s, p)); // no type and no records: odd, but complete
    EXPECT_EQ(p.g("any"), "");
    std::string good = "\1t\0\1\0\1\1k\0\0\0\1v"s;
    ASSERT_TRUE(decode(good, p));
    EXPECT_EQ(p.g("k"), "v");
    for (size_t cut = 0; cut < good.size(); cut++) EXPECT_FALSE(decode(good.substr(0, cut), p)) << cut;
    EXPECT_FALSE(decode(good + "x", p));
    EXPECT_FALSE(decode("\1t\0\1\0\1\1k\xFF\xFF\xFF\xFFv"s, p));
    EXPECT_FALSE(decode("\1t\xFF\xFF"s, p));
    EXPECT_TRUE(decode("\1t\0\1\0\2\1k\0\0\0\1a\1k\0\0\0\1b"s, p));
    EXPECT_EQ(p.g("k"), "b"); // the last one of equal keys counts
}

TEST(Packet, RandomBytesDoNoHarm) {
    std::mt19937 random(7);
    std::string good = encode(Pkt{"type", {{{"a", "1"}, {"b", "22"}}, {{"c", std::string(20, 'x')}}}}).substr(4);
    int accepted = 0;
    for (int i = 0; i < 50000; i++) {
        std::string body = good;
        for (int n = random() % 4; n >= 0; n--)
            body[random() % body.size()] = char(random() % 5 ? random() % 8 : random());
        Pkt p, again;
        if (!decode(body, p)) continue;
        accepted++;
        ASSERT_TRUE(decode(encode(p).substr(4), again));
        ASSERT_EQ(again.records, p.records);
    }
    EXPECT_GT(accepted, 100); // otherwise all bodies failed at the first check
}
