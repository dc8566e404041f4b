// Lays a stack of blocks out and draws it, as puzzle pieces.
// Comes in here: the canvas, the ghost of a drag, and the examples of the guide. UI thread only, while painting.
// Only an interactive pass records rows and drop slots, registers regions, and shows selection, errors and folds.
#pragma once
#include "platform/platform.h"
#include "plugins/canvas/paths.h"

constexpr float PL_HAT = 17; // how far an event's hat rises above its first row, at scale 1

struct PlLay {
    bool interactive = false; // the live canvas
    bool draw = true;         // false: only measures
    bool passive = false;     // no drop slots, no regions, and the blocks being dragged are not left out
    RECT visible{};           // blocks outside it are not painted
    unsigned char alpha = 255;
};

// One event or loose stack, with its first row at (x, y). Gives its height from there.
float plLayStack(const PlLay& lay, const PlNode& entry, const PlPath& path, float x, float y);

// Sizes are remembered by the nodes' addresses: call this before and after laying out nodes of your own.
void plForgetMeasures();
