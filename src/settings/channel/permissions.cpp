// The Permissions tab of a channel: who can see it, who can post in it, and what each role may do in this channel only.
#include "store/permissions.h"

#include "modals/stack.h"
#include "people/roles.h"
#include "settings/channel/tabs.h"
#include "settings/server/tabs.h"
#include "ui/ui.h"

namespace {

// A mask of the rows that overrideRows leaves out for text channels. Voice channels and categories
// show them all.
const long long VOICE_ONLY = Perm::Connect | Perm::Speak | Perm::ShareScreen | Perm::MuteMembers;
// The rows appear in this order. A permission added here must also be in PERMS, or describe has
// nothing to return.
const long long CHAN_PERMS[] = {
    VIEW_CHANNEL,       Perm::SendMessages,    Perm::AttachFiles, Perm::SendGifs,    Perm::SendVoiceMessages,
    Perm::AddReactions, Perm::MentionEveryone, Perm::ReadHistory, Perm::PinMessages, Perm::ManageMessages,
    Perm::Connect,      Perm::Speak,           Perm::ShareScreen, Perm::MuteMembers, Perm::CreateInvites,
};

enum Choice { DENY, DEFAULT, ALLOW }; // in the order of the buttons in a row

// At least one pixel thick, so that the line can't vanish at a small scale.
void rule(const PageColumn& col) { fillRect(col.row(std::max(1, px(1))), C.alt); }

// ---- private and announcement ----

void flagBlock(PageColumn& col, const wchar_t* title, const wchar_t* text, bool ModalState::*flag) {
    int right = col.right() - px(60);
    txt(title, {col.x, col.y + px(4), right, col.y + px(26)}, F[FONT_BODY_STRONG], C.text);
    textOrTip(text, {col.x, col.y + px(28), right, col.y + px(46)}, F[FONT_CAPTION], C.textMuted);
    // The member pointer lets one function serve both switches. It is captured by value, and the
    // click flips the field in g_mo itself.
    toggle(col.row(px(56)), g_mo.*flag, [flag] { g_mo.*flag ^= true; });
    col.y += px(66);
}

void switchAdmitted(long long rid) {
    // erase returns 0 if the role wasn't in the set, and just then it is added, so each click
    // turns the tick over.
    if (!g_mo.chRoles.erase(rid)) g_mo.chRoles.insert(rid);
}

void admittedRoles(PageColumn& col, long long gid) {
    channelLabel(col, L"Who can see it");
    col.y += px(6);
    std::vector<long long> roles = guildRoles(gid, false);
    if (roles.empty()) {
        pageHint(col, L"This server has no roles yet. Create one in Server settings > Roles.", px(20));
        col.y += px(30);
    }
    for (long long rid : roles) {
        std::wstring name = roleTitle(rid);
        checkbox(
            col.row(px(32)), g_mo.chRoles.count(rid), name, [rid] { switchAdmitted(rid); }, F[FONT_LABEL]);
        fillCircle(col.x + px(42) + textSize(F[FONT_LABEL], name), col.y + px(11), 5 * g_dpi,
                   roleDot(roleOf(rid).color));
        col.y += px(34);
    }
}

// The two switches, and below them the list of roles, which is there only while the draft is
// private.
void access(PageColumn& col, const Channel& channel) {
    flagBlock(col, L"Private channel", L"Only the roles you pick (and administrators) can see this channel.",
              &ModalState::chPriv);
    if (channel.kind == CH_TEXT)
        flagBlock(col, L"Announcement channel",
                  L"Only people with Manage messages can post. Everyone else can read and react.", &ModalState::chRo);
    // Switching to public hides the list but keeps the ticks in g_mo.chRoles, so switching back
    // restores them. Until then overviewEdited ignores them.
    if (g_mo.chPriv) admittedRoles(col, channel.gid);
    col.y += px(6);
    rule(col);
    col.y += px(16);
}

// ---- overrides ----

long long overridden(long long rid) {
    auto [allow, deny] = lookUp(g_mo.chOvr, rid);
    return allow | deny;
}

// Takes one bit or several, and clears them on one side before setting them on the other, so that
// none is both allowed and denied. With allow 6 and deny 0, denying 2 leaves allow 4 and deny 2.
// DEFAULT clears both sides.
void setOverride(long long rid, long long bits, Choice choice) {
    auto& [allow, deny] = g_mo.chOvr[rid];
    allow = (allow & ~bits) | (choice == ALLOW ? bits : 0);
    deny = (deny & ~bits) | (choice == DENY ? bits : 0);
    // Comes last, because allow and deny refer into the entry that is erased.
    if (!allow && !deny) g_mo.chOvr.erase(rid);
}

// Checks the right at the moment of the click, since it may have changed after the row was
// painted.
void choose(long long gid, long long rid, long long bit, Choice choice) {
    if (iMay(gid, bit)) return setOverride(rid, bit, choice);
    toast(L"You don't have this permission yourself", L"So you can't change it for others.", AMBER, Ic::Lock, 3000);
}

void roleChip(ChipFlow& flow, long long rid) {
    std::wstring label = roleOf(rid).def ? L"@everyone" : roleTitle(rid);
    bool selected = rid == g_mo.chPermRole, marked = overridden(rid);
    // A marked chip is 10 wider for its dot, and the label's right margin grows by the same 10, so
    // the text has equal room in both cases.
    RECT r = flow.next(textSize(F[FONT_LABEL], label) + px(marked ? 48 : 38));
    fillR(r, 16 * g_dpi, selected ? soft(C.panel, C.accent, 0.22f) : mix(C.nav, C.raised, hovT(r)));
    if (selected) strokeR(r, 16 * g_dpi, C.accent);
    fillCircle(r.left + px(14), r.top + px(16), 5 * g_dpi, roleDot(roleOf(rid).color));
    txt(label, {r.left + px(26), r.top, r.right - px(marked ? 18 : 8), r.bottom}, F[FONT_LABEL],
        selected ? C.text : C.textDim);
    if (marked) fillCircle(r.right - px(12), r.top + px(16), 3.5f * g_dpi, C.accent);
    hit(r, [rid] { g_mo.chPermRole = rid; });
}

void roleChips(PageColumn& col, long long gid) {
    std::vector<long long> roles = guildRoles(gid, true);
    std::ranges::stable_partition(roles, [](long long rid) { return roleOf(rid).def; }); // @everyone first
    // Must precede the chips, so that the chosen one is painted as selected in the same frame. A
    // deleted role keeps its nonzero id here, and channelPermissionsTab then shows a hint instead
    // of jumping to another role.
    if (!g_mo.chPermRole && !roles.empty()) g_mo.chPermRole = roles[0];
    ChipFlow flow(col, px(32), px(6));
    for (long long rid : roles) roleChip(flow, rid);
    col.y += px(46);
}

// Returns a copy, because the entry for VIEW_CHANNEL is made here and its wording depends on the
// kind of channel. The result of the search isn't checked, so any other bit has to be in PERMS.
PermDef describe(long long bit, int kind) {
    if (bit != VIEW_CHANNEL) return *std::ranges::find(PERMS, bit, &PermDef::bit);
    return {bit, kind == CH_VOICE ? L"See the channel" : L"View channel",
            kind == CH_CATEGORY ? L"See the channels in this category." : L"See this channel in the list."};
}

void overrideRow(PageColumn& col, const PermDef& perm, long long gid, long long rid) {
    // The buttons take 210 at scale 1, but never more than half of a narrow column. The text gets
    // the rest.
    int cells = col.right() - std::min(col.w / 2, px(210)), right = cells - px(14), y = col.y;
    int height = textHeight(perm.text, F[FONT_CAPTION], right - col.x);
    auto [allow, deny] = lookUp(g_mo.chOvr, rid);
    // If a record has the bit on both sides, the row shows Allow.
    Choice chosen = allow & perm.bit ? ALLOW : deny & perm.bit ? DENY : DEFAULT;
    rule(col);
    txt(perm.name, {col.x, y + px(8), right, y + px(28)}, F[FONT_LABEL], iMay(gid, perm.bit) ? C.text : C.textMuted);
    txt(perm.text, {col.x, y + px(28), right, y + px(30) + height}, F[FONT_CAPTION], C.textMuted, DT_WORDBREAK);
    // The index of the button is cast to Choice, so the labels must keep the order of the enum.
    // The bit is copied because perm refers to a temporary that is gone by the time of a click.
    segmented({cells, y + px(10), col.right(), y + px(42)}, {L"Deny", L"Default", L"Allow"}, chosen,
              [=, bit = perm.bit](int cell) { choose(gid, rid, bit, Choice(cell)); });
    // The row grows with its description: a text height of 12 still fits the minimum of 56, one of
    // 28 needs 72.
    col.y += std::max(px(56), height + px(44));
}

void overrideRows(PageColumn& col, const Channel& channel, long long rid) {
    for (long long bit : CHAN_PERMS)
        if (channel.kind != CH_TEXT || !(bit & VOICE_ONLY))
            overrideRow(col, describe(bit, channel.kind), channel.gid, rid);
    long long mine = permsOf(channel.gid, g_me.id); // I can't change what others may do if I may not do it myself
    // Looks at all bits, including those without a row for this kind of channel. With 6 overridden
    // and 2 mine, the button clears 2 and leaves 4, so the role stays marked.
    if (!(overridden(rid) & mine)) return;
    button(
        {col.x, col.y + px(8), col.x + px(170), col.y + px(42)}, L"Clear this role", BtnKind::Subtle,
        [=] { setOverride(rid, mine, DEFAULT); }, Ic::X);
    col.y += px(50);
}

} // namespace

void channelPermissionsTab(PageColumn& col, const Channel& channel) {
    bool category = channel.kind == CH_CATEGORY;
    if (!category) access(col, channel);
    channelLabel(col, L"Role permissions");
    channelNote(col, category ? L"Channels in this category follow these, unless a channel sets its own."
                              : L"Change what a role can do in this channel only. Default keeps the role's server-wide "
                                L"setting.");
    roleChips(col, channel.gid);
    // Taken after the chips, so that the controls from this index on are those of the chosen
    // role's rows.
    const size_t first = g_ctx->hits.size();
    // The role may be deleted while the tab is open. With no role chosen at all, neither branch
    // paints anything.
    if (g_roles.count(g_mo.chPermRole)) overrideRows(col, channel, g_mo.chPermRole);
    else if (g_mo.chPermRole) pageHint(col, L"This role has been deleted. Choose another one.", px(40));
    bindControlsToRole(g_mo.chPermRole, first);
}
