// Plugin code that can only be read: paints it in its colours, and copies it.
// Called by the guide, and by the code box while something covers it. UI thread only, while painting.
#pragma once
#include <string>

// Wraps at `width` and returns the height; without `draw` it only measures. Lines end with LF.
int plDrawCode(const std::wstring& code, int x, int y, int width, bool draw);

void plDrawCodeLine(const std::wstring& line, int x, int y); // never wraps

void plCopyCode(const std::wstring& code); // and shows a notice
