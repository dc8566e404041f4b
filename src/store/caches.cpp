#include "store/caches.h"

#include "net/session.h"

std::map<long long, Profile> g_profiles;
std::map<std::string, InvInfo> g_invites;
std::vector<GifItem> g_gifResults;

void askForChunk(const std::string& fid, long long offset) {
    g_net.send(Pkt{"file_get", {}}.s("fid", fid).s("off", offset));
}

Dl& startDownload(const std::string& fid) {
    Dl& dl = g_dl[fid];
    if (dl.file) fclose(dl.file); // saving it again, under another name
    dl.file = nullptr;
    dl.saveName.clear();
    dl.bytes.clear();
    dl.bytesFreed = false;
    dl.decoding = 0;
    dl.size = dl.received = 0;
    dl.state = DL_LOADING;
    askForChunk(fid, 0);
    return dl;
}

void requestPreview(const std::string& fid) {
    constexpr int MOST_WAITING = 4;
    if (fid.empty() || dlOf(fid).state != DL_NONE) return;
    int waiting = 0;
    for (auto& [other, dl] : g_dl) waiting += dl.state == DL_LOADING && !dl.received;
    if (waiting < MOST_WAITING) startDownload(fid);
}
