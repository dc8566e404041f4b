// Threads that open, list and close sound devices. They hang if the sound server does, so nothing waits for them. Data
// that they use must exist until the program ends.
// Called by everything that records or plays, and at shutdown. UI thread, except for Turn.
#pragma once
#include <atomic>
#include <functional>
#include <future>

std::shared_future<void> runOnSoundThread(std::function<void()> work); // runs `work` on a new thread

// At shutdown: waits a moment for these threads, and returns false if one still hangs.
bool soundThreadsEnd();

// Makes threads take turns with a kind of device. Ending a turn takes effect immediately, even if its thread notices
// late; the next thread starts when the previous one has closed the device. Converts to true while a turn lasts.
class DeviceTurns {
public:
    class Turn {
    public:
        Turn(DeviceTurns& turns, unsigned number) : turns(&turns), number(number) {}
        operator bool() const { return turns->current == number; }
        void end() const {
            unsigned mine = number;
            turns->current.compare_exchange_strong(mine, 0);
        }

    private:
        DeviceTurns* turns;
        unsigned number;
    };

    operator bool() const { return current; }
    void begin(std::function<void(const Turn&)> work);
    void end() { current = 0; }

private:
    std::atomic<unsigned> current{0};
    unsigned last = 0;
    std::shared_future<void> previous;
};
