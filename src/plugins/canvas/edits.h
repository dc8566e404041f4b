// Commands for the selected block: clipboard, duplicate, delete, wrap, move; also folding and cleaning up.
// Called by the maker's keys, the menus and the toolbar. UI thread only.
// Without a selection they do nothing. Those that change the plugin call plChanged(); folding does not change it.
#pragma once
#include "plugins/program/model/document.h"

std::string plNodeCode(const PlNode& node); // in the plugin language; an event as a complete plugin

void plCopy(bool cut);
void plPaste(); // plugin code as events and settings, anything else as blocks after the selection
void plDuplicate();
void plRemove();
void plWrap(const std::string& kind); // into a new "if" or "repeat"
void plUnwrap();                      // replaces an If or a loop by the blocks inside it
void plMove(int dir);                 // -1 up, 1 down, within its list

void plEraseEvent(int index); // keeps the right events folded; plChanged() is left to the caller

void plToggleFold(int top);
bool plAllFolded();
void plToggleAllFolds();
void plCleanUp(); // arranges all events and loose stacks in one column
