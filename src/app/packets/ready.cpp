// "ready": everything that the account can see, after a sign-in and after each lost connection. It replaces the
// records, and the window shows the same place as before.
#include "app/packets/dispatcher.h"

#include "app/unfinished.h"
#include "auth/screens.h"
#include "base/diskwork.h"
#include "base/text.h"
#include "messages/call/ring.h"
#include "messages/composer/drafts.h"
#include "messages/composer/upload.h"
#include "messages/navigation.h"
#include "messages/notices.h"
#include "messages/view/jumps.h"
#include "messages/view/list.h"
#include "modals/invitelink.h"
#include "modals/stack.h"
#include "net/session.h"
#include "people/presence.h"
#include "store/account.h"
#include "store/order.h"
#include "store/records.h"
#include "store/screen.h"
#include "ui/ui.h"
#include "voice/calls.h"

// Messages in view stay until they are loaded again. But if a text is pending, the newest messages are loaded first,
// because they tell whether it was posted.
static void replaceRecords(const Pkt& p) {
    const bool keepsView = g_scr == Scr::Main && !(waitsInOutbox(g_selChan) && messageInView(g_selChan));
    ChanState kept = keepsView ? keptInView(g_selChan) : ChanState{};
    resetData();
    g_syncing = true;
    for (const Rec& rec : p.records) applyRec(rec);
    g_syncing = false;
    if (!kept.renewBefore || !g_channels.count(g_selChan)) return;
    requestHistory(g_selChan, (g_chan[g_selChan] = std::move(kept)).renewBefore);
}

// `returns`: the main window has been open before, so the home view may be what the user had chosen.
static void restoreSelection(long long gid, long long cid, bool returns) {
    bool known = g_channels.count(cid) && channelOf(cid).kind != CH_VOICE; // selecting a voice channel joins it
    std::vector<long long> guilds = orderedGuilds();
    if (cid && cid == g_voiceChat && g_channels.count(cid)) return openVoiceChat(cid);
    if (g_guilds.count(gid)) {
        g_selGuild = gid;
        selectChannel(known ? cid : firstChannel(gid));
    } else if (known || (returns && !gid)) {
        g_selGuild = 0;
        selectChannel(known ? cid : 0);
    } else {
        selectGuild(guilds.empty() ? 0 : guilds.front());
    }
}

bool sendCrashReport() {
    constexpr size_t LONGEST = 500;
    std::wstring path = appDir() + L"\\crash.txt";
    std::string text;
    if (g_net.state != NET_UP || !readFile(path, text) || text.empty()) return false;
    g_net.send(Pkt{"crash_report", {}}.s("text", text.substr(0, LONGEST)));
    DeleteFileW(path.c_str());
    return true;
}

void onReady(const Pkt& p) {
    if (!g_me.id) return; // the user has signed out since
    onDisk(sendCrashReport);
    if (g_tosNeed && g_mo.kind == Mo::None) {
        openModal(Mo::Terms);
        g_mo.required = true;
    }

    long long gid = g_selGuild, cid = g_selChan;
    const bool reconnected = g_scr == Scr::Main, returns = reconnected || !g_guilds.empty(); // also after maintenance
    int focus = g_focusField;
    long long inView = reconnected ? messageInView(cid) : 0;
    const auto inCalls = g_voice;
    const auto channels = g_channels;
    replaceRecords(p);
    for (const auto& [id, c] : channels)
        if (id < 0 && !conversationWith(c.peer)) g_channels[id] = c; // begun here, and still without a real id
    if (cid < 0) cid = conversationWith(-cid);
    applyTheme(); // custom colours belong to Quor+
    goScreen(Scr::Main);
    g_inviteDue = true;
    resumeStatus();

    unsentSignedIn();
    const bool first = std::exchange(g_recordsOutdated, false); // not a second "ready" on one connection
    if (first) outboxConnected();
    bool inRoom = cid && cid == g_myVoice && !g_voiceChat && channelOf(cid).kind == CH_VOICE;
    const bool keepsView = chanStateOf(cid).renewBefore;
    // If the window shows the room of my call, that stays open.
    if (!inRoom && !keepsView) restoreSelection(gid, cid, returns);
    workOutbox();
    fetchUnfinished();
    if (inView && !keepsView && g_selChan == cid) jumpTo(cid, inView);
    if (reconnected) g_focusField = focus; // the user goes on typing in the same field
    returnToCall();
    updateCallersAfterReconnect(inCalls);
    askForMissed(!reconnected);
    if (first) uploadResume();
    resumeRequests();
    invalidateCards();
}
