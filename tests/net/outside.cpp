#include "outside.h"

#include <arpa/inet.h>
#include <dlfcn.h>
#include <netdb.h>
#include <sys/socket.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <cstring>
#include <ctime>

#include "net/session.h"
#include "tls.h"

// ---- replacements for system functions, used by the whole program ----

static std::atomic<int> skipped{0}, slept{0};

void Clock::skip(int seconds) { skipped += seconds; }
void Clock::sleep(int seconds) { slept += seconds; }
Clock::~Clock() { skipped = slept = 0; }

extern "C" int clock_gettime(clockid_t clock, timespec* time) noexcept {
    int result = int(syscall(SYS_clock_gettime, clock, time));
    if (clock == CLOCK_MONOTONIC) time->tv_sec += skipped;
    if (clock == CLOCK_BOOTTIME) time->tv_sec += skipped + slept;
    return result;
}

static std::atomic<bool> addressLost{false};

LostAddress::LostAddress() { addressLost = true; }
LostAddress::~LostAddress() { addressLost = false; }

extern "C" int bind(int socket, const sockaddr* address, socklen_t size) noexcept {
    const auto* in = (const sockaddr_in*)address;
    if (addressLost && in->sin_family == AF_INET && in->sin_addr.s_addr == htonl(INADDR_LOOPBACK)) {
        errno = EADDRNOTAVAIL;
        return -1;
    }
    return int(syscall(SYS_bind, socket, address, size));
}

extern "C" int getaddrinfo(const char* name, const char* service, const addrinfo* hints, addrinfo** out) {
    static const auto real = (decltype(&getaddrinfo))dlsym(RTLD_NEXT, "getaddrinfo");
    if (name && !strcmp(name, SLOW_HOST)) {
        sleep(3);
        return EAI_AGAIN;
    }
    if (name && !strcmp(name, UNKNOWN_HOST)) return EAI_NONAME;
    return real(name && !strcmp(name, SERVICE_HOST) ? "127.0.0.1" : name, service, hints, out);
}

// ---- servers ----

static int listenAt(int& port, int backlog) {
    sockaddr_in address{};
    socklen_t size = sizeof address;
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    address.sin_port = htons(uint16_t(port));
    int listener = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    bind(listener, (sockaddr*)&address, size);
    listen(listener, backlog);
    getsockname(listener, (sockaddr*)&address, &size);
    port = ntohs(address.sin_port);
    return listener;
}

Server::Server(std::function<void(int)> serve, int wanted) : port(wanted) {
    listener = listenAt(port, 16);
    thread = std::thread([this, serve] {
        for (int client; (client = accept(listener, nullptr, nullptr)) >= 0; close(client)) serve(client);
    });
}

static std::function<void(int)> behindTls(std::function<void(SSL*)> serve, const std::string& folder) {
    return [serve, identity = standin::loadIdentity(folder)](int client) {
        SSL* web = SSL_new(identity.context.get());
        SSL_set_fd(web, client);
        std::string request;
        char byte;
        if (SSL_accept(web) == 1)
            while (!request.ends_with("\r\n\r\n") && SSL_read(web, &byte, 1) == 1 && byte) request += byte;
        if (request.starts_with("GET /app HTTP/1.1\r\n")) serve(web);
        else SSL_write(web, "HTTP/1.1 400 Bad Request\r\n\r\n", 28); // web servers don't accept binary data
        SSL_shutdown(web);
        SSL_free(web);
    };
}

Server::Server(std::function<void(SSL*)> serve, int port, const std::string& folder)
    : Server(behindTls(std::move(serve), folder), port) {}

Server::~Server() {
    shutdown(listener, SHUT_RDWR);
    thread.join();
    close(listener);
}

int deadPort(int port) {
    // The queue has room for one connection, and nobody accepts it: the system drops further attempts.
    listenAt(port, 0);
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    address.sin_port = htons(uint16_t(port));
    for (int i = 0; i < 3; i++)
        connect(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0), (sockaddr*)&address, sizeof address);
    return port;
}
