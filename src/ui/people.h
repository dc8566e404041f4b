// Small pieces that show people and counts: avatars, names, tags, bubbles, placeholders.
// Called by every painter. UI thread only.
// An avatar asks for its picture by itself and shows a coloured letter until it is there.
#pragma once
#include <string>

#include "platform/platform.h"
#include "store/people.h"

extern const COLORREF AVATAR_COLORS[6];

// `status`: a presence for the dot, empty for none; `ringGap`: the colour of the surface behind; `ring`: online ring.
void avatar(int x, int y, int size, long long uid, const std::wstring& name, const std::string& status = "",
            COLORREF ringGap = 0, bool ring = false);
COLORREF statusColor(const std::string& status);

void badge(int x, int y, const std::wstring& text, COLORREF colour);
void countBubble(int right, int cy, int n, COLORREF colour);
void shimmerBlock(RECT r, float radius); // stands for content that is loading

void copyToClipboard(HWND owner, const std::wstring& text);
void copyAndSay(const std::wstring& text); // with the notice "Copied"
