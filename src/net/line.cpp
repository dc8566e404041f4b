#include "net/line.h"

#include <ctime>
#include <utility>

#include <ifaddrs.h>
#include <net/if.h>
#include <netdb.h>
#include <netinet/tcp.h>
#include <unistd.h>

void Line::close() {
    stream.close();
    if (wire >= 0) ::close(std::exchange(wire, -1));
}

void Line::abandon() {
    const linger atOnce{1, 0};
    setsockopt(wire, SOL_SOCKET, SO_LINGER, &atOnce, sizeof atOnce);
    shutdown(wire, SHUT_RDWR); // the bridge hears of it
    close();
}

// By itself the system waits twice as long each time: after a stall of 15 s for 12 more, and on a train the next one
// has begun by then. But it never waits beyond the moment at which it may give up, so that one is kept a little ahead.
void Line::repeatOften(bool on) {
    constexpr DWORD AHEAD_MS = 2000;
    tcp_info info{};
    socklen_t size = sizeof info;
    if (getsockopt(wire, IPPROTO_TCP, TCP_INFO, &info, &size)) return;
    const DWORD now = GetTickCount();
    if (info.tcpi_ca_state == TCP_CA_Open && !info.tcpi_backoff) calmAt = now;
    const DWORD patienceMs = on ? now - calmAt + AHEAD_MS : 0; // 0: the system's own
    setsockopt(wire, IPPROTO_TCP, TCP_USER_TIMEOUT, &patienceMs, sizeof patienceMs);
}

// The system tells nobody whose address has gone: it goes on sending into the void. But it lets nobody else have it.
bool addressGone(int socket) {
    sockaddr_storage mine{};
    socklen_t size = sizeof mine;
    if (getsockname(socket, (sockaddr*)&mine, &size)) return false;
    if (mine.ss_family == AF_INET) ((sockaddr_in&)mine).sin_port = 0;
    else if (mine.ss_family == AF_INET6) ((sockaddr_in6&)mine).sin6_port = 0;
    else return false;
    const int probe = ::socket(mine.ss_family, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    if (probe < 0) return false;
    const bool gone = bind(probe, (const sockaddr*)&mine, size) && errno == EADDRNOTAVAIL;
    ::close(probe);
    return gone;
}

bool goesUnheard(int socket) {
    constexpr int OFTEN = 5; // each time after twice the pause, so some seconds
    tcp_info info{};
    socklen_t size = sizeof info;
    return !getsockopt(socket, IPPROTO_TCP, TCP_INFO, &info, &size) && info.tcpi_retransmits >= OFTEN;
}

std::string networkAddresses() {
    std::string all;
    ifaddrs* first = nullptr;
    if (getifaddrs(&first)) return all;
    for (const ifaddrs* a = first; a; a = a->ifa_next) {
        const int family = a->ifa_addr && a->ifa_flags & IFF_RUNNING ? a->ifa_addr->sa_family : AF_UNSPEC;
        const socklen_t size = family == AF_INET ? sizeof(sockaddr_in) : family == AF_INET6 ? sizeof(sockaddr_in6) : 0;
        char text[NI_MAXHOST];
        if (size && !getnameinfo(a->ifa_addr, size, text, sizeof text, nullptr, 0, NI_NUMERICHOST))
            all += std::string(text) + " ";
    }
    freeifaddrs(first);
    return all;
}

long long sleptMs() {
    const auto now = [](clockid_t clock) {
        timespec time{};
        clock_gettime(clock, &time);
        return time.tv_sec * 1000LL + time.tv_nsec / 1'000'000;
    };
    const long long awake = now(CLOCK_MONOTONIC); // first: a pause between the two looks is no sleep for long
    return now(CLOCK_BOOTTIME) - awake;
}
