// Blocks are copied as text of the plugin language, which is compiled when it is pasted.
#include "base/text.h"
#include "plugins/canvas/edits.h"
#include "plugins/canvas/selection.h"
#include "plugins/canvas/state.h"
#include "plugins/canvas/view.h"
#include "plugins/program/editor/blocks.h"
#include "plugins/program/editor/limits.h"
#include "plugins/program/editor/settings.h"
#include "plugins/program/model/names.h"
#include "plugins/program/text/language.h"
#include "ui/ui.h"
#include "ui/writing.h"

#include <sstream>

// ---- copying ----

std::string plNodeCode(const PlNode& node) {
    const PlDeclared declared(g_ped.settings);
    if (node.kind == "on") return plToText({}, {node});
    std::string text;
    if (node.kind == "stack") plListText(node.body, text, 0);
    else plNodeText(node, text, 0);
    return text;
}

// What was copied last. From here, an unfinished block, whose text doesn't compile, can be pasted into its own plugin.
static struct {
    std::string code;
    PlNode node;
    int plugin = -1; // g_plResets at that time
} g_copied;

void plCopy(bool cut) {
    const PlNode* node = plAt(g_ped.selPath);
    if (!node || g_ped.selElse) return; // an "Otherwise" row is not a block
    g_copied = {plNodeCode(*node), *node, g_plResets};
    copyToClipboard(g_hwnd, W(g_copied.code));
    toast(cut ? L"Cut" : L"Copied", L"Paste it with Ctrl+V - here, in Code mode or in another plugin.", C.textMuted,
          Ic::Copy, 1800);
    if (cut) plRemove();
}

// ---- reading what was copied ----

namespace {

// Returns the names that the text declares in lines "setting TYPE KEY ..." or "function NAME ...".
std::set<std::string> declaredIn(const std::string& text, const std::string& keyword) {
    std::set<std::string> names;
    for (std::string line : splitOn(text, '\n')) {
        std::ranges::replace_if(
            line, [](char c) { return c == '{' || c == '"'; }, ' '); // both end a name
        std::istringstream words(line);
        std::string first, type, name;
        if (words >> first && first == keyword && (keyword != "setting" || words >> type) && words >> name)
            names.insert(name);
    }
    return names;
}

// Declarations of those settings and functions of this plugin that a text uses without declaring them.
struct Stubs {
    std::string text;
    int settings = 0, functions = 0;
};

Stubs stubsFor(const std::string& code) {
    Stubs stubs;
    std::set<std::string> keys = declaredIn(code, "setting"), functions = declaredIn(code, "function");
    auto needsStub = [&](std::set<std::string>& declared, const std::string& name) {
        return plIdentOk(name) && code.find(name) != code.npos && declared.insert(name).second;
    };
    for (const PlSet& setting : g_ped.settings) {
        if (!needsStub(keys, setting.key)) continue;
        stubs.text += "setting " + setting.type + " " + setting.key + " " + plQuote(setting.label) + "\n";
        stubs.settings++;
    }
    for (const std::string& name : plFunctions(g_ped.handlers)) {
        if (!needsStub(functions, name)) continue;
        stubs.text += "function " + name + " {\n}\n";
        stubs.functions++;
    }
    return stubs;
}

struct Compiled {
    std::vector<PlSet> settings;
    std::vector<PlNode> handlers;
    std::string error;

    bool from(const std::string& code) {
        int line = 0;
        return plCompile(code, settings, handlers, error, line);
    }
};

// True if the first word after all notes can only begin a whole plugin, not a block.
bool isPlugin(const std::string& code) {
    std::istringstream text(code);
    std::string word, rest;
    while (text >> word && (word.starts_with('#') || word.starts_with("//"))) std::getline(text, rest);
    return text && (word == "on" || word == "setting" || word == "function");
}

// A copied event may use settings and functions of this plugin, and a function without an event is no plugin. So what
// is missing is added for compiling, and removed again.
bool compileAsPlugin(const std::string& code, Compiled& out) {
    if (!out.from(code)) {
        Stubs stubs = stubsFor(code);
        if (!out.from(stubs.text + code + "\non join {\n}\n")) return false;
        out.handlers.pop_back();
        out.handlers.erase(out.handlers.begin(), out.handlers.begin() + stubs.functions);
        out.settings.erase(out.settings.begin(), out.settings.begin() + stubs.settings);
    }
    return true;
}

// Compiles the blocks inside an event like the selected one, or else inside a command, which allows all conditions.
bool compileAsBlocks(const std::string& code, Compiled& out) {
    std::string event = plOnOf(g_ped.selPath);
    if (event.empty() || event == "function" || event == "command") event = "command pasted__";
    if (event == "every") event = "every 60 minutes"; // doesn't compile without a period
    return out.from(stubsFor(code).text + "on " + event + " {\n" + code + "\n}\n") && !out.handlers.empty();
}

// ---- pasting ----

void pastePlugin(Compiled pasted) {
    for (const PlSet& setting : pasted.settings) plAddSetting(setting);
    int count = (int)g_ped.handlers.size(),
        index = g_ped.selPath.empty() ? count : std::min(g_ped.selPath[0] + 1, count);
    for (PlNode& event : pasted.handlers) {
        if (g_ped.handlers.size() >= PL_MAX_EVENTS) break;
        // Two functions with one name would not compile. Two commands do.
        if (gv(event, "on") == "function") event.args["name"] = plFreeName("function", gv(event, "name"));
        plPlaceNew(event, nullptr);
        plInsertEvent(index++, std::move(event));
    }
    plSelectMoved(index > 0 ? PlPath{index - 1} : PlPath{});
}

void pasteBlocks(std::vector<PlNode> blocks) {
    if (blocks.empty()) return;
    if (g_ped.handlers.empty()) return toast(L"Add an event first", L"", AMBER, Ic::Info, 2200);
    PlTarget target = plAfterSel();
    plGiveChannels(blocks, plOnOf(target.path));
    std::vector<PlNode>& list = plBranch(*plAt(target.path), target.branch);
    list.insert(list.begin() + target.index, blocks.begin(), blocks.end());
    plSelectMoved(plChild(target.path, target.branch, target.index + (int)blocks.size() - 1));
}

void pasteNode(const PlNode& node) {
    if (node.kind == "on") pastePlugin({.handlers = {node}});
    else pasteBlocks(node.kind == "stack" ? node.body : std::vector{node});
}

} // namespace

void plPaste() {
    std::string code = copiedText();
    if (trim(code).empty()) return;
    Compiled read;
    const bool plugin = isPlugin(code);
    if (plugin && compileAsPlugin(code, read)) return pastePlugin(std::move(read));
    if (!plugin && compileAsBlocks(code, read)) return pasteBlocks(read.handlers.back().body);
    if (g_copied.plugin == g_plResets && g_copied.code == code) return pasteNode(g_copied.node);
    toast(L"That can't be pasted here",
          read.error.empty() ? L"The clipboard doesn't hold blocks or plugin code." : W(read.error), AMBER, Ic::Info,
          3600);
}
