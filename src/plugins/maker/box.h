// The maker's text boxes: each shows one text of the plugin, and writes what is typed straight into it.
// Called by the inspector, the Details tab, and whatever loads a block or a plugin. UI thread only.
// A box may show its text changed (one line has no line breaks), so the text is written only once somebody has typed.
#pragma once
#include <functional>
#include <string>

#include "platform/platform.h"

// Places the box. What was typed goes into `value`, is recorded as a change, and gives true. A value that was changed
// by something else, such as a chip, goes into the box.
bool plBox(int slot, RECT r, std::string& value, COLORREF bg = 0);

// Its halves. plField() is field() that answers g_ped.focusField and g_focusField: it scrolls its page until it fits,
// then takes the keyboard; for g_ped.focusField with its text selected. plTakeBox() works while the box is hidden, too.
void plField(int slot, RECT r, std::function<void()> onEnter = {}, COLORREF bg = 0);
bool plTakeBox(int slot, std::string& value);

// For a key that comes while the box it is meant for is scrolled out of view. True: the box is back and has the
// keyboard.
bool plFetchScrolledBox();

void plPutBox(int slot, const std::string& value); // fset() for these boxes: no edit; whoever types keeps the caret

// As if it was typed there, shown or not: at the caret, or at the end of a text that has not had the keyboard yet. Also
// at the end of one that is selected as a whole, since a click on the canvas does that.
void plTypeInto(int slot, const std::string& text);
