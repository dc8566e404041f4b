// The reactions below a message.
// Called by the row painter (once to measure, once to draw), toolbar and menu.
// UI thread. What I have asked for shows at once, and until the service has answered; no record is changed for it.
#pragma once
#include <string>

#include "platform/platform.h"

struct Msg;

// The height used, 0 without reactions. `interactive` adds the add button and makes the chips clickable.
int reactionRow(const Msg& msg, int x, int y, int width, bool draw, bool interactive);

void react(long long mid, const std::string& emoji); // gives or takes mine

void openEmojiPicker(long long mid, RECT anchor); // screen coordinates
