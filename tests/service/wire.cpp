/*
 * Carries a client's session between a non-blocking socket and its TLS layers: one on the direct
 * route, or an inner one within WebSocket frames within an outer one on the web route. read
 * unwraps input and cuts the plain text into bodies by their 4-byte lengths; put wraps output and
 * queues it, and flush sends as much as the socket accepts. Reading also queues output, because
 * handshakes and pings need answers.
 */
#include "wire.h"

#include <fcntl.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdlib>

namespace standin {

static const size_t MAX_FRAME = 64u << 20;

Wire::Wire(int socket, const Identity& identity, const Identity* web) : socket(socket), inner(identity.context.get()) {
    if (web) outer = std::make_unique<Tls>(web->context.get());
    int yes = 1;
    setsockopt(socket, IPPROTO_TCP, TCP_NODELAY, &yes, sizeof yes);
    // read and flush both rely on EAGAIN to stop; a blocking socket would hold up the other
    // clients.
    fcntl(socket, F_SETFL, fcntl(socket, F_GETFL) | O_NONBLOCK);
}

Wire::~Wire() { close(socket); }

// Collects what the layers have to send, and queues it for the socket.
void Wire::collect() {
    std::string bytes = inner.out();
    if (outer) {
        if (messyWeb && web.open()) mess(bytes);
        else if (!bytes.empty()) outer->put(Web::frame(2, bytes));
        // Fetched even if the inner session had nothing to send, since the outer handshake and
        // WebSocket answers leave this way too.
        bytes = outer->out();
    }
    toSend += bytes;
}

// Does what the protocol allows, but hardly any server does: frames of any size and kind, masked or not, with pings
// between them, in TLS records that begin and end anywhere.
void Wire::mess(std::string_view bytes) {
    std::string frames;
    while (!bytes.empty()) {
        // May be 0, which makes an empty frame. The pieces below have at least one byte, so that
        // loop advances each time.
        size_t size = std::min(bytes.size(), size_t(random() % (random() % 4 ? 200 : 70000)));
        frames += Web::frame(int(random() % 3), bytes.substr(0, size), random() % 2);
        bytes.remove_prefix(size);
        if (random() % 4 == 0) frames += web.ping();
    }
    for (std::string_view left = frames; !left.empty();) {
        size_t size = std::min(left.size(), size_t(1 + random() % (random() % 4 ? 30 : 16000)));
        outer->put(left.substr(0, size));
        left.remove_prefix(size);
    }
}

bool Wire::take(std::string_view bytes) {
    if (!outer) return inner.take(bytes, plain);
    std::string tunnel, stream, answer;
    bool open = outer->take(bytes, tunnel);
    web.refuse = refuseWeb;
    // The last bytes before the outer session ended may still hold data, so they are read before
    // its end is reported.
    if (!tunnel.empty()) open = web.take(tunnel, stream, answer) && open;
    if (!answer.empty()) outer->put(answer);
    return (stream.empty() || inner.take(stream, plain)) && open;
}

bool Wire::read(std::vector<std::string>& bodies) {
    char bytes[65536];
    bool open = true;
    // At most 16 * 65536 bytes, or 1 MiB, in one call.
    for (int i = 0; open && i < 16; i++) { // then other clients get their turn
        ssize_t got = recv(socket, bytes, sizeof bytes, 0);
        if (got < 0 && errno == EINTR) continue;
        if (got < 0 && errno == EAGAIN) break;
        // 0 means that the peer has closed its side. Once the session is ending, input is read and
        // dropped.
        open = got > 0 && (ending || take({bytes, size_t(got)}));
    }
    if (ending) return open;
    collect();
    size_t at = 0;
    while (plain.size() - at >= 4) {
        size_t size = 0;
        for (int i = 0; i < 4; i++) size = size << 8 | (unsigned char)plain[at + i];
        // Checked before waiting for the body, so a bad length ends the connection at once.
        if (size == 0 || size > MAX_FRAME) return false;
        // An incomplete body stays in plain together with its length, and the next read starts
        // from there.
        if (plain.size() - at - 4 < size) break;
        bodies.push_back(plain.substr(at + 4, size));
        at += 4 + size;
    }
    plain.erase(0, at);
    return open;
}

void Wire::put(std::string_view bytes) {
    inner.put(bytes);
    collect();
}

bool Wire::flush() {
    size_t sent = 0;
    while (sent < toSend.size()) {
        // Without MSG_NOSIGNAL, writing to a closed connection would raise SIGPIPE and could end
        // the process.
        ssize_t got = send(socket, toSend.data() + sent, toSend.size() - sent, MSG_NOSIGNAL);
        if (got < 0 && errno == EINTR) continue;
        if (got < 0 && errno == EAGAIN) break;
        if (got < 0) return false;
        sent += size_t(got);
    }
    toSend.erase(0, sent);
    // Closing the socket completely would discard what the client has not read yet.
    if (ending && toSend.empty()) shutdown(socket, SHUT_WR);
    return true;
}

void Wire::end() {
    if (ending) return;
    inner.finish();
    if (outer) {
        // The inner session's farewell has to be framed before the closing frame, after which no
        // more data may follow.
        collect();
        outer->put(Web::frame(8, ""));
        outer->finish();
    }
    collect();
    ending = true;
}

} // namespace standin
