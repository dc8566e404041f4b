#include "plugins/canvas/state.h"

#include "plugins/program/json/form.h"

PlEd g_ped;
int g_plResets = 0;
int g_plDeleteOf = -1;
int g_plPublishOf = -1;
std::deque<PlSave> g_plSaves;
PlOwed g_plChecks, g_plTests;
std::function<void()> g_plAfterSave;

bool PlOwed::answered() {
    if (owed) owed--;
    if (!unwanted) return true;
    unwanted--;
    return false;
}

void plReset() {
    g_plChecks.letGo();
    g_plTests.letGo();
    g_ped = {};
    g_plResets++;
    g_plAfterSave = nullptr;
}

std::string plJson() { return plCodeJsonOf(g_ped.settings, g_ped.handlers, &g_ped.drafts); }

std::string plMeta() {
    return g_ped.name + PL_META_GAP + g_ped.descr + PL_META_GAP + std::to_string(g_ped.icon) + PL_META_GAP + g_ped.img;
}

std::string plState() { return plJson() + PL_STATE_GAP + plMeta(); }
