// Servers: creating, joining, leaving, settings and invites.
#include "requests.h"

#include <algorithm>

namespace standin {

// Handles what happens to whole servers: creating, joining, leaving, deleting, settings,
// ownership, boosts and invites. A typical handler gets the server through r.server or owned,
// which throw a Refusal if a right is missing, then changes the World and sends the new records
// with the sync calls. wholeServer packs what one viewer may see of a server. joinServer and
// leaveServer are the common paths for membership and keep the member list, the account's
// serverOrder and the other members' clients in step. serverRoutes ties the handlers to packet
// types.
Pkt wholeServer(Service& s, Id gid, Id viewer) {
    World& w = s.w;
    Server& server = w.servers[gid];
    Pkt p = packet("guild").s("gid", gid);
    p.records.push_back(serverRec(w, server, viewer));
    // A banned viewer gets the server record alone, without roles, members or channels.
    if (server.bans.count(viewer)) return p;
    for (Role* role : w.rolesOf(gid)) p.records.push_back(roleRec(*role));
    p.records.push_back(memberRec(w, server, viewer));
    for (Channel* c : w.channelsOf(gid))
        if (w.sees(*c, viewer)) p.records.push_back(channelRec(w, *c, viewer));
    // The viewer's own member record is already in the packet, but the account records are added
    // for the viewer too.
    for (auto& [uid, member] : server.members) {
        if (uid != viewer) p.records.push_back(memberRec(w, server, uid));
        if (Account* a = w.account(uid)) p.records.push_back(accountRec(w, *a, viewer, s.online(uid)));
    }
    for (auto& [uid, v] : w.voice)
        if (w.channels[v.cid].gid == gid && w.sees(w.channels[v.cid], viewer)) p.records.push_back(voiceRec(v));
    return p;
}

// Builds a server whose only member is the owner, with a default role and two channels. It sends
// nothing and leaves the owner's serverOrder alone; the caller does both, as create shows.
Id newServer(World& w, Id owner, const std::string& name) {
    Id gid = w.newId();
    Server& server = w.servers[gid];
    server.gid = gid;
    server.owner = owner;
    server.name = name;
    server.created = nowS();
    server.members[owner].joined = nowS();
    Role& everyone = newRole(w, gid, "Members");
    everyone.perms = DEFAULT_PERMS;
    everyone.isDefault = true;
    newChannel(w, gid, "text", "general", 0);
    newChannel(w, gid, "voice", "Lounge", 0);
    return gid;
}

static void create(Request& r) {
    std::string name = cut(r.text("name"), 100);
    if (name.empty()) throw Refusal{"Give your server a name."};
    Id gid = newServer(r.w, r.me().uid, name);
    r.me().serverOrder.push_back(gid);
    r.s.toAccount(r.me().uid, wholeServer(r.s, gid, r.me().uid));
    r.ok.s("gid", gid);
}

// ---- joining and leaving ----

static void announce(Service& s, Server& server, Id uid, bool joined) {
    if (!(joined ? server.joinOn : server.leaveOn)) return;
    Channel* c = s.w.channel(joined ? server.joinCid : server.leaveCid);
    // The stored channel may have been deleted or may belong to another server; then there is no
    // notice.
    if (!c || c->gid != server.gid) return;
    std::string text = joined ? server.joinText : server.leaveText;
    // The search goes on behind the inserted value, so a user whose name contains {user} can't
    // cause an endless loop. joinServer and leaveServer change the member list first: {count}
    // includes a newcomer and no longer includes somebody who left. With 12 members, the next one
    // to join reads 13.
    for (auto& [word, value] : {std::pair<std::string, std::string>{"{user}", s.w.nameOf(uid)},
                                {"{server}", server.name},
                                {"{count}", std::to_string(server.members.size())}})
        for (size_t at = 0; (at = text.find(word, at)) != std::string::npos; at += value.size())
            text.replace(at, word.size(), value);
    Message m;
    m.cid = c->cid;
    m.uid = uid;
    m.content = text;
    // A kind other than 0 marks a notice, which findMessages leaves out of its results.
    m.kind = joined ? 1 : 2;
    post(s, m);
}

// Does nothing for an unknown account or an existing member, so a repeated call does no harm. Bans
// and invites are the caller's business: join checks them, while enter in signin.cpp adds new
// accounts to official servers directly.
void joinServer(Service& s, Id gid, Id uid) {
    Server& server = s.w.servers[gid];
    Account* a = s.w.account(uid);
    if (!a || server.members.count(uid)) return;
    // The entry has to exist before anything is sent, because the member records below are built
    // from it.
    Member& member = server.members[uid];
    member.joined = nowS();
    member.roles = server.newRoles;
    if (!has(a->serverOrder, gid)) a->serverOrder.push_back(gid);
    // Without this the new server would change its place in the rail at the next sign-in.
    s.toAccount(uid, packet("guild_order").s("order", joinIds(a->serverOrder)));
    if (s.online(uid)) s.toAccount(uid, wholeServer(s, gid, uid));
    // The newcomer has already been served by wholeServer and gets a packet without a type, which
    // toServer doesn't send. The others need just the new account and its membership.
    s.toServer(gid, [&](Id viewer) {
        return viewer == uid
                   ? Pkt()
                   : packet("sync", {accountRec(s.w, *a, viewer, s.online(uid)), memberRec(s.w, server, uid)});
    });
    announce(s, server, uid, true);
    tellPlugins(s, {"join", gid, uid});
}

// Takes a member out without asking whether they own the server or whether it is official; leave
// does that. The voice channel is left first, while the membership still exists.
void leaveServer(Service& s, Id gid, Id uid) {
    Server& server = s.w.servers[gid];
    auto v = s.w.voice.find(uid);
    if (v != s.w.voice.end() && s.w.channels[v->second.cid].gid == gid) leaveVoice(s, uid);
    server.members.erase(uid);
    if (Account* a = s.w.account(uid)) {
        drop(a->serverOrder, gid);
        // A boost ends with the membership, or the account would go on boosting a server it has
        // left.
        if (a->boost == gid) a->boost = 0;
    }
    // The person leaving drops the whole server, while those who stay drop one member.
    s.remove(uid, {{"k", "g"}, {"gid", std::to_string(gid)}});
    s.toServer(gid, [&](Id) {
        return packet("remove", {{{"k", "m"}, {"gid", std::to_string(gid)}, {"uid", std::to_string(uid)}}});
    });
    announce(s, server, uid, false);
    tellPlugins(s, {"leave", gid, uid});
}

// Returns null if the code is unknown, its server is gone, or the invite has expired or is used
// up. A 0 in expires or max means no limit. With max at 5, the invite works while uses is 0 to 4.
// The pointer leads into w.invites and ends with the entry.
static Invite* usable(World& w, const std::string& code) {
    auto it = w.invites.find(code);
    if (it == w.invites.end() || !w.server(it->second.gid)) return nullptr;
    Invite& i = it->second;
    return (i.expires && i.expires < nowS()) || (i.max && i.uses >= i.max) ? nullptr : &i;
}

static void join(Request& r) {
    Invite* invite = usable(r.w, r.text("code"));
    if (!invite) throw Refusal{"This invite is invalid or has expired."};
    Id uid = r.me().uid;
    if (r.w.servers[invite->gid].bans.count(uid)) throw Refusal{"You're banned from this server."};
    // Has to come before joinServer, after which isMember would be true. Somebody who is already a
    // member doesn't use up the invite.
    if (!r.w.isMember(invite->gid, uid)) invite->uses++;
    joinServer(r.s, invite->gid, uid);
    r.ok.s("gid", invite->gid);
}

static void leave(Request& r) {
    Server& server = r.server();
    if (server.owner == r.me().uid) throw Refusal{"Give the server to somebody else first, or delete it."};
    // Official servers are joined by each new account in enter, and can't be left.
    if (server.official) throw Refusal{"Everybody is in this server."};
    leaveServer(r.s, server.gid, r.me().uid);
}

static void remove(Request& r) {
    Server& server = r.server(DELETE_SERVER);
    if (!checkCode(r, r.me(), r.text("code"))) throw Refusal{"That code isn't right."};
    Id gid = server.gid;
    // The ids are collected first, so the loop below doesn't depend on the member list while
    // packets are sent and voice channels are left.
    Ids people;
    for (auto& [uid, member] : server.members) people.push_back(uid);
    for (Id uid : people) {
        auto v = r.w.voice.find(uid);
        // This must happen before the channels are erased: looking one up with [] afterwards would
        // create an empty channel.
        if (v != r.w.voice.end() && r.w.channels[v->second.cid].gid == gid) leaveVoice(r.s, uid);
        r.s.remove(uid, {{"k", "g"}, {"gid", std::to_string(gid)}});
        if (Account* a = r.w.account(uid)) drop(a->serverOrder, gid);
    }
    std::erase_if(r.w.channels, [gid](auto& c) { return c.second.gid == gid; });
    std::erase_if(r.w.roles, [gid](auto& role) { return role.second.gid == gid; });
    std::erase_if(r.w.invites, [gid](auto& invite) { return invite.second.gid == gid; });
    // `server` refers into this map and is invalid from here on, which is why the steps above use
    // the copied gid.
    r.w.servers.erase(gid);
}

// ---- settings ----

static void update(Request& r) {
    Server& server = r.server(MANAGE_SERVER);
    if (r.text("name").empty()) throw Refusal{"A server needs a name."};
    // The old values are kept for the undo action below, as the fields are about to be
    // overwritten.
    std::string name = server.name, desc = server.desc, icon = server.icon;
    server.name = cut(r.text("name"), 100);
    server.desc = cut(r.text("desc"), 1000);
    // A request without an icon keeps the old one; an empty icon removes it.
    if (r.p.records[0].count("icon")) server.icon = r.text("icon");
    r.s.syncServer(server.gid);
    // The undo action may run long after this request has ended. It therefore captures the service
    // pointer, the id and copies of the texts, and looks the server up again instead of keeping a
    // reference to it or to `r`.
    Service* s = &r.s;
    r.s.log(server.gid, r.me().uid, "server_update", server.name, name == server.name ? "" : "Was called " + name,
            [s, gid = server.gid, name, desc, icon] {
                Server& server = s->w.servers[gid];
                server.name = name;
                server.desc = desc;
                server.icon = icon;
                s->syncServer(gid);
            });
    r.say("Saved");
}

static void welcome(Request& r) {
    Server& server = r.server(MANAGE_SERVER);
    // All these settings are replaced together, so a client has to send the unchanged ones as
    // well. joinServer gives newRoles to each newcomer; announce uses the rest.
    server.newRoles = splitIds(r.text("ar"));
    server.joinOn = r.flag("jon");
    server.joinCid = r.num("jcid");
    server.joinText = r.text("jmsg");
    server.leaveOn = r.flag("lon");
    server.leaveCid = r.num("lcid");
    server.leaveText = r.text("lmsg");
    r.s.syncServer(server.gid);
    r.s.log(server.gid, r.me().uid, "welcome_update", "", "");
    r.say("Saved");
}

// Stricter than a permission: no role is enough, only being the owner.
static Server& owned(Request& r) {
    Server& server = r.server();
    if (server.owner != r.me().uid) throw Refusal{"Only the owner can do that."};
    return server;
}

static void crown(Request& r) {
    Server& server = owned(r);
    server.crown = r.flag("show");
    r.s.syncServer(server.gid);
    r.s.log(server.gid, r.me().uid, "crown", "", server.crown ? "Shown" : "Hidden");
}

static void transfer(Request& r) {
    Server& server = owned(r);
    // The owner has to be among the members, as in newServer, because r.server refuses anybody who
    // isn't.
    if (!server.members.count(r.num("uid"))) throw Refusal{"That person isn't in this server."};
    if (!checkCode(r, r.me(), r.text("code"))) throw Refusal{"That code isn't right."};
    server.owner = r.num("uid");
    r.s.syncServer(server.gid);
    // Channel records are made for each viewer, so they are sent again after the change. The
    // former owner stays a member.
    r.s.syncChannels(server.gid);
    r.s.log(server.gid, r.me().uid, "transfer", r.w.nameOf(server.owner), "");
    r.say(r.w.nameOf(server.owner) + " owns the server now");
}

static void byFounder(Request& r) {
    if (!r.me().founder) throw Refusal{"Only Quorvel can do that."};
    // Looked up directly and not through r.server, so the founder doesn't have to be a member. Two
    // packet types arrive here, and the type decides which field is set.
    Server* server = r.w.server(r.num("gid"));
    if (!server) throw Refusal{"This server doesn't exist any more."};
    if (r.p.type == "guild_badge") server->badge = int(r.num("badge"));
    else server->official = r.flag("on");
    r.s.syncServer(server->gid);
}

static void order(Request& r) {
    r.me().serverOrder = splitIds(r.text("order"));
    for (Client& c : r.s.clients) // the same user's other devices
        if (c.uid == r.from.uid && &c != &r.from) r.s.send(c, packet("guild_order").s("order", r.text("order")));
}

static void boost(Request& r) {
    Server& server = r.server();
    if (r.me().plusUntil < nowS()) throw Refusal{"You need Quor+ to boost a server."};
    // An account has a single boost, so choosing a new server takes it from the former one. Moving
    // it from server 5 to server 9 changes both, and both are sent again.
    Id before = r.me().boost;
    r.me().boost = r.flag("on") ? server.gid : 0;
    r.s.syncAccount(r.me().uid);
    if (before && before != server.gid) r.s.syncServer(before);
    r.s.syncServer(server.gid);
    r.say(r.flag("on") ? "You boost " + server.name : "Boost removed");
}

// ---- invites ----

static void inviteCreate(Request& r) {
    Server& server = r.server(INVITE);
    std::string code = randomText(8);
    // Valid for 7 * 86400 = 604800 seconds, with no limit on the number of uses.
    r.w.invites[code] = {server.gid, r.me().uid, nowS() + 7 * 86400, 0, 0};
    r.s.send(r.from, packet("invite").s("code", code).s("gid", server.gid));
}

static void inviteInfo(Request& r) {
    Pkt p = packet("invite_info").s("code", r.text("code"));
    Invite* invite = usable(r.w, r.text("code"));
    // A dead invite is a normal answer here and not a refusal. Nothing in this handler calls me(),
    // so it also works for a client that hasn't signed in.
    if (!invite) return r.s.send(r.from, p.s("bad", "1"));
    Server& server = r.w.servers[invite->gid];
    int online = 0;
    for (auto& [uid, member] : server.members) {
        Account* a = r.w.account(uid);
        // A connected member counts unless invisible; one without a connection counts unless
        // `away` is "offline".
        online += a && (r.s.online(uid) ? a->status != "invisible" : a->away != "offline");
    }
    p.s("gid", server.gid).s("name", server.name).s("icon", server.icon).s("badge", server.badge);
    p.s("members", int(server.members.size())).s("online", online);
    r.s.send(r.from, p.s("joined", server.members.count(r.from.uid) ? "1" : "0"));
}

static void invitesGet(Request& r) {
    Server& server = r.server(MANAGE_SERVER);
    Pkt p = packet("invites").s("gid", server.gid);
    // Expired and used-up invites are listed too, since only usable filters them out.
    for (auto& [code, i] : r.w.invites)
        if (i.gid == server.gid)
            p.records.push_back({{"code", code},
                                 {"creator", std::to_string(i.creator)},
                                 {"expires", std::to_string(i.expires)},
                                 {"uses", std::to_string(i.uses)},
                                 {"max", std::to_string(i.max)}});
    r.s.send(r.from, p);
}

static void inviteDelete(Request& r) {
    auto it = r.w.invites.find(r.text("code"));
    if (it == r.w.invites.end()) throw Refusal{"That invite is gone already."};
    // The server is taken from the invite and not from the request, so the permission is tested
    // where the invite belongs. Its creator may always revoke it.
    if (it->second.creator != r.me().uid && !(r.w.serverPerms(it->second.gid, r.me().uid) & MANAGE_SERVER))
        throw Refusal{"You don't have permission to do that."};
    r.w.invites.erase(it);
    r.say("Invite revoked");
}

// With OK, the fields that create and join put into r.ok reach the client. The invite requests
// marked OWN send their own packet; order is QUIET because the sending device already shows the
// new order.
void serverRoutes(Routes& routes) {
    routes["guild_create"] = {create, OK};
    routes["guild_join"] = {join, OK};
    routes["guild_leave"] = {leave, OK};
    routes["guild_delete"] = {remove, OK};
    routes["guild_update"] = {update, OK};
    routes["guild_welcome"] = {welcome, OK};
    routes["guild_crown"] = {crown, OK};
    routes["guild_badge"] = {byFounder, OK};
    routes["guild_official"] = {byFounder, OK};
    routes["guild_order"] = {order, QUIET};
    routes["transfer"] = {transfer, OK};
    routes["boost"] = {boost, OK};
    routes["invite_create"] = {inviteCreate, OWN};
    routes["invite_info"] = {inviteInfo, OWN};
    routes["invites_get"] = {invitesGet, OWN};
    routes["invite_delete"] = {inviteDelete, OK};
}

} // namespace standin
