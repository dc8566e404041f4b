// The reactions below a message. My own show immediately, before the service has answered.
// Called by the row painter (to measure and to draw), toolbar and menu. UI thread.
#pragma once
#include <string>

#include "platform/platform.h"

struct Msg;

// Returns the height, 0 without reactions. `interactive`: with a button to add one, and each reaction can be clicked.
int reactionRow(const Msg& msg, int x, int y, int width, bool draw, bool interactive);

void react(long long mid, const std::string& emoji); // adds or removes my reaction

void openEmojiPicker(long long mid, RECT anchor); // screen coordinates
