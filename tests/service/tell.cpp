// Who gets which packet: one client, the people of a server or a channel; and records after a change.
#include "service.h"

namespace standin {

Pkt packet(const char* type, std::vector<Rec> records) { return Pkt{type, std::move(records)}; }

// Like `encode`, but without its limit of 1000 records: "ready" must come in one piece.
static std::string frameOf(const Pkt& p) {
    if (p.records.size() <= 1000) return encode(p);
    // Encodes the packet without records, then takes off the 4 bytes of size in front and the 2
    // bytes of record count at the end, which are written anew below.
    std::string out = encode(Pkt{p.type, {}}).substr(4);
    out.resize(out.size() - 2);
    // The count has two bytes, high one first: 1500 records give 05 DC. More than 65535 would not
    // fit.
    out += char(p.records.size() >> 8);
    out += char(p.records.size());
    // Each record is encoded alone in a packet without a type; skipping 4 bytes of size, 1 for the
    // empty type and 2 of count leaves just the record.
    for (const Rec& r : p.records) out += encode(Pkt{"", {r}}).substr(4 + 1 + 2);
    std::string size;
    // The size is also written high byte first and doesn't include its own 4 bytes.
    for (int shift = 24; shift >= 0; shift -= 8) size += char(out.size() >> shift);
    return size + out;
}

void Service::send(Client& c, const Pkt& p) {
    // `rephrase` may turn one packet into several or none; each result is a frame of its own and
    // is counted as one.
    for (const Pkt& said : rephrase ? rephrase(p) : std::vector{p}) {
        // Checked for every frame, because the cut below can end the connection in the middle of
        // this loop.
        if (c.ending) return;
        c.wire->put(frameOf(said));
        framesSent++;
        // 0 means that no cut is planned. The count is shared by all connections: at 1, the next
        // frame to any client is still queued, then that client is ended.
        if (cutAfter && --cutAfter == 0) end(c);
    }
}

// Reaches every connection of the account. Id 0 belongs to connections that are not signed in, and
// they get nothing.
void Service::toAccount(Id uid, const Pkt& p) {
    for (Client& c : clients)
        if (c.uid == uid && uid) send(c, p);
}

// `make` builds a packet for each signed-in connection, as records can differ by viewer. A packet
// without a type means that this viewer gets nothing.
void Service::toAll(const std::function<Pkt(Id)>& make) {
    for (Client& c : clients) {
        if (!c.uid) continue;
        Pkt p = make(c.uid);
        if (!p.type.empty()) send(c, p);
    }
}

void Service::toServer(Id gid, const std::function<Pkt(Id)>& make) {
    Server* server = w.server(gid);
    if (!server) return;
    // Members who are banned see only the ban screen.
    toAll(
        [&](Id viewer) { return server->members.count(viewer) && !server->bans.count(viewer) ? make(viewer) : Pkt(); });
}

void Service::toChannel(const Channel& channel, const Pkt& p) {
    toAll([&](Id viewer) { return w.sees(channel, viewer) ? p : Pkt(); });
}

bool Service::online(Id uid) const {
    for (const Client& c : clients)
        if (c.uid == uid) return true;
    return false;
}

// Tells those who know the account. With `self` false, its own connections are left out.
void Service::syncAccount(Id uid, bool self) {
    Account* a = w.account(uid);
    if (!a) return;
    bool connected = online(uid);
    toAll([&](Id viewer) {
        if (viewer == uid && !self) return Pkt();
        return w.knows(viewer, uid) ? packet("sync", {accountRec(w, *a, viewer, connected)}) : Pkt();
    });
}

void Service::syncServer(Id gid) {
    toAll([&](Id viewer) {
        return w.isMember(gid, viewer) ? packet("sync", {serverRec(w, w.servers[gid], viewer)}) : Pkt();
    });
}

// The packet removes the channel for a viewer who can't see it. For others it includes the people in its call.
Pkt Service::channelFor(const Channel& c, Id viewer) {
    if (!w.sees(c, viewer)) return packet("remove", {{{"k", "c"}, {"cid", std::to_string(c.cid)}}});
    Pkt p = packet("sync", {channelRec(w, c, viewer)});
    for (const auto& [uid, v] : w.voice)
        if (v.cid == c.cid) p.records.push_back(voiceRec(v));
    return p;
}

void Service::syncChannel(const Channel& c) {
    auto record = [&](Id viewer) { return channelFor(c, viewer); };
    // Channels of a server go to its members, and channels with a list of people to those people;
    // `channelFor` decides what each may see.
    if (c.gid) toServer(c.gid, record);
    for (Id uid : c.people)
        if (Account* a = w.account(uid)) toAccount(a->uid, record(uid));
}

void Service::syncChannels(Id gid) {
    for (Channel* c : w.channelsOf(gid)) syncChannel(*c);
}

void Service::syncMember(Id gid, Id uid) {
    toServer(gid, [&](Id) { return packet("sync", {memberRec(w, w.servers[gid], uid)}); });
}

void Service::syncVoice(Id uid) {
    auto v = w.voice.find(uid);
    // Does nothing for someone who is in no call, so the end of a call can't be announced this
    // way.
    if (v != w.voice.end()) toChannel(w.channels[v->second.cid], packet("vs", {voiceRec(v->second)}));
}

void Service::remove(Id uid, const Rec& what) { toAccount(uid, packet("remove", {what})); }

void Service::log(Id gid, Id actor, const std::string& action, const std::string& target, const std::string& detail,
                  std::function<void()> undo) {
    AuditEntry entry;
    entry.id = w.newId();
    entry.actor = actor;
    entry.at = nowS();
    entry.action = action;
    entry.target = target;
    entry.detail = detail;
    // The action is only stored here, with the entry, and is not run.
    entry.undo = std::move(undo);
    w.servers[gid].audit.push_back(std::move(entry));
}

} // namespace standin
