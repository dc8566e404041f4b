// Pieces of code that are ready to be inserted into the code box.
// Called by the box's list of them, and the side panel "Insert". Constant: any thread.
// The user sees them in this order.
#pragma once
#include <array>

struct PlSnip {
    const wchar_t* label;
    const char* category; // for plCatColor()
    const char* code;     // the caret is put on its first line that has only spaces
};
extern const std::array<PlSnip, 57> PL_SNIPS;
