// The socket and the thread for voice over UDP. The protocol is in sound/datagram.h.
#include <poll.h>
#include <pthread.h>
#include <unistd.h>

#include "ui/anim.h"
#include "voice/audio.h"
#include "voice/sound/datagram.h"

static int64_t now() { return int64_t(preciseMs()); }

// Errors are ignored: missing answers show every problem.
static void transmit(int socket, const std::string& datagram) { send(socket, datagram.data(), datagram.size(), 0); }

UdpVoice::UdpVoice() = default;
UdpVoice::~UdpVoice() { stop(); }

void UdpVoice::start(const sockaddr_storage& address, socklen_t length, const std::string& tokenHex,
                     const std::string& keyHex) {
    stop();
    const auto credentials = sound::Credentials::fromHex(tokenHex, keyHex);
    if (!length || !credentials) return;
    const int opened = ::socket(address.ss_family, SOCK_DGRAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
    if (opened < 0) return;
    if (connect(opened, (const sockaddr*)&address, length) != 0) {
        close(opened);
        return;
    }
    std::lock_guard lock(m);
    socket = opened;
    if (route && route->credentials() == *credentials) route->forgetAnswers();
    else route = std::make_unique<sound::UdpRoute>(*credentials);
    running = true;
    thread = std::thread([this] { run(); });
}

void UdpVoice::stop() {
    if (!running.exchange(false)) return;
    shutdown(socket, SHUT_RD); // wakes the thread from poll()
    thread.join();
    std::lock_guard lock(m);
    close(std::exchange(socket, -1));
}

bool UdpVoice::send(uint32_t seq, const std::string& frame) {
    std::lock_guard lock(m);
    const int64_t time = now();
    if (socket < 0 || !route->alive(time)) return false;
    // While I speak, hellos are more frequent: otherwise I might talk for seconds over a dead connection.
    if (time >= route->nextHello(true)) transmit(socket, route->hello(time));
    transmit(socket, route->voice(seq, frame));
    return !route->doubtful(time); // false: the frame is also sent through the session
}

bool UdpVoice::carries() {
    std::lock_guard lock(m);
    return socket >= 0 && route->alive(now()) && !route->doubtful(now());
}

void UdpVoice::run() {
    pthread_setname_np(pthread_self(), "udp voice");
    while (running) {
        pollfd wanted{socket, POLLIN, 0};
        if (poll(&wanted, 1, greet()) > 0) receive();
    }
}

// Sends a hello if one is due. Returns the milliseconds until the next.
int UdpVoice::greet() {
    std::lock_guard lock(m);
    const int64_t time = now();
    if (time >= route->nextHello()) transmit(socket, route->hello(time));
    return int(route->nextHello() - time);
}

void UdpVoice::receive() {
    char bytes[4096];
    const ssize_t size = recv(socket, bytes, sizeof bytes, 0);
    if (size <= 0) return;
    std::unique_lock lock(m);
    const auto voice = route->take({bytes, size_t(size)}, now());
    lock.unlock();
    if (voice) g_audio.onVoiceSeq(voice->uid, voice->sequence, voice->frame);
}
