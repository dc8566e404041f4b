// Selects text with the mouse, also across messages, and copies it.
// Called by message list, rich text, window procedure (press, Escape, Ctrl+C) and menus. UI thread.
#pragma once
#include <compare>
#include <memory>
#include <string>
#include <vector>

#include "messages/view/richtext.h"

// The text of a painted message. It keeps the layout, because the message may get a new one meanwhile.
struct TBox {
    long long mid = 0;
    std::shared_ptr<RtLayout> layout;
    int x = 0, y = 0;
    RECT r{};
};
extern std::vector<TBox> g_tboxes;     // those painted so far in this frame, from top to bottom
extern std::vector<TBox> g_tboxesPrev; // those on the screen, for the pointer

// A position between two letters. Later positions are greater, because newer messages have greater ids.
struct SelPos {
    long long mid = 0;
    int piece = 0;  // index into the layout's pieces
    int offset = 0; // characters of the piece before the position
    auto operator<=>(const SelPos&) const = default;
};

extern bool g_selOn; // something is selected
extern long long g_selCid;
extern SelPos g_selA, g_selB; // start and current end of the drag; the end may be before the start

SelPos selPosAt(int x, int y); // nearest to this point of the window
void selDrag(int x, int y);    // the drag action of selectable text, and of links and mentions in it
bool selFollow();              // moves the end of the selection to the pointer; true if it has changed
void selWord(int x, int y);    // selects a word, for a double click

// Returns the selected part of a piece as offsets. False: nothing of it is selected.
bool selRange(long long mid, int piece, int length, int& from, int& to);

std::wstring selText();
bool selCopy(); // false if there is nothing to copy
void selClear();
