#include "people/gamemode.h"

#include "app/roof.h"
#include "people/presence.h"
#include "store/prefs.h"
#include "store/records.h"
#include "ui/ui.h"

std::string gameModeStatus() {
    const char* const statuses[] = {"", "idle", "dnd", "invisible"}; // the first one keeps mine
    return statuses[std::clamp(g_prefs.gmstatus, 0, 3)];
}

void gameMaskChanged() {
    if (!g_prefs.game || !(g_prefs.gmmask & GAME_PRIORITY)) return;
    SetPriorityClass(GetCurrentProcess(), BELOW_NORMAL_PRIORITY_CLASS); // until the next start
    trimMemory();
}

void setGameMode(bool on) {
    if (g_prefs.game == on) return;
    g_prefs.game = on;
    gameMaskChanged();
    const std::string target = on ? gameModeStatus() : ""; // empty: back to mine
    standIn(target);
    std::wstring text =
        on ? L"Turn it off to put everything back." : L"Your status and notifications are back to how they were.";
    // Not if I have chosen "invisible", because that stays.
    if (on && g_me.status == target) text = L"Status set to " + statusText(target) + L". " + text;
    toast(on ? L"Game Mode on" : L"Game Mode off", text, C.accent, Ic::Gamepad2, 4500);
    if (!on) g_prefs.status = g_me.status; // setStatus() doesn't store a choice made in Game Mode
    savePrefs();
    repaint();
}

void setGameModeStatus(int status) {
    g_prefs.gmstatus = status;
    if (g_prefs.game) standIn(gameModeStatus());
}
