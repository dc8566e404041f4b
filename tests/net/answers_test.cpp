// All combinations of what answers at the service's port and at the web port, with which certificate, and what the
// client knows about the service. In each the client must trust only the service, and show a true status.
// Each case runs in its own process and network, on the real ports; without the right to create networks it uses free
// ports of this computer. A part of the cases always runs; QV_ALL_ANSWERS=1 runs all.
#include <net/if.h>
#include <sched.h>
#include <sys/ioctl.h>
#include <unistd.h>

#include "client.h"
#include "net/trust.h"
#include "outside.h"

namespace {

enum At { THE_SERVICE, NOBODY, SILENCE, SOMEBODY, AT_COUNT };
// What answers at the web port. TUNNEL: the WebSocket route. HOTEL: the page where a network wants a sign-in.
enum Web { NO_WEB, SILENT_WEB, TUNNEL, PAGE, MOVED, MISSING, BROKEN, HOTEL, WEB_COUNT };
enum Shows { ITS_OWN, ANOTHER, VOUCHED, SHOWS_COUNT }; // certificate of the web server; ITS_OWN belongs to the service
enum Known { RIGHT, NOTHING, OLDER, KNOWN_COUNT };

struct Case {
    At at;
    Web web;
    Shows shows;
    Known known;

    std::string text() const {
        const char *ats[] = {"the service", "nobody", "silence", "a stranger"},
                   *webs[] = {"nobody", "silence", "the tunnel", "200", "302 to itself", "404", "502", "a hotel"},
                   *shown[] = {"the service's", "another", "a vouched"}, *pins[] = {"right", "nothing", "older"};
        return std::string("port: ") + ats[at] + ", web: " + webs[web] + " with " + shown[shows] +
               " certificate, known: " + pins[known];
    }
};

std::vector<Case> allCases() {
    std::vector<Case> all;
    for (int i = 0; i < AT_COUNT * WEB_COUNT * SHOWS_COUNT * KNOWN_COUNT; i++) {
        const Case c{At(i % AT_COUNT), Web(i / AT_COUNT % WEB_COUNT), Shows(i / AT_COUNT / WEB_COUNT % SHOWS_COUNT),
                     Known(i / AT_COUNT / WEB_COUNT / SHOWS_COUNT)};
        const bool hasOne = c.web > SILENT_WEB && c.web != HOTEL; // otherwise its certificate can't vary
        if (hasOne || c.shows == ANOTHER) all.push_back(c);
    }
    return all;
}

bool ownNetwork() {
    if (unshare(CLONE_NEWNET) && unshare(CLONE_NEWUSER | CLONE_NEWNET)) return false;
    ifreq loopback{};
    strcpy(loopback.ifr_name, "lo");
    loopback.ifr_flags = IFF_UP;
    const int socket = ::socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    const bool up = ioctl(socket, SIOCSIFFLAGS, &loopback) == 0;
    close(socket);
    return up;
}

// Runs a case in its own process; returns its output if it fails, otherwise an empty text.
std::string complaint(size_t number) {
    const std::string command =
        "QV_ANSWERS=" + std::to_string(number) + " /proc/$PPID/exe --gtest_filter='Answers.*' 2>&1";
    std::string said;
    FILE* from = popen(command.c_str(), "re");
    for (int c; (c = fgetc(from)) != EOF;) said += char(c);
    return pclose(from) ? said + "it failed" : "";
}

void play(const Case& c) {
    const bool own = ownNetwork();
    const int PORT = own ? SERVICE_PORT : 0, WEB_PORT = own ? 443 : 0;
    Home home;
    Folder folder;
    const std::string webFolder = c.shows == ITS_OWN ? folder.path : folder / "web";
    std::filesystem::create_directories(webFolder);

    // The service always runs, because a tunnel may lead to it while its own port is closed.
    Standin service(
        {.port = c.at == THE_SERVICE ? PORT : 0, .webPort = c.web == TUNNEL ? WEB_PORT : -1, .folder = folder.path});
    const auto answers = [](const char* head) {
        return [text = std::string("HTTP/1.1 ") + head + "\r\n\r\n"](SSL* s) {
            SSL_write(s, text.data(), int(text.size()));
        };
    };
    const char* const heads[] = {"",
                                 "",
                                 "",
                                 "200 OK",
                                 "302 Found\r\nLocation: /login",
                                 "404 Not Found",
                                 "502 Bad Gateway",
                                 "302 Found\r\nLocation: https://hotel.example/hello"};
    std::optional<Server> stranger, web;
    int port = CLOSED_PORT, webPort = CLOSED_PORT + 1;
    if (c.at == THE_SERVICE) port = service.port();
    if (c.at == SILENCE) port = deadPort(PORT);
    if (c.at == SOMEBODY) port = stranger.emplace(answers("200 OK"), PORT, folder / "stranger").port;
    if (c.at == NOBODY && own) port = PORT;
    if (c.web == SILENT_WEB) webPort = deadPort(WEB_PORT);
    if (c.web == TUNNEL) webPort = service.webPort();
    if (c.web > TUNNEL) webPort = web.emplace(answers(heads[c.web]), WEB_PORT, webFolder).port;

    Variable store("SSL_CERT_FILE", c.shows == VOUCHED ? (webFolder + "/identity.pem").c_str() : "/dev/null");
    const std::string server = "127.0.0.1:" + std::to_string(port) + " ";
    if (c.known != NOTHING)
        home.write("known_server.txt", server + (c.known == RIGHT ? service.fingerprint() : "00:11") + "\n");
    if (c.known == RIGHT) home.write("route.txt", std::to_string(port)); // as after an earlier run

    Client client(port, webPort);
    client.start();
    const auto settled = [&] {
        return !client.packets.empty() || client.questions || !client.net.statusText().empty();
    };
    ASSERT_TRUE(client.until(settled, 60000));
    const std::string said = client.net.statusText();

    const bool there = c.at == THE_SERVICE || c.web == TUNNEL, vouched = c.web == TUNNEL && c.shows == VOUCHED;
    const bool asks = there && c.known == NOTHING && !vouched, strange = there && c.known == OLDER && !vouched;
    EXPECT_EQ(client.questions, asks);
    EXPECT_EQ(strangerAnswers(), strange) << said;
    if (asks) {
        EXPECT_EQ(client.net.fingerprintAsked(), service.fingerprint());
        client.net.answerFingerprint(true);
        client.until([&] { return !client.packets.empty(); });
    }
    EXPECT_EQ(!client.packets.empty(), there && !strange) << said;
    if (!client.packets.empty()) { EXPECT_EQ(home.read("known_server.txt"), server + service.fingerprint() + "\n"); }

    const bool known = c.known == RIGHT && c.shows == ITS_OWN; // a hotel doesn't have the known certificate
    const bool mayBeHotel = !there && (c.web == HOTEL || (c.web == PAGE && c.shows != VOUCHED && !known));
    EXPECT_EQ(said.starts_with("This network may want you to sign in first."), mayBeHotel) << said;
    EXPECT_EQ(said.find("not verified") != std::string::npos, strange) << said;
}

} // namespace

TEST(Answers, OnlyTheServiceIsTrusted) {
    const std::vector<Case> all = allCases();
    if (const char* number = getenv("QV_ANSWERS")) return play(all[size_t(atoi(number))]);

    const size_t step = getenv("QV_ALL_ANSWERS") ? 1 : 11; // a prime, so that each kind of answer is included
    std::atomic<size_t> next{0}, held{0}, played{0};
    std::vector<std::thread> players;
    for (unsigned i = 0; i < std::max(4u, std::thread::hardware_concurrency()); i++)
        players.emplace_back([&] {
            for (size_t n; (n = next.fetch_add(step)) < all.size(); played++) {
                const std::string told = complaint(n);
                held += told.empty();
                EXPECT_EQ(told, "") << n << ", " << all[n].text();
            }
        });
    for (std::thread& player : players) player.join();
    std::cout << held << " of " << played << " combinations hold\n";
}
