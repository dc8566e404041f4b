// The rail at the window's left edge: home, unread conversations, servers. And the screen of a server that banned me.
// Called by the frame painter. UI thread, inside a frame.
#pragma once
#include <string>
#include "platform/platform.h"

void paintRail(int top); // down to the window's end

void paintBanScreen(RECT area, long long gid); // shown instead of a server that banned me

void railTip(RECT item, const std::wstring& text, int serverBadge = -1); // painted over the screen, right of the item
