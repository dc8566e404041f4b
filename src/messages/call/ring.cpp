#include "messages/call/ring.h"

#include "base/sleep.h"
#include "base/text.h"
#include "messages/composer/drafts.h"
#include "messages/navigation.h"
#include "messages/notices.h"
#include "modals/actions.h"
#include "modals/stack.h"
#include "net/session.h"
#include "platform/keyboard.h"
#include "store/caches.h"
#include "store/prefs.h"
#include "store/records.h"
#include "store/screen.h"
#include "ui/ui.h"
#include "voice/audio.h"
#include "voice/calls.h"

long long g_ringFrom = 0;
unsigned g_ringTick = 0;

namespace {

struct Ringing {
    long long cid, from;
    long long since; // steadyMs(), which goes on while the computer sleeps
};
std::vector<Ringing> g_ringing; // the newest is the last

constexpr long long RING_TIMEOUT_MS = 30'000;

// Strangers can't ring before I have accepted their message request.
bool mayRing(const Ringing& call) { return channelOf(call.cid).req != 1 && friendOf(call.from) != "blocked"; }

void show(const Ringing& call) {
    g_ringCid = call.cid;
    g_ringFrom = call.from;
    g_ringTick = ptick();
    closeOverlays(OV_ANCHORED); // a menu would cover the panel's buttons
    if (ringAudible()) {
        g_audio.startPlayback();
        g_audio.chime(CHIME_RING, false);
    }
    SetTimer(g_hwnd, TIMER_RING, 2500, nullptr);
    SetTimer(g_hwnd, TIMER_VOICE, 120, nullptr);
    if (!qv::wantsQuiet()) {
        flashWindow();
        if (!appActive())
            deskToast(wname(call.from), L"Incoming call",
                      (needName(call.from) ? isolated(wname(call.from)) + L" " : L"") + L"is calling you", call.from, 0,
                      call.cid, true, [] { return !appActive(); }); // in the window, the panel shows the call
    }
    startAnim();
    repaint();
}

void hide() {
    std::erase_if(g_desk, [](const DeskToast& d) { return d.call; }); // first, because they point to the overlays
    closeOverlays(OV_CALL);
    KillTimer(g_hwnd, TIMER_RING);
    if (!g_myVoice) g_audio.stopWhenIdle = true; // after the ring sound
    g_ringCid = 0;
    repaint();
}

} // namespace

bool ringAudible() { return !silenced(GAME_RING); }

void reviewRing() {
    std::erase_if(g_ringing, [](const Ringing& call) {
        return call.cid == g_myVoice || steadyMs() - call.since > RING_TIMEOUT_MS || !mayRing(call);
    });
    const Ringing* newest = nullptr;
    for (const Ringing& call : g_ringing)
        if (!entersCall(call.cid)) newest = &call;
    if ((newest ? newest->cid : 0) == g_ringCid) return;
    if (g_ringCid) hide();
    if (newest) show(*newest);
}

static void add(const Ringing& call) {
    std::erase_if(g_ringing, [&](const Ringing& known) { return known.cid == call.cid; });
    g_ringing.push_back(call);
}

void showRing(long long cid, long long from) {
    add({cid, from, steadyMs()});
    reviewRing();
}

void endRing(long long cid) {
    std::erase_if(g_ringing, [cid](const Ringing& call) { return call.cid == cid; });
}

void closeRing() {
    g_ringing.clear();
    reviewRing();
}

void repeatRingSound() {
    reviewRing();
    if (g_ringCid && ringAudible()) g_audio.chime(CHIME_RING, false);
}

void updateCallersAfterReconnect(const std::map<long long, VoiceState>& before) {
    std::erase_if(g_ringing, [](const Ringing& call) { return voiceOf(call.from).cid != call.cid; });
    const VoiceState& me = voiceOf(g_me.id);
    for (const auto& [uid, state] : g_voice) {
        const Channel& c = channelOf(state.cid);
        const VoiceState& known = lookUp(before, uid);
        // Only a new call rings: one from the last connection has rung already, and may have been declined.
        const bool isNewCall = c.kind == CH_DM && c.peer == uid && (known.cid != state.cid || known.jt != state.jt);
        const bool answered = me.cid == state.cid && me.jt >= state.jt; // on another device
        if (const auto waitedMs = joinedAgo(state); isNewCall && !answered && waitedMs)
            add({state.cid, uid, steadyMs() - *waitedMs});
    }
    reviewRing();
}

void answerCall(long long cid) {
    if (!onlineOrToast()) return;                                // the call goes on ringing
    if (g_mo.kind != Mo::None && !holdsWork()) closeAllModals(); // they would cover the call
    leaveOtherCall(cid, [cid] {
        g_selGuild = 0; // there may be no record of the conversation yet
        if (cid != g_selChan) letEditsWait(cid);
        selectChannel(cid);
        joinVoice(cid, true); // true: leaveOtherCall() has asked
    });
    reviewRing();
}

void declineCall(long long cid) {
    g_net.send(Pkt{"call_decline", {}}.s("cid", cid));
    endRing(cid);
    reviewRing();
}
