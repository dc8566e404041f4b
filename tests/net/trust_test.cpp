/*
 * Checks how the client decides whether to accept a service's certificate: by the fingerprint in
 * known_server.txt, by asking the user, or through a web route whose certificate the system
 * verifies. The tests run a client against a local Standin or a bare Server with a fixed answer,
 * then look at its state, status text, number of questions and the stored file. To change the
 * certificate, they replace the service on the same port while the client's stored or pending
 * fingerprint remains.
 */
#include "client.h"
#include "net/trust.h"
#include "outside.h"
#include "platform/fulldisk.h"

// The count of connections must still be 0, so this fits only a client that has never been
// connected. That is why the tests create a new client after a certificate has changed.
static bool refuses(Client& client) {
    return client.net.state == NET_DOWN && client.net.connects == 0 &&
           client.net.statusText().find("server identity not verified") != std::string::npos;
}

TEST(Trust, FingerprintIsKnownOnlyForItsServer) {
    Home home;
    Net net;
    net.host = "chat.example";
    // Host and port have to match as a whole: "xchat.example" merely ends with the host, and 4755
    // is merely the beginning of 47555. The line end may be missing or follow a space.
    for (auto [file, pin] : {std::pair{"chat.example:47555 AA:BB\n", "AA:BB"},
                             {"chat.example:47555 AA:BB \r\n", "AA:BB"},
                             {"chat.example:47555 AA:BB", "AA:BB"},
                             {"xchat.example:47555 AA:BB\n", ""},
                             {"chat.example:4755 AA:BB\n", ""},
                             {"", ""}}) {
        home.write("known_server.txt", file);
        EXPECT_EQ(net.knownFp(), pin) << file;
    }
}

TEST(Trust, NewServerIsConfirmedOnceAndChangedCertificateRefused) {
    Home home;
    auto service = std::make_unique<Standin>();
    const int port = service->port();
    {
        Client client(port);
        client.answer = 1;
        client.start();
        ASSERT_TRUE(client.connected());
        EXPECT_EQ(client.questions, 1);
        EXPECT_EQ(client.net.fingerprintAsked(), service->fingerprint());
        EXPECT_EQ(home.read("known_server.txt"), service->address() + " " + service->fingerprint() + "\n");
        service->drop();
        client.lost();
        client.net.retryNow();
        ASSERT_TRUE(client.connected());
        EXPECT_EQ(client.questions, 1);
    }
    // reset(new ...) builds the new service before it destroys the old one, so a separate call has
    // to free the port first.
    service.reset();
    Folder folder; // it has another certificate
    service.reset(new Standin({.port = port, .folder = folder.path}));
    Client client(port);
    client.answer = 1;
    client.start();
    EXPECT_TRUE(client.until([&] { return refuses(client); }));
    EXPECT_TRUE(client.net.statusText().ends_with(" Retrying...")); // the known certificate may come back
    // Although the client would say yes, a changed certificate leads to no question until
    // forgetFingerprint() has removed the old one.
    EXPECT_EQ(client.questions, 0);
    client.net.forgetFingerprint();
    client.net.retryNow();
    ASSERT_TRUE(client.connected());
    EXPECT_EQ(client.questions, 1);
}

TEST(Trust, UnsavedFingerprintIsReportedAndStaysKnown) {
    Home home;
    home.write("known_server.txt", "other.example:1 AA\n");
    Standin service;
    Client client(service.port());
    client.answer = 1;
    {
        // The disk is limited only within this block. Saving must fail without damaging the old
        // file, and the accepted fingerprint stays known to the client until forgetFingerprint()
        // clears it.
        FullDisk disk(10);
        client.start();
        client.connected();
    }
    EXPECT_TRUE(takePinFailure());
    EXPECT_EQ(home.read("known_server.txt"), "other.example:1 AA\n");
    EXPECT_EQ(client.net.knownFp(), service.fingerprint());
    client.net.forgetFingerprint();
    EXPECT_EQ(client.net.knownFp(), "");
}

TEST(Trust, RefusalHoldsTheConnectionUntilTheUserTriesAgain) {
    Home home;
    Standin service({.webPort = 0});
    Client client(service.port(), service.webPort()); // on other routes the client would ask again
    client.start();
    ASSERT_TRUE(client.until([&] { return client.questions == 1; }));
    client.net.retryNow(); // pressed before the answer, so it has no effect afterwards
    client.net.answerFingerprint(false);
    EXPECT_TRUE(client.until([&] { return refuses(client); }));
    EXPECT_TRUE(client.net.statusText().ends_with(").")) << client.net.statusText();
    // The condition never holds, so this waits out the whole limit and gives an unwanted automatic
    // retry time to show itself.
    client.until([] { return false; }, 1500);
    EXPECT_EQ(client.questions, 1);
    EXPECT_EQ(client.net.state, NET_DOWN);
    EXPECT_EQ(home.read("known_server.txt"), "");

    client.answer = 1;
    client.net.retryNow();
    ASSERT_TRUE(client.connected());
    EXPECT_EQ(client.questions, 2);
}

TEST(Trust, NeverAsksToTrustANetworksSignInPage) {
    // `portal` tells whether the answer must count as a sign-in page. A redirect does so if it
    // leads to another host, but not if it stays on the same one.
    const struct {
        const char* answer;
        bool portal;
    } cases[] = {
        {"302 Found\r\nLocation: https://hotel.example/hello", true},
        {"511 Network Authentication Required", true},
        {"200 OK\r\nContent-Type: text/html", true},
        {"302 Found\r\nLocation: /login", false}, // a web server of the service's operator
        {"302 Found\r\nLocation: https://127.0.0.1/login", false},
        {"404 Not Found", false},
    };
    for (const auto& c : cases) {
        const std::string answer = std::string("HTTP/1.1 ") + c.answer + "\r\n\r\n";
        const auto serve = [&](SSL* s) { SSL_write(s, answer.data(), int(answer.size())); };
        Server web(serve), everywhere(serve);
        // Each answer is tried with no stored fingerprint and with one that doesn't match, since
        // neither case may lead to a question.
        for (const char* pin : {"", "00:11"}) {
            Home home;
            home.write("route.txt", std::to_string(everywhere.port)); // this route is tried first
            if (*pin) home.write("known_server.txt", "127.0.0.1:" + std::to_string(everywhere.port) + " " + pin + "\n");
            Client client(everywhere.port, web.port);
            client.start();
            client.until([&] { return client.questions || !client.net.statusText().empty(); });
            EXPECT_EQ(client.questions, 0) << c.answer;
            EXPECT_EQ(client.net.statusText() == "This network may want you to sign in first.", c.portal) << c.answer;
            EXPECT_FALSE(strangerAnswers()) << c.answer;
        }
    }

    Home home;
    // This handler gets the bare socket, so the reply goes out unencrypted. Its length is 18
    // characters and two line ends of two bytes, 22 in all.
    Server clear([](int s) { EXPECT_GT(write(s, "HTTP/1.1 302 Found\r\n\r\n", 22), 0); });
    Client client(clear.port, clear.port);
    client.start();
    EXPECT_TRUE(client.until([&] { return client.net.statusText().starts_with("This network"); }));
}

TEST(Trust, QuestionChangesWithTheServersCertificate) {
    Home home;
    Folder folder;
    auto service = std::make_unique<Standin>();
    const int port = service->port();
    Client client(port);
    client.start();
    ASSERT_TRUE(client.until([&] { return client.questions == 1; }));
    service.reset();
    service.reset(new Standin({.port = port, .folder = folder.path}));
    // If the question still held the first fingerprint, the answer below would confirm a
    // certificate that is no longer in use.
    EXPECT_TRUE(client.until([&] { return client.net.fingerprintAsked() == service->fingerprint(); }, 30000));
    client.net.answerFingerprint(true);
    EXPECT_TRUE(client.connected());
}

// If the system trusts the web route's certificate, the client accepts the service's own one without a question.
TEST(Trust, OnlyAVerifiedWebRouteConfirmsTheService) {
    Home home;
    Folder folder;
    auto service = std::make_unique<Standin>(StandinOptions{.webPort = 0});
    const int port = service->port(), webPort = service->webPort();
    auto connects = [&](int web) {
        Client client(port, web);
        client.net.host = SERVICE_HOST;
        client.start();
        bool accepted =
            client.until([&] { return client.net.state == NET_UP || refuses(client); }) && client.connected(0);
        // Exactly one of the two must be true. After a timeout both are false, so that fails here
        // as well.
        EXPECT_NE(accepted, refuses(client)) << client.net.statusText();
        EXPECT_EQ(client.questions, 0);
        return accepted;
    };
    const std::string line = std::string(SERVICE_HOST) + ":" + std::to_string(port) + " ";
    EXPECT_FALSE(connects(CLOSED_PORT));
    EXPECT_FALSE(connects(webPort)); // nobody whom the system trusts has signed its certificate

    folder.write("trusted.pem", service->certificate());
    Variable store("SSL_CERT_FILE", (folder / "trusted.pem").c_str());
    // The certificate in the system's store is not enough by itself: without the web route the
    // service is still refused and nothing is saved.
    EXPECT_FALSE(connects(CLOSED_PORT));
    EXPECT_EQ(home.read("known_server.txt"), "");
    EXPECT_TRUE(connects(webPort));
    EXPECT_EQ(home.read("known_server.txt"), line + service->fingerprint() + "\n");
    EXPECT_TRUE(connects(CLOSED_PORT)); // the fingerprint is known now

    service.reset();
    service.reset(new Standin({.port = port, .webPort = webPort, .folder = folder.path}));
    // The store still holds the old certificate, so neither route can confirm the new one. After
    // the store is updated, the web route replaces the saved line instead of adding a second, as
    // the comparison with the whole file shows.
    EXPECT_FALSE(connects(CLOSED_PORT));
    EXPECT_FALSE(connects(webPort));
    folder.write("trusted.pem", service->certificate());
    EXPECT_TRUE(connects(webPort));
    EXPECT_EQ(home.read("known_server.txt"), line + service->fingerprint() + "\n");
    EXPECT_TRUE(connects(CLOSED_PORT));
}
