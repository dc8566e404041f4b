/*
 * Compares the counts in g_ped with the limits, and shows an error toast when an addition does not
 * fit.
 */
#include "plugins/program/editor/limits.h"

#include "plugins/canvas/state.h"
#include "ui/toasts.h"

static bool fits(size_t count, int more, int limit, const wchar_t* refusal) {
    // With 39 of 40 events, one more fits and two do not. Adding none passes even above the limit.
    if (more <= 0 || (int)count + more <= limit) return true;
    toastErr(refusal);
    return false;
}

bool plRoomForEvents(int more) {
    return fits(g_ped.handlers.size(), more, PL_MAX_EVENTS, L"40 events and functions at most.");
}

bool plRoomForSettings(int more) { return fits(g_ped.settings.size(), more, PL_MAX_SETTINGS, L"16 settings at most."); }
