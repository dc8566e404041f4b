#include "settings/settings.h"

int g_settingsTab = 0;
uint32_t g_myRepAsked = 0;
std::vector<Rec> g_myReports, g_myNotices;
