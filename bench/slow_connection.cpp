// How late a message arrives over a slow connection while the pictures of its channel are being downloaded.
// Run it as: tests/with-display build/release/bench/slow_connection
#include <benchmark/benchmark.h>

#include <arpa/inet.h>
#include <poll.h>
#include <sys/socket.h>

#include <atomic>
#include <thread>

#include "driver/person.h"

namespace {

// A relay between client and service passes on a limited number of bytes per step in each
// direction. The benchmark fills a channel with pictures, lets a client sign in through the relay,
// and waits until it asks for the first file. It then times four messages, each from being said
// until the client shows it, and reports the longest wait.
constexpr int BYTES_A_SECOND = 100000;

// A slow connection between the client and the service. It limits both directions.
class SlowConnection {
public:
    explicit SlowConnection(int service) : service(service) {
        door = opened(0);
        listen(door, 4);
        sockaddr_in at{};
        socklen_t size = sizeof at;
        // Port 0 lets the system choose a free port, so the number has to be read back before a
        // client can be told.
        getsockname(door, (sockaddr*)&at, &size);
        port = ntohs(at.sin_port);
        // Started last, because run() reads the listening socket.
        thread = std::thread([this] { run(); });
    }
    ~SlowConnection() {
        stopping = true;
        // The thread polls the door, so it must have ended before the door is closed.
        thread.join();
        close(door);
    }
    int port = 0;

private:
    // The buffers are small, because data in them can't be overtaken.
    static int opened(int to) {
        const int s = socket(AF_INET, SOCK_STREAM, 0), small = 8192;
        // Set before connecting or listening, because TCP agrees on its window then. Accepted
        // sockets take over the sizes of the listening one.
        setsockopt(s, SOL_SOCKET, SO_RCVBUF, &small, sizeof small);
        setsockopt(s, SOL_SOCKET, SO_SNDBUF, &small, sizeof small);
        sockaddr_in at{};
        at.sin_family = AF_INET;
        at.sin_port = htons(uint16_t(to));
        at.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        if (to ? connect(s, (sockaddr*)&at, sizeof at) : bind(s, (sockaddr*)&at, sizeof at)) perror("socket"), exit(1);
        return s;
    }

    void run() {
        constexpr int STEP_MS = 10;
        while (!stopping) {
            pollfd knocks{door, POLLIN, 0};
            if (poll(&knocks, 1, STEP_MS) < 1) continue;
            // One client is served at a time; others wait in the queue of listen().
            const int client = accept(door, nullptr, nullptr), other = opened(service);
            for (bool open = true; open && !stopping;) {
                // 100000 * 10 / 1000 = 1000 bytes for each step and direction.
                char bytes[BYTES_A_SECOND * STEP_MS / 1000];
                std::this_thread::sleep_for(std::chrono::milliseconds(STEP_MS));
                for (auto [from, to] : {std::pair(client, other), std::pair(other, client)}) {
                    const ssize_t n = recv(from, bytes, sizeof bytes, MSG_DONTWAIT);
                    // Stays open if the whole piece was passed on or nothing is waiting (EAGAIN).
                    // The end of the stream (0) and other errors close both sides.
                    open &= n > 0 ? send(to, bytes, size_t(n), MSG_NOSIGNAL) == n : n < 0 && errno == EAGAIN;
                }
            }
            close(client);
            close(other);
        }
    }

    int service, door = -1;
    std::atomic<bool> stopping = false;
    std::thread thread;
};

void messageAmongPictures(benchmark::State& state) {
    Standin service;
    PersonsHome home;
    const Standin::Id mira = service.addUser("mira"), tovi = service.addUser("tovi"),
                      gid = service.addServer("Harbour", mira), cid = service.channel("general", gid);
    service.join(gid, tovi);
    SlowConnection connection(service.port());
    const std::string address = "127.0.0.1:" + std::to_string(connection.port);
    // The client connects to the relay's port, so the service's fingerprint is noted under that
    // address.
    home.write("known_server.txt", address + " " + service.fingerprint() + "\n");
    home.signIn(service, mira);
    for (int i = 0; i < 8; i++) {
        const std::string name = "berth" + std::to_string(i) + ".png";
        // Eight times 250000 bytes take about 20 s at this speed. Each picture is filled with
        // another byte, so no two are equal.
        service.say(cid, tovi, "", service.addFile(name, std::string(250000, char(i)), 40, 40));
    }
    Person person(home, {"--server", address});
    service.waitFor("file_get");
    std::this_thread::sleep_for(std::chrono::milliseconds(500));
    double longest = 0;
    for (auto _ : state)
        for (int i = 0; i < 4; i++) {
            // The number makes each text unique, so find() can't be satisfied by an earlier
            // message.
            const std::string text = "The tide turns at " + std::to_string(i);
            const auto said = std::chrono::steady_clock::now();
            service.say(cid, tovi, text);
            eventually([&] { return bool(person.find(text)); });
            const std::chrono::duration<double> took = std::chrono::steady_clock::now() - said;
            longest = std::max(longest, took.count());
        }
    state.counters["longest s"] = longest;
}
BENCHMARK(messageAmongPictures)->Iterations(1)->Unit(benchmark::kSecond);

} // namespace

BENCHMARK_MAIN();
