/*
 * Holds the state of the Plugins tab and sends the requests that fill it. The answers are not
 * handled here, so a caller finds the old contents of g_plv or g_plMine when a request function
 * returns. plServerOpen has to come first for a server, because later requests take their ids from
 * g_plv.
 */
#include "plugins/server/state.h"

#include "base/text.h"
#include "net/session.h"
#include "plugins/program/json/value.h"
#include "store/prefs.h"
#include "ui/fields.h"

PlServerView g_plv;
std::vector<Rec> g_plMine;
bool g_plMineLoaded = false;

// The result points into g_plMine, so it is valid only until that vector changes.
const Rec* plMine(long long pid) {
    auto plugin = std::ranges::find(g_plMine, pid, [](const Rec& record) { return toI(rg(record, "pid")); });
    return plugin == g_plMine.end() ? nullptr : &*plugin;
}

std::vector<PlSet> plSetsFrom(const std::string& json) {
    std::vector<PlSet> sets;
    PJ list;
    if (!pjRead(json, list)) return sets;
    for (const PJ& set : list.items)
        sets.push_back({set["key"].str(), set["type"].str(), set["label"].str(), set["hint"].str()});
    return sets;
}

std::map<std::string, std::string> plValsFrom(const std::string& json) {
    std::map<std::string, std::string> values;
    PJ object;
    if (!pjRead(json, object)) return values;
    for (const auto& [key, value] : object.members) values[key] = value.str();
    return values;
}

void plServerOpen(long long gid) {
    g_plv = {};
    g_plv.gid = gid;
    clearFields({FIELD_STORAGE_SECRET, FIELD_LIBRARY_SEARCH}); // typed for another server
    plAskServer();
    if (g_prefs.dev) plAskMine();
}

void plAskServer() {
    // Cleared on asking, not on the answer: plServerTab would otherwise ask again in every frame.
    g_plv.outdated = false;
    g_net.send(Pkt("pl_server").s("gid", g_plv.gid));
}

void plAskLibrary() {
    g_plv.refusal.clear();
    g_net.send(Pkt("pl_library").s("q", fstr(FIELD_LIBRARY_SEARCH)));
    g_plv.libLoading = true;
}

void plAskLog() {
    g_plv.refusal.clear();
    g_net.send(Pkt("pl_logs").s("iid", g_plv.logIid));
}

void plAskMine() { g_net.send(Pkt("pl_mine")); }
