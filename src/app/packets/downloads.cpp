// Receives downloads in chunks. They are saved to a file, kept for the voice player, or decoded into a picture.
#include "app/dialogs/dialogs.h"
#include "app/packets/dispatcher.h"
#include "base/diskwork.h"
#include "base/text.h"
#include "messages/view/previews.h"
#include "messages/view/voiceplayer.h"
#include "store/caches.h"
#include "ui/decoder.h"
#include "ui/ui.h"

static const int SHOWN_SIDE = 1024;         // longer side of pictures that are kept for display
static const size_t KEPT_BYTES = 256 << 10; // the file itself is kept, too, up to this size

static const wchar_t* const CANT_WRITE = L"Couldn't write that file.";

// Ends a download. `without`: the new state if neither this download nor an earlier one has left a picture.
static void endDownload(Dl& dl, DlState without) { dl.state = dl.image ? DL_READY : without; }

// ---- into a file ----

static void endSave(const std::string& fid, Dl& dl, const wchar_t* problem) { // null if the file was saved
    const auto file = std::move(dl.saves.front());
    dl.saves.pop_front();
    endDownload(dl, DL_NONE);
    dl.lastUse = GetTickCount();
    if (problem) toastErr(problem);
    else tellSaved(L"Download complete", *file);
    if (!dl.saves.empty()) startDownload(fid); // to save the same file a second time
    repaint();
}

// Asks for the next chunk when this one has been written: the disk may be slower than the connection.
static void save(const std::string& fid, const Dl& dl, const std::string& chunk) {
    const bool last = dl.received >= dl.size;
    const auto file = dl.saves.front();
    onUsersDisk([=] { return file->write(chunk) && (!last || file->finish()); },
                [=](bool good) {
                    auto found = g_dl.find(fid);
                    if (found == g_dl.end() || found->second.saves.empty() || found->second.saves.front() != file)
                        return;
                    if (last || !good) endSave(fid, found->second, good ? nullptr : CANT_WRITE);
                    else askForChunk(fid, found->second.received);
                });
}

// ---- into memory ----

static void showPicture(const std::string& fid, Dl& dl, Decoded& picture) {
    bool fullSize = fid == g_lightboxRefetch;
    if (fullSize) g_lightboxRefetch.clear();
    dl.decodingJob = 0;
    dl.lastUse = GetTickCount();
    if (!picture.whole) {
        endDownload(dl, DL_FAILED);
        return;
    }
    bool still = picture.small != nullptr;
    std::shared_ptr<Gdiplus::Bitmap> whole = std::move(picture.whole);
    if (!fullSize || !dl.image) dl.image = still ? std::move(picture.small) : whole;
    // An animation that is too large for the memory comes as a still picture: then the small animation is better.
    if (fullSize) dl.full = still && dl.image->GetFrameCount() > 1 ? dl.image : whole;
    dl.state = DL_READY;
    if (!fullSize) dl.fadeAt = dl.tiny ? ptick() : 0; // fades in over its placeholder
    dl.bytesFreed = still && (dl.icon || picture.bytes.size() > KEPT_BYTES);
    if (!dl.bytesFreed) dl.bytes = std::move(picture.bytes);
}

static void decode(const std::string& fid, Dl& dl) {
    static unsigned count = 0;
    unsigned number = dl.decodingJob = ++count;
    qv::ShownAt shown{.still = SHOWN_SIDE, .moving = px(dl.icon ? ICON_SIDE : MOVING_SIDE)};
    if (fid == g_lightboxRefetch) shown = {.still = 0, .moving = std::max(g_W, g_H)}; // 0: as large as possible
    // Avatars are made no larger than they are shown: small enough for trimDownloads() to keep hundreds of them.
    const int side = dl.icon ? int(ICON_SIDE * qv_screenScale()) : SHOWN_SIDE;
    makeRoomForPictures();
    decodePicture(std::exchange(dl.bytes, {}), side, shown, [fid, number](Decoded& picture) {
        auto found = g_dl.find(fid);
        if (found == g_dl.end() || found->second.decodingJob != number) return; // the download has begun again
        showPicture(fid, found->second, picture);
        repaint();
    });
}

static void complete(const std::string& fid, Dl& dl) {
    if (!g_rawWanted.count(fid)) { // not a voice message
        decode(fid, dl);
        return;
    }
    dl.state = DL_READY;
    dl.lastUse = GetTickCount();
    if (fid == g_voicePlayWhenReady) {
        g_voicePlayWhenReady.clear();
        voicePlay(fid, -1); // -1: starts or continues
    }
    repaint();
}

// ---- the service's answers ----

void onFileData(Pkt& p) {
    std::string fid = p.g("fid");
    auto found = g_dl.find(fid);
    if (found == g_dl.end()) return;
    Dl& dl = found->second;
    if (dl.state != DL_LOADING || dl.decodingJob || toI(p.g("off")) != dl.received) return; // late or repeated

    std::string chunk = p.g("d");
    measureSpeed(dl, chunk.size());
    dl.size = toI(p.g("size"));
    dl.received += (long long)chunk.size();
    if (chunk.empty() && dl.received < dl.size) { // the file ends too early
        onFileErr(fid);
    } else if (!dl.saves.empty()) {
        save(fid, dl, chunk);
        repaint();
    } else if (dl.bytes += chunk; dl.received >= dl.size) {
        complete(fid, dl);
    } else if (dl.onlyWhileShown && !onScreen(dl.lastUse)) {
        dl.state = DL_NONE; // pauses; if a popup still shows it, its next frame asks for the rest
        repaint();
        invalidateCards();
    } else {
        askForChunk(fid, dl.received);
        repaint();
    }
}

void onFileErr(const std::string& fid) {
    auto found = g_dl.find(fid);
    if (found == g_dl.end()) return;
    if (fid == g_lightboxRefetch) g_lightboxRefetch.clear();
    if (!found->second.saves.empty()) endSave(fid, found->second, L"That file isn't available any more.");
    else endDownload(found->second, DL_FAILED);
    repaint();
}
