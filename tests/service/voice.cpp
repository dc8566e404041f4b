// Voice channels and calls: who takes part, and the forwarding of voice and of shared screens.
#include "requests.h"

#include <algorithm>
#include <utility>

namespace standin {

// Posts a message about a call into its channel: kind 3 when it starts, kind 4 when it ends.
static void note(Service& s, const Channel& c, Id uid, int kind, const std::string& text) {
    Message m;
    m.cid = c.cid;
    m.uid = uid;
    m.kind = kind;
    m.content = text;
    post(s, m);
}

// The record says "left" and names the channel; clients ignore one without it, because it could be outdated.
void leaveVoice(Service& s, Id uid) {
    auto it = s.w.voice.find(uid);
    if (it == s.w.voice.end()) return;
    Channel& c = s.w.channels[it->second.cid];
    if (it->second.stream)
        for (Id viewer : it->second.viewers) s.toAccount(viewer, packet("stream_end").s("uid", uid));
    // The account may also have been watching others. erase returns 1 only for those it watched,
    // so just these sharers hear of a new count.
    for (auto& [sharer, v] : s.w.voice)
        if (v.viewers.erase(uid)) s.toAccount(sharer, packet("stream_viewers").s("n", int(v.viewers.size())));
    // Built before the entry is erased, since it is made from that entry.
    Rec left = voiceRec(it->second);
    left["on"] = "0";
    s.w.voice.erase(it);
    s.toChannel(c, packet("vs", {left}));
    // What follows concerns only calls in channels without a gid, which end when the last person
    // leaves.
    if (c.gid) return;
    bool empty = true;
    // The leaver's entry is already gone, so any match is somebody else.
    for (auto& [other, v] : s.w.voice) empty = empty && v.cid != c.cid;
    if (!empty) return;
    s.toChannel(c, packet("ring_end").s("cid", c.cid));
    note(s, c, uid, 4, "The call ended.");
}

// Everything that can refuse the request comes before leaveVoice, so a refused join leaves the
// current call as it was.
static void join(Request& r) {
    Channel& c = r.channel(CONNECT);
    if (c.type != "voice" && c.gid) throw Refusal{"That isn't a voice channel."};
    Id uid = r.me().uid, perms = r.w.perms(c, uid);
    int inside = 0;
    // The account itself isn't counted, so it can rejoin a full channel from another device. With
    // a limit of 5, four others let it in and five don't, unless it may manage channels. A limit
    // of 0 means none.
    for (auto& [other, v] : r.w.voice) inside += v.cid == c.cid && other != uid;
    if (c.limit && inside >= c.limit && !(perms & MANAGE_CHANNELS)) throw Refusal{"This voice channel is full."};
    auto before = r.w.voice.find(uid);
    // Must run before leaveVoice, which erases the entry that "before" points to.
    if (before != r.w.voice.end() && before->second.client != r.from.no)
        for (Client& other : r.s.clients) // each account can be in one call at a time
            if (other.no == before->second.client)
                r.s.send(other, packet("voice_kicked").s("cid", before->second.cid).s("why", "device"));
    // Also done when rejoining the same channel, so that a shared screen ends and its viewers hear
    // of it.
    leaveVoice(r.s, uid);
    Voice& v = r.w.voice[uid];
    v.uid = uid;
    v.cid = c.cid;
    v.client = r.from.no;
    v.joined = nowMs();
    v.mute = r.flag("mute");
    v.deaf = r.flag("deaf");
    Pkt ok = packet("voice_ok").s("cid", c.cid).s("speak", perms & SPEAK ? "1" : "0");
    ok.s("stream", perms & SHARE_SCREEN ? "1" : "0");
    r.s.udp.offer(r.from, ok);
    // The new entry is already in the map, so the list includes the account that joins.
    for (auto& [other, there] : r.w.voice)
        if (there.cid == c.cid) ok.records.push_back(voiceRec(there));
    r.s.send(r.from, ok);
    for (Client& other : r.s.clients) // also to other devices of the same account
        if (other.uid && other.no != r.from.no && r.w.sees(c, other.uid)) r.s.send(other, packet("vs", {voiceRec(v)}));
    // The number of others was taken before joining, so only the first person in such a call makes
    // the other side ring.
    if (c.gid || inside) return;
    note(r.s, c, uid, 3, r.w.nameOf(uid) + " started a call.");
    r.s.toAccount(c.peer(uid), packet("ring").s("cid", c.cid).s("uid", uid));
}

static void leave(Request& r) { leaveVoice(r.s, r.me().uid); }

// Ends the ringing on the account's own devices and tells the other person. The call itself stays
// as it is, and the caller remains in it.
static void decline(Request& r) {
    Channel& c = r.channel();
    r.s.toAccount(r.me().uid, packet("ring_end").s("cid", c.cid));
    r.s.toAccount(c.peer(r.me().uid), packet("call_declined").s("uid", r.me().uid));
}

// The reference holds until the entry is erased, so it mustn't be used after leaveVoice.
static Voice& mine(Request& r) {
    auto v = r.w.voice.find(r.me().uid);
    if (v == r.w.voice.end()) throw Refusal{"You're not in a call."};
    return v->second;
}

static void state(Request& r) {
    Voice& v = mine(r);
    v.mute = r.flag("mute");
    v.deaf = r.flag("deaf");
    r.s.syncVoice(v.uid);
}

// Sends a voice packet to everybody else in the call, unchanged except for the speaker's id.
void forwardVoice(Service& s, const Client& from, Pkt va) {
    auto me = s.w.voice.find(from.uid);
    // Voice counts only from the connection that joined; another device of the same account isn't
    // in the call. Such packets are dropped without an answer.
    if (me == s.w.voice.end() || me->second.serverMute || me->second.client != from.no) return;
    const Channel& room = s.w.channels[me->second.cid];
    // Checked for each packet, so a permission or mute that changes during a call takes effect at
    // once.
    if (!(s.w.perms(room, from.uid) & SPEAK) || s.w.isMuted(room.gid, from.uid)) return;
    // Set here whatever the client sent, so nobody can speak under another id.
    va.s("u", from.uid);
    for (Client& c : s.clients) {
        auto v = s.w.voice.find(c.uid);
        if (&c == &from || v == s.w.voice.end() || v->second.client != c.no || v->second.cid != me->second.cid)
            continue;
        // UDP comes first; if forward can't reach this client that way, the packet takes its
        // ordinary connection.
        if (!s.udp.forward(c, va)) s.send(c, va);
    }
}

static void sound(Request& r) { forwardVoice(r.s, r.from, r.p); }

// ---- moderation ----

static Voice& moderated(Request& r) {
    auto v = r.w.voice.find(r.num("uid"));
    if (v == r.w.voice.end()) throw Refusal{"That person isn't in a call."};
    Id gid = r.w.channels[v->second.cid].gid;
    // The permission is looked up for the channel where the person is talking, not for one named
    // in the request.
    if (!(r.w.serverPerms(gid, r.me().uid) & MUTE_MEMBERS)) throw Refusal{"You don't have permission to do that."};
    return v->second;
}

static void serverMute(Request& r) {
    Voice& v = moderated(r);
    v.serverMute = r.flag("on");
    r.s.syncVoice(v.uid);
}

static void kick(Request& r) {
    Voice& v = moderated(r);
    r.s.toAccount(v.uid, packet("voice_kicked").s("cid", v.cid).s("why", "moderator"));
    // leaveVoice takes the id by value, which matters because it erases the entry behind v.
    leaveVoice(r.s, v.uid);
}

// ---- shared screens ----

static const size_t SLOW_VIEWER_BYTES = 1 << 20; // a viewer with that much waiting to be sent gets no further frames
static const Id LEAST_KBPS = 500;
static const int RATE_REVIEW_MS = 1000;

static void tellRate(Service& s, Voice& v, Id kbps) {
    // The lower bound wins: with a fullKbps of 300 the result is still 500.
    kbps = std::max(LEAST_KBPS, std::min(kbps, v.fullKbps));
    // exchange stores the new rate and returns the old one, so the sharer hears only of changes.
    if (kbps != std::exchange(v.kbps, kbps)) s.toAccount(v.uid, packet("stream_rate").s("kbps", kbps));
}

// Halves the rate if a viewer couldn't keep up, and otherwise raises it slowly. After missed frames it requests a whole
// picture, as nothing may change after them.
static void reviewRate(Service& s, Id uid) {
    // Looked up afresh, because the call may have ended while the review was waiting.
    auto it = s.w.voice.find(uid);
    if (it == s.w.voice.end()) return;
    Voice& v = it->second;
    v.reviewing = false;
    if (!v.stream) return;
    // Must come before the next line, which resets the flag.
    if (v.skipped) s.toAccount(uid, packet("stream_key"));
    // With a full rate of 62208, a missed frame brings 62208 down to 31104, and the next review
    // without one raises it to 37324.
    tellRate(s, v, std::exchange(v.skipped, false) ? v.kbps / 2 : v.kbps + v.fullKbps / 10);
}

static void streamStart(Request& r) {
    Voice& v = mine(r);
    if (!(r.w.perms(r.w.channels[v.cid], v.uid) & SHARE_SCREEN)) throw Refusal{"You can't share your screen here."};
    v.stream = true;
    Id height = std::clamp<Id>(r.num("h"), 0, 2160), fps = std::clamp<Id>(r.num("fps"), 0, 60);
    // The width follows from a 16:9 picture. For 1080 lines at 30 frames: 1080 * 1080 * 16 / 9 =
    // 2073600 pixels, times 30 / 1000 = 62208.
    v.fullKbps = height * height * 16 / 9 * fps / 1000; // one bit for each pixel
    // No rate from tellRate is 0, so the sharer is told the starting rate even if it equals the
    // previous one.
    v.kbps = 0;
    tellRate(r.s, v, v.fullKbps);
    r.s.syncVoice(v.uid);
}

static void streamStop(Request& r) {
    auto it = r.w.voice.find(r.me().uid);
    if (it == r.w.voice.end() || !it->second.stream) return;
    for (Id viewer : it->second.viewers) r.s.toAccount(viewer, packet("stream_end").s("uid", it->first));
    it->second.viewers.clear();
    it->second.stream = false;
    r.s.syncVoice(it->first);
}

static void streamWatch(Request& r) {
    auto it = r.w.voice.find(r.num("uid"));
    if (!r.flag("on")) {
        // Ending a watch that doesn't exist changes nothing, so the sharer gets no new count.
        if (it == r.w.voice.end() || !it->second.viewers.erase(r.me().uid)) return;
    } else {
        // The viewer has to be in the same call; mine() refuses one who is in none.
        if (it == r.w.voice.end() || !it->second.stream || it->second.cid != mine(r).cid)
            throw Refusal{"That screen isn't shared any more."};
        it->second.viewers.insert(r.me().uid);
        // A new viewer comes in between frames that build on earlier ones, and needs a whole
        // picture to start from.
        r.s.toAccount(it->first, packet("stream_key"));
    }
    r.s.toAccount(it->first, packet("stream_viewers").s("n", int(it->second.viewers.size())));
}

static void picture(Request& r) {
    r.from.screenBytes += Id(r.text("d").size()); // also counts frames that arrive after "stream_stop"
    if (r.s.screenAcks) r.s.send(r.from, packet("sack").s("n", r.from.screenBytes));
    auto me = r.w.voice.find(r.from.uid);
    if (me == r.w.voice.end() || !me->second.stream) return;
    Voice& v = me->second;
    Pkt p = r.p;
    p.s("u", v.uid);
    for (Client& c : r.s.clients) {
        // Viewers are noted by account, so the frame goes to each connection of such an account.
        if (!v.viewers.count(c.uid)) continue;
        if (c.wire->backlog() > SLOW_VIEWER_BYTES) v.skipped = true;
        else r.s.send(c, p);
    }
    // exchange marks a review as waiting, so a sharer has at most one at a time, however many
    // frames arrive. At the full rate with nothing missed, none is scheduled.
    if ((v.skipped || v.kbps < v.fullKbps) && !std::exchange(v.reviewing, true))
        r.s.later(RATE_REVIEW_MS, [&s = r.s, uid = v.uid] { reviewRate(s, uid); });
}

static void nothing(Request&) {}

void voiceRoutes(Routes& routes) {
    routes["voice_join"] = {join, OWN};
    routes["voice_leave"] = {leave, QUIET};
    routes["voice_state"] = {state, QUIET};
    routes["call_decline"] = {decline, QUIET};
    routes["va"] = {sound, QUIET};
    routes["server_mute"] = {serverMute, OK};
    routes["voice_kick"] = {kick, OK};
    routes["stream_start"] = {streamStart, OK};
    routes["stream_stop"] = {streamStop, QUIET};
    routes["stream_watch"] = {streamWatch, OK};
    routes["sv"] = {picture, QUIET};
    routes["sack"] = {nothing, QUIET};
}

} // namespace standin
