// A small input method, as ibus and fcitx show themselves to programs. Letters make a word, in capitals, until another
// key ends it; that key is handed back.
#pragma once
#include <atomic>
#include <mutex>
#include <string>

struct Method {
    Method();
    ~Method();
    Method(const Method&) = delete;
    std::string heard(); // the symbols of all presses
    std::atomic<bool> hangs = false;
    std::atomic<bool> reads = false; // the keys of a field

    struct Inside; // its thread's
    Inside* inside;
};
