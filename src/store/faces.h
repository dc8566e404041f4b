// Asterisks, underscores and backticks that are no markup, because people draw with them, as in ^_^, (*≧▽≦), ________
// and "김**". Called by the markup parser, which shows them as they are. Any thread.
#pragma once
#include <string_view>

// Returns the length of the drawing that begins at `at`, or 0 if there is none.
size_t lengthOfDrawing(std::wstring_view text, size_t at);

// True if the backtick at `at` is an eye, as in (´・ω・`) and (`・ω・´).
bool isEye(std::wstring_view text, size_t at);
