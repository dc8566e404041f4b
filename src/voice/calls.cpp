#include "voice/calls.h"

#include <optional>

#include "base/sleep.h"
#include "base/text.h"
#include "messages/composer/drafts.h"
#include "messages/composer/recorder.h"
#include "messages/view/jumps.h"
#include "messages/view/voiceplayer.h"
#include "modals/asked.h"
#include "modals/stack.h"
#include "net/session.h"
#include "servers/actions.h"
#include "servers/navigation.h"
#include "servers/permissions.h"
#include "settings/settings.h"
#include "store/clock.h"
#include "store/messages.h"
#include "store/prefs.h"
#include "store/screen.h"
#include "ui/press.h"
#include "ui/ui.h"
#include "voice/audio.h"
#include "voice/ring.h"
#include "voice/share.h"

long long g_myVoice = 0, g_watching = 0;
uint32_t g_voiceJoinedAt = 0;
std::atomic<bool> g_voiceSpeak{true};
bool g_voiceCanStream = true;

// ---- whether the microphone and the share may be open ----

namespace {

struct Join {
    long long cid;
    bool again = false; // the one before has not been answered
    bool wanted = true; // I have neither hung up nor chosen another room since
    long long askedAt = steadyMs();

    bool isOverdue() const { return steadyMs() - askedAt > 10'000; } // some answers never come
};
std::vector<Join> g_joins;     // not answered yet; answers come in this order
bool g_inside = false;         // the service has let me into g_myVoice, on this connection
bool g_strayed = false;        // it has let me into a room that I no longer wanted
bool g_returning = false;      // it is to be asked for again
bool g_tooEarly = false;       // to ask for a room: a new connection has not brought the records yet
std::vector<Join> g_lostJoins; // their answers went with the connection: the service may have let me in

// The last join with this device: what the service calls its time, and when that was.
struct {
    long long jt = 0; // 0 when it has not told
    long long askedAt = 0, letInAt = 0;
} g_joined;
long long g_mine = 0;                  // the `jt` that a record of mine bears while the call is here
long long g_backAt = 0, g_readyAt = 0; // the present connection
long long g_leftUnheard = 0;           // the room in which I have hung up without a line

// What the service has said when it let me in, unless the records of the channel have said something else since.
struct {
    long long cid = 0, perms = 0; // mine in that channel, by then
    bool speak = true, stream = true;
} g_rights;

void askFor(long long cid) {
    // What the service has passed over would take the answer that is for this one.
    const bool again = std::erase_if(g_joins, [](const Join& join) { return join.again || join.isOverdue(); });
    g_joins.push_back({cid, again});
    g_net.send(Pkt("voice_join").s("cid", cid).s("mute", int(g_prefs.mute)).s("deaf", int(g_prefs.deaf)));
}

bool waitsForRoom() { return std::ranges::any_of(g_joins, &Join::wanted); }

void callIs(long long cid) {
    if (cid == g_myVoice) return;
    g_myVoice = cid;
    g_voiceJoinedAt = GetTickCount();
    showRow(SCROLL_SIDEBAR, cid); // the panel of the call takes the end of that list
}

// In the main screen its panel always shows; a server that is gone, or has banned me, has none. The record of a new
// conversation may come after the call. Whoever blocks somebody has ended the call with him, too.
bool callIsGone() {
    static long long known = 0;
    if (g_channels.count(g_myVoice)) known = g_myVoice;
    const Channel& c = channelOf(g_myVoice);
    return (known == g_myVoice && !g_channels.count(g_myVoice)) || guildOf(c.gid).locked ||
           friendOf(c.peer) == "blocked";
}

void rememberJoin() {
    if (const long long joined = voiceOf(g_me.id).jt; g_inside && joined) g_mine = joined;
}

// My record, from before I hung up here: it was on its way, and nobody need tell me that I left.
bool hasEnded(const VoiceState& me) { return me.jt && me.jt == g_mine; }

// How many milliseconds one of the service's units is. 0: this is no time of a clock, perhaps one that has passed.
double unitOf(long long jt) { return jt < 1e8 ? 0 : jt < 1e11 ? 1000 : jt < 1e14 ? 1 : jt < 1e17 ? 1e-3 : 1e-6; }

// When this account has joined, by our clock; at most as late as the answer to my last join was. Nothing unless the
// service tells it as it did then.
std::optional<long long> joinedAt(const VoiceState& state) {
    const double unit = unitOf(state.jt);
    if (!unit || unit != unitOf(g_joined.jt)) return {};
    return g_joined.letInAt + (long long)(unit * double(state.jt - g_joined.jt));
}

// Whether the service let me in when I asked, and not later with another device.
bool isAnswerTo(const Join& join, const VoiceState& state) {
    constexpr long long WAY = 3000; // ms
    const std::optional<long long> at = joinedAt(state);
    return join.cid == state.cid && at && std::abs(*at - join.askedAt) <= WAY;
}

// I have joined with another device since the line was lost. A service may also give a new time to whoever comes back:
// what that can explain is no proof.
bool goesOnElsewhere() {
    const VoiceState& state = voiceOf(g_me.id);
    const std::optional<long long> at = joinedAt(state);
    if (!state.cid || state.jt == g_mine || !at) return false;
    const long long late = g_joined.letInAt - g_joined.askedAt, unit = (long long)unitOf(state.jt);
    return *at + unit < g_backAt || *at - late - unit > g_readyAt;
}

bool termsCoverCall() {
    const ModalState* terms = findModal(Mo::Terms);
    return terms && terms->required;
}

// ---- what I may do there ----

// Whoever is muted in a server is so in its rooms, too.
bool mutedByModerator() {
    const VoiceState& me = voiceOf(g_me.id);
    return (me.cid == g_myVoice && me.smute) || memberOf(channelOf(g_myVoice).gid, g_me.id).mu > serviceNow();
}

const wchar_t* const LISTENS = L"You can listen but not speak";

void tellSpeech(bool speak) {
    const auto holds = [speak] { return g_myVoice && g_voiceSpeak == speak; };
    const wchar_t* why =
        mutedByModerator() ? L"A moderator has muted you." : L"You don't have the Speak permission in this channel.";
    const wchar_t* still = microphoneIsOff() ? L"Your microphone is still muted." : L""; // perhaps by a click meanwhile
    if (speak) toast(L"You can speak now", still, GREEN, Ic::Mic, 4500, holds);
    else toast(LISTENS, why, AMBER, Ic::MicOff, 4500, holds);
}

// Whoever comes in expects to be heard, and is told only when he is not.
void followRights(bool comesIn) {
    const long long perms = chanPerms(g_myVoice), changed = perms ^ std::exchange(g_rights.perms, perms);
    if (changed & Perm::Speak) g_rights.speak = perms & Perm::Speak;
    if (changed & Perm::ShareScreen) g_rights.stream = perms & Perm::ShareScreen;

    const bool speak = g_rights.speak && !mutedByModerator(), spoke = g_voiceSpeak.exchange(speak) || comesIn;
    if (speak != spoke) tellSpeech(speak);
    const bool shared = std::exchange(g_voiceCanStream, g_rights.stream);
    if (shared == g_voiceCanStream || comesIn) return;
    if (g_voiceCanStream) return toast(L"You can share your screen now", L"", GREEN, Ic::Monitor, 4500);
    if (!g_streaming) return;
    stopStream();
    toast(L"Screen share stopped", L"You can't share your screen here any more.", AMBER, Ic::Monitor, 8000);
}

// Nobody comes back from a night's sleep into the room of the evening before.
void leaveAfterSleep() {
    const long long left = g_myVoice;
    endWhatIsLive();
    goOn();
    if (!left) return;
    g_leftUnheard = left; // the line may have died meanwhile, and not shown it yet
    confirmBox(L"You left the call", L"Quorvel was asleep, so nobody hears you. Join again whenever you like.", L"Join",
               false, false, [left] {
                   if (!onlineOrToast()) return;
                   closeModal();
                   joinVoice(left, false);
               });
}

} // namespace

void reviewCall() {
    if (stoodStill()) leaveAfterSleep();
    if (g_scr != Scr::Main) leaveVoice();
    if (g_myVoice && callIsGone()) leaveVoice();
    if (g_returning && goesOnElsewhere()) {
        localVoiceCleanup(true);
        callTakenElsewhere();
    }
    if (g_inside) followRights(false);
    reviewRing();
    const bool covered = termsCoverCall();
    // The window says "Reconnecting..." until an answer comes.
    const bool waits = g_myVoice && !g_inside && !g_tooEarly && !g_joins.empty() && g_joins.back().cid == g_myVoice;
    if (waits && g_joins.back().wanted && g_joins.back().isOverdue()) askFor(g_myVoice);
    if (g_returning && !covered && !waitsForRoom()) {
        g_returning = false;
        askFor(g_myVoice);
    }
    const bool open = g_inside && !covered;
    if (open == g_audio.forVoice) return;
    if (open) return g_audio.startCapture(true);
    g_audio.stopCapture(); // as in localVoiceCleanup
    stopStream();
}

void endWhatIsLive() {
    leaveVoice();
    closeRing();
    leaveVoiceMessage();
    voiceStop();
    settingsCovered(); // a microphone test
}

void leaveOtherCall(long long cid, const std::function<void()>& enter) {
    if (!g_myVoice || cid == g_myVoice) return enter();
    if (!onlineOrToast()) return;
    confirmBox(L"Switch calls?", L"You'll leave the call you're in.", L"Switch", false, false, [enter] {
        closeModal();
        enter();
    });
    g_mo.target = cid;
}

bool entersCall(long long cid) {
    const ModalState* question = findModal(Mo::Confirm);
    return (question && question->target == cid) || std::ranges::any_of(g_joins, [cid](const Join& join) {
               return join.cid == cid && join.wanted && !join.isOverdue();
           });
}

void joinVoice(long long cid, bool force) {
    if (cid < 0) cid = conversationFor(-cid); // it may have its number since the button was pressed
    const bool there = cid == g_myVoice;      // and perhaps on the way into another room
    if (!cid || (there && !waitsForRoom()) || g_scr != Scr::Main || !onlineOrToast()) return;
    if (!force) return leaveOtherCall(cid, [cid] { joinVoice(cid, true); });
    if (cid < 0) return g_net.send(Pkt("dm_open").s("uid", -cid).s("call", 1)); // the answer comes back here
    clickOnce();         // one request, however slow its answer is
    leaveVoiceMessage(); // else nobody there would hear me
    // The newest choice holds.
    for (Join& join : g_joins) join.wanted &= join.cid == cid;
    if (!g_tooEarly) return askFor(cid);
    callIs(cid); // its panel shows until then
    repaint();
}

bool enterRoom(long long cid) {
    const auto answered = std::ranges::find(g_joins, cid, &Join::cid);
    if (answered == g_joins.end()) return g_inside && cid == g_myVoice; // told again, with another key
    const bool wanted = answered->wanted;
    const long long askedAt = answered->askedAt;
    g_joins.erase(g_joins.begin(), answered + 1);
    if (!wanted) {
        // Unless I have hung up, they would hear me until the room that I want lets me in.
        g_strayed = waitsForRoom();
        g_inside &= !g_strayed;
        return false;
    }
    if (cid != g_myVoice) { // screens were shown to the people in the room that I come from
        stopStream();
        stopWatching();
    }
    callIs(cid);
    g_inside = true;
    g_joined = {0, askedAt, steadyMs()}; // its time comes with my record
    g_returning = g_strayed = false;
    return true;
}

void rightsTold(bool speak, bool stream) {
    const bool comesIn = g_rights.cid != g_myVoice;
    // What the answer says to somebody who is muted may be over with that.
    speak |= mutedByModerator() && canIn(g_myVoice, Perm::Speak);
    g_rights = {g_myVoice, chanPerms(g_myVoice), speak, stream};
    followRights(comesIn);
}

long long joinRefused() {
    if (g_joins.empty()) return 0;
    const auto named = std::ranges::find(g_joins, toI(request().g("cid")), &Join::cid);
    const auto answered = named == g_joins.end() ? g_joins.begin() : named;
    const Join refused = *answered;
    g_joins.erase(answered);
    if (!waitsForRoom() && std::exchange(g_strayed, false)) g_net.send(Pkt("voice_leave"));
    if (!refused.wanted || !g_myVoice || g_inside) return refused.cid;
    if (refused.cid == g_myVoice) {
        localVoiceCleanup(true);
    } else { // I would have left that call, but am still shown in it
        g_mine = voiceOf(g_me.id).jt;
        g_returning = true;
    }
    return refused.cid;
}

bool insideCall() { return g_inside; }

void joinTimeTold(long long jt) {
    if (g_inside && !g_joined.jt) g_joined.jt = jt;
}

void pauseCall() {
    rememberJoin();
    g_backAt = steadyMs(); // or later: then it is called again
    for (const Join& join : std::exchange(g_joins, {})) {
        g_lostJoins.push_back(join);
        if (join.wanted) callIs(join.cid);
    }
    g_inside = g_returning = g_strayed = false;
    g_tooEarly = true;
    if (!g_myVoice) return;
    if (g_streaming)
        toast(L"Screen share stopped", L"The connection was lost. Share again to go on.", AMBER, Ic::Monitor, 8000);
    reviewCall();
    g_udpv.stop();
    g_audio.clearSpeakers();
}

void returnToCall() {
    g_tooEarly = false;
    g_readyAt = steadyMs();
    // Maintenance has refused these without a name.
    std::erase_if(g_joins, [](const Join& join) { return !join.wanted; });
    const VoiceState& state = voiceOf(g_me.id);
    const auto lost = std::exchange(g_lostJoins, {});
    if (std::ranges::any_of(lost, [&](const Join& join) { return isAnswerTo(join, state); })) g_mine = state.jt;
    // The service may never have heard that I hung up.
    const long long left = std::exchange(g_leftUnheard, 0);
    const bool unheard = left && state.cid == left && !goesOnElsewhere();
    if (!g_myVoice && (unheard || hasEnded(state))) g_net.send(Pkt("voice_leave"));
    g_returning = g_myVoice && !g_inside && !waitsForRoom();
}

std::optional<long long> joinedAgo(const VoiceState& state) {
    const double unit = unitOf(state.jt);
    if (!unit) return {};
    return std::max(0LL, serviceNow() * 1000 - (long long)(unit * double(state.jt)));
}

void callTakenElsewhere() {
    toast(L"Call moved to your other device",
          L"You joined a call somewhere else with this account. One call at a time per account.", C.accent,
          Ic::PhoneOff, 7000);
}

// Not by selectChannel: that would join the room and show it in place of its chat.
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

void sendVoiceState() {
    if (g_myVoice) g_net.send(Pkt("voice_state").s("mute", int(g_prefs.mute)).s("deaf", int(g_prefs.deaf)));
}

bool hasCall() { return g_myVoice || waitsForRoom(); }

void leaveVoice() {
    if (!hasCall()) return;
    const bool shown = g_myVoice;
    g_net.send(Pkt{"voice_leave", {}});
    if (g_net.state != NET_UP || g_tooEarly) g_leftUnheard = g_myVoice;
    rememberJoin();
    for (Join& join : g_joins) join.wanted = false;
    g_voice.erase(g_me.id);
    localVoiceCleanup(shown);
    byOthers(); // a second press means the button that is gone, not what has its place
}

void localVoiceCleanup(bool chime) {
    g_audio.stopCapture(); // nobody hears me while a stuck worker is waited for
    if (g_streaming) g_caster.stop();
    g_streaming = g_stageFull = g_streamFs = g_inside = g_returning = g_strayed = false;
    g_myVoice = g_watching = 0;
    g_viewers = 0;
    g_rights = {};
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
    const auto add = [&](long long uid, const VoiceState& state) {
        order.push_back({state.jt ? state.jt : ~0ULL, uid});
    };
    for (auto& [uid, state] : g_voice)
        if (state.cid == cid && uid != g_me.id) add(uid, state);
    const VoiceState& me = voiceOf(g_me.id); // on the way into a call no record shows it
    if (cid && cid == (g_myVoice || hasEnded(me) ? g_myVoice : me.cid)) add(g_me.id, me);
    std::sort(order.begin(), order.end());
    std::vector<long long> people;
    for (auto& [joined, uid] : order) people.push_back(uid);
    return people;
}

bool aloneInCall() { return channelOf(g_myVoice).kind == CH_DM && roomMembers(g_myVoice).size() < 2; }

// ---- microphone and ears ----

bool microphoneIsOff() { return g_prefs.mute || g_prefs.deaf || (g_myVoice && !g_voiceSpeak); }

std::wstring microphoneTip() { return g_myVoice && !g_voiceSpeak ? LISTENS : g_prefs.mute ? L"Unmute" : L"Mute"; }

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
