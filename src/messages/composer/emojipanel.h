// The emoji picker, the recently used emoji, and drawing an emoji.
// Called by the composer, reactions and menus; drawEmoji by everything that shows an emoji. UI thread.
#pragma once
#include <deque>
#include <functional>
#include <string>

#include "platform/platform.h"

void drawEmoji(const std::string& emoji, int x, int y, int size);

extern std::deque<std::string> g_recentEmoji; // newest first, at most 16, not saved
void noteEmoji(const std::string& emoji);

// `anchor`: in screen coordinates. `title` is not shown: with "Emoji" the picker has a tab for GIFs, with others not.
void openEmojiPanel(RECT anchor, std::function<void(const std::string&)> pick, const wchar_t* title);
