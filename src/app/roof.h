// The few functions of app/ that screens may call, and the only header of app/ that they may include. UI thread only.
#pragma once
#include <string>

// Forgets the session and everything that belongs to the account; the sign-in screen shows the message. Unfinished work
// stays on the disk for the next sign-in, unless `chosen`: the user has signed out or deleted the account.
void signedOut(const std::wstring& message, bool chosen = false);

void restoreWindow(); // brings the window to the front, also from the tray or the task bar
// Ends a press whose release will not come: nothing is clicked, and what was dragged stays in its place.
void abandonPress();
void applyHotkeys();      // called after a change of the shortcuts, the screen or the focus
void readMotionSetting(); // reads whether the desktop and the preferences allow animations
void trimMemory();        // gives unused memory back to the system
void saveUnfinished();    // unfinished work, if it has changed; called once a second, and when a text is sent

// Ends all that records, plays or rings, because nobody is there or the window hides it. A recording becomes a draft.
void endWhatIsLive();
