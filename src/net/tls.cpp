#include "net/tls.h"

#include <poll.h>
#include <unistd.h>

#include <openssl/err.h>

#include "platform/platform.h"

SSL_CTX* newTlsContext(int oldestVersion) {
    SSL_CTX* context = SSL_CTX_new(TLS_client_method());
    if (!context) return nullptr;
    SSL_CTX_set_min_proto_version(context, oldestVersion);
    SSL_CTX_set_verify(context, SSL_VERIFY_NONE, nullptr); // the caller checks the certificate
    // Frames carry their length, so a connection that was cut off can't be mistaken for a complete one.
    SSL_CTX_set_options(context, SSL_OP_IGNORE_UNEXPECTED_EOF);
    SSL_CTX_set_mode(context, SSL_MODE_ENABLE_PARTIAL_WRITE | SSL_MODE_ACCEPT_MOVING_WRITE_BUFFER);
    // A session ticket is input without data. read() shall return 0 for it, so that the caller can go on.
    SSL_CTX_clear_mode(context, SSL_MODE_AUTO_RETRY);
    return context;
}

std::string tlsError() {
    const char* reason = ERR_reason_error_string(ERR_get_error());
    ERR_clear_error();
    return reason ? reason : "closed by the other side";
}

// Converts the result of an OpenSSL call to that of read() and write(), and notes what the next call has to wait for.
static long outcome(SSL* tls, int result, short& needs) {
    needs = 0;
    if (result > 0) return result;
    int why = SSL_get_error(tls, result);
    if (why == SSL_ERROR_WANT_READ) needs = POLLIN;
    if (why == SSL_ERROR_WANT_WRITE) needs = POLLOUT;
    return needs ? 0 : -1;
}

long TlsStream::read(char* to, size_t size) {
    ERR_clear_error(); // or an old error would be taken for one of this call
    return outcome(tls, SSL_read(tls, to, int(std::min(size, size_t(1) << 30))), readNeeds);
}

long TlsStream::peek(char* to, size_t size) {
    ERR_clear_error();
    return outcome(tls, SSL_peek(tls, to, int(size)), readNeeds);
}

long TlsStream::write(const char* from, size_t size) {
    ERR_clear_error();
    return outcome(tls, SSL_write(tls, from, int(std::min(size, size_t(1) << 30))), writeNeeds);
}

// After an error or a hang-up nothing is waited for: the next call reports it.
void TlsStream::polled(short events) {
    if (events & (readNeeds | POLLERR | POLLHUP | POLLNVAL)) readNeeds = 0;
    if (events & (writeNeeds | POLLERR | POLLHUP | POLLNVAL)) writeNeeds = 0;
}

bool TlsStream::await(unsigned long long deadline) {
    pollfd wanted{socket, short(readNeeds | writeNeeds), 0};
    for (;;) {
        long long left = (long long)(deadline - GetTickCount64());
        int ready = left > 0 ? poll(&wanted, 1, int(left)) : 0;
        if (ready < 0 && errno == EINTR) continue;
        polled(wanted.revents);
        return ready > 0;
    }
}

bool TlsStream::say(std::string text, unsigned long long deadline) {
    while (!text.empty()) {
        const long sent = write(text.data(), text.size());
        if (sent < 0 || (sent == 0 && !await(deadline))) return false;
        text.erase(0, size_t(sent));
    }
    return true;
}

bool TlsStream::open(SSL_CTX* context, int connected, const char* serverName, int ms) {
    ERR_clear_error();
    socket = connected;
    tls = SSL_new(context);
    if (!tls || !SSL_set_fd(tls, socket) || !SSL_set_tlsext_host_name(tls, serverName)) return false;
    unsigned long long deadline = GetTickCount64() + ms;
    long done;
    do {
        ERR_clear_error();
        done = outcome(tls, SSL_connect(tls), readNeeds);
    } while (done == 0 && await(deadline));
    return done > 0;
}

void TlsStream::close() {
    ERR_clear_error();
    if (tls && SSL_is_init_finished(tls)) SSL_shutdown(tls);
    ERR_clear_error(); // SSL_shutdown fails if the connection is lost
    SSL_free(tls);
    if (socket >= 0) ::close(socket);
    *this = {};
}
