/*
 * Builds a block from its key in layers: fixed example operands first, then those that depend on
 * the surrounding event or on names and settings in g_ped. The caller inserts the node that plNew
 * returns. A node moved into another event goes through plGiveChannels, which may add a channel
 * setting to the plugin. The remaining functions find free event names, tell which kinds nest, and
 * count blocks recursively.
 */
#include "plugins/program/editor/blocks.h"

#include <algorithm>

#include "plugins/canvas/state.h"
#include "plugins/program/editor/settings.h"
#include "plugins/program/model/names.h"

using Args = std::map<std::string, std::string>;

// The operands that do not depend on the block's place.
static Args fixedOperands(const std::string& key) {
    // Looked up by the whole key, so "math:rand" takes nothing from "math" and has to list each of
    // its operands.
    static const std::map<std::string, Args> OPERANDS = {
        {"on:every", {{"minutes", "60"}}},
        {"reply", {{"text", "Hi {mention}!"}}},
        {"react", {{"emoji", "👍"}}},
        {"if:else", {{"els", "1"}}},
        {"repeat", {{"times", "3"}}},
        {"for", {{"var", "i"}, {"from", "1"}, {"to", "10"}}},
        {"foreach", {{"var", "item"}}},
        {"wait", {{"seconds", "5"}}},
        {"var", {{"name", "x"}, {"value", "hello"}}},
        {"math", {{"name", "x"}, {"op", "+"}, {"a", "1"}, {"b", "1"}}}, // with a = {var.x} it would be "math:change"
        {"math:change", {{"op", "+"}, {"b", "1"}}},
        {"math:rand", {{"name", "n"}, {"op", "rand"}, {"a", "1"}, {"b", "6"}}},
        {"text", {{"name", "t"}, {"op", "upper"}}},
        {"text:pick", {{"name", "choice"}, {"op", "pick"}, {"a", "red, green, blue"}}},
        {"save", {{"key", "last"}, {"value", "{user}"}}},
        {"load", {{"key", "last"}, {"name", "last"}}},
        {"add", {{"key", "count"}, {"by", "1"}, {"name", "count"}}},
        {"erase", {{"key", "last"}}},
        {"list:new", {{"a", "red, green, blue"}}},
        {"list:split", {{"b", " "}}},
        {"list:insert", {{"a", "{arg1}"}, {"b", "1"}}},
        {"list:remove", {{"a", "1"}}},
        {"list:set", {{"a", "1"}, {"b", "{arg1}"}}},
        {"list:get", {{"a", "1"}, {"into", "item"}}},
        {"list:length", {{"into", "count"}}},
        {"list:index", {{"a", "{arg1}"}, {"into", "pos"}}},
        {"list:random", {{"into", "pick"}}},
        {"list:join", {{"a", ", "}, {"into", "text"}}},
        {"list:sum", {{"into", "total"}}},
    };
    auto found = OPERANDS.find(key);
    // A key without an entry is no error: "send", "role" or "list:add" get all their operands from
    // the fill functions. The result is a copy, so plNew can change it without touching the table.
    return found == OPERANDS.end() ? Args{} : found->second;
}

// Commands and functions need a name of their own: a second "on:command" becomes "hello2" if
// "hello" is taken.
static void fillEvent(Args& args, const std::string& on) {
    args["on"] = on;
    if (on == "command") args["name"] = plFreeName(on, "hello");
    if (on == "function") args["name"] = plFreeName(on, "helper");
}

static bool happensInNoChannel(const std::string& event) {
    return event == "join" || event == "leave" || event == "every";
}

// In an event without a channel, the first channel setting becomes the target. If there is none,
// "here" stays, and this function adds no setting.
static void fillSend(Args& args, const std::string& event) {
    std::string channel = happensInNoChannel(event) ? plFirstSet("channel") : "";
    args["to"] = channel.empty() ? "here" : channel;
    args["text"] = event == "join" ? "Welcome {mention}!" : "Hello {user}!";
}

static void fillRole(Args& args, const std::string& op) {
    // A single role setting is preferred, and a role list is the fallback. For "clear" the single
    // role is left empty on purpose, so that the list is taken.
    std::string role = op == "clear" ? "" : plFirstSet("role"); // "clear" needs a role list
    args["op"] = op;
    args["role"] = role.empty() ? plFirstSet("roles") : role;
}

static void fillList(Args& args, const std::string& op, const std::string& event) {
    // "new" and "split" create a list and get a new name; the other operations work on a list that
    // exists already, so they take the first one.
    bool makesOne = op == "new" || op == "split";
    args["op"] = op;
    args["name"] = (makesOne ? plNewListName : plFirstList)(g_ped.handlers, g_ped.drafts);
    if (op == "split") args["a"] = event == "message" ? "{message}" : "{args}";
    if (op == "add") args["a"] = event == "message" ? "{message}" : "{arg1}";
}

static PlCond comparison(const char* op, const char* a, const char* b) { return {op, a, b, "", {}}; }

// The part before the colon becomes the kind: "list:add" gives kind "list" and variant "add".
// Without a colon, the whole key is the kind and the variant is empty, which roles and lists treat
// as "add".
PlNode plNew(const std::string& key, const std::string& event) {
    size_t colon = key.find(':');
    std::string variant = colon == std::string::npos ? "" : key.substr(colon + 1);
    PlNode node;
    node.kind = key.substr(0, colon);
    // A reference into the node, so whatever the steps below write ends up in the block. The fixed
    // operands must come first, because this assignment replaces the whole map.
    Args& args = node.args = fixedOperands(key);

    if (node.kind == "on") fillEvent(args, variant);
    if (node.kind == "send") fillSend(args, event);
    if (node.kind == "role") fillRole(args, variant.empty() ? "add" : variant);
    if (node.kind == "list") fillList(args, variant.empty() ? "add" : variant, event);
    // Tests the kind and not the key, so "if:else" gets the same condition and keeps its "els"
    // operand from the table.
    if (node.kind == "if")
        node.cond =
            event == "command" ? comparison("equals", "{arg1}", "hello") : comparison("contains", "{message}", "hello");
    if (key == "while") node.cond = comparison("lt", "{var.i}", "5");
    if (key == "foreach") args["list"] = plFirstList(g_ped.handlers, g_ped.drafts);
    if (key == "text") args["a"] = event == "command" ? "{args}" : "{message}";
    if (key == "math:change") {
        args["name"] = plFirstVar(g_ped.handlers, g_ped.drafts);
        // Derived from the name, so the name must be set first. With the name x this is {var.x},
        // which makes the block a change of x by b.
        args["a"] = plVarTemplate(args["name"]);
    }
    if (key == "call") {
        std::vector<std::string> functions = plFunctions(g_ped.handlers);
        // Without functions the name stays empty, and the block is still created.
        args["name"] = functions.empty() ? "" : functions[0];
    }
    return node;
}

// Returns the key of the first channel setting, or adds one and reports that. When the settings
// are full, the message keeps "here".
static std::string someChannel() {
    if (std::string key = plFirstSet("channel"); !key.empty()) return key;
    const PlSet setting = plNewSetting("channel");
    if (!plAddSetting(setting)) return "here"; // no room for another setting
    plNotifySettingAdded();
    return setting.key;
}

void plGiveChannels(std::vector<PlNode>& blocks, const std::string& event) {
    if (!happensInNoChannel(event)) return;
    for (PlNode& block : blocks) {
        // Only "here" is replaced; a channel that was already chosen stays.
        if (block.kind == "send" && gv(block, "to") == "here") block.args["to"] = someChannel();
        // The event is passed on unchanged, since blocks nested in loops or in either branch of an
        // If run in the same event.
        plGiveChannels(block.body, event);
        plGiveChannels(block.elseBody, event);
    }
}

std::string plFreeName(const std::string& on, const std::string& name) {
    std::string free = name;
    // Captures `free` by reference, so each round of the loop tests the newest candidate. The
    // number is added to the original name: with "hello" and "hello2" taken, the result is
    // "hello3" and not "hello23".
    auto has = [&](const PlNode& event) { return gv(event, "on") == on && gv(event, "name") == free; };
    for (int n = 2; std::ranges::any_of(g_ped.handlers, has); n++) free = name + std::to_string(n);
    return free;
}

bool plIsLoop(const std::string& kind) {
    return kind == "repeat" || kind == "while" || kind == "foreach" || kind == "for";
}

bool plHasKids(const PlNode& node) {
    return node.kind == "on" || node.kind == "stack" || node.kind == "if" || plIsLoop(node.kind);
}

// An If with one block in each branch counts as 3. Nodes in the given list count too, so a list of
// events includes the events themselves.
int plCountBlocks(const std::vector<PlNode>& blocks) {
    int count = 0;
    for (const PlNode& block : blocks) count += 1 + plCountBlocks(block.body) + plCountBlocks(block.elseBody);
    return count;
}
