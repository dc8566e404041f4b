// Channels and categories of a server: creating, changing, ordering, deleting.
#include "requests.h"

#include <algorithm>

namespace standin {

// Puts the channel behind the others: its position is one above the highest in the server, or 0 if
// it is the first. Nothing is sent to clients here, so a caller with clients to inform must call
// syncChannel() itself, as create() does.
Channel& newChannel(World& w, Id gid, const std::string& type, const std::string& name, Id parent) {
    int last = -1;
    for (Channel* c : w.channelsOf(gid)) last = std::max(last, c->pos);
    Id cid = w.newId();
    Channel& c = w.channels[cid];
    c.cid = cid;
    c.gid = gid;
    c.type = type;
    c.name = name;
    c.parent = parent;
    c.pos = last + 1;
    return c;
}

static std::string auditKind(const Channel& c, const char* what) {
    return (c.type == "category" ? "category_" : "channel_") + std::string(what);
}

// A channel without a gid, such as a direct conversation, belongs to no server, so nobody can
// manage it. The handlers that name a channel start here, before they change anything.
static Channel& managed(Request& r) {
    Channel& c = r.channel();
    if (!c.gid || !(r.w.serverPerms(c.gid, r.me().uid) & MANAGE_CHANNELS))
        throw Refusal{"You don't have permission to do that."};
    return c;
}

static void erase(Service& s, Id cid) {
    Channel& c = s.w.channels[cid];
    Id gid = c.gid;
    // The people are collected first, so that leaveVoice() doesn't run inside the loop over
    // `voice`.
    Ids inside;
    for (auto& [uid, v] : s.w.voice)
        if (v.cid == cid) inside.push_back(uid);
    for (Id uid : inside) {
        s.toAccount(uid, packet("voice_kicked").s("cid", cid).s("why", "gone"));
        leaveVoice(s, uid);
    }
    s.toServer(gid, [cid](Id) { return packet("remove", {{{"k", "c"}, {"cid", std::to_string(cid)}}}); });
    // `c` is invalid from here on, which is why `gid` was copied at the start.
    s.w.channels.erase(cid);
    // Deleting a category keeps its channels. They move to the top level, and clients are told
    // about each one.
    for (Channel* child : s.w.channelsOf(gid)) {
        if (child->parent != cid) continue;
        child->parent = 0;
        s.syncChannel(*child);
    }
}

static void create(Request& r) {
    Server& server = r.server(MANAGE_CHANNELS);
    std::string type = r.text("type"), name = cut(r.text("name"), 100);
    // An unknown type is not refused but becomes "text".
    if (type != "voice" && type != "category") type = "text";
    if (name.empty()) throw Refusal{"Give it a name."};
    Channel* parent = r.w.channel(r.num("parent"));
    // The parent counts only if it is a category of this server, and a category can't be put into
    // another one. Otherwise the channel is created at the top level, without an error.
    bool inside = parent && parent->gid == server.gid && parent->type == "category" && type != "category";
    Channel& c = newChannel(r.w, server.gid, type, name, inside ? parent->cid : 0);
    r.s.syncChannel(c);
    Service* s = &r.s;
    // The callback takes the creation back. It may run long after the request, so it holds the
    // service and the id, not `r` or `c`, and does nothing if the channel is gone by then.
    r.s.log(server.gid, r.me().uid, auditKind(c, "create"), name, "", [s, cid = c.cid] {
        if (s->w.channel(cid)) erase(*s, cid);
    });
    r.ok.s("cid", c.cid).s("type", type);
}

static void update(Request& r) {
    Channel& c = managed(r);
    if (r.text("name").empty()) throw Refusal{"It needs a name."};
    std::string before = c.name;
    c.name = cut(r.text("name"), 100);
    c.topic = cut(r.text("topic"), 1000);
    // Values outside the range are moved to its nearest end: 99999 is stored as 21600, and -5 as
    // 0.
    c.slow = int(std::clamp<Id>(r.num("slow"), 0, 21600));
    c.isPrivate = r.flag("priv");
    c.roles = splitIds(r.text("roles"));
    Channel* parent = r.w.channel(r.num("parent"));
    // An unknown channel, one of another server or the channel itself as parent gives 0, the top
    // level.
    c.parent = parent && parent->gid == c.gid && parent != &c ? parent->cid : 0;
    c.readOnly = r.flag("ro");
    c.limit = int(std::clamp<Id>(r.num("limit"), 0, 99));
    r.s.syncChannel(c);
    Service* s = &r.s;
    // The callback restores only the name. The other settings keep the values they have when it
    // runs.
    r.s.log(c.gid, r.me().uid, "channel_update", c.name, before == c.name ? "" : "Was called #" + before,
            [s, cid = c.cid, before] {
                Channel* c = s->w.channel(cid);
                if (!c) return;
                c->name = before;
                s->syncChannel(*c);
            });
    r.say("Saved");
}

static void permissions(Request& r) {
    Channel& c = managed(r);
    Id mine = r.w.serverPerms(c.gid, r.me().uid);
    std::map<Id, Override> wanted;
    // Record 0 is skipped; the overrides start at record 1. Roles of other servers are dropped,
    // and if a role appears twice, its last record counts.
    for (size_t i = 1; i < r.p.records.size(); i++) {
        const Rec& record = r.p.records[i];
        Role* role = r.w.role(toNum(rg(record, "rid")));
        if (role && role->gid == c.gid) wanted[role->rid] = {toNum(rg(record, "allow")), toNum(rg(record, "deny"))};
    }
    // XOR leaves the bits that differ. If `allow` was 0110 and 0011 is wanted, 0101 has changed,
    // and the caller must hold both of those permissions. Bits that stay as they were are not
    // checked, so an override with stronger permissions can be sent back unchanged.
    for (auto& [rid, o] : wanted)
        if (((o.allow ^ c.overrides[rid].allow) | (o.deny ^ c.overrides[rid].deny)) & ~mine)
            throw Refusal{"You can only change permissions that you have yourself."};
    c.overrides = wanted;
    if (c.type == "category") r.s.syncChannels(c.gid);
    else r.s.syncChannel(c);
    r.s.log(c.gid, r.me().uid, "channel_update", c.name, "Permissions");
    r.say("Saved");
}

static void remove(Request& r) {
    Channel& c = managed(r);
    // Logged before erase(), because the name is read from the channel that erase() destroys.
    r.s.log(c.gid, r.me().uid, auditKind(c, "delete"), c.name, "");
    erase(r.s, c.cid);
}

// ---- order ----

static void number(Service& s, const std::vector<Channel*>& all) {
    // Turns the order of the list into positions 0, 1, 2 and so on. Only channels whose position
    // changes are sent, so swapping two neighbours costs two updates.
    for (int i = 0; i < int(all.size()); i++) {
        if (all[i]->pos == i) continue;
        all[i]->pos = i;
        s.syncChannel(*all[i]);
    }
}

static void move(Request& r) {
    Channel& c = managed(r);
    std::vector<Channel*> all = r.w.channelsOf(c.gid);
    // Any `dir` that isn't negative, 0 included, means down. `at` is always valid, since `c` is
    // one of its own server's channels.
    int step = r.num("dir") < 0 ? -1 : 1, at = int(std::find(all.begin(), all.end(), &c) - all.begin());
    // Swaps it with the next channel of its type in its category. Others between them are shown elsewhere.
    for (int i = at + step; i >= 0 && i < int(all.size()); i += step) {
        if (all[i]->parent != c.parent || all[i]->type != c.type) continue;
        std::swap(all[i], all[at]);
        // In the order A (text), V (voice), B (text), moving B up passes over V and gives B, V, A;
        // V keeps position 1. If no partner is found, the loop ends and nothing is changed or
        // sent.
        return number(r.s, all);
    }
}

static void order(Request& r) {
    Server& server = r.server(MANAGE_CHANNELS);
    std::vector<Channel*> all;
    std::string pairs = r.text("order");
    for (size_t at = 0; at < pairs.size();) {
        // The text is a list of "channel:parent" pairs. For "12:3,15:3" the first pass has colon 2
        // and end 4, the second starts at 5 with colon 7 and end 9. A piece without a colon finds
        // one beyond `end`, or none, and is skipped.
        size_t end = std::min(pairs.find(',', at), pairs.size()), colon = pairs.find(':', at);
        Channel* c = colon < end ? r.w.channel(toNum(pairs.substr(at, colon - at))) : nullptr;
        // Channels of other servers are ignored, and a channel that is named twice keeps its first
        // place.
        if (c && c->gid == server.gid && std::find(all.begin(), all.end(), c) == all.end()) {
            Id parent = toNum(pairs.substr(colon + 1, end - colon - 1));
            if (c->parent != parent) c->pos = -1; // so that number() sends it again
            c->parent = parent;
            all.push_back(c);
        }
        at = end + 1;
    }
    // Channels that the request didn't name follow in their present order, so that number() gives
    // every channel of the server a position of its own.
    for (Channel* c : r.w.channelsOf(server.gid))
        if (std::find(all.begin(), all.end(), c) == all.end()) all.push_back(c);
    number(r.s, all);
}

void channelRoutes(Routes& routes) {
    routes["channel_create"] = {create, OK};
    routes["channel_update"] = {update, OK};
    routes["channel_perms"] = {permissions, OK};
    routes["channel_delete"] = {remove, OK};
    routes["channel_move"] = {move, OK};
    routes["channel_order"] = {order, OK};
}

} // namespace standin
