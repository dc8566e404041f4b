// Acts on the window of another program through the X server, like a user with mouse and keyboard, and reads its
// pixels.
// Called by tests that start the real client, and by hand.cpp; from one thread at a time. Positions are pixels from the
// window's top left corner. Nothing here waits for the program's reaction: use eventually().
#pragma once
#include <chrono>
#include <cstdint>
#include <memory>
#include <string>
#include <thread>

class Driver {
public:
    enum Button { left = 1, middle = 2, right = 3, side = 8 };

    // Waits for the main window of the program with this process id; open() tells whether it has appeared.
    explicit Driver(int pid, int patienceMs = 60000);
    ~Driver();
    bool open() const; // also false after the window was closed
    bool hasKeyboard() const;

    void move(int x, int y);
    void click(int x, int y, Button button = left);
    void doubleClick(int x, int y);
    void drag(int x1, int y1, int x2, int y2); // in steps, like a hand
    void hold(Button button, bool down);       // for a drag during which the test checks the window
    void scroll(int x, int y, int notches);    // positive: away from the user, towards the top
    void press(const std::string& keys);       // names of X keys joined by "+": "Return", "ctrl+a", "shift+Tab"
    void hold(const std::string& key, bool down);
    void type(const std::string& text); // UTF-8, any character; a line feed presses Return

    int width() const;
    int height() const;
    void resize(int width, int height);
    void close(); // like the button in the title bar

    // What the screen shows in place of the window, including menus above it.
    uint32_t pixel(int x, int y) const;                     // 0xRRGGBB
    size_t look(int x, int y, int width, int height) const; // a number that depends on the picture there
    bool save(const std::string& png) const;

private:
    struct Desk;
    std::unique_ptr<Desk> desk;
};

// While this exists, programs believe that the desktop blends translucent windows with what is behind them.
class Translucency {
public:
    Translucency();
    ~Translucency();
    Translucency(const Translucency&) = delete;

private:
    void* display;
};

// While this exists, another program receives all keys, as with a locked screen or an open menu.
class KeyboardGrab {
public:
    KeyboardGrab();
    ~KeyboardGrab();
    KeyboardGrab(const KeyboardGrab&) = delete;

private:
    void* display;
};

// Repeats the question until the answer is yes; returns false if that takes too long.
template <class Question>
bool eventually(Question&& question, int patienceMs = 60000) {
    const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(patienceMs);
    while (!question()) {
        if (std::chrono::steady_clock::now() > end) return false;
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
    return true;
}
