// The real main window, in this process and without a service, read and used by the test like by a user.
// Used by tests of whole dialogs; they need a screen. sent() returns what was sent, receive() delivers answers.
// Every action paints afterwards. No time passes: timers run only when a test fires them.
#pragma once
#include <optional>

#include "net/client.h"
#include "packets/support.h"
#include "ui/ui.h"

struct MainWindow : Store {
    enum : int { CTRL = 1, SHIFT = 2, ALT = 4 };

    SIZE firstSize{1400, 900};
    bool lookedAt = false; // true: an ordinary window in the foreground; false: a window that is not active
    void SetUp() override;
    void TearDown() override;

    void frame();
    void fire(unsigned timer);
    void resize(int width, int height);
    void theme(int index);                 // an index of THEMES
    void picture(const std::string& name); // saves build/shots/NAME.png, with the popups

    // Finds a text of the last frame or of a popup, in the main window's coordinates. If the text was drawn several
    // times, finds the last place: in a popup before the window. Only texts with their middle inside `within` count.
    std::optional<RECT> find(const std::string& text, RECT within = ANYWHERE);
    bool shows(const std::string& part); // true if any text contains it
    std::string textsIn(RECT within);    // one text per line
    bool toasted(const std::string& titleOrText);

    int modifiers = 0; // held during mouse actions
    void move(POINT at);
    void press(POINT at);
    void release(POINT at);
    void click(POINT at); // clicks into a popup if one lies there
    void click(const std::string& text, RECT within = ANYWHERE);
    void doubleClick(POINT at, const std::function<void()>& between);
    void rightClick(POINT at);
    void drag(POINT from, POINT to); // with a frame in between
    static POINT middle(const RECT& r) { return {(r.left + r.right) / 2, (r.top + r.bottom) / 2}; }

    // Handles a message like the main loop, which ignores some keys. The other functions here press keys that count.
    static void handle(HWND to, UINT message, WPARAM wp = 0, LPARAM lp = 1);
    void mouse(UINT message, POINT at); // also to a popup if one lies there

    // Keys go to the control that has the keyboard focus.
    void key(int vk, int held = 0);
    void type(const std::string& text);           // paints after each letter
    void fill(int slot, const std::string& text); // replaces the text of a field, which must be visible

    static constexpr RECT ANYWHERE{-100000, -100000, 100000, 100000};

private:
    void send(HWND to, UINT message, WPARAM wp, LPARAM lp, int held);

    Home home; // for the preferences
    std::vector<std::pair<std::string, RECT>> texts;
};
