// Encrypts data so that only this user can read it again: AES-256-GCM with a key file of the user's own.
// A protected block is "QvP1", a 12-byte nonce, the encrypted bytes and a 16-byte tag.
#include <fcntl.h>
#include <openssl/evp.h>
#include <openssl/rand.h>
#include <sys/stat.h>
#include <unistd.h>

#include "platform/internal.h"

namespace {
using Key = std::array<uint8_t, 32>;
constexpr char marker[] = "QvP1";
constexpr size_t markerSize = 4, nonceSize = 12, tagSize = 16, overhead = markerSize + nonceSize + tagSize;

bool readKey(const std::string& file, Key* key) {
    // O_NONBLOCK: a pipe with this name must not make the client wait.
    const int fd = open(file.c_str(), O_RDONLY | O_CLOEXEC | O_NOFOLLOW | O_NONBLOCK);
    if (fd < 0) return false;
    struct stat st;
    const bool good = fstat(fd, &st) == 0 && S_ISREG(st.st_mode) && st.st_uid == geteuid() &&
                      st.st_size == off_t(key->size()) && read(fd, key->data(), key->size()) == ssize_t(key->size());
    close(fd);
    return good;
}

// True if there is no key in this place. False if the file can't be examined at the moment: it may be a good key.
bool isNoKey(const std::string& file) {
    struct stat st;
    if (lstat(file.c_str(), &st) != 0) return errno == ENOENT; // nothing there: this file system has no links
    return !S_ISREG(st.st_mode) || st.st_uid != geteuid() || st.st_size != off_t(sizeof(Key));
}

// The key is written completely under another name, and then linked: if two programs start together, one wins, and both
// use its key. Only a file that is no key is replaced. The key is on the disk before it gets its name, because with an
// incomplete key all protected data would be lost.
bool makeKey(const std::string& folder, const std::string& file) {
    Key key;
    std::string draft = folder + "/user.key.XXXXXX";
    CreateDirectoryW(qv::wide(folder).c_str(), nullptr);
    const int fd = RAND_bytes(key.data(), int(key.size())) == 1 ? mkostemp(draft.data(), O_CLOEXEC) : -1;
    if (fd < 0) return false;
    const bool written = write(fd, key.data(), key.size()) == ssize_t(key.size()) && fsync(fd) == 0;
    close(fd);
    const bool placed = written && (link(draft.c_str(), file.c_str()) == 0 ||
                                    (isNoKey(file) && rename(draft.c_str(), file.c_str()) == 0));
    unlink(draft.c_str());
    return placed;
}

bool userKey(Key* key, bool create) {
    const std::string config = qv::configDir(), folder = config + "/quorvel", file = folder + "/user.key";
    if (config.empty()) return false;
    if (readKey(file, key)) return true;
    if (create) makeKey(folder, file);
    return create && readKey(file, key);
}

const uint8_t* bytesOf(const std::string& s) { return reinterpret_cast<const uint8_t*>(s.data()); }

struct Cipher {
    EVP_CIPHER_CTX* ctx = EVP_CIPHER_CTX_new();
    ~Cipher() { EVP_CIPHER_CTX_free(ctx); }
};
} // namespace

std::string qv::protect(const std::string& data) {
    Key key;
    if (data.size() > INT32_MAX - overhead || !userKey(&key, true)) return "";
    std::string block(data.size() + overhead, '\0');
    auto* out = reinterpret_cast<uint8_t*>(block.data());
    memcpy(out, marker, markerSize);
    uint8_t *nonce = out + markerSize, *text = nonce + nonceSize, *tag = text + data.size();
    Cipher c;
    int n = 0;
    const bool good = RAND_bytes(nonce, nonceSize) == 1 &&
                      EVP_EncryptInit_ex(c.ctx, EVP_aes_256_gcm(), nullptr, key.data(), nonce) == 1 &&
                      (data.empty() || EVP_EncryptUpdate(c.ctx, text, &n, bytesOf(data), int(data.size())) == 1) &&
                      EVP_EncryptFinal_ex(c.ctx, tag, &n) == 1 &&
                      EVP_CIPHER_CTX_ctrl(c.ctx, EVP_CTRL_GCM_GET_TAG, tagSize, tag) == 1;
    return good ? block : "";
}

std::optional<std::string> qv::unprotect(const std::string& block) {
    Key key;
    if (block.size() < overhead || block.size() > INT32_MAX || !block.starts_with(marker) || !userKey(&key, false))
        return {};
    std::string data(block.size() - overhead, '\0');
    const uint8_t *nonce = bytesOf(block) + markerSize, *text = nonce + nonceSize, *tag = text + data.size();
    auto* plain = reinterpret_cast<uint8_t*>(data.data());
    Cipher c;
    int n = 0;
    const bool good = EVP_DecryptInit_ex(c.ctx, EVP_aes_256_gcm(), nullptr, key.data(), nonce) == 1 &&
                      (data.empty() || EVP_DecryptUpdate(c.ctx, plain, &n, text, int(data.size())) == 1) &&
                      EVP_CIPHER_CTX_ctrl(c.ctx, EVP_CTRL_GCM_SET_TAG, tagSize, const_cast<uint8_t*>(tag)) == 1 &&
                      EVP_DecryptFinal_ex(c.ctx, plain + data.size(), &n) == 1;
    if (!good) return {};
    return data;
}
