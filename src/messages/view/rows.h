// One row of the message list: background, avatar and name, the line with the answered message, text, and what hangs
// below the text. Called by the message list for visible rows. UI thread, inside a frame.
#pragma once
#include "messages/view/list.h"
#include "ui/icons.h"

struct Msg;

constexpr int PL_ICON_COUNT = 32;
extern const Ic PL_ICONS[PL_ICON_COUNT]; // by a plugin's icon number, clamped

struct MsgRow {
    int top = 0, bottom = 0; // window coordinates
    bool header = false;     // with avatar and name; false if it continues the message above it
};

bool beginsRight(const Msg& msg); // true if the text begins at the right, as in Hebrew and Arabic

void drawPluginFace(const Msg& msg, int x, int y, int size); // a plugin's picture or icon instead of an avatar

int rowFrameHeight(const ListView& view, const Msg& msg, bool header); // height of everything except the text

// Returns true if the pointer is on the row. Then the list paints the toolbar, after all rows, so that none covers it.
bool paintMessageRow(const ListView& view, const Msg& msg, const MsgRow& row);
