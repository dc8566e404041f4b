// Selecting text with the mouse across messages, and copying it.
// Called by message list and rich text (boxes, highlight), the window procedure (press, Escape, Ctrl+C), menus.
// UI thread.
#pragma once
#include <compare>
#include <memory>
#include <string>
#include <vector>

#include "messages/view/richtext.h"

// The text of one painted message. It holds the layout, which the message may replace meanwhile.
struct TBox {
    long long mid = 0;
    std::shared_ptr<RtLayout> layout;
    int x = 0, y = 0;
    RECT r{};
};
extern std::vector<TBox> g_tboxes;     // this frame's, from top to bottom
extern std::vector<TBox> g_tboxesPrev; // what is on the screen: the mouse is tested against these

// Ordered as people read, since message ids grow with time.
struct SelPos {
    long long mid = 0;
    int piece = 0;
    int offset = 0;
    auto operator<=>(const SelPos&) const = default;
};

extern bool g_selOn; // false while both ends are the same
extern long long g_selCid;
extern SelPos g_selA, g_selB; // where the drag began, and its moving end: either may be the earlier one

SelPos selPosAt(int x, int y);
void selDrag(int x, int y); // the drag action of selectable text, and of what can be pressed in it
bool selFollow();           // its end is under the pointer again, where any text shows; true when it has moved
void selWord(int x, int y); // by a double click

// What is selected of a piece, as offsets; false for nothing.
bool selRange(long long mid, int piece, int length, int& from, int& to);

std::wstring selText();
bool selCopy(); // false when there is nothing to copy
void selClear();
