// The client on the desktop: its global shortcuts, the tray icon, and the memory that it gives back.
#include "app/packets/dispatcher.h"
#include "app/roof.h"
#include "app/shell.h"
#include "modals/stack.h"
#include "platform/pictures.h"
#include "settings/shortcuts.h"
#include "store/prefs.h"
#include "store/screen.h"
#include "ui/ui.h"

static bool typesPassword() {
    HWND focus = GetFocus();
    return focus && std::ranges::any_of(g_f, [focus](const EditSlot& f) { return f.password && f.hwnd == focus; });
}

// While a password is typed, shortcuts that are a single letter are off: the user would not see that it is missing.
void applyHotkeys() {
    constexpr int FIRST_ID = 100; // of the four shortcuts, in WM_HOTKEY
    if (!g_hwnd) return;
    const bool password = typesPassword();
    for (int i = 0; i < 4; i++) {
        UnregisterHotKey(g_hwnd, FIRST_ID + i);
        int vk = g_prefs.bindVk[i];
        bool isOn = g_scr == Scr::Main && !(password && shortcutTypes(i));
        g_bindOk[i] = !vk || (isOn && RegisterHotKey(g_hwnd, FIRST_ID + i, g_prefs.bindMods[i] | MOD_NOREPEAT, vk));
    }
}

// ---- window and tray ----

void restoreWindow() {
    SetForegroundWindow(g_hwnd);
    if (g_inTray) Shell_NotifyIconW(NIM_DELETE, &g_nid);
    g_inTray = false;
    repaint();
}

// Called for every close of the window: on a desktop without a tray, adding the icon is what minimises the window.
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
    constexpr unsigned PAUSE_MS = 30000, MOMENT_MS = 1000;
    constexpr size_t MUCH_BYTES = 48 << 20;
    static unsigned lastUsedAt = now, tidiedAt = now;
    trimLongLists();
    LASTINPUTINFO last{sizeof last, 0};
    GetLastInputInfo(&last);
    const unsigned idleMs = now - last.dwTime;
    if (appActive() && idleMs <= PAUSE_MS) lastUsedAt = now;
    const bool away = now - lastUsedAt >= PAUSE_MS;
    // A cleanup takes as long as a frame or two: while the user is there, it waits for a pause and much memory. It
    // would also free the pictures in popups and under dialogs, because frames of the main window don't paint them.
    const auto hasPictures = [](const Overlay* o) { return o->kind != OV_TIP; };
    const bool covered = g_mo.kind != Mo::None || std::ranges::any_of(g_overlays, hasPictures);
    const bool worthIt = !covered && idleMs >= MOMENT_MS && qv::pictureBytes() >= MUCH_BYTES;
    if (now - tidiedAt < PAUSE_MS || !(away || worthIt)) return;
    tidiedAt = now;
    memoryCleanup(away);
}
