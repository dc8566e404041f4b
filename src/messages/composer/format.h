// Formats the selected text in the composer: the toolbar above the selection, and the context menu.
// Called by the text field's window procedure and the composer. UI thread.
#pragma once
#include <string>

#include "platform/platform.h"

// Puts these marks around the selected text, or removes them. `perLine`: puts `before` in front of each line instead.
void composerWrap(std::wstring before, std::wstring after, bool perLine);

void composerMenu(HWND field, POINT at); // screen coordinates

extern bool g_fmtBubble;                  // text is selected in the composer
void paintFmtBubble(RECT box, RECT area); // painted last, over everything else
