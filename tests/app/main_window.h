// The real main window, in this process and without a service behind it, with eyes and hands.
// Called by tests of whole dialogs; they need a screen. What is sent can be read with sent(), answers come with
// receive(). Every act paints afterwards. No time passes: timers run only when a test fires them.
#pragma once
#include <optional>

#include "net/client.h"
#include "packets/support.h"
#include "ui/ui.h"

struct MainWindow : Store {
    enum : int { CTRL = 1, SHIFT = 2, ALT = 4 };

    SIZE firstSize{1400, 900};
    bool lookedAt = false; // a window like others, which comes to the front; else one that nobody looks at
    void SetUp() override;
    void TearDown() override;

    void frame();
    void fire(unsigned timer);
    void resize(int width, int height);
    void theme(int index);                 // of THEMES
    void picture(const std::string& name); // build/shots/NAME.png, with the popups

    // The texts of the last frame and of the popups, in pixels of the main window. Of equal ones the last drawn is
    // found, so a popup's before the window's; `within` looks only at those whose middle lies there.
    std::optional<RECT> find(const std::string& text, RECT within = ANYWHERE);
    bool shows(const std::string& part); // of any text
    std::string textsIn(RECT within);    // a line each
    bool toasted(const std::string& titleOrText);

    int modifiers = 0; // held during the mouse's acts
    void move(POINT at);
    void press(POINT at);
    void release(POINT at);
    void click(POINT at); // into a popup when one lies there
    void click(const std::string& text, RECT within = ANYWHERE);
    void doubleClick(POINT at, const std::function<void()>& between);
    void rightClick(POINT at);
    void drag(POINT from, POINT to); // with frames on the way
    static POINT middle(const RECT& r) { return {(r.left + r.right) / 2, (r.top + r.bottom) / 2}; }

    // To whatever has the keyboard.
    void key(int vk, int held = 0);
    void type(const std::string& text);           // a frame after each letter
    void fill(int slot, const std::string& text); // types over all that the box holds; it must be showing

    static constexpr RECT ANYWHERE{-100000, -100000, 100000, 100000};

private:
    void send(HWND to, UINT message, WPARAM wp, LPARAM lp, int held);
    void mouse(UINT message, POINT at);

    Home home; // for the preferences
    std::vector<std::pair<std::string, RECT>> texts;
};
