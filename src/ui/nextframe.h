// Requests a frame for later, for what moves slowly. What moves smoothly sets g_animating instead, see anim.h.
// Called by painters. UI thread only.
#pragma once

void frameIn(unsigned ms); // paints the current window again after this time
