// The client on the desktop: its shortcuts, the tray, and the memory that it gives back.
#include "app/packets/dispatcher.h"
#include "app/roof.h"
#include "app/shell.h"
#include "settings/shortcuts.h"
#include "store/caches.h"
#include "store/prefs.h"
#include "store/screen.h"
#include "ui/ui.h"

static bool typesPassword() {
    HWND focus = GetFocus();
    return focus && std::ranges::any_of(g_f, [focus](const EditSlot& f) { return f.password && f.hwnd == focus; });
}

// A letter that a shortcut took out of a password would be missed by nobody until the next sign-in.
void applyHotkeys() {
    constexpr int FIRST = 100; // their ids in WM_HOTKEY
    if (!g_hwnd) return;
    const bool password = typesPassword();
    for (int i = 0; i < 4; i++) {
        UnregisterHotKey(g_hwnd, FIRST + i);
        int vk = g_prefs.bindVk[i];
        bool serves = g_scr == Scr::Main && !(password && shortcutTypes(i));
        g_bindOk[i] = !vk || (serves && RegisterHotKey(g_hwnd, FIRST + i, g_prefs.bindMods[i] | MOD_NOREPEAT, vk));
    }
}

// ---- window and tray ----

void restoreWindow() {
    SetForegroundWindow(g_hwnd);
    if (g_inTray) Shell_NotifyIconW(NIM_DELETE, &g_nid);
    g_inTray = false;
    repaint();
}

// Every time anew: where the desktop has no tray, this is what takes the window away.
void trayAdd() {
    g_nid = {};
    g_nid.cbSize = sizeof g_nid;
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

void memoryHousekeeping(unsigned now) {
    constexpr unsigned AWAY = 30000, PAUSE = 60000; // ms
    constexpr size_t MANY = 700;                    // downloads
    static unsigned usedAt = now, lightAt = 0;
    LASTINPUTINFO last{sizeof last, 0};
    GetLastInputInfo(&last);
    if (appActive() && now - last.dwTime <= AWAY) usedAt = now;
    if (now - usedAt >= AWAY) {
        memoryCleanup(true);
        usedAt = now; // and again: messages go on arriving
        return;
    }
    if (g_dl.size() <= MANY || now - lightAt <= PAUSE) return;
    lightAt = now;
    memoryCleanup(false);
}
