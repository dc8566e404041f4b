// What the user's hand puts into a field or beside it: letters, also those that find no room, what is pasted, an emoji,
// a file. Who writes waits for nothing else. The fields say so and those who add to them; whoever wants to show or move
// something asks. UI thread only.
#pragma once
#include "ui/fields.h" // g_lettersTyped: how often

void wroteByHand();
bool isPaste(unsigned vk);   // with what is held
std::string copiedText();    // in lines that end with LF
extern unsigned g_wroteAt;   // GetTickCount(), of the last time
extern double g_lastInputAt; // preciseMs(), of the last key, wheel or move of the mouse
constexpr unsigned SENTENCE_MS = 2000;
bool isWriting(); // until he has paused for so long: a dialog that nobody has asked for waits

// What is written as it was shown elsewhere: "@mira", or a code in groups, "438 759". Recovery codes stay as they are.
std::string nameIn(int slot);
std::string codeIn(int slot);
