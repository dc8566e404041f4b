// Pieces of code that are ready to be inserted into the code box.
// Called by the box's list of them, and the side panel "Insert". Constant: any thread.
// Their order is the one in which the author sees them.
#pragma once
#include <array>

struct PlSnip {
    const wchar_t* label;
    const char* category; // for plCatColor()
    const char* code;     // the caret goes to its first line of blanks
};
extern const std::array<PlSnip, 57> PL_SNIPS;
