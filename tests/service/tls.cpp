/*
 * Makes or loads a self-signed certificate, packs it with its key into an SSL_CTX, and runs server
 * sessions over two memory buffers. Both ways of getting an identity end in identityOf, and a
 * session is built from the resulting context. Incoming bytes go through take, which also drives
 * the handshake, while outgoing text goes through put. What either produces for the peer stays in
 * the output buffer until out() drains it, so the caller has to collect after take, put and
 * finish, or the handshake stalls.
 */
#include "tls.h"

#include <openssl/bio.h>
#include <openssl/err.h>
#include <openssl/evp.h>
#include <openssl/pem.h>
#include <openssl/rand.h>
#include <openssl/x509v3.h>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstdio>
#include <filesystem>
#include <stdexcept>

namespace standin {

using Key = std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)>;
using Certificate = std::unique_ptr<X509, decltype(&X509_free)>;

static void must(bool fine, const char* what) {
    if (!fine) throw std::runtime_error(std::string("stand-in service: ") + what + " failed");
}

// ---- certificate ----

static void addExtension(X509* cert, int kind, const char* value) {
    X509V3_CTX context;
    X509V3_set_ctx_nodb(&context);
    // The certificate is both issuer and subject here, because it signs itself.
    X509V3_set_ctx(&context, cert, cert, nullptr, nullptr, 0);
    X509_EXTENSION* extension = X509V3_EXT_conf_nid(nullptr, &context, kind, value);
    must(extension, "certificate extension");
    // This stores a copy, so the extension still has to be freed here; -1 appends it at the end.
    X509_add_ext(cert, extension, -1);
    X509_EXTENSION_free(extension);
}

static Certificate newCertificate(EVP_PKEY* key) {
    Certificate cert(X509_new(), X509_free);
    // The field counts from zero: 2 means version 3, which extensions require.
    X509_set_version(cert.get(), 2);
    unsigned char serial[8];
    must(RAND_bytes(serial, sizeof serial) == 1, "random number");
    // Clearing the top bit keeps the number positive, and setting the lowest one keeps the first
    // byte from being zero: 0x80 becomes 0x01, 0xFE becomes 0x7F.
    serial[0] = (serial[0] & 0x7F) | 1;
    std::unique_ptr<BIGNUM, decltype(&BN_free)> number(BN_bin2bn(serial, sizeof serial, nullptr), BN_free);
    BN_to_ASN1_INTEGER(number.get(), X509_get_serialNumber(cert.get()));
    // Starting a day in the past lets a peer whose clock runs slow accept the certificate.
    X509_gmtime_adj(X509_getm_notBefore(cert.get()), -86400);
    X509_gmtime_adj(X509_getm_notAfter(cert.get()), 3650L * 86400);
    X509_set_pubkey(cert.get(), key);
    X509_NAME* name = X509_get_subject_name(cert.get());
    X509_NAME_add_entry_by_txt(name, "CN", MBSTRING_ASC, (const unsigned char*)"quorvel-app", -1, -1, 0);
    X509_set_issuer_name(cert.get(), name);
    addExtension(cert.get(), NID_subject_alt_name, "DNS:quorvel-app,DNS:quorvel.example,DNS:localhost,IP:127.0.0.1");
    // Signing comes last, as the signature covers all the fields set above. The result is the
    // signature's size, so success is anything above 0.
    must(X509_sign(cert.get(), key, EVP_sha256()) > 0, "signing the certificate");
    return cert;
}

static std::string fingerprintOf(X509* cert) {
    unsigned char digest[32];
    unsigned size = 0;
    must(X509_digest(cert, EVP_sha256(), digest, &size) == 1 && size == 32, "fingerprint");
    std::string text;
    char pair[4];
    for (unsigned char byte : digest) {
        snprintf(pair, sizeof pair, "%02X:", byte);
        text += pair;
    }
    text.pop_back();
    return text;
}

static Identity identityOf(EVP_PKEY* key, X509* cert) {
    SSL_CTX* context = SSL_CTX_new(TLS_server_method());
    must(context, "TLS context");
    Identity identity;
    // Owned from here on, so that the context is freed if a later step throws.
    identity.context.reset(context, SSL_CTX_free);
    SSL_CTX_set_min_proto_version(context, TLS1_2_VERSION); // the outer session of the web route may use 1.2
    // The context takes its own references, so the caller may free the key and the certificate
    // afterwards.
    must(SSL_CTX_use_certificate(context, cert) == 1 && SSL_CTX_use_PrivateKey(context, key) == 1, "certificate");
    identity.fingerprint = fingerprintOf(cert);
    BIO* memory = BIO_new(BIO_s_mem());
    PEM_write_bio_X509(memory, cert);
    char* text = nullptr;
    long size = BIO_get_mem_data(memory, &text);
    identity.pem.assign(text, size);
    BIO_free(memory);
    return identity;
}

Identity makeIdentity() {
    Key key(EVP_EC_gen("P-256"), EVP_PKEY_free);
    must(key != nullptr, "making a key");
    return identityOf(key.get(), newCertificate(key.get()).get());
}

Identity loadIdentity(const std::string& folder) {
    if (folder.empty()) {
        // Initialized once, so all calls without a folder share one context and one fingerprint.
        static const Identity ofThisProcess = makeIdentity();
        return ofThisProcess;
    }
    std::filesystem::create_directories(folder);
    std::string path = folder + "/identity.pem"; // key and certificate in one file, so that neither is ever missing
    Key key(nullptr, EVP_PKEY_free);
    Certificate cert(nullptr, X509_free);
    if (FILE* file = fopen(path.c_str(), "r")) {
        // Read in the order of writing: looking for the key first would skip a certificate that
        // stood before it.
        key.reset(PEM_read_PrivateKey(file, nullptr, nullptr, nullptr));
        cert.reset(PEM_read_X509(file, nullptr, nullptr, nullptr));
        fclose(file);
    }
    // If either part can't be read, both are made anew, since an old certificate wouldn't match a
    // new key.
    if (!key || !cert) {
        key.reset(EVP_EC_gen("P-256"));
        must(key != nullptr, "making a key");
        cert = newCertificate(key.get());
        // Written under another name and then renamed, so that an interrupted write doesn't leave
        // half a file at the real path.
        std::string fresh = path + ".new";
        int descriptor = open(fresh.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0600);
        must(descriptor >= 0, "writing the certificate");
        FILE* file = fdopen(descriptor, "w");
        bool written = PEM_write_PrivateKey(file, key.get(), nullptr, nullptr, 0, nullptr, nullptr) == 1 &&
                       PEM_write_X509(file, cert.get()) == 1;
        // fclose stands first so that the file is closed even after a failed write; its result
        // counts because buffered bytes may fail only then.
        written = fclose(file) == 0 && written && rename(fresh.c_str(), path.c_str()) == 0;
        must(written, "writing the certificate");
    }
    return identityOf(key.get(), cert.get());
}

// ---- session ----

Tls::Tls(SSL_CTX* context) : ssl(SSL_new(context), SSL_free) {
    BIO* in = BIO_new(BIO_s_mem());
    BIO* out = BIO_new(BIO_s_mem());
    BIO_set_mem_eof_return(in, -1); // an empty buffer means "wait for more", not "end"
    // The session takes over both buffers and frees them with itself.
    SSL_set_bio(ssl.get(), in, out);
    SSL_set_accept_state(ssl.get());
}

bool Tls::take(std::string_view bytes, std::string& plain) {
    // SSL_get_error also looks at the thread's error queue, where leftovers of another session
    // would pass for a failure of this one.
    ERR_clear_error();
    BIO_write(SSL_get_rbio(ssl.get()), bytes.data(), int(bytes.size()));
    char piece[16384];
    int got;
    while ((got = SSL_read(ssl.get(), piece, sizeof piece)) > 0) plain.append(piece, got);
    // Asked before write(), which clears the error queue and may start another operation on the
    // session.
    int why = SSL_get_error(ssl.get(), got);
    // These bytes may have completed the handshake, so text that put kept back can go out now.
    write();
    return why == SSL_ERROR_WANT_READ || why == SSL_ERROR_WANT_WRITE;
}

void Tls::put(std::string_view plain) {
    waiting += plain;
    write();
}

void Tls::write() {
    if (waiting.empty() || !SSL_is_init_finished(ssl.get())) return;
    ERR_clear_error();
    SSL_write(ssl.get(), waiting.data(), int(waiting.size())); // a memory buffer accepts everything
    waiting.clear();
}

void Tls::finish() {
    ERR_clear_error();
    // SSL_shutdown is an error during a handshake, so an unfinished session ends without a closing
    // message.
    if (SSL_is_init_finished(ssl.get())) SSL_shutdown(ssl.get());
}

std::string Tls::out() {
    BIO* bytes = SSL_get_wbio(ssl.get());
    std::string out(BIO_pending(bytes), 0);
    if (!out.empty()) BIO_read(bytes, out.data(), int(out.size()));
    return out;
}

} // namespace standin
