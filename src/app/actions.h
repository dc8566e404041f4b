// What shortcuts, tray and controls have in common: mute, deafen, share, Game Mode, recording a key.
// The window procedure, the tray menu and the controls on every screen come in. UI thread only.
// Each action saves the preferences, tells the service and repaints by itself.
#pragma once
#include <string>

#include "platform/platform.h"

void toggleMute();
void toggleDeaf();

void startStream(int screen, int height, int fps);
void stopStream();

void setGameMode(bool on);
std::string gameModeStatus(); // the one that it sets, empty to leave mine
extern bool g_autoIdled;      // my status became "idle" by itself and goes back by itself

// Shortcuts. A page sets g_bindRec or g_capturePtt; the next key ends the recording.
extern int g_bindRec; // 0 to 3, -1 none
extern bool g_capturePtt;
extern bool g_bindOk[4];    // registered with the system
bool capturePttKey(int vk); // true: the key was recorded, nobody else gets it
void applyHotkeys();

// Window and tray
void restoreWindow();
void trayAdd();
extern bool g_inTray;
extern NOTIFYICONDATAW g_nid;
extern HICON g_icon, g_iconSm;

void trimMemory();
void memoryHousekeeping(); // once a second
