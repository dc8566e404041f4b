// The worker's task: reads the screen at the chosen rate, and sends it if it has changed and the connection has room.
#include <thread>

#include "platform/capture.h"
#include "voice/pacing.h"
#include "voice/worker.h"

namespace {

using Clock = std::chrono::steady_clock;

// Encodes pictures of the screen into packets. A picture that has not changed is encoded only once.
class Frames {
public:
    explicit Frames(int height) : chosenHeight(std::max(height, 1)) {}

    void outdate() { packet.records.clear(); }
    // A little more room is not worth another picture.
    bool couldBeSharper(size_t mostBytes) const { return reducedFor && mostBytes / 2 > reducedFor; }

    const Pkt& next(const Pixels& screen, int quality, size_t mostBytes) {
        if (packet.records.empty() || bytes() > mostBytes || couldBeSharper(mostBytes))
            encodeWithin(screen, quality, mostBytes);
        return packet.s("n", ++number);
    }
    size_t bytes() const { return packet.records[0].at("d").size(); }

private:
    // Reduces the quality first, then the height. The height changes in steps, so that most frames have the same one.
    void encodeWithin(const Pixels& screen, int quality, size_t mostBytes) {
        constexpr int LOWEST = 100;
        constexpr double STEP = 0.85;
        int height = std::min(chosenHeight, screen.height);
        const Pixels whole = reduced(screen, height);
        encode(whole, quality);
        reducedFor = bytes() > mostBytes ? mostBytes : 0;
        if (reducedFor && quality > SharePacer::WORST_QUALITY) encode(whole, SharePacer::WORST_QUALITY);
        while (bytes() > mostBytes && height > LOWEST) {
            // Guesses the next size before encoding again: it shrinks with the area.
            for (double guess = double(bytes()); guess > double(mostBytes) && height > LOWEST; guess *= STEP * STEP)
                height = int(height * STEP);
            encode(reduced(screen, height), SharePacer::WORST_QUALITY);
        }
    }

    void encode(const Pixels& picture, int quality) {
        packet.s("d", encodeFrame(picture, quality)).s("w", picture.width).s("h", picture.height);
        packet.s("c", "jpeg").s("k", 1); // "k": a key frame, as every JPEG is
    }

    Pixels reduced(const Pixels& screen, int height) {
        if (screen.height <= height) return screen;
        SIZE size = fitInto({screen.width, screen.height}, {screen.width, height});
        Pixels small{nullptr, size.cx, size.cy};
        memory.resize(small.bytes());
        small.data = memory.data();
        resizePixels(screen, small);
        return small;
    }

    int chosenHeight, number = 0;
    size_t reducedFor = 0; // size limit for which the picture was made worse; 0 if it was not
    std::vector<uint8_t> memory;
    Pkt packet{"sv", {}};
};

[[noreturn]] void capture(Caster& caster, RECT area, int layoutMark, int height, Clock::duration period) {
    pthread_setname_np(pthread_self(), "screen capture");
    ScreenReader screen(area, layoutMark);
    Frames frames(height);
    SharePacer pacer;
    bool viewersOutdated = false;
    for (auto due = Clock::now();; due = std::max(due + period, Clock::now())) {
        std::this_thread::sleep_until(due);
        ScreenReader::Result reading = screen.read();
        if (reading == ScreenReader::FAILED) ExitProcess(WORKER_FAILED);
        if (reading == ScreenReader::REARRANGED) ExitProcess(WORKER_REARRANGED);
        const bool asked = caster.keyWanted.exchange(false);
        const DWORD now = GetTickCount();
        if (reading != ScreenReader::SAME) frames.outdate();
        // A frame is asked for if a viewer may see nothing yet: then everything is new.
        if (reading == ScreenReader::CHANGED || asked) pacer.noteMovement(now);
        viewersOutdated = viewersOutdated || asked || reading != ScreenReader::SAME;

        const ShareLine line{caster.kbps, caster.backlog, caster.delayMs, caster.sharedKbps, caster.speech};
        const size_t mostBytes = pacer.mostBytes(line, now);
        if (!(viewersOutdated || frames.couldBeSharper(mostBytes)) || !pacer.maySendFrame(line, now)) continue;
        const Pkt& frame = frames.next(screen.picture(), pacer.quality(), mostBytes);
        if (!frames.bytes() || !pipeWrite(GetStdHandle(STD_OUTPUT_HANDLE), frame)) ExitProcess(WORKER_FAILED);
        pacer.noteFrameSent(frames.bytes(), line, GetTickCount());
        viewersOutdated = false;
    }
}

} // namespace

void Caster::start(RECT area, int layoutMark, int height, int fps) {
    Clock::duration period = Clock::duration(std::chrono::seconds(1)) / std::clamp(fps, 1, 60);
    std::thread(capture, std::ref(*this), area, layoutMark, height, period).detach();
}
