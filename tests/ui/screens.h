// Replaces the real screen by two screens side by side, so that popups can be tested at the edge between them.
#pragma once

struct TwoScreens {
    TwoScreens();
    ~TwoScreens();
    static constexpr int WIDTH = 800, HEIGHT = 1000, TASKBAR = 40; // the task bar is at the bottom of the first screen
    static constexpr int SECOND = 1300;                            // height of the second screen
};
