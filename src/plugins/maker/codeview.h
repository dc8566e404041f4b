// Plugin code that is only read: drawn in its colours, and copied with a click.
// Called by the guide, and the code box while something covers it. UI thread only, while painting.
// The two side panels that stand in the same file are in panels.h.
#pragma once
#include <string>

// Wraps at `width` and gives the height; without `draw` it only measures. Lines end with LF.
int plDrawCode(const std::wstring& code, int x, int y, int width, bool draw);

void plDrawCodeLine(const std::wstring& line, int x, int y); // however long it is

void plCopyCode(const std::wstring& code); // with a toast
