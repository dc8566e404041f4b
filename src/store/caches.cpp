#include "store/caches.h"

#include "net/session.h"

std::map<std::string, Dl> g_dl;
std::map<std::string, GifImg> g_gifs;
std::map<long long, Profile> g_profiles;
std::map<std::string, InvInfo> g_invites;
std::vector<GifItem> g_gifResults;
std::set<long long> g_profilesAsked;

void askForChunk(const std::string& fid, long long offset) {
    g_dl[fid].askedAt = GetTickCount();
    g_net.send(Pkt{"file_get", {}}.s("fid", fid).s("off", offset));
}

Dl& startDownload(const std::string& fid) {
    Dl& dl = g_dl[fid];
    dl.bytes.clear();
    dl.icon = dl.onlyWhileShown = dl.bytesFreed = false;
    dl.decodingJob = 0;
    dl.size = dl.received = 0;
    dl.state = DL_LOADING;
    askForChunk(fid, 0);
    return dl;
}

bool startSave(const std::string& fid, const std::wstring& path) {
    auto file = std::make_shared<qv::NewFile>(path, qv::For::user);
    if (!file->made()) return false;
    auto& saves = g_dl[fid].saves;
    saves.push_back(std::move(file));
    if (saves.size() == 1) startDownload(fid);
    return true;
}

void dropDownloads() {
    for (auto& [fid, dl] : g_dl) dl.saves.clear();
    std::erase_if(g_dl, [](const auto& entry) { return entry.second.state != DL_READY; });
}

static int g_chunkMs = 0; // time for a full chunk on this connection; 0 if not known yet: then one photo at a time

// Chunks arrive one after the other: each one took the time since the previous one, or since its request if that came
// later (`alone`). Then a small chunk measures only the latency, not the speed.
void measureSpeed(const Dl& dl, size_t bytes) {
    constexpr size_t SMALL = 32 << 10, CHUNK = 256 << 10;
    static uint32_t lastAt = 0;
    const uint32_t now = GetTickCount(), before = std::exchange(lastAt, now);
    const bool alone = int(dl.askedAt - before) >= 0;
    if (!bytes || (alone && bytes < SMALL)) return;
    const double took = now - (alone ? dl.askedAt : before);
    g_chunkMs = int(std::clamp(took * CHUNK / double(bytes), 1.0, 60000.0));
}

void requestPreview(const std::string& fid, bool small) {
    constexpr int MOST_PENDING = 4, PATIENCE_MS = 500, LOST_MS = 60000;
    if (fid.empty() || dlOf(fid).state != DL_NONE) return;
    const int allowed = small ? MOST_PENDING : g_chunkMs ? std::clamp(PATIENCE_MS / g_chunkMs, 1, MOST_PENDING) : 1;
    // Counts only downloads of the same kind, small or not. An answer that is very late seems to be lost.
    int pending = 0;
    for (const auto& [other, dl] : g_dl)
        pending += dl.state == DL_LOADING && dl.onlyWhileShown != small && !dl.decodingJob && dl.saves.empty() &&
                   GetTickCount() - dl.askedAt < LOST_MS;
    if (pending >= allowed) return;
    Dl& dl = g_dl[fid];
    if (dl.bytes.empty()) {
        startDownload(fid);
    } else { // the download had paused
        dl.state = DL_LOADING;
        askForChunk(fid, dl.received);
    }
    dl.icon = small;
    dl.onlyWhileShown = !small;
    dl.lastUse = GetTickCount();
}

void askProfile(long long uid, long long gid) {
    g_profilesAsked.insert(uid);
    g_net.send(Pkt("profile_get").s("uid", uid).s("gid", gid));
}

void needProfile(long long uid, long long gid) {
    if (!profileOf(uid).loaded && !g_profilesAsked.count(uid)) askProfile(uid, gid);
}

bool needName(long long uid) {
    if (uid && !g_users.count(uid)) needProfile(uid, 0);
    return g_users.count(uid) || profileOf(uid).loaded;
}
