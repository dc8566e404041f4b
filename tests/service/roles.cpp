// Roles of a server, and the members who have them.
#include "requests.h"

#include <algorithm>

namespace standin {

// Answers the requests that create, edit, delete and reorder roles and give them to members, and
// sends the results to the people concerned. A role's `pos` is its height in the server, and
// callers may not touch roles at or above their own rank, apart from the default role. Handlers
// throw their refusals before they change anything, so a refused request leaves no trace.
// Reordering builds a list from lowest to highest and leaves it to `number` to store and send the
// positions. Editing a role or a member's roles also gives the log a function that restores the
// former state.
static const char* const ABOVE = "That role is above yours.";

Role& newRole(World& w, Id gid, const std::string& name) {
    // Counted before the new role exists: with roles at 0, 1 and 2 it gets 3. A server's first
    // role gets 0, the bottom.
    int pos = int(w.rolesOf(gid).size());
    Id rid = w.newId();
    Role& role = w.roles[rid];
    role.rid = rid;
    role.gid = gid;
    role.name = name;
    role.pos = pos;
    return role;
}

// Finds the role in "rid" and checks rights in that role's own server, whatever "gid" says. An
// unknown role and a forbidden one give the same text, so the answer doesn't tell which ids exist.
static Role& managed(Request& r) {
    Role* role = r.w.role(r.num("rid"));
    if (!role || !(r.w.serverPerms(role->gid, r.me().uid) & MANAGE_ROLES))
        throw Refusal{"You don't have permission to do that."};
    // Equal rank is refused as well: with rank 3, a role at 2 passes and one at 3 doesn't. The
    // default role is exempt, so the permission alone is enough to edit it.
    if (!role->isDefault && role->pos >= r.w.rank(role->gid, r.me().uid)) throw Refusal{ABOVE};
    return *role;
}

static void sync(Service& s, const Role& role) {
    s.toServer(role.gid, [&](Id) { return packet("sync", {roleRec(role)}); });
}

// Makes each role's place in the list its position, and sends just the roles whose position
// changed.
static void number(Service& s, const std::vector<Role*>& lowestFirst) {
    for (int i = 0; i < int(lowestFirst.size()); i++) {
        if (lowestFirst[i]->pos == i) continue;
        lowestFirst[i]->pos = i;
        sync(s, *lowestFirst[i]);
    }
}

static void create(Request& r) {
    Server& server = r.server(MANAGE_ROLES);
    // Fetched before newRole, or the new role could be in the list twice. The pointers are used
    // after the insertion, so `roles` must be a container that doesn't move its elements.
    std::vector<Role*> all = r.w.rolesOf(server.gid);
    Role& role = newRole(r.w, server.gid, "New role");
    all.insert(all.begin() + std::min<long>(1, long(all.size())), &role); // just above the default role
    // No place in the list equals -1, so `number` is sure to send the new role. With just a
    // default role, newRole would already have set 1, the final place, and nobody would be told.
    role.pos = -1;
    number(r.s, all);
    r.s.log(server.gid, r.me().uid, "role_create", role.name, "");
    r.ok.s("rid", role.rid);
}

static void update(Request& r) {
    Role& role = managed(r);
    Id perms = r.num("perms") & ALL_PERMS;
    // The exclusive or leaves the bits that change, and the user needs all of them, for taking
    // away as for giving. From 6 to 3 the bits 4 and 1 change; bit 2 stays and isn't checked.
    if ((perms ^ role.perms) & ~r.w.serverPerms(role.gid, r.me().uid))
        throw Refusal{"You can only change permissions that you have yourself."};
    Role before = role;
    if (!r.text("name").empty()) role.name = cut(r.text("name"), 100);
    role.colour = r.num("color") & 0xFFFFFF;
    role.perms = perms;
    role.hoist = r.flag("hoist");
    role.icon = int(std::clamp<Id>(r.num("icon"), 0, 35));
    role.tag = cut(r.text("tag"), 32);
    sync(r.s, role);
    // Channel records carry the viewer's permissions, so they go stale when a role's permissions
    // change.
    if (before.perms != role.perms) r.s.syncChannels(role.gid);
    Service* s = &r.s;
    r.s.log(role.gid, r.me().uid, "role_update", role.name, before.name == role.name ? "" : "Was called " + before.name,
            [s, before] {
                // Looked up again by id, because the role may have been deleted by the time this
                // runs.
                Role* role = s->w.role(before.rid);
                if (!role) return;
                // Keeps today's position: others may have moved since, and the old one could now
                // belong to another role.
                int pos = role->pos;
                *role = before;
                role->pos = pos;
                sync(*s, *role);
                s->syncChannels(role->gid);
            });
    r.say("Saved");
}

static void remove(Request& r) {
    Role& role = managed(r);
    if (role.isDefault) throw Refusal{"Everybody has this role."};
    // Copied because `role` refers to nothing after the erase. The log entry needs the name, so it
    // comes before that too.
    Id rid = role.rid, gid = role.gid;
    r.s.log(gid, r.me().uid, "role_delete", role.name, "");
    r.w.roles.erase(rid);
    Server& server = r.w.servers[gid];
    drop(server.newRoles, rid);
    for (auto& [uid, member] : server.members) {
        if (!has(member.roles, rid)) continue;
        drop(member.roles, rid);
        r.s.syncMember(gid, uid);
    }
    r.s.toServer(gid, [rid](Id) { return packet("remove", {{{"k", "r"}, {"rid", std::to_string(rid)}}}); });
    // Must be done before syncChannels, whose records list the channel's roles and overrides.
    for (Channel* c : r.w.channelsOf(gid)) {
        drop(c->roles, rid);
        c->overrides.erase(rid);
    }
    r.s.syncChannels(gid);
}

static void move(Request& r) {
    Role& role = managed(r);
    std::vector<Role*> all = r.w.rolesOf(role.gid);
    int at = int(std::find(all.begin(), all.end(), &role) - all.begin()), to = at + (r.num("dir") > 0 ? 1 : -1);
    if (to < 1 || to >= int(all.size())) return; // the default role stays at the bottom
    // `managed` checked the role that moves; the neighbour it trades places with must be below the
    // user too. With rank 3, a role at 2 can't go up to 3.
    if (all[to]->pos >= r.w.rank(role.gid, r.me().uid)) throw Refusal{ABOVE};
    std::swap(all[at], all[to]);
    number(r.s, all);
}

static void order(Request& r) {
    Server& server = r.server(MANAGE_ROLES);
    Ids wanted = splitIds(r.text("rids")); // highest first
    std::vector<Role*> all = r.w.rolesOf(server.gid), sorted;
    int rank = r.w.rank(server.gid, r.me().uid);
    // The request lists the highest first and `sorted` starts with the lowest, so this runs
    // backwards. Unknown, foreign, default and repeated roles are skipped.
    for (size_t i = wanted.size(); i--;) {
        Role* role = r.w.role(wanted[i]);
        bool known = role && role->gid == server.gid && !role->isDefault;
        if (known && std::find(sorted.begin(), sorted.end(), role) == sorted.end()) sorted.push_back(role);
    }
    // Roles that the request left out still need a place: the default role goes to the bottom,
    // others on top. With D (default), A, B and C, asking for B above A gives D, A, B, C.
    for (Role* role : all)
        if (std::find(sorted.begin(), sorted.end(), role) == sorted.end())
            sorted.insert(role->isDefault ? sorted.begin() : sorted.end(), role);
    // Both the old and the new place of a moved role must be below the user's rank. With rank 3,
    // going from 1 to 3 is refused, and so is 3 to 1.
    for (int i = 0; i < int(sorted.size()); i++)
        if (sorted[i]->pos != i && std::max(sorted[i]->pos, i) >= rank) throw Refusal{ABOVE};
    number(r.s, sorted);
}

// Checks no rights; callers do that. Does nothing if the member has left, which matters when the
// log's function runs later. The channels are sent again because what the member may do there
// depends on the roles.
void setMemberRoles(Service& s, Id gid, Id uid, const Ids& roles) {
    auto& members = s.w.servers[gid].members;
    auto member = members.find(uid);
    if (member == members.end()) return;
    member->second.roles = roles;
    s.syncMember(gid, uid);
    for (Channel* c : s.w.channelsOf(gid)) s.toAccount(uid, s.channelFor(*c, uid));
}

static void memberRoles(Request& r) {
    Server& server = r.server(MANAGE_ROLES);
    auto member = server.members.find(r.num("uid"));
    if (member == server.members.end()) throw Refusal{"That person isn't in this server."};
    Ids before = member->second.roles, wanted;
    int rank = r.w.rank(server.gid, r.me().uid);
    for (Id rid : splitIds(r.text("rids")))
        if (Role* role = r.w.role(rid); role && role->gid == server.gid && !role->isDefault) wanted.push_back(rid);
    // Just the differences are checked, so a member can keep a role above the user's rank. From
    // roles 2 and 7 to 2 and 5, the ranks of 5 and 7 count, that of 2 doesn't.
    for (Role* role : r.w.rolesOf(server.gid))
        if (has(before, role->rid) != has(wanted, role->rid) && role->pos >= rank) throw Refusal{ABOVE};
    // Holds ids and not references, since the log's copy can run when this request and even the
    // member are gone.
    auto set = [s = &r.s, gid = server.gid, uid = member->first](const Ids& roles) {
        setMemberRoles(*s, gid, uid, roles);
    };
    set(wanted);
    r.s.log(server.gid, r.me().uid, "member_roles", r.w.nameOf(member->first), "", [set, before] { set(before); });
}

void roleRoutes(Routes& routes) {
    routes["role_create"] = {create, OK};
    routes["role_update"] = {update, OK};
    routes["role_delete"] = {remove, OK};
    routes["role_move"] = {move, OK};
    routes["role_order"] = {order, OK};
    routes["member_roles"] = {memberRoles, OK};
}

} // namespace standin
