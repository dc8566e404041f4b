// Formatting the selected text: the bubble above it and the composer's context menu.
// Called by the field's window procedure (menu, keys) and the composer's painter (bubble).
// UI thread.
#pragma once
#include <string>

#include "platform/platform.h"

void composerWrap(const std::wstring& before, const std::wstring& after, bool perLine);

void composerMenu(HWND field, POINT at); // screen coordinates

extern bool g_fmtBubble;                  // text is selected in the composer
void paintFmtBubble(RECT box, RECT area); // over everything else, at the end of the frame
