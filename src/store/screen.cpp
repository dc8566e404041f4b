#include "store/screen.h"

Scr g_scr = Scr::Loading;
unsigned g_scrTick = 0;
