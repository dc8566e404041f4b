// Tells whether the user points with a finger. Called by code that reacts to where the pointer rests.
#pragma once

// True if the pointer is where a finger is or was, and no mouse button has been pressed since.
bool qv_byFinger();
