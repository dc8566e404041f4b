// The commands on the selected block: clipboard, duplicate, delete, wrap, move; folding and cleaning up.
// Called by the maker's keys, the menus and the toolbar. UI thread only.
// Without a selection they do nothing. Each records its change; a fold is none.
#pragma once
#include "plugins/program/model/document.h"

std::string plNodeCode(const PlNode& node); // in the plugin language; an event as a plugin of its own

void plCopy(bool cut);
void plPaste(); // plugin code as events and settings, anything else as blocks after the selection
void plDuplicate();
void plRemove();
void plWrap(const std::string& kind); // into a new "if" or "repeat"
void plUnwrap();                      // an If or a loop gives way to the blocks that it holds
void plMove(int dir);                 // -1 up, 1 down, within its list

void plEraseEvent(int index); // only that: the folded ones stay folded, and the caller records the change

void plToggleFold(int top);
bool plAllFolded();
void plToggleAllFolds();
void plCleanUp(); // lines all stacks up in a column
