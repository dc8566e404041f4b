/*
 * Starts the window in Loading, at home, with no channel open.
 */
#include "store/screen.h"

Scr g_scr = Scr::Loading;
unsigned g_scrTick = 0;
long long g_selGuild = 0, g_selChan = 0;
