// Measures and paints one block at the place that the layout has given it, and registers its hit regions.
// Called only by the layout, for blocks that may be visible. UI thread only.
// Lengths are in pixels of the window; the constants are at scale 1.
#pragma once
#include "plugins/canvas/layout.h"
#include "plugins/canvas/sentences.h"

constexpr float PL_ARM_H = 26;       // of the solid row under the last mouth
constexpr float PL_OTHERWISE_H = 34; // of the "Otherwise" row between an If's two mouths

struct PlBlock {
    const PlNode* node = nullptr;
    PlPath path;
    bool foldable = false, folded = false; // foldable: an event on the live canvas
    int x = 0, y = 0;
    int row = 0, mouth = 0, elseMouth = 0; // heights of the first row and of the mouths; 0 if there is none
    int height = 0;                        // of the whole block; for an event only that of its header

    // Set by plMeasureBlock()
    std::vector<PlSeg> segs;
    int width = 0;

    bool hat() const { return node->kind == "on"; }
    int otherwiseY() const { return y + row + mouth; }
    PlShape shape() const;
};

void plMeasureBlock(PlBlock& block);
void plDrawBlock(const PlLay& lay, const PlBlock& block);
void plBlockRegions(const PlLay& lay, const PlBlock& block); // the hit regions; none while blocks are dragged
void plDrawBlockMarks(const PlBlock& block); // outlines for selection and error, painted over its neighbours
