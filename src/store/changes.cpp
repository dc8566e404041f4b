#include "store/changes.h"

#include <algorithm>
#include <deque>
#include <map>

#include "net/session.h"

namespace {

struct Change {
    Pkt sent;
    unsigned number = 0; // answers come in the order of the requests
    unsigned sentAt = GetTickCount();
    bool answered = false, recorded = false;
};

struct Thing {
    Stored stored;
    Pkt seen;                   // what the records said at the last look
    std::deque<Change> changes; // oldest first
};
std::map<std::string, Thing> g_things; // only those with a change on its way

std::string keyOf(const Pkt& p) {
    std::string key = p.type;
    for (const char* id : {"gid", "uid", "cid", "mid", "emoji"}) key += ' ' + p.g(id);
    return key;
}

// The service need not say "ok" to these.
bool onlyRecorded(const std::string& type) { return type == "presence" || type == "react"; }

// The service may leave out an answer, and a record that would say nothing new. Seconds in which it answers nothing at
// all don't count: the next change must still build on this one. Only a status outlasts a lost connection.
bool over(const Change& c) {
    constexpr int LONGEST_MS = 10'000;
    const bool late = !g_net.silent && int(g_net.answeredUpTo() - c.sentAt) > LONGEST_MS;
    const bool forgotten = c.sent.type != "presence" && late;
    return forgotten || (c.recorded && (c.answered || onlyRecorded(c.sent.type)));
}

} // namespace

Pkt latest(const Pkt& stored) {
    auto thing = g_things.find(keyOf(stored));
    if (thing == g_things.end() || over(thing->second.changes.back())) return stored;
    return thing->second.changes.back().sent;
}

void sendWhole(Stored stored, const Pkt& changed) {
    static unsigned sent = 0;
    const Pkt now = stored();
    const bool same = latest(now).records == changed.records; // no record will tell of it
    Thing& thing = g_things[keyOf(changed)];
    if (thing.changes.empty()) thing = {std::move(stored), now, {}};
    thing.changes.push_back({.sent = changed, .number = ++sent, .recorded = same});
    g_net.send(changed);
}

void changeAnswered(const std::string& type, bool ok) {
    Thing* asked = nullptr;
    auto oldest = [](Thing& thing) { return std::ranges::find(thing.changes, false, &Change::answered); };
    for (auto& [key, thing] : g_things) {
        auto change = oldest(thing);
        if (change == thing.changes.end() || change->sent.type != type) continue;
        if (!asked || change->number < oldest(*asked)->number) asked = &thing;
    }
    if (!asked) return;
    auto change = asked->changes.erase(asked->changes.begin(), oldest(*asked)); // their records have come by now
    change->answered = true;
    change->recorded |= !ok;
    settleChanges();
}

// The first record that says something new is that of the oldest change, whatever the service has made of it.
bool settleChanges() {
    bool ended = false;
    for (auto& [key, thing] : g_things) {
        Pkt now = thing.stored();
        if (now.records != std::exchange(thing.seen, now).records) {
            auto change = std::ranges::find(thing.changes, false, &Change::recorded);
            if (change != thing.changes.end()) change->recorded = true;
        }
        ended |= std::erase_if(thing.changes, over) > 0;
    }
    std::erase_if(g_things, [](const auto& entry) { return entry.second.changes.empty(); });
    return ended;
}

void forgetChanges() { g_things.clear(); }

void ageChanges(unsigned ms) {
    for (auto& [key, thing] : g_things)
        for (Change& change : thing.changes) change.sentAt -= ms;
}
