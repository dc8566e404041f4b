// Fingers on the screen, for whoever shows what the pointer rests on.
#pragma once

// True if the pointer is where a finger is or was, and no mouse button has been pressed since. Once the finger has gone,
// nobody points there.
bool qv_byFinger();
