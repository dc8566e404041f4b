/*
 * Turns a client's bytes into one stream: first an HTTP upgrade, then WebSocket frames whose
 * payloads are joined regardless of where frames begin or end. Incomplete input stays in the
 * buffer until a later call completes it, and replies are appended for the caller to send. Pings
 * are numbered, and take checks that pongs return in the same order.
 */
#include "web.h"

#include <openssl/evp.h>
#include <openssl/sha.h>

#include <algorithm>
#include <cctype>

namespace standin {

static std::string header(const std::string& request, const std::string& name) {
    // Only the search uses the lower-case copy, so the name must be given in lower case. The value
    // comes from the original, as the key is case-sensitive.
    std::string lower = request;
    std::transform(lower.begin(), lower.end(), lower.begin(), [](unsigned char c) { return char(tolower(c)); });
    // The line break in front prevents a match in the middle of a longer name.
    size_t at = lower.find("\r\n" + name + ":");
    if (at == std::string::npos) return {};
    at = request.find_first_not_of(' ', at + name.size() + 3);
    return request.substr(at, request.find("\r\n", at) - at);
}

// Proves that the server understood the upgrade (RFC 6455, 4.2.2).
static std::string acceptKey(const std::string& key) {
    std::string text = key + "258EAFA5-E914-47DA-95CA-C5AB0DC85B11";
    // 20 bytes of digest become 28 characters and a terminator, which fit into 32.
    unsigned char digest[SHA_DIGEST_LENGTH], base64[32];
    SHA1((const unsigned char*)text.data(), text.size(), digest);
    return std::string((const char*)base64, EVP_EncodeBlock(base64, digest, sizeof digest));
}

bool Web::upgrade(std::string& answer) {
    size_t end = buffer.find("\r\n\r\n");
    // An unfinished request may wait for more, but only below 8192 bytes.
    if (end == std::string::npos) return buffer.size() < 8192;
    // Keeps the last header's line break, which header() needs to find the end of its value. Bytes
    // after the blank line stay in the buffer as the first frames.
    std::string request = buffer.substr(0, end + 2);
    buffer.erase(0, end + 4);
    std::string key = header(request, "sec-websocket-key");
    int status = refuse ? refuse : request.rfind("GET /app ", 0) != 0 ? 404 : key.empty() ? 400 : 0;
    if (status) {
        answer += "HTTP/1.1 " + std::to_string(status) + " No\r\nContent-Length: 0\r\nConnection: close\r\n\r\n";
        return false;
    }
    answer += "HTTP/1.1 101 Switching Protocols\r\nUpgrade: websocket\r\nConnection: Upgrade\r\n"
              "Sec-WebSocket-Accept: " +
              acceptKey(key) + "\r\n\r\n";
    upgraded = true;
    return true;
}

bool Web::take(std::string_view bytes, std::string& stream, std::string& answer) {
    buffer += bytes;
    if (!upgraded) {
        if (!upgrade(answer)) return false;
        // The request is still incomplete, which isn't an error.
        if (!upgraded) return true;
    }
    for (;;) {
        auto byte = [&](size_t i) { return size_t((unsigned char)buffer[i]); };
        if (buffer.size() < 2) return true;
        size_t length = byte(1) & 0x7F, at = 2;
        // Lengths up to 125 fit into the second byte; 126 and 127 announce 2 or 8 further bytes. A
        // length of 300 arrives as 126, 1, 44.
        size_t more = length == 126 ? 2 : length == 127 ? 8 : 0;
        if (buffer.size() < at + more + 4) return true;
        if (more) length = 0;
        while (more--) length = length << 8 | byte(at++);
        // Checked before waiting for the payload, so that an oversized frame isn't collected
        // first.
        if (length > 64u << 20 || !(byte(1) & 0x80)) return false; // frames from clients must be masked
        if (buffer.size() < at + 4 + length) return true;
        std::string payload = buffer.substr(at + 4, length);
        for (size_t i = 0; i < length; i++) payload[i] ^= buffer[at + i % 4];
        int opcode = int(byte(0) & 0x0F);
        buffer.erase(0, at + 4 + length);
        if (opcode == 8) return false;
        if (opcode == 9) answer += frame(10, payload);
        // The first pong must say "ping 1", the next "ping 2"; one that is out of order or wasn't
        // asked for ends the connection.
        if (opcode == 10 && payload != "ping " + std::to_string(++pongs)) return false;
        if (opcode <= 2) stream += payload;
    }
}

std::string Web::ping() { return frame(9, "ping " + std::to_string(++pings)); }

// Each frame is marked as final. 200 bytes get the length 126, 0, 200, while 70000 bytes need 127
// and eight length bytes.
std::string Web::frame(int opcode, std::string_view payload, bool masked) {
    std::string out(1, char(0x80 | opcode));
    int more = payload.size() < 126 ? 0 : payload.size() < 65536 ? 2 : 8;
    out += char(more == 0 ? payload.size() : more == 2 ? 126 : 127);
    while (more--) out += char(payload.size() >> (8 * more));
    if (!masked) return out.append(payload);
    const char mask[] = "mask"; // any four bytes
    out[1] |= char(0x80);
    out.append(mask, 4);
    for (size_t i = 0; i < payload.size(); i++) out += char(payload[i] ^ mask[i % 4]);
    return out;
}

} // namespace standin
