/*
 * Holds the one open plugin and turns it into texts: the document, the details, and both joined as
 * one step of the history.
 */
#include "plugins/canvas/state.h"

#include "modals/requests.h"
#include "plugins/program/json/form.h"

PlEd g_ped;
int g_plResets = 0;
int g_plDeleteOf = -1;
std::function<void()> g_plAfterSave;

void plReset() {
    for (const char* type : {"pl_save", "pl_check", "pl_test", "pl_publish"}) withdraw(type);
    g_ped = {};
    // Work begun for the old plugin sees by this number that it was closed.
    g_plResets++;
    g_plAfterSave = nullptr;
}

std::string plJson() { return plCodeJsonOf(g_ped.settings, g_ped.handlers, &g_ped.drafts); }

std::string plMeta() {
    return g_ped.name + PL_META_GAP + g_ped.descr + PL_META_GAP + std::to_string(g_ped.icon) + PL_META_GAP + g_ped.img;
}

std::string plState() { return plJson() + PL_STATE_GAP + plMeta(); }
