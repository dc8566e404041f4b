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
    if (dl.file) closeSave(dl, false); // saving it again, under another name
    dl.saveName.clear();
    dl.bytes.clear();
    dl.icon = dl.bytesFreed = false;
    dl.decoding = 0;
    dl.size = dl.received = 0;
    dl.state = DL_LOADING;
    askForChunk(fid, 0);
    return dl;
}

bool startSave(const std::string& fid, const std::wstring& path) {
    for (auto& [other, dl] : g_dl) {
        if (!dl.file || dl.saveName != path) continue;
        if (other != fid) return false; // two downloads into one file would leave a mixture of both
        closeSave(dl, false);
        dl.state = DL_NONE;
    }
    auto file = std::make_unique<qv::NewFile>(path);
    if (!file->made()) return false;
    Dl& dl = startDownload(fid);
    dl.file = std::move(file);
    dl.saveName = path;
    return true;
}

bool closeSave(Dl& dl, bool whole) {
    auto file = std::move(dl.file);
    return whole && file->takePlace();
}

void dropDownloads() {
    for (auto& [fid, dl] : g_dl)
        if (dl.file) closeSave(dl, false);
    std::erase_if(g_dl, [](const auto& entry) { return entry.second.state != DL_READY; });
}

void requestPreview(const std::string& fid, bool icon) {
    constexpr int MOST_WAITING = 4;
    if (fid.empty() || dlOf(fid).state != DL_NONE) return;
    int waiting = 0;
    for (auto& [other, dl] : g_dl) waiting += dl.state == DL_LOADING && !dl.received;
    if (waiting < MOST_WAITING) startDownload(fid).icon = icon;
}
