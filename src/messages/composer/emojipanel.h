// The emoji picker, the recently used emoji, and the drawing of one emoji.
// Called by composer, reactions, menus; drawEmoji from wherever one is shown.
// UI thread.
#pragma once
#include <deque>
#include <functional>
#include <string>

#include "platform/platform.h"

void drawEmoji(const std::string& emoji, int x, int y, int size);

extern std::deque<std::string> g_recentEmoji; // newest first, at most 16, not saved
void noteEmoji(const std::string& emoji);

// `title` is not drawn: "Emoji" offers the way to the GIFs, "Add reaction" does not. Screen coordinates.
void openEmojiPanel(RECT anchor, std::function<void(const std::string&)> pick, const wchar_t* title);
