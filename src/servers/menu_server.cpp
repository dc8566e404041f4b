/*
 * Builds a server's context menu from the user's rights, the preferences and the order of the
 * servers. guildMenu() asks permsOf() once and adds the rows from top to bottom, leaving those for
 * management and order to helpers. Mutes and desktop notices are local preferences, changed and
 * saved on the spot; boosts, invites and leaving go to the service as packets. The row lambdas
 * capture the server's id and look up names and settings when clicked.
 */
#include "base/text.h"
#include "modals/actions.h"
#include "modals/stack.h"
#include "people/card.h"
#include "servers/menus.h"
#include "servers/rail.h"
#include "settings/server/tabs.h"
#include "settings/settings.h"
#include "store/clock.h"
#include "store/order.h"
#include "store/permissions.h"
#include "store/prefs.h"
#include "store/records.h"
#include "store/unread.h"
#include "ui/ui.h"

namespace {

// Opens the card below the server's name at the top of the channel column.
void showServerCard(long long gid) { openServerCard(gid, toScreen({px(84), 0, px(356), px(54)})); }

void markGuildRead(long long gid) {
    // Goes through the unread channels of all servers and picks those of this one, so channels
    // already read are not touched.
    for (long long cid : unreadChannels())
        if (channelOf(cid).gid == gid) hideMarks(cid);
}

void toggleGuildMute(long long gid) {
    if (!g_prefs.mguilds.erase(gid)) g_prefs.mguilds.insert(gid);
    savePrefs();
}

bool notifiesFrom(long long gid) {
    // The list counts only in NOTIFY_LISTED. In any mode other than these two no server notifies,
    // whatever the list still holds.
    return g_prefs.srvmode == NOTIFY_ALL || (g_prefs.srvmode == NOTIFY_LISTED && g_prefs.srvlist.count(gid));
}

void toggleGuildNotices(long long gid) {
    std::set<long long> chosen; // all that notify me now, with this one switched on or off
    // The != works as an exclusive or: each server keeps its state, except gid, whose state flips.
    // With servers 1, 2 and 3 under NOTIFY_ALL, a click on 2 leaves {1, 3}, and the mode becomes
    // NOTIFY_LISTED. A second click gives {1, 2, 3}, as many as there are servers, and so
    // NOTIFY_ALL again. The old mode must stay in place until this loop is done, since
    // notifiesFrom() reads it.
    for (auto& [other, guild] : g_guilds)
        if (notifiesFrom(other) != (other == gid)) chosen.insert(other);
    g_prefs.srvmode = chosen.size() == g_guilds.size() ? NOTIFY_ALL : NOTIFY_LISTED; // all: also those joined later
    g_prefs.srvlist = std::move(chosen);
    savePrefs();
}

void askLeaveGuild(long long gid) {
    confirmRequest(L"Leave " + isolated(W(guildOf(gid).name)) + L"?", L"You'll need a new invite to join again.",
                   L"Leave server", true, Pkt("guild_leave").s("gid", gid));
}

void reportGuild(long long gid) {
    const Guild& g = guildOf(gid);
    std::wstring name = W(g.name);
    openReport("server", gid, 0, L"Report " + isolated(name),
               g.desc.empty() ? name : isolated(name) + L": " + W(g.desc));
}

void manageRows(std::vector<MenuItem>& rows, long long gid, long long rights) {
    // Without a server id there is nothing to invite to or to set up, whatever the rights say.
    if (!gid) return;
    if (rights & Perm::CreateInvites)
        rows.push_back(MI(L"Invite people", Ic::UserPlus, [gid] { sendOrToast(Pkt("invite_create").s("gid", gid)); }));
    // Any one of these rights opens the settings, since the test below asks for a common bit and
    // not for the whole mask.
    const long long SETTINGS = Perm::ManageServer | Perm::ManageRoles | Perm::Kick | Perm::Ban | Perm::ViewAudit;
    if (rights & SETTINGS) rows.push_back(MI(L"Server settings", Ic::Settings, [gid] { openServerSettings(gid); }));
    if (rights & Perm::ViewAudit)
        rows.push_back(MI(L"Audit log", Ic::Clock, [gid] { openServerSettings(gid, SERVER_PAGE_AUDIT); }));
}

void orderRows(std::vector<MenuItem>& rows, long long gid) {
    auto order = orderedGuilds();
    // The position decides which rows make sense: of three servers the first gets only "Move
    // down", the last only "Move up", and a single server neither. Writing at + 1 < size() avoids
    // size() - 1, which would wrap around for an empty list.
    size_t at = size_t(std::find(order.begin(), order.end(), gid) - order.begin());
    if (at >= 1) rows.push_back(MI(L"Move up", Ic::ArrowUp, [gid] { moveGuild(gid, -1); }));
    if (at + 1 < order.size()) rows.push_back(MI(L"Move down", Ic::ArrowDown, [gid] { moveGuild(gid, 1); }));
}

} // namespace

void guildMenu(long long gid) {
    long long rights = permsOf(gid, g_me.id);
    std::vector<MenuItem> rows;
    manageRows(rows, gid, rights);
    rows.push_back(MI(L"Server info", Ic::Info, [gid] { showServerCard(gid); }));
    // Boosting needs a plusUntil that is still ahead by the service's clock, not by this
    // computer's.
    if (g_me.plusUntil > serviceNow()) {
        bool mine = g_me.boostGuild == gid;
        rows.push_back(MI(mine ? L"Remove my boost" : L"Boost this server", Ic::Signal,
                          [gid, mine] { sendOrToast(Pkt("boost").s("gid", gid).s("on", mine ? 0 : 1)); }));
    }
    rows.push_back(menuSeparator());
    if (gid && rights & Perm::ManageChannels) {
        rows.push_back(MI(L"Create channel", Ic::Plus, [gid] { openCreateChannel(gid, CH_TEXT, 0); }));
        rows.push_back(MI(L"Create category", Ic::Folder, [gid] { openCreateChannel(gid, CH_CATEGORY, 0); }));
    }
    orderRows(rows, gid);
    rows.push_back(MI(L"Mark as read", Ic::Check, [gid] { markGuildRead(gid); }));
    rows.push_back(menuSeparator());
    rows.push_back(MI(g_prefs.mguilds.count(gid) ? L"Unmute server" : L"Mute server", Ic::BellOff,
                      [gid] { toggleGuildMute(gid); }));
    // The row keeps the menu open and can be clicked repeatedly, so toggleGuildNotices() works out
    // the current state at each click instead of capturing it.
    MenuItem notices = MI(L"Desktop notifications", Ic::Bell, [gid] { toggleGuildNotices(gid); });
    notices.check = notices.keepOpen = true;
    notices.checked = notifiesFrom(gid);
    rows.push_back(notices);
    rows.push_back(menuSeparator());
    // An owner is offered deletion in place of leaving or reporting the server.
    if (myRoleOwner(gid) == 2) { // the server is mine
        rows.push_back(MI(
            L"Delete server", Ic::Trash2, [gid] { askDeleteServer(gid); }, true));
    } else {
        rows.push_back(MI(L"Report server", Ic::Flag, [gid] { reportGuild(gid); }));
        rows.push_back(MI(
            L"Leave server", Ic::DoorOpen, [gid] { askLeaveGuild(gid); }, true));
    }
    if (g_prefs.dev) {
        rows.push_back(menuSeparator());
        copyIdItem(rows, L"server", gid);
    }
    POINT at;
    GetCursorPos(&at);
    openMenu(std::move(rows), at);
}
