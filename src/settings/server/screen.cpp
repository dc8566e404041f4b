// The server settings: the column of tabs, and what choosing one does.
#include "base/text.h"
#include "modals/stack.h"
#include "net/session.h"
#include "plugins/server/tab.h"
#include "settings/server/answers.h"
#include "settings/server/tabs.h"
#include "settings/settings.h"
#include "store/permissions.h"
#include "store/records.h"
#include "ui/ui.h"

namespace {

// Adapts plServerTab, which returns the new y instead of moving the column, to the signature that
// TABS needs.
void pluginsTab(PageColumn& col, long long gid) { col.y = plServerTab(gid, col.x, col.y, col.w); }

struct Tab {
    const wchar_t* label;
    Ic icon;
    void (*paint)(PageColumn&, long long gid);
    long long right = 0; // needed to change anything on the tab; 0 for none
};

// In the order of ServerPage.
const Tab TABS[] = {
    {L"Overview", Ic::Info, overviewTab, Perm::ManageServer},
    {L"Roles", Ic::Tag, rolesTab, Perm::ManageRoles},
    {L"Members", Ic::Users, membersTab},
    {L"Invites", Ic::Link, invitesTab, Perm::ManageServer},
    {L"Bans", Ic::Hammer, bansTab, Perm::Ban},
    {L"Welcome", Ic::DoorOpen, welcomeTab, Perm::ManageServer},
    {L"Plugins", Ic::Bot, pluginsTab, Perm::ManageServer},
    {L"Audit log", Ic::Clock, auditTab},
};

std::wstring describe(int page, long long gid) {
    switch (page) {
    case SERVER_PAGE_MEMBERS: {
        // One member gives "1 person in", while 0 or 2 give "people".
        const size_t count = membersOf(gid).size();
        return std::to_wstring(count) + (count == 1 ? L" person in " : L" people in ") + isolated(W(guildOf(gid).name));
    }
    case SERVER_PAGE_INVITES:
        return L"Links that let people join. They open the app, or " + W(SERVICE_WEB) + L" in a browser.";
    case SERVER_PAGE_BANS:
        return L"Bans can end on their own. People kept in the server see a ban screen and can appeal once.";
    case SERVER_PAGE_WELCOME: return L"Use {user}, {server} and {count} in your messages.";
    case SERVER_PAGE_PLUGINS:
        return L"Plugins react to messages, reactions and people joining. They only do what their blocks say.";
    case SERVER_PAGE_AUDIT:
        return L"Who changed what, and when. Some changes can be undone, and undoing can be undone too.";
    default: return L"";
    }
}

// g_mo.tab changes first, so that everything below already works for the new page. The search text
// is cleared, or it would carry over to the next tab.
void selectTab(long long gid, int page) {
    g_mo.tab = page;
    fset(FIELD_SETTINGS_SEARCH, L"");
    turnPage();
    openServerList();
    // fillOverview overwrites the fields from the record, so a draft with unsaved edits is left as
    // it is.
    if (page == SERVER_PAGE_OVERVIEW && !draftDirty(OVERVIEW_DRAFT)) fillOverview(gid);
    if (page == SERVER_PAGE_PLUGINS && !anyDraftDirty()) plServerOpen(gid); // would drop unsaved edits
}

} // namespace

void openServerSettings(long long gid, int tab) {
    g_settingsMsg.clear();
    openModal(Mo::ServerSettings);
    // Target and tab describe the new dialog, so they are set after openModal.
    g_mo.target = gid;
    g_mo.tab = tab;
    fillOverview(gid);
    openServerList();
}

// Runs before each frame. The existence check has to come first, as the steps below read the
// server's record.
bool settleServerSettings() {
    const long long gid = g_mo.target;
    if (!g_guilds.count(gid) || guildOf(gid).locked) return false; // it is gone, or I am banned
    // The right can be lost while the log is open. paintServerSettings then drops the last entry,
    // leaving indexes 0 to 6, and tab 7 would have no entry in the column.
    if (g_mo.tab == SERVER_PAGE_AUDIT && !iMay(gid, Perm::ViewAudit)) selectTab(gid, SERVER_PAGE_OVERVIEW);
    followOverview(gid);
    followRole();
    followWelcome(gid);
    if (g_mo.tab == SERVER_PAGE_ROLES) settleRole(gid);
    followEdits();
    return true;
}

void paintServerSettings(RECT r) {
    long long gid = g_mo.target;
    std::vector<std::pair<const wchar_t*, Ic>> entries;
    for (const Tab& tab : TABS) entries.push_back({tab.label, tab.icon});
    if (!iMay(gid, Perm::ViewAudit)) entries.pop_back(); // the audit log is the last one
    settingsNav(
        r, settingsNavWidth(r), entries, g_mo.tab, [gid](int page) { selectTab(gid, page); },
        W(guildOf(gid).name).c_str());

    // A copy, so that both painters below capture the page by value.
    int page = g_mo.tab;
    paintSettingsPage(
        r, page == SERVER_PAGE_ROLES ? L"" : TABS[page].label, describe(page, gid),
        [=](PageColumn& col) {
            offlineNote(col);
            // Only adds a note: the tab is painted in either case, so its content stays readable
            // without the right. Members and Audit log have 0 here and get no note.
            if (long long right = TABS[page].right; right && !iMay(gid, right))
                note(col, Ic::Lock, C.textMuted, rightNeeded(right));
            TABS[page].paint(col, gid);
        },
        [=](PageColumn& head) {
            if (page == SERVER_PAGE_INVITES) createInviteButton(head, gid);
        });
}

std::wstring rightNeeded(long long right) {
    // `right` must equal the bit of one entry in PERMS, because the result of the search is
    // dereferenced directly. A combination of bits matches no single-bit entry.
    const std::wstring name = std::ranges::find(PERMS, right, &PermDef::bit)->name;
    return L"You need " + name + L" to change these.";
}

void refuseToSave(const std::wstring& why) {
    g_settingsMsg = why;
    g_settingsMsgBad = true;
    repaint();
}

// With several bits, holding one of them is enough. 0 gives false, which is why
// paintServerSettings tests for 0 before asking.
bool iMay(long long gid, long long bit) { return permsOf(gid, g_me.id) & bit; }
