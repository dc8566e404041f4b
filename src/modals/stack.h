// The state of the open dialog and of those on hold below it, and how dialogs open and close.
// To open one, call openModal or confirmBox, then fill the fields of that kind in g_mo. UI thread only.
// A callback that is stored in g_mo may close the dialog and so destroy itself: copy the function, then run the copy.
#pragma once
#include <functional>
#include <map>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "base/qr.h"
#include "modals/awaited.h"
#include "net/packet.h"

enum class Mo : int {
    None = 0,
    AddServer = 1,
    CreateChannel = 2,
    Invite = 3,
    Settings = 4,
    Confirm = 5,
    TwoFactor = 6,
    RecoveryCodes = 7,
    VerifyServer = 8, // closes only by its own buttons
    Terms = 9,
    Status = 10,
    ServerSettings = 11,
    ChannelSettings = 12,
    Image = 13,
    ShareScreen = 14,
    Moderation = 15,
    Profile = 16,
    Ad = 17,
    Update = 18,
    PluginMaker = 19,
    Report = 20,
};

// ModalState::action of Mo::Moderation
struct ModAction {
    enum : int { Ban = 0, Kick = 1, Mute = 2, Appeal = 3 };
};

constexpr int TAB_JOIN = 1; // ModalState::tab of Mo::AddServer: the page for joining with an invite

// The pages of the user settings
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

// One record for all kinds of dialog; `g_mo = {}` resets it. In every kind `uid` is the user that it is about, and
// `target` the server, the channel or the reported thing.
struct ModalState {
    Mo kind = Mo::None;
    unsigned id = 0;      // unique: no other dialog ever gets it
    unsigned opened = 0;  // ptick()
    std::wstring msg;     // error line; the settings use g_settingsMsg instead
    Awaited loading;      // true while it waits for an answer
    bool touched = false; // the user has chosen something in it; for a dialog on hold: or typed something
    long long target = 0;
    long long uid = 0;
    int tab = 0;           // its page; the user settings use g_settingsTab instead
    bool required = false; // Terms, Update: the user can't go on without it
    bool kept = false;     // RecoveryCodes: the user has saved or copied them

    // What the dialog itself does. covered: another one opens above it. leave: the user wants to close it; if empty, it
    // closes. gone: it closes.
    std::function<void()> covered, leave;
    std::function<void(ModalState&)> gone;

    // While on hold
    std::map<int, std::wstring> texts; // what was in the text fields that all dialogs share, by slot (FIELD_DIALOG...)
    int focus = -1;                    // slot of the field that had the keyboard; -1 for none
    DWORD selFrom = 0, selTo = 0;      // the selection in that field
    bool work = false;                 // closing it would lose something

    // Confirm
    std::wstring title, body, button;
    bool danger = false;             // its button is red
    bool reauth = false;             // asks for the password
    std::function<void()> onConfirm; // has to close the dialog
    std::wstring altButton;          // label of a second choice; empty for none
    std::function<void()> altAction;
    bool okOnly = false;      // there is nothing to cancel
    bool needCode = false;    // asks for a security code
    std::string codeAction;   // what the code is for: "delete_server", "transfer"
    int codeState = -1;       // -1 not known, 0 a code is needed, 1 it was e-mailed, 2 none needed
    long long msgPreview = 0; // id of the message that the question shows; 0 for none

    // Invite: the code. AddServer: the link that opened it. TwoFactor: address, secret and QR code for the app
    std::string code;
    std::string secret;
    qr::Code qr;
    std::vector<std::string> lines; // RecoveryCodes
    std::string fid;                // Image
    std::string status;             // Status: the chosen presence

    // Moderation
    int action = ModAction::Ban;
    long long seconds = 0;
    bool stays = false; // Ban: the banned user remains a member

    // CreateChannel
    int newKind = 0;         // CH_TEXT, CH_VOICE or CH_CATEGORY
    long long newParent = 0; // its category; 0 for none

    // ServerSettings
    std::vector<Rec> rows;    // the list that the page shows
    bool rowsMore = false;    // the service has more of them
    long long roleSel = 0;    // selected role; 0 for the first; minus the id of a new role until its record comes
    long long roleLoaded = 0; // the role whose unsaved changes the next four fields hold; 0 for none
    unsigned long long rolePerms = 0;
    int roleColor = 0;
    bool roleHoist = false;
    int roleIcon = 0;
    // Unsaved changes of the Welcome page; wlReady: the fields have been filled
    bool wlReady = false, wlJoinOn = false, wlLeaveOn = false;
    long long wlJoinCid = 0, wlLeaveCid = 0;
    std::set<long long> wlRoles;

    // ChannelSettings: unsaved changes
    int chKind = 0;
    long long chParent = 0;
    int chSlow = 0, chLimit = 0;       // seconds between a member's messages, users in a call; 0: no limit
    bool chPriv = false, chRo = false; // private, read-only
    std::set<long long> chRoles;       // may enter while it is private
    std::map<long long, std::pair<long long, long long>> chOvr; // role: bits allowed, bits denied
    long long chPermRole = 0;                                   // the role that is selected on the Permissions page

    // Settings
    int savedBannerColor = -2; // the service's value while g_me has the edited one; -2 while it isn't edited
    int bannerPreset = 0;

    // Report
    std::string reportKind; // "account", "message" or "server"
    std::wstring reportSubject;
    int reportReason = -1;  // index of the chosen reason; -1 for none
    int reportSent = 0;     // 1 if the service has it
    long long reportId = 0; // the service's number for it; 0 if it has told none

    // True if only its own buttons close it.
    bool mustAnswer() const { return kind == Mo::VerifyServer || (kind == Mo::Terms && required); }
};

extern ModalState g_mo;                   // the open dialog; Mo::None if there is none
extern std::vector<ModalState> g_moStack; // dialogs on hold below it, the newest last

std::vector<ModalState*> openDialogs(); // g_mo, even if no dialog is open, then those on hold

// Returns the dialog of that kind, open or on hold; null if there is none.
inline ModalState* findModal(Mo kind) {
    if (g_mo.kind == kind) return &g_mo;
    for (ModalState& held : g_moStack)
        if (held.kind == kind) return &held;
    return nullptr;
}

void openModal(Mo kind);    // closes all others first, without asking
void openSubModal(Mo kind); // above the open dialog, which is on hold until this one closes
void openUnasked(Mo kind);  // like openModal; but like openSubModal if closing the others would lose something

// Asks a question above the open dialog. `danger`: the button is red. `reauth`: the user must type the password, too.
// Set g_mo.altButton, needCode and the like right after it.
void confirmBox(const std::wstring& title, const std::wstring& text, const std::wstring& button, bool danger,
                bool reauth, std::function<void()> onConfirm);

bool holdsWork(); // closing all dialogs, open and on hold, would lose something
void closeModal();
void closeHeld();              // the newest one on hold, because its subject is gone; those above it stay open
void closeAllModals();         // also those on hold
void tryCloseModal();          // when the user wants to close it: warns first if changes would be lost
void escapeModal();            // the same for the Esc key
void clickBesideModal();       // closes it unless something would be lost, as the click may be a mistake
void backToSettings(int page); // after a dialog that was opened from that page; does nothing if work would be lost
