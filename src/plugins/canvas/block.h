// One block where the layout has put it: its sentence, its marks, and what the mouse does on it.
// Called only by the layout, for the blocks that may show. UI thread only.
// Lengths are pixels of the window; the constants are at scale 1.
#pragma once
#include "plugins/canvas/layout.h"
#include "plugins/canvas/sentences.h"

constexpr float PL_ARM_H = 26;       // under the last mouth
constexpr float PL_OTHERWISE_H = 34; // between an If's two mouths

struct PlBlock {
    const PlNode* node = nullptr;
    PlPath path;
    bool foldable = false, folded = false; // an event on the live canvas
    int x = 0, y = 0;
    int row = 0, mouth = 0, elseMouth = 0; // heights; 0 for what it lacks
    int height = 0;                        // of all these and the arms; an event's is that of its header alone

    // Set by plMeasureBlock()
    std::vector<PlSeg> segs;
    int width = 0;

    bool hat() const { return node->kind == "on"; }
    int otherwiseY() const { return y + row + mouth; }
    PlShape shape() const;
};

void plMeasureBlock(PlBlock& block);
void plDrawBlock(const PlLay& lay, const PlBlock& block);
void plBlockRegions(const PlLay& lay, const PlBlock& block); // none while blocks are dragged
void plDrawBlockMarks(const PlBlock& block);                 // of selection and error; over its neighbours
