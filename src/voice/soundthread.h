// Threads that open, list and close sound devices. The sound server may hang, and they hang with it: so nobody waits
// for them. What they look at must be there until the program ends.
// Called by whoever records or plays, and the shutdown. UI thread, except for what is in a Turn.
#pragma once
#include <atomic>
#include <functional>
#include <future>

std::shared_future<void> besideSound(std::function<void()> work); // on a thread of its own

// At the end: false when one of these threads still hangs after a moment.
bool soundThreadsEnd();

// Who uses one kind of device. A turn is over at once, however late its thread notices; the next thread begins when the
// one before has closed its device. True while somebody has a turn.
class DeviceTurns {
public:
    class Turn {
    public:
        Turn(DeviceTurns& turns, unsigned number) : turns(&turns), number(number) {}
        operator bool() const { return turns->now == number; }
        void end() const {
            unsigned mine = number;
            turns->now.compare_exchange_strong(mine, 0);
        }

    private:
        DeviceTurns* turns;
        unsigned number;
    };

    operator bool() const { return now; }
    void begin(std::function<void(const Turn&)> work);
    void end() { now = 0; }

private:
    std::atomic<unsigned> now{0};
    unsigned last = 0;
    std::shared_future<void> before;
};
