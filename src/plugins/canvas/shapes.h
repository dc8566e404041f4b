// The outline of a block: a puzzle piece with a notch or a hat above, a tab below, and mouths that hold other blocks.
// Called by the painter of blocks, and the palette. UI thread only, while painting.
// Shapes are in pixels of the window; the constants are at scale 1.
#pragma once
#include <vector>

#include "platform/platform.h"

constexpr float PL_HAT = 17;    // how far an event's hat may rise above its first row
constexpr float PL_TAB = 6;     // how far the tab hangs below the last row
constexpr float PL_INDENT = 18; // width of the wall beside a mouth

struct PlShape {
    bool hat = false;
    bool noTab = false;
    float x = 0, y = 0, width = 0; // y: the top of the first row
    std::vector<float> rows;       // heights of the solid rows
    std::vector<float> mouths;     // heights of the gaps between them, where the blocks inside it are
};

void plDrawShape(const PlShape& shape, COLORREF fill, COLORREF outline, unsigned char alpha = 255);
void plStrokeShape(const PlShape& shape, COLORREF colour, float width, unsigned char alpha);

COLORREF plEdgeColor(COLORREF fill); // a darker colour, for the outline
