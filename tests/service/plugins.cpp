// Requests about plugins: those installed on a server, its storage, the library, and the maker.
#include "requests.h"

#include <algorithm>

namespace standin {

// ---- versions ----

Installed& installPlugin(World& w, Plugin& plugin, Id gid, Id by) {
    // Gives the installation its own version and program, which stay until newVersion or update
    // replaces them. Returns the stored entry so the caller can go on filling it, as install does
    // with values.
    Id iid = w.newId();
    Installed& it = w.installed[iid];
    it.iid = iid;
    it.pid = plugin.pid;
    it.gid = gid;
    it.by = by;
    it.at = nowS();
    it.version = plugin.version;
    it.program = plugin.program;
    plugin.installs++;
    return it;
}

// Servers get the new version immediately, unless it can do more than they have approved.
void newVersion(Service& s, Plugin& plugin, const std::string& code) {
    // Code with a problem isn't turned down here; save does that before it calls.
    plugin.program = checkProgram(code);
    plugin.code = code;
    plugin.version++;
    for (auto& [iid, it] : s.w.installed) {
        if (it.pid != plugin.pid) continue;
        // Approved means the caps of the program the server runs now, so a version that drops a
        // cap lowers the approval too. Going from caps a and b to a alone happens at once, but a
        // later version with b again waits for update.
        auto approved = [&](const std::string& cap) { return std::ranges::count(it.program.caps, cap) > 0; };
        if (std::ranges::all_of(plugin.program.caps, approved)) {
            it.program = plugin.program;
            it.version = plugin.version;
        }
        // Also called for servers kept on the old version, as their records now carry newcaps and
        // newsettings.
        pluginsChanged(s, it.gid);
    }
}

// Takes the program apart from the plugin because a server may run an older one: caps and settings
// come from program, the rest from the plugin as it is now.
static Rec recordOf(World& w, const Plugin& p, const Program& program) {
    return {{"pid", std::to_string(p.pid)},
            {"name", p.name},
            {"descr", p.descr},
            {"icon", std::to_string(p.icon)},
            {"img", p.image},
            {"caps", joined(program.caps, ",")},
            {"settings", program.settingsJson()},
            {"installs", std::to_string(p.installs)},
            {"public", p.isPublic ? "1" : "0"},
            {"latest", std::to_string(p.version)},
            {"author", w.account(p.author) ? w.account(p.author)->name : "quorvel"}};
}

// ---- what a server has installed ----

static void commands(Request& r) {
    Pkt p = packet("pl_cmds").s("gid", r.num("gid"));
    for (auto& [iid, it] : r.w.installed) {
        if (it.gid != r.num("gid") || !it.running()) continue;
        const Plugin& plugin = r.w.plugins[it.pid];
        for (const PJ& handler : it.program.handlers())
            if (handler["on"].text == "command")
                p.records.push_back({{"name", handler["name"].text},
                                     {"desc", handler["desc"].text},
                                     {"icon", std::to_string(plugin.icon)},
                                     {"plugin", plugin.name}});
    }
    r.s.send(r.from, p);
}

static Id boostsOf(World& w, Id gid) {
    return std::min<Id>(10, std::ranges::count_if(w.accounts, [gid](auto& a) { return a.second.boost == gid; }));
}

// Gives 5 without boosts, 11 with three and 25 with ten or more, since boostsOf stops at 10.
static Id mostPlugins(World& w, Id gid) { return 5 + 2 * boostsOf(w, gid); }

static Rec installedRec(World& w, const Installed& it) {
    const Plugin& plugin = w.plugins[it.pid];
    Rec record = recordOf(w, plugin, it.program);
    size_t bytes = 0;
    for (auto& [key, value] : it.memory.data) bytes += key.size() + value.size();
    record.insert({{"iid", std::to_string(it.iid)},
                   {"ver", std::to_string(it.version)},
                   {"enabled", it.enabled ? "1" : "0"},
                   {"paused", it.paused},
                   {"values", jsonOf(it.values)},
                   {"by", w.nameOf(it.by)},
                   {"at", std::to_string(it.at)},
                   {"status", it.running()        ? "running"
                              : it.paused.empty() ? "off"
                                                  : "paused"},
                   {"data", std::to_string(bytes)}});
    // Versions differ when newVersion held the new program back. A deleted plugin offers nothing
    // new, because update would refuse it.
    if (it.version != plugin.version && !plugin.deleted)
        record.insert({{"newcaps", joined(plugin.program.caps, ",")}, {"newsettings", plugin.program.settingsJson()}});
    return record;
}

static void server(Request& r) {
    Server& server = r.server(MANAGE_SERVER);
    // The storage is record 0, even when empty, and the plugins follow, so used is the number of
    // records less one. Linked storage brings its own kb; otherwise it depends on boosts, 2048
    // with two.
    Pkt p = packet("pl_server", {server.storage});
    Id bytes = 0, boosts = boostsOf(r.w, server.gid);
    for (auto& [iid, it] : r.w.installed) {
        if (it.gid != server.gid) continue;
        p.records.push_back(installedRec(r.w, it));
        bytes += toNum(p.records.back()["data"]);
    }
    if (server.storage.empty()) p.s("kb", 1024 + 512 * boosts);
    p.s("gid", server.gid).s("used", Id(p.records.size() - 1)).s("max", mostPlugins(r.w, server.gid));
    p.s("bytes", bytes).s("apm", 600 + 300 * boosts).s("boosts", boosts);
    r.s.send(r.from, p.s("owner", server.owner == r.me().uid ? "1" : "0"));
}

static void install(Request& r) {
    Server& server = r.server(MANAGE_SERVER);
    auto found = r.w.plugins.find(r.num("pid"));
    // Authors can install their own unpublished plugins; for anyone else such a plugin looks like
    // a missing one.
    if (found == r.w.plugins.end() || found->second.deleted ||
        !(found->second.isPublic || found->second.author == r.me().uid))
        throw Refusal{"This plugin doesn't exist any more."};
    Plugin& plugin = found->second;
    Id used = 0;
    for (auto& [iid, it] : r.w.installed) {
        if (it.gid != server.gid) continue;
        if (it.pid == plugin.pid) throw Refusal{"This server has that plugin already."};
        // used counts the plugins already there, so with a limit of 5 the fifth one found leads to
        // the refusal.
        if (++used >= mostPlugins(r.w, server.gid)) throw Refusal{"This server has no room for another plugin."};
    }
    installPlugin(r.w, plugin, server.gid, r.me().uid).values = mapOf(r.text("values"));
    pluginsChanged(r.s, server.gid);
    r.say(plugin.name + " was added");
}

// Finds the installation named by iid and checks rights on the server it belongs to, whatever gid
// the request carries. A missing entry and a missing right give the same refusal. The reference
// holds until the entry is erased.
static Installed& installed(Request& r) {
    auto it = r.w.installed.find(r.num("iid"));
    if (it == r.w.installed.end() || !(r.w.serverPerms(it->second.gid, r.me().uid) & MANAGE_SERVER))
        throw Refusal{"This plugin isn't on the server any more."};
    return it->second;
}

static void configure(Request& r) {
    Installed& it = installed(r);
    const Rec& fields = r.p.records[0];
    // A field left out of the request keeps its setting; values, when sent, are replaced as a
    // whole.
    if (fields.count("enabled")) it.enabled = r.flag("enabled");
    if (fields.count("values")) it.values = mapOf(r.text("values"));
    if (r.flag("resume")) {
        it.paused.clear();
        it.sent = 0;
    }
    pluginsChanged(r.s, it.gid);
    r.say("Saved");
}

static void update(Request& r) {
    Installed& it = installed(r);
    const Plugin& plugin = r.w.plugins[it.pid];
    if (plugin.deleted) throw Refusal{"This plugin doesn't exist any more."};
    // This request is the approval: the new program goes in even with more caps, and newVersion
    // measures later versions against those.
    it.program = plugin.program;
    it.version = plugin.version;
    // Applies enabled and values from the same request and calls pluginsChanged, so that isn't
    // done here.
    configure(r);
    r.say(plugin.name + " was updated");
}

static void uninstall(Request& r) {
    // Kept aside first, because the erase below destroys the entry that holds it.
    Id gid = installed(r).gid;
    r.w.plugins[installed(r).pid].installs--;
    r.w.installed.erase(r.num("iid"));
    pluginsChanged(r.s, gid);
}

static void clearData(Request& r) {
    installed(r).memory = {};
    pluginsChanged(r.s, installed(r).gid);
}

static void logs(Request& r) {
    r.s.send(r.from, packet("pl_logs").s("iid", r.text("iid")).s("lines", joined(installed(r).log, "\n")));
}

// ---- linked storage: only recorded, the data stays where it is ----

static Server& owned(Request& r) {
    if (r.server().owner != r.me().uid) throw Refusal{"Only the owner can do that."};
    return r.server();
}

static void linkStorage(Request& r) {
    Server& server = owned(r);
    // The checks come before the assignment, so a refusal leaves the storage linked earlier in
    // place.
    if (r.num("limit_mb") < 1 || r.num("limit_mb") > 50) throw Refusal{"The size limit is 1 to 50 MB."};
    if (!r.text("host").ends_with(".example"))
        throw Refusal{"The storage didn't answer. The stand-in only takes addresses that end in .example."};
    if (r.text("bucket").empty() || r.text("skey").empty()) throw Refusal{"The storage refused the bucket or the key."};
    // skey isn't kept in this record, which the pl_server reply includes. The limit is turned into
    // KB, so 50 gives 51200.
    server.storage = {{"ext", "1"},
                      {"exthost", r.text("host")},
                      {"extbucket", r.text("bucket")},
                      {"extprefix", r.text("prefix")},
                      {"extregion", r.text("region")},
                      {"extkey", r.text("akey")},
                      {"kb", std::to_string(r.num("limit_mb") * 1024)}};
    pluginsChanged(r.s, server.gid);
    r.say("Storage linked");
}

static void unlinkStorage(Request& r) {
    // With the record empty, server works out kb from the boosts again.
    owned(r).storage.clear();
    pluginsChanged(r.s, r.num("gid"));
    r.say("Storage unlinked");
}

// ---- library and maker ----

static void library(Request& r) {
    Pkt p = packet("pl_library");
    // An empty q is found in any text, so it lists all public plugins. Deleted ones stay out
    // because remove takes isPublic away.
    for (auto& [pid, plugin] : r.w.plugins)
        if (plugin.isPublic && lower(plugin.name + " " + plugin.descr).find(lower(r.text("q"))) != std::string::npos)
            p.records.push_back(recordOf(r.w, plugin, plugin.program));
    r.s.send(r.from, p);
}

static void mine(Request& r) {
    Pkt p = packet("pl_mine");
    for (auto& [pid, plugin] : r.w.plugins) {
        if (plugin.author != r.me().uid || plugin.deleted) continue;
        p.records.push_back(recordOf(r.w, plugin, plugin.program));
        // recordOf leaves the code out, so the library doesn't send it; here the receiver is the
        // author.
        p.records.back()["code"] = plugin.code;
    }
    r.s.send(r.from, p);
}

static Pkt verdict(const char* type, const Problem& problem) {
    return packet(type).s("err", problem.text).s("at", problem.at);
}

static void check(Request& r) {
    Program program = checkProgram(r.text("code"));
    r.s.send(r.from, verdict("pl_checked", program.problem).s("caps", joined(program.caps, ",")));
}

static void test(Request& r) {
    constexpr size_t MOST_RECORDS = 1000;
    Program program = checkProgram(r.text("code"));
    // Must come before the handler is looked up below. The size becomes an Id so that a signed
    // number is compared with a signed one.
    if (r.num("h") < 0 || r.num("h") >= Id(program.handlers().size())) throw Refusal{"There is no such event."};
    Occasion occasion;
    occasion.handler = int(r.num("h"));
    occasion.test = true;
    occasion.hasRoles = r.flag("roles");
    const PJ& handler = program.handlers()[size_t(occasion.handler)];
    occasion.fills = fillsOf(handler, r.text("text"));
    // Runs after fillsOf, since it works on the map made there. For an "every" event the user id
    // passed is 0.
    addFills(r.w, {"", 0, handler["on"].text == "every" ? 0 : r.me().uid}, occasion.fills);
    // Built from the request and sent back after the run, so a test leaves the memory of installed
    // plugins alone.
    Memory memory{mapOf(r.text("data")), {}};
    Outcome outcome = runProgram(program, occasion, memory);

    Pkt p = verdict("pl_tested", outcome.problem).s("steps", outcome.count).s("data", jsonOf(memory.data));
    p.s("vars", jsonOf(outcome.vars)).s("fills", jsonOf(occasion.fills));
    // Steps are left out when the run had a problem and stop at 1000 records, while the steps
    // field still carries outcome.count.
    for (const Step& step : outcome.steps)
        if (outcome.problem.text.empty() && p.records.size() < MOST_RECORDS)
            p.records.push_back({{"k", "t"}, {"kind", step.kind}, {"text", step.text}, {"at", step.at}});
    r.s.send(r.from, p);
}

static Plugin& own(Request& r) {
    auto it = r.w.plugins.find(r.num("pid"));
    if (it == r.w.plugins.end() || it->second.author != r.me().uid || it->second.deleted)
        throw Refusal{"That isn't your plugin."};
    return it->second;
}

static void save(Request& r) {
    if (r.text("name").empty()) throw Refusal{"Give your plugin a name."};
    if (Problem problem = checkProgram(r.text("code")).problem; !problem.text.empty()) throw Refusal{problem.text};
    // A pid of 0 asks for a new plugin; any other must pass own. Refusals come before the entry is
    // made below, so a failed save leaves no half-filled plugin.
    Id author = r.me().uid, pid = r.num("pid") ? own(r).pid : r.w.newId();
    Plugin& p = r.w.plugins[pid];
    p.pid = pid;
    p.author = author;
    p.name = r.text("name");
    p.descr = r.text("descr");
    p.icon = int(r.num("icon"));
    p.image = r.text("img");
    // Comes last, because it calls pluginsChanged for the servers and the new name and picture
    // should be in place by then. The version goes up even if the code is the same.
    newVersion(r.s, p, r.text("code"));
    r.s.send(r.from, packet("pl_saved").s("pid", pid).s("ver", p.version).s("caps", joined(p.program.caps, ",")));
}

static void publish(Request& r) { own(r).isPublic = r.flag("on"); }

static void remove(Request& r) { // servers keep their version
    // The entry stays in the map because installations still look up their name and icon through
    // pid. Code that offers or changes plugins tests deleted instead.
    Plugin& plugin = own(r);
    plugin.isPublic = false;
    plugin.deleted = true;
}

static void report(Request& r) { r.say("Thanks, your report was sent."); }

void pluginRoutes(Routes& routes) {
    // OWN goes with the handlers that send a packet of their own; those with OK send at most a
    // short message through say.
    routes["pl_cmds"] = {commands, OWN};
    routes["pl_server"] = {server, OWN};
    routes["pl_install"] = {install, OK};
    routes["pl_config"] = {configure, OK};
    routes["pl_update"] = {update, OK};
    routes["pl_uninstall"] = {uninstall, OK};
    routes["pl_cleardata"] = {clearData, OK};
    routes["pl_logs"] = {logs, OWN};
    routes["pl_library"] = {library, OWN};
    routes["pl_mine"] = {mine, OWN};
    routes["pl_check"] = {check, OWN};
    routes["pl_test"] = {test, OWN};
    routes["pl_save"] = {save, OWN};
    routes["pl_publish"] = {publish, OK};
    routes["pl_delete"] = {remove, OK};
    routes["pl_report"] = {report, OK};
    routes["pl_storage_set"] = {linkStorage, OK};
    routes["pl_storage_unlink"] = {unlinkStorage, OK};
}

} // namespace standin
