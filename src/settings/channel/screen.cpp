// The settings of a channel or category: the dialog, and the one draft that both of its tabs edit.
#include "base/text.h"
#include "modals/actions.h"
#include "modals/follow.h"
#include "modals/stack.h"
#include "net/session.h"
#include "settings/channel/tabs.h"
#include "settings/server/tabs.h"
#include "settings/settings.h"
#include "store/permissions.h"
#include "ui/ink.h"
#include "ui/ui.h"

namespace {

enum { TAB_OVERVIEW, TAB_PERMISSIONS };

bool mayManage(long long cid) { return iMay(channelOf(cid).gid, Perm::ManageChannels); } // false if it was deleted

// ---- the draft ----

const char* const DRAFT = "ch";

std::set<long long> admitted(const Channel& c) { return {c.roles.begin(), c.roles.end()}; }

bool overviewEdited(const Channel& c) {
    return fieldDiffers(FIELD_CHANNEL_NAME, c.name) ||
           (c.kind == CH_TEXT && fieldDiffers(FIELD_CHANNEL_TOPIC, c.topic)) || g_mo.chSlow != c.slow ||
           g_mo.chPriv != c.priv || g_mo.chRo != c.ro || (g_mo.chPriv && g_mo.chRoles != admitted(c)) ||
           g_mo.chParent != c.parent || g_mo.chLimit != c.limit;
}

// Leaves out entries that neither allow nor deny anything.
decltype(Channel::ovr) inForce(decltype(Channel::ovr) overrides) {
    std::erase_if(overrides, [](const auto& entry) { return !entry.second.first && !entry.second.second; });
    return overrides;
}

bool overridesEdited(const Channel& c) { return inForce(g_mo.chOvr) != inForce(c.ovr); }

bool edited() {
    const Channel& c = channelOf(g_mo.target);
    return g_channels.count(g_mo.target) && (overviewEdited(c) || overridesEdited(c));
}

Channel g_seen; // the record to which the draft was last adapted

void followOverrides(const Channel& was, const Channel& now) { // drops what I have edited for a deleted role
    for (const auto& [rid, bits] : now.ovr) g_mo.chOvr.try_emplace(rid);
    for (auto& [rid, bits] : g_mo.chOvr) {
        auto before = lookUp(was.ovr, rid), after = lookUp(now.ovr, rid);
        long long touched = g_roles.count(rid) ? (bits.first ^ before.first) | (bits.second ^ before.second) : 0;
        bits = {mergedBits(bits.first, after.first, touched), mergedBits(bits.second, after.second, touched)};
    }
}

void follow(const Channel& now) {
    Channel was = std::exchange(g_seen, now);
    followField(FIELD_CHANNEL_NAME, was.name, now.name);
    followField(FIELD_CHANNEL_TOPIC, was.topic, now.topic);
    followValue(g_mo.chSlow, was.slow, now.slow);
    followValue(g_mo.chLimit, was.limit, now.limit);
    followValue(g_mo.chPriv, was.priv, now.priv);
    followValue(g_mo.chRo, was.ro, now.ro);
    followChannel(g_mo.chParent, was.parent, now.parent);
    followRoles(g_mo.chRoles, admitted(was), admitted(now));
    followOverrides(was, now);
}

Pkt overviewPacket() {
    return Pkt("channel_update")
        .s("cid", g_mo.target)
        .s("name", fstr(FIELD_CHANNEL_NAME))
        .s("topic", fstr(FIELD_CHANNEL_TOPIC))
        .s("slow", g_mo.chSlow)
        .s("priv", g_mo.chPriv ? 1 : 0)
        .s("roles", idsToCsv(g_mo.chRoles))
        .s("parent", g_mo.chParent)
        .s("ro", g_mo.chRo ? 1 : 0)
        .s("limit", g_mo.chLimit);
}

// Contains all overrides: the service removes those that are missing.
Pkt overridesPacket() {
    Pkt p = Pkt("channel_perms").s("cid", g_mo.target);
    for (const auto& [rid, bits] : inForce(g_mo.chOvr))
        p.records.push_back({{"rid", std::to_string(rid)},
                             {"allow", std::to_string(bits.first)},
                             {"deny", std::to_string(bits.second)}});
    return p;
}

// True if I can see a channel with these settings. If one of my roles allows it and another one denies it, I can.
bool admitsMe(long long gid, bool isPrivate, const std::set<long long>& roles,
              const decltype(Channel::ovr)& overrides) {
    if (permsOf(gid, g_me.id) & Perm::Administrator) return true;
    bool admitted = !isPrivate, allowed = false, denied = false;
    for (long long rid : memberOf(gid, g_me.id).roles) {
        auto [allow, deny] = lookUp(overrides, rid);
        admitted |= roles.count(rid) > 0;
        allowed |= (allow & VIEW_CHANNEL) != 0;
        denied |= (deny & VIEW_CHANNEL) != 0;
    }
    // The default role is not among a member's roles, but everyone has it.
    for (const auto& [rid, bits] : overrides) denied |= roleOf(rid).def && bits.second & VIEW_CHANNEL;
    return admitted && (allowed || !denied);
}

// Adds the overrides of the category, except for roles that the channel itself has overrides for.
decltype(Channel::ovr) withCategory(const decltype(Channel::ovr)& own, long long category) {
    auto all = inForce(own);
    const auto& inherited = channelOf(category).ovr;
    all.insert(inherited.begin(), inherited.end());
    return all;
}

// True if everyone can see a channel with these settings.
bool admitsAll(bool isPrivate, const decltype(Channel::ovr)& overrides, long long category) {
    return !isPrivate && std::ranges::none_of(withCategory(overrides, category), [](const auto& entry) {
        return roleOf(entry.first).def && entry.second.second & VIEW_CHANNEL;
    });
}

bool locksMeOut(const Channel& c) {
    return admitsMe(c.gid, c.priv, admitted(c), withCategory(c.ovr, c.parent)) &&
           !admitsMe(c.gid, g_mo.chPriv, g_mo.chRoles, withCategory(g_mo.chOvr, g_mo.chParent));
}

// ---- the dialog ----

void selectTab(int tab) {
    g_mo.tab = tab;
    turnPage();
}

void deleteChannel(long long cid) {
    if (mayManage(cid) && !sendOrToast(Pkt("channel_delete").s("cid", cid))) return; // without the right, only closes
    g_moStack.clear(); // closes the settings below the question, too
    closeModal();
}

void askDelete(long long cid) {
    confirmBox(L"Delete " + isolated(W(channelOf(cid).name)) + L"?", L"This can't be undone." + whatDeletingShows(cid),
               L"Delete", true, false, [cid] { deleteChannel(cid); });
}

void navigation(RECT r, int width, const Channel& c) {
    bool category = c.kind == CH_CATEGORY;
    std::wstring name = (category || c.kind == CH_VOICE ? L"" : L"#") + isolated(W(c.name));
    settingsNav(r, width, {{L"Overview", Ic::Info}, {L"Permissions", Ic::Lock}}, g_mo.tab, selectTab, name.c_str(),
                L"Settings", 18 * g_dpi);
    strokeR(r, 18 * g_dpi, C.border); // the list of tabs has covered a part of the outline
    if (!mayManage(g_mo.target)) return;
    button(
        {r.left + px(10), r.bottom - px(56), r.left + width - px(10), r.bottom - px(16)},
        category ? L"Delete category" : L"Delete channel", BtnKind::Danger, [cid = g_mo.target] { askDelete(cid); },
        Ic::Trash2);
}

void page(PageColumn& col) {
    if (!g_mo.msg.empty()) {
        textOrTip(g_mo.msg, col.row(px(22)), F[FONT_SMALL], ink(RED));
        col.y += px(28);
    }
    (g_mo.tab == TAB_OVERVIEW ? channelOverviewTab : channelPermissionsTab)(col, channelOf(g_mo.target));
}

} // namespace

bool movingShows(const Channel& c, long long category) {
    return !admitsAll(c.priv, c.ovr, c.parent) && admitsAll(c.priv, c.ovr, category);
}

std::wstring whatDeletingShows(long long category) {
    const bool hides = std::ranges::any_of(g_channels, [category](const auto& entry) {
        return entry.second.parent == category && movingShows(entry.second, 0);
    });
    return hides ? L" Everyone will see the channels that only this category hides." : L"";
}

void askToShow(const Channel& c, std::function<void()> change) {
    confirmBox(L"Show " + isolated(W(c.name)) + L" to everyone?",
               L"Only its category hides it. After this change, everyone can read what was written there.", L"Show it",
               true, false, [change] {
                   if (!onlineOrToast()) return;
                   closeModal();
                   change();
               });
}

void openChannelSettings(long long cid) {
    g_settingsMsg.clear();
    openModal(Mo::ChannelSettings);
    g_mo.target = cid;
    fillChannelSettings();
}

bool settleChannelSettings() {
    // With unsaved edits the settings stay open, because I may get the right back soon.
    if (!mayManage(g_mo.target) && !draftDirty(DRAFT)) {
        const bool gone = !g_channels.count(g_mo.target);
        toast(gone ? L"This channel has been deleted" : L"You can't change this channel any more", L"", C.textMuted,
              Ic::Info, 4500);
        return false;
    }
    follow(channelOf(g_mo.target));
    return true;
}

void paintChannelSettings(RECT r) {
    int navWidth = std::min<int>(px(200), (r.right - r.left) / 3);
    int x = r.left + navWidth + px(32), w = r.right - px(32) - x;
    navigation(r, navWidth, channelOf(g_mo.target));
    iconButton({r.right - px(48), r.top + px(16), r.right - px(16), r.top + px(48)}, Ic::X, tryCloseModal, false, 0,
               L"Close", 18);
    txt(g_mo.tab == TAB_OVERVIEW ? L"Overview" : L"Permissions", {x, r.top + px(26), x + w - px(40), r.top + px(56)},
        F[FONT_TITLE], C.text);
    draft(DRAFT, edited, saveChannel, [] {
        g_mo.msg.clear();
        fillChannelSettings();
    });
    paintPane(r, {r.left + navWidth + 1, r.top + px(70), r.right, r.bottom - px(10)}, x, w, g_mo.msg, page);
}

void fillChannelSettings() {
    const Channel& c = g_seen = channelOf(g_mo.target);
    g_mo.chKind = c.kind;
    g_mo.chParent = c.parent;
    g_mo.chSlow = c.slow;
    g_mo.chLimit = c.limit;
    g_mo.chPriv = c.priv;
    g_mo.chRo = c.ro;
    g_mo.chRoles = admitted(c);
    g_mo.chOvr = c.ovr;
    fillField(FIELD_CHANNEL_NAME, c.name);
    fillField(FIELD_CHANNEL_TOPIC, c.topic);
}

void saveChannel() {
    if (!edited()) return;
    g_mo.msg.clear();
    if (!mayManage(g_mo.target)) g_mo.msg = L"You need Manage channels to change this.";
    else if (trim(fstr(FIELD_CHANNEL_NAME)).empty()) g_mo.msg = L"Give it a name.";
    if (!g_mo.msg.empty() || !onlineOrToast()) return;
    const Channel& c = channelOf(g_mo.target);
    std::vector<Pkt> changes; // made before the question below, which takes the place of the draft in g_mo
    if (overviewEdited(c)) changes.push_back(overviewPacket());
    if (overridesEdited(c)) changes.push_back(overridesPacket());
    auto send = [changes] {
        for (const Pkt& change : changes) g_net.send(change);
    };
    repaint();
    const bool hidden = movingShows(c, 0); // by its category alone
    if (hidden && admitsAll(g_mo.chPriv, g_mo.chOvr, g_mo.chParent)) return askToShow(c, send);
    if (!locksMeOut(c)) return send();
    confirmBox(L"Lock yourself out of " + isolated(W(c.name)) + L"?",
               L"None of your roles could see it any more. Only someone else can let you back in.", L"Lock me out",
               true, false, [send] {
                   if (!onlineOrToast()) return;
                   closeModal();
                   send();
               });
}

void channelLabel(PageColumn& col, const std::wstring& text) {
    sectionLabel(col.x, col.y, col.w, text);
    col.y += px(22);
}

void channelNote(PageColumn& col, const std::wstring& text) {
    int height = textHeight(text, F[FONT_CAPTION], col.w);
    txt(text, col.row(height + px(2)), F[FONT_CAPTION], C.textMuted, DT_WORDBREAK);
    col.y += height + px(12);
}
