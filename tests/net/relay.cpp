#include "net/relay.h"

#include <arpa/inet.h>
#include <linux/filter.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>

static const size_t MOST_WAITING = 256 << 10; // in bytes; with more the sender has to wait

static sockaddr_in place(const std::string& address, int port) {
    sockaddr_in place{AF_INET, htons(uint16_t(port)), {}};
    inet_pton(AF_INET, address.c_str(), &place.sin_addr);
    return place;
}

// Also works while the computer doesn't have the address.
static int bound(int type, const std::string& address, int& port) {
    const int s = socket(AF_INET, type | SOCK_NONBLOCK | SOCK_CLOEXEC, 0), yes = 1;
    setsockopt(s, IPPROTO_IP, IP_FREEBIND, &yes, sizeof yes);
    sockaddr_in here = place(address, port);
    socklen_t size = sizeof here;
    bind(s, (const sockaddr*)&here, size);
    if (type == SOCK_STREAM) listen(s, 64);
    getsockname(s, (sockaddr*)&here, &size);
    port = ntohs(here.sin_port);
    return s;
}

Relay::Relay(int target, const std::string& address, int web) : address(address), target(target), webTarget(web) {
    listener = bound(SOCK_STREAM, address, port);
    datagramSocket = bound(SOCK_DGRAM, address, port);
    if (web > 0) webListener = bound(SOCK_STREAM, address, webPort);
    thread = std::thread([this] { run(); });
}

Relay::~Relay() {
    ended = true;
    thread.join();
    cut();
    for (const Talker& talker : talkers) close(talker.socket);
    for (int s : {listener, webListener, datagramSocket})
        if (s >= 0) close(s);
}

void Relay::stall(bool on) { stalled = on; }
void Relay::refuse(bool on) { refusing = on; }
void Relay::deafen(bool on) { deaf = on; }

void Relay::forget(bool on) {
    std::lock_guard lock(m);
    for (Pair& pair : pairs) pair.forgotten = on;
}

void Relay::lose(bool on) {
    std::lock_guard lock(m);
    sock_filter nothing = BPF_STMT(BPF_RET | BPF_K, 0);
    const sock_fprog passes{1, &nothing};
    for (const Pair& pair : pairs)
        setsockopt(pair.client, SOL_SOCKET, on ? SO_ATTACH_FILTER : SO_DETACH_FILTER, &passes, sizeof passes);
}

void Relay::cut() {
    std::lock_guard lock(m);
    for (const Pair& pair : pairs) {
        close(pair.client);
        close(pair.service);
    }
    pairs.clear();
}

void Relay::accept(int from, int to) {
    const int client = accept4(from, nullptr, nullptr, SOCK_NONBLOCK | SOCK_CLOEXEC);
    if (client < 0) return;
    count++;
    const int service = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0), yes = 1;
    const sockaddr_in there = place("127.0.0.1", to);
    if (refusing || connect(service, (const sockaddr*)&there, sizeof there)) {
        close(client);
        close(service);
        return;
    }
    for (int s : {client, service}) setsockopt(s, IPPROTO_TCP, TCP_NODELAY, &yes, sizeof yes);
    pairs.push_back({client, service, {client, service, {}}, {service, client, {}}});
}

// Returns false if that side has closed the connection and all its data was forwarded.
bool Relay::move(Way& way, short events) {
    char bytes[65536];
    if (events && way.waiting.size() < MOST_WAITING) {
        const ssize_t got = recv(way.from, bytes, sizeof bytes, MSG_DONTWAIT);
        if (got > 0) way.waiting.append(bytes, size_t(got));
        else way.over |= got == 0 || errno != EAGAIN;
    }
    const ssize_t sent = send(way.to, way.waiting.data(), way.waiting.size(), MSG_DONTWAIT | MSG_NOSIGNAL);
    if (sent > 0) way.waiting.erase(0, size_t(sent));
    return !(way.over && way.waiting.empty()) && (sent >= 0 || errno == EAGAIN);
}

void Relay::datagrams(const std::vector<pollfd>& ready) {
    char bytes[4096];
    const bool lost = deaf || stalled;
    if (ready[0].revents) {
        sockaddr_in from{};
        socklen_t size = sizeof from;
        const ssize_t got = recvfrom(datagramSocket, bytes, sizeof bytes, 0, (sockaddr*)&from, &size);
        const std::string who((const char*)&from, sizeof from);
        auto talker = std::ranges::find(talkers, who, &Talker::address);
        if (talker == talkers.end()) {
            const sockaddr_in there = place("127.0.0.1", target);
            talkers.push_back({who, socket(AF_INET, SOCK_DGRAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0)});
            talker = talkers.end() - 1;
            connect(talker->socket, (const sockaddr*)&there, sizeof there);
        }
        if (got > 0 && !lost) send(talker->socket, bytes, size_t(got), 0);
    }
    for (size_t i = 1; i < ready.size(); i++) {
        if (!ready[i].revents) continue;
        const ssize_t got = recv(ready[i].fd, bytes, sizeof bytes, 0);
        const std::string& who = talkers[i - 1].address;
        if (got > 0 && !lost)
            sendto(datagramSocket, bytes, size_t(got), 0, (const sockaddr*)who.data(), sizeof(sockaddr_in));
    }
}

void Relay::run() {
    while (!ended) {
        std::vector<pollfd> all{{datagramSocket, POLLIN, 0}};
        for (const Talker& talker : talkers) all.push_back({talker.socket, POLLIN, 0});
        const size_t first = all.size();
        all.push_back({listener, POLLIN, 0});
        all.push_back({webListener, POLLIN, 0});
        std::unique_lock lock(m);
        for (const Pair& pair : pairs) {
            const bool passes = !stalled && !pair.forgotten;
            const auto wishes = [&](const Way& way, const Way& back) {
                return short((way.waiting.size() < MOST_WAITING && !way.over ? POLLIN : 0) |
                             (back.waiting.empty() ? 0 : POLLOUT));
            };
            all.push_back({passes ? pair.client : -1, wishes(pair.up, pair.down), 0});
            all.push_back({passes ? pair.service : -1, wishes(pair.down, pair.up), 0});
        }
        lock.unlock();
        if (poll(all.data(), all.size(), 20) <= 0) continue;
        datagrams({all.begin(), all.begin() + long(first)});
        lock.lock();
        size_t at = first + 2;
        for (auto pair = pairs.begin(); pair != pairs.end() && at + 1 < all.size(); at += 2) {
            const bool same = all[at].fd < 0 || all[at].fd == pair->client; // false after cut()
            const bool idle = stalled || pair->forgotten || !(all[at].revents | all[at + 1].revents);
            // Data sent into a dead connection would never have left the client's computer, so it is dropped.
            const bool reset = all[at].revents & POLLERR;
            if (!same || idle ||
                (!reset && move(pair->up, all[at].revents & ~POLLOUT) &&
                 move(pair->down, all[at + 1].revents & ~POLLOUT))) {
                ++pair;
                continue;
            }
            close(pair->client);
            close(pair->service);
            pair = pairs.erase(pair);
        }
        if (all[first].revents) accept(listener, target);
        if (all[first + 1].revents) accept(webListener, webTarget);
    }
}
