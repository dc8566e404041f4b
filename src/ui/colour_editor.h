// A colour chooser inside a settings page: swatch, hex code, three sliders, quick picks.
// Called by settings pages, each frame. UI thread only.
// Colours go in and out as 0xRRGGBB; below 0 means none.
#pragma once
#include <functional>

#include "platform/platform.h"

// Returns the height used. `brightness`: with the third slider.
int colourEditor(int x, int y, int w, int colour, std::function<void(int)> onPick, bool brightness = true);
