// A frame that is due later, for what moves slowly. What moves smoothly sets g_animating instead, see anim.h.
// Called by painters. UI thread only.
#pragma once

void frameIn(unsigned ms); // its window is painted again then, and may rest until it is due
