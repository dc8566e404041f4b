// What an edit control needs to hold source code: colours, and the names for making and asking a rich control.
// Called by whoever owns a code box; all else goes through the messages of edit.h.
// Interface thread.
#pragma once
#include <optional>
#include <vector>

#include "platform/types.h"

// A "RICHEDIT50W" with ES_MULTILINE and ES_AUTOHSCROLL wraps no line and scrolls sideways (also by Shift and the
// wheel). It draws slim scroll bars of its own, and sends itself WM_VSCROLL when a drag has moved its lines.
// EM_FINDTEXTEXW ignores case.
enum : DWORD { WS_HSCROLL = 0x00100000 };
enum : DWORD { TM_RICHTEXT = 2, TM_MULTILEVELUNDO = 8, FR_DOWN = 1 };

// How the characters from start up to end look. Runs may overlap and come in any order: where two name a colour, the
// later one holds. A back colour that takes in a line's break, or reaches past the text, goes on to the right edge.
struct EditRun {
    int start = 0, end = 0;
    std::optional<COLORREF> colour;
    bool bold = false;
    std::optional<COLORREF> back;
    long long thing = 0; // what the characters stand for, to whoever owns the control. Undo brings it back, too
    bool operator==(const EditRun&) const = default;
};

// For such a control. Neither of the two is an edit: no undo step, no EN_CHANGE; selection and scroll position stay.
void editSetColours(HWND edit, COLORREF text, COLORREF back); // of all that no run covers
// Replaces all runs. Give those of the whole text each time: only lines that show and look different are laid out
// again. Runs move with their characters through typing and undo; WM_SETTEXT drops them.
void editSetRuns(HWND edit, std::vector<EditRun> runs);
std::vector<EditRun> editRuns(HWND edit);
