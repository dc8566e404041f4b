// Two screens side by side in the place of the real one, so that popups can be tested at the edge between them.
#pragma once

struct TwoScreens {
    TwoScreens();
    ~TwoScreens();
    static constexpr int WIDTH = 800, HEIGHT = 1000, TASKBAR = 40; // which is at the bottom of the first one
    static constexpr int SECOND = 1300;                            // its height
};
