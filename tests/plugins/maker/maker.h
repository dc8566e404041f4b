// The plugin maker in the real main window, in this process and without a service behind it.
// Called by tests of the maker; they need a screen. What is sent can be read with sent(), answers come with receive().
// Every act paints afterwards. No time passes: timers run only when a test fires them.
#pragma once
#include "app/main_window.h"
#include "plugins/canvas/state.h"

struct Maker : MainWindow {
    void SetUp() override; // the maker is open, at its start screen, in a window of 1400 x 900
    void TearDown() override;

    void open(const std::string& code, long long pid = 0); // this text of the plugin language, as blocks
    std::string program();                                 // the plugin being edited, as such a text
};
