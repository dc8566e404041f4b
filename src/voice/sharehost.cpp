// The client's side of a screen share: starts the worker process, forwards its frames, and tells it the bandwidth.
#include "base/sleep.h"
#include "net/session.h"
#include "net/trip.h"
#include "store/records.h"
#include "ui/window.h"
#include "voice/audio.h"
#include "voice/calls.h"
#include "voice/gauge.h"
#include "voice/share.h"
#include "voice/worker.h"

ShareHost g_caster;

namespace {

const DWORD REPORT_EVERY_MS = 20;
const DWORD EXIT_TIMEOUT_MS = 200; // a worker that takes longer to exit hangs, and is killed: it has nothing to save

std::mutex g_gaugeM;
LineGauge g_gauge;

void postOutcome(LPARAM outcome) {
    if (g_hwnd) PostMessageW(g_hwnd, WM_QV_NOTICE, NOTICE_SHARE_WORKER, outcome);
}

// Returns for how many ms the oldest unacknowledged frame has waited, minus the shortest round trip. -1 if unknown.
int queueDelay() {
    if (!g_net.svAckOn) return -1;
    std::lock_guard lock(g_net.svMx);
    if (g_net.svSent.empty()) return 0;
    uint32_t a = g_net.rttMin, b = g_net.rttPrevMin, quickest = a && b ? std::min(a, b) : std::max(a, b);
    return std::max(0, int(GetTickCount() - g_net.svSent.front().tick - quickest));
}

Speech speech() {
    if (!g_audio.capturing || g_audio.prefs.mute || !g_voiceSpeak) return Speech::MUTED;
    return g_audio.talking ? Speech::SPEAKING : Speech::PAUSED;
}

Pkt lineReport() { // obey() in worker.cpp reads it
    Pkt p = Pkt("bl").s("n", g_net.queuedBytes.load());
    const int unacknowledged = queueDelay();
    const bool inSession = !g_udpv.carries();
    std::lock_guard lock(g_gaugeM);
    p.s("qd", std::max(unacknowledged, g_gauge.delayMs(GetTickCount())));
    if (inSession || g_gauge.narrow()) p.s("line", g_gauge.kbps()).s("speech", int(speech())); // voice waits for frames
    return p;
}

void sendFrame(const Pkt& frame, size_t bytes) {
    std::unique_lock lock(g_gaugeM);
    const auto pings = g_gauge.measure(bytes, GetTickCount()); // around some frames, to measure the speed
    lock.unlock();
    if (pings) g_net.sendBulk(Pkt("ping").s("t", (long long)pings->before));
    g_net.sendBulk(frame);
    if (pings) g_net.sendBulk(Pkt("ping").s("t", (long long)pings->after));
}

// ---- threads ----

// The only thread that writes to the worker, so that nothing else blocks if the worker doesn't read.
void controlWorker(ShareHost& host) {
    pthread_setname_np(pthread_self(), "share control");
    int kbps = 0;
    for (Pkt lastReport; host.running; Sleep(REPORT_EVERY_MS)) { // obey() in worker.cpp explains the commands
        if (host.keyWanted.exchange(false)) pipeWrite(host.toWorker, Pkt("key"));
        if (kbps != host.kbps) pipeWrite(host.toWorker, Pkt("rc").s("kbps", kbps = host.kbps));
        if (Pkt line = lineReport(); line.records != lastReport.records) pipeWrite(host.toWorker, lastReport = line);
    }
    pipeWrite(host.toWorker, Pkt("quit"));
    CloseHandle(std::exchange(host.toWorker, nullptr));
}

void forwardFrames(ShareHost& host, long long me) {
    pthread_setname_np(pthread_self(), "share link");
    for (std::string body; pipeRead(host.fromWorker, body);) {
        Pkt p;
        if (!decode(body, p)) break;
        if (stoodStill() || !host.running || p.type != "sv" || p.records.empty()) continue;
        sendFrame(p, p.records[0]["d"].size());
        queueScreenFrame({.uid = me, .data = std::move(p.records[0]["d"]), .codec = p.g("c")});
    }
    if (!host.running) return;
    DWORD code = WORKER_FAILED;
    if (WaitForSingleObject(host.worker, EXIT_TIMEOUT_MS) == WAIT_OBJECT_0) GetExitCodeProcess(host.worker, &code);
    postOutcome(code == WORKER_NOT_STARTED ? WORKER_FAILED : code); // here, 1 means killed by SIGHUP
}

// ---- the worker process ----

std::vector<std::string> workerCommand(const RECT& area, int layoutMark, int height, int fps) {
    constexpr int JPEG = 0;                                               // number of the encoder
    std::vector<std::string> command{"/proc/self/exe", "--share-worker"}; // works after the program file was replaced
    for (int n : {area.left, area.top, area.right, area.bottom, height, fps, JPEG, layoutMark})
        command.push_back(std::to_string(n));
    return command;
}

bool spawn(ShareHost& host, const std::vector<std::string>& command) {
    HANDLE input = nullptr, output = nullptr;
    if (CreatePipe(&input, &host.toWorker, nullptr, 0) && CreatePipe(&host.fromWorker, &output, nullptr, 0))
        host.worker = qv::startProgram(command, input, output);
    for (HANDLE end : {input, output})
        if (end) CloseHandle(end);
    return host.worker;
}

} // namespace

void ShareHost::start(RECT area, int layoutMark, int height, int fps) {
    stop();
    if (!spawn(*this, workerCommand(area, layoutMark, height, fps))) return postOutcome(WORKER_NOT_STARTED);
    {
        std::lock_guard lock(g_gaugeM);
        g_gauge = {};
    }
    running = true;
    link = std::thread(forwardFrames, std::ref(*this), g_me.id);
    control = std::thread(controlWorker, std::ref(*this));
}

void ShareHost::ponged(uint32_t stamp) {
    std::lock_guard lock(g_gaugeM);
    g_gauge.answered(stamp, GetTickCount(), sessionTripMs());
}

void ShareHost::stop() {
    running = false; // controlWorker() tells the worker to end
    if (worker && WaitForSingleObject(worker, EXIT_TIMEOUT_MS) != WAIT_OBJECT_0) {
        TerminateProcess(worker, WORKER_FAILED);
        WaitForSingleObject(worker, EXIT_TIMEOUT_MS);
    }
    for (std::thread* thread : {&control, &link})
        if (thread->joinable()) thread->join();
    for (HANDLE* handle : {&toWorker, &fromWorker, &worker})
        if (*handle) CloseHandle(std::exchange(*handle, nullptr));
}
