/*
 * Rings for an incoming call and ends the ringing when it is answered or declined. showRing()
 * notes the conversation in g_ringCid, which closeRing() sets back to 0. answerCall() and
 * declineCall() compare it with the conversation they are given, so that a different one rings on.
 */
#include "voice/ring.h"

#include "base/text.h"
#include "messages/notices.h"
#include "modals/stack.h"
#include "net/session.h"
#include "servers/actions.h"
#include "servers/navigation.h"
#include "store/prefs.h"
#include "ui/ui.h"
#include "voice/audio.h"
#include "voice/calls.h"

long long g_ringCid = 0, g_ringFrom = 0;
unsigned g_ringTick = 0;

bool ringAudible() { return !silenced(GAME_RING); }

void showRing(long long cid, long long from) {
    g_ringCid = cid;
    g_ringFrom = from;
    g_ringTick = ptick();
    closeOverlays(OV_ANCHORED); // a menu would lie over the panel's buttons
    if (ringAudible()) {
        g_audio.startPlayback();
        g_audio.chime(CHIME_RING, false);
    }
    SetTimer(g_hwnd, TIMER_RING, 2500, nullptr);
    SetTimer(g_hwnd, TIMER_VOICE, 120, nullptr);
    flashWindow();
    if (!appActive())
        deskToast(wname(from), L"Incoming call", isolated(wname(from)) + L" is calling you", from, 0, cid, true,
                  [] { return !appActive(); }); // there it has a panel of its own
    startAnim();
    repaint();
}

void closeRing() {
    std::erase_if(g_desk, [](const DeskToast& d) { return d.call; }); // the records go before their windows
    closeOverlays(OV_CALL);
    KillTimer(g_hwnd, TIMER_RING);
    // Playback that showRing() started may end once it is idle, but not during a voice call, which
    // still needs it.
    if (!g_myVoice) g_audio.stopWhenIdle = true;
    g_ringCid = 0;
    repaint();
}

void answerCall(long long cid) {
    if (!onlineOrToast()) return; // it rings on
    if (cid == g_ringCid) closeRing();
    // A modal that holds work stays open, and the call is joined beneath it.
    if (g_mo.kind != Mo::None && !holdsWork()) closeAllModals(); // the call would begin under them
    g_selGuild = 0;
    selectChannel(cid);
    joinVoice(cid, false);
}

void declineCall(long long cid) {
    g_net.send(Pkt{"call_decline", {}}.s("cid", cid));
    if (cid == g_ringCid) closeRing();
}
