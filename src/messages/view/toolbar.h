// The small toolbar over the hovered message: quick reactions, reply, edit, pin, delete with Shift, menu. It stands
// where it hides nothing that can be pressed, and never comes beneath the pointer.
// Called by the message list, after all rows, whose regions tell where there is room.
// UI thread, inside a frame.
#pragma once
#include "messages/view/rows.h"

struct Msg;

void paintHoverToolbar(const ListView& view, const Msg& msg, const MsgRow& row);

// The toolbar lies partly over the row above: its own row stays hovered while the mouse is on it, or on its way there.
bool toolbarHolds();
extern long long g_hbMid; // the message whose toolbar the last frame showed
extern RECT g_hbRect;

extern bool g_hbShown; // in this frame
