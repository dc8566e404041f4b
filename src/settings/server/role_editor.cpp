// The editor of one role. It changes a draft in g_mo, which belongs to the role `roleLoaded`.
#include "base/text.h"
#include "modals/actions.h"
#include "modals/follow.h"
#include "modals/stack.h"
#include "net/session.h"
#include "people/roles.h"
#include "settings/server/tabs.h"
#include "store/permissions.h"
#include "store/records.h"
#include "ui/ink.h"
#include "ui/ui.h"

namespace {

// Paints the editor of the selected role and keeps its draft in step with the record. loadRole
// copies the record into the draft and into g_seen. The controls then change only g_mo and the
// text fields, and these edits stay local until save sends the whole role. Moving and deleting go
// out on their own, without the draft. When the record changes, followRole carries the change into
// the draft, with g_seen as the state that both sides started from. roleEditor works out what the
// user may do and hands it to the parts as Allowed.
const int ROLE_COLORS[] = {0x3d8bff, 0x1fb6d6, 0x8b6cff, 0x34c77b, 0xf08a2c, 0xff5d5d,
                           0xe85da8, 0x16a6b6, 0xf6c544, 0x9aa3ad, 0x5b5fe0, 0x8fc93a};
const int MOVE_UP = 1, MOVE_DOWN = -1;
const wchar_t* const ABOVE_ME = L"You can only edit roles below your highest role.";

// The two are kept apart because they limit different things: the ready-made colours, the separate
// group and the permissions need only the right to edit, while the tag, a custom colour and an
// icon need a boost as well. The notice shows the boost even to those who can't edit.
struct Allowed {
    bool edit = false;
    bool boosted = false;
    bool perks() const { return edit && boosted; }
};

// ---- the draft ----

Role g_seen; // the record to which the draft was last adapted

bool edited() {
    // roleLoaded is 0 after a discard, and the role may have been deleted. Either way there is no
    // record to compare with.
    if (!g_roles.count(g_mo.roleLoaded)) return false;
    const Role& role = roleOf(g_mo.roleLoaded);
    // Values are compared and clicks aren't noted, so setting a switch back by hand makes the
    // draft count as unedited again. The name is left out for the default role, for which the
    // editor shows no name field.
    return (long long)g_mo.rolePerms != role.perms || g_mo.roleColor != int(role.color) ||
           g_mo.roleHoist != role.hoist || g_mo.roleIcon != role.icon || fieldDiffers(FIELD_ROLE_TAG, role.tag) ||
           (!role.def && fieldDiffers(FIELD_ROLE_NAME, role.name));
}

void save() {
    // The name and tag fields also get save as their action, so the right is checked here and not
    // only where the button is drawn.
    if (!mayEditRole(g_mo.roleLoaded)) return refuseToSave(ABOVE_ME);
    const Role& role = roleOf(g_mo.roleLoaded);
    if (!role.def && trim(fstr(FIELD_ROLE_NAME)).empty()) return refuseToSave(L"Give the role a name.");
    g_settingsMsg.clear();
    // The packet is filled now and copied into the callback, so what gets sent is the draft as it
    // was on Save, even if it changes before the callback runs. The default role keeps its stored
    // name.
    const Pkt p = Pkt("role_update")
                      .s("rid", g_mo.roleLoaded)
                      .s("name", role.def ? role.name : fstr(FIELD_ROLE_NAME))
                      .s("color", g_mo.roleColor)
                      .s("perms", (long long)g_mo.rolePerms)
                      .s("hoist", g_mo.roleHoist ? 1 : 0)
                      .s("icon", g_mo.roleIcon)
                      .s("tag", fstr(FIELD_ROLE_TAG));
    confirmLosingRights(role.gid, g_mo.roleLoaded, (long long)g_mo.rolePerms, [p] { sendOrToast(p); });
    repaint();
}

void discard() { g_mo.roleLoaded = 0; } // before the next frame, settleRole() loads the record

// ---- heading ----

void moveRole(long long rid, int dir) {
    // mayManageRole is stricter than mayEditRole: it excludes the default role, which can be
    // edited but not moved or deleted.
    if (mayManageRole(rid) && onlineOrToast()) g_net.send(Pkt("role_move").s("rid", rid).s("dir", dir));
}

void askDelete(long long rid) {
    confirmBox(L"Delete " + roleTitle(rid) + L"?", L"Members lose this role and its permissions.", L"Delete role", true,
               false, [rid] {
                   // Closes if the right is gone, in which case nothing is sent, or if the packet
                   // went out. If sending fails, the dialog stays open for another try.
                   if (!mayManageRole(rid) || sendOrToast(Pkt("role_delete").s("rid", rid))) closeModal();
               });
}

void heading(PageColumn& col, long long rid, Allowed allowed) {
    // x is the left edge of what has been placed so far: controls are added from the right, and
    // the title gets the rest. With the right edge at 600, Save begins at 524, the bin at 486 and
    // the arrows at 450 and 414, and the title ends at 410.
    int x = col.right(), top = col.y + px(2), bottom = col.y + px(34);
    if (allowed.edit) {
        x -= px(76);
        button({x, top, col.right(), bottom}, L"Save", BtnKind::Accent, save, Ic::None, edited());
    }
    if (allowed.edit && !roleOf(rid).def) {
        // Changes x by reference, so the order of the calls is the order from right to left. Each
        // step is the button's width of 32 plus a gap.
        auto tool = [&](int step, Ic mark, COLORREF colour, const wchar_t* name, Action action) {
            x -= px(step);
            iconButton({x, top, x + px(32), bottom}, mark, std::move(action), false, colour, name, 18);
        };
        tool(38, Ic::Trash2, ink(RED), L"Delete role", [rid] { askDelete(rid); });
        tool(36, Ic::ArrowDown, 0, L"Move down", [rid] { moveRole(rid, MOVE_DOWN); });
        tool(36, Ic::ArrowUp, 0, L"Move up", [rid] { moveRole(rid, MOVE_UP); });
    }
    fillCircle(col.x + px(6), col.y + px(18), 6 * g_dpi, roleDot(g_mo.roleColor));
    const RECT room{col.x + px(20), col.y, x - px(4), col.y + px(36)};
    std::wstring title = L"Edit role: " + roleTitle(rid);
    // If the whole title doesn't fit, the prefix is dropped to leave the room to the name.
    if (textSize(F[FONT_HEADING], title) > room.right - room.left) title = roleTitle(rid);
    textOrTip(title, room, F[FONT_HEADING], C.text);
    col.y += px(56);
}

// ---- how its members look ----

void boostNotice(PageColumn& col, bool boosted) {
    const wchar_t* text = L"Boosted server perk. Role icons and tags work while someone boosts this server with Quor+. "
                          L"Without a boost, names show only the role colour.";
    int left = col.x + px(42), w = col.w - px(150), h = textHeight(text, F[FONT_SMALL], w);
    // At least 52 high, and more if the text wraps: a text height of 48 gives 48 + 16 = 64. Icon
    // and text are centred on the result.
    RECT box = col.row(std::max(px(52), h + px(16)));
    int middle = (box.top + box.bottom) / 2;
    COLORREF ground = soft(C.panel, VIOLET, 0.12f), lilac = ink(C.light ? VIOLET : fromRgb(0xc4b5ff), ground);
    fillR(box, 12 * g_dpi, ground);
    strokeR(box, 12 * g_dpi, VIOLET, 1, 110);
    icon(Ic::Gem, col.x + px(14), middle - px(9), 18 * g_dpi, lilac);
    txt(text, {left, middle - h / 2, left + w, box.bottom}, F[FONT_SMALL], C.text, DT_WORDBREAK);
    txt(boosted ? L"Boosted" : L"Not boosted", {box.right - px(118), box.top, box.right - px(14), box.bottom},
        F[FONT_LABEL], boosted ? lilac : C.textMuted, TEXT_RIGHT);
    col.y = box.bottom + px(16);
}

void tagField(RECT r, Allowed allowed) {
    std::wstring tag = ftext(FIELD_ROLE_TAG);
    // Without the right or the boost, the tag is only painted, in a box that takes no input.
    if (allowed.perks()) {
        field(FIELD_ROLE_TAG, r, save, 0, px(56));
        // The number is capped at 99 to stay within the 56 that the field keeps free for it.
        txt(std::to_wstring(std::min<size_t>(tag.size(), 99)) + L" / 12",
            {r.right - px(56), r.top, r.right - px(8), r.bottom}, F[FONT_CAPTION],
            tag.size() > ROLE_TAG_LETTERS ? ink(RED) : C.textMuted, TEXT_RIGHT);
        return;
    }
    if (tag.empty()) tag = allowed.boosted ? L"No tag" : L"Needs a server boost";
    fillR(r, 9 * g_dpi, C.nav);
    strokeR(r, 9 * g_dpi, C.alt);
    textOrTip(tag, {r.left + px(12), r.top, r.right - px(8), r.bottom}, F[FONT_BODY], C.textMuted);
}

void nameAndTag(PageColumn& col, Allowed allowed) {
    const wchar_t *tag = L"Tag", *hint = L"(shown next to the name)";
    const int beside = textSize(F[FONT_LABEL], tag) + px(5), half = (col.w - px(16)) / 2;
    // The fields stand side by side only if the tag's label and hint fit into half the width. If
    // half is 192 and they need 200, each field gets the full width and the tag goes below the
    // name.
    const bool narrow = half < beside + textSize(F[FONT_SMALL], hint);
    // Counting from the right edge suits both layouts: x is the start of the second column, or
    // col.x if w is the full width.
    const int w = narrow ? col.w : half, x = col.right() - w;
    fieldLabel(col.x, col.y, w, L"Name");
    field(FIELD_ROLE_NAME, {col.x, col.y + px(26), col.x + w, col.y + px(66)}, save);
    if (narrow) col.y += px(82);
    fieldLabel(x, col.y, w, tag);
    txt(hint, {x + beside, col.y, col.right(), col.y + px(20)}, F[FONT_SMALL], C.textMuted);
    tagField({x, col.y + px(26), col.right(), col.y + px(66)}, allowed);
    col.y += px(82);
}

void swatch(int cx, int cy, int colour, bool clickable) {
    bool chosen = colour == g_mo.roleColor;
    RECT square{cx - px(16), cy - px(16), cx + px(16), cy + px(16)};
    if (chosen) { // a ring around it
        // The ring is what a smaller circle in the panel's colour leaves of this one: 19 - 17 = 2
        // wide. The swatch itself shrinks from 15 to 13, which leaves a gap of 4 inside the ring.
        fillCircle(cx, cy, 19 * g_dpi, colour ? fromRgb(colour) : C.textDim);
        fillCircle(cx, cy, 17 * g_dpi, C.panel);
    }
    fillCircle(cx, cy, (chosen ? 13 : 15) * g_dpi, colour ? fromRgb(colour) : C.raised);
    if (!colour) icon(Ic::Ban, cx - 8 * g_dpi, cy - 8 * g_dpi, 16 * g_dpi, C.textMuted);
    if (clickable) hit(square, [colour] { g_mo.roleColor = colour; });
}

void colours(PageColumn& col, Allowed allowed) {
    fieldLabel(col.x, col.y, col.w, L"Colour");
    col.y += px(28);
    ChipFlow flow(col, px(32), px(8));
    // Runs one step past the size of the array because of the extra swatch: with twelve colours, k
    // goes from 0 to 12 and k - 1 from 0 to 11.
    for (size_t k = 0; k <= std::size(ROLE_COLORS); k++) { // 0: no colour
        RECT r = flow.next(px(32));
        swatch(r.left + px(16), r.top + px(16), k ? ROLE_COLORS[k - 1] : 0, allowed.edit);
    }
    col.y += px(46);
    if (!allowed.perks()) return;
    sectionLabel(col.x, col.y, col.w, L"Custom colour");
    col.y += px(24);
    // 0 means no colour in the draft but would be black as an RGB value, so -1 is passed instead.
    // The return value is the height to move down by.
    col.y += colourEditor(col.x, col.y, std::min(col.w, px(380)), g_mo.roleColor ? g_mo.roleColor : -1,
                          [](int colour) { g_mo.roleColor = colour; });
    col.y += px(8);
}

void iconCell(RECT r, int index, bool clickable) {
    bool chosen = index == g_mo.roleIcon;
    COLORREF colour = editedRoleColour();
    const COLORREF tinted = soft(C.panel, colour, 0.22f);
    // Only cells that can be clicked react to the pointer, and the chosen one keeps its tint.
    fillR(r, 8 * g_dpi, chosen ? tinted : mix(C.panel, C.raised, clickable ? hovT(r) : 0));
    strokeR(r, 8 * g_dpi, chosen ? colour : C.alt);
    // Index 0 means no icon, so its cell shows a ban sign and not ROLE_ICONS[0].
    icon(index ? ROLE_ICONS[index] : Ic::Ban, r.left + px(7), r.top + px(7), 16 * g_dpi,
         !index   ? C.textMuted
         : chosen ? ink(colour, tinted)
                  : C.textDim);
    if (clickable) hit(r, [index] { g_mo.roleIcon = index; });
}

void icons(PageColumn& col, Allowed allowed) {
    pageHeading(col, L"Icon");
    // At least one column: a width below one cell would give 0, and the divisions below would
    // fail.
    int cell = px(36), columns = std::max(1, col.w / cell);
    for (int i = 0; i < ROLE_ICON_COUNT; i++) {
        int x = col.x + i % columns * cell, y = col.y + i / columns * cell;
        // Removing needs no boost, so an icon chosen during a boost can still be taken off after
        // it has ended.
        iconCell({x, y, x + px(30), y + px(30)}, i, i ? allowed.perks() : allowed.edit); // 0 removes the icon
    }
    // Rounds the rows up: 50 icons in 20 columns would give (50 + 19) / 20 = 3, so a partly filled
    // last row counts in full.
    col.y += (ROLE_ICON_COUNT + columns - 1) / columns * cell + px(10);
}

void looks(PageColumn& col, long long rid, Allowed allowed) {
    boostNotice(col, allowed.boosted);
    nameAndTag(col, allowed);
    colours(col, allowed);
    icons(col, allowed);
    rolePreview(col, rid);
    // XOR with false leaves the value as it is, so without the right to edit a click changes
    // nothing.
    switchCard(col, L"Show members separately", L"Members with this role get their own group in the member list.",
               g_mo.roleHoist, [allowed] { g_mo.roleHoist ^= allowed.edit; });
    col.y += px(20);
}

// ---- what its members may do ----

int permissionHeight(const PageColumn& col, const PermDef& perm) {
    // The 86 is the 16 on the left and the 70 on the right that permissionRow keeps free. If the
    // two disagreed, the text could wrap differently from what was measured.
    return px(38) + textHeight(perm.text, F[FONT_SMALL], col.w - px(86));
}

void permissionRow(const PageColumn& col, const PermDef& perm, bool enabled) {
    int left = col.x + px(16), right = col.right() - px(70), bottom = col.y + permissionHeight(col, perm);
    txt(perm.name, {left, col.y + px(8), right, col.y + px(28)}, F[FONT_BODY], enabled ? C.text : C.textMuted);
    txt(perm.text, {left, col.y + px(28), right, bottom}, F[FONT_SMALL], C.textMuted, DT_WORDBREAK);
    // A disabled row gets 0 as its bit, and XOR with 0 changes nothing. An enabled one flips its
    // own bit and leaves the others alone.
    toggle({col.x, col.y, col.right() - px(16), bottom}, g_mo.rolePerms & perm.bit,
           [bit = enabled ? perm.bit : 0] { g_mo.rolePerms ^= bit; });
}

void permissions(PageColumn& col, const Role& role, Allowed allowed) {
    // Users can switch only permissions that they hold themselves. With 0, all rows are disabled.
    long long mine = allowed.edit ? permsOf(role.gid, g_me.id) : 0;
    if (!myRoleOwner(role.gid)) mine &= ~Perm::DeleteServer; // only the owner may give it
    pageHeading(col, L"Permissions");
    // Used both for the height and for the rows, so that the card ends where the rows do.
    auto applies = [&role](const PermDef& perm) { return !role.def || perm.bit != Perm::DeleteServer; };
    int height = px(12);
    for (const PermDef& perm : PERMS) height += applies(perm) ? permissionHeight(col, perm) : 0;
    card(col.row(height));
    col.y += px(6);
    for (const PermDef& perm : PERMS) {
        if (!applies(perm)) continue;
        const int row = permissionHeight(col, perm);
        // Rows outside the visible part aren't painted, but col.y still moves on, so the others
        // keep their places.
        if (inPane(col.y, row)) {
            // Comparing addresses leaves out the line above the first entry. This works because
            // the loop takes each entry by reference, not as a copy.
            if (&perm != PERMS) cardLine(col);
            permissionRow(col, perm, mine & perm.bit);
        }
        col.y += row;
    }
    col.y += px(24);
}

} // namespace

// Uses the draft's colour, not the stored one, so the icon cells and the chat preview show a
// choice before it is saved.
COLORREF editedRoleColour() { return g_mo.roleColor ? fromRgb(g_mo.roleColor) : C.textDim; }

void loadRole(long long rid) {
    // role refers to g_seen, not to the record, so the draft and g_seen start from the same copy.
    // followRole relies on that to tell edits from changes of the record.
    const Role& role = g_seen = roleOf(rid);
    g_mo.roleLoaded = rid;
    g_mo.rolePerms = role.perms;
    g_mo.roleColor = int(role.color);
    g_mo.roleHoist = role.hoist;
    g_mo.roleIcon = role.icon;
    fillField(FIELD_ROLE_NAME, role.name);
    fillField(FIELD_ROLE_TAG, role.tag);
    g_drafts.erase(ROLE_DRAFT); // registered again by the painter, if I may edit this role
}

void followRole() {
    // After a discard there is no draft to adapt, and the next loadRole takes the current record
    // anyway.
    if (!g_mo.roleLoaded) return;
    const Role& now = roleOf(g_mo.roleLoaded);
    Role was = std::exchange(g_seen, now);
    // The third argument marks the bits that the user has changed: 0b011 before and 0b010 in the
    // draft give 0b001. It needs the previous record, since compared with the new one, changes by
    // others would look like edits.
    g_mo.rolePerms = mergedBits(g_mo.rolePerms, now.perms, g_mo.rolePerms ^ was.perms);
    followValue(g_mo.roleColor, was.color, now.color);
    followValue(g_mo.roleHoist, was.hoist, now.hoist);
    followValue(g_mo.roleIcon, was.icon, now.icon);
    followField(FIELD_ROLE_NAME, was.name, now.name);
    followField(FIELD_ROLE_TAG, was.tag, now.tag);
}

void roleEditor(PageColumn& col, long long rid) {
    const Role& role = roleOf(rid);
    Allowed allowed{mayEditRole(rid), guildOf(role.gid).boosted};
    // These callbacks work on roleLoaded, not on rid, so loadRole must have run for this role
    // before it is painted.
    if (allowed.edit) draft(ROLE_DRAFT, edited, save, discard);

    heading(col, rid, allowed);
    if (role.def) {
        textOrTip(L"Everyone in the server has this. Pick what all members can do.", col.row(px(20)), F[FONT_SMALL],
                  C.textDim);
        col.y += px(40);
    } else {
        looks(col, rid, allowed);
    }
    permissions(col, role, allowed);
    if (allowed.edit || !iMay(role.gid, Perm::ManageRoles)) return; // the page begins with a note on a missing right
    pageHint(col, ABOVE_ME, px(40));
    col.y += px(56);
}
