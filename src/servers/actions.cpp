#include "servers/actions.h"

#include "base/text.h"
#include "messages/composer/drafts.h"
#include "modals/requests.h"
#include "modals/stack.h"
#include "net/session.h"
#include "servers/navigation.h"
#include "servers/person.h"
#include "settings/channel/tabs.h"
#include "settings/server/answers.h"
#include "settings/server/tabs.h"
#include "settings/settings.h"
#include "store/caches.h"
#include "store/pages.h"
#include "store/people.h"
#include "store/records.h"
#include "store/unread.h"
#include "ui/ui.h"
#include "voice/calls.h"

std::map<long long, std::wstring> g_cardTexts;

bool onlineOrToast() {
    if (g_net.answers()) return true;
    if (!g_net.hold) g_net.retryNow(); // hold: the user distrusts the server. Else the network may be back
    toast(L"Not sent", RECONNECTING, AMBER, Ic::Info, 4500);
    return false;
}

bool sendOrToast(const Pkt& p) {
    const bool online = onlineOrToast();
    if (online) g_net.send(p);
    return online;
}

void confirmRequest(const std::wstring& title, const std::wstring& text, const std::wstring& button, bool danger,
                    const Pkt& request) {
    confirmBox(title, text, button, danger, false, [request] {
        if (sendOrToast(request)) closeModal();
    });
}

// ---- dialogs with their state filled in ----

void openUserSettings() { openModal(Mo::Settings); }

void openOwnProfile() {
    g_settingsTab = PAGE_PROFILE;
    openUserSettings();
}

void openFullProfile(long long uid, long long gid) {
    openModal(Mo::Profile);
    g_mo.uid = uid;
    g_mo.target = gid;
    if (uid != g_me.id && !profileOf(uid).loaded) askProfile(uid, gid);
}

void openServerSettings(long long gid, int tab) {
    g_settingsMsg.clear();
    openModal(Mo::ServerSettings);
    g_mo.target = gid;
    g_mo.tab = tab;
    fillOverview(gid);
    openServerList();
}

void openChannelSettings(long long cid) {
    g_settingsMsg.clear();
    openModal(Mo::ChannelSettings);
    g_mo.target = cid;
    fillChannelSettings();
}

void openCreateChannel(long long gid, int kind, long long parent) {
    openModal(Mo::CreateChannel);
    g_mo.target = gid;
    g_mo.newKind = kind;
    g_mo.newParent = parent;
}

void openReport(const std::string& kind, long long id, long long uid, const std::wstring& title,
                const std::wstring& subject) {
    std::wstring t = title, s = subject; // copies, because they may belong to the dialog that goes on hold
    openSubModal(Mo::Report);
    g_mo.reportKind = kind;
    g_mo.target = id;
    g_mo.uid = uid;
    g_mo.title = t;
    g_mo.reportSubject = s;
}

void openModeration(long long gid, long long uid, int action) {
    openSubModal(Mo::Moderation); // the list of members comes back afterwards
    g_mo.target = gid;
    g_mo.uid = uid;
    g_mo.action = action;
    g_mo.seconds = action == ModAction::Mute ? 3600 : 0; // suggests one hour
    g_focusField = FIELD_DIALOG;
}

// ---- conversations ----

long long conversationWith(long long uid) {
    for (auto& [cid, c] : g_channels)
        if (c.kind == CH_DM && c.peer == uid) return cid;
    return 0;
}

long long conversationFor(long long uid) {
    if (const long long cid = conversationWith(uid)) return cid;
    g_channels[-uid] = {.peer = uid, .kind = CH_DM};
    return -uid;
}

long long lastingId(long long cid) {
    const long long peer = channelOf(cid).peer;
    return peer ? -peer : cid;
}

void openDm(long long uid, bool call) {
    const long long cid = conversationFor(uid);
    // Joining the call asks for the conversation's id. So requestHistory must not ask for it, too.
    if (cid < 0 && call) g_chan[cid] = {.loading = true, .askedAt = GetTickCount()};
    if (cid != g_selChan) letEditsWait(cid); // the user wants to write something new
    selectChannel(cid);
    // Takes back closeDm() for the service, too.
    if (std::exchange(g_channels[cid].hidden, false)) sendOrToast(Pkt("dm_open").s("uid", uid).s("call", 0));
    if (call && accountExists(uid)) joinVoice(cid, false);
}

void closeDm(long long cid) {
    if (!onlineOrToast()) return;                           // it would return with the next connection
    readUpTo(cid, newestIn(cid));                           // otherwise unread messages would bring it back
    if (cid > 0) g_net.send(Pkt("dm_close").s("cid", cid)); // without a real id it is only here
    auto found = g_channels.find(cid);
    if (found != g_channels.end()) found->second.hidden = true;
    if (cid == g_selChan) selectChannel(0);
    repaint();
}

void answerMessageRequest(long long cid, bool accept) {
    const bool sent = sendOrToast(Pkt("dm_request").s("cid", cid).s("accept", accept ? 1 : 0));
    if (sent && accept && g_channels.count(cid)) g_channels[cid].req = 0; // so that the user can write immediately
    if (sent && !accept && cid == g_selChan) selectChannel(0);
}

// ---- roles ----

void changeRole(long long gid, long long uid, long long rid, bool on) {
    auto change = [=] {
        if (!membersOf(gid).count(uid) || !onlineOrToast()) return;
        auto stored = [gid, uid] {
            return Pkt("member_roles").s("gid", gid).s("uid", uid).s("rids", idsToCsv(memberOf(gid, uid).roles));
        };
        Pkt roles = latest(stored());
        sendWhole(stored, roles.s("rids", withId(roles.g("rids"), rid, on)));
    };
    uid == g_me.id && !on ? confirmLosingRights(gid, rid, 0, change) : change(); // 0: the role gives me none then
}
