// The small toolbar over the hovered message: quick reactions, reply, edit, pin, delete with Shift, menu.
// Comes in here: the row painter, after the row's own regions, so that the buttons win.
// UI thread, inside a frame; TIMER_SHIFT polls Shift while one is shown.
#pragma once
#include "messages/view/rows.h"

struct Msg;

void paintHoverToolbar(const ListView& view, const Msg& msg, const Msg* above, const MsgRow& row);

// The list keeps a row hovered while the mouse is over its toolbar, which lies partly over the row above.
extern long long g_hbMid; // the message whose toolbar the last frame showed
extern RECT g_hbRect;

extern bool g_hbShown;   // a toolbar was drawn in this frame
extern bool g_hbShift;   // the state of Shift when it was drawn
extern bool g_hbTimer;   // TIMER_SHIFT runs
void hoverToolbarTick(); // TIMER_SHIFT
