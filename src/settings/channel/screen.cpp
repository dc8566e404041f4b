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

using Overrides = decltype(Channel::ovr);

// Leaves out entries that neither allow nor deny anything.
Overrides inForce(Overrides overrides) {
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
bool admitsMe(long long gid, bool isPrivate, const std::set<long long>& roles, const Overrides& overrides) {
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
Overrides withCategory(const Overrides& own, const Overrides& category) {
    Overrides all = inForce(own);
    all.insert(category.begin(), category.end());
    return all;
}

bool locksMeOut(const Channel& c) {
    const Overrides &before = channelOf(c.parent).ovr, &after = channelOf(g_mo.chParent).ovr;
    return admitsMe(c.gid, c.priv, admitted(c), withCategory(c.ovr, before)) &&
           !admitsMe(c.gid, g_mo.chPriv, g_mo.chRoles, withCategory(g_mo.chOvr, after));
}

// True if everyone can see a channel with these settings.
bool admitsAll(bool isPrivate, const Overrides& own, const Overrides& category) {
    return !isPrivate && std::ranges::none_of(withCategory(own, category), [](const auto& entry) {
        return roleOf(entry.first).def && entry.second.second & VIEW_CHANNEL;
    });
}

// True if only its category hides the channel from everyone, and a category with the given overrides would not.
bool showsWith(const Channel& c, const Overrides& category) {
    return !admitsAll(c.priv, c.ovr, channelOf(c.parent).ovr) && admitsAll(c.priv, c.ovr, category);
}

// True if the category hides a channel from everyone, and would not with the given overrides.
bool showsAnyWith(long long category, const Overrides& overrides) {
    return std::ranges::any_of(g_channels, [&](const auto& entry) {
        return entry.second.parent == category && showsWith(entry.second, overrides);
    });
}

// True if saving what is being edited shows a channel that only its category hides. As far as the client knows, a
// channel's override for any permission replaces all that its category says about that role.
bool draftShows(const Channel& c) {
    if (c.kind == CH_CATEGORY) return showsAnyWith(g_mo.target, g_mo.chOvr);
    return showsWith(c, {}) && admitsAll(g_mo.chPriv, g_mo.chOvr, channelOf(g_mo.chParent).ovr);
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

static void askBefore(const std::function<void()>& change, const std::wstring& title, const wchar_t* text,
                      const wchar_t* button) {
    confirmBox(title, text, button, true, false, [change] {
        if (!onlineOrToast()) return;
        closeModal();
        change();
    });
}

bool movingShows(const Channel& c, long long category) { return showsWith(c, channelOf(category).ovr); }

std::wstring whatDeletingShows(long long category) {
    return showsAnyWith(category, {}) ? L" Everyone will see the channels that only this category hides." : L"";
}

void askToShow(const Channel& c, const std::function<void()>& change) {
    const std::wstring name = isolated(W(c.name));
    if (c.kind == CH_CATEGORY)
        return askBefore(
            change, L"Show the channels in " + name + L" to everyone?",
            L"After this change, everyone can read what was written in those that only this category hides.",
            L"Show them");
    askBefore(change, L"Show " + name + L" to everyone?",
              L"Only its category hides it. After this change, everyone can read what was written there.", L"Show it");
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
    const auto send = [cid = g_mo.target] { // after a question, too: others may have changed the channel meanwhile
        if (g_mo.kind != Mo::ChannelSettings || g_mo.target != cid) return;
        const Channel& now = channelOf(cid);
        if (overviewEdited(now)) g_net.send(overviewPacket());
        if (overridesEdited(now)) g_net.send(overridesPacket());
    };
    repaint();
    if (draftShows(c)) return askToShow(c, send);
    if (!locksMeOut(c)) return send();
    askBefore(send, L"Lock yourself out of " + isolated(W(c.name)) + L"?",
              L"None of your roles could see it any more. Only someone else can let you back in.", L"Lock me out");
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
