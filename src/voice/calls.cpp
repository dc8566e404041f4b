#include "voice/calls.h"

#include "messages/composer/kept.h"
#include "modals/stack.h"
#include "net/session.h"
#include "servers/actions.h"
#include "servers/navigation.h"
#include "store/messages.h"
#include "store/prefs.h"
#include "store/screen.h"
#include "ui/ui.h"
#include "voice/audio.h"
#include "voice/ring.h"
#include "voice/share.h"

long long g_myVoice = 0, g_quietJoin = 0, g_watching = 0;
uint32_t g_voiceJoinedAt = 0;
std::atomic<bool> g_voiceSpeak{true};
bool g_voiceCanStream = true;

static std::set<long long> g_asked, g_givenUp; // rooms whose answer is on its way; those in which I no longer want it

void joinVoice(long long cid, bool force) {
    if (!cid || cid == g_myVoice || g_scr != Scr::Main || !onlineOrToast()) return;
    if (g_myVoice && !force) {
        confirmBox(L"Switch calls?", L"You'll leave the call you're in.", L"Switch", false, false, [cid] {
            closeModal();
            joinVoice(cid, true);
        });
        return;
    }
    g_quietJoin = 0; // a return that is still unanswered is no longer wanted
    clickOnce();     // one request, however slow its answer is
    g_asked.insert(cid);
    g_givenUp.erase(cid);
    g_net.send(Pkt("voice_join").s("cid", cid).s("mute", int(g_prefs.mute)).s("deaf", int(g_prefs.deaf)));
}

bool takeJoinAnswer(long long cid) {
    g_asked.erase(cid);
    return !g_givenUp.contains(cid);
}

// Not by selectChannel: that would join the room and show it in place of its chat.
void openVoiceChat(long long cid) {
    if (cid != g_selChan) {
        leaveComposer();
        g_scroll[SCROLL_MESSAGES] = g_scrollTo[SCROLL_MESSAGES] = 0;
        g_contentTick = ptick();
    }
    g_selGuild = channelOf(cid).gid;
    g_selChan = g_voiceChat = cid;
    g_unread.erase(cid);
    g_mentions.erase(cid);
    if (!chanStateOf(cid).loaded) requestHistory(cid, 0);
    g_focusField = FIELD_COMPOSER;
    ackChannel(cid, true);
    startAnim();
    repaint();
}

void sendVoiceState() {
    if (g_myVoice) g_net.send(Pkt("voice_state").s("mute", int(g_prefs.mute)).s("deaf", int(g_prefs.deaf)));
}

void leaveVoice() {
    if (!g_myVoice && !g_quietJoin && g_asked.empty()) return;
    const bool wasInside = g_myVoice;
    g_net.send(Pkt{"voice_leave", {}});
    g_givenUp.merge(g_asked);
    g_voice.erase(g_me.id);
    localVoiceCleanup(wasInside);
}

void localVoiceCleanup(bool chime) {
    g_audio.stopCapture(); // first: a stuck worker is waited for
    if (g_streaming) g_caster.stop();
    g_streaming = g_stageFull = g_streamFs = false;
    g_myVoice = g_quietJoin = g_watching = 0;
    g_viewers = 0;
    g_udpv.stop();
    if (chime) {
        g_audio.chime(CHIME_LEFT, false);
        g_audio.stopWhenIdle = !g_ringCid; // after the sound; another call may be ringing
    } else {
        g_audio.stopPlayback();
    }
    g_audio.clearSpeakers();
    dropStreams();
    repaint();
}

std::vector<long long> roomMembers(long long cid) {
    std::vector<std::pair<unsigned long long, long long>> order; // join time, user; an unknown time comes last
    for (auto& [uid, state] : g_voice)
        if (state.cid == cid) order.push_back({state.jt ? state.jt : ~0ULL, uid});
    std::sort(order.begin(), order.end());
    std::vector<long long> people;
    for (auto& [joined, uid] : order) people.push_back(uid);
    return people;
}

// ---- microphone and ears ----

static void voiceChanged(Chime chime) {
    if (g_myVoice) g_audio.chime(chime, false);
    savePrefs();
    sendVoiceState();
    repaint();
}

void toggleMute() {
    g_prefs.mute = !g_prefs.mute && !g_prefs.deaf; // whoever hears nothing gets both back at once
    g_prefs.deaf = false;
    voiceChanged(g_prefs.mute ? CHIME_MUTED : CHIME_UNMUTED);
}

void toggleDeaf() {
    if (g_prefs.deaf) g_prefs.mute = false;
    g_prefs.deaf = !g_prefs.deaf;
    voiceChanged(g_prefs.deaf ? CHIME_DEAFENED : CHIME_UNDEAFENED);
}
