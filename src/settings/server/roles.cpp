// The Roles tab: the list of roles, which of them is selected, and which ones I may change.
#include "people/roles.h"

#include "base/text.h"
#include "modals/actions.h"
#include "modals/requests.h"
#include "modals/stack.h"
#include "net/session.h"
#include "settings/server/answers.h"
#include "settings/server/tabs.h"
#include "store/permissions.h"
#include "store/records.h"
#include "ui/drag.h"
#include "ui/focus.h"
#include "ui/ink.h"
#include "ui/ui.h"

// ---- helpers for all tabs ----

bool mayEditRole(long long rid) {
    const Role& role = roleOf(rid);
    return iMay(role.gid, Perm::ManageRoles) && (role.def || role.pos < topPosOf(role.gid, g_me.id));
}

bool mayManageRole(long long rid) { return !roleOf(rid).def && mayEditRole(rid); }

COLORREF roleDot(long long colour) { return colour ? fromRgb(int(colour)) : C.textMuted; }

std::wstring roleTitle(long long rid) { return roleOf(rid).def ? L"Members" : W(roleOf(rid).name); }

Ic shownRoleIcon(const Role& role) {
    bool shows = guildOf(role.gid).boosted && role.icon > 0 && role.icon < ROLE_ICON_COUNT;
    return shows ? ROLE_ICONS[role.icon] : Ic::None;
}

std::vector<DdItem> roleChoices(long long gid, const std::function<bool(long long)>& wanted,
                                const std::function<void(long long)>& choose) {
    std::vector<DdItem> items;
    for (long long rid : guildRoles(gid, false))
        if (wanted(rid))
            items.push_back({.label = roleTitle(rid), .colour = roleDot(roleOf(rid).color), .action = [choose, rid] {
                                 choose(rid);
                             }});
    return items;
}

void bindControlsToRole(long long rid, size_t first) {
    for (size_t i = first; i < g_ctx->hits.size(); i++) g_ctx->hits[i].click.thing += size_t(rid);
}

// ---- the list ----

namespace {

const int ROW_H = 40, ROW_STEP = 42;

// Returns the role to edit, 0 if it was deleted. A new role is selected when its record arrives, but never over edits.
long long settleSelection(const std::vector<long long>& roles) {
    auto listed = [&roles](long long rid) { return std::ranges::count(roles, rid) > 0; };
    long long top = roles.empty() ? 0 : roles[0], &selected = g_mo.roleSel;
    if (selected < 0) {
        if (draftDirty(ROLE_DRAFT)) selected = g_mo.roleLoaded;
        else if (listed(-selected)) selected = -selected;
        else return listed(g_mo.roleLoaded) ? g_mo.roleLoaded : top; // until then the previous one
    }
    if (!selected) selected = top;
    return listed(selected) ? selected : 0;
}

void selectRole(long long rid) {
    if (rid == g_mo.roleSel) return;
    if (draftDirty(ROLE_DRAFT)) return blinkUnsaved();
    g_mo.roleSel = rid;
    g_scroll[SCROLL_SETTINGS] = g_scrollTo[SCROLL_SETTINGS] = 0; // to the name and Save
}

void createRole(long long gid) {
    if (iMay(gid, Perm::ManageRoles) && onlineOrToast()) g_net.send(Pkt("role_create").s("gid", gid));
}

// The stored order of the roles that I may move, highest first.
Pkt storedOrder(long long gid) {
    std::vector<long long> roles = guildRoles(gid, false);
    std::erase_if(roles, [](long long rid) { return !mayManageRole(rid); });
    return Pkt("role_order").s("gid", gid).s("rids", idsToCsv(roles));
}

// All roles, highest first. A role that I have dragged is at its new place before the service has answered.
std::vector<long long> rolesAsDropped(long long gid) {
    std::vector<long long> roles = guildRoles(gid, true), moved = csvToIds(latest(storedOrder(gid)).g("rids"));
    std::erase_if(moved, [&](long long rid) { return !std::ranges::count(roles, rid); }); // deleted meanwhile
    for (size_t i = 0, next = 0; i < roles.size(); i++) // the moved ones share their places in the new order
        if (std::ranges::count(moved, roles[i])) roles[i] = moved[next++];
    return roles;
}

std::map<long long, size_t> holdersOfRoles(long long gid) {
    std::map<long long, size_t> holders;
    for (const auto& [uid, member] : membersOf(gid))
        for (long long rid : member.roles) holders[rid]++;
    return holders;
}

void roleRow(RECT r, long long rid, bool selected, size_t holders) {
    const Role& role = roleOf(rid);
    COLORREF colour = roleDot(role.color);
    float hover = hovT(r);
    if (selected || hover > 0.01f) fillR(r, 9 * g_dpi, C.raised, BYTE(selected ? 255 : hover * 150));
    fillCircle(r.left + px(14), r.top + px(20), 5 * g_dpi, colour);
    int x = r.left + px(28);
    if (Ic mark = shownRoleIcon(role); mark != Ic::None) {
        icon(mark, x, r.top + px(12), 16 * g_dpi, ink(colour));
        x += px(22);
    }
    std::wstring count = std::to_wstring(holders);
    int countLeft = r.right - std::max(px(40), textSize(F[FONT_SMALL], count) + px(14));
    txt(roleTitle(rid), {x, r.top, countLeft, r.bottom}, F[FONT_BODY_STRONG], selected ? C.text : C.textDim);
    txt(count, {countLeft, r.top, r.right - px(10), r.bottom}, F[FONT_SMALL], C.textMuted, TEXT_RIGHT);
}

// The list scrolls independently of the editor beside it.
void roleList(PageColumn col, RECT area, long long gid, const std::vector<long long>& roles, long long selected) {
    const int room = col.w - px(114); // beside the button. Without room for it, the list of tabs is heading enough
    if (textSize(F[FONT_TITLE], L"Roles") <= room)
        txt(L"Roles", {col.x, col.y, col.x + room, col.y + px(36)}, F[FONT_TITLE], C.text);
    if (iMay(gid, Perm::ManageRoles))
        button(
            {col.right() - px(108), col.y + px(2), col.right(), col.y + px(34)}, L"New role", BtnKind::Accent,
            [gid] { createRole(gid); }, Ic::Plus);
    area.top = col.y + px(46);
    const int view = area.bottom - area.top, covered = px(100); // by the bar of unsaved changes, while it is shown
    keepRows(SCROLL_PANEL, gid, view - covered, evenRows(roles, px(10), px(ROW_STEP)), selected, true);
    scrollArea(area, SCROLL_PANEL, int(roles.size()) * px(ROW_STEP) + covered - view);
    col.y = area.top + px(10) - int(lroundf(g_scroll[SCROLL_PANEL]));

    const Clip clip(area);
    const size_t regions = g_ctx->hits.size();
    auto holders = holdersOfRoles(gid);
    g_roleSlots.clear();
    takeDrops(DRAG_ROLE, {col.x, area.top, col.right(), area.bottom}, SCROLL_PANEL);
    for (long long rid : roles) {
        RECT r = col.row(px(ROW_H));
        col.y += px(ROW_STEP);
        bool movable = mayManageRole(rid);
        if (movable) g_roleSlots.push_back({rid, int(r.top), int(r.bottom)});
        if (r.bottom <= area.top || r.top >= area.bottom) continue;
        const bool held = g_drag.kind == DRAG_ROLE && g_drag.id == rid && g_drag.active;
        if (held) strokeR(r, 9 * g_dpi, C.border);
        else roleRow(r, rid, rid == selected, roleOf(rid).def ? membersOf(gid).size() : holders[rid]);
        Hit* region = hit(r, [rid] { selectRole(rid); });
        if (movable) region->drag = rowDrag(DRAG_ROLE, rid);
        if (movable && !g_drag.active) tip(r, L"Drag to reorder");
    }
    if (g_roles.count(g_drag.id)) paintDragGhost(g_roleSlots, DRAG_ROLE, col.x, col.w, roleTitle(g_drag.id));
    clipHits(regions, area);
}

} // namespace

void settleRole(long long gid) {
    const long long awaited = -g_mo.roleSel, selected = settleSelection(rolesAsDropped(gid));
    if (selected && selected != g_mo.roleLoaded) loadRole(selected);    // without its record, the edits wait for it
    if (!selected || selected != awaited || !g_moStack.empty()) return; // not below a question
    g_scroll[SCROLL_SETTINGS] = g_scrollTo[SCROLL_SETTINGS] = 0;
    tabInto(FIELD_ROLE_NAME); // so that the user can name a new role
}

void rolesTab(PageColumn& col, long long gid) {
    const std::vector<long long> roles = rolesAsDropped(gid);
    const long long selected = g_roles.count(g_mo.roleLoaded) ? g_mo.roleLoaded : 0;
    const RECT& pane = paneRect();
    PageColumn list{col.x, col.y + int(lroundf(g_scroll[SCROLL_SETTINGS])), std::min(col.w / 3, px(250))};
    int divider = list.right() + px(14), left = list.right() + px(28);
    roleList(list, {col.x - px(4), pane.top, divider, pane.bottom}, gid, roles, selected);

    fillRect({divider, pane.top, divider + 1, pane.bottom}, C.alt);
    PageColumn editor{left, col.y, std::min<int>(pane.right - left - px(110), px(760))};
    const size_t first = g_ctx->hits.size();
    if (selected) roleEditor(editor, selected);
    else if (!roles.empty()) pageHint(editor, L"This role has been deleted. Choose another one.", px(40));
    bindControlsToRole(selected, first);
    col.y = editor.y;
}

void sendRoleOrder(long long gid, const std::vector<long long>& order) {
    sendWhole([gid] { return storedOrder(gid); }, storedOrder(gid).s("rids", idsToCsv(order)));
}
