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
    const linger atOnce{1, 0}; // closing drops what was not sent yet
    setsockopt(wire, SOL_SOCKET, SO_LINGER, &atOnce, sizeof atOnce);
    shutdown(wire, SHUT_RDWR); // so that the bridge notices
    close();
}

// By default the system doubles the pause before each repetition. After 15 s without a connection it waits for 12 more,
// and on a train the next tunnel may come by then. But it repeats before TCP_USER_TIMEOUT, when it would give up. So
// each call sets that to 2 s from now: the system repeats that often, and never gives up.
void Line::repeatOften(bool on) {
    constexpr DWORD AHEAD_MS = 2000;
    tcp_info info{};
    socklen_t size = sizeof info;
    if (getsockopt(wire, IPPROTO_TCP, TCP_INFO, &info, &size)) return;
    const DWORD now = GetTickCount();
    if (info.tcpi_ca_state == TCP_CA_Open && !info.tcpi_backoff) calmAt = now;
    const DWORD patienceMs = on ? now - calmAt + AHEAD_MS : 0; // 0: the system's default
    setsockopt(wire, IPPROTO_TCP, TCP_USER_TIMEOUT, &patienceMs, sizeof patienceMs);
}

// The system doesn't report that the address has gone, and goes on sending in vain. But binding to that address fails.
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
    constexpr int OFTEN = 5; // the pause doubles each time, so this takes some seconds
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
    const long long awake = now(CLOCK_MONOTONIC); // first: a delay between the calls counts as sleep only this once
    return now(CLOCK_BOOTTIME) - awake;
}
