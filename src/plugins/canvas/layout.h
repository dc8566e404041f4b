// Lays out a stack of blocks and draws it, as puzzle pieces.
// Called by the canvas, the picture of dragged blocks, and the examples of the guide. UI thread only.
// Only with `interactive` it records rows and drop slots, registers hit regions, and shows selection, errors and folds.
#pragma once
#include "plugins/canvas/paths.h"
#include "plugins/canvas/shapes.h"

struct PlLay {
    bool interactive = false; // the live canvas
    bool draw = true;         // false: only measures, which needs no frame
    bool passive = false;     // for what is being dragged: it is not left out, and has no drop slots and hit regions
    RECT visible{};           // blocks outside it are not painted
    unsigned char alpha = 255;
    bool lifted = false; // with a shadow below it
};

// Lays out one event or loose stack, with its first row at (x, y), and returns its height.
float plLayStack(const PlLay& lay, const PlNode& entry, const PlPath& path, float x, float y);

int plStackWidth(const PlNode& entry); // of its header, or of the widest block directly in it
