// Fingers on the screen, for whoever shows what the pointer rests on.
#pragma once

bool qv_byFinger(); // the pointer is where a finger is or was: once it has gone, nobody points there
