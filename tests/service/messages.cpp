// Messages: sending, editing, deleting, reactions, pins, history pages, read marks and typing.
#include "requests.h"

#include <algorithm>

namespace standin {

// Changes messages and reads them back. New messages go through post, which stores them in the
// channel's map and tells the channel; edits, pins and reactions alter the stored message and go
// out through changed. The reading requests collect records and hand them to answerWith, which
// introduces unknown authors first. The map is ordered by message number, and history pages depend
// on that.
static const size_t PAGE = 50;

// Tests the start of the name only. send uses it to choose which permission a file needs.
static bool isVoice(const Attachment& a) { return lower(a.name).rfind("voice-message", 0) == 0; }
// The whole text has to be a single address, so one with a space or a line break in it is an
// ordinary message.
static bool isGif(const std::string& text) {
    return text.rfind("https://", 0) == 0 && text.size() > 4 && text.compare(text.size() - 4, 4, ".gif") == 0 &&
           text.find_first_of(" \n") == std::string::npos;
}

// Sends the accounts of authors whom the reader doesn't know, for example because they left the server.
static void introduce(Service& s, Client& to, const std::vector<Rec>& messages) {
    // A set, so somebody who wrote many of the messages is sent once.
    std::set<Id> strangers;
    for (const Rec& m : messages)
        for (const char* key : {"uid", "ru"})
            if (Id uid = toNum(rg(m, key)); s.w.account(uid) && !s.w.knows(to.uid, uid)) strangers.insert(uid);
    Pkt p = packet("sync");
    for (Id uid : strangers) p.records.push_back(accountRec(s.w, s.w.accounts[uid], to.uid, s.online(uid)));
    if (!strangers.empty()) s.send(to, p);
}

// ---- sending ----

Message& post(Service& s, Message m) {
    // A time or number that the caller has already set is kept. The number is made from the time,
    // so the time has to be settled first.
    if (!m.ts) m.ts = nowMs();
    if (!m.mid) m.mid = s.w.newMessageId(m.ts);
    Channel& c = s.w.channels[m.cid];
    bool hidden = !c.gid && c.messages.empty(); // the other person may not have this conversation yet
    Message& added = c.messages[m.mid] = m;
    // erase stands before the || so that it runs for every person. The other way round, it would
    // be skipped as soon as hidden is true.
    for (Id uid : c.people)
        if (Account* a = s.w.account(uid)) hidden = a->closed.erase(c.cid) || hidden;
    // Writers have read their own message. Messages with a kind don't move the read mark.
    if (Account* author = s.w.account(m.uid); author && !m.kind) author->acks[c.cid] = m.mid;
    // Both sides get the other's account and then the conversation before the message itself, so
    // the client can place it when it arrives.
    if (hidden) {
        for (Id uid : c.people)
            if (Account* a = s.w.account(c.peer(uid)))
                s.toAccount(uid, packet("sync", {accountRec(s.w, *a, uid, s.online(a->uid))}));
        s.syncChannel(c);
    }
    s.toChannel(c, packet("msg", {messageRec(s.w, added)}));
    return added;
}

static void checkMayWrite(Request& r, Channel& c, Id perms) {
    Account& me = r.me();
    if (!c.gid) {
        Account* them = r.w.account(c.peer(me.uid));
        if (!them) throw Refusal{"This account doesn't exist any more."};
        // count comes first because [] would add an empty entry for somebody who isn't there.
        if (them->friends.count(me.uid) && them->friends[me.uid] == "blocked")
            throw Refusal{"You can't write to this person."};
        if (c.request != me.uid) return;
        c.request = 0; // answering accepts the message request
        return r.s.syncChannel(c);
    }
    if (r.w.isMuted(c.gid, me.uid)) throw Refusal{"You're muted in this server."};
    // Starts at 0 for somebody who hasn't written here, so a first message never waits.
    Id& last = c.lastSent[me.uid];
    if (c.slow && !(perms & MANAGE_MESSAGES) && nowMs() - last < c.slow * 1000)
        throw Refusal{"Slowmode is on. Wait " + std::to_string((last + c.slow * 1000 - nowMs()) / 1000 + 1) + " s."};
    last = nowMs();
}

static void send(Request& r) {
    Channel& c = r.channel(SEND);
    Id perms = r.w.perms(c, r.me().uid);
    Message m;
    m.cid = c.cid;
    m.uid = r.me().uid;
    m.content = r.text("content");
    if (m.content.size() > 8000) throw Refusal{"Messages can be up to 2000 characters."};
    std::string files = r.text("files");
    // Walks through a list separated by commas. For the last name find gives npos, which min turns
    // into the length; at then passes the end and the loop stops. "a,b" moves at from 0 to 2 to 4.
    for (size_t at = 0; at < files.size();) {
        size_t end = std::min(files.find(',', at), files.size());
        auto file = r.w.files.find(files.substr(at, end - at));
        if (file == r.w.files.end() || !file->second.done || file->second.owner != m.uid)
            throw Refusal{"A file didn't arrive. Please send it again."};
        m.files.push_back(attachmentOf(file->second));
        // Checked for each file, because voice messages and other attachments need different
        // permissions.
        if (!(perms & (isVoice(m.files.back()) ? SEND_VOICE : ATTACH)))
            throw Refusal{"You don't have permission to do that."};
        at = end + 1;
    }
    if (m.content.empty() && m.files.empty()) throw Refusal{"An empty message can't be sent."};
    if (isGif(m.content) && !(perms & SEND_GIFS)) throw Refusal{"You can't send GIFs in this channel."};
    // Comes after the checks of the content, because it records the time for slowmode and may
    // accept a message request. A message refused above does neither.
    checkMayWrite(r, c, perms);
    // A reply to a message that isn't in this channel is sent as an ordinary message.
    if (c.messages.count(r.num("reply"))) m.reply = r.num("reply");
    m.everyone = perms & MENTION_ALL && c.gid;
    // With files alone the content is empty and [0] gives a null character, so this is skipped. A
    // command that was handled isn't posted.
    if (m.content[0] == '/' && runCommand(r, c, m.content)) return;
    Id mid = post(r.s, m).mid;
    if (r.s.onMessage) r.s.onMessage(r.w.channels[m.cid].messages[mid]);
    tellPlugins(r.s, {"message", c.gid, m.uid, m.cid, mid, m.content});
}

// ---- changing ----

static void changed(Service& s, const Message& m) {
    s.toChannel(s.w.channels[m.cid], packet("msg_update", {messageRec(s.w, m)}));
}

void deleteMessage(Service& s, const Message& m) {
    Channel& c = s.w.channels[m.cid];
    // Copied because m may be the stored message itself, which is gone after erase.
    Id mid = m.mid;
    c.messages.erase(mid);
    s.toChannel(c, packet("msg_del").s("cid", c.cid).s("mid", mid));
}

void setReaction(Service& s, Message& m, const std::string& emoji, Id who, bool on) {
    auto it = std::find_if(m.reactions.begin(), m.reactions.end(), [&](auto& x) { return x.first == emoji; });
    // insert may move the list, so the iterator it returns has to be used from here on.
    if (it == m.reactions.end()) it = m.reactions.insert(it, {emoji, {}});
    // Taking the person out first means that reacting twice counts once. Switching off a reaction
    // nobody has used adds an empty entry here, and the last step removes it again.
    drop(it->second, who);
    if (on) it->second.push_back(who);
    if (it->second.empty()) m.reactions.erase(it);
    changed(s, m);
}

static void edit(Request& r) {
    Message& m = r.message();
    if (m.uid != r.me().uid || m.kind) throw Refusal{"You can only edit your own messages."};
    // The text may be emptied as long as files remain.
    if (r.text("content").empty() && m.files.empty())
        throw Refusal{"An empty message can't be saved. Delete it instead."};
    m.content = r.text("content");
    m.edited = true;
    changed(r.s, m);
}

static void remove(Request& r) {
    Message& m = r.message();
    Channel& c = r.w.channels[m.cid];
    // In a direct conversation, which has no gid, only the author can delete.
    bool allowed = m.uid == r.me().uid || (c.gid && r.w.perms(c, r.me().uid) & MANAGE_MESSAGES);
    if (!allowed) throw Refusal{"You don't have permission to do that."};
    deleteMessage(r.s, m);
}

static void react(Request& r) {
    Message& m = r.message(REACT);
    std::string emoji = r.text("emoji");
    if (emoji.empty() || emoji.size() > 64) throw Refusal{"That isn't an emoji."};
    setReaction(r.s, m, emoji, r.me().uid, r.flag("on"));
    // Plugins hear about added reactions, not about removed ones.
    if (r.flag("on")) tellPlugins(r.s, {"reaction", r.w.channels[m.cid].gid, r.me().uid, m.cid, m.mid, emoji});
}

static void pin(Request& r) {
    Message& m = r.message();
    // Either of the two permissions is enough.
    if (!(r.w.perms(r.w.channels[m.cid], r.me().uid) & (PIN | MANAGE_MESSAGES)))
        throw Refusal{"You don't have permission to do that."};
    m.pinned = r.flag("on");
    changed(r.s, m);
}

// ---- reading ----

static void answerWith(Request& r, Pkt p, const std::vector<Rec>& messages) {
    // Goes first, so the authors are known when the messages arrive.
    introduce(r.s, r.from, messages);
    p.records.insert(p.records.end(), messages.begin(), messages.end());
    r.s.send(r.from, p);
}

static void history(Request& r) {
    Channel& c = r.channel();
    std::vector<Rec> page;
    // lower_bound finds the first message that isn't older than "before", and the walk goes
    // backwards from there, so that message isn't repeated. With 10, 20 and 30 stored and "before"
    // 30, the page is 10 and 20.
    auto end = r.num("before") ? c.messages.lower_bound(r.num("before")) : c.messages.end();
    // Without this permission the answer is an empty page with nothing more to load, not a
    // refusal.
    bool allowed = r.w.perms(c, r.me().uid) & HISTORY;
    while (allowed && end != c.messages.begin() && page.size() < PAGE) page.push_back(messageRec(r.w, (--end)->second));
    std::reverse(page.begin(), page.end());
    bool more = allowed && end != c.messages.begin();
    answerWith(r, packet("history").s("cid", c.cid).s("more", more ? "1" : "0"), page);
}

static void pins(Request& r) {
    Channel& c = r.channel();
    std::vector<Rec> found;
    for (auto& [mid, m] : c.messages)
        if (m.pinned) found.insert(found.begin(), messageRec(r.w, m));
    answerWith(r, packet("pins").s("cid", c.cid), found);
}

static void search(Request& r) {
    Channel& c = r.channel(HISTORY);
    bool more = false;
    std::vector<Rec> found;
    for (const Message* m : findMessages(r.w, c, r.me().uid, r.text("q"), PAGE, more))
        found.push_back(messageRec(r.w, *m));
    answerWith(r, packet("search").s("cid", c.cid).s("q", r.text("q")).s("more", more ? "1" : "0"), found);
}

static void ack(Request& r) {
    Channel& c = r.channel();
    Id& read = r.me().acks[c.cid];
    // The read mark only moves forward, so a late report from another device can't make messages
    // unread again.
    if (read >= r.num("mid")) return;
    read = r.num("mid");
    for (Client& other : r.s.clients) // the same user's other devices
        if (other.uid == r.from.uid && other.no != r.from.no)
            r.s.send(other, packet("sync", {channelRec(r.w, c, other.uid)}));
}

static void typing(Request& r) {
    Channel& c = r.channel(SEND);
    Pkt p = packet("typing").s("cid", c.cid).s("uid", r.me().uid);
    // The packet is chosen for each viewer: the typist and those who can't see the channel get an
    // empty one.
    r.s.toAll([&](Id viewer) { return viewer != r.from.uid && r.w.sees(c, viewer) ? p : Pkt(); });
}

void messageRoutes(Routes& routes) {
    routes["msg_send"] = {send, OK};
    routes["msg_edit"] = {edit, OK};
    routes["msg_delete"] = {remove, OK};
    routes["react"] = {react, OK};
    routes["pin"] = {pin, OK};
    routes["history"] = {history, OWN};
    routes["pins_get"] = {pins, OWN};
    routes["msg_search"] = {search, OWN};
    routes["ack"] = {ack, QUIET};
    routes["typing"] = {typing, QUIET};
}

} // namespace standin
