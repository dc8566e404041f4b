// Mutes, kicks, bans with their appeals, the audit log and reports.
#include "requests.h"

#include <algorithm>

namespace standin {

// Carries out moderation in a server and records it in the audit log. Mutes, kicks and bans pass
// through target, which refuses the caller and anybody whose rank isn't strictly below the
// caller's. A ban either removes the person or keeps them as a banned member, and lift ends it for
// unban, the timer and an undo from the log. Log entries may carry such an undo, which auditRevert
// runs once. Reports are stored apart from this and shown to their authors.
static Id target(Request& r, Server& server) {
    Id uid = r.num("uid");
    if (!r.w.account(uid) && !server.members.count(uid)) throw Refusal{"There is nobody like that."};
    if (uid == r.me().uid) throw Refusal{"You can't do that to yourself."};
    if (r.w.rank(server.gid, uid) >= r.w.rank(server.gid, r.me().uid))
        throw Refusal{"That person's role isn't below yours."};
    return uid;
}

// Accepts a null server, so a lookup can be passed in directly. The pointer leads into the bans
// map and is invalid once that ban is erased.
static Ban* banOf(Server* server, Id uid) {
    if (!server) return nullptr;
    auto ban = server->bans.find(uid);
    return ban == server->bans.end() ? nullptr : &ban->second;
}

// ---- mute and kick ----

static void mute(Request& r) {
    Server& server = r.server(MUTE_MEMBERS);
    // One request serves both directions: a duration above 0 mutes for that many seconds from now,
    // and anything else ends the mute and clears its reason and author.
    Id uid = target(r, server), seconds = r.num("dur");
    auto member = server.members.find(uid);
    // target also lets through people with an account who aren't members, so membership needs its
    // own check.
    if (member == server.members.end()) throw Refusal{"That person isn't in this server."};
    member->second.mutedUntil = seconds > 0 ? nowS() + seconds : 0;
    member->second.muteReason = seconds > 0 ? r.text("reason") : "";
    member->second.mutedBy = seconds > 0 ? r.me().uid : 0;
    r.s.syncMember(server.gid, uid);
    r.s.log(server.gid, r.me().uid, seconds > 0 ? "mute" : "unmute", r.w.nameOf(uid), r.text("reason"));
    r.say(r.w.nameOf(uid) + (seconds > 0 ? " is muted" : " can talk again"));
}

static void sendAway(Request& r, Server& server, Id uid, Id until, bool ban) {
    // The notice goes out before the person leaves, so the client learns the reason before the
    // server disappears. For a kick the end time is 0.
    r.s.toAccount(uid, packet("kicked")
                           .s("name", server.name)
                           .s("reason", r.text("reason"))
                           .s("ban", ban ? "1" : "0")
                           .s("exp", until));
    leaveServer(r.s, server.gid, uid);
}

static void kick(Request& r) {
    Server& server = r.server(KICK);
    Id uid = target(r, server);
    if (!server.members.count(uid)) throw Refusal{"That person isn't in this server."};
    sendAway(r, server, uid, 0, false);
    r.s.log(server.gid, r.me().uid, "kick", r.w.nameOf(uid), r.text("reason"));
    r.say(r.w.nameOf(uid) + " was removed");
}

// ---- bans ----

static void lift(Service& s, Id gid, Id uid) {
    Server& server = s.w.servers[gid];
    Ban* ban = banOf(&server, uid);
    // A ban may already have ended in another way, so the timer, unban and undo can come in any
    // order.
    if (!ban) return;
    // Read before erase, which destroys the ban that the pointer leads to.
    bool kept = ban->keep;
    server.bans.erase(uid);
    // Only somebody who was kept as a member gets the server back here. People who were sent away
    // have to join again themselves.
    if (!kept || !server.members.count(uid)) return;
    s.toAccount(uid, wholeServer(s, gid, uid));
    s.syncMember(gid, uid);
}

static void ban(Request& r) {
    Server& server = r.server(BAN);
    Id uid = target(r, server), gid = server.gid;
    Ban& ban = server.bans[uid];
    // Banning somebody again replaces the old ban completely, including its appeal, so the person
    // may appeal once more.
    ban = {};
    ban.reason = r.text("reason");
    ban.by = r.me().uid;
    ban.at = nowS();
    // An absolute time in seconds, where 0 means that the ban has no end.
    ban.until = r.num("dur") > 0 ? nowS() + r.num("dur") : 0;
    // Keeping is possible only for somebody who is a member at this moment.
    ban.keep = r.flag("keep") && server.members.count(uid);
    if (ban.until)
        r.s.later(int(std::min<Id>(r.num("dur"), 86400 * 20) * 1000), [s = &r.s, gid, uid, until = ban.until] {
            // The ban is looked up again by number, because it may have been lifted or replaced
            // since. A replacement with another end time isn't touched by this timer.
            Ban* ban = banOf(s->w.server(gid), uid);
            if (ban && ban->until == until) lift(*s, gid, uid);
        });
    if (ban.keep) {
        // The person may be in a voice channel of another server, and that one isn't left.
        auto v = r.w.voice.find(uid);
        if (v != r.w.voice.end() && r.w.channels[v->second.cid].gid == gid) leaveVoice(r.s, uid);
        r.s.toAccount(uid, packet("sync", {serverRec(r.w, server, uid)}));
        // Somebody who isn't a member passes both branches: the ban is stored, but there is nobody
        // to remove.
        r.s.syncMember(gid, uid);
    } else if (server.members.count(uid)) {
        sendAway(r, server, uid, ban.until, true);
    }
    // The undo holds numbers instead of references, since it can run long after this request has
    // ended.
    r.s.log(gid, r.me().uid, "ban", r.w.nameOf(uid), r.text("reason"), [s = &r.s, gid, uid] { lift(*s, gid, uid); });
    r.say(r.w.nameOf(uid) + " is banned");
}

static void unban(Request& r) {
    Server& server = r.server(BAN);
    // The number is taken as it came, without target, so the ban of somebody whose account is gone
    // can be lifted too.
    lift(r.s, server.gid, r.num("uid"));
    r.s.log(server.gid, r.me().uid, "unban", r.w.nameOf(r.num("uid")), "");
    r.say(r.w.nameOf(r.num("uid")) + " isn't banned any more");
}

static void appeal(Request& r) {
    Server* server = r.w.server(r.num("gid"));
    // The server is looked up directly, without asking for a permission, because the person
    // appealing is banned from it.
    Ban* ban = banOf(server, r.me().uid);
    if (!ban) throw Refusal{"You aren't banned from this server."};
    // 0 means no appeal, 1 one that is waiting and 2 one that was denied. Both of the latter block
    // another attempt.
    if (ban->appeal) throw Refusal{"You can appeal only once."};
    if (r.text("text").empty()) throw Refusal{"Write why the ban should end."};
    ban->appeal = 1;
    ban->appealAt = nowS();
    ban->appealText = cut(r.text("text"), 2000);
    r.s.toAccount(r.me().uid, packet("sync", {serverRec(r.w, *server, r.me().uid)}));
    r.s.log(server->gid, r.me().uid, "appeal", "", "");
    r.say("Appeal sent");
}

static void appealDeny(Request& r) {
    Server& server = r.server(BAN);
    Id uid = r.num("uid");
    Ban* ban = banOf(&server, uid);
    // The ban may have run out while the appeal was being read.
    if (!ban) throw Refusal{"That person isn't banned any more."};
    // The ban itself goes on. The appeal stays in the record as denied, and the person is sent the
    // new state.
    ban->appeal = 2;
    r.s.toAccount(uid, packet("sync", {serverRec(r.w, server, uid)}));
    r.s.log(server.gid, r.me().uid, "appeal_deny", r.w.nameOf(uid), "");
}

static void bansGet(Request& r) {
    Server& server = r.server(BAN);
    Pkt p = packet("bans").s("gid", server.gid);
    // Bans by people whose account is gone are listed as well, since the list comes from the
    // server and not from the accounts.
    for (auto& [uid, b] : server.bans)
        p.records.push_back({{"uid", std::to_string(uid)},
                             {"name", r.w.nameOf(uid)},
                             {"reason", b.reason},
                             {"by", r.w.nameOf(b.by)},
                             {"ts", std::to_string(b.at)},
                             {"exp", std::to_string(b.until)},
                             {"keep", b.keep ? "1" : "0"},
                             {"ast", std::to_string(b.appeal)},
                             {"ats", std::to_string(b.appealAt)},
                             {"appeal", b.appealText}});
    r.s.send(r.from, p);
}

// ---- audit log ----

static void auditGet(Request& r) {
    Server& server = r.server(VIEW_AUDIT);
    Id before = r.num("before");
    Pkt p = packet("audit").s("before", r.text("before")).s("more", "0");
    // Runs from the newest entry to the oldest. The test happens before the decrement, so an empty
    // log ends at once and the first entry is still reached.
    for (size_t i = server.audit.size(); i--;) {
        const AuditEntry& e = server.audit[i];
        // "before" is the number of an entry the client already has, so that one is left out too.
        // 0 starts at the newest.
        if (before && e.id >= before) continue;
        // Reached only when another fitting entry exists, so "more" is never announced for an
        // empty rest.
        if (p.records.size() > 50) {
            p.s("more", "1");
            break;
        }
        p.records.push_back({{"id", std::to_string(e.id)},
                             {"action", e.action},
                             {"aname", r.w.nameOf(e.actor)},
                             {"tname", e.target},
                             {"detail", e.detail},
                             {"ts", std::to_string(e.at)},
                             {"rev", e.reverted ? "1" : "0"},
                             {"can", e.undo && !e.reverted ? "1" : "0"}});
    }
    r.s.send(r.from, p);
}

static void auditRevert(Request& r) {
    Server& server = r.server(VIEW_AUDIT | MANAGE_SERVER);
    for (AuditEntry& e : server.audit) {
        if (e.id != r.num("id") || !e.undo || e.reverted) continue;
        // Set before the undo runs, so the entry can't be undone a second time.
        e.reverted = true;
        e.undo();
        r.say("Undone");
        return;
    }
    throw Refusal{"That can't be undone any more."};
}

// ---- reports ----

static void report(Request& r) {
    Report report;
    report.id = r.w.newId();
    report.by = r.me().uid;
    report.at = nowS();
    report.kind = r.text("kind");
    report.reason = r.text("reason");
    report.text = r.text("text");
    // The number belongs to a server, an account or a message, depending on the kind.
    Server* server = r.w.server(r.num("id"));
    // The label is stored as text, so the report keeps the name that was valid when it was made,
    // even after a rename or a deletion. A message that can't be found is called just "A message".
    report.label = report.kind == "server" && server     ? server->name
                   : report.kind == "account"            ? r.w.nameOf(r.num("id"))
                   : r.w.message(r.num("id")) == nullptr ? "A message"
                                                         : "Message of " + r.w.nameOf(r.w.message(r.num("id"))->uid);
    r.w.reports.push_back(report);
    r.s.send(r.from, packet("report_ok").s("id", report.id));
}

static void reportsMine(Request& r) {
    Pkt p = packet("reports_mine");
    // Goes through the reports of all people and picks the caller's own, oldest first, as they
    // were added.
    for (const Report& report : r.w.reports)
        if (report.by == r.me().uid)
            p.records.push_back({{"st", "open"},
                                 {"label", report.label},
                                 {"id", std::to_string(report.id)},
                                 {"reason", report.reason},
                                 {"at", std::to_string(report.at)},
                                 {"text", report.text}});
    r.s.send(r.from, p);
}

// Has no effect, but gives notice_seen a handler to be routed to.
static void nothing(Request&) {}

void moderationRoutes(Routes& routes) {
    routes["member_mute"] = {mute, OK};
    routes["kick"] = {kick, OK};
    routes["ban"] = {ban, OK};
    routes["unban"] = {unban, OK};
    routes["ban_appeal"] = {appeal, OK};
    routes["appeal_deny"] = {appealDeny, OK};
    routes["bans_get"] = {bansGet, OWN};
    routes["audit_get"] = {auditGet, OWN};
    routes["audit_revert"] = {auditRevert, OK};
    routes["report"] = {report, OWN};
    routes["reports_mine"] = {reportsMine, OWN};
    routes["notice_seen"] = {nothing, QUIET};
}

} // namespace standin
