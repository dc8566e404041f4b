// A colour chooser inside a settings page: swatch, hex code, three sliders, quick picks.
// Called by settings pages, each frame. UI thread only.
// Colours are 0xRRGGBB here; below 0 means none.
#pragma once
#include <functional>

#include "platform/platform.h"

// Returns its height. `colour`: 0xRRGGBB, or -1 for none. `brightness`: with the third slider.
int colourEditor(int x, int y, int w, int colour, std::function<void(int)> onPick, bool brightness = true);
