// Colours in edit controls, and what a control for source code needs besides.
// Called by the plugin editor and the composer; all else goes through the messages of edit.h. UI thread.
#pragma once
#include <optional>
#include <vector>

#include "platform/types.h"

// A "RICHEDIT50W" with ES_MULTILINE and ES_AUTOHSCROLL is for code: it wraps no line and scrolls sideways, also with
// Shift and the wheel. It draws slim scroll bars of its own, and sends itself WM_VSCROLL when the user has scrolled by
// dragging. EM_FINDTEXTEXW ignores case.
enum : DWORD { WS_HSCROLL = 0x00100000 };
enum : DWORD { TM_RICHTEXT = 2, TM_MULTILEVELUNDO = 8, FR_DOWN = 1 };

// How the characters from `start` up to, but without, `end` look. Runs may overlap and come in any order: of two
// colours for the same character, the later run's counts. A back colour that covers a line break, or reaches past the
// end of the text, fills the line up to the right edge.
struct EditRun {
    int start = 0, end = 0;
    std::optional<COLORREF> colour;
    bool bold = false;
    std::optional<COLORREF> back;
    long long thing = 0; // for the control's owner: what the characters stand for. Undo restores it, too
    bool operator==(const EditRun&) const = default;
};

// These two don't edit the text: no undo step, no EN_CHANGE, and the selection and the scroll position stay.
void editSetColours(HWND edit, COLORREF text, COLORREF back); // of the text that no run colours
// Replaces all runs. Pass those of the whole text each time: only visible lines that now look different are laid out
// again. Runs move with their characters through typing and undo; WM_SETTEXT removes them.
void editSetRuns(HWND edit, std::vector<EditRun> runs);
std::vector<EditRun> editRuns(HWND edit);
