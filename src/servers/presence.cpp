#include "servers/presence.h"

#include <optional>

#include "base/text.h"
#include "modals/modal.h"
#include "modals/stack.h"
#include "net/session.h"
#include "servers/actions.h"
#include "servers/cards.h"
#include "servers/navigation.h"
#include "settings/gamemode.h"
#include "store/prefs.h"
#include "store/records.h"
#include "ui/ui.h"

bool g_autoIdled = false;

// A presence that the service has not confirmed: it hears of it again after the next sign-in.
struct KeptStatus {
    std::string status, custom;
};
static std::optional<KeptStatus> g_kept;

std::string ustatus(long long uid) { return uid == g_me.id ? g_me.status : userOf(uid).status; }

std::wstring statusText(const std::string& status) {
    if (status == "online") return L"Online";
    if (status == "idle") return L"Idle";
    if (status == "dnd") return L"Do not disturb";
    if (status == "invisible") return L"Invisible";
    return L"Offline";
}

static void sendPresence() { g_net.send(Pkt("presence").s("status", g_me.status).s("custom", g_me.custom)); }

void setStatus(const std::string& status, const std::string& custom) {
    KeptStatus chosen{status, custom}; // the arguments may be g_me's own texts
    g_me.status = chosen.status;
    g_me.custom = chosen.custom;
    g_autoIdled = false;
    if (!g_prefs.game) g_prefs.status = chosen.status;
    savePrefs();
    g_kept = chosen;
    sendPresence();
    repaint();
}

void sendKeptStatus() {
    if (!g_kept) return;
    g_me.status = g_kept->status;
    g_me.custom = g_kept->custom;
    sendPresence();
}

void statusConfirmed(const std::string& status, const std::string& custom) {
    if (!g_kept) return;
    bool same = status == g_kept->status || (status == "offline" && g_kept->status == "invisible" && !g_syncing);
    // An answer may hold the text cut or cleaned. Only "ready" can be of before my choice, and must match in full.
    if (same && (!g_syncing || trim(custom) == trim(g_kept->custom))) g_kept.reset();
}

void forgetKeptStatus() { g_kept.reset(); }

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
    MenuItem game = MI(L"Game Mode", Ic::Gamepad2, [] { setGameMode(!g_prefs.game); });
    game.check = game.keepOpen = true;
    game.checked = g_prefs.game;
    rows.push_back(game);
    rows.push_back(menuSeparator());
    rows.push_back(MI(L"All settings", Ic::Settings, openUserSettings));
    openMenu(std::move(rows), {screen.left, screen.top - px(400)});
}
