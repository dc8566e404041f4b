// Whether another program has the keyboard, how long the user has touched nothing, and whether notices may disturb the
// user. UI thread only.
#pragma once

namespace qv {
// Another program has taken it, maybe from our window in front, as a locked screen or an open menu does. Only the X
// server tells; elsewhere such a window is in front itself.
bool keyboardIsTaken();

// For how many milliseconds nobody has touched a key or the mouse, in whatever program. ~0: the desktop doesn't say.
unsigned untouchedFor();

bool wantsQuiet(); // "Do Not Disturb" is on, as GNOME tells
} // namespace qv
