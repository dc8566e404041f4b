// For code that reacts to where the pointer rests: after a touch it stays there, though the user no longer points.
#pragma once

// True if the pointer is where a finger is or was, and no mouse button has been pressed since.
bool qv_byFinger();
