#include "servers/presence.h"

#include "base/text.h"
#include "modals/modal.h"
#include "modals/stack.h"
#include "servers/actions.h"
#include "servers/cards.h"
#include "servers/navigation.h"
#include "settings/gamemode.h"
#include "store/changes.h"
#include "store/prefs.h"
#include "store/records.h"
#include "ui/ui.h"

bool g_autoIdled = false;

std::string ustatus(long long uid) { return uid == g_me.id ? g_me.status : userOf(uid).status; }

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
    // So "offline" never replaces my status, but the custom text is taken over in either case.
    if (presence.g("status") != "offline") g_me.status = presence.g("status"); // that may mean invisible
    g_me.custom = presence.g("custom");
}

void setStatus(const std::string& status, const std::string& custom) {
    const Pkt chosen = presence(status, custom);
    show(chosen);
    g_autoIdled = false;
    // Game Mode leaves the saved status untouched, so what is set during it does not overwrite the
    // usual one. This must follow show(), which updates g_me.status.
    if (!g_prefs.game) g_prefs.status = g_me.status;
    savePrefs();
    sendWhole(storedStatus, chosen);
    repaint();
}

void followStatus() {
    if (!g_syncing) settleChanges(); // only "ready" can be of before my choice
    show(latest(storedStatus()));
}

void sendKeptStatus() {
    // The waiting choice is worked out before forgetChanges() clears the changes. If it equals
    // what is stored, there is nothing to send; otherwise it is shown and sent anew.
    const Pkt stored = storedStatus(), chosen = latest(stored);
    forgetChanges();
    if (chosen.records == stored.records) return;
    show(chosen);
    sendWhole(storedStatus, chosen);
}

// ---- the menu over the user panel ----

static void openStatusDialog() {
    openModal(Mo::Status);
    suggestText(W(g_me.custom));
    g_mo.status = g_me.status;
}

void statusMenu(RECT anchor) {
    RECT screen = toScreen(anchor);
    if (toggleGuard(screen)) return;

    std::vector<MenuItem> rows{menuHeader(L"Status")};
    for (const char* value : {"online", "idle", "dnd", "invisible"}) {
        std::string status = value;
        // The custom text is read at the click, so a new status keeps the text of that moment.
        MenuItem row = MI(statusText(status), Ic::None, [status] { setStatus(status, g_me.custom); });
        row.dotColour = statusColor(status);
        row.checked = g_me.status == status;
        rows.push_back(row);
    }
    rows.push_back(menuSeparator());
    rows.push_back(MI(L"Set a custom status", Ic::Smile, openStatusDialog));
    rows.push_back(MI(L"Edit profile", Ic::Pencil, openOwnProfile));
    rows.push_back(MI(L"View my card", Ic::User, [screen] {
        openProfileCard(g_me.id, g_selGuild, {screen.left, screen.top - 1, screen.right + 1, screen.bottom});
    }));
    // This row stays open after a click, so its action reads g_prefs.game each time; a captured
    // value would set the same mode again.
    MenuItem game = MI(L"Game Mode", Ic::Gamepad2, [] { setGameMode(!g_prefs.game); });
    game.check = game.keepOpen = true;
    game.checked = g_prefs.game;
    rows.push_back(game);
    rows.push_back(menuSeparator());
    rows.push_back(MI(L"All settings", Ic::Settings, openUserSettings));
    openMenu(std::move(rows), {screen.left, screen.top - px(400)});
}
