// A small input method like ibus. Letters form a word in capitals until another key ends it and is returned.
#pragma once
#include <atomic>
#include <mutex>
#include <string>

struct Method {
    Method();
    ~Method();
    Method(const Method&) = delete;
    std::string heard(); // the symbols of all key presses
    std::atomic<bool> hangs = false;
    std::atomic<bool> reads = false;  // a text field uses it
    std::atomic<unsigned> behind = 0; // number of letters of the word that are behind its caret
    std::atomic<bool> wide = false;   // writes the wide letters of Japanese, and keeps the key that ends a word
    std::atomic<int> caretX = 0;      // as the client has last reported it

    struct Inside; // belongs to its thread
    Inside* inside;
};
