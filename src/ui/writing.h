// Whether the user is writing. Meanwhile nothing may open by itself or move the keyboard away.
// wroteByHand() is called for each letter, paste, emoji or file that the user adds, even if the field is full; whatever
// wants to show or move something calls mayBeWriting(). UI thread only.
#pragma once
#include "ui/fields.h" // for g_lettersTyped, which counts the calls of wroteByHand()

void wroteByHand();
bool isPaste(unsigned vk);   // with the modifier keys that are down
std::string copiedText();    // from the clipboard; lines end with LF
extern unsigned g_wroteAt;   // tick at which the user last wrote anything
extern double g_lastInputAt; // preciseMs() of the last key, wheel or mouse movement
constexpr unsigned SENTENCE_MS = 2000;
bool mayBeWriting(); // until the user has paused for SENTENCE_MS, and for a second after a click: letters may follow

// The user may be typing for something that has gone, perhaps a private text. So all keys but Esc are ignored until the
// user clicks or pauses. Called when a click has done nothing, and when others have closed or replaced what had the
// keyboard.
void ignoreTyping();
void heedTyping(); // called by each click that counts, and when an awaited answer has moved the keyboard
bool isTypingIgnored();
extern long long g_heedsFrom; // GetTickCount64() from which keys count again

// The name in a field without "@", or the code without the blank of "438 759". Recovery codes keep their blanks.
std::string nameIn(int slot);
std::string codeIn(int slot);
