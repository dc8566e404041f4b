/*
 * Answers questions about the records in World's maps: who exists, what belongs to a server, and
 * what a person may do there. Look-ups hand out pointers into std::map entries, which stay valid
 * while other records come and go, but not once their own record is erased. Permissions are built
 * in layers: serverPerms() combines a member's roles, and perms() starts from that result to apply
 * a channel's privacy, overrides and read-only state.
 */
#include "world.h"

#include <algorithm>
#include <charconv>
#include <chrono>

namespace standin {

// ---- small tools ----

Id toNum(const std::string& text) {
    // Only a text that is a number from start to end counts. "12a", " 7", an empty text and a
    // number too large for Id all give 0, just like a real "0".
    Id value = 0;
    auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    return error == std::errc() && end == text.data() + text.size() ? value : 0;
}

std::string joinIds(const Ids& ids) {
    std::string text;
    for (Id id : ids) text += (text.empty() ? "" : ",") + std::to_string(id);
    return text;
}

Ids splitIds(const std::string& text) {
    Ids ids;
    // With <=, an empty text or the end after a last comma still gives one empty piece, which
    // toNum() turns into 0 and which is left out. "3,,x,7" gives 3 and 7.
    for (size_t at = 0; at <= text.size();) {
        size_t end = std::min(text.find(',', at), text.size());
        if (Id id = toNum(text.substr(at, end - at))) ids.push_back(id);
        at = end + 1;
    }
    return ids;
}

Id nowMs() {
    using namespace std::chrono;
    return duration_cast<milliseconds>(system_clock::now().time_since_epoch()).count();
}

bool has(const Ids& ids, Id id) { return std::find(ids.begin(), ids.end(), id) != ids.end(); }
void drop(Ids& ids, Id id) { ids.erase(std::remove(ids.begin(), ids.end(), id), ids.end()); }

std::string lower(std::string text) {
    // Changes ASCII letters only, so the bytes of longer UTF-8 characters stay intact.
    for (char& c : text) c = c >= 'A' && c <= 'Z' ? char(c + 32) : c;
    return text;
}

// Steps back while the first byte to drop continues a UTF-8 character. "aÄ" is 61 C3 84: a cut at
// 2 bytes would split the Ä, so only "a" is returned.
std::string cut(const std::string& text, size_t bytes) {
    if (text.size() <= bytes) return text;
    while (bytes && (text[bytes] & 0xC0) == 0x80) bytes--;
    return text.substr(0, bytes);
}

// ---- look-ups ----

template <class Map, class Key>
static auto* find(Map& map, const Key& key) {
    auto it = map.find(key);
    return it == map.end() ? nullptr : &it->second;
}

Account* World::account(Id uid) { return find(accounts, uid); }
Server* World::server(Id gid) { return find(servers, gid); }
Channel* World::channel(Id cid) { return find(channels, cid); }
Role* World::role(Id rid) { return find(roles, rid); }

Account* World::account(const std::string& nameOrEmail) {
    std::string wanted = lower(nameOrEmail);
    for (auto& [uid, a] : accounts)
        if (!wanted.empty() && (lower(a.name) == wanted || lower(a.email) == wanted)) return &a;
    return nullptr;
}

Message* World::message(Id mid) {
    for (auto& [cid, c] : channels)
        if (Message* m = find(c.messages, mid)) return m;
    return nullptr;
}

std::vector<Role*> World::rolesOf(Id gid) {
    std::vector<Role*> all;
    for (auto& [rid, r] : roles)
        if (r.gid == gid) all.push_back(&r);
    // Roles with equal positions stay in the order of their ids, because the map is walked by key
    // and the sort is stable.
    std::stable_sort(all.begin(), all.end(), [](Role* a, Role* b) { return a->pos < b->pos; });
    return all;
}

Role* World::defaultRole(Id gid) {
    for (auto& [rid, r] : roles)
        if (r.gid == gid && r.isDefault) return &r;
    return nullptr;
}

std::vector<Channel*> World::channelsOf(Id gid) {
    std::vector<Channel*> all;
    // Direct conversations have gid 0, so asking for server 0 must give an empty list and not all
    // of them.
    for (auto& [cid, c] : channels)
        if (c.gid == gid && gid) all.push_back(&c);
    std::stable_sort(all.begin(), all.end(), [](Channel* a, Channel* b) { return a->pos < b->pos; });
    return all;
}

Channel* World::directWith(Id a, Id b) {
    for (auto& [cid, c] : channels)
        if (c.gid == 0 && has(c.people, a) && has(c.people, b)) return &c;
    return nullptr;
}

// `ts` is in milliseconds, which leaves 1000 ids for each. With ts 5000 the first id is 5000000
// and the second 5000001. A message with ts 3000 is then over a second behind, so it takes 3000000
// or the next free id, and lastMid stays.
Id World::newMessageId(Id ts) {
    // Made of the time, so that messages added later with an old time still sort into their place.
    Id mid = ts * 1000;
    if (mid > lastMid) return lastMid = mid;
    if (lastMid - mid < 1000000) return ++lastMid; // within the same second: keep the order of arrival
    while (message(mid)) mid++;
    return mid;
}

std::string World::newFile(const std::string& name, std::string data, Id owner) {
    std::string fid = "f" + std::to_string(newId());
    File& file = files[fid];
    file.fid = fid;
    file.name = name;
    // Must come before the move, which leaves `data` without its content.
    file.size = Id(data.size());
    file.data = std::move(data);
    file.owner = owner;
    file.done = true;
    return fid;
}

std::string World::nameOf(Id uid) {
    Account* a = account(uid);
    return !a ? "Deleted User" : a->display.empty() ? a->name : a->display;
}

// ---- permissions ----

bool World::isMember(Id gid, Id uid) {
    Server* s = server(gid);
    return s && s->members.count(uid);
}

bool World::knows(Id uid, Id other) {
    if (uid == other) return true;
    Account* a = account(uid);
    // Any entry counts here, including a pending request or a block.
    if (a && a->friends.count(other)) return true;
    for (auto& [gid, s] : servers)
        if (s.members.count(uid) && s.members.count(other)) return true;
    return directWith(uid, other) != nullptr;
}

Id World::serverPerms(Id gid, Id uid) {
    Server* s = server(gid);
    // Comes before the test for the owner, so a ban outweighs even ownership.
    if (!s || !s->members.count(uid) || s->bans.count(uid)) return 0; // members who are banned see nothing
    if (s->owner == uid) return ALL_PERMS;
    Role* everyone = defaultRole(gid);
    Id perms = everyone ? everyone->perms : 0;
    for (Id rid : s->members[uid].roles)
        if (Role* r = role(rid)) perms |= r->perms;
    return perms & ADMINISTRATOR ? Id(ALL_PERMS) : perms;
}

Id World::perms(const Channel& c, Id uid) {
    if (c.gid == 0) return has(c.people, uid) ? Id(DIRECT_PERMS) : 0;
    Id perms = serverPerms(c.gid, uid);
    // Administrators skip privacy and overrides. Beyond this line the server exists and the person
    // is a member, which the next line relies on.
    if (!perms || perms & ADMINISTRATOR) return perms;
    const Ids& roles = server(c.gid)->members[uid].roles;
    bool admitted = !c.isPrivate || perms & MANAGE_CHANNELS;
    for (Id rid : c.roles) admitted = admitted || has(roles, rid);
    // A channel uses its category's overrides, except for roles for which it has its own.
    std::map<Id, Override> overrides = c.overrides;
    // insert() skips keys that exist, so an own entry replaces the category's as a whole. If the
    // channel only denies ATTACH to a role, the category's denial of VIEW no longer applies to
    // that role.
    if (Channel* category = channel(c.parent)) overrides.insert(category->overrides.begin(), category->overrides.end());
    // The default role's override comes first, then those of the person's roles combined; "allow" wins.
    Role* everyone = defaultRole(c.gid);
    // The [] may add empty entries, but only to this local copy. Without a default role, key 0
    // stands in.
    Override general = overrides[everyone ? everyone->rid : 0], own;
    for (Id rid : roles) {
        own.allow |= overrides[rid].allow;
        own.deny |= overrides[rid].deny;
    }
    perms = (perms & ~general.deny) | general.allow;
    // If one role denies SEND and another allows it, both masks hold 0x400: the bit is cleared,
    // then set again.
    perms = (perms & ~own.deny) | own.allow;
    if (!admitted || !(perms & VIEW)) return 0;
    // Tested after the overrides, so a channel can grant or take away the right to write here.
    if (c.readOnly && !(perms & MANAGE_MESSAGES)) perms &= ~Id(SEND | ATTACH | SEND_GIFS | SEND_VOICE);
    return perms;
}

// The membership test comes first, as members[uid] would otherwise add a member.
bool World::isMuted(Id gid, Id uid) { return isMember(gid, uid) && server(gid)->members[uid].mutedUntil > nowS(); }

// Gives -1 for someone who isn't a member and 0 for a member without roles, so any member ranks
// above an outsider.
int World::rank(Id gid, Id uid) {
    Server* s = server(gid);
    if (!s || !s->members.count(uid)) return -1;
    if (s->owner == uid) return 1 << 20;
    int highest = 0;
    for (Id rid : s->members[uid].roles)
        if (Role* r = role(rid)) highest = std::max(highest, r->pos);
    return highest;
}

} // namespace standin
