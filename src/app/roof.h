// The few things that a screen asks of the roof. The only header of app/ that a screen includes.
// UI thread only.
// Whatever else a screen needs stands on a floor below it.
#pragma once
#include <string>

// Forgets the session and all that belonged to the account; the sign-in screen shows the message.
void signedOut(const std::wstring& message);

void restoreWindow();     // from the tray or the task bar, to the front
void abandonPress();      // its release will not come: nothing is clicked, and what was dragged stays where it was
void applyHotkeys();      // after a change of the shortcuts, of the screen, or of the field that has the keyboard
void readMotionSetting(); // of the system and the preferences
void trimMemory();
