// The toolbar of the hovered message: quick reactions, reply, edit, pin, delete (while Shift is held) and menu. It
// opens where it covers no other control, and never under the pointer. Called by the message list after all rows,
// because their controls decide where there is room. UI thread, inside a frame.
#pragma once
#include "messages/view/rows.h"

struct Msg;

void paintHoverToolbar(const ListView& view, const Msg& msg, const MsgRow& row);

// True while the pointer is on the toolbar or may be moving towards it. Its message stays hovered then, although
// another row may lie under the pointer.
bool toolbarHolds();
extern long long g_hbMid; // the message whose toolbar the last frame showed, or 0
extern RECT g_hbRect;     // and where
extern bool g_hbShown;    // this frame has painted a toolbar
