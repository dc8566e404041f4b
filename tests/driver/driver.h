// The hands and eyes of tests: acts on the window of another program through the X server, as a person at the desk
// does. Called by tests that start the real client, and people who want to try something by script; one thread at a
// time. Places are pixels from the window's top-left corner. Nothing here waits for the program's answer: use
// eventually().
#pragma once
#include <chrono>
#include <cstdint>
#include <memory>
#include <string>
#include <thread>

class Driver {
public:
    enum Button { left = 1, middle = 2, right = 3 };

    // Takes the main window of the program with this process id, as soon as it shows; open() tells whether it did.
    explicit Driver(int pid, int patienceMs = 60000);
    ~Driver();
    bool open() const; // false once the window is gone, too
    bool hasKeyboard() const;

    void move(int x, int y);
    void click(int x, int y, Button button = left);
    void doubleClick(int x, int y);
    void drag(int x1, int y1, int x2, int y2); // in steps, like a hand
    void hold(Button button, bool down);       // for a drag that looks where it goes
    void scroll(int x, int y, int notches);    // positive: away from the user, towards the top
    void press(const std::string& keys);       // X names joined by "+": "Return", "ctrl+a", "shift+Tab"
    void hold(const std::string& key, bool down);
    void type(const std::string& text); // UTF-8, any character; a line feed is Return

    int width() const;
    int height() const;
    void resize(int width, int height);
    void close(); // as by the button in the title bar

    // What the screen shows at the window's place, menus over it included.
    uint32_t pixel(int x, int y) const;                     // 0xRRGGBB
    size_t look(int x, int y, int width, int height) const; // a number that changes with the picture there
    bool save(const std::string& png) const;

private:
    struct Desk;
    std::unique_ptr<Desk> desk;
};

// While it lives, programs take the desktop for one that blends translucent windows with what lies behind.
class Translucency {
public:
    Translucency();
    ~Translucency();
    Translucency(const Translucency&) = delete;

private:
    void* display;
};

// While it lives, another program has all keys, as a locked screen or an open menu does.
class KeyboardGrab {
public:
    KeyboardGrab();
    ~KeyboardGrab();
    KeyboardGrab(const KeyboardGrab&) = delete;

private:
    void* display;
};

// Asks again and again until the answer is yes; false when it stayed no.
template <class Question>
bool eventually(Question&& question, int patienceMs = 60000) {
    const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(patienceMs);
    while (!question()) {
        if (std::chrono::steady_clock::now() > end) return false;
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
    return true;
}
