#include "messages/composer/upload.h"

#include <algorithm>

#include "base/base64.h"
#include "base/diskwork.h"
#include "base/text.h"
#include "messages/composer/drafts.h"
#include "net/session.h"
#include "platform/pictures.h"
#include "store/pace.h"
#include "store/pages.h"
#include "store/records.h"
#include "ui/ui.h"

UploadJob g_up;

static void uploadMisread();

namespace {

const long long MOST_QUEUED = 786432; // most bytes in the send queue
const uint32_t PATIENCE_MS = 2000;    // without an acknowledgement for this long, assume that they are rare
// Bytes read at a time. 25 times as many if another program writes to the file, so that a growing log can be sent.
const long long BLOCK = 1 << 20;
const size_t TINY_LIMIT = 1500; // most bytes of the preview inside the request

// Returns a tiny JPEG, 24 pixels wide or high, that others see until the picture itself has loaded. Its orientation
// also tells them whether the picture's width and height change places.
std::string tinyPreview(const SeenFile& picture) {
    std::unique_ptr<Gdiplus::Bitmap> small(screenCopy(picture.preview.get(), 24));
    if (!small) return "";
    int w = int(small->GetWidth()), h = int(small->GetHeight());
    Gdiplus::Bitmap opaque(w, h, Gdiplus::PixelFormat24bppRGB); // a JPEG can't be transparent
    {
        Gdiplus::Graphics g(&opaque);
        g.Clear(Gdiplus::Color(0xFF282A30));
        g.DrawImage(small.get(), 0, 0, w, h);
    }
    std::string jpeg = qv::encodeLikeCamera(opaque, picture.orientation, 72);
    if (jpeg.empty() || jpeg.size() > TINY_LIMIT) jpeg = qv::encodeLikeCamera(opaque, picture.orientation, 45);
    return jpeg.size() > TINY_LIMIT ? "" : toBase64(jpeg);
}

// Asks the service for the file's id. Kind 0 is an attachment.
void announce(const PendingFile& f) {
    g_up.key = std::to_string(nowMs()) + "-" + std::to_string(g_up.index);
    Pkt p = Pkt("upload_begin").s("name", U(f.name)).s("size", f.seen->size).s("kind", 0).s("spoiler", int(f.spoiler));
    p.s("w", f.seen->width).s("h", f.seen->height).s("key", g_up.key);
    const std::string tiny = tinyPreview(*f.seen);
    if (!tiny.empty()) p.s("th", tiny);
    g_net.send(p);
}

// Reads the next block. The first one shows that the file is unchanged; only then the service is told about the file.
void readOn() {
    const PendingFile& f = g_up.text.files[g_up.index];
    const auto block = g_up.reading = std::make_shared<std::string>();
    const auto from = g_up.sent, length = std::min(f.seen->size - from, g_up.misread ? 25 * BLOCK : BLOCK);
    onFarDisk([=] { return readPart(f, from, size_t(length), *block); },
              [=](bool good) {
                  if (block != g_up.reading || g_recordsOutdated) return; // outdated, or uploadResume() will continue
                  g_up.reading = nullptr;
                  if (!good) return uploadMisread();
                  g_up.readAhead = std::move(*block);
                  if (g_up.key.empty()) announce(g_up.text.files[g_up.index]);
                  else uploadPump();
              });
}

// Ends the upload without telling the service.
void uploadGiveBack(Returned why = Returned::Refused) {
    if (g_up.active) returnToDrafts(endUpload(), why);
}

// Starts with the next file, or sends the message if all files are uploaded.
void uploadNext() {
    if (g_recordsOutdated) return; // uploadResume() will continue
    if (g_up.index >= g_up.text.files.size()) return post(endUpload());
    PendingFile& f = g_up.text.files[g_up.index];
    if (!lookAtFile(f)) {
        g_up.text.files.erase(g_up.text.files.begin() + long(g_up.index));
        return uploadGiveBack();
    }
    if (!isComing(f)) readOn(); // otherwise uploadFileSeen() will continue
}

} // namespace

Text endUpload() {
    KillTimer(g_hwnd, TIMER_UPLOAD);
    repaint();
    return std::exchange(g_up, {}).text;
}

void startUpload(Text text) {
    g_up.active = true;
    g_up.text = std::move(text);
    g_up.text.newestBefore = newestIn(g_up.text.cid);
    uploadNext();
    repaint();
}

static void abortUpload(Returned why) {
    if (g_up.active && !g_up.fid.empty()) g_net.send(Pkt("upload_abort").s("fid", g_up.fid));
    uploadGiveBack(why);
}

void uploadCancel() { abortUpload(Returned::Cancelled); }

static void uploadFail(const std::wstring& reason) {
    if (!g_up.active) return;
    abortUpload(Returned::Refused);
    toast(L"Upload failed", reason, RED, Ic::Upload, 4500);
}

bool uploadRuns() {
    if (g_up.active) toast(L"Wait a moment", L"Another upload is still running.", AMBER, Ic::Upload, 3000);
    return g_up.active;
}

void uploadFileSeen(const SeenFile& seen) {
    if (g_up.active && g_up.index < g_up.text.files.size() && g_up.text.files[g_up.index].seen.get() == &seen)
        uploadNext();
}

static void resetFile() {
    g_up.sent = g_up.acked = 0;
    g_up.unanswered.clear();
    g_up.readAhead.clear();
    g_up.reading = nullptr;
    g_up.fid.clear();
    g_up.key.clear();
}

static void restartFile() {
    if (!g_up.fid.empty()) g_net.send(Pkt("upload_abort").s("fid", g_up.fid));
    resetFile();
    uploadNext();
}

// The file can't be read, or another program has written to it: others would get a mix of old and new. Tries once more.
static void uploadMisread() {
    PendingFile& f = g_up.text.files[g_up.index];
    if (std::exchange(g_up.misread, true))
        return uploadFail(L"Couldn't read " + isolated(f.name) + L". Is another program using it?");
    f.seen = std::make_shared<SeenFile>();
    restartFile();
}

void uploadPump() {
    if (g_recordsOutdated || !g_up.active || g_up.fid.empty()) return;
    if (!g_net.queuedBytes && !g_up.unanswered.empty() && GetTickCount() - g_up.answeredAt > PATIENCE_MS)
        g_up.rareAnswers = true;
    const auto most = (long long)(g_up.rareAnswers ? UploadPace::LARGEST_WINDOW : g_uploadPace.window());
    while (!g_up.readAhead.empty() && g_net.queuedBytes < MOST_QUEUED && g_up.sent - g_up.acked < most) {
        const std::string piece = g_up.readAhead.substr(0, g_uploadPace.piece());
        g_up.readAhead.erase(0, piece.size());
        g_net.sendBulk(Pkt("upload_chunk").s("fid", g_up.fid).s("d", piece));
        g_up.sent += (long long)piece.size();
        if (g_up.unanswered.empty()) g_up.answeredAt = GetTickCount();
        g_up.unanswered.push_back({g_up.sent, GetTickCount()});
        repaint();
    }
    const bool allRead = g_up.sent == g_up.text.files[g_up.index].seen->size;
    if (g_up.readAhead.empty() && !g_up.reading && !allRead) readOn();
}

// ---- the service's answers ----

static bool isCurrentFile(const std::string& fid) { return g_up.active && !fid.empty() && fid == g_up.fid; }

void uploadReady(const std::string& key, const std::string& fid) {
    if (!fid.empty() && fid == g_up.fid) return;               // a repeated answer
    if (key.empty() || key != g_up.key || !g_up.fid.empty()) { // for a file that was given up meanwhile
        g_net.send(Pkt{"upload_abort", {}}.s("fid", fid));
        return;
    }
    g_up.fid = fid;
    if (g_hwnd) SetTimer(g_hwnd, TIMER_UPLOAD, 100, nullptr);
    uploadPump();
}

void uploadAck(const std::string& fid, long long got) {
    if (!isCurrentFile(fid)) return;
    if (got == NO_NUMBER && !g_up.unanswered.empty()) got = g_up.unanswered.front().end;
    got = std::clamp(got, g_up.acked, g_up.sent); // don't trust the service's number
    const uint32_t now = g_up.answeredAt = GetTickCount();
    const uint32_t sentAt = g_up.unanswered.empty() ? now : g_up.unanswered.front().sentAt;
    const size_t pieces = std::erase_if(g_up.unanswered, [got](const UploadJob::Piece& p) { return p.end <= got; });
    // Only the answer to a single piece tells how long it took.
    if (pieces == 1) g_uploadPace.answered(size_t(got - g_up.acked), now - sentAt);
    g_up.rareAnswers = pieces > 1;
    g_up.acked = got;
    uploadPump();
}

void uploadDone(const std::string& fid) {
    if (!isCurrentFile(fid)) return;
    g_up.text.fids += (g_up.text.fids.empty() ? "" : ",") + fid;
    g_up.index++;
    g_up.losses = 0;
    g_up.misread = false;
    resetFile();
    uploadNext();
    repaint();
}

void uploadResume() {
    constexpr int MOST_LOSSES = 5; // more are caused by the file: it is too large, or a firewall blocks it
    if (!g_up.active) return;
    g_up.fid.clear(); // not aborted: the service may have forgotten it with the connection, and would refuse
    const bool begun = !g_up.key.empty(); // the service has been told about the file
    if (!begun || ++g_up.losses <= MOST_LOSSES) return restartFile();
    uploadFail(L"The connection broke too often while sending " + isolated(g_up.text.files[g_up.index].name) + L".");
}

// A late answer may belong to a file given up long ago. An answer to an unknown request counts for this upload.
bool uploadRefused(const Pkt& request, const std::wstring& reason) {
    const std::string key = request.g("key"), fid = request.g("fid");
    const bool mine = request.type.empty() || (!key.empty() && key == g_up.key) || isCurrentFile(fid);
    if (!g_up.active || !mine) return false;
    uploadFail(reason);
    return true;
}
