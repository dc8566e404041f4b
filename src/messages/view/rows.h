// One row of the message list: background, header with avatar and name, reply line, text, and what hangs below it.
// Called by the message list, for rows that are at least partly visible.
// UI thread, inside a frame.
#pragma once
#include "messages/view/list.h"
#include "ui/icons.h"

struct Msg;

constexpr int PL_ICON_COUNT = 32;
extern const Ic PL_ICONS[PL_ICON_COUNT]; // by a plugin's icon number, clamped

struct MsgRow {
    int top = 0, bottom = 0; // window coordinates
    bool header = false;     // false: continues the message above it
};

bool beginsRight(const Msg& msg); // its text, as Hebrew and Arabic do

void drawPluginFace(const Msg& msg, int x, int y, int size); // in the place of an avatar

// Height of everything but the text: the list adds the layout's height and keeps the sum.
int rowFrameHeight(const ListView& view, const Msg& msg, bool header);

// True when the mouse asks for the hover toolbar, which comes after all rows: the next one must not cover it.
bool paintMessageRow(const ListView& view, const Msg& msg, const MsgRow& row);
