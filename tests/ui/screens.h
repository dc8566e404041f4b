// Two screens side by side in the place of the real one, so that popups can be tested at the edge between them.
#pragma once

struct TwoScreens {
    TwoScreens();
    ~TwoScreens();
    static constexpr int WIDTH = 800, HEIGHT = 1000, TASKBAR = 40; // of each; a bar at the bottom
};
