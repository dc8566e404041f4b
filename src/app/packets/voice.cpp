// Packets about the voice channel that I am in, incoming calls, and shared screens.
#include "app/packets/dispatcher.h"

#include "base/text.h"
#include "messages/call/ring.h"
#include "messages/notices.h"
#include "net/session.h"
#include "store/prefs.h"
#include "store/records.h"
#include "store/screen.h"
#include "ui/ui.h"
#include "voice/audio.h"
#include "voice/calls.h"
#include "voice/share.h"

static void startTransport(const std::string& token, const std::string& key) {
    if (token.empty()) { // voice travels inside the session
        g_udpv.stop();
        return;
    }
    sockaddr_storage address;
    socklen_t length = g_net.peer(address);
    g_udpv.start(address, length, token, key);
}

// The answer to voice_join. After a lost connection it comes again for the room that I am in.
static void onVoiceOk(const Pkt& p) {
    long long cid = toI(p.g("cid"));
    const long long before = g_myVoice;
    const bool comesBack = !insideCall();
    if (!enterRoom(cid)) return;
    for (size_t i = 1; i < p.records.size(); i++) applyRec(p.records[i]); // record 0 has the packet's own fields
    const VoiceState me = voiceOf(g_me.id);
    // Immediately, because the microphone may be open already. If `stream` is missing, I may share my screen.
    setCallRights(p.g("speak") == "1", p.g("stream") != "0");
    if (me.cid == cid && (me.mute != g_prefs.mute || me.deaf != g_prefs.deaf)) sendVoiceState(); // switched meanwhile

    g_audio.clearSpeakers();
    g_audio.startPlayback();
    startTransport(p.g("utok"), p.g("ukey"));
    if (cid != before) g_audio.chime(CHIME_JOINED, false);

    if (g_hwnd) SetTimer(g_hwnd, TIMER_VOICE, 120, nullptr);
    if (comesBack) watchAgain();
    repaint();
}

static void onVoiceKicked(const Pkt& p) {
    long long cid = toI(p.g("cid"));
    if (!g_myVoice || cid != g_myVoice) return;
    g_voice.erase(g_me.id);
    localVoiceCleanup(true);

    std::string why = p.g("why");
    if (why == "alone") {
        toast(L"You left the call", L"Nobody else was in it for 3 minutes.", AMBER, Ic::PhoneOff, 8000);
        if (!appActive())
            deskToast(L"You left the call", L"",
                      L"You were the only one in the call for 3 minutes, so Quorvel ended it for you.", 0, 0, cid,
                      false);
    } else if (why == "device") {
        showCallMovedNotice();
    } else {
        toast(L"Disconnected from voice", L"You no longer have access to that channel.", AMBER, Ic::PhoneOff, 4500);
    }
}

static void onStreamEnd(long long uid) {
    if (uid == g_watching) {
        g_watching = 0;
        g_stageFull = false;
    }
    dropDecoder(uid);
    repaint();
}

static void onViewers(int count) {
    if (g_streaming && count != g_viewers)
        g_audio.chime(count > g_viewers ? CHIME_VIEWER_JOINED : CHIME_VIEWER_LEFT, false);
    if (count > g_viewers) g_caster.keyWanted = true; // otherwise they would see nothing while the screen is still
    g_viewers = count;
    repaint();
}

bool onVoicePacket(Pkt& p) {
    long long cid = toI(p.g("cid")), uid = toI(p.g("uid"));
    if (p.type == "voice_ok") {
        onVoiceOk(p);
    } else if (p.type == "voice_kicked") {
        onVoiceKicked(p);
    } else if (p.type == "ring") {
        if (g_scr == Scr::Main) showRing(cid, uid);
    } else if (p.type == "ring_end") {
        endRing(cid);
    } else if (p.type == "call_declined") {
        if (!aloneInCall() || channelOf(g_myVoice).peer != uid) return true; // another device of mine has called
        toast(isolated(wname(uid)) + L" declined the call", L"", AMBER, Ic::PhoneOff, 3000);
        leaveVoice();
    } else if (p.type == "stream_end") {
        onStreamEnd(uid);
    } else if (p.type == "stream_viewers") {
        onViewers((int)toI(p.g("n")));
    } else {
        return false;
    }
    return true;
}
