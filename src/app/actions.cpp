/*
 * Carries out what the user switches: microphone and ears, screen sharing, Game Mode, shortcuts,
 * the tray icon and the release of memory. The functions change g_prefs and other shared state
 * first, then save, tell the service where it matters, and repaint. A shortcut travels from
 * capturePttKey() through recordShortcut() into the preferences, and applyHotkeys() registers it
 * with the system.
 */
#include "app/actions.h"

#include "app/prefs.h"
#include "app/shell.h"
#include "net/caches.h"
#include "net/records.h"
#include "net/session.h"
#include "servers/presence.h"
#include "settings/settings.h"
#include "ui/ui.h"
#include "voice/audio.h"
#include "voice/calls.h"
#include "voice/share.h"

// ---- microphone and ears ----

static void voiceChanged(Chime chime) {
    // Callers change g_prefs before they come here, so the new state is what gets saved. The sound
    // is played only during voice.
    if (g_myVoice) g_audio.chime(chime, false);
    savePrefs();
    sendVoiceState();
    repaint();
}

void toggleMute() {
    // Must read `deaf` before the next line clears it. If deaf but not muted, `mute` becomes true
    // && false = false, so the microphone stays on.
    g_prefs.mute = !g_prefs.mute && !g_prefs.deaf; // whoever hears nothing gets both back at once
    g_prefs.deaf = false;
    voiceChanged(g_prefs.mute ? CHIME_MUTED : CHIME_UNMUTED);
}

void toggleDeaf() {
    // Hearing again also unmutes, even if the microphone was muted before. Going deaf leaves
    // `mute` as it is.
    if (g_prefs.deaf) g_prefs.mute = false;
    g_prefs.deaf = !g_prefs.deaf;
    voiceChanged(g_prefs.deaf ? CHIME_DEAFENED : CHIME_UNDEAFENED);
}

// ---- my screen ----

void startStream(int screen, int height, int fps) {
    int screens = (int)listMonitors().size();
    if (!screens) return;
    g_prefs.res = height;
    g_prefs.fps = fps;
    savePrefs();
    // The chosen screen may be gone by now: with two screens, 5 becomes 1. Without any screen,
    // nothing was saved above.
    startStreamNow(std::clamp(screen, 0, screens - 1), height, fps);
}

void stopStream() {
    // Without a running stream there is no packet and no sound.
    if (!g_streaming) return;
    g_caster.stop();
    g_streaming = false;
    g_net.send(Pkt{"stream_stop", {}});
    g_viewers = 0;
    g_selfPreview.reset();
    g_selfBig = false;
    dropDecoder(g_me.id);
    g_audio.chime(CHIME_SHARE_OFF, false);
    repaint();
}

// ---- Game Mode ----

std::string gameModeStatus() {
    const char* const statuses[] = {"", "idle", "dnd", "invisible"};
    // An empty text, for 0, means that Game Mode leaves the status alone.
    return statuses[std::clamp(g_prefs.gmstatus, 0, 3)];
}

static void gameModeOn() {
    std::string target = gameModeStatus();
    // Remembered before the status is overwritten below. An idle state that was set automatically
    // counts as online, so that it isn't brought back later.
    g_prefs.gmprev = g_autoIdled ? "online" : g_me.status.empty() ? g_prefs.status : g_me.status;
    savePrefs();
    bool saves = g_prefs.gmmask & GAME_PRIORITY;
    SetPriorityClass(GetCurrentProcess(), saves ? BELOW_NORMAL_PRIORITY_CLASS : NORMAL_PRIORITY_CLASS);
    if (saves) trimMemory();
    std::wstring text = L"Turn it off to put everything back.";
    if (!target.empty()) { // the preference keeps what I chose
        g_me.status = target;
        g_net.send(Pkt{"presence", {}}.s("status", target).s("custom", g_me.custom));
        text = L"Status set to " + statusText(target) + L". " + text;
    }
    toast(L"Game Mode on", text, C.accent, Ic::Gamepad2, 4500);
}

static void gameModeOff() {
    // Emptied and saved in one go, so that a remembered status is used only once.
    std::string back = std::exchange(g_prefs.gmprev, {});
    savePrefs();
    SetPriorityClass(GetCurrentProcess(), NORMAL_PRIORITY_CLASS);
    setStatus(back.empty() ? g_prefs.status : back, g_me.custom);
    toast(L"Game Mode off", L"Your status and notifications are back to how they were.", C.accent, Ic::Gamepad2, 4500);
}

void setGameMode(bool on) {
    // Switching on twice would otherwise remember Game Mode's own status as the one to return to.
    if (g_prefs.game == on) return;
    g_prefs.game = on;
    if (on) gameModeOn();
    else gameModeOff();
    // Only now, because gameModeOn() still needs to know whether the idle state was automatic.
    g_autoIdled = false;
    repaint();
}

// ---- shortcuts ----

static bool isModifier(int vk) {
    constexpr int LEFT_SHIFT = 0xA0, RIGHT_ALT = 0xA5;
    return vk == VK_SHIFT || vk == VK_CONTROL || vk == VK_MENU || vk == VK_LWIN || vk == VK_RWIN ||
           (vk >= LEFT_SHIFT && vk <= RIGHT_ALT);
}

// Keys that write something: as a shortcut without Ctrl, Alt or Shift they are lost for that.
static bool types(int vk) {
    auto between = [vk](int first, int last) { return vk >= first && vk <= last; };
    return between('0', 'Z') || vk == VK_TAB || vk == VK_RETURN || vk == VK_SPACE || between(VK_NUMPAD0, VK_DIVIDE) ||
           between(VK_OEM_1, 0xDF);
}

static void recordShortcut(int slot, int vk) {
    // Adds up the flags of the keys held down; both Windows keys together count once.
    int mods = held(VK_MENU) * MOD_ALT + held(VK_CONTROL) * MOD_CONTROL + held(VK_SHIFT) * MOD_SHIFT +
               (held(VK_LWIN) || held(VK_RWIN)) * MOD_WIN;
    g_bindRec = -1;
    // Escape alone keeps the old shortcut. Backspace or Delete alone empties the slot, but with
    // Ctrl, for example, they are recorded like other keys.
    if (mods || vk != VK_ESCAPE) {
        bool clears = !mods && (vk == VK_BACK || vk == VK_DELETE);
        g_prefs.bindVk[slot] = clears ? 0 : vk;
        g_prefs.bindMods[slot] = mods;
        savePrefs();
        if (!mods && types(vk))
            toast(
                L"Heads up",
                L"While Quorvel is running, " + bindLabel(slot) +
                    L" will do this instead of typing, in every app. Add Ctrl, Alt or Shift if you still need the key.",
                AMBER, Ic::Keyboard, 6000);
    }
    applyHotkeys();
    repaint();
}

// Returns true if the key was used up here. While a shortcut is recorded, modifiers are swallowed
// without ending it, so Ctrl+K is recorded at the K. The push-to-talk key may itself be a
// modifier, and Escape keeps the old one.
bool capturePttKey(int vk) {
    if (g_bindRec >= 0) {
        if (!isModifier(vk)) recordShortcut(g_bindRec, vk);
        return true;
    }
    if (!g_capturePtt) return false;
    g_capturePtt = false;
    if (vk != VK_ESCAPE) {
        g_prefs.pttkey = vk;
        savePrefs();
    }
    repaint();
    return true;
}

void applyHotkeys() {
    constexpr int FIRST = 100; // their ids in WM_HOTKEY
    if (!g_hwnd) return;
    for (int i = 0; i < 4; i++) {
        // The old registration has to go first, also when the slot is now empty. An empty slot
        // counts as fine; false means that the system refused the combination.
        UnregisterHotKey(g_hwnd, FIRST + i);
        int vk = g_prefs.bindVk[i];
        g_bindOk[i] = !vk || RegisterHotKey(g_hwnd, FIRST + i, g_prefs.bindMods[i] | MOD_NOREPEAT, vk);
    }
}

// ---- window and tray ----

void restoreWindow() {
    // A window can be hidden and minimised at once, so showing it may not be enough.
    ShowWindow(g_hwnd, SW_SHOW);
    if (IsIconic(g_hwnd)) ShowWindow(g_hwnd, SW_RESTORE);
    for (HWND place : {HWND_TOPMOST, HWND_NOTOPMOST}) // to the front, without staying there
        SetWindowPos(g_hwnd, place, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE);
    SetForegroundWindow(g_hwnd);
    if (g_inTray) Shell_NotifyIconW(NIM_DELETE, &g_nid);
    g_inTray = false;
    repaint();
}

// Every time anew: where the desktop has no tray, this is what takes the window away.
void trayAdd() {
    g_nid = {};
    g_nid.cbSize = sizeof g_nid;
    // The window and the number identify the icon; restoreWindow() passes the same g_nid to delete
    // it.
    g_nid.hWnd = g_hwnd;
    g_nid.uID = 1;
    g_nid.uFlags = NIF_MESSAGE | NIF_ICON | NIF_TIP;
    g_nid.uCallbackMessage = WM_QV_TRAY;
    g_nid.hIcon = g_iconSm;
    qv::copyText(g_nid.szTip, std::size(g_nid.szTip), L"Quorvel");
    Shell_NotifyIconW(NIM_ADD, &g_nid);
    g_inTray = true;
}

// ---- memory ----

void trimMemory() { SetProcessWorkingSetSize(GetCurrentProcess(), -1, -1); }

// Meant to be called repeatedly, as it keeps its state between calls. There is one thorough
// cleanup per absence, and a light one at most once a minute while there are more than 700
// downloads.
void memoryHousekeeping() {
    constexpr unsigned AWAY = 30000, PAUSE = 60000; // ms
    constexpr size_t MANY = 700;                    // downloads
    static unsigned unusedSince = 0, lightAt = 0;
    static bool cleaned = false;
    unsigned now = GetTickCount();
    LASTINPUTINFO last{sizeof last, 0};
    GetLastInputInfo(&last);
    // Unsigned subtraction stays right when the tick count wraps around to 0. With the window
    // active, absence begins 30 s after the last input and the thorough cleanup follows 30 s
    // later; with another window active, the first 30 s fall away.
    if (appActive() && now - last.dwTime <= AWAY) {
        unusedSince = 0;
        cleaned = false;
    } else {
        if (!unusedSince) unusedSince = now;
        // After the thorough cleanup, even the light one rests until the user is back.
        if (cleaned) return;
        if (now - unusedSince >= AWAY) {
            memoryCleanup(true);
            cleaned = true;
            return;
        }
    }
    if (g_dl.size() <= MANY || now - lightAt <= PAUSE) return;
    lightAt = now;
    memoryCleanup(false);
}
