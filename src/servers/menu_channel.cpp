/*
 * Builds the menu rows for a category, a conversation or an ordinary channel. channelMenu() looks
 * up the record, works out the rights and picks one of three row builders by the channel's kind;
 * they share the helpers for reading, moving, deleting and copying the id. The rows hold lambdas
 * that run on a later click, when the record may have changed or gone, so they capture ids, flags
 * and copies of text rather than a reference to it. A click then changes a local set, opens a
 * dialog or sends a packet.
 */
#include "base/text.h"
#include "messages/navigation.h"
#include "modals/actions.h"
#include "people/card.h"
#include "servers/menus.h"
#include "servers/sidebar.h"
#include "settings/settings.h"
#include "store/people.h"
#include "store/permissions.h"
#include "store/prefs.h"
#include "store/records.h"
#include "store/unread.h"
#include "ui/ui.h"
#include "voice/calls.h"

namespace {

typedef std::vector<MenuItem> Rows;

void toggleChannelMute(long long cid) {
    // erase() returns the number of entries it removed. 0 means the channel was not muted, so it
    // is inserted; 1 means it was, and the erasing has already unmuted it.
    if (!g_prefs.mchans.erase(cid)) g_prefs.mchans.insert(cid);
    savePrefs();
}

void fold(long long cid, bool folded) {
    if (folded) g_collapsed.insert(cid);
    else g_collapsed.erase(cid);
}

// Only sends the request, with dir -1 for up and 1 for down; the local records are not reordered
// here.
void moveChannel(long long cid, int dir) { sendOrToast(Pkt("channel_move").s("cid", cid).s("dir", dir)); }

void askDeleteChannel(long long cid, const std::wstring& name, bool category) {
    // A category is itself a channel record, so both cases send the same channel_delete packet.
    // Only the wording differs, because the channels inside a category outlive it.
    const std::wstring text = category ? L"Channels inside it stay, just without a category." + whatDeletingShows(cid)
                                       : L"All messages and files in this channel will be deleted for everyone.";
    confirmRequest(L"Delete " + isolated(name) + L"?", text, category ? L"Delete category" : L"Delete channel", true,
                   Pkt("channel_delete").s("cid", cid));
}

void moveAndDeleteRows(Rows& rows, long long cid, const std::wstring& name, bool category) {
    rows.push_back(MI(L"Move up", Ic::ArrowUp, [cid] { moveChannel(cid, -1); }));
    rows.push_back(MI(L"Move down", Ic::ArrowDown, [cid] { moveChannel(cid, 1); }));
    rows.push_back(menuSeparator());
    rows.push_back(MI(
        category ? L"Delete category" : L"Delete channel", Ic::Trash2, [=] { askDeleteChannel(cid, name, category); },
        true));
}

void readRows(Rows& rows, long long cid) {
    rows.push_back(MI(L"Mark as read", Ic::Check, [cid] { hideMarks(cid); }));
    rows.push_back(MI(g_prefs.mchans.count(cid) ? L"Unmute channel" : L"Mute channel", Ic::BellOff,
                      [cid] { toggleChannelMute(cid); }));
}

void categoryRows(Rows& rows, long long cid, const Channel& c, bool manage) {
    // Read once when the menu is built, so that the label and the action agree: a row that says
    // "Expand" always unfolds, even if the state has changed meanwhile.
    bool folded = g_collapsed.count(cid) > 0;
    rows.push_back(
        MI(folded ? L"Expand category" : L"Collapse category", Ic::ChevronDown, [cid, folded] { fold(cid, !folded); }));
    if (manage) {
        long long gid = c.gid;
        // The category becomes the parent of the new channel. The row of the same name in
        // channelRows() passes the channel's own parent instead, which makes the new one a
        // sibling.
        rows.push_back(MI(L"Create channel here", Ic::Plus, [=] { openCreateChannel(gid, CH_TEXT, cid); }));
        rows.push_back(MI(L"Edit category", Ic::Pencil, [cid] { openChannelSettings(cid); }));
        moveAndDeleteRows(rows, cid, W(c.name), true);
    }
    copyIdItem(rows, L"category", cid);
}

void conversationRows(Rows& rows, long long cid, long long peer) {
    readRows(rows, cid);
    rows.push_back(MI(L"Close DM", Ic::X, [peer] { closeDm(conversationWith(peer)); })); // its id may have changed
    rows.push_back(MI(L"Profile", Ic::User, [peer] { showProfile(peer, 0); }));
    if (accountExists(peer)) rows.push_back(MI(L"Call", Ic::Phone, [peer] { openDm(peer, true); }));
}

void channelRows(Rows& rows, long long cid, const Channel& c, bool manage, bool invite) {
    long long gid = c.gid, parent = c.parent;
    std::wstring name = W(c.name);
    // A voice channel gets a single row to join or leave in place of the rows for reading and
    // muting.
    if (c.kind != CH_VOICE) readRows(rows, cid);
    else if (g_myVoice == cid) rows.push_back(MI(L"Disconnect", Ic::PhoneOff, leaveVoice, true));
    else rows.push_back(MI(L"Join voice", Ic::Volume1, [cid] { selectChannel(cid); }));
    if (manage) rows.push_back(MI(L"Edit channel", Ic::Settings, [cid] { openChannelSettings(cid); }));
    rows.push_back(MI(L"Copy channel name", Ic::Copy, [name] { copyAndSay(name); }));
    if (manage) rows.push_back(MI(L"Create channel here", Ic::Plus, [=] { openCreateChannel(gid, CH_TEXT, parent); }));
    if (invite)
        rows.push_back(MI(L"Invite people", Ic::UserPlus, [gid] { sendOrToast(Pkt("invite_create").s("gid", gid)); }));
    if (manage) moveAndDeleteRows(rows, cid, name, false);
    copyIdItem(rows, L"channel", cid);
}

} // namespace

void channelMenu(long long cid) {
    auto found = g_channels.find(cid);
    if (found == g_channels.end()) return;
    const Channel& c = found->second;
    // With gid 0 there is no server to hold rights in, so 0 hides the rows that depend on one.
    long long rights = c.gid ? permsOf(c.gid, g_me.id) : 0;
    bool manage = rights & Perm::ManageChannels;
    Rows rows;
    if (c.kind == CH_CATEGORY) categoryRows(rows, cid, c, manage);
    else if (c.kind == CH_DM) conversationRows(rows, cid, c.peer);
    else channelRows(rows, cid, c, manage, rights & Perm::CreateInvites);
    POINT at;
    GetCursorPos(&at);
    openMenu(std::move(rows), at);
}
