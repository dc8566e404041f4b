// A connection to the service whose upward direction is slow, behind a router that buffers everything it gets.
// Used by tests and benchmarks of voice beside a share. It carries one connection at a time, and no datagrams.
// Any thread; it has its own.
#pragma once
#include <atomic>
#include <thread>

#include <netinet/tcp.h>
#include <poll.h>

#include "driver/program.h"

class SlowLine {
public:
    // The service is kept by reference and must outlive the line. The socket listens before the
    // constructor returns, so a client can connect at once.
    SlowLine(const Standin& service, int kbps) : kbps(kbps), service(service) {
        // Port 0 lets the system choose a free one, which getsockname() then reports.
        sockaddr_in here = loopback(0);
        socklen_t size = sizeof here;
        if (bind(listener, (sockaddr*)&here, size) || listen(listener, 1)) abort();
        getsockname(listener, (sockaddr*)&here, &size);
        port = ntohs(here.sin_port);
        thread = std::thread([this] {
            for (int client; (client = accept4(listener, nullptr, nullptr, SOCK_CLOEXEC)) >= 0; close(client))
                carry(client);
        });
    }
    ~SlowLine() {
        // The order matters: the flag ends a running carry() at its next turn, and the shutdown
        // wakes a waiting accept4(). The socket is closed only after the join, so that the thread
        // cannot use a number that has been given to another file.
        ending = true;
        shutdown(listener, SHUT_RDWR);
        thread.join();
        close(listener);
    }

    std::string address() const { return "127.0.0.1:" + std::to_string(port); }
    void isKnownAt(const PersonsHome& home) const {
        home.write("known_server.txt", address() + " " + service.fingerprint() + "\n");
    }

    std::atomic<int> kbps;

private:
    using Clock = std::chrono::steady_clock;

    static sockaddr_in loopback(int port) { return {AF_INET, htons(uint16_t(port)), {htonl(INADDR_LOOPBACK)}, {}}; }

    static bool take(const pollfd& from, std::string& into) { // false if the peer has closed the connection
        char bytes[65536];
        // Without an event, recv() would block and hold up the other direction too.
        const ssize_t got = from.revents ? recv(from.fd, bytes, sizeof bytes, 0) : 0;
        if (got > 0) into.append(bytes, size_t(got));
        return got > 0 || !from.revents;
    }

    static void give(int to, std::string& from, size_t most) {
        // What send() does not take stays in the buffer for the next turn. MSG_NOSIGNAL keeps a
        // closed peer from ending the program with SIGPIPE.
        const ssize_t sent = from.empty() ? 0 : send(to, from.data(), std::min(from.size(), most), MSG_NOSIGNAL);
        if (sent > 0) from.erase(0, size_t(sent));
    }

    void carry(int client) {
        const int far = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0), yes = 1;
        const sockaddr_in there = loopback(service.port());
        if (connect(far, (const sockaddr*)&there, sizeof there)) abort();
        // Otherwise the system could hold back small pieces and add delays that are not part of
        // the simulated line.
        for (int end : {client, far}) setsockopt(end, IPPROTO_TCP, TCP_NODELAY, &yes, sizeof yes);
        std::string up, down;
        for (auto before = Clock::now(); !ending;) {
            pollfd ends[] = {{client, POLLIN, 0}, {far, POLLIN, 0}};
            // The timeout of 1 ms keeps the upward buffer draining while nothing new arrives.
            poll(ends, 2, 1);
            const auto now = Clock::now();
            const std::chrono::duration<double, std::milli> passed = now - std::exchange(before, now);
            // Milliseconds times kbps are bits: 1 ms at 2000 kbps allows 250 bytes. Time in which
            // nothing was waiting is not saved up, so an idle line permits no burst later.
            give(far, up, size_t(passed.count() * kbps / 8));
            if (!take(ends[0], up) || !take(ends[1], down)) break;
            give(client, down, down.size());
        }
        close(far);
    }

    const Standin& service;
    const int listener = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    int port = 0;
    std::atomic<bool> ending{false};
    std::thread thread;
};
