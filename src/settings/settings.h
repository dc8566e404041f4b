// The settings as other parts of the client see them: pages, painters and small helpers.
// Called by the dispatcher, by menus that open a page, and by the stack of dialogs. UI thread.
#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "net/packet.h"
#include "platform/platform.h"

// ---- the settings window ----

enum SettingsPage {
    PAGE_ACCOUNT,
    PAGE_PROFILE,
    PAGE_SECURITY,
    PAGE_PRIVACY,
    PAGE_APPEARANCE,
    PAGE_VOICE,
    PAGE_SOUNDS,
    PAGE_NOTIFICATIONS,
    PAGE_KEYBINDS,
    PAGE_GAME,
    PAGE_PLUS,
    PAGE_ADVANCED,
    PAGE_ABOUT
};
extern int g_settingsTab; // the chosen page; kept when the settings close

// ModalState::tab of the server settings
enum ServerPage : int {
    SERVER_PAGE_OVERVIEW,
    SERVER_PAGE_ROLES,
    SERVER_PAGE_MEMBERS,
    SERVER_PAGE_INVITES,
    SERVER_PAGE_BANS,
    SERVER_PAGE_WELCOME,
    SERVER_PAGE_PLUGINS,
    SERVER_PAGE_AUDIT
};

extern bool g_revealPrivate; // the full e-mail address is shown

extern std::vector<Rec> g_myReports; // what I have reported
extern std::vector<Rec> g_myNotices; // what moderators have told me
extern uint32_t g_myRepAsked;        // tick of the last request for both; 0: request them immediately

struct ModalState;
void settingsCovered();                  // another dialog opens above: ends a microphone test and the recording of keys
void settingsGone(ModalState& settings); // they close: also drops unsaved changes and passwords

// ---- painters, called by paintModal in each frame of their dialog ----

void paintUserSettings(RECT r);
void paintServerSettings(RECT r);  // of g_mo.target
void paintChannelSettings(RECT r); // the same for a channel or category
void paintFullProfile(RECT r);     // of g_mo.uid
SIZE fullProfileSize();

// ---- helpers ----

std::wstring maskEmail(const std::wstring& address); // "m***@example.org"
std::wstring bindLabel(int slot);                    // keys of a global shortcut, as "Ctrl+Alt+M"
