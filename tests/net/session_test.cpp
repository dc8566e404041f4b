#include "app/packets/dispatcher.h"
#include "client.h"
#include "driver/driver.h"
#include "outside.h"
#include "relay.h"

#include <random>

#include <unistd.h>

using namespace std::string_literals;

static Pkt pkt(const char* type, const Rec& fields = {}) { return {type, {fields}}; }

// ---- connecting ----

TEST(Connecting, ConnectsWithinASecond) {
    Home home;
    Standin service;
    home.pin(service);
    for (int i = 0; i < 50; i++) {
        Client client(service.port());
        ULONGLONG began = GetTickCount64();
        client.start();
        ASSERT_TRUE(client.connected());
        ASSERT_EQ(service.waitFor("hello", 1000).packet.g("client"), CLIENT_NAME);
        EXPECT_LT(GetTickCount64() - began, 1000u) << i;
    }
    EXPECT_EQ(service.heard("hello").size(), 50u);
}

TEST(Connecting, PausesLongerAfterEachFailureUnlessTheUserRetries) {
    const int SLOW = 400; // ms that a busy computer may add to each pause
    Home home;
    std::mutex mx;
    std::vector<ULONGLONG> times;
    Server server([&](int) {
        std::lock_guard lock(mx);
        times.push_back(GetTickCount64());
    });
    Client client(server.port);
    auto attempts = [&](size_t count) {
        return client.until([&] {
            std::lock_guard lock(mx);
            return times.size() >= count;
        });
    };
    client.start();
    ASSERT_TRUE(attempts(3));
    auto gap = [&](size_t i) { return int(times[i] - times[i - 1]); };
    auto expectAbout = [&](size_t i, int ms) { // the pause varies by half its length
        EXPECT_GE(gap(i), ms / 2);
        EXPECT_LE(gap(i), ms * 3 / 2 + SLOW);
    };
    expectAbout(1, 1000);
    expectAbout(2, 2000);
    client.until([&] { return client.net.state == NET_DOWN; }); // the next pause would last four seconds
    client.net.retryNow();
    ASSERT_TRUE(attempts(5));
    EXPECT_LE(gap(3), SLOW);
    expectAbout(4, 1000);
}

// Otherwise all clients of a service that restarts would connect at the same moment.
TEST(Connecting, ClientsReconnectAtDifferentTimes) {
    Home home;
    std::atomic<ULONGLONG> last{0}, rest{0};
    Server server([&](int) { rest = GetTickCount64() - last.exchange(GetTickCount64()); });
    std::vector<ULONGLONG> rests; // ms
    for (int i = 0; i < 5; i++) {
        Client client(server.port);
        rest = 0;
        client.start();
        ASSERT_TRUE(client.until([&] { return rest > 0; }));
        rest = 0;
        ASSERT_TRUE(client.until([&] { return rest > 0; }));
        rests.push_back(rest);
    }
    // Five random pauses of 500 to 1500 ms lie so close together once in 30000 runs.
    const auto [shortest, longest] = std::ranges::minmax(rests);
    EXPECT_GT(longest - shortest, 50u);
}

// The remembered route is tried first, then the others, each once. The status contains all their errors.
TEST(Connecting, TriesEachRouteOnceInOrder) {
    Home home;
    Server closes([](int) {}), web([](SSL*s) { SSL_write(s, "HTTP/1.1 403 Forbidden\r\n\r\n", 26); });
    std::string port = std::to_string(closes.port), other = std::to_string(web.port);
    const std::string direct = port + ": closed by the other side", tunnel = "web: web answered 403";
    struct Case {
        std::string remembered, first, second;
    };
    for (const Case& c : {Case{"", tunnel, direct}, Case{"ws\r\n", tunnel, direct}, Case{port + "\n", direct, tunnel},
                          Case{"abc", tunnel, direct}}) {
        home.write("route.txt", c.remembered);
        Client client(closes.port, web.port);
        client.start();
        client.until([&] { return !client.net.statusText().empty(); });
        std::string text = client.net.statusText();
        size_t first = text.find(c.first), second = text.find(c.second);
        EXPECT_LT(first, second) << c.remembered << ": " << text;
        EXPECT_NE(second, std::string::npos) << text;
        EXPECT_EQ(text.rfind("Secure connection failed (", 0), 0u) << text;
        EXPECT_NE(text.find(", " + other + ": not a Quorvel server"), std::string::npos) << text;
        EXPECT_TRUE(text.ends_with("). Retrying...")) << text;
    }

    Standin service;
    home.pin(service);
    Client client(service.port(), closes.port);
    client.start();
    ASSERT_TRUE(client.connected());
    EXPECT_EQ(client.net.statusText(), "");
    ASSERT_TRUE(client.until([&] { return !client.packets.empty(); })); // only a route with packets is remembered
    EXPECT_EQ(home.read("route.txt"), std::to_string(service.port()));
}

TEST(Connecting, ShowsWhenTheServiceIsUnreachable) {
    Home home;
    for (auto [host, text] : {std::pair{"127.0.0.1", "Can't reach the Quorvel server. Retrying..."},
                              std::pair{UNKNOWN_HOST, "Can't resolve the server address."}}) {
        Client client(CLOSED_PORT);
        client.net.host = host;
        client.start();
        client.until([&] { return !client.net.statusText().empty(); });
        EXPECT_EQ(client.net.statusText(), text);
    }
}

// ---- a connection, directly and through the web route ----

class Connected : public testing::TestWithParam<bool> {
protected:
    Clock clock; // destroyed last, when no other thread reads the time any more
    Home home;
    Standin service{{.webPort = 0}};
    Client client{GetParam() ? CLOSED_PORT : service.port(), GetParam() ? service.webPort() : CLOSED_PORT};

    void SetUp() override {
        service.messyWeb(true);
        home.pin(service, "127.0.0.1", client.net.port);
        client.start();
        ASSERT_TRUE(client.connected());
        service.waitFor("hello");
        client.until([this] { return !client.packets.empty(); }); // "hello_ok"
    }

    bool comesBack() {
        client.lost();
        client.net.retryNow();
        return client.connected() && service.waitFor("hello").client;
    }

    void send(const char* type, int number, size_t size = 0) {
        Pkt p = pkt(type, {{"n", std::to_string(number)}, {"d", std::string(size, char('a' + number % 26))}});
        if (p.type[0] == 'b') client.net.sendBulk(p);
        else if (p.type[0] == 'v') client.net.sendVoice(p);
        else client.net.send(p);
    }
};
INSTANTIATE_TEST_SUITE_P(, Connected, testing::Bool(), [](auto& way) { return way.param ? "ByWeb" : "Directly"; });

TEST_P(Connected, SendsHelloOnceOnEachConnection) {
    for (int i = 0; i < 4; i++) {
        service.drop();
        ASSERT_TRUE(comesBack());
    }
    std::set<int> greeted;
    for (const Standin::Heard& hello : service.heard("hello")) greeted.insert(hello.client);
    EXPECT_EQ(service.heard("hello").size(), 5u);
    EXPECT_EQ(greeted.size(), 5u);
    EXPECT_EQ(client.net.connects, 5);
}

TEST_P(Connected, NoRequestIsSentBeforeHello) {
    service.drop();
    ASSERT_TRUE(eventually([&] { return client.net.connects > 1 && client.net.state == NET_UP; })); // window is busy
    client.net.send(Pkt{"file_get", {}});
    ASSERT_TRUE(client.connected());
    client.net.send(Pkt{"typing", {}});
    ASSERT_EQ(service.waitFor("typing").packet.type, "typing");
    EXPECT_TRUE(service.heard("file_get").empty());
}

TEST_P(Connected, IncomingDataIsLimitedWhileTheWindowIsBusy) {
    const size_t before = client.packets.size(), count = 40;
    client.wakes = 0;
    for (size_t i = 0; i < count; i++) service.send(Pkt{"flood", {}}.s("d", std::string(500000, 'x')));
    ASSERT_TRUE(eventually([&] { return client.net.incomingBytes > 8 << 20; }));
    EXPECT_FALSE(eventually([&] { return client.net.incomingBytes > 9 << 20; }, 200));
    EXPECT_TRUE(client.until([&] { return client.packets.size() >= before + count; }, 60000));
    EXPECT_LT(client.wakes, int(count) - 10) << "packets that wait together must be announced once";
}

TEST_P(Connected, SplitFramesArriveWholeDuringSending) {
    std::mt19937 random(5);
    std::string stream;
    std::vector<Pkt> sent;
    for (int i = 0; i < 300; i++) {
        sent.push_back(
            pkt("msg", {{"n", std::to_string(i)}, {"d", std::string(random() % (i % 10 ? 300 : 60000), 'x')}}));
        stream += encode(sent.back());
    }
    Pkt largest = pkt("msg", {{"d", ""}});
    largest.records[0]["d"] = std::string((16 << 20) + 4 - encode(largest).size(), 'y');
    sent.push_back(largest);
    stream += encode(largest);
    for (const char* type : {"blob", "ping"}) service.ignore(type); // an answer would end up inside the split frames
    client.packets.clear();

    for (int i = 0; i < 100; i++) send("blob", i, 100000);
    for (size_t at = 0; at < stream.size();) {
        size_t size = random() % (random() % 3 ? 50 : 200000);
        service.sendBytes(stream.substr(at, size));
        at += size;
    }
    ASSERT_TRUE(client.until([&] { return client.packets.size() >= sent.size(); }, 30000));
    for (size_t i = 0; i < sent.size(); i++) ASSERT_EQ(client.packets[i].records, sent[i].records) << i;

    ASSERT_TRUE(client.until([&] { return service.heard("blob").size() == 100; }, 30000));
    int next = 0;
    for (const Standin::Heard& blob : service.heard("blob")) EXPECT_EQ(blob.packet.g("n"), std::to_string(next++));
    EXPECT_EQ(service.pongs() > 100, GetParam());
    EXPECT_EQ(client.net.connects, 1);
}

TEST_P(Connected, MessagesAndVoiceOvertakeAnUpload) {
    for (const char* type : {"bulk", "voice", "typing"}) service.ignore(type);
    service.deafness(true);
    for (int i = 0; i < 20; i++) send("bulk", i, 256 << 10);
    long long before = -1;
    while (client.net.queuedBytes != before) { // until no more data fits into the connection
        before = client.net.queuedBytes;
        Sleep(100);
    }
    ASSERT_GT(before, 3 << 20);
    send("typing", 1);
    for (int i = 0; i < 12; i++) send("voice", i);
    service.deafness(false);

    ASSERT_TRUE(client.until([&] { return service.heard("bulk").size() == 20; }));
    std::string order;
    for (const Standin::Heard& heard : service.heard())
        if (heard.packet.type != "hello" && heard.packet.type != "ping") order += heard.packet.type[0];
    size_t chunks = order.find('v');
    EXPECT_LE(chunks, 4u) << order; // a megabyte may have been sent already
    EXPECT_EQ(order, std::string(chunks, 'b') + "vvvvvvvvvvt" + std::string(20 - chunks, 'b'));
    EXPECT_EQ(service.waitFor("voice").packet.g("n"), "2"); // only the ten newest packets wait
    EXPECT_EQ(client.net.queuedBytes, 0);
}

TEST_P(Connected, VoiceWaitsForLittleOfASharedScreen) {
    constexpr int PIECE = 8 << 10, PIECES = 200;
    for (const char* type : {"bulk", "voice"}) service.ignore(type);
    service.deafness(true);
    for (int i = 0; i < PIECES; i++) send("bulk", i, PIECE);
    for (long long before = -1; before != client.net.queuedBytes; Sleep(100)) before = client.net.queuedBytes;
    send("voice", 0); // if the connection isn't full yet, voice only passes sooner
    service.deafness(false);

    ASSERT_EQ(service.waitFor("voice").packet.type, "voice");
    int ahead = 0;
    for (const Standin::Heard& heard : service.heard()) {
        if (heard.packet.type == "voice") break;
        if (heard.packet.type == "bulk") ahead += PIECE;
    }
    EXPECT_LT(ahead, 320 << 10); // about 128 kB have arrived already, and only wait for the service to read them
}

TEST_P(Connected, PacketsBeforeTheCloseArrive) {
    client.packets.clear();
    for (int i = 0; i < 100; i++) service.send(pkt("msg", {{"d", std::string(50000, 'x')}}));
    service.hangUp();
    ASSERT_TRUE(client.lost());
    client.until([&] { return client.packets.size() >= 100; }, 500);
    EXPECT_EQ(client.packets.size(), 100u);
}

TEST_P(Connected, InvalidFramesOnlyEndTheConnection) {
    std::mt19937 random(6);
    std::string noise(100000, 0);
    for (char& byte : noise) byte = char(random());
    for (const std::string& bytes :
         {"\0\0\0\0"s, "\1\0\0\1"s, "\xFF\xFF\xFF\xFF"s, "\0\0\0\3abc"s, "\0\0\0\4\0\0\0x"s, noise}) {
        service.sendBytes(bytes);
        ASSERT_TRUE(comesBack());
        service.send(pkt("fine"));
        ASSERT_TRUE(client.until([&] { return client.packets.back().type == "fine"; }));
    }
    EXPECT_EQ(client.net.connects, 7);
}

TEST_P(Connected, MeasuresTheRoundTripAndUsesLittleProcessorTime) {
    ULONGLONG began = GetTickCount64();
    if (GetParam()) service.waitFor("ping"); // the first ping checks that this is the service
    Pkt ping = service.waitFor("ping", 3000).packet;
    EXPECT_NEAR(double(GetTickCount64() - began), 1000, 300);
    EXPECT_LT(GetTickCount() - DWORD(std::stoul(ping.g("t"))), 100u);
    Sleep(200);
    clock_t busy = ::clock();
    Sleep(1000);
    EXPECT_LT(::clock() - busy, CLOCKS_PER_SEC / 40); // counts all threads of both sides, also with sanitizers
}

TEST_P(Connected, EndsAfterLongSilence) {
    auto livesOn = [&] {
        send("typing", 0); // makes the network thread look at the clock
        Sleep(200);
        return client.net.state == NET_UP;
    };
    for (int i = 0; i < 3; i++) { // each time an answer comes
        clock.skip(40);
        EXPECT_TRUE(livesOn());
    }
    service.silence(true);
    clock.skip(70);
    EXPECT_TRUE(livesOn());
    clock.skip(6);
    EXPECT_FALSE(livesOn());
    service.silence(false);
    ASSERT_TRUE(comesBack());

    service.sendBytes("\0\0\1\0half a frame"s);
    Sleep(200);
    service.silence(true);
    clock.skip(15);
    EXPECT_TRUE(livesOn());
    clock.skip(6);
    EXPECT_FALSE(livesOn());
}

// ---- connections that fail without being closed ----

// The client and the service work, but the network between them doesn't.
class BrokenNetwork : public testing::TestWithParam<bool> {
protected:
    Clock clock;
    Home home;
    Standin service{{.webPort = 0}};
    Relay relay{service.port(), "127.0.0.1", service.webPort()};
    Client client{GetParam() ? CLOSED_PORT : relay.port, GetParam() ? relay.webPort : CLOSED_PORT};

    void SetUp() override {
        home.pin(service, "127.0.0.1", client.net.port);
        client.start();
        ASSERT_TRUE(client.connected());
        ASSERT_TRUE(client.until([this] { return !client.packets.empty(); }));
    }
    bool noticesSilence() { // moves the clock forward until then
        const int connection = client.net.connects;
        const auto noticed = [&] { return client.net.silent || client.net.connects != connection; };
        for (int i = 0; i < 3 && !noticed(); i++) {
            clock.skip(5);
            client.until(noticed, 1500);
        }
        return noticed();
    }
};
INSTANTIATE_TEST_SUITE_P(, BrokenNetwork, testing::Bool(), [](auto& way) { return way.param ? "ByWeb" : "Directly"; });

TEST_P(BrokenNetwork, SilentConnectionIsReplaced) {
    relay.forget();
    client.net.send(pkt("msg_send", {{"content", "into the void"}}));
    ASSERT_TRUE(noticesSilence());
    ASSERT_TRUE(client.until([this] { return client.net.connects == 2 && client.net.answers(); }));
    ASSERT_TRUE(client.connected());
    EXPECT_EQ(service.waitFor("hello").client, 1);
    EXPECT_EQ(service.waitFor("hello").client, 2);
    EXPECT_TRUE(service.heard("msg_send").empty()) << "only the window may send it again";
}

TEST_P(BrokenNetwork, SilentConnectionCanRecover) {
    relay.stall(true);
    ASSERT_TRUE(noticesSilence());
    relay.refuse(true);
    client.net.send(pkt("typing"));
    relay.stall(false);
    EXPECT_TRUE(client.until([this] { return client.net.answers(); }));
    EXPECT_EQ(service.waitFor("typing").client, 1);
    EXPECT_EQ(client.net.connects, 1);
    relay.refuse(false);
    relay.forget(); // the other connection that was found meanwhile does no harm
    ASSERT_TRUE(noticesSilence());
    EXPECT_TRUE(client.until([this] { return client.net.connects == 2; }));
}

// The upload would start again on the next connection. On a train no connection lasts long.
TEST_P(BrokenNetwork, SilentConnectionWithAnUploadGetsMoreTime) {
    for (bool wakes : {true, false}) {
        client.net.sendBulk(pkt("upload_chunk"));
        relay.forget();
        clock.skip(8); // silent long enough for the extra time
        ASSERT_TRUE(noticesSilence());
        ASSERT_TRUE(client.until([this] { return client.net.nextFound.load(); }));
        EXPECT_FALSE(client.lost(500));
        if (wakes) relay.forget(false);
        else clock.skip(20);
        EXPECT_TRUE(client.until([&] { return client.net.answers() && client.net.connects == (wakes ? 1 : 2); }));
    }
}

// Without help the system would wait another six seconds by then.
TEST_P(BrokenNetwork, LostDataIsSentAgainSoon) {
    relay.refuse(true);
    relay.lose(true);
    client.net.send(pkt("typing"));
    EXPECT_FALSE(client.lost(7000));
    relay.lose(false);
    EXPECT_TRUE(client.until([this] { return !service.heard("typing").empty(); }, 3500));
    EXPECT_EQ(client.net.connects, 1);
}

TEST_P(BrokenNetwork, ConnectionIsCheckedImmediatelyAfterSleep) {
    clock.sleep(3600);
    EXPECT_FALSE(client.lost(3000)) << "the connection still works after the sleep";
    relay.forget();
    clock.sleep(3600);
    EXPECT_TRUE(client.until([this] { return client.net.connects == 2; }, 5000));
}

TEST_P(BrokenNetwork, ConnectionEndsWhenItsAddressIsLost) {
    relay.stall(true);
    {
        LostAddress cable;
        ASSERT_TRUE(client.lost());
    }
    relay.stall(false);
    EXPECT_TRUE(client.connected());
}

// ---- stopping ----

TEST_P(Connected, StopsImmediatelyWhileTheServiceReadsNothing) {
    auto stops = [&](const char* moment) {
        EXPECT_LT(client.stopped(), 1000) << moment;
        EXPECT_EQ(client.net.state, NET_DOWN);
    };
    service.silence(true);
    service.deafness(true);
    for (int i = 0; i < 20; i++) send("bulk", i, 256 << 10);
    Sleep(200);
    stops("with an upload that nobody takes");
}

TEST(Connecting, StopsImmediatelyInEveryState) {
    auto silent = [](int socket) {
        char byte[1000];
        while (read(socket, byte, sizeof byte) > 0) {}
    };
    auto silentWeb = [](SSL* web) {
        char byte[1000];
        while (SSL_read(web, byte, sizeof byte) > 0) {}
    };
    Server handshake(silent), upgrade(silentWeb);
    Standin service;
    struct Moment {
        const char* name;
        int port, webPort;
        const char* host = "127.0.0.1";
        NetState state = NET_CONNECTING;
    };
    for (const Moment& m : {Moment{"asking for the address", 1, 1, SLOW_HOST}, Moment{"dialling", deadPort(), 1},
                            Moment{"dialling the web route", 1, deadPort()}, Moment{"handshake", handshake.port, 1},
                            Moment{"web handshake", 1, handshake.port}, Moment{"upgrade", 1, upgrade.port},
                            Moment{"question", service.port(), 1}, Moment{"resting", 1, 1, "127.0.0.1", NET_DOWN}}) {
        Home home;
        Client client(m.port, m.webPort);
        client.net.host = m.host;
        client.start();
        client.until([] { return false; }, 300);
        EXPECT_EQ(client.net.state, m.state) << m.name;
        EXPECT_LT(client.stopped(), 1000) << m.name;
    }
}

TEST(Connecting, LastPacketIsSentBeforeStopping) {
    Home home;
    Standin service{{.webPort = 0}};
    for (int i = 0; i < 20; i++) {
        const bool web = i % 2;
        Client client(web ? CLOSED_PORT : service.port(), web ? service.webPort() : CLOSED_PORT);
        home.pin(service, "127.0.0.1", client.net.port);
        client.start();
        ASSERT_TRUE(client.connected());
        client.net.send(pkt("msg_send", {{"content", "bye"}}));
        client.net.stop();
        ASSERT_EQ(service.waitFor("msg_send", 1000).packet.g("content"), "bye") << i;
    }
}

// ---- the filter, and the pace of a shared screen ----

TEST(Filter, AcknowledgesScreenFramesAndMeasuresPings) {
    Home home;
    Standin service;
    home.pin(service);
    Client client(service.port(), CLOSED_PORT, &g_net); // the filter uses this one
    g_net.filter = packetFilter;
    client.start();
    ASSERT_TRUE(client.connected());
    ASSERT_TRUE(client.until([&] { return g_net.pingMs >= 0; }));
    EXPECT_LT(g_net.pingMs, 200);

    service.send(pkt("sv", {{"d", std::string(700, 'x')}})); // not acknowledged: the service hasn't asked for it
    service.send(pkt("mark"));
    ASSERT_TRUE(client.until([&] { return client.packets.back().type == "mark"; }));
    g_net.svAckOn = true;
    for (int size : {1000, 2000, 500}) service.send(pkt("sv", {{"u", "5"}, {"d", std::string(size, 'x')}}));
    for (const char* total : {"1000", "3000", "3500"}) EXPECT_EQ(service.waitFor("sack").packet.g("n"), total);

    int ms = g_net.pingMs;
    std::string later = std::to_string(GetTickCount() + 5000), longAgo = std::to_string(GetTickCount() - 60500);
    for (const Rec& pong : {Rec{}, Rec{{"t", later}}, Rec{{"t", longAgo}}}) service.send(pkt("pong", pong));
    for (const char* type : {"va", "sack", "stream_rate", "stream_key", "stream_codec", "SV", "svx", "last"})
        service.send(pkt(type));
    ASSERT_TRUE(client.until([&] { return client.packets.back().type == "last"; }));
    EXPECT_EQ(g_net.pingMs, ms);
    EXPECT_LT(GetTickCount() - g_net.answeredUpTo(), 5000u);
    g_net.answeredPing -= 6000; // the next ping has not been answered yet
    EXPECT_EQ(g_net.answeredUpTo(), g_net.answeredPing);
    std::string passed;
    for (const Pkt& p : client.packets) passed += p.type + " ";
    EXPECT_TRUE(passed.ends_with("mark SV svx last ")) << passed;
}

TEST(ScreenPacing, MeasuresFromTheNewestFrameThatArrived) {
    Clock clock;
    Net net;
    DWORD now = GetTickCount();
    net.rttWindowAt = now;
    net.svSent = {{now - 900, 100}, {now - 500, 200}, {now - 100, 300}};
    net.svAcked(99);
    EXPECT_EQ(net.svSent.size(), 3u);
    EXPECT_EQ(net.rttMin, 0u);
    net.svAcked(250);
    EXPECT_EQ(net.svSent.size(), 1u);
    EXPECT_NEAR(net.rttMin, 500, 50);
    net.svAcked(300);
    EXPECT_NEAR(net.rttMin, 100, 50);
    clock.skip(11); // the next interval of 10 s begins
    net.svSent = {{GetTickCount() - 300, 400}};
    net.svAcked(400);
    EXPECT_NEAR(net.rttPrevMin, 100, 50);
    EXPECT_NEAR(net.rttMin, 300, 50);
}
