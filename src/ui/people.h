// Avatars, tags, bubbles with a number, placeholders for what is loading, and copying text.
// Called by every painter. UI thread only.
// An avatar requests its picture itself, and shows a coloured letter until it is loaded.
#pragma once
#include <string>

#include "platform/platform.h"
#include "store/people.h"

extern const COLORREF AVATAR_COLORS[6];

// `uid` 0: the product mark; `status`: shown as a dot, or empty; `ringGap`: the background; `ring`: with a green ring.
void avatar(int x, int y, int size, long long uid, const std::wstring& name, const std::string& status = "",
            COLORREF ringGap = 0, bool ring = false);
COLORREF statusColor(const std::string& status);

void badge(int x, int y, const std::wstring& text, COLORREF colour);
void countBubble(int right, int cy, int n, COLORREF colour);
void shimmerBlock(RECT r, float radius); // a placeholder for what is loading

void copyToClipboard(HWND owner, const std::wstring& text);
void copyAndSay(const std::wstring& text); // and shows the notice "Copied"
void copyId(long long id);                 // and shows it in a notice
