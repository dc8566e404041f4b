// Records of accounts, servers, channels and messages for packets, with what the viewer may see.
#include "world.h"

namespace standin {

// Flattens accounts, servers, channels, roles, members, voice states and messages into records of
// text keys and values. Where a record depends on who looks at it, the caller passes the viewer,
// and the function hides or computes fields for that account. Values mostly go through the put
// overloads, which leave out empty strings, zeros and false, so a missing key stands for these.
// Where a zero has to arrive, the code assigns to the record directly or passes a literal.
static void put(Rec& r, const char* key, const std::string& value) {
    if (!value.empty()) r[key] = value;
}
// Needed for literals: without it a char pointer would convert to bool rather than to std::string,
// and "0" would be stored as "1". Unlike the others it skips nothing.
static void put(Rec& r, const char* key, const char* value) { r[key] = value; }
static void put(Rec& r, const char* key, Id value) {
    if (value) r[key] = std::to_string(value);
}
// An int converts equally well to Id and to bool, so without this overload such calls would be
// ambiguous.
static void put(Rec& r, const char* key, int value) { put(r, key, Id(value)); }
static void put(Rec& r, const char* key, bool value) {
    if (value) r[key] = "1";
}

// The caller decides whether the account counts as connected; if not, others see `away` in place
// of `status`. The owner gets the chosen status in both cases.
Rec accountRec(World& w, const Account& a, Id viewer, bool connected) {
    Rec r{{"k", "u"}, {"uid", std::to_string(a.uid)}};
    std::string status = connected ? a.status : a.away;
    // Others can't tell invisible from offline. A connected account set to "invisible" is sent to
    // them as "offline" and without its custom text, which would give it away, while its owner
    // still reads "invisible".
    if (a.uid != viewer && status == "invisible") status = "offline";
    put(r, "name", a.name);
    put(r, "display", a.display);
    put(r, "status", a.uid == viewer ? a.status : status);
    if (a.uid == viewer || status != "offline") put(r, "custom", a.custom);
    put(r, "avatar", a.avatar);
    put(r, "bimg", a.bannerFile);
    // Colour 0 is valid and put would drop it, so this assigns directly. A negative value means no
    // colour.
    if (a.bannerColour >= 0) r["bcol"] = std::to_string(a.bannerColour);
    // The founder and plus bits are worked out for each record, so the plus badge goes when the
    // time runs out, with no stored change. Stored badges 2 for a founder with running plus give 2
    // | 1 | 4 = 7; with hiddenBadges 4, the record says 3.
    int badges = a.badges | (a.founder ? 1 : 0) | (a.plusUntil > nowS() ? 4 : 0);
    put(r, "badges", badges & ~a.hiddenBadges);
    // Fields above this line reach every viewer, those below it just the owner. Private settings
    // belong below.
    if (a.uid != viewer) return r;
    // The client reads these only from its own account's record, and only if it has "earned" and "dmp".
    r["earned"] = std::to_string(badges);
    r["bh"] = std::to_string(a.hiddenBadges);
    r["plus"] = std::to_string(a.plusUntil);
    r["boost"] = std::to_string(a.boost);
    r["adp"] = std::to_string(a.adsWatched);
    r["adw"] = std::to_string(a.adNext);
    r["dmp"] = std::to_string(a.dmPolicy);
    r["dmallow"] = joinIds(a.dmAllow);
    r["founder"] = a.founder ? "1" : "0";
    return r;
}

Rec serverRec(World& w, const Server& s, Id viewer) {
    Rec r{{"k", "g"}, {"gid", std::to_string(s.gid)}};
    int boosts = 0;
    // Goes through all accounts for each record. A boost stops counting once its giver's plus time
    // is over, even if the account still names this server.
    for (auto& [uid, a] : w.accounts) boosts += a.boost == s.gid && a.plusUntil > nowS();
    put(r, "name", s.name);
    put(r, "desc", s.desc);
    put(r, "icon", s.icon);
    put(r, "owner", s.owner);
    put(r, "created", s.created);
    put(r, "badge", s.badge);
    put(r, "boosts", boosts);
    put(r, "boosted", boosts > 0);
    put(r, "def", s.official);
    // Passed as text so that "0" is sent too; a bool would leave the key out when false.
    put(r, "crown", s.crown ? "1" : "0");
    put(r, "ar", joinIds(s.newRoles));
    put(r, "jon", s.joinOn);
    put(r, "jcid", s.joinCid);
    put(r, "jmsg", s.joinText);
    put(r, "lon", s.leaveOn);
    put(r, "lcid", s.leaveCid);
    put(r, "lmsg", s.leaveText);
    auto ban = s.bans.find(viewer);
    // Just the viewer's own ban is described, and just if it is marked `keep`. Other people's bans
    // never enter this record.
    if (ban != s.bans.end() && ban->second.keep) {
        put(r, "locked", true);
        put(r, "breason", ban->second.reason);
        put(r, "bby", w.nameOf(ban->second.by));
        put(r, "bts", ban->second.at);
        put(r, "bexp", ban->second.until);
        put(r, "appeal", ban->second.appeal);
        put(r, "appealtxt", ban->second.appealText);
    }
    return r;
}

Rec channelRec(World& w, const Channel& c, Id viewer) {
    Rec r{{"k", "c"}, {"cid", std::to_string(c.cid)}, {"gid", std::to_string(c.gid)}};
    put(r, "type", c.type);
    put(r, "name", c.name);
    put(r, "topic", c.topic);
    put(r, "peer", c.peer(viewer));
    put(r, "parent", c.parent);
    put(r, "pos", c.pos);
    put(r, "perms", w.perms(c, viewer));
    // The messages are sorted by id, so the last entry is the newest. An empty map has no last
    // entry to read, hence the check.
    if (!c.messages.empty()) put(r, "last", c.messages.rbegin()->first);
    put(r, "slow", c.slow);
    put(r, "limit", c.limit);
    put(r, "priv", c.isPrivate);
    put(r, "roles", joinIds(c.roles));
    put(r, "ro", c.readOnly);
    std::string overrides;
    // Writes role:allow:deny, with semicolons between roles. Role 7 with allow 3 and deny 0, then
    // role 9 with allow 0 and deny 4, give "7:3:0;9:0:4".
    for (auto& [rid, o] : c.overrides)
        overrides += (overrides.empty() ? "" : ";") + std::to_string(rid) + ":" + std::to_string(o.allow) + ":" +
                     std::to_string(o.deny);
    put(r, "ovr", overrides);
    // The account in `request` gets "req" and everybody else "preq". Without the test for zero,
    // all viewers of a channel with no request would get "preq".
    put(r, "req", c.request && c.request == viewer);
    put(r, "preq", c.request && c.request != viewer);
    if (Account* a = w.account(viewer)) {
        auto ack = a->acks.find(c.cid);
        if (ack != a->acks.end()) put(r, "ack", ack->second);
        // The cast picks the bool overload; the plain result of count() would fit several equally
        // well.
        put(r, "hidden", bool(a->closed.count(c.cid)));
    }
    return r;
}

Rec roleRec(const Role& role) {
    Rec r{{"k", "r"}, {"rid", std::to_string(role.rid)}, {"gid", std::to_string(role.gid)}};
    put(r, "name", role.name);
    put(r, "tag", role.tag);
    put(r, "color", role.colour);
    put(r, "perms", role.perms);
    put(r, "pos", role.pos);
    put(r, "hoist", role.hoist);
    put(r, "def", role.isDefault);
    put(r, "icon", role.icon);
    return r;
}

// Also works for somebody who isn't a member: the record then has the ids, and "lk" if a kept ban
// exists, since bans are looked up apart from members.
Rec memberRec(World& w, const Server& s, Id uid) {
    Rec r{{"k", "m"}, {"gid", std::to_string(s.gid)}, {"uid", std::to_string(uid)}};
    auto m = s.members.find(uid);
    if (m != s.members.end()) {
        put(r, "roles", joinIds(m->second.roles));
        put(r, "joined", m->second.joined);
        put(r, "mu", m->second.mutedUntil);
        put(r, "mr", m->second.muteReason);
        if (m->second.mutedBy) put(r, "mby", w.nameOf(m->second.mutedBy));
    }
    auto ban = s.bans.find(uid);
    put(r, "lk", ban != s.bans.end() && ban->second.keep);
    return r;
}

Rec friendRec(Id uid, const std::string& state) { return {{"k", "f"}, {"uid", std::to_string(uid)}, {"state", state}}; }

Rec voiceRec(const Voice& v) {
    Rec r{{"k", "v"}, {"uid", std::to_string(v.uid)}, {"cid", std::to_string(v.cid)}};
    put(r, "mute", v.mute);
    put(r, "deaf", v.deaf);
    put(r, "smute", v.serverMute);
    put(r, "stream", v.stream);
    put(r, "jt", v.joined);
    return r;
}

Rec messageRec(World& w, const Message& m) {
    Rec r{{"mid", std::to_string(m.mid)}, {"cid", std::to_string(m.cid)}};
    put(r, "uid", m.uid);
    put(r, "ts", m.ts);
    put(r, "content", m.content);
    put(r, "kind", m.kind);
    put(r, "edited", m.edited);
    put(r, "pin", m.pinned);
    put(r, "ev", m.everyone);
    if (m.reply) {
        put(r, "reply", m.reply);
        auto& messages = w.channels[m.cid].messages;
        // A reply is looked up in the message's own channel. If it is gone, "rd" is "1" and the
        // author and quote are missing, but "reply" still holds the id.
        auto it = messages.find(m.reply);
        const Message* to = it == messages.end() ? nullptr : &it->second;
        put(r, "ru", to ? to->uid : 0);
        put(r, "rc", to ? cut(to->content, 300) : std::string());
        put(r, "rd", !to);
    }
    std::string files, reactions;
    // Attachments are separated by \x1E and their fields by \x1F. The reader must go by position:
    // seven fields are always there, and `tiny` is an eighth if it isn't empty, so it has to stay
    // last.
    for (const Attachment& a : m.files) {
        if (!files.empty()) files += '\x1E';
        files += a.fid;
        for (const std::string& field : {a.name, std::to_string(a.size), std::to_string(a.preview), std::to_string(a.w),
                                         std::to_string(a.h), std::to_string(a.spoiler)})
            files += '\x1F' + field;
        if (!a.tiny.empty()) files += '\x1F' + a.tiny;
    }
    for (auto& [emoji, people] : m.reactions)
        reactions += (reactions.empty() ? "" : "\x1E") + emoji + '\x1F' + joinIds(people);
    put(r, "att", files);
    put(r, "rx", reactions);
    if (m.plugin) {
        // Name and icon come from the plugin as it is now, so records built after a change show
        // the new ones, for old messages too.
        const Plugin& plugin = w.plugins[m.pid];
        put(r, "pli", m.plugin);
        put(r, "pl", plugin.name);
        put(r, "plic", plugin.icon);
        put(r, "plimg", plugin.image);
        put(r, "via", m.via);
    }
    return r;
}

} // namespace standin
