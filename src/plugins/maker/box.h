// The maker's text boxes: each shows one text of the plugin, and writes what is typed straight into it.
// Called by the inspector, the Details tab, and all that loads a block or a plugin. UI thread only.
// A box may show its text changed (one line has no line breaks), so the text is written only after the user has typed.
#pragma once
#include <functional>
#include <string>

#include "platform/platform.h"

// Keeps a box equal to `value`, also a hidden one. If the user has typed, `value` is changed, plChanged() is called,
// and it returns true. If something else has changed `value`, such as a chip, the box is updated.
bool plTakeBox(int slot, std::string& value);

// Paints the box. If g_ped.focusField or g_focusField is its slot, it scrolls until the box is visible, then focuses it
// (the first also selects its text).
void plField(int slot, RECT r, std::function<void()> onEnter = {}, COLORREF bg = 0);

// Called for each key. If the user's text box was scrolled out of view, scrolls back, focuses it and returns true.
bool plFetchScrolledBox();

void plPutBox(int slot, const std::string& value); // like fset(), but not an edit by the user; the caret stays

// Inserts a text as if it was typed, also into a hidden box: at the caret, or at the end if the box has not been
// focused yet, or if all its text is selected, because a click on the canvas does that.
void plTypeInto(int slot, const std::string& text);
