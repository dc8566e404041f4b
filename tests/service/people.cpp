// Presence, friends, profiles and the opening of direct conversations.
#include "requests.h"

namespace standin {

// A status outside these four leaves the old one standing, while the custom text is replaced on
// each call.
static void presence(Request& r) {
    Account& a = r.me();
    std::string status = r.text("status");
    if (status == "online" || status == "idle" || status == "dnd" || status == "invisible") a.status = status;
    a.custom = cut(r.text("custom"), 240);
    r.s.syncAccount(a.uid);
}

// ---- friends ----

static std::string between(const Account& a, Id other) {
    // Reads one direction only: what `a` has noted about the other, as "friend", "incoming",
    // "outgoing" or "blocked". An empty text means that nothing is noted. The other person's view
    // needs a second call with the roles swapped.
    auto state = a.friends.find(other);
    return state == a.friends.end() ? "" : state->second;
}

// Writes one side of a relation and tells that account's clients, so a change to both sides takes
// two calls. An empty state erases the entry, and a removal is sent only if there was one.
static void setFriend(Service& s, Id uid, Id other, const std::string& state) {
    Account& a = s.w.accounts[uid];
    if (state.empty()) {
        if (a.friends.erase(other)) s.remove(uid, {{"k", "f"}, {"uid", std::to_string(other)}});
        return;
    }
    a.friends[other] = state;
    s.toAccount(uid,
                packet("sync", {accountRec(s.w, s.w.accounts[other], uid, s.online(other)), friendRec(other, state)}));
}

// The result exists and is never the requester, so callers need no further check before they write
// relations with it.
static Account& other(Request& r) {
    Account* a = r.w.account(r.num("uid"));
    if (!a || a->uid == r.me().uid) throw Refusal{"There is nobody like that."};
    return *a;
}

// Serves new requests and acceptances alike. If A has asked B, B holds "incoming" for A; when B
// calls this, both sides become "friend". With nothing noted, the caller gets "outgoing" and the
// other side "incoming".
static void befriend(Request& r, Account& them) {
    Account& me = r.me();
    std::string state = between(me, them.uid);
    if (state == "friend") throw Refusal{"You're already friends with " + them.display + "."};
    if (state == "outgoing") throw Refusal{"You already sent " + them.display + " a request."};
    // A block is noted on the blocker's side, so it has to be read from their entry and not from
    // `state`.
    if (between(them, me.uid) == "blocked") throw Refusal{"You can't add this person."};
    bool both = state == "incoming";
    setFriend(r.s, me.uid, them.uid, both ? "friend" : "outgoing");
    setFriend(r.s, them.uid, me.uid, both ? "friend" : "incoming");
    r.say(both ? "You and " + them.display + " are friends now" : "Friend request sent to " + them.display);
}

static void friendAdd(Request& r) {
    std::string name = r.text("username");
    Account* them = r.w.account(!name.empty() && name[0] == '@' ? name.substr(1) : name);
    if (!them || them == &r.me()) throw Refusal{"There is nobody called " + name + "."};
    befriend(r, *them);
}

static void friendAccept(Request& r) {
    if (between(r.me(), other(r).uid) != "incoming") throw Refusal{"That request isn't there any more."};
    // With the state known to be "incoming", this takes the path that makes both sides friends.
    befriend(r, other(r));
}

static void friendRemove(Request& r) {
    Id uid = r.num("uid"); // may be of a deleted account
    // Has to be read before the next line erases the entry. Lifting a block changes the
    // requester's side alone.
    bool unblock = between(r.me(), uid) == "blocked";
    setFriend(r.s, r.me().uid, uid, "");
    // setFriend looks accounts up with [], which would bring a deleted one back as an empty entry,
    // hence the check.
    if (!unblock && r.w.account(uid)) setFriend(r.s, uid, r.me().uid, "");
}

static void block(Request& r) {
    Account& them = other(r);
    setFriend(r.s, r.me().uid, them.uid, "blocked");
    // If both have blocked each other, their block stays; a friendship or a pending request is
    // erased.
    if (between(them, r.me().uid) != "blocked") setFriend(r.s, them.uid, r.me().uid, "");
    r.say(them.display + " is blocked");
}

// ---- direct conversations ----

// True if `me` may write to `them` without a message request.
static bool admits(World& w, Account& them, Id me) {
    // Policy 0 lets everybody write and policy 2 nobody beyond the allowed and the friends; with
    // other values a shared server is enough.
    if (them.dmPolicy == 0 || has(them.dmAllow, me) || between(them, me) == "friend") return true;
    if (them.dmPolicy == 2) return false;
    for (auto& [gid, server] : w.servers)
        if (server.members.count(me) && server.members.count(them.uid)) return true;
    return false;
}

// Returns the existing conversation of the two, or makes one. `request` is decided at creation
// only: it holds the id of the person who still has to accept.
Channel& openDirect(World& w, Id me, Id them) {
    if (Channel* known = w.directWith(me, them)) return *known;
    Id cid = w.newId();
    Channel& c = w.channels[cid];
    c.cid = cid;
    c.type = "dm";
    c.people = {me, them};
    if (!admits(w, w.accounts[them], me)) c.request = them;
    return c;
}

static void dmOpen(Request& r) {
    Account& them = other(r);
    if (between(them, r.me().uid) == "blocked") throw Refusal{"You can't write to this person."};
    Channel& c = openDirect(r.w, r.me().uid, them.uid);
    // Undoes an earlier dmClose, which hides the conversation for one person and leaves the
    // channel itself in place.
    r.me().closed.erase(c.cid);
    r.s.send(r.from,
             packet("sync", {accountRec(r.w, them, r.me().uid, r.s.online(them.uid)), channelRec(r.w, c, r.me().uid)}));
    r.ok.s("cid", c.cid).s("call", r.flag("call") ? "1" : "0");
}

static void dmClose(Request& r) { r.me().closed.insert(r.channel().cid); }

static void dmRequest(Request& r) {
    Channel& c = r.channel();
    // Only the person whose id stands in `request` can answer; the sender is refused here too.
    if (c.request != r.me().uid) throw Refusal{"There is no request to answer."};
    c.request = 0;
    if (r.flag("accept")) return r.s.syncChannel(c);
    // The id and the list of people are copied, and the channel is erased last, because `c` refers
    // to nothing after that.
    Id cid = c.cid;
    for (Id uid : Ids(c.people)) r.s.remove(uid, {{"k", "c"}, {"cid", std::to_string(cid)}});
    r.w.channels.erase(cid);
}

static void profileGet(Request& r) {
    Account* a = r.w.account(r.num("uid"));
    if (!a) throw Refusal{"This account doesn't exist any more."};
    // Servers that both belong to. Asking for one's own profile therefore lists all of one's
    // servers.
    Ids mutual;
    for (auto& [gid, server] : r.w.servers)
        if (server.members.count(a->uid) && server.members.count(r.me().uid)) mutual.push_back(gid);
    Pkt p = packet("profile").s("uid", a->uid).s("name", a->name).s("display", a->display).s("bio", a->bio);
    p.s("pronouns", a->pronouns).s("banner", a->banner).s("created", a->created).s("avatar", a->avatar);
    r.s.send(r.from, p.s("mutual", joinIds(mutual)));
}

void peopleRoutes(Routes& routes) {
    routes["presence"] = {presence, QUIET};
    routes["friend_add"] = {friendAdd, OK};
    routes["friend_accept"] = {friendAccept, OK};
    routes["friend_remove"] = {friendRemove, OK};
    routes["block"] = {block, OK};
    routes["dm_open"] = {dmOpen, OK};
    routes["dm_close"] = {dmClose, OK};
    routes["dm_request"] = {dmRequest, OK};
    routes["profile_get"] = {profileGet, OWN};
}

} // namespace standin
