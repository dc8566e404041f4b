// The check of a program: what it can do, and the first name in it that refers to nothing.
#include "plugin_program.h"

#include <algorithm>

namespace standin {

// Returns a reference to a lasting null value when nothing matches, so callers can go on to read a
// member, such as the label, without a check. If a key occurs twice, the first one counts.
const PJ& Program::setting(const std::string& key) const {
    static const PJ none;
    for (const PJ& setting : document["settings"].items)
        if (setting["key"].text == key) return setting;
    return none;
}

// The first match wins, and Check::handler relies on that to find duplicates.
int Program::handler(const std::string& on, const std::string& name) const {
    for (size_t i = 0; i < handlers().size(); i++)
        if (handlers()[i]["on"].text == on && handlers()[i]["name"].text == name) return int(i);
    return -1;
}

std::string Program::settingsJson() const {
    Texts all;
    for (const PJ& setting : document["settings"].items) {
        // Each member is turned into text, whatever its JSON kind, since jsonOf takes a map of
        // texts.
        TextMap members;
        for (auto& [key, value] : setting.members) members[key] = value.str();
        all.push_back(jsonOf(members));
    }
    return "[" + joined(all, ",") + "]";
}

namespace {

// By an event's name or a block's kind.
const TextMap CAPS = {{"message", "read"}, {"join", "members"}, {"leave", "members"}, {"reaction", "reactions"},
                      {"every", "timer"},  {"send", "send"},    {"reply", "send"},    {"delete", "delete"},
                      {"react", "react"},  {"save", "store"},   {"load", "store"},    {"add", "store"},
                      {"erase", "store"}};

struct Check {
    Program& program;

    // Keeps the first complaint only, so the order in which the checks run decides which one is
    // reported.
    void complain(const std::string& at, const std::string& text) {
        if (program.problem.text.empty()) program.problem = {text, at};
    }

    // Lists each capability once, in the order of first use.
    void can(const std::string& cap) {
        if (std::ranges::find(program.caps, cap) == program.caps.end()) program.caps.push_back(cap);
    }

    // The type is compared as a prefix: "role" also accepts a setting of type "roles", and an
    // empty type, as used for fill-ins, accepts any setting.
    void needSetting(const std::string& key, const std::string& type, const std::string& at) {
        const PJ& setting = program.setting(key);
        if (key.empty()) complain(at, "Pick a " + type + " setting for this block.");
        else if (!setting.kind) complain(at, "There's no setting called \"" + key + "\".");
        else if (!setting["type"].text.starts_with(type)) complain(at, "\"" + key + "\" isn't a " + type + " setting.");
    }

    // Checks the settings that a node and its conditions name, directly or as a fill-in.
    void names(const PJ& node, const std::string& at) {
        for (auto& [key, value] : node.members) {
            // {"set":"where"} under "to" must name a channel setting, and under "role" or "roles"
            // a role setting. Other objects, such as conditions, are searched in turn. Lists of
            // blocks are not entered here, as blocks() visits them with their own paths.
            if (value["set"].kind) needSetting(value["set"].text, key.starts_with("role") ? "role" : "channel", at);
            else if (value.kind == PJ::Object) names(value, at);
            // Notes are never run, so a fill-in inside one may name anything.
            if (key == "note" || node["do"].text == "note") continue;
            // In "Hi {set.words}" the search stops at 3, `from` moves on to 8, the brace is at 13,
            // and "words" is looked up.
            for (size_t from = 0; (from = value.text.find("{set.", from)) != std::string::npos;) {
                size_t end = value.text.find('}', from += 5);
                if (end != std::string::npos && end > from) needSetting(value.text.substr(from, end - from), "", at);
            }
        }
    }

    // Builds the same paths as the interpreter, so a problem found here and a step there point to
    // the same block. Handler 3, third block, first block of its "then" gives "3/0/2/0/0"; in its
    // "else" it would be "3/0/2/1/0".
    void blocks(const PJ& list, const std::string& branch) {
        for (size_t i = 0; i < list.items.size(); i++) {
            const PJ& block = list.items[i];
            std::string kind = block["do"].text, at = branch + "/" + std::to_string(i);
            names(block, at);
            if (CAPS.count(kind)) can(CAPS.at(kind));
            if (kind == "call" && program.handler("function", block["name"].text) < 0)
                complain(at, "There's no function called \"" + block["name"].text + "\".");
            // A block has its setting under "role" or "roles"; the absent one reads as empty, so
            // joining them yields the key.
            if (std::string key = block["role"]["set"].text + block["roles"]["set"].text; kind == "role") {
                std::string op = block["op"].text;
                // "toggle" needs both capabilities, "add" only the giving one, and the remaining
                // operations only the taking one.
                if (op == "add" || op == "toggle") can("role+:" + key);
                if (op != "add") can("role-:" + key);
            }
            // A missing list has no items, which ends the recursion.
            blocks(block[kind == "if" ? "then" : "body"], at + "/0");
            blocks(block["else"], at + "/1");
        }
    }

    void handler(int index) {
        const PJ& handler = program.handlers()[size_t(index)];
        std::string on = handler["on"].text, name = handler["name"].text, at = std::to_string(index);
        if (CAPS.count(on)) can(CAPS.at(on));
        if (on == "command" || on == "function") {
            if (name.empty()) complain(at, "Give this " + on + " a name.");
            else if (program.handler(on, name) != index)
                complain(at, "There are two " + on + "s called " + (on == "command" ? "/" : "") + name + ".");
            if (on == "command") can("cmd:" + name);
        }
        names(handler, at);
        blocks(handler["do"], at + "/0");
    }
};

} // namespace

Program checkProgram(const std::string& code) {
    constexpr int DEEPEST = 250;
    Program program;
    // Text that can't be parsed, or whose top level isn't an object, yields an empty program with
    // a problem that belongs to no block.
    if (!pjRead(code, program.document, DEEPEST) || program.document.kind != PJ::Object)
        return {{}, {"This plugin can't be read.", ""}, {}};
    for (size_t i = 0; i < program.handlers().size(); i++) Check{program}.handler(int(i));
    return program;
}

} // namespace standin
