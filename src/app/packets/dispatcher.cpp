#include "app/packets/dispatcher.h"

#include "app/shell.h"
#include "auth/screens.h"
#include "messages/composer/gifpanel.h"
#include "messages/composer/upload.h"
#include "messages/view/chat.h"
#include "messages/view/pins.h"
#include "messages/view/search.h"
#include "modals/ad.h"
#include "modals/asked.h"
#include "modals/unanswered.h"
#include "net/session.h"
#include "plugins/plugins.h"
#include "servers/actions.h"
#include "servers/navigation.h"
#include "settings/server/answers.h"
#include "store/caches.h"
#include "store/changes.h"
#include "ui/press.h"
#include "voice/calls.h"

// Where the next key goes.
static auto listener() { return std::tuple(GetFocus(), g_mo.id, g_selChan); }

void onPacket(Pkt& p) {
    const Answering answering(p);
    const auto before = listener();
    wasWished() ? asAwaited() : byOthers();
    if (p.type == "ok" || p.type == "error") {
        changeAnswered(p.g("ctx"), p.type == "ok");
        onReply(p);
    } else if (p.type.starts_with("pl_")) {
        plOnPacket(p);
    } else {
        // The busiest families first. What none of them knows is ignored.
        (void)(onMessagePacket(p) || onRecordPacket(p) || onVoicePacket(p) || onCachePacket(p) || onNoticePacket(p) ||
               onAccountPacket(p));
        settleChanges();
    }
    reviewCall();
    if (listener() != before) keyboardMoved();
}

// ---- after a lost connection ----

void stopWaiting() {
    if (g_busy) g_formErr = ANSWER_LOST;
    g_busy = g_ad.claiming = false;
    dialogsLostConnection();
    plStopWaiting();
}

static void resumeDownloads() {
    for (const auto& [fid, dl] : g_dl)
        if (dl.state == DL_LOADING && !dl.decoding) askForChunk(fid, dl.received);
}

// The popups wait for these answers. A channel that is gone has nothing to show.
static void resumePanels() {
    if (g_pinsCid && !g_pinsLoaded) {
        if (g_channels.count(g_pinsCid)) g_net.send(Pkt{"pins_get", {}}.s("cid", g_pinsCid));
        else g_pinsLoaded = true;
    }
    if (g_searchCid && !g_searchLoaded) {
        if (g_channels.count(g_searchCid)) g_net.send(Pkt{"msg_search", {}}.s("cid", g_searchCid).s("q", g_searchQ));
        else g_searchLoaded = true;
    }
    if (g_gifLoading) g_net.send(Pkt{"gif_search", {}}.s("q", g_gifQuery));
}

void resumeRequests() {
    resumeDownloads();
    resumePanels();
    reloadServerList();
    for (auto& [code, invite] : g_invites)
        if (invite.state == 1) invite.state = 0; // its card asks in its next frame
    for (const auto& [uid, text] : g_pendingDm) g_net.send(Pkt{"dm_open", {}}.s("uid", uid).s("call", "0"));
    withdraw("dm_open"); // the text leaves; by now the writer is busy elsewhere
    g_dmProfileAsked.clear();
    dialogsGotRecords();
    plResume();

    resumeSmallUploads();
    uploadFail(L"The connection was lost."); // a message's files go back to the composer
}
