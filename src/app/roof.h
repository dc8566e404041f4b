// The few things that a screen asks of the roof. The only header of app/ that a screen includes.
// UI thread only.
// Whatever else a screen needs stands on a floor below it.
#pragma once
#include <string>

// Forgets the session and all that belonged to the account; the sign-in screen shows the message. What was half-written
// waits on the disk for the next sign-in, unless its writer has chosen to go.
void signedOut(const std::wstring& message, bool chosen = false);

void restoreWindow();     // from the tray or the task bar, to the front
void abandonPress();      // its release will not come: nothing is clicked, and what was dragged stays where it was
void applyHotkeys();      // after a change of the shortcuts, of the screen, or of the field that has the keyboard
void readMotionSetting(); // of the system and the preferences
void trimMemory();
void saveUnfinished(); // what has changed of it; once a second, and when a text leaves
