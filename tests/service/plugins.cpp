// Plugins: the library, what a server has installed, the maker's requests and slash commands.
// Programs made by users are kept but not run; three plugins of the library answer with a line of C++.
#include "requests.h"

#include <algorithm>

namespace standin {

static const char* const WELCOME_SETTINGS =
    R"([{"key":"where","type":"channel","label":"Where to greet","hint":"A channel that new people can see"},)"
    R"({"key":"role","type":"role","label":"Role for newcomers","hint":""},)"
    R"({"key":"words","type":"text","label":"Greeting","hint":"{user} becomes the name"}])";

void fillLibrary(World& w) {
    auto add = [&](const char* name, const char* descr, int icon, const char* caps, const char* settings,
                   std::vector<std::pair<std::string, std::string>> commands) {
        Plugin p;
        p.pid = w.newId();
        p.name = name;
        p.descr = descr;
        p.icon = icon;
        p.caps = caps;
        p.settings = settings;
        p.commands = std::move(commands);
        p.isPublic = true;
        p.installs = int(140 * w.plugins.size() + 31);
        w.plugins[p.pid] = p;
    };
    add("Dice Box", "Rolls dice and decides what nobody wants to decide.", 12, "cmd:roll,cmd:choose,send", "[]",
        {{"roll", "Roll a die: /roll 20"}, {"choose", "Pick one: /choose tea, coffee"}});
    add("Tide Table", "When the water comes, and when it goes.", 26, "cmd:tide,send", "[]",
        {{"tide", "The next high tide"}});
    add("Welcome Wagon", "Greets newcomers and gives them a role.", 14, "send,members,role+:role", WELCOME_SETTINGS,
        {});
}

// ---- slash commands ----

static std::string answerOf(const std::string& command, const std::string& rest) {
    unsigned chance = unsigned(nowMs() / 7);
    if (command == "roll") {
        unsigned sides = unsigned(std::clamp<Id>(toNum(rest), 0, 1000000));
        if (!sides) sides = 6;
        return "🎲 **" + std::to_string(chance % sides + 1) + "** of " + std::to_string(sides);
    }
    if (command == "choose") {
        size_t count = size_t(std::count(rest.begin(), rest.end(), ',')) + 1, at = 0;
        for (size_t skip = chance % count; skip; skip--) at = rest.find(',', at) + 1;
        return "I say: " + rest.substr(at, rest.find(',', at) - at);
    }
    if (command == "tide") return "🌊 High water at **18:42**, 3.1 m\nLow water at **00:55**, 0.4 m";
    return "Done.";
}

bool runCommand(Request& r, Channel& c, const std::string& text) {
    size_t end = std::min(text.find(' '), text.size());
    std::string command = text.substr(1, end - 1), rest = text.substr(std::min(text.size(), end + 1));
    for (auto& [iid, installed] : r.w.installed) {
        if (installed.gid != c.gid || !installed.enabled) continue;
        for (auto& [name, descr] : r.w.plugins[installed.pid].commands) {
            if (name != command) continue;
            Message m;
            m.cid = c.cid;
            m.plugin = iid;
            m.via = std::to_string(r.me().uid) + "|" + text.substr(1);
            m.content = answerOf(command, rest);
            post(r.s, m);
            r.s.send(r.from, packet("ok").s("ctx", "command"));
            installed.log += "/" + command + "\n";
            return true;
        }
    }
    return false;
}

static void commands(Request& r) {
    Pkt p = packet("pl_cmds").s("gid", r.num("gid"));
    for (auto& [iid, installed] : r.w.installed) {
        const Plugin& plugin = r.w.plugins[installed.pid];
        if (installed.gid != r.num("gid") || !installed.enabled) continue;
        for (auto& [name, descr] : plugin.commands)
            p.records.push_back(
                {{"name", name}, {"desc", descr}, {"icon", std::to_string(plugin.icon)}, {"plugin", plugin.name}});
    }
    r.s.send(r.from, p);
}

// ---- what a server has installed ----

static Rec recordOf(World& w, const Plugin& p) {
    return {{"pid", std::to_string(p.pid)},
            {"name", p.name},
            {"descr", p.descr},
            {"icon", std::to_string(p.icon)},
            {"img", p.image},
            {"caps", p.caps},
            {"settings", p.settings},
            {"installs", std::to_string(p.installs)},
            {"public", p.isPublic ? "1" : "0"},
            {"latest", std::to_string(p.version)},
            {"author", w.account(p.author) ? w.account(p.author)->name : "quorvel"}};
}

static void server(Request& r) {
    Server& server = r.server(MANAGE_SERVER);
    Pkt p = packet("pl_server").s("gid", server.gid).s("max", 5).s("kb", 1024).s("apm", 120);
    int used = 0;
    for (auto& [iid, installed] : r.w.installed) {
        if (installed.gid != server.gid) continue;
        Rec record = recordOf(r.w, r.w.plugins[installed.pid]);
        record["iid"] = std::to_string(iid);
        record["ver"] = record["latest"];
        record["enabled"] = installed.enabled ? "1" : "0";
        record["values"] = installed.values;
        record["by"] = r.w.nameOf(installed.by);
        record["at"] = std::to_string(installed.at);
        record["status"] = "running";
        record["data"] = "0";
        p.records.push_back(record);
        used++;
    }
    r.s.send(r.from, p.s("used", used).s("bytes", 0).s("owner", server.owner == r.me().uid ? "1" : "0"));
}

static void changed(Service& s, Id gid) {
    s.toServer(gid, [&](Id) { return packet("pl_changed").s("gid", gid); });
    s.toServer(gid, [&](Id) { return packet("pl_cmds_changed").s("gid", gid); });
}

static void install(Request& r) {
    Server& server = r.server(MANAGE_SERVER);
    auto plugin = r.w.plugins.find(r.num("pid"));
    if (plugin == r.w.plugins.end()) throw Refusal{"This plugin doesn't exist any more."};
    Id iid = r.w.newId();
    r.w.installed[iid] = {iid, plugin->first, server.gid, r.me().uid, nowS(), r.text("values"), "", true};
    plugin->second.installs++;
    changed(r.s, server.gid);
    r.say(plugin->second.name + " was added");
}

static Installed& installed(Request& r) {
    auto it = r.w.installed.find(r.num("iid"));
    if (it == r.w.installed.end() || !(r.w.serverPerms(it->second.gid, r.me().uid) & MANAGE_SERVER))
        throw Refusal{"This plugin isn't on the server any more."};
    return it->second;
}

static void configure(Request& r) {
    Installed& it = installed(r);
    const Rec& fields = r.p.records[0];
    if (fields.count("enabled")) it.enabled = r.flag("enabled");
    if (fields.count("values")) it.values = r.text("values");
    changed(r.s, it.gid);
    r.say("Saved");
}

static void uninstall(Request& r) {
    Id gid = installed(r).gid;
    r.w.installed.erase(r.num("iid"));
    changed(r.s, gid);
}

static void clearData(Request& r) { changed(r.s, installed(r).gid); }

static void logs(Request& r) {
    r.s.send(r.from, packet("pl_logs").s("iid", r.text("iid")).s("lines", installed(r).log));
}

// ---- library and maker ----

static void library(Request& r) {
    Pkt p = packet("pl_library");
    for (auto& [pid, plugin] : r.w.plugins)
        if (plugin.isPublic && lower(plugin.name + " " + plugin.descr).find(lower(r.text("q"))) != std::string::npos)
            p.records.push_back(recordOf(r.w, plugin));
    r.s.send(r.from, p);
}

static void mine(Request& r) {
    Pkt p = packet("pl_mine");
    for (auto& [pid, plugin] : r.w.plugins) {
        if (plugin.author != r.me().uid) continue;
        p.records.push_back(recordOf(r.w, plugin));
        p.records.back()["code"] = plugin.code;
    }
    r.s.send(r.from, p);
}

// What a program can do, told by the words in its document. Good enough to look at.
static std::string capsOf(const std::string& code,
                          std::vector<std::pair<std::string, std::string>>* commands = nullptr) {
    std::string caps;
    const char* const words[][2] = {
        {"\"reply\"", "send"},         {"\"send\"", "send"},           {"\"on\":\"message\"", "read"},
        {"\"delete\"", "delete"},      {"\"react\"", "react"},         {"\"save\"", "store"},
        {"\"on\":\"every\"", "timer"}, {"\"on\":\"join\"", "members"}, {"\"on\":\"reaction\"", "reactions"}};
    for (auto& [word, cap] : words)
        if (code.find(word) != std::string::npos &&
            ("," + caps + ",").find("," + std::string(cap) + ",") == std::string::npos)
            caps += (caps.empty() ? "" : ",") + std::string(cap);
    const std::string start = "\"on\":\"command\",\"name\":\"";
    for (size_t at = 0; (at = code.find(start, at)) != std::string::npos;) {
        at += start.size();
        std::string name = code.substr(at, code.find('"', at) - at);
        caps += (caps.empty() ? "cmd:" : ",cmd:") + name;
        if (commands) commands->emplace_back(name, "");
    }
    return caps;
}

static void check(Request& r) { r.s.send(r.from, packet("pl_checked").s("err", "").s("caps", capsOf(r.text("code")))); }

static void test(Request& r) {
    r.s.send(r.from, packet("pl_tested").s("err", "").s("vars", "{}").s("fills", "{}").s("data", "{}").s("steps", 0));
}

static Plugin& own(Request& r) {
    auto it = r.w.plugins.find(r.num("pid"));
    if (it == r.w.plugins.end() || it->second.author != r.me().uid) throw Refusal{"That isn't your plugin."};
    return it->second;
}

static void save(Request& r) {
    if (r.text("name").empty()) throw Refusal{"Give your plugin a name."};
    bool fresh = !r.num("pid");
    Id pid = fresh ? r.w.newId() : own(r).pid;
    Plugin& p = r.w.plugins[pid];
    p.version = fresh ? 1 : p.version + 1;
    p.pid = pid;
    p.author = r.me().uid;
    p.name = r.text("name");
    p.descr = r.text("descr");
    p.icon = int(r.num("icon"));
    p.image = r.text("img");
    p.code = r.text("code");
    p.commands.clear();
    p.caps = capsOf(p.code, &p.commands);
    r.s.send(r.from, packet("pl_saved").s("pid", pid).s("ver", p.version).s("caps", p.caps));
}

static void publish(Request& r) { own(r).isPublic = r.flag("on"); }

static void remove(Request& r) {
    Id pid = own(r).pid;
    std::erase_if(r.w.installed, [pid](auto& it) { return it.second.pid == pid; });
    r.w.plugins.erase(pid);
}

static void report(Request& r) { r.say("Thanks, your report was sent."); }
static void storage(Request&) { throw Refusal{"The storage didn't answer."}; }

void pluginRoutes(Routes& routes) {
    routes["pl_cmds"] = {commands, OWN};
    routes["pl_server"] = {server, OWN};
    routes["pl_install"] = {install, OK};
    routes["pl_config"] = {configure, OK};
    routes["pl_update"] = {configure, OK};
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
    routes["pl_storage_set"] = {storage, OK};
    routes["pl_storage_unlink"] = {storage, OK};
}

} // namespace standin
