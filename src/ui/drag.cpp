#include "ui/drag.h"

DragState g_drag;
int g_dragSession = 0;
std::vector<DragSlot> g_roleSlots, g_sideSlots, g_guildSlots;
