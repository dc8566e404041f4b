#include "voice/calls.h"

#include "base/sleep.h"
#include "base/text.h"
#include "modals/actions.h"
#include "modals/asked.h"
#include "modals/stack.h"
#include "net/session.h"
#include "store/clock.h"
#include "store/permissions.h"
#include "store/prefs.h"
#include "store/records.h"
#include "store/screen.h"
#include "ui/press.h"
#include "ui/ui.h"
#include "voice/audio.h"
#include "voice/recorder.h"
#include "voice/share.h"

long long g_myVoice = 0, g_watching = 0, g_ringCid = 0;
CallState g_callState = CallState::OUTSIDE;
uint32_t g_voiceJoinedAt = 0;
std::atomic<bool> g_voiceSpeak{true};
bool g_voiceCanStream = true;

using enum CallState;

// ---- what I may do in the call ----

// The rights that came with the service's answer, unless the records of the channel have changed since.
static struct {
    long long cid = 0, perms = 0; // my permissions in that channel at the last look
    bool speak = true, stream = true;
} g_rights;

// Muted in the room, or in its whole server.
static bool mutedByModerator() {
    const VoiceState& me = voiceOf(g_me.id);
    return (me.cid == g_myVoice && me.smute) || memberOf(channelOf(g_myVoice).gid, g_me.id).mu > serviceNow();
}

static const wchar_t* const LISTEN_ONLY = L"You can listen but not speak";

static void showSpeakNotice(bool speak) {
    const auto holds = [speak] { return g_myVoice && g_voiceSpeak == speak; };
    const wchar_t* why =
        mutedByModerator() ? L"A moderator has muted you." : L"You don't have the Speak permission in this channel.";
    const wchar_t* still = microphoneIsOff() ? L"Your microphone is still muted." : L""; // by the user
    if (speak) toast(L"You can speak now", still, GREEN, Ic::Mic, 4500, holds);
    else toast(LISTEN_ONLY, why, AMBER, Ic::MicOff, 4500, holds);
}

// Tells the user what has changed. Somebody who joins expects to be heard, so then only the opposite is worth a notice.
static void followRights(bool joins) {
    const long long perms = chanPerms(g_myVoice), changed = perms ^ std::exchange(g_rights.perms, perms);
    if (changed & Perm::Speak) g_rights.speak = perms & Perm::Speak;
    if (changed & Perm::ShareScreen) g_rights.stream = perms & Perm::ShareScreen;

    const bool speak = g_rights.speak && !mutedByModerator(), couldSpeak = g_voiceSpeak || joins;
    g_voiceSpeak = speak;
    if (speak != couldSpeak) showSpeakNotice(speak);
    const bool couldShare = std::exchange(g_voiceCanStream, g_rights.stream);
    if (couldShare == g_voiceCanStream || joins) return;
    if (g_voiceCanStream) return toast(L"You can share your screen now", L"", GREEN, Ic::Monitor, 4500);
    if (!g_streaming) return;
    stopStream();
    toast(L"Screen share stopped", L"You can't share your screen here any more.", AMBER, Ic::Monitor, 8000);
}

void setCallRights(bool speak, bool stream) {
    const bool joins = g_rights.cid != g_myVoice;
    // The answer may say "can't speak" only because a moderator has muted me, and that ends some time.
    speak |= mutedByModerator() && canIn(g_myVoice, Perm::Speak);
    g_rights = {g_myVoice, chanPerms(g_myVoice), speak, stream};
    followRights(joins);
}

// ---- this device, or another one of mine ----

// The service has one record of me, whichever device is in the call. Only the record's `jt`, the time of joining, tells
// the devices apart. Some services leave it out, or set a new one when this device reconnects.
static long long g_ownJt = 0; // the last `jt` that I got by joining with this device

// My last join with this device.
static struct {
    long long jt = 0;                   // by the service's clock; 0 if it hasn't said
    long long askedAt = 0, letInAt = 0; // by the local clock, in ms
} g_joined;
static long long g_connectedAt = 0, g_readyAt = 0; // when the current connection was made, and when its records came

static bool isFromHere(const VoiceState& me) { return me.jt && me.jt == g_ownJt; }

static void rememberOwnJt() {
    if (const long long jt = voiceOf(g_me.id).jt; insideCall() && jt) g_ownJt = jt;
}

void setJoinTime(long long jt) {
    if (insideCall() && !g_joined.jt) g_joined.jt = jt;
}

// Returns the milliseconds in one unit of `jt`, guessed from its size; 0 if it is not a clock time.
static double unitOf(long long jt) { return jt < 1e8 ? 0 : jt < 1e11 ? 1000 : jt < 1e14 ? 1 : jt < 1e17 ? 1e-3 : 1e-6; }

std::optional<long long> joinedAgo(const VoiceState& state) {
    const double unit = unitOf(state.jt);
    if (!unit) return {};
    return std::max(0LL, serviceNow() * 1000 - (long long)(unit * double(state.jt)));
}

// Returns when I joined, by the local clock. Nothing if `jt` has another unit than in the answer to my last join.
static std::optional<long long> joinedAt(const VoiceState& state) {
    const double unit = unitOf(state.jt);
    if (!unit || unit != unitOf(g_joined.jt)) return {};
    return g_joined.letInAt + (long long)(unit * double(state.jt - g_joined.jt));
}

// True if I have joined with another device since the connection was lost. A new `jt` alone proves nothing, because the
// service may set one when this device reconnects. It must also be a time at which this device can't have joined.
static bool joinedElsewhere() {
    const VoiceState& me = voiceOf(g_me.id);
    const std::optional<long long> at = joinedAt(me);
    if (!me.cid || me.jt == g_ownJt || !at) return false;
    const long long answerTook = g_joined.letInAt - g_joined.askedAt, unit = (long long)unitOf(me.jt);
    return *at + unit < g_connectedAt || *at - answerTook - unit > g_readyAt;
}

// ---- joining ----

struct Join { // a request to be let into a room
    long long cid;
    bool retry = false; // an earlier one was still unanswered when this was sent
    bool wanted = true; // false if I have hung up or chosen another room since
    long long askedAt = steadyMs();
    bool isOverdue = false;    // the service answers later requests, but not this one: it hardly ever will
    bool maybeRefused = false; // a refusal came that names no request: it may be for this join
};
static std::vector<Join> g_joins; // not answered yet; answers come in this order. Those still wanted are the last
// The service may have let me into these rooms without my being there: the answer was lost with the connection, or came
// after I had chosen another room.
static std::vector<Join> g_strayJoins;
static long long g_leftOffline = 0; // the room that I left while offline: the service may still have me there

static void findOverdueJoins() {
    constexpr long long PATIENCE_MS = 10'000;
    if (!g_net.answers()) return; // time in which nothing is answered doesn't count
    const long long answeredUpTo = steadyMs() - int(GetTickCount() - g_net.answeredUpTo()); // from ticks
    for (Join& join : g_joins) join.isOverdue = answeredUpTo - join.askedAt > PATIENCE_MS;
}

static void sendJoin(long long cid) {
    // Forget joins that the service has ignored, or they would take the answer to this one. After an ignored join, the
    // next one counts as ignored as soon as another is sent.
    const bool retry = std::erase_if(g_joins, [](const Join& join) { return join.retry || join.isOverdue; });
    for (Join& join : g_joins) join.wanted &= join.cid == cid; // only the newest choice counts
    g_joins.push_back({cid, retry});
    g_net.send(Pkt("voice_join").s("cid", cid).s("mute", int(g_prefs.mute)).s("deaf", int(g_prefs.deaf)));
}

// Returns the join whose answer is pending, or null if there is none.
static const Join* pendingJoin() { return g_joins.empty() || !g_joins.back().wanted ? nullptr : &g_joins.back(); }

// True after a lost connection, or if I had left the call for another room and that has refused me.
static bool mustRejoin() { return g_myVoice && g_callState == OUTSIDE && !pendingJoin(); }

// True if the service let me in because of this join, and not later because of another device.
static bool isAnswerTo(const Join& join, const VoiceState& state) {
    constexpr long long TRIP_MS = 3000;
    const std::optional<long long> at = joinedAt(state);
    return join.cid == state.cid && at && std::abs(*at - join.askedAt) <= TRIP_MS;
}

static void showAsMyCall(long long cid) {
    if (cid == g_myVoice) return;
    g_myVoice = cid;
    g_voiceJoinedAt = GetTickCount();
    scrollToRow(SCROLL_SIDEBAR, cid); // the call's panel covers the end of that list
}

void joinVoice(long long cid, bool force) {
    // A new conversation has minus the person's id, until the service gives it one: perhaps since the click.
    if (cid < 0) cid = conversationFor(-cid);
    const bool isMyCall = cid == g_myVoice; // perhaps while I am joining another room
    if (!cid || (isMyCall && !pendingJoin()) || g_scr != Scr::Main || !onlineOrToast()) return;
    if (const long long peer = channelOf(cid).peer; friendOf(peer) == "blocked") // reviewCall would end it at once
        return toast(L"You've blocked " + isolated(wname(peer)), L"Unblock them to call.", AMBER, Ic::Ban, 4500);
    if (!force) return leaveOtherCall(cid, [cid] { joinVoice(cid, true); });
    if (cid < 0) return g_net.send(Pkt("dm_open").s("uid", -cid).s("call", 1)); // its answer calls joinVoice again
    clickOnce();  // a double click must not send two requests
    g_vrec.end(); // nobody in the call would hear me while it records
    if (g_callState != CONNECTION_LOST) return sendJoin(cid);
    showAsMyCall(cid); // reviewCall joins it later
    repaint();
}

void leaveOtherCall(long long cid, const std::function<void()>& enter) {
    if (!g_myVoice || cid == g_myVoice) return enter();
    if (!onlineOrToast()) return;
    confirmBox(L"Switch calls?", L"You'll leave the call you're in.", L"Switch", false, false, [enter] {
        closeModal();
        enter();
    });
    g_mo.target = cid; // for entersCall()
}

bool entersCall(long long cid) {
    const ModalState* question = findModal(Mo::Confirm);
    const Join* join = pendingJoin();
    return (join && join->cid == cid && !join->isOverdue) || (question && question->target == cid);
}

bool enterRoom(long long cid) {
    const auto answered = std::ranges::find(g_joins, cid, &Join::cid);
    // Without a join, the service repeats its answer because datagrams get another key.
    if (answered == g_joins.end()) return insideCall() && cid == g_myVoice;
    const Join join = *answered;
    g_joins.erase(g_joins.begin(), answered + 1);
    if (!join.wanted) {
        if (!pendingJoin()) return false; // I have hung up, and the service knows
        g_callState = WRONG_ROOM;
        g_strayJoins.push_back(join);
        return false;
    }
    if (cid != g_myVoice) { // screens were shared with the people in the old room
        stopStream();
        stopWatching();
    }
    showAsMyCall(cid);
    g_callState = INSIDE;
    g_joined = {0, join.askedAt, steadyMs()}; // `jt` comes with my record
    g_strayJoins.clear();
    return true;
}

long long joinRefused() {
    if (g_joins.empty()) return 0;
    // If the refusal doesn't say which join it means, it is the oldest one.
    const auto named = std::ranges::find(g_joins, toI(request().g("cid")), &Join::cid);
    const auto answered = named == g_joins.end() ? g_joins.begin() : named;
    const Join refused = *answered;
    g_joins.erase(answered);
    if (g_callState == WRONG_ROOM && !pendingJoin()) { // no other join will take me out of that room
        g_net.send(Pkt("voice_leave"));
        g_callState = OUTSIDE;
    }
    if (!refused.wanted || !g_myVoice || insideCall()) return refused.cid;
    if (refused.cid == g_myVoice) localVoiceCleanup(true);
    // Otherwise reviewCall joins the old call again, and must not take my record there for that of another device.
    else g_ownJt = voiceOf(g_me.id).jt;
    return refused.cid;
}

void joinMayBeRefused() {
    for (Join& join : g_joins) join.maybeRefused = true;
}

// ---- a lost connection ----

void pauseCall() {
    rememberOwnJt();
    g_connectedAt = steadyMs(); // called again for the new connection, which sets the final value
    // I was switching rooms. A switch that the service has ignored is forgotten: I went on talking in the old room.
    if (const Join* join = pendingJoin(); join && !join->isOverdue) showAsMyCall(join->cid);
    for (const Join& join : std::exchange(g_joins, {})) g_strayJoins.push_back(join);
    g_callState = CONNECTION_LOST;
    if (!g_myVoice) return;
    if (g_streaming)
        toast(L"Screen share stopped", L"The connection was lost. Share again to continue.", AMBER, Ic::Monitor, 8000);
    reviewCall();
    g_udpv.stop();
    g_audio.clearSpeakers();
}

void returnToCall() {
    if (g_callState == CONNECTION_LOST) g_callState = OUTSIDE; // reviewCall joins the call that the window shows
    g_readyAt = steadyMs();
    // During maintenance the service refuses joins without naming them, so they are still here. leaveVoice, called when
    // the window showed the maintenance, has marked them as unwanted.
    std::erase_if(g_joins, [](const Join& join) { return !join.wanted; });
    const VoiceState& me = voiceOf(g_me.id);
    const auto stray = std::exchange(g_strayJoins, {});
    if (std::ranges::any_of(stray, [&](const Join& join) { return isAnswerTo(join, me); })) g_ownJt = me.jt;
    // The service may not know that I have hung up.
    const long long left = std::exchange(g_leftOffline, 0);
    const bool maybeStillThere = left && me.cid == left && !joinedElsewhere();
    if (!hasCall() && (maybeStillThere || isFromHere(me))) g_net.send(Pkt("voice_leave"));
}

// ---- leaving ----

void leaveVoice() {
    if (!hasCall()) return;
    const bool shown = g_myVoice; // not if I was only joining
    g_net.send(Pkt{"voice_leave", {}});
    // After the computer has slept, the connection may be dead without showing it yet.
    if (g_net.state != NET_UP || g_callState == CONNECTION_LOST || stoodStill()) g_leftOffline = g_myVoice;
    rememberOwnJt();
    for (Join& join : g_joins) join.wanted = false;
    g_voice.erase(g_me.id);
    localVoiceCleanup(shown);
}

void localVoiceCleanup(bool chime) {
    g_audio.stopCapture();            // first, because stopping a screen share that hangs takes time
    if (g_streaming) g_caster.stop(); // not stopStream, which would also play a sound
    if (g_callState != CONNECTION_LOST) g_callState = OUTSIDE;
    g_streaming = g_stageFull = g_streamFs = false;
    g_myVoice = g_watching = 0;
    g_viewers = 0;
    g_rights = {};
    g_udpv.stop();
    if (chime) {
        g_audio.chime(CHIME_LEFT, false);
        g_audio.stopWhenIdle = !g_ringCid; // after the chime, unless another call rings
    } else {
        g_audio.stopPlayback();
    }
    g_audio.clearSpeakers();
    dropStreams();
    repaint();
}

void showCallMovedNotice() {
    toast(L"Call moved to your other device",
          L"You joined a call somewhere else with this account. One call at a time per account.", C.accent,
          Ic::PhoneOff, 7000);
}

// ---- whether the call goes on, and whether its microphone is open ----

// True if the channel or its server is gone, the server has banned me, or the other person is blocked. For a new
// conversation the channel's record may arrive after the call, so only a channel that was known can be gone.
static bool callIsGone() {
    static long long known = 0;
    if (g_channels.count(g_myVoice)) known = g_myVoice;
    const Channel& c = channelOf(g_myVoice);
    return (known == g_myVoice && !g_channels.count(g_myVoice)) || guildOf(c.gid).locked ||
           friendOf(c.peer) == "blocked";
}

void reviewCall() {
    if (g_scr != Scr::Main || (g_myVoice && callIsGone())) leaveVoice();
    if (mustRejoin() && joinedElsewhere()) {
        localVoiceCleanup(true);
        showCallMovedNotice();
    }
    if (insideCall()) followRights(false);
    findOverdueJoins();

    const ModalState* terms = findModal(Mo::Terms);
    const bool covered = terms && terms->required; // the user can't reach the call's buttons
    const Join* join = pendingJoin();
    // Also a first join that was refused without a name: nothing else would end it.
    const bool mine = join && (join->cid == g_myVoice || (!g_myVoice && join->maybeRefused));
    const bool ignored = !insideCall() && mine && join->isOverdue;
    if (ignored && join->maybeRefused) {
        leaveVoice();
        toastErr(L"The call didn't go through. Please try again.");
    } else if (ignored || (mustRejoin() && !covered)) {
        sendJoin(g_myVoice);
    }

    const bool open = insideCall() && !covered;
    if (open == g_audio.forVoice) return;
    if (open) return g_audio.startCapture(true);
    g_audio.stopCapture(); // first, because stopping a screen share that hangs takes time
    stopStream();
}

// ---- the people of a room ----

std::vector<long long> roomMembers(long long cid) {
    std::vector<long long> people;
    for (auto& [uid, state] : g_voice)
        if (state.cid == cid && uid != g_me.id) people.push_back(uid);
    // My own record is late when I join or leave with this device. It counts only for a call on another one.
    const VoiceState& me = voiceOf(g_me.id);
    const long long myRoom = g_myVoice || isFromHere(me) ? g_myVoice : me.cid;
    if (cid && cid == myRoom) people.push_back(g_me.id);
    // By the time of joining; unknown times come last.
    std::ranges::sort(people, {}, [](long long uid) { return std::tuple(!voiceOf(uid).jt, voiceOf(uid).jt, uid); });
    return people;
}

bool aloneInCall() { return channelOf(g_myVoice).kind == CH_DM && roomMembers(g_myVoice).size() < 2; }

bool hasCall() { return g_myVoice || pendingJoin(); }

// ---- mute and deafen ----

bool microphoneIsOff() { return g_prefs.mute || g_prefs.deaf || (g_myVoice && !g_voiceSpeak); }

std::wstring microphoneTip() { return g_myVoice && !g_voiceSpeak ? LISTEN_ONLY : g_prefs.mute ? L"Unmute" : L"Mute"; }

void sendVoiceState() {
    if (g_myVoice) g_net.send(Pkt("voice_state").s("mute", int(g_prefs.mute)).s("deaf", int(g_prefs.deaf)));
}

static void voiceChanged(Chime chime) {
    if (g_myVoice) g_audio.chime(chime, false);
    savePrefs();
    sendVoiceState();
    repaint();
}

void toggleMute() {
    g_prefs.mute = !g_prefs.mute && !g_prefs.deaf; // unmuting ends deafening, too
    g_prefs.deaf = false;
    voiceChanged(g_prefs.mute ? CHIME_MUTED : CHIME_UNMUTED);
}

void toggleDeaf() {
    if (g_prefs.deaf) g_prefs.mute = false; // undeafening unmutes, too
    g_prefs.deaf = !g_prefs.deaf;
    voiceChanged(g_prefs.deaf ? CHIME_DEAFENED : CHIME_UNDEAFENED);
}
