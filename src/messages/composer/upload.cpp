#include "messages/composer/upload.h"

#include <algorithm>
#include <random>

#include "base/base64.h"
#include "base/text.h"
#include "messages/composer/drafts.h"
#include "net/session.h"
#include "platform/pictures.h"
#include "store/caches.h"
#include "store/pace.h"
#include "ui/ui.h"
#include "voice/media.h"

namespace {

const long long MOST_QUEUED = 786432; // bytes that wait for the network
const uint32_t PATIENCE_MS = 2000;    // then a service answers rarely
const uint32_t ANSWER_MS = 3000;      // how much it has kept is told at once, or never
const size_t TINY_LIMIT = 1500;       // of the JPEG that travels inside the request

bool g_between = false; // two connections: before "ready" the service refuses a file

// What others see before the picture itself has loaded.
std::string tinyPreview(const PendingPicture& picture) {
    std::unique_ptr<Gdiplus::Bitmap> small(screenCopy(picture.preview.get(), 24));
    if (!small) return "";
    int w = int(small->GetWidth()), h = int(small->GetHeight());
    Gdiplus::Bitmap opaque(w, h, Gdiplus::PixelFormat24bppRGB);
    {
        Gdiplus::Graphics g(&opaque);
        g.Clear(Gdiplus::Color(0xFF282A30));
        g.DrawImage(small.get(), 0, 0, w, h);
    }
    std::string jpeg = qv::asStored(opaque, picture.held, 72);
    if (jpeg.empty() || jpeg.size() > TINY_LIMIT) jpeg = qv::asStored(opaque, picture.held, 45);
    return jpeg.size() > TINY_LIMIT ? "" : toBase64(jpeg);
}

void closeFile() {
    if (g_up.file) fclose(g_up.file);
    g_up.file = nullptr;
}

// The next file, or the message once all are there.
void uploadNext() {
    if (g_between) return; // uploadResume goes on
    if (g_up.index >= g_up.text.files.size()) return post(endUpload());
    PendingFile& f = g_up.text.files[g_up.index];
    if (!isComing(f) && !isUnchanged(f)) {
        g_up.total -= f.size;
        if (!lookAtFile(f)) {
            g_up.text.files.erase(g_up.text.files.begin() + long(g_up.index));
            return uploadGiveBack();
        }
        g_up.total += f.size;
    }
    const PendingPicture* picture = f.picture.get();
    if (picture && !picture->ready) return; // uploadPictureRead goes on
    g_up.key = std::to_string(nowMs()) + "-" + std::to_string(g_up.index);
    Pkt p = Pkt("upload_begin").s("name", U(f.name)).s("size", f.size).s("kind", 0).s("spoiler", int(f.spoiler));
    p.s("w", picture ? picture->width : 0).s("h", picture ? picture->height : 0).s("key", g_up.key);
    std::string tiny = picture ? tinyPreview(*picture) : "";
    if (!tiny.empty()) p.s("th", tiny);
    g_net.send(p);
}

} // namespace

Text endUpload() {
    closeFile();
    KillTimer(g_hwnd, TIMER_UPLOAD);
    repaint();
    return std::exchange(g_up, {.parts = g_up.parts}).text;
}

void startUpload(Text text) {
    g_up.active = true;
    g_up.text = std::move(text);
    for (const PendingFile& f : g_up.text.files) g_up.total += f.size;
    uploadNext();
    repaint();
}

bool uploadRuns() {
    if (g_up.active) toast(L"Wait a moment", L"Another upload is still running.", AMBER, Ic::Upload, 3000);
    return g_up.active;
}

void uploadPictureRead(const PendingPicture* picture) {
    if (g_up.active && g_up.index < g_up.text.files.size() && g_up.text.files[g_up.index].picture.get() == picture)
        uploadNext();
}

static void forgetFile() {
    closeFile();
    g_up.allSent = g_up.asking = g_up.wentOn = false;
    g_up.sent = g_up.acked = 0;
    g_up.unanswered.clear();
}

static void beginAnew() {
    if (!g_up.fid.empty()) g_net.send(Pkt("upload_abort").s("fid", g_up.fid));
    if (g_up.asking && g_up.parts == UploadJob::UNKNOWN) g_up.parts = UploadJob::DOUBTED;
    forgetFile();
    g_up.fid.clear();
    uploadNext();
}

// Empty: asks how much is there, behind all that has been handed over.
static void sendPiece(const std::string& bytes) {
    g_net.sendBulk(Pkt("upload_chunk").s("fid", g_up.fid).s("d", bytes));
    if (bytes.empty() || g_up.parts == UploadJob::KEPT) g_net.uploadedAt = 0; // nothing would be lost with this line
}

// The sum of what has arrived must tell whether a piece is missing, or came in late from an earlier line. So no two are
// of one length.
static size_t pieceLength() {
    static std::minstd_rand random{std::random_device()()};
    const size_t length = g_uploadPace.piece();
    return length - random() % (length / 4);
}

void uploadPump() {
    if (g_between) return;
    if (g_up.asking) {
        if (GetTickCount() - g_up.answeredAt > ANSWER_MS) beginAnew();
        return;
    }
    if (!g_up.active || !g_up.file || g_up.allSent) return;
    const PendingFile& f = g_up.text.files[g_up.index];
    if (!g_net.queuedBytes && !g_up.unanswered.empty() && GetTickCount() - g_up.answeredAt > PATIENCE_MS)
        g_up.rareAnswers = true;
    const auto most = (long long)(g_up.rareAnswers ? UploadPace::MOST : g_uploadPace.window());
    std::string chunk;
    while (g_net.queuedBytes < MOST_QUEUED && g_up.sent - g_up.acked < most && g_up.sent < f.size) {
        chunk.resize(size_t(std::min<long long>(f.size - g_up.sent, (long long)pieceLength())));
        size_t got = fread(chunk.data(), 1, chunk.size(), g_up.file);
        if (!got) return uploadFail(L"Couldn't read " + f.name + L".");
        chunk.resize(got);
        sendPiece(chunk);
        g_up.sent += (long long)got;
        if (g_up.unanswered.empty()) g_up.answeredAt = GetTickCount();
        g_up.unanswered.push_back({g_up.sent, GetTickCount()});
    }
    if (g_up.sent >= f.size) {
        closeFile();
        g_up.allSent = true;
    }
    repaint();
}

// ---- the service's answers ----

static bool isCurrentFile(const std::string& fid) { return g_up.active && !fid.empty() && fid == g_up.fid; }

static bool openFile() {
    const PendingFile& f = g_up.text.files[g_up.index];
    closeFile();
    g_up.file = f.bytes ? fmemopen((void*)f.bytes->data(), f.bytes->size(), "rb") : _wfopen(f.path.c_str(), L"rb");
    if (!g_up.file) uploadFail(L"Couldn't open " + f.name + L".");
    return g_up.file;
}

static void askWhatIsKept() {
    g_up.answeredAt = GetTickCount();
    sendPiece("");
}

// All of it: then the service says next that it is done.
static void goOn(long long got) {
    const PendingFile& f = g_up.text.files[g_up.index];
    if (got >= f.size) return;
    if (!isUnchanged(f)) return beginAnew();
    if (!openFile()) return;
    fseeko(g_up.file, got, SEEK_SET);
    g_up.sent = g_up.acked = got;
    g_up.unanswered.clear();
    g_up.asking = g_up.allSent = false;
    g_up.wentOn = true;
    if (got > g_up.fellAt) g_up.falls = 0;
    g_up.fellAt = got;
    uploadPump();
}

void uploadReady(const std::string& key, const std::string& fid) {
    if (!g_up.active || key != g_up.key || g_up.index >= g_up.text.files.size()) {
        g_net.send(Pkt{"upload_abort", {}}.s("fid", fid));
        return;
    }
    if (g_up.parts == UploadJob::DOUBTED) g_up.parts = UploadJob::LOST; // the line does answer
    forgetFile();
    g_up.fid = fid;
    if (!openFile()) return;
    if (g_hwnd) SetTimer(g_hwnd, TIMER_UPLOAD, 15, nullptr);
    uploadPump();
}

void uploadAck(const std::string& fid, long long got) {
    if (!isCurrentFile(fid)) return;
    // What an earlier line still had on its way may come in late, and spoils the file. Then the sum is wrong.
    const bool fits = got == g_up.acked || std::ranges::count(g_up.unanswered, got, &UploadJob::Piece::end);
    if ((g_up.asking || g_up.wentOn) && !fits) return beginAnew();
    if (g_up.asking) {
        g_up.parts = UploadJob::KEPT;
        return std::exchange(g_up.kept, got) == got ? goOn(got) : askWhatIsKept();
    }
    if (got == NO_NUMBER && !g_up.unanswered.empty()) got = g_up.unanswered.front().end;
    const uint32_t now = g_up.answeredAt = GetTickCount();
    const uint32_t sentAt = g_up.unanswered.empty() ? now : g_up.unanswered.front().sentAt;
    const size_t pieces = std::erase_if(g_up.unanswered, [got](const UploadJob::Piece& p) { return p.end <= got; });
    if (pieces == 1) g_uploadPace.answered(size_t(got - g_up.acked), now - sentAt);
    g_up.rareAnswers = pieces > 1;
    g_up.acked = got;
    uploadPump();
}

void uploadDone(const std::string& fid) {
    if (!isCurrentFile(fid)) return;
    if (g_up.asking && !g_up.allSent) return beginAnew();
    forgetFile();
    g_up.text.fids += (g_up.text.fids.empty() ? "" : ",") + fid;
    g_up.done += g_up.text.files[g_up.index].size;
    g_up.index++;
    g_up.fid.clear();
    g_up.key.clear();
    g_up.falls = 0;
    uploadNext();
    repaint();
}

// Lines that fall again and again at the same place of a file, as far as answers tell it, do so because of it: of its
// size, or what a firewall takes it for. But on a train some go silent before anything gets through.
static bool endsItsLines() {
    const auto onItsWay = (long long)(g_up.rareAnswers ? UploadPace::MOST : g_uploadPace.window());
    if (std::abs(g_up.acked - g_up.fellAt) > (g_up.wentOn ? 0 : onItsWay)) g_up.falls = 0;
    g_up.fellAt = g_up.acked;
    return g_up.sent && ++g_up.falls >= (g_net.hungUp ? 2 : 5);
}

// Until it is known what has arrived, no more may leave.
void uploadLostConnection() {
    g_between = true;
    closeFile();
    if (g_up.parts == UploadJob::DOUBTED) g_up.parts = UploadJob::UNKNOWN; // that line had no answer for anything
}

// A service that keeps no part of a file for another connection may hang up at the question.
void uploadResume() {
    g_between = false;
    if (!g_up.active) return;
    if (g_up.fid.empty() || (g_up.asking && g_net.hungUp)) return beginAnew();
    if (!g_up.asking && endsItsLines())
        return uploadFail(L"The connection is lost whenever " + g_up.text.files[g_up.index].name + L" is sent.");
    if (g_up.parts == UploadJob::LOST) return beginAnew();
    g_up.asking = true;
    g_up.kept = -1;
    askWhatIsKept();
}

// An answer that comes late may be for a file that was given up long ago.
bool uploadRefused(const Pkt& request, const std::wstring& reason) {
    const std::string key = request.g("key"), fid = request.g("fid");
    const bool mine = request.type.empty() || (!key.empty() && key == g_up.key) || isCurrentFile(fid);
    if (!g_up.active || !mine) return false;
    g_up.asking || g_up.wentOn ? beginAnew() : uploadFail(reason);
    return true;
}

// ---- the end of a job that did not succeed ----

void uploadGiveBack() {
    if (g_up.active) returnToDrafts(endUpload(), Returned::Silently);
}

void uploadCancel() {
    if (g_up.active && !g_up.fid.empty()) g_net.send(Pkt("upload_abort").s("fid", g_up.fid));
    uploadGiveBack();
}

void uploadFail(const std::wstring& reason) {
    if (!g_up.active) return;
    uploadCancel();
    toast(L"Upload failed", reason, RED, Ic::Upload, 4500);
}
