// The worker's one job: look at the screen at the chosen rate, and send it when it has changed and the line has room.
#include <thread>

#include "platform/capture.h"
#include "voice/pacing.h"
#include "voice/worker.h"

namespace {

using Clock = std::chrono::steady_clock;

// Turns readings of the screen into packets. A still screen is encoded once, however often it is asked for.
class Frames {
public:
    explicit Frames(int height) : height(std::max(height, 1)) {}

    void outdate() { packet.records.clear(); }
    const Pkt& next(const Pixels& screen, int quality) {
        if (packet.records.empty()) {
            Pixels picture = reduced(screen);
            packet.s("d", encodeFrame(picture, quality)).s("w", picture.width).s("h", picture.height);
            packet.s("c", "jpeg").s("k", 1);
        }
        return packet.s("n", ++number);
    }

private:
    Pixels reduced(const Pixels& screen) {
        if (screen.height <= height) return screen;
        SIZE size = fitInto({screen.width, screen.height}, {screen.width, height});
        Pixels small{nullptr, size.cx, size.cy};
        memory.resize(small.bytes());
        small.data = memory.data();
        resizePixels(screen, small);
        return small;
    }

    int height, number = 0;
    std::vector<uint8_t> memory;
    Pkt packet{"sv", {}};
};

[[noreturn]] void capture(Caster& told, RECT area, int height, Clock::duration period) {
    pthread_setname_np(pthread_self(), "screen capture");
    ScreenReader screen(area);
    Frames frames(height);
    SharePacer pacer;
    bool owed = false; // the viewers lack what the screen shows
    for (auto due = Clock::now();; due = std::max(due + period, Clock::now())) {
        std::this_thread::sleep_until(due);
        ScreenReader::Result reading = screen.read();
        if (reading == ScreenReader::FAILED) ExitProcess(WORKER_FAILED);
        if (reading == ScreenReader::CHANGED) frames.outdate();
        owed = told.keyWanted.exchange(false) || reading == ScreenReader::CHANGED || owed;

        ShareLine line{told.kbps, told.backlog, told.delayMs};
        if (!owed || !pacer.mayLeave(line, GetTickCount())) continue;
        const Pkt& frame = frames.next(screen.picture(), pacer.quality());
        size_t bytes = frame.records[0].at("d").size();
        if (!bytes || !pipeWrite(GetStdHandle(STD_OUTPUT_HANDLE), frame)) ExitProcess(WORKER_FAILED);
        pacer.left(bytes, line, GetTickCount());
        owed = false;
    }
}

} // namespace

void Caster::start(RECT area, int height, int fps) {
    Clock::duration period = Clock::duration(std::chrono::seconds(1)) / std::clamp(fps, 1, 60);
    std::thread(capture, std::ref(*this), area, height, period).detach();
}
