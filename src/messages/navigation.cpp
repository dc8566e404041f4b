#include "messages/navigation.h"

#include "messages/composer/drafts.h"
#include "messages/view/jumps.h"
#include "messages/view/list.h"
#include "modals/actions.h"
#include "net/session.h"
#include "store/caches.h"
#include "store/messages.h"
#include "store/order.h"
#include "store/pages.h"
#include "store/people.h"
#include "store/records.h"
#include "store/screen.h"
#include "store/unread.h"
#include "ui/ui.h"
#include "voice/calls.h"

long long g_voiceChat = 0;
unsigned g_contentTick = 0;
std::map<long long, long long> g_lastChan;

void selectGuild(long long gid) {
    g_selGuild = gid;
    for (int area : {SCROLL_SIDEBAR, SCROLL_MEMBERS}) g_scroll[area] = g_scrollTo[area] = 0;
    selectChannel(gid ? usualChannel(gid) : 0);
}

void goHome() { selectGuild(0); }

static void show(long long cid) {
    g_voiceChat = 0;
    if (cid != g_selChan)
        for (long long other : {g_selChan, cid}) g_newSince.erase(other); // removes the "NEW" line in both
    g_selChan = cid;
    composerFollows();
    g_scroll[SCROLL_MESSAGES] = g_scrollTo[SCROLL_MESSAGES] = 0;
    g_contentTick = ptick();
    if (g_channels.count(cid)) {
        const Channel channel = channelOf(cid);
        if (channel.kind == CH_DM && !accountExists(channel.peer))
            askProfile(channel.peer, 0); // it was refused, perhaps only for a while
        g_selGuild = channel.gid;
        if (channel.kind == CH_TEXT) g_lastChan[channel.gid] = cid;
        loadNewest(cid);
        if (channel.kind != CH_VOICE) g_focusField = FIELD_COMPOSER;
    }
    startAnim();
    repaint();
}

void selectChannel(long long cid) {
    const int kind = channelOf(cid).kind;
    if (kind == CH_CATEGORY) return;
    if (kind != CH_VOICE) return show(cid);
    leaveOtherCall(cid, [cid] {
        show(cid);
        joinVoice(cid, true); // true: leaveOtherCall() has asked
    });
}

// Doesn't call selectChannel, which would join the room and show it instead of its chat.
void openVoiceChat(long long cid) {
    if (cid != g_selChan) {
        g_scroll[SCROLL_MESSAGES] = g_scrollTo[SCROLL_MESSAGES] = 0;
        g_contentTick = ptick();
    }
    g_selGuild = channelOf(cid).gid;
    g_selChan = g_voiceChat = cid;
    composerFollows();
    loadNewest(cid);
    g_focusField = FIELD_COMPOSER;
    startAnim();
    repaint();
}

void openDm(long long uid, bool call) {
    const long long cid = conversationFor(uid);
    // Joining the call asks for the conversation's id. So requestHistory must not ask for it, too.
    if (cid < 0 && call && friendOf(uid) != "blocked") g_chan[cid] = {.loading = true, .askedAt = GetTickCount()};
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

long long firstChannel(long long gid) {
    for (long long cid : orderedChannels(gid))
        if (channelOf(cid).kind == CH_TEXT) return cid;
    return 0;
}

long long usualChannel(long long gid) {
    long long last = lookUp(g_lastChan, gid);
    return g_channels.count(last) ? last : firstChannel(gid);
}

void requestHistory(long long cid, long long before) {
    ChanState& state = g_chan[cid];
    if (historyOutstanding(state)) return;
    state.loading = true;
    state.askedAt = GetTickCount();
    if (cid < 0) return g_net.send(Pkt("dm_open").s("uid", -cid).s("call", 0)); // asks for the real id
    Pkt ask = Pkt("history").s("cid", cid);
    if (before && before != PRESENT) ask.s("before", before);
    g_net.send(ask);
    startAnim(); // the next frame sets the timeout for the answer, see askForPages
}

int entranceShift() {
    if (g_reducedMotion) return 0;
    float rest = 1 - std::min(1.0f, (ptick() - g_contentTick) / 220.0f);
    if (rest > 0) g_animating = true;
    return int(px(6) * rest * rest * rest * rest);
}
