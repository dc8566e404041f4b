// Small uploads: each piece is sent when the service has acknowledged the one before.
#include <chrono>
#include <set>

#include "net/session.h"
#include "store/caches.h"
#include "store/pace.h"
#include "store/records.h"

std::vector<SmallUpload> g_small;

// Milliseconds since the epoch, but never the same number twice, because answers identify an upload by it.
static std::string newKey() {
    static long long last = 0;
    auto now = std::chrono::system_clock::now().time_since_epoch();
    last = std::max<long long>(std::chrono::duration_cast<std::chrono::milliseconds>(now).count(), last + 1);
    return "s" + std::to_string(last);
}

static void begin(SmallUpload& up) {
    up.key = newKey();
    up.fid.clear();
    up.sent = 0;
    Pkt p{"upload_begin", {}};
    p.s("name", up.name).s("size", (long long)up.data.size()).s("kind", up.kind).s("key", up.key);
    g_net.send(p);
}

static void sendPiece(SmallUpload& up) {
    // Larger than g_uploadPace.piece(), because only one piece at a time is pending.
    std::string chunk = up.data.substr(up.sent, std::min(g_uploadPace.window() / 2, UploadPace::LARGEST_PIECE));
    up.sent += up.lastPiece = chunk.size();
    up.lastSentAt = GetTickCount();
    g_net.sendBulk(Pkt{"upload_chunk", {}}.s("fid", up.fid).s("d", chunk));
}

void smallUpload(const std::string& data, const std::string& name, int kind,
                 std::function<void(const std::string& fid)> done) {
    SmallUpload up;
    up.data = data;
    up.name = name;
    up.kind = kind;
    up.done = std::move(done);
    if (!g_recordsOutdated) begin(up); // otherwise resumeSmallUploads() does it
    g_small.push_back(std::move(up));
}

// Gives up uploads during which the connection was lost twice, because they may be the cause.
void resumeSmallUploads() {
    static std::set<std::string> restarted; // keys of the uploads that were started again last time
    std::erase_if(g_small, [](const SmallUpload& up) { return restarted.contains(up.key); });
    restarted.clear();
    for (SmallUpload& up : g_small) {
        begin(up);
        restarted.insert(up.key);
    }
}

// ---- the service's answers ----

static auto byFid(const std::string& fid) {
    return std::find_if(g_small.begin(), g_small.end(),
                        [&](const SmallUpload& up) { return !fid.empty() && up.fid == fid; });
}

bool smallUploadReady(const std::string& key, const std::string& fid) {
    for (SmallUpload& up : g_small) {
        if (up.key != key) continue;
        up.fid = fid;
        up.sent = 0;
        sendPiece(up);
        return true;
    }
    return false;
}

bool smallUploadAck(const std::string& fid) {
    auto up = byFid(fid);
    if (up == g_small.end()) return false;
    g_uploadPace.answered(std::exchange(up->lastPiece, 0), GetTickCount() - up->lastSentAt);
    if (up->sent < up->data.size()) sendPiece(*up);
    return true;
}

bool smallUploadRefused(const std::string& key, const std::string& fid) {
    auto isIt = [](const std::string& told, const std::string& mine) { return !told.empty() && told == mine; };
    return std::erase_if(g_small, [&](const SmallUpload& up) { return isIt(key, up.key) || isIt(fid, up.fid); });
}

bool smallUploadDone(const std::string& fid) {
    auto up = byFid(fid);
    if (up == g_small.end()) return false;
    auto done = std::move(up->done);
    g_small.erase(up); // before the callback, which may begin another upload
    if (done) done(fid);
    return true;
}
