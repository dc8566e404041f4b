#include "ui/window.h"

int g_W = 0, g_H = 0;
float g_dpi = 1;
HDC g_backDC = nullptr;
int g_backW = 0, g_backH = 0;
