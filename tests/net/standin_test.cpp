// The stand-in service against the protocol, with a client of a few lines: what the real client is tested against must
// itself be right.
#include "net/packet.h"
#include "standin.h"

#include <arpa/inet.h>
#include <netinet/in.h>
#include <openssl/ssl.h>
#include <openssl/x509.h>
#include <sys/socket.h>
#include <unistd.h>

#include <gtest/gtest.h>

namespace {

// Speaks packets and waits for answers; nothing else of the real client.
class Caller {
public:
    explicit Caller(const Standin& service) : context(SSL_CTX_new(TLS_client_method())), ssl(SSL_new(context)) {
        socket = ::socket(AF_INET, SOCK_STREAM, 0);
        timeval limit{5, 0};
        setsockopt(socket, SOL_SOCKET, SO_RCVTIMEO, &limit, sizeof limit);
        sockaddr_in address{};
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        address.sin_port = htons(uint16_t(service.port()));
        SSL_set_fd(ssl, socket);
        open = connect(socket, (sockaddr*)&address, sizeof address) == 0 && SSL_connect(ssl) == 1;
    }
    ~Caller() {
        SSL_free(ssl);
        SSL_CTX_free(context);
        close(socket);
    }

    void send(const Pkt& p) {
        std::string frame = encode(p);
        open = open && SSL_write(ssl, frame.data(), int(frame.size())) == int(frame.size());
    }

    // The next packet, or one without a type when the connection ended or nothing came for five seconds.
    Pkt next() {
        std::string head = read(4);
        if (head.size() < 4) return {};
        size_t size = 0;
        for (char c : head) size = size << 8 | (unsigned char)c;
        Pkt p;
        EXPECT_TRUE(decode(read(size), p));
        return p;
    }

    // Skips others until one of that type comes.
    Pkt expect(const std::string& type) {
        for (;;) {
            Pkt p = next();
            if (p.type == type || p.type.empty()) {
                EXPECT_EQ(p.type, type);
                return p;
            }
            if (p.type == "error") ADD_FAILURE() << "waiting for " << type << ": " << p.g("ctx") << ": " << p.g("msg");
        }
    }

    Pkt ask(const Pkt& question, const std::string& answer) {
        send(question);
        return expect(answer);
    }

    std::string fingerprint() {
        X509* cert = SSL_get1_peer_certificate(ssl);
        unsigned char digest[32];
        X509_digest(cert, EVP_sha256(), digest, nullptr);
        X509_free(cert);
        std::string text;
        char pair[4];
        for (unsigned char byte : digest) text += (snprintf(pair, sizeof pair, "%02X:", byte), pair);
        return text.substr(0, 95);
    }

    bool open = false;

private:
    std::string read(size_t size) {
        std::string data(size, 0);
        size_t at = 0;
        while (at < size) {
            int got = SSL_read(ssl, data.data() + at, int(size - at));
            if (got <= 0) return {};
            at += size_t(got);
        }
        return data;
    }

    SSL_CTX* context;
    SSL* ssl;
    int socket;
};

Pkt pkt(const char* type, const Rec& fields = {}) { return {type, {fields}}; }

std::string text(long long number) { return std::to_string(number); }

// The record of that kind whose key has this value.
Rec find(const Pkt& p, const char* kind, const char* key, const std::string& value) {
    for (const Rec& r : p.records)
        if (rg(r, "k") == kind && rg(r, key) == value) return r;
    return {};
}

Pkt signIn(Caller& c, Standin& s, long long uid) {
    c.send(pkt("hello", {{"client", "Quorvel/2.0"}, {"ver", "44"}, {"os", "mac"}}));
    c.send(pkt("resume", {{"token", s.token(uid)}}));
    c.expect("hello_ok");
    EXPECT_EQ(c.expect("auth_ok").g("uid"), text(uid));
    return c.expect("ready");
}

} // namespace

TEST(Standin, RegistersWithCaptchaAndMailCode) {
    Standin s;
    Caller c(s);
    ASSERT_TRUE(c.open);
    EXPECT_EQ(c.fingerprint(), s.fingerprint());
    EXPECT_EQ(c.ask(pkt("hello"), "hello_ok").g("mail"), "1");
    Pkt old = c.ask(pkt("captcha_new"), "captcha"), picture = c.ask(pkt("captcha_new"), "captcha");
    EXPECT_EQ(picture.g("img").substr(1, 3), "PNG");

    Rec form{{"email", "mira@example.test"},
             {"username", "mira"},
             {"password", "Blue-Kettle-42"},
             {"tos", "1"},
             {"age", "1"},
             {"cap_id", old.g("id")},
             {"cap", s.captcha()}};
    EXPECT_EQ(c.ask(pkt("username_check", {{"username", "mira"}}), "uname").g("ok"), "1");
    EXPECT_EQ(c.ask(pkt("register", form), "error").g("ctx"), "register"); // only the newest picture counts
    form["cap_id"] = c.ask(pkt("captcha_new"), "captcha").g("id");
    form["cap"] = s.captcha();
    std::string ticket = c.ask(pkt("register", form), "need_verify").g("ticket");
    c.ask(pkt("verify_email", {{"ticket", ticket}, {"code", "x"}}), "error");
    c.send(pkt("verify_email", {{"ticket", ticket}, {"code", s.code("mira@example.test")}}));
    Pkt ok = c.expect("auth_ok");
    EXPECT_EQ(ok.g("name"), "mira");
    c.expect("ready");

    Caller again(s); // the token is good for the next connection
    again.send(pkt("resume", {{"token", ok.g("token")}}));
    EXPECT_EQ(again.expect("auth_ok").g("uid"), ok.g("uid"));
}

TEST(Standin, TwoPeopleTalk) {
    Standin s;
    auto mira = s.addUser("mira"), tovi = s.addUser("tovi");
    auto harbour = s.addServer("Harbour", mira);
    s.join(harbour, tovi);
    std::string general = text(s.channel("general"));
    Caller a(s), b(s);
    Pkt ready = signIn(a, s, mira);
    signIn(b, s, tovi);
    EXPECT_EQ(rg(find(ready, "c", "cid", general), "perms"), "8388607");
    EXPECT_EQ(rg(find(ready, "u", "uid", text(tovi)), "name"), "tovi");

    a.send(pkt("msg_send", {{"cid", general}, {"content", "hello"}, {"nonce", "1"}}));
    std::string mid = b.expect("msg").g("mid");
    EXPECT_EQ(a.expect("msg").g("mid"), mid);
}
