/*
 * Switches a temporary status and a lower process priority on and off, and remembers in
 * g_prefs.gmprev the status to return to. setGameMode drives both directions, while
 * setGameModeStatus and gameMaskChanged apply a changed preference at once if the mode is running.
 * The temporary status goes to g_me and the service, not to g_prefs.status.
 */
#include "settings/gamemode.h"

#include "app/roof.h"
#include "net/session.h"
#include "servers/presence.h"
#include "store/prefs.h"
#include "store/records.h"
#include "ui/ui.h"

std::string gameModeStatus() {
    const char* const statuses[] = {"", "idle", "dnd", "invisible"};
    return statuses[std::clamp(g_prefs.gmstatus, 0, 3)];
}

static void applyPriority() {
    bool saves = g_prefs.gmmask & GAME_PRIORITY;
    SetPriorityClass(GetCurrentProcess(), saves ? BELOW_NORMAL_PRIORITY_CLASS : NORMAL_PRIORITY_CLASS);
    if (saves) trimMemory();
}

// The preference keeps what I chose.
static void showStatus(const std::string& status) {
    g_me.status = status;
    g_net.send(Pkt{"presence", {}}.s("status", status).s("custom", g_me.custom));
}

static void gameModeOn() {
    std::string target = gameModeStatus();
    // With g_autoIdled set, "online" is remembered instead of the current status. This must come
    // before showStatus, which overwrites g_me.status.
    g_prefs.gmprev = g_autoIdled ? "online" : g_me.status.empty() ? g_prefs.status : g_me.status;
    savePrefs();
    applyPriority();
    std::wstring text = L"Turn it off to put everything back.";
    if (!target.empty()) {
        showStatus(target);
        text = L"Status set to " + statusText(target) + L". " + text;
    }
    toast(L"Game Mode on", text, C.accent, Ic::Gamepad2, 4500);
}

static void gameModeOff() {
    std::string back = std::exchange(g_prefs.gmprev, {});
    savePrefs();
    SetPriorityClass(GetCurrentProcess(), NORMAL_PRIORITY_CLASS);
    setStatus(back.empty() ? g_prefs.status : back, g_me.custom);
    toast(L"Game Mode off", L"Your status and notifications are back to how they were.", C.accent, Ic::Gamepad2, 4500);
}

void setGameMode(bool on) {
    // A second switching on would store the game's own status in gmprev and lose mine.
    if (g_prefs.game == on) return;
    g_prefs.game = on;
    if (on) gameModeOn();
    else gameModeOff();
    // Cleared only now, because gameModeOn still reads it.
    g_autoIdled = false;
    repaint();
}

void setGameModeStatus(int status) {
    g_prefs.gmstatus = status;
    std::string target = status ? gameModeStatus() : g_prefs.gmprev;
    if (g_prefs.game && !target.empty()) showStatus(target);
}

void gameMaskChanged() {
    if (g_prefs.game) applyPriority();
}
