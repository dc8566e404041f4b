// Data that only this user can read again: AES-256-GCM with a key file of the user's own.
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
    const int fd = open(file.c_str(), O_RDONLY | O_CLOEXEC | O_NOFOLLOW | O_NONBLOCK);
    if (fd < 0) return false;
    struct stat st;
    const bool good = fstat(fd, &st) == 0 && S_ISREG(st.st_mode) && st.st_uid == geteuid() &&
                      st.st_size == off_t(key->size()) && read(fd, key->data(), key->size()) == ssize_t(key->size());
    close(fd);
    return good;
}

// Written whole under another name and then linked: of two programs that start at once one wins, and both go on
// with its key. Only what is no key gives way to the new one. On the disk before it gets its name, since a cut-off key
// costs what it protects.
bool makeKey(const std::string& folder, const std::string& file) {
    Key key;
    std::string draft = folder + "/user.key.XXXXXX";
    CreateDirectoryW(qv::wide(folder).c_str(), nullptr);
    const int fd = RAND_bytes(key.data(), int(key.size())) == 1 ? mkostemp(draft.data(), O_CLOEXEC) : -1;
    if (fd < 0) return false;
    const bool written = write(fd, key.data(), key.size()) == ssize_t(key.size()) && fsync(fd) == 0;
    close(fd);
    const bool placed = written && (link(draft.c_str(), file.c_str()) == 0 ||
                                    (!readKey(file, &key) && rename(draft.c_str(), file.c_str()) == 0));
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

struct Cipher {
    EVP_CIPHER_CTX* ctx = EVP_CIPHER_CTX_new();
    ~Cipher() { EVP_CIPHER_CTX_free(ctx); }
};
} // namespace

BOOL CryptProtectData(DATA_BLOB* in, const wchar_t*, DATA_BLOB*, void*, void*, DWORD, DATA_BLOB* out) {
    Key key;
    if (in->cbData > INT32_MAX - overhead || !userKey(&key, true)) return FALSE;
    uint8_t* block = static_cast<uint8_t*>(malloc(in->cbData + overhead));
    if (!block) return FALSE;
    memcpy(block, marker, markerSize);
    uint8_t *nonce = block + markerSize, *text = nonce + nonceSize, *tag = text + in->cbData;
    Cipher c;
    int n = 0;
    const bool good = RAND_bytes(nonce, nonceSize) == 1 &&
                      EVP_EncryptInit_ex(c.ctx, EVP_aes_256_gcm(), nullptr, key.data(), nonce) == 1 &&
                      (!in->cbData || EVP_EncryptUpdate(c.ctx, text, &n, in->pbData, int(in->cbData)) == 1) &&
                      EVP_EncryptFinal_ex(c.ctx, tag, &n) == 1 &&
                      EVP_CIPHER_CTX_ctrl(c.ctx, EVP_CTRL_GCM_GET_TAG, tagSize, tag) == 1;
    if (good) *out = {DWORD(in->cbData + overhead), block};
    else free(block);
    return good;
}

BOOL CryptUnprotectData(DATA_BLOB* in, wchar_t**, DATA_BLOB*, void*, void*, DWORD, DATA_BLOB* out) {
    Key key;
    if (in->cbData < overhead || in->cbData > INT32_MAX || memcmp(in->pbData, marker, markerSize) != 0 ||
        !userKey(&key, false))
        return FALSE;
    const size_t size = in->cbData - overhead;
    uint8_t *nonce = in->pbData + markerSize, *text = nonce + nonceSize, *tag = text + size;
    uint8_t* plain = static_cast<uint8_t*>(malloc(size + 1));
    if (!plain) return FALSE;
    Cipher c;
    int n = 0;
    const bool good = EVP_DecryptInit_ex(c.ctx, EVP_aes_256_gcm(), nullptr, key.data(), nonce) == 1 &&
                      (!size || EVP_DecryptUpdate(c.ctx, plain, &n, text, int(size)) == 1) &&
                      EVP_CIPHER_CTX_ctrl(c.ctx, EVP_CTRL_GCM_SET_TAG, tagSize, tag) == 1 &&
                      EVP_DecryptFinal_ex(c.ctx, plain + size, &n) == 1;
    if (good) *out = {DWORD(size), plain};
    else free(plain);
    return good;
}
