// What the guide says: twenty sections with their tables and worked examples.
// Called by the guide's painter. Constant: any thread.
// The first seventeen are those of PL_GUIDE_... in kinds.h, in that order.
#pragma once
#include <vector>

#include "ui/icons.h"

struct PlGuideRow {
    const wchar_t* a; // what to write or to press
    const wchar_t* b; // what it means
};

struct PlGuideItem {
    const wchar_t* title;
    const wchar_t* text; // may be empty
    const char* code;    // a complete plugin, formatted like the output of plToText()
};

struct PlGuideSec {
    const wchar_t* title;
    Ic icon;
    const wchar_t* text; // paragraphs with an empty line between them
    std::vector<PlGuideRow> rows;
    std::vector<PlGuideItem> items;
};

constexpr int PL_GUIDE_ALL_BLOCKS = 18; // the section whose table is made from PL_KINDS

const std::vector<PlGuideSec>& plGuide();
