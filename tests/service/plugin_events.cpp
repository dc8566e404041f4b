// Runs installed plugins: what happens in a server triggers their events, and the resulting acts are carried out.
#include "requests.h"

#include <algorithm>

namespace standin {

static const size_t LOG_LINES = 80;
static const int MESSAGES_A_MINUTE = 60;

void pluginsChanged(Service& s, Id gid) {
    s.toServer(gid, [&](Id) { return packet("pl_changed").s("gid", gid); });
    s.toServer(gid, [&](Id) { return packet("pl_cmds_changed").s("gid", gid); });
}

static void note(Installed& it, const std::string& line) { // log lines never contain the text of a message
    it.log.push_back(fillsOf({}, "")["time"] + "  " + line);
    // Drops the oldest line once there are more than 80.
    if (it.log.size() > LOG_LINES) it.log.erase(it.log.begin());
}

// ---- what a plugin does ----

static bool maySend(Service& s, Installed& it) {
    // The minute starts with the first message after the last one ran out, not on the clock's
    // minute.
    if (nowS() - it.countedSince >= 60) {
        it.countedSince = nowS();
        it.sent = 0;
    }
    // Counts before it compares: the 60th message still goes out, and the 61st is withheld and
    // pauses the plugin.
    if (++it.sent <= MESSAGES_A_MINUTE) return true;
    it.paused = "It sent more than 60 messages in a minute.";
    note(it, "PAUSED: " + it.paused);
    pluginsChanged(s, it.gid);
    return false;
}

static void speak(Service& s, Installed& it, const Happening& cause, const Act& act) {
    Channel* c = s.w.channel(act.target.empty() ? cause.cid : toNum(act.target));
    // A target comes from a setting and may be out of date or belong to another server. This is
    // checked before maySend, so a failed attempt doesn't use up the allowance.
    if (!c || c->gid != it.gid) return note(it, "Error: the channel doesn't exist any more");
    if (!maySend(s, it)) return;
    Message m;
    m.cid = c->cid;
    m.plugin = it.iid;
    m.pid = it.pid;
    m.content = act.text;
    // The message may have been deleted during a delay, or the reply may go to another channel;
    // then it is sent without the link.
    if (act.kind == Act::REPLY && c->messages.count(cause.mid)) m.reply = cause.mid;
    // A command has no message to reply to, so the person and the command are noted instead, as in
    // "42|roll".
    if (act.kind == Act::REPLY && cause.on == "command") m.via = std::to_string(cause.uid) + "|" + cause.command;
    post(s, m);
    note(it, "sent a message in #" + c->name);
}

static void changeRole(Service& s, Installed& it, Id uid, const Act& act) {
    Role* role = s.w.role(toNum(act.target));
    // Roles of another server, and those with any staff permission, are out of a plugin's reach.
    if (!role || role->gid != it.gid || role->perms & STAFF_PERMS) return note(it, "Error: that role can't be changed");
    if (!s.w.isMember(it.gid, uid)) return;
    Ids roles = s.w.servers[it.gid].members[uid].roles;
    // Nothing to do if the member already has the role that is given, or lacks the one that is
    // taken. This is also why "clear" can ask for every role of a setting.
    if (has(roles, role->rid) == (act.kind == Act::GIVE)) return;
    if (act.kind == Act::GIVE) roles.push_back(role->rid);
    else drop(roles, role->rid);
    setMemberRoles(s, it.gid, uid, roles);
    note(it, (act.kind == Act::GIVE ? "gave the role " : "took away the role ") + role->name);
}

static void perform(Service& s, Id iid, const Happening& cause, const Act& act) {
    // Looks the plugin up by id because the act may come from a timer, long after the event.
    auto found = s.w.installed.find(iid);
    if (found == s.w.installed.end() || !found->second.running()) return; // removed or paused while the act was delayed
    Installed& it = found->second;
    if (act.kind == Act::SEND || act.kind == Act::REPLY) return speak(s, it, cause, act);
    if (act.kind == Act::GIVE || act.kind == Act::TAKE) return changeRole(s, it, cause.uid, act);
    // The message may be gone by now; the act is then dropped without a line in the log.
    Message* m = s.w.message(cause.mid);
    if (!m) return;
    note(it, act.kind == Act::REACT ? "reacted to a message" : "deleted a message");
    if (act.kind == Act::REACT) setReaction(s, *m, act.text, iid, true);
    else deleteMessage(s, *m);
}

// ---- events ----

void addFills(World& w, const Happening& h, TextMap& fills) {
    // Without an account the user fill-ins stay unset, and the interpreter then shows {user} as it
    // was written.
    if (Account* a = w.account(h.uid)) {
        fills["user"] = w.nameOf(h.uid);
        fills["user.name"] = a->name;
        fills["user.id"] = std::to_string(h.uid);
        fills["mention"] = "@" + a->name;
    }
    Server* server = w.server(h.gid);
    Channel* c = w.channel(h.cid);
    fills["server"] = server ? server->name : "Test server";
    fills["server.id"] = std::to_string(h.gid);
    fills["members"] = std::to_string(server ? server->members.size() : 1);
    // Three cases: the channel's name, nothing for a server event without a channel, and "#test"
    // when there is no server.
    fills["channel"] = c ? "#" + c->name : server ? "" : "#test";
    fills["channel.id"] = std::to_string(h.cid);
}

// Decides whether a handler answers an event. Commands and timers return early, so the channel
// tests below don't apply to them.
static bool starts(World& w, Installed& it, const PJ& handler, const Happening& h) {
    if (handler["on"].text != h.on) return false;
    if (h.on == "command") return handler["name"].text == h.command;
    // An interval of 30 is due at minutes 30, 60 and so on; anything below 5 is treated as 5, and
    // the longest is 10080, a week.
    if (h.on == "every") return it.minutes % Id(std::clamp(handler["minutes"].number, 5.0, 10080.0)) == 0;
    // Returns before the test for private channels: a handler hears a private channel only if a
    // setting names it.
    if (handler["ch"].kind) return toNum(it.values[handler["ch"]["set"].text]) == h.cid;
    if (handler["emoji"].kind && handler["emoji"].text != h.text) return false;
    return !h.cid || !w.channels[h.cid].isPrivate;
}

static void run(Service& s, Installed& it, int handler, const Happening& h) {
    Occasion occasion;
    occasion.handler = handler;
    occasion.fills = fillsOf(it.program.handlers()[size_t(handler)], h.text);
    addFills(s.w, h, occasion.fills);
    occasion.values = it.values;
    for (Role* role : s.w.rolesOf(it.gid)) occasion.roleNames[std::to_string(role->rid)] = role->name;
    // The membership test comes first because [] would otherwise add the person as a member.
    if (s.w.isMember(it.gid, h.uid))
        for (Id rid : s.w.servers[it.gid].members[h.uid].roles) occasion.roles.insert(std::to_string(rid));

    Outcome outcome = runProgram(it.program, occasion, it.memory);
    if (h.on == "command") note(it, "/" + h.command);
    for (const Act& act : outcome.acts) {
        // The delayed call holds the plugin's id and copies of event and act, not `it`, which may
        // be gone by then. Seconds become milliseconds: 3 gives 3000.
        if (act.after) s.later(act.after * 1000, [&s, iid = it.iid, h, act] { perform(s, iid, h, act); });
        else perform(s, it.iid, h, act);
    }
    for (const Step& step : outcome.steps)
        if (step.kind == "warn") note(it, "Error: " + step.text);
    if (!outcome.problem.text.empty()) note(it, "Error: " + outcome.problem.text);
}

bool tellPlugins(Service& s, const Happening& h) {
    bool ran = false;
    for (auto& [iid, it] : s.w.installed) {
        // running() is asked again for each handler, since one handler may exceed the message
        // limit and pause the plugin for the rest.
        for (size_t i = 0; it.gid == h.gid && it.running() && i < it.program.handlers().size(); i++) {
            if (!starts(s.w, it, it.program.handlers()[i], h)) continue;
            run(s, it, int(i), h);
            ran = true;
            if (h.on == "command") return true; // if two plugins have the same command, the older one gets it
        }
    }
    return ran;
}

bool runCommand(Request& r, Channel& c, const std::string& text) {
    // "/roll 20" gives end 5, the command "roll" and the arguments " 20", still with the blank.
    // Without a space, `end` is the text's length and the arguments are empty. The text must begin
    // with the slash.
    size_t end = std::min(text.find(' '), text.size());
    if (!tellPlugins(r.s, {"command", c.gid, r.me().uid, c.cid, 0, text.substr(end), text.substr(1, end - 1)}))
        return false;
    r.s.send(r.from, packet("ok").s("ctx", "command"));
    return true;
}

void startPluginClock(Service& s) {
    s.later(60000, [&s] {
        // All counters advance before any plugin is told, so every handler of this beat sees the
        // new minute. Paused plugins are counted too.
        for (auto& [iid, it] : s.w.installed) it.minutes++;
        for (auto& [gid, server] : s.w.servers) tellPlugins(s, {"every", gid});
        // Each call sets only one timer, so the clock has to start itself again.
        startPluginClock(s);
    });
}

} // namespace standin
