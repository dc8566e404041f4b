// The Members tab: everyone in the server, found by name or role, and the roles that each one holds.
#include "base/text.h"
#include "people/card.h"
#include "people/person.h"
#include "people/presence.h"
#include "people/roles.h"
#include "platform/reading.h"
#include "settings/server/tabs.h"
#include "store/people.h"
#include "store/permissions.h"
#include "store/records.h"
#include "ui/ink.h"
#include "ui/ui.h"

namespace {

long long g_roleFilter = 0; // kept when the settings close; 0 for all roles

bool holds(const Member& member, long long rid) { return std::ranges::count(member.roles, rid) > 0; }

// ---- who is listed ----

std::vector<long long> findMembers(long long gid, long long rid, const std::wstring& search) {
    std::vector<std::pair<std::string, long long>> named;
    named.reserve(membersOf(gid).size());
    for (const auto& [uid, member] : membersOf(gid)) {
        if (rid && !holds(member, rid)) continue; // 0: any role
        std::wstring name = wname(uid);
        // The search text has been through qv::searched in searchRow, so the names must go through
        // it too.
        if (!search.empty() && qv::searched(name + L" " + handleOf(uid)).find(search) == std::wstring::npos) continue;
        named.emplace_back(qv::sortKey(name), uid);
    }
    // Sorts by key and then by id, so members with equal names keep a fixed order.
    std::ranges::sort(named);
    std::vector<long long> ids;
    for (const auto& [name, uid] : named) ids.push_back(uid);
    return ids;
}

// Keeps the sorted list from frame to frame, because a server may have thousands of members.
const std::vector<long long>& listedMembers(long long gid, long long rid, const std::wstring& search) {
    // One list is kept, for the last combination asked for, and the caller gets a reference to it:
    // a call with other values replaces its contents. A change that leaves g_recordsRev alone does
    // not show until one of the other values changes.
    static std::tuple<unsigned, long long, long long, std::wstring> keptFor;
    static std::vector<long long> kept;
    std::tuple now{g_recordsRev, gid, rid, search};
    if (now != keptFor) kept = findMembers(gid, rid, search);
    keptFor = std::move(now);
    return kept;
}

void chooseFilter(long long gid, RECT box) {
    auto set = [](long long rid) { g_roleFilter = rid; };
    std::vector<DdItem> items = roleChoices(
        gid, [](long long) { return true; }, set);
    items.insert(items.begin(), {.label = L"All roles", .action = [set] { set(0); }});
    openDropdown(std::move(items), box, box.right - box.left, false, -1);
}

// ---- a member's roles ----

void setRole(long long gid, long long uid, long long rid, bool on) {
    // Asked again, because this runs on a click after the menu or chip was made, when the rights
    // may have changed.
    if (mayManageRole(rid)) changeRole(gid, uid, rid, on);
}

// The filter refers to `held` and must not be used after this call; the actions copy their ids, as
// they run once the menu is open.
void chooseRoleToAdd(long long gid, long long uid, RECT anchor) {
    const std::vector<long long> held = heldRoles(gid, uid);
    std::vector<DdItem> items = roleChoices(
        gid, [&](long long rid) { return mayManageRole(rid) && !std::ranges::count(held, rid); },
        [=](long long rid) { setRole(gid, uid, rid, true); });
    if (items.empty()) toast(L"No roles to add", L"Create roles in the Roles tab.", C.textMuted, Ic::Tag, 2200);
    else openDropdown(std::move(items), anchor, px(220), false, -1);
}

// Returns the chip's width. If it doesn't fit before `limit`, paints nothing and returns 0.
int roleChip(int x, int y, int limit, long long uid, long long rid) {
    const Role& role = roleOf(rid);
    std::wstring label = W(role.name);
    Ic mark = shownRoleIcon(role);
    bool removable = mayManageRole(rid);
    int labelX = x + px(mark == Ic::None ? 20 : 38);
    // A label 50 wide, without icon but removable, gives 20 + 50 + 24 = 94 at scale 1; with an
    // icon it is 112. The width is known before anything is painted, so a chip that does not fit
    // leaves no trace.
    RECT r{x, y, labelX + textSize(F[FONT_CAPTION], label) + px(removable ? 24 : 8), y + px(26)};
    if (r.right > limit) return 0;
    fillR(r, 7 * g_dpi, C.nav);
    strokeR(r, 7 * g_dpi, C.alt);
    fillCircle(x + px(12), y + px(13), 4 * g_dpi, roleDot(role.color));
    icon(mark, x + px(20), y + px(5), 15 * g_dpi, ink(roleDot(role.color)));
    txt(label, {labelX, r.top, r.right, r.bottom}, F[FONT_CAPTION], C.textDim);
    if (removable)
        iconButton(
            {r.right - px(20), y + px(5), r.right - px(4), y + px(21)}, Ic::X,
            [=, gid = role.gid] { setRole(gid, uid, rid, false); }, false, 0, L"", 10);
    return r.right - x;
}

// Two fifths of the width, but at least 240: at scale 1 a column 700 wide begins them 280 from its
// left edge, one 500 wide 240. memberRow ends its texts by the same function, so that names and
// chips keep apart.
int chipsLeft(const PageColumn& col) { return col.x + std::max(px(240), col.w * 2 / 5); } // x where the roles begin

void roleChips(const PageColumn& col, long long gid, long long uid) {
    // The 90 on the right hold the add button, 26 wide, and the menu button, which begins 48 from
    // the edge.
    int x = chipsLeft(col), y = col.y + px(16), limit = col.right() - px(90);
    for (long long rid : heldRoles(gid, uid)) {
        if (!g_roles.count(rid)) continue;
        int w = roleChip(x, y, limit, uid, rid);
        // Stops at the first chip without room, even if a narrower one would follow; the rest are
        // not shown.
        if (!w) break;
        x += w + px(6);
    }
    if (!iMay(gid, Perm::ManageRoles) || !accountExists(uid)) return;
    // Held back at the limit, the button still clears the menu: with right at 700 and scale 1 it
    // covers 610 to 636, and the menu begins at 652.
    x = std::min(x + px(2), limit);
    RECT add{x, y, x + px(26), y + px(26)};
    iconButton(
        add, Ic::Plus, [=](const RECT& r) { chooseRoleToAdd(gid, uid, r); }, false, 0, L"Add role", 14);
}

// ---- a row ----

void memberRow(const PageColumn& col, long long gid, long long uid) {
    std::wstring name = wname(uid);
    // The 32 kept free before the roles leave room for the crown, which ends 21 after the name.
    int x = col.x + px(58), y = col.y, w = std::min(textSize(F[FONT_BODY_STRONG], name), chipsLeft(col) - x - px(32));
    avatar(col.x + px(14), y + px(11), px(34), uid, name, ustatus(uid), cardColour());
    textOrTip(name, {x, y + px(9), x + w + px(4), y + px(29)}, F[FONT_BODY_STRONG], nameColor(gid, uid, C.text));
    if (guildOf(gid).owner == uid && guildOf(gid).crown)
        icon(Ic::Crown, x + w + px(6), y + px(11), 15 * g_dpi, ink(GOLD));
    std::wstring facts = handleOf(uid);
    if (long long joined = memberOf(gid, uid).joined)
        facts += (facts.empty() ? L"Joined " : L"  \u2022  joined ") + fmtDate(joined);
    textOrTip(facts, {x, y + px(29), chipsLeft(col) - px(8), y + px(47)}, F[FONT_CAPTION], C.textMuted);
    roleChips(col, gid, uid);
    x = col.right() - px(48);
    iconButton(
        {x, y + px(13), x + px(32), y + px(45)}, Ic::Ellipsis, [=] { memberMenu(gid, uid); }, false, 0, L"More");
}

} // namespace

void membersTab(PageColumn& col, long long gid) {
    // A role of another server filters nothing here, but g_roleFilter keeps it, so it is in use
    // again back in its own server.
    long long filter = roleOf(g_roleFilter).gid == gid ? g_roleFilter : 0;
    std::wstring search = searchRow(col, L"Search members");
    RECT box{col.x + px(312), col.y, col.x + px(492), col.y + px(38)};
    selectBox(box, filter ? roleTitle(filter) : L"All roles", [=](const RECT& r) { chooseFilter(gid, r); });
    col.y += px(54);

    const std::vector<long long>& people = listedMembers(gid, filter, search);
    const int rowH = px(LIST_ROW_H), before = int(lroundf(g_scroll[SCROLL_SETTINGS]));
    // Made of server, filter and search only, so members who come or go leave it the same.
    const long long list = gid ^ filter ^ (long long)std::hash<std::wstring>{}(search);
    keepRows(SCROLL_SETTINGS, list, g_H, evenRows(people, px(62), rowH)); // 62: what is above the first row
    // Both values are rounded before subtracting, so col.y moves by whole pixels: from 100.4 to
    // 150.6 gives 51.
    const int moved = int(lroundf(g_scroll[SCROLL_SETTINGS])) - before;
    col.y -= moved; // `col` is from before keepRows scrolled
    card(col.row(px(8) + rowH * std::max(1, int(people.size()))));
    col.y += px(4);
    if (people.empty()) emptyListRow(col, L"No one matches.");
    for (size_t i = 0; i < people.size(); i++, col.y += rowH) {
        if (!inPane(col.y, rowH)) continue;
        if (i) cardLine(col);
        memberRow(col, gid, people[i]);
    }
    col.y += px(16) + moved; // the scrolling must not change the height of the page
}
