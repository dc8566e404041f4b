/*
 * Moves animated values by one step per frame and runs a thread that asks for the next frames.
 * animTo sets g_animating while a value is still on its way; startAnim and ovFrames start the
 * pump, which invalidates moving parts and listed popups at the screen's refresh rate. The UI
 * thread and the pump share atomics, the popup list under its mutex, and an event that cuts the
 * pump's waits short.
 */
#include "ui/anim.h"

#include <chrono>
#include <thread>

#include "platform/refresh.h"
#include "ui/frame.h"
#include "ui/moving.h"

bool g_animating = false;
bool g_reducedMotion = false;
std::atomic<bool> g_wantFrames{false};
std::mutex g_ovFrM;
std::vector<HWND> g_ovFr;
static HANDLE g_frameEvt = nullptr;

double preciseMs() { return double(qv::nanoseconds()) / 1e6; }

float animTo(unsigned long long key, float target, float rate) {
    float& v = g_ctx->anim.try_emplace(key, target).first->second;
    g_ctx->animUsed.insert(key);
    if (g_reducedMotion) return v = target;
    // With a rate of 150 and a frame of 15 ms, a value falls by 15 / 150 = 0.1 but rises by 15 /
    // 90 = 0.167.
    float step = g_frameDt / (v < target ? 0.6f * rate : rate);
    v = v < target ? std::min(v + step, target) : std::max(v - step, target);
    if (v != target) g_animating = true;
    return v;
}

// ---- the thread "frame pacing" ----

namespace {

std::atomic<int> g_perSecond{60};

// Frames requested since a window last asked for more. The thread pauses after PAUSE_AFTER: nobody sees the windows.
std::atomic<int> g_framesInVain{0};
constexpr int PAUSE_AFTER = 30;

void noteRequest() {
    if (g_framesInVain.exchange(0) > PAUSE_AFTER) SetEvent(g_frameEvt);
}

class FramePump {
public:
    ~FramePump() { stop(); }

    void start() {
        // `stopping` is never reset, so a start after stop() does nothing. The event must exist
        // before the thread that waits on it.
        if (stopping || thread.joinable()) return;
        g_frameEvt = CreateEventW(nullptr, FALSE, FALSE, nullptr);
        thread = std::thread([this] { run(); });
    }

    void stop() {
        stopping = true;
        if (!thread.joinable()) return;
        SetEvent(g_frameEvt);
        thread.join();
    }

private:
    void run() {
        while (!stopping) {
            if (g_framesInVain > PAUSE_AFTER || (!g_wantFrames && !popupsWait())) {
                // Without a signal, the conditions are tested again after half a second.
                WaitForSingleObject(g_frameEvt, 500);
                continue;
            }
            std::this_thread::sleep_for(std::chrono::microseconds(1000000 / g_perSecond));
            g_framesInVain++;
            if (g_wantFrames) invalidateMoving();
            std::lock_guard lock(g_ovFrM);
            for (HWND popup : g_ovFr) InvalidateRect(popup, nullptr, FALSE);
        }
    }

    static bool popupsWait() {
        std::lock_guard lock(g_ovFrM);
        return !g_ovFr.empty();
    }

    std::thread thread;
    std::atomic<bool> stopping{false};
};

// Created by the first request for frames, after all globals, and therefore destroyed before them.
FramePump& pump() {
    static FramePump pump;
    return pump;
}

} // namespace

void startAnim() {
    if (!g_hwnd) return;
    drawAll();
    g_perSecond = qv::refreshRate(g_hwnd);
    pump().start();
    if (!g_wantFrames.exchange(true)) SetEvent(g_frameEvt);
    noteRequest();
}

void ovFrames(HWND popup, bool add) {
    // The count passes the limit only once the pump has run, so the event exists if noteRequest
    // signals it here.
    if (add) noteRequest();
    {
        std::lock_guard lock(g_ovFrM);
        auto at = std::find(g_ovFr.begin(), g_ovFr.end(), popup);
        if (add == (at != g_ovFr.end())) return; // it is so already
        if (!add) {
            g_ovFr.erase(at);
            return;
        }
        g_ovFr.push_back(popup);
    }
    pump().start();
    SetEvent(g_frameEvt);
}

void stopFramePump() { pump().stop(); }
