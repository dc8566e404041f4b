// The WebSocket route to web servers that carry no session. session_test.cpp tests whole sessions through it.
#include "client.h"
#include "outside.h"

#include <random>

#include <unistd.h>

using namespace std::string_literals;

static const std::string ACCEPT = "HTTP/1.1 101 Switching Protocols\r\n\r\n";

// The first byte joins the final-frame bit 0x80 with the opcode. The second, 127, announces an
// eight-byte length, highest byte first, and leaves the mask bit clear, as in all frames that a
// server sends. frameHeader(9, 126) therefore ends with seven zero bytes and 126.
static std::string frameHeader(int opcode, unsigned long long length) { // uses the longest form of the length
    std::string header{char(0x80 | opcode), 127};
    for (int i = 7; i >= 0; i--) header += char(length >> 8 * i);
    return header;
}

TEST(WebRoute, ShowsWhyItFailed) {
    Home home;
    std::mt19937 random(8);
    std::string noise(70000, 0);
    for (char& byte : noise) byte = char(random());
    Server direct([](int) {}), plain([](int socket) { write(socket, "no TLS here\n", 12); });
    struct Case {
        std::string answer, text;
    };
    const std::string ended = "web: closed by the other side";
    // (64 << 20) + 1 is one byte more than 64 MiB, ~0ull is the largest value that fits the length
    // field, and 126 exceeds the 125 bytes that the protocol allows a ping. The frame of 12 bytes
    // is valid, but the inner TLS session can't read its text. The noise may fail in several ways,
    // so only the prefix is checked.
    for (const Case& c : std::vector<Case>{{"HTTP/1.1 403 Forbidden\r\n\r\n", "web: web answered 403"},
                                           {"", "web: web answered nothing"},
                                           {"rubbish", "web: web answered nothing"},
                                           {"HTTP/1.1 206 " + std::string(9000, 'x'), "web: web answered 206"},
                                           {ACCEPT, ended},
                                           {ACCEPT + frameHeader(2, (64 << 20) + 1) + "x", ended},
                                           {ACCEPT + frameHeader(2, ~0ull), ended},
                                           {ACCEPT + frameHeader(8, 0), ended},
                                           {ACCEPT + frameHeader(9, 126), ended},
                                           {ACCEPT + frameHeader(2, 12) + "no TLS here\n", "web: wrong version number"},
                                           {ACCEPT + noise, "web: "}}) {
        Server web([&](SSL* s) {
            char hello[4096];
            if (!c.answer.empty()) SSL_write(s, c.answer.data(), int(c.answer.size()));
            if (c.answer.starts_with(ACCEPT)) SSL_read(s, hello, sizeof hello); // the inner session's first message
        });
        Client client(direct.port, web.port);
        client.start();
        EXPECT_TRUE(client.until([&] { return !client.net.statusText().empty(); }, 2000)) << c.text;
        EXPECT_NE(client.net.statusText().find(c.text), std::string::npos) << client.net.statusText();
    }

    // Here the outer TLS handshake meets clear text, while the framed text above fails in the
    // inner one.
    Client client(direct.port, plain.port);
    client.start();
    client.until([&] { return !client.net.statusText().empty(); });
    EXPECT_NE(client.net.statusText().find("web: wrong version number"), std::string::npos) << client.net.statusText();
}

TEST(WebRoute, EndsWithACloseFrame) {
    Home home;
    std::string heard;
    // The string needs no lock: the test reads it only after it has seen ended, which is set after
    // the last append.
    std::atomic<bool> begun{false}, ended{false};
    Server web([&](SSL* s) {
        SSL_write(s, ACCEPT.data(), int(ACCEPT.size()));
        char bytes[4096];
        for (int got; (got = SSL_read(s, bytes, sizeof bytes)) > 0; begun = true) heard.append(bytes, size_t(got));
        ended = true;
    });
    Client client(CLOSED_PORT, web.port);
    client.start();
    ASSERT_TRUE(client.until([&] { return bool(begun); })); // the inner handshake waits for an answer
    client.net.stop();
    ASSERT_TRUE(client.until([&] { return bool(ended); }));
    // The last frame must be a masked close frame without a payload.
    ASSERT_GT(heard.size(), 6u);
    // A masked frame of zero length has two header bytes and a mask key of four, so it begins six
    // bytes before the end. The key is left out, since its value isn't fixed.
    EXPECT_EQ(heard.substr(heard.size() - 6, 2), "\x88\x80"s);
}

TEST(WebRoute, StopsReadingPingsWhileAnswersAreNotRead) {
    Home home;
    const size_t FLOOD = 64 << 20; // far more than the sockets' buffers hold
    std::atomic<size_t> written{0};
    std::atomic<bool> ended{false};
    Server web([&](SSL* s) {
        std::string pings = ACCEPT;
        timeval patience{1, 0};
        // Once the client stops reading, the buffers fill up and SSL_write would block. The
        // timeout of one second makes it fail instead and ends the loop.
        setsockopt(SSL_get_fd(s), SOL_SOCKET, SO_SNDTIMEO, &patience, sizeof patience);
        while (written < FLOOD && SSL_write(s, pings.data(), int(pings.size())) > 0) {
            written += pings.size();
            // Each ping has 10 + 125 bytes, so 119 of them make a batch of 16065.
            for (pings.clear(); pings.size() < 16000;) pings += frameHeader(9, 125) + std::string(125, 'p');
        }
        ended = true;
    });
    Client client(CLOSED_PORT, web.port);
    client.start();
    ASSERT_TRUE(client.until([&] { return bool(ended); }, 60000));
    EXPECT_LT(written, FLOOD);
}
