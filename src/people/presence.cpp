#include "people/presence.h"

#include "base/text.h"
#include "modals/actions.h"
#include "modals/pieces.h"
#include "modals/requests.h"
#include "modals/stack.h"
#include "net/session.h"
#include "people/card.h"
#include "people/gamemode.h"
#include "store/prefs.h"
#include "store/records.h"
#include "store/screen.h"
#include "ui/ui.h"

bool g_away = false;

std::string ustatus(long long uid) {
    const std::string& known = userOf(uid).status;
    return uid == g_me.id && known == "offline" ? g_me.status : known; // others see "invisible" as offline
}

std::wstring statusText(const std::string& status) {
    if (status == "online") return L"Online";
    if (status == "idle") return L"Idle";
    if (status == "dnd") return L"Do not disturb";
    if (status == "invisible") return L"Invisible";
    return L"Offline";
}

static Pkt presence(const std::string& status, const std::string& custom) {
    return Pkt("presence").s("status", status).s("custom", custom);
}
static Pkt storedStatus() { return presence(userOf(g_me.id).status, userOf(g_me.id).custom); }

static void show(const Pkt& presence) {
    if (presence.g("status") != "offline") g_me.status = presence.g("status"); // "offline": how others see "invisible"
    g_me.custom = presence.g("custom");
}

static void change(const std::string& status, const std::string& custom) {
    const Pkt wanted = presence(status, custom);
    show(wanted);
    sendWhole(storedStatus, wanted);
    repaint();
}

// ---- the status that is shown in place of my choice ----

// g_prefs.gmprev keeps my choice until the service can have got it again. So a client that was killed, or ended without
// a connection, restores it at its next start.
static bool g_choseInGame = false; // then Game Mode's own status does not return

void standIn(const std::string& status) {
    const std::string mine = g_prefs.gmprev.empty() ? g_me.status : g_prefs.gmprev;
    const std::string shown = status.empty() || mine == "invisible" ? mine : status;
    const std::string kept = shown != mine ? mine : g_net.answers() ? "" : g_prefs.gmprev;
    g_choseInGame = false;
    if (std::exchange(g_prefs.gmprev, kept) != kept) savePrefs();
    if (shown != g_me.status) change(shown, g_me.custom);
}

static void endStandIn() {
    g_choseInGame = g_prefs.game;
    if (!std::exchange(g_prefs.gmprev, {}).empty()) savePrefs();
}

static unsigned g_wroteElsewhereAt = 0; // tick of a message from another device of mine; 0: none

void wroteElsewhere() { g_wroteElsewhereAt = std::max(1u, unsigned(GetTickCount())); }

void userAway(unsigned ms) {
    constexpr unsigned AWAY = 600001, BACK = 30000; // ms without a key or movement
    // "idle" is set once per absence: if the user then chooses "online" on a phone, that stays.
    static bool idleWasSet = false;
    g_away = ms >= AWAY || (g_away && ms >= BACK);
    if (ms < BACK) g_wroteElsewhereAt = 0;
    if (g_wroteElsewhereAt) ms = std::min<unsigned>(ms, GetTickCount() - g_wroteElsewhereAt); // active on that device
    if (ms < BACK) {
        idleWasSet = false;
        if (!g_prefs.game) standIn("");
    } else if (ms >= AWAY && !std::exchange(idleWasSet, true)) {
        if (g_prefs.idle && !g_prefs.game && g_me.status == "online") standIn("idle");
    }
}

// ---- my choice ----

void setStatus(const std::string& status, const std::string& custom) {
    if (!status.empty()) {
        endStandIn();
        if (!g_prefs.game) g_prefs.status = status;
        savePrefs();
    }
    change(status.empty() ? g_me.status : status, custom);
}

void followStatus() {
    if (!g_syncing) settleRequests(); // the record in "ready" may be older than my choice
    show(latest(storedStatus()));
    const std::string standsIn = g_prefs.game ? gameModeStatus() : "idle";
    // During the sign-in, my status may still be the one that Game Mode set in an earlier run.
    const bool leftBehind = g_scr != Scr::Main && g_me.status == gameModeStatus();
    if (!g_prefs.gmprev.empty() && g_me.status != standsIn && !leftBehind) endStandIn(); // chosen on another device
}

void resumeStatus() {
    const Pkt stored = storedStatus(), last = latest(stored);
    forgetChanges();
    if (last.records != stored.records) change(last.g("status"), last.g("custom"));
    // Shows Game Mode's status again, or ends one that an earlier run has left behind.
    if (g_prefs.game ? !g_choseInGame : !g_away) standIn(g_prefs.game ? gameModeStatus() : "");
}

// ---- the menu over the user panel ----

static void openStatusDialog() {
    openModal(Mo::Status);
    suggestText(W(g_me.custom));
}

void statusMenu(RECT anchor) {
    RECT screen = toScreen(anchor);
    if (toggleGuard(screen)) return;

    std::vector<MenuItem> rows{menuHeader(L"Status")};
    for (const char* value : {"online", "idle", "dnd", "invisible"}) {
        std::string status = value;
        MenuItem row = MI(statusText(status), Ic::None, [status] { setStatus(status, g_me.custom); });
        row.dotColour = statusColor(status);
        row.checked = g_me.status == status;
        rows.push_back(row);
    }
    rows.push_back(menuSeparator());
    rows.push_back(MI(L"Set a custom status", Ic::Smile, openStatusDialog));
    rows.push_back(MI(L"Edit profile", Ic::Pencil, openOwnProfile));
    // The card's anchor is a little larger than the menu's: for the same one toggleGuard() would not open it.
    rows.push_back(MI(L"View my card", Ic::User, [screen] {
        openProfileCard(g_me.id, g_selGuild, {screen.left, screen.top - 1, screen.right + 1, screen.bottom});
    }));
    MenuItem game = MI(L"Game Mode", Ic::Gamepad2, [] { setGameMode(!g_prefs.game); });
    game.check = game.keepOpen = true;
    game.checked = g_prefs.game;
    rows.push_back(game);
    rows.push_back(menuSeparator());
    rows.push_back(MI(L"All settings", Ic::Settings, openUserSettings));
    openMenu(std::move(rows), {screen.left, screen.top - px(400)}); // about the menu's height
}
