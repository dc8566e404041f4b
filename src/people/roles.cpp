#include "people/roles.h"

#include <climits>

#include "base/text.h"
#include "modals/actions.h"
#include "modals/requests.h"
#include "modals/stack.h"
#include "store/permissions.h"
#include "store/records.h"
#include "ui/ink.h"
#include "ui/ui.h"

// A role refers to its icon by the index in this table, so new icons belong at the end, with
// ROLE_ICON_COUNT raised. An insertion would change the icons of existing roles.
const Ic ROLE_ICONS[ROLE_ICON_COUNT] = {
    Ic::None,       Ic::Crown,    Ic::ShieldCheck, Ic::Shield,     Ic::Gavel,  Ic::Hammer,   Ic::Wrench,   Ic::Star,
    Ic::Gem,        Ic::Sparkles, Ic::Heart,       Ic::Zap,        Ic::Flame,  Ic::Trophy,   Ic::Gamepad2, Ic::Swords,
    Ic::Mic,        Ic::Music,    Ic::CodeXml,     Ic::Paintbrush, Ic::Camera, Ic::BookOpen, Ic::Rocket,   Ic::Flag,
    Ic::BadgeCheck, Ic::Bot,      Ic::Megaphone,   Ic::KeyRound,   Ic::Bug,    Ic::Coffee,   Ic::Moon,     Ic::Sun,
    Ic::Leaf,       Ic::Ghost,    Ic::Gift,        Ic::Globe};

static bool hasIcon(const Role& r) { return r.icon >= 1 && r.icon < ROLE_ICON_COUNT; }

std::vector<long long> guildRoles(long long gid, bool withDefault) {
    std::vector<long long> ids;
    for (auto& [rid, role] : g_roles)
        if (role.gid == gid && (withDefault || !role.def)) ids.push_back(rid);
    std::stable_sort(ids.begin(), ids.end(), [](long long a, long long b) { return roleOf(a).pos > roleOf(b).pos; });
    return ids;
}

std::vector<long long> heldRoles(long long gid, long long uid) {
    const std::string held = idsToCsv(memberOf(gid, uid).roles);
    return csvToIds(latest(Pkt("member_roles").s("gid", gid).s("uid", uid).s("rids", held)).g("rids"));
}

long long topPosOf(long long gid, long long uid) {
    const auto& members = membersOf(gid);
    auto member = members.find(uid);
    // Membership is checked before ownership, so an owner without a member record also gets -1. A
    // member without roles ranks 0, above someone who is not a member.
    if (member == members.end()) return -1;
    if (guildOf(gid).owner == uid) return LLONG_MAX;
    long long top = 0;
    for (long long rid : member->second.roles) top = std::max(top, roleOf(rid).pos);
    return top;
}

// The member's highest role that `wanted` accepts; of equal ones the first in the service's order. 0 for none.
template <class Wanted>
static long long highestRole(long long gid, long long uid, Wanted wanted) {
    long long best = 0, bestPos = -1;
    for (long long rid : memberOf(gid, uid).roles) {
        auto role = g_roles.find(rid);
        // bestPos starts at -1 so that a role at position 0 can win, and `<=` keeps the first of
        // equal ones: of the positions 3, 5, 5 the second is taken. Roles without a record are
        // skipped.
        if (role == g_roles.end() || !wanted(role->second) || role->second.pos <= bestPos) continue;
        best = rid;
        bestPos = role->second.pos;
    }
    return best;
}

COLORREF nameColor(long long gid, long long uid, COLORREF fallback) {
    if (!gid) return fallback;
    // A higher role without a colour does not hide a lower one that has one.
    long long rid = highestRole(gid, uid, [](const Role& r) { return r.color != 0; });
    return rid ? ink(fromRgb(int(roleOf(rid).color))) : fallback;
}

long long iconRoleOf(long long gid, long long uid) {
    if (!gid || !guildOf(gid).boosted) return 0;
    return highestRole(gid, uid, [](const Role& r) { return hasIcon(r) || !r.tag.empty(); });
}

static const int TAG_MARGIN = 7, TAG_GAP = 5; // between border and letters; after the tag

static int tagGlyph(const Role& role, int size) { return hasIcon(role) ? int(size * 0.78f) + px(4) : 0; }

int roleMarkWidth(long long gid, long long uid, int size) {
    long long rid = iconRoleOf(gid, uid);
    if (!rid) return 0;
    const Role& role = roleOf(rid);
    if (role.tag.empty()) return size + px(4);
    // At scale 1 and size 20, letters 30 wide with an icon take 30 + 14 + 19 + 5 = 68. The 19 are
    // int(20 * 0.78) = 15 for the icon and 4 for the space after it.
    return textSize(F[FONT_TINY], W(role.tag)) + 2 * px(TAG_MARGIN) + tagGlyph(role, size) + px(TAG_GAP);
}

int nameWidthBeside(int mark, int size, int w, int room) {
    // With a room of 200, a mark of 68 and size 20, a name of 150 is cut to 132. A room of 90
    // would leave it 22, so it keeps 2 * 20 = 40, and the mark no longer fits whole beside it.
    return std::clamp(std::max(room - mark, 2 * size), 0, std::min(w, std::max(room, 0)));
}

int drawRoleIcon(long long gid, long long uid, int x, int y, int size, int room) {
    int taken = std::min(roleMarkWidth(gid, uid, size), room);
    if (taken <= 0) return 0;
    const Role& role = roleOf(iconRoleOf(gid, uid));
    COLORREF colour = role.color ? fromRgb(int(role.color)) : C.textDim;
    if (role.tag.empty()) {
        icon(ROLE_ICONS[role.icon], float(x), float(y), float(size), ink(colour));
        return taken;
    }
    int before = tagGlyph(role, size), glyph = before - px(4), margin = px(TAG_MARGIN);
    RECT tag{x, y - px(1), x + taken - px(TAG_GAP), y + size + px(1)};
    COLORREF ground = soft(C.panel, colour, 0.18f);
    fillR(tag, 6 * g_dpi, ground);
    colour = ink(colour, ground);
    if (before)
        icon(ROLE_ICONS[role.icon], float(x + margin - px(1)), float((tag.top + tag.bottom - glyph) / 2), float(glyph),
             colour);
    txt(W(role.tag), {x + margin + before, tag.top, tag.right - margin + px(2), tag.bottom}, F[FONT_TINY], colour);
    return taken;
}

// ---- giving and taking roles ----

static std::wstring rightsText(long long bits) {
    if (bits & Perm::Administrator) return L"Administrator";
    constexpr int MOST = 3;
    std::wstring names;
    int count = 0;
    // `count` goes on after the third name, so five permissions give three names and "and 2 more".
    for (const PermDef& perm : PERMS)
        if (bits & perm.bit && ++count <= MOST) names += (names.empty() ? L"" : L", ") + std::wstring(perm.name);
    return count > MOST ? names + L" and " + std::to_wstring(count - MOST) + L" more" : names;
}

// My permissions in the server if the role had the permissions `bits`.
static long long rightsWith(long long gid, long long rid, long long bits) {
    if (myRoleOwner(gid)) return Perm::All;
    long long all = 0;
    for (long long role : guildRoles(gid, true))
        if (roleOf(role).def || std::ranges::count(memberOf(gid, g_me.id).roles, role))
            all |= role == rid ? bits : roleOf(role).perms;
    // An administrator has everything, so nothing counts as lost while another role still makes me
    // one.
    return all & Perm::Administrator ? (long long)Perm::All : all;
}

void confirmLosingRights(long long gid, long long rid, long long bits, std::function<void()> change) {
    const long long lost = permsOf(gid, g_me.id) & ~rightsWith(gid, rid, bits);
    if (!lost) return change();
    confirmBox(L"Remove your own permissions?",
               L"You would lose: " + rightsText(lost) + L". Only someone else can give them back to you.",
               L"Remove them", true, false, [change] {
                   closeModal();
                   change();
               });
}

void changeRole(long long gid, long long uid, long long rid, bool on) {
    // Captures by value, because it may run only once the question is answered. The member may
    // have left by then, or the connection may be gone, so both are checked inside.
    auto change = [=] {
        if (!membersOf(gid).count(uid) || !onlineOrToast()) return;
        auto stored = [gid, uid] {
            return Pkt("member_roles").s("gid", gid).s("uid", uid).s("rids", idsToCsv(memberOf(gid, uid).roles));
        };
        // Starts from the latest list and not from the record: with 1 and 2 stored and 3 still
        // pending, giving 4 must send all four, or it would take 3 away again.
        Pkt roles = latest(stored());
        sendWhole(stored, roles.s("rids", withId(roles.g("rids"), rid, on)));
    };
    if (uid == g_me.id && !on) confirmLosingRights(gid, rid, 0, change); // 0: the role gives me none then
    else change();
}
