// The plugin maker in the real main window, in this process and without a service.
// Used by tests of the maker; they need a screen. sent() returns what was sent, receive() delivers answers.
// Every action paints afterwards. No time passes: timers run only when a test fires them.
#pragma once
#include "app/main_window.h"
#include "plugins/canvas/state.h"

struct Maker : MainWindow {
    void SetUp() override; // opens the maker at its start screen, in a window of 1400 x 900
    void TearDown() override;

    void open(const std::string& code, long long pid = 0); // opens this code as blocks
    std::string program();                                 // returns the edited plugin as code
};
