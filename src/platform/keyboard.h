// Who has the keyboard. UI thread only.
#pragma once

namespace qv {
// Another program has taken it, maybe from our window in front, as a locked screen or an open menu does. Only the X
// server tells; elsewhere such a window is in front itself.
bool keyboardIsTaken();
} // namespace qv
