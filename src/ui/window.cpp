/*
 * Gives the shared window size and scale their starting values.
 */
#include "ui/window.h"

int g_W = 0, g_H = 0;
float g_dpi = 1;
