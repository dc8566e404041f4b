// Whether another program has the keyboard, when the user was last active, and whether notices may show. UI thread.
#pragma once

namespace qv {
// True if another program has the keyboard, even if our window is in front, as with a locked screen or an open menu.
// Only an X server tells this. Without one, our window isn't the active one in such a moment.
bool keyboardIsTaken();

// For how many milliseconds nobody has touched a key or the mouse, in any program. ~0: unknown.
unsigned untouchedFor();

bool wantsQuiet(); // "Do Not Disturb" is on; only known on GNOME
} // namespace qv
