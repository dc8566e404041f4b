// Lays a stack of blocks out and draws it, as puzzle pieces.
// Called by the canvas, the ghost of a drag, and the examples of the guide. UI thread only.
// Only an interactive pass records rows and drop slots, registers regions, and shows selection, errors and folds.
#pragma once
#include "plugins/canvas/paths.h"
#include "plugins/canvas/shapes.h"

struct PlLay {
    bool interactive = false; // the live canvas
    bool draw = true;         // false: only measures, which needs no frame
    bool passive = false;     // no drop slots, no regions, and the blocks being dragged are not left out
    RECT visible{};           // blocks outside it are not painted
    unsigned char alpha = 255;
    bool lifted = false; // casts a shadow
};

// One event or loose stack, with its first row at (x, y). Gives its height from there.
float plLayStack(const PlLay& lay, const PlNode& entry, const PlPath& path, float x, float y);

int plStackWidth(const PlNode& entry); // of its header or the widest block right under it
