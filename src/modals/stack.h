// Dialogs: the state of the open one, the ones on hold under it, and how they open and close.
// Everyone calls openModal or confirmBox and then fills the fields of that kind. UI thread only.
// A dialog's callback may close it and so destroy itself: copy the function, then run the copy.
#pragma once
#include <functional>
#include <map>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "auth/qr.h"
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
    VerifyServer = 8, // waits for an answer: no close request ends it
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

constexpr int TAB_JOIN = 1; // ModalState::tab of Mo::AddServer: with an invite, not a server of one's own

// One plain record for all kinds; `g_mo = {}` resets it. Ids go by their meaning in every kind: `uid` is the user,
// `target` the server, channel or thing.
struct ModalState {
    Mo kind = Mo::None;
    unsigned id = 0;      // of this one dialog, no other ever has it; kept while on hold
    unsigned opened = 0;  // ptick()
    bool unasked = false; // it opened by itself, not by a click or a key
    std::wstring msg;     // error line, written by the packet handlers for every kind but the settings
    Awaited loading;      // what it has sent
    bool touched = false; // something was chosen in it; once on hold also: typed
    long long target = 0;
    long long uid = 0;
    int tab = 0;
    bool required = false; // Terms, Update: nobody goes on without
    bool kept = false;     // RecoveryCodes: saved or copied, so the dialog may go

    // On hold
    std::map<int, std::wstring> texts; // of the fields that all dialogs share, by slot
    int focus = -1;                    // the slot in which one typed,
    DWORD selFrom = 0, selTo = 0;      // and where
    bool work = false;                 // its end would lose something

    // Confirm
    std::wstring title, body, button;
    bool danger = false;
    bool reauth = false;             // asks for the password
    std::function<void()> onConfirm; // closes the dialog itself
    std::wstring altButton;          // a second choice
    std::function<void()> altAction;
    bool okOnly = false;
    bool needCode = false;
    std::string codeAction; // what the code is for: "delete_server", "transfer"
    int codeState = -1;     // -1 not known, 0 a code is needed, 1 it was e-mailed, 2 none needed
    long long msgPreview = 0;

    // Invite: the code. AddServer: the link that opened it. TwoFactor: the authenticator address, its secret and its
    // symbol
    std::string code;
    std::string secret;
    qr::Code qr;
    std::vector<std::string> lines; // RecoveryCodes
    std::string fid;                // Image
    std::string status;             // Status: the chosen presence

    // Moderation
    int action = ModAction::Ban;
    long long seconds = 0;
    bool stays = false; // who is banned, as a member

    // CreateChannel
    int newKind = 0; // 0 text, 2 voice, 4 category
    long long newParent = 0;

    // ServerSettings
    std::vector<Rec> rows; // of the page's list
    bool rowsMore = false;
    long long roleSel = 0; // below 0: minus the id of a role that was just created and is not known yet
    long long roleLoaded = 0;
    unsigned long long rolePerms = 0;
    int roleColor = 0;
    bool roleHoist = false;
    int roleIcon = 0;
    bool wlReady = false, wlJoinOn = false, wlLeaveOn = false;
    long long wlJoinCid = 0, wlLeaveCid = 0;
    std::set<long long> wlRoles;

    // ChannelSettings
    int chKind = 0;
    long long chParent = 0;
    int chSlow = 0, chLimit = 0;
    bool chPriv = false, chRo = false;
    std::set<long long> chRoles;
    std::map<long long, std::pair<long long, long long>> chOvr; // role: bits allowed, bits denied
    long long chPermRole = 0;

    // Settings
    int savedBannerColor = -2; // what the service has while g_me holds an edited one; -2: not editing
    int bannerPreset = 0;

    // Report
    std::string reportKind; // "account", "message" or "server"
    std::wstring reportSubject;
    int reportReason = -1;
    int reportSent = 0;
    long long reportId = 0;

    // Only its own buttons close it.
    bool mustAnswer() const { return kind == Mo::VerifyServer || (kind == Mo::Terms && required); }
};

extern ModalState g_mo;
extern std::vector<ModalState> g_moStack; // on hold under what opened above them, newest last

std::vector<ModalState*> openDialogs(); // g_mo, also while it has no kind, then those on hold

// The dialog of that kind, be it open or on hold under another one; null when there is none.
inline ModalState* findModal(Mo kind) {
    if (g_mo.kind == kind) return &g_mo;
    for (ModalState& held : g_moStack)
        if (held.kind == kind) return &held;
    return nullptr;
}

void openModal(Mo kind);    // as the only one; drops what was open
void openSubModal(Mo kind); // over the open one, which comes back afterwards
void openUnasked(Mo kind);  // when the service says so: as the only one, unless that would lose something

// Over the open dialog. Set altButton, needCode and the like right after it.
void confirmBox(const std::wstring& title, const std::wstring& text, const std::wstring& button, bool danger,
                bool reauth, std::function<void()> onConfirm);

bool holdsWork(); // to close the open dialogs would lose something
void closeModal();
void closeAllModals();         // those on hold, too
void tryCloseModal();          // the user's wish: unsaved changes are warned about first
void escapeModal();            // the same by Esc
void backToSettings(int page); // after a dialog that this page had asked for; what is open now stays if it holds work
