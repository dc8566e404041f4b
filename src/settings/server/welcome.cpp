// The Welcome tab: the messages when somebody joins or leaves, and the roles that new members get.
#include <ctime>

#include "base/text.h"
#include "modals/actions.h"
#include "modals/follow.h"
#include "modals/stack.h"
#include "net/session.h"
#include "people/roles.h"
#include "settings/server/tabs.h"
#include "store/order.h"
#include "store/permissions.h"
#include "store/records.h"
#include "ui/ink.h"
#include "ui/ui.h"

namespace {

// The two messages differ only in their words and in where they are kept.
struct Greeting {
    // `usual` is used only by the preview. save sends the field as typed, so an empty message is
    // sent empty.
    const wchar_t *title, *text, *usual;
    // Pointers to members let the same code read and write either message: `on` and `cid` point
    // into the draft, `storedOn` into the record.
    bool ModalState::*on;
    long long ModalState::*cid;
    int slot;
    bool Guild::*storedOn;
    Ic arrow;
    COLORREF colour;
};
const Greeting GREETINGS[] = {
    {L"Join messages", L"Post a message when someone joins.", L"Welcome {user} to {server}! You're member #{count}.",
     &ModalState::wlJoinOn, &ModalState::wlJoinCid, FIELD_JOIN_TEXT, &Guild::jon, Ic::ArrowDown, GREEN},
    {L"Leave messages", L"Post a message when someone leaves or is removed.", L"{user} left {server}.",
     &ModalState::wlLeaveOn, &ModalState::wlLeaveCid, FIELD_LEAVE_TEXT, &Guild::lon, Ic::ArrowUp, RED},
};

// ---- the draft ----

std::set<long long> autoRolesOf(const Guild& g) {
    // As a set, order and duplicates don't matter: the ids 7, 3, 3 and 3, 7 compare equal in
    // edited.
    std::vector<long long> ids = csvToIds(g.ar);
    return {ids.begin(), ids.end()};
}

Guild g_seen; // the record to which the draft was last adapted

// Fills the whole draft from the record. g_seen is set along with it, so that followWelcome finds
// no change until the next record comes.
void load(const Guild& g) {
    g_seen = g;
    g_mo.wlReady = true;
    g_mo.wlJoinOn = g.jon;
    g_mo.wlLeaveOn = g.lon;
    g_mo.wlJoinCid = g.jcid;
    g_mo.wlLeaveCid = g.lcid;
    g_mo.wlRoles = autoRolesOf(g);
    fillField(FIELD_JOIN_TEXT, g.jmsg);
    fillField(FIELD_LEAVE_TEXT, g.lmsg);
}

// Compares with the current record, not with g_seen. Flipping a switch twice is therefore no edit,
// and a draft stops being edited once the record has caught up with it. Before load the draft
// holds nothing, so the answer is false.
bool edited(long long gid) {
    const Guild& g = guildOf(gid);
    return g_mo.wlReady && (g_mo.wlJoinOn != g.jon || g_mo.wlLeaveOn != g.lon || g_mo.wlJoinCid != g.jcid ||
                            g_mo.wlLeaveCid != g.lcid || g_mo.wlRoles != autoRolesOf(g) ||
                            fieldDiffers(FIELD_JOIN_TEXT, g.jmsg) || fieldDiffers(FIELD_LEAVE_TEXT, g.lmsg));
}

// If the message has no channel, chooses the first text channel, or it would never be posted.
void giveChannel(long long gid, const Greeting& greeting) {
    // Leaves the choice alone if the message is off or its channel still exists. Without a text
    // channel on the server, the id stays as it was.
    if (!(g_mo.*greeting.on) || g_channels.count(g_mo.*greeting.cid)) return;
    const std::vector<long long> channels = orderedChannels(gid);
    auto first = std::ranges::find_if(channels, [](long long cid) { return channelOf(cid).kind == CH_TEXT; });
    if (first != channels.end()) g_mo.*greeting.cid = *first;
}

// The right is checked before the connection, and both before giveChannel, so a refused save
// leaves the draft untouched.
void save(long long gid) {
    if (!iMay(gid, Perm::ManageServer)) return refuseToSave(rightNeeded(Perm::ManageServer));
    if (!onlineOrToast()) return;
    // The channel may have been deleted since the message was switched on, so the choice is
    // repeated just before sending.
    for (const Greeting& greeting : GREETINGS) giveChannel(gid, greeting);
    // Sends every value, not only the changed ones. The record isn't touched here: the draft
    // counts as edited until guildOf returns the new values.
    g_net.send(Pkt("guild_welcome")
                   .s("gid", gid)
                   .s("ar", idsToCsv(g_mo.wlRoles))
                   .s("jon", g_mo.wlJoinOn ? 1 : 0)
                   .s("jcid", g_mo.wlJoinCid)
                   .s("jmsg", fstr(FIELD_JOIN_TEXT))
                   .s("lon", g_mo.wlLeaveOn ? 1 : 0)
                   .s("lcid", g_mo.wlLeaveCid)
                   .s("lmsg", fstr(FIELD_LEAVE_TEXT)));
}

// ---- the messages ----

void chooseChannel(long long gid, long long ModalState::*chosen, RECT box) {
    // The right may have gone between painting the box and clicking it.
    if (!iMay(gid, Perm::ManageServer)) return;
    std::vector<DdItem> items;
    for (long long cid : orderedChannels(gid))
        if (channelOf(cid).kind == CH_TEXT)
            items.push_back(
                {.label = W(channelOf(cid).name), .icon = Ic::Hash, .action = [chosen, cid] { g_mo.*chosen = cid; }});
    openDropdown(std::move(items), box, box.right - box.left, false, -1);
}

void greetingRows(PageColumn& col, long long gid, const Greeting& greeting) {
    // giveChannel runs right after the switch, so the box below shows a channel at once instead of
    // asking for one.
    switchCard(
        col, greeting.title, greeting.text, g_mo.*greeting.on,
        [gid, &greeting] {                                      // `greeting` is in a static table
            g_mo.*greeting.on ^= iMay(gid, Perm::ManageServer); // no change without the right
            giveChannel(gid, greeting);
        },
        F[FONT_BODY_STRONG]);
    col.y += px(16);
    // Only the rows are hidden. The channel and the text stay in the draft and are still sent by
    // save.
    if (!(g_mo.*greeting.on)) return;

    pageHeading(col, L"Announcement channel");
    // May be 0 or the id of a deleted channel. The box then asks for a choice.
    long long cid = g_mo.*greeting.cid;
    RECT box{col.x, col.y, col.x + std::min(col.w, px(340)), col.y + px(40)};
    selectBox(box, g_channels.count(cid) ? L"# " + isolated(W(channelOf(cid).name)) : L"Choose a channel",
              [=, chosen = greeting.cid](const RECT& r) { chooseChannel(gid, chosen, r); });
    col.y += px(54);
    pageHeading(col, L"Message");
    field(greeting.slot, col.row(px(40)));
    // The height of the field, 40, and a gap of 16.
    col.y += px(56);
}

// ---- auto roles ----

bool mayGive(long long gid, long long rid) {
    return iMay(gid, Perm::ManageServer) && roleOf(rid).pos < topPosOf(gid, g_me.id);
}

void chooseRole(long long gid, RECT anchor) {
    std::vector<DdItem> items = roleChoices(
        gid, [gid](long long rid) { return !g_mo.wlRoles.count(rid) && mayGive(gid, rid); },
        [](long long rid) { g_mo.wlRoles.insert(rid); });
    if (items.empty()) toast(L"No roles to add", L"Create roles on the Roles tab.", C.textMuted, Ic::Tag, 2200);
    else openDropdown(std::move(items), anchor, px(220), false, -1);
}

void autoRoleChip(RECT r, long long rid, bool removable) {
    fillR(r, 8 * g_dpi, C.raised);
    strokeR(r, 8 * g_dpi, C.alt);
    fillCircle(r.left + px(13), r.top + px(15), 4.5f * g_dpi, roleDot(roleOf(rid).color));
    // The text ends 20 before the right edge to make room for the remove button, or 4 without one.
    txt(roleTitle(rid), {r.left + px(24), r.top, r.right - px(removable ? 20 : 4), r.bottom}, F[FONT_SMALL], C.textDim);
    if (removable)
        iconButton(
            {r.right - px(22), r.top + px(6), r.right - px(4), r.top + px(24)}, Ic::X,
            [rid] { g_mo.wlRoles.erase(rid); }, false, 0, L"Remove", 11);
}

void autoRoles(PageColumn& col, long long gid) {
    pageHeading(col, L"Auto roles");
    // Walks the server's roles instead of the draft, so the chips follow the server's order and an
    // id whose role is gone paints nothing.
    std::vector<long long> roles = guildRoles(gid, false);
    ChipFlow flow(col, px(30), px(8));
    for (long long rid : roles) {
        if (!g_mo.wlRoles.count(rid)) continue;
        bool removable = mayGive(gid, rid);
        // The width adds up to 24 before the text, 20 or 4 after it, and 6 to spare, which makes
        // 50 or 34.
        autoRoleChip(flow.next(textSize(F[FONT_SMALL], roleTitle(rid)) + px(removable ? 50 : 34)), rid, removable);
    }
    if (iMay(gid, Perm::ManageServer)) {
        button(
            flow.next(px(78)), L"Add", BtnKind::Neutral, [=](const RECT& r) { chooseRole(gid, r); }, Ic::Plus);
    }
    // The height of a chip, 30, and a gap of 8.
    col.y += px(38);
    pageHint(col,
             roles.empty() ? L"Create a role first on the Roles tab." : L"Given to everyone who joins this server.",
             px(18));
    col.y += px(34);
}

// ---- preview ----

std::wstring filledIn(std::wstring text, long long gid) {
    const std::pair<std::wstring, std::wstring> words[] = {{L"{user}", wname(g_me.id)},
                                                           {L"{server}", W(guildOf(gid).name)},
                                                           {L"{count}", std::to_wstring(membersOf(gid).size())}};
    // The search goes on behind the inserted value, or a name that contains its own placeholder
    // would be replaced forever. In "Welcome {user}" the match is at 8. A name of 6 letters moves
    // the search on to 14.
    for (const auto& [word, value] : words)
        for (size_t at = 0; (at = text.find(word, at)) != std::wstring::npos; at += value.size())
            text.replace(at, word.size(), value);
    return text;
}

void preview(PageColumn& col, long long gid) {
    pageHeading(col, L"Preview");
    card(col.row(px(78)));
    int x = col.x + px(48), y = col.y + px(16);
    for (const Greeting& greeting : GREETINGS) {
        std::wstring typed = ftext(greeting.slot), text = filledIn(typed.empty() ? greeting.usual : typed, gid);
        // The cap keeps the time inside the card. The text starts at 48, so a long one ends at 48
        // + w - 130 + 2 = w - 80, and the time takes w - 72 to w - 12.
        int end = x + std::min(textSize(F[FONT_SMALL], text), col.w - px(130)) + px(2);
        bool on = g_mo.*greeting.on || guildOf(gid).*greeting.storedOn; // posted now, or after Save
        icon(greeting.arrow, col.x + px(16), y + px(2), 16 * g_dpi, ink(greeting.colour));
        textOrTip(text, {x, y, end, y + px(20)}, F[FONT_SMALL], on ? C.text : C.textMuted);
        txt(fmtTime(time(nullptr) * 1000LL, false), {end + px(8), y, end + px(68), y + px(20)}, F[FONT_CAPTION],
            C.textMuted);
        y += px(26);
    }
    col.y += px(96);
}

} // namespace

// Loads the draft when the tab is first open, and from then on adapts it in each frame, whichever
// tab is shown. Right after load, `was` and `now` are equal.
void followWelcome(long long gid) {
    const Guild& now = guildOf(gid);
    if (!g_mo.wlReady && g_mo.tab == SERVER_PAGE_WELCOME) load(now);
    if (!g_mo.wlReady) return;
    // Keeps the old record for the comparisons below and remembers the new one in the same step,
    // so each change is handled once.
    Guild was = std::exchange(g_seen, now);
    followValue(g_mo.wlJoinOn, was.jon, now.jon);
    followValue(g_mo.wlLeaveOn, was.lon, now.lon);
    followChannel(g_mo.wlJoinCid, was.jcid, now.jcid);
    followChannel(g_mo.wlLeaveCid, was.lcid, now.lcid);
    followRoles(g_mo.wlRoles, autoRolesOf(was), autoRolesOf(now));
    followField(FIELD_JOIN_TEXT, was.jmsg, now.jmsg);
    followField(FIELD_LEAVE_TEXT, was.lmsg, now.lmsg);
}

void welcomeTab(PageColumn& col, long long gid) {
    // Without the right no draft is registered, so there is nothing to save. Discarding only
    // clears wlReady: followWelcome then loads the record again before the next frame of this tab.
    if (iMay(gid, Perm::ManageServer))
        draft(
            WELCOME_DRAFT, [gid] { return edited(gid); }, [gid] { save(gid); }, [] { g_mo.wlReady = false; });
    col.w = std::min(col.w, px(720));
    for (const Greeting& greeting : GREETINGS) greetingRows(col, gid, greeting);
    autoRoles(col, gid);
    preview(col, gid);
    col.y += px(20);
}
