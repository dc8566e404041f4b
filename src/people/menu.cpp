#include "base/text.h"
#include "messages/composer/upload.h"
#include "messages/navigation.h"
#include "modals/actions.h"
#include "modals/asked.h"
#include "modals/stack.h"
#include "modals/unanswered.h"
#include "net/session.h"
#include "people/card.h"
#include "people/roles.h"
#include "store/caches.h"
#include "store/clock.h"
#include "store/people.h"
#include "store/permissions.h"
#include "store/prefs.h"
#include "store/records.h"
#include "ui/ui.h"
#include "ui/writing.h"
#include "voice/audio.h"

namespace {

typedef std::vector<MenuItem> Rows;

void send(const char* type, long long uid) { sendOrToast(Pkt(type).s("uid", uid)); }

void addFriend(long long uid) { sendOrToast(Pkt("friend_add").s("username", U(usernameOf(uid)))); }

void friendRow(Rows& rows, long long uid) {
    const std::string& state = friendOf(uid);
    if (!accountExists(uid) && state != "friend") return; // a deleted account can only be removed
    if (state.empty() && !usernameOf(uid).empty())
        rows.push_back(MI(L"Add friend", Ic::UserPlus, [uid] { addFriend(uid); }));
    else if (state == "friend") rows.push_back(MI(L"Remove friend", Ic::X, [uid] { send("friend_remove", uid); }));
    else if (state == "incoming")
        rows.push_back(MI(L"Accept friend request", Ic::UserPlus, [uid] { send("friend_accept", uid); }));
}

// ---- how I hear this person ----

void toggleLocalMute(long long uid) {
    repaint(); // the person's picture shows a mark
    std::lock_guard lock(g_audio.m);
    if (!g_audio.localMute.erase(uid)) g_audio.localMute.insert(uid);
}

float localVolume(long long uid) {
    std::lock_guard lock(g_audio.m);
    auto gain = g_audio.gains.find(uid);
    return gain == g_audio.gains.end() ? 0.5f : gain->second / 2; // the middle of the slider is 100 %
}

void setLocalVolume(long long uid, float value) {
    repaint();
    float gain = value < 0.02f ? 0 : value * 2;
    std::lock_guard lock(g_audio.m);
    g_audio.gains[uid] = fabsf(gain - 1) < 0.04f ? 1 : gain; // 0 and 100 % have a wider range, to be easy to choose
}

void soundRows(Rows& rows, long long uid) {
    bool muted;
    {
        std::lock_guard lock(g_audio.m);
        muted = g_audio.localMute.count(uid) > 0;
    }
    rows.push_back(MI(muted ? L"Unmute for me" : L"Mute for me", Ic::MicOff, [uid] { toggleLocalMute(uid); }));
    MenuItem volume = MI(L"Volume for me", Ic::Volume2);
    volume.slider = true;
    volume.get = [uid] { return localVolume(uid); };
    volume.set = [uid](float value) { setLocalVolume(uid, value); };
    rows.push_back(volume);
}

// ---- roles ----

void roleRows(Rows& rows, long long gid, long long uid) {
    auto roles = guildRoles(gid, false); // without the role that everybody has
    const long long rank = topPosOf(gid, g_me.id);
    std::erase_if(roles, [rank](long long rid) { return roleOf(rid).pos >= rank; }); // I can only give lower ones
    if (roles.empty()) return;
    rows.push_back(menuSeparator());
    rows.push_back(menuHeader(L"Roles"));
    const auto holds = [=](long long rid) { return std::ranges::count(heldRoles(gid, uid), rid) > 0; };
    for (long long rid : roles) {
        const Role& role = roleOf(rid);
        MenuItem row = MI(W(role.name), Ic::None, [=] { changeRole(gid, uid, rid, !holds(rid)); });
        row.check = row.keepOpen = true;
        row.get = [=] { return holds(rid); };
        row.dotColour = role.color ? fromRgb(int(role.color)) : C.textMuted;
        row.group = 1; // the roles scroll if they are many
        rows.push_back(row);
    }
}

// ---- moderation ----

void voiceRows(Rows& rows, long long uid) {
    auto state = g_voice.find(uid);
    if (state == g_voice.end()) return;
    const Channel& room = channelOf(state->second.cid);
    const long long gid = room.gid; // may be another server than the menu's
    if (!moderates(room, Perm::MuteMembers) || topPosOf(gid, uid) >= topPosOf(gid, g_me.id)) return;
    bool muted = state->second.smute;
    rows.push_back(menuSeparator());
    rows.push_back(menuHeader(L"Moderation"));
    rows.push_back(MI(muted ? L"Server unmute" : L"Server mute", muted ? Ic::Mic : Ic::MicOff,
                      [uid, muted] { sendOrToast(Pkt("server_mute").s("uid", uid).s("on", muted ? 0 : 1)); }));
    rows.push_back(MI(
        L"Disconnect from voice", Ic::PhoneOff, [uid] { send("voice_kick", uid); }, true));
}

void removeMute(long long gid, long long uid) {
    sendOrToast(Pkt("member_mute").s("gid", gid).s("uid", uid).s("dur", 0));
}

void unban(long long gid, long long uid) {
    if (!sendOrToast(Pkt("unban").s("gid", gid).s("uid", uid))) return;
    whenDone([name = wname(uid)] { toast(L"Unbanned " + isolated(name), L"", GREEN, Ic::Check, 3000); });
}

void moderationRows(Rows& rows, long long gid, long long uid) {
    if (topPosOf(gid, uid) >= topPosOf(gid, g_me.id)) return;
    long long rights = permsOf(gid, g_me.id);
    bool known = accountExists(uid), mayMute = known && rights & Perm::MuteMembers;
    bool mayKick = rights & Perm::Kick, mayBan = rights & Perm::Ban;
    const Member& member = memberOf(gid, uid);
    bool muted = member.mu > serviceNow(), banned = member.lk, mayRemove = mayKick || mayBan;
    std::wstring name = wname(uid);

    Rows own; // get a separator before them: right after the roles they would look like roles
    if (mayMute && muted) own.push_back(MI(L"Remove mute", Ic::Mic, [=] { removeMute(gid, uid); }));
    // Those who can kick or ban are not offered to mute a member who is banned already.
    if (mayMute && !muted && !(banned && mayRemove))
        own.push_back(MI(
            L"Mute " + isolated(name), Ic::MicOff, [=] { openModeration(gid, uid, ModAction::Mute); }, true));
    if (mayKick && !banned)
        own.push_back(MI(
            L"Kick " + isolated(name), Ic::DoorOpen, [=] { openModeration(gid, uid, ModAction::Kick); }, true));
    if (mayBan && banned) own.push_back(MI(L"Unban " + isolated(name), Ic::Hammer, [=] { unban(gid, uid); }));
    if (mayBan && !banned && known)
        own.push_back(MI(
            L"Ban " + isolated(name), Ic::Hammer, [=] { openModeration(gid, uid, ModAction::Ban); }, true));
    if (own.empty()) return;
    rows.push_back(menuSeparator());
    rows.insert(rows.end(), own.begin(), own.end());
}

void askTransfer(long long gid, long long uid) {
    confirmBox(L"Transfer ownership?", isolated(wname(uid)) + L" becomes the owner. Only they can transfer it back.",
               L"Transfer", true, false, [gid, uid] {
                   std::string code = codeIn(FIELD_DIALOG_CODE);
                   g_net.send(Pkt("transfer").s("gid", gid).s("uid", uid).s("code", code));
                   expectOutcome([gid, uid] { return guildOf(gid).owner == uid; });
               });
    g_mo.needCode = true;
    g_mo.codeAction = "transfer";
}

// ---- blocking and reporting ----

void askBlock(long long uid) {
    confirmBox(L"Block " + isolated(wname(uid)) + L"?", L"They won't be able to message you or send friend requests.",
               L"Block", true, false, [uid] {
                   if (!sendOrToast(Pkt("block").s("uid", uid))) return;
                   if (lastingId(g_up.text.cid) == -uid) uploadCancel();
                   sawNoPage(-uid); // returns texts that wait for the id of a new conversation with this person
                   closeModal();
               });
}

void reportUser(long long uid) {
    std::wstring name = wname(uid), subject = name;
    if (const std::wstring username = usernameOf(uid); !username.empty()) subject += L" (@" + isolated(username) + L")";
    openReport("account", uid, uid, L"Report " + isolated(name), subject);
}

void blockAndReportRows(Rows& rows, long long uid) {
    const bool known = accountExists(uid), blocked = friendOf(uid) == "blocked";
    if (known || blocked) rows.push_back(menuSeparator());
    if (blocked) rows.push_back(MI(L"Unblock", Ic::Ban, [uid] { send("friend_remove", uid); }));
    if (!known) return;
    if (!blocked)
        rows.push_back(MI(
            L"Block", Ic::Ban, [uid] { askBlock(uid); }, true));
    std::wstring name = wname(uid);
    rows.push_back(MI(
        L"Report " + (name.size() <= 16 ? isolated(name) : L"account"), Ic::Flag, [uid] { reportUser(uid); }, true));
}

} // namespace

void copyIdItem(std::vector<MenuItem>& rows, const std::wstring& what, long long id) {
    if (id && g_prefs.dev) rows.push_back(MI(L"Copy " + what + L" ID", Ic::CodeXml, [id] { copyId(id); }));
}

void showProfile(long long uid, long long gid) {
    POINT p;
    GetCursorPos(&p);
    openProfileCard(uid, gid, {p.x, p.y, p.x, p.y});
}

void memberMenu(long long gid, long long uid) {
    bool me = uid == g_me.id, known = accountExists(uid);
    if (!g_users.count(uid)) needProfile(uid, gid); // the dialogs show the name
    Rows rows{MI(L"Profile", Ic::User, [=] { showProfile(uid, gid); })};
    if (!me && (known || conversationWith(uid)))
        rows.push_back(MI(L"Message", Ic::MessageSquare, [uid] { openDm(uid, false); }));
    if (!me && known) rows.push_back(MI(L"Call", Ic::Phone, [uid] { openDm(uid, true); }));
    if (!usernameOf(uid).empty())
        rows.push_back(MI(L"Copy username", Ic::Copy, [uid] { copyAndSay(usernameOf(uid)); }));
    if (!me) {
        if (known) rows.push_back(menuSeparator());
        friendRow(rows, uid);
        if (known || g_voice.count(uid)) soundRows(rows, uid);
    }
    if (gid && known && permsOf(gid, g_me.id) & Perm::ManageRoles) roleRows(rows, gid, uid);
    if (!me) {
        voiceRows(rows, uid);
        if (gid) moderationRows(rows, gid, uid);
        if (gid && known && myRoleOwner(gid) == 2 && !memberOf(gid, uid).lk) // mine, and the member is not banned
            rows.push_back(MI(L"Transfer ownership", Ic::Crown, [=] { askTransfer(gid, uid); }));
        blockAndReportRows(rows, uid);
    }
    copyIdItem(rows, L"user", uid);
    POINT at;
    GetCursorPos(&at);
    openMenu(std::move(rows), at);
}
