/*
 * Checks and repairs names, converts built-in words to their fill-ins and back, and collects the
 * names that blocks use. Nothing is kept between calls: plFirstVar, plFirstList and plNewListName
 * each walk the whole document again through plAllVars, which gathers the names with plVarsIn. A
 * name that is used both ways counts as a list, so plFirstVar does not offer it.
 */
#include "plugins/program/model/names.h"

#include "base/text.h"
#include "platform/reading.h"

using Names = std::vector<std::string>;

constexpr size_t LONGEST_NAME = 24;

static constexpr std::string_view KEYWORDS[] = {
    "if",       "else",     "send",  "reply", "delete",  "react", "role",   "wait",  "repeat", "stop",
    "save",     "load",     "erase", "add",   "setting", "on",    "set",    "not",   "and",    "or",
    "has",      "chance",   "named", "to",    "from",    "into",  "random", "while", "break",  "call",
    "function", "cooldown", "in",    "is",    "for",     "each",  "between"};

// The built-in words whose fill-in is not simply the word in braces.
static constexpr struct {
    std::string_view word, fillIn;
} DOTTED[] = {
    {"username", "{user.name}"}, {"userid", "{user.id}"}, {"channelid", "{channel.id}"}, {"serverid", "{server.id}"}};

// For each kind of block, the operands that name a variable and a list.
static constexpr struct {
    std::string_view kind;
    const char *variable, *list;
} NAMING[] = {{"list", "into", "name"},  {"foreach", "var", "list"}, {"for", "var", nullptr},
              {"var", "name", nullptr},  {"load", "name", nullptr},  {"add", "name", nullptr},
              {"math", "name", nullptr}, {"text", "name", nullptr}};

static bool isDigit(char c) { return c >= '0' && c <= '9'; }
// Compares by hand: std::isalpha depends on the locale and has undefined behaviour for a negative
// char, which a byte of a UTF-8 letter can be.
static bool isLetter(char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); }
static bool isAllowed(char c) { return isDigit(c) || c == '_' || isLetter(c); }

bool plIdentOk(const std::string& name) {
    return !name.empty() && name.size() <= LONGEST_NAME && !isDigit(name[0]) && std::ranges::all_of(name, isAllowed);
}

std::string plNearestIdent(const std::string& text) {
    std::string name;
    bool foreign = false;
    for (const wchar_t c : W(trim(text))) {
        const std::string letters = c < 0x80 ? std::string(1, char(c)) : U(qv::searched({c})); // "o" for "ö"
        name += std::ranges::all_of(letters, isAllowed) ? letters : "_";
        foreign |= c >= 0x80;
    }
    // A foreign text of which no ASCII letter is left gives no name. "12 3" has no foreign
    // characters and still becomes "_12_3".
    if (foreign && std::ranges::none_of(name, isLetter)) return "";
    // Reserved words are far shorter than the limit, so the cut below can't take this underscore
    // off again.
    if (plIsBuiltin(name) || plIsKeyword(name)) name += '_';
    if (!name.empty() && isDigit(name[0])) name.insert(0, 1, '_');
    return name.substr(0, LONGEST_NAME);
}

bool plIsBuiltin(const std::string& word) {
    // Comparing the first bytes avoids needless string comparisons. The word may be empty: word[0]
    // is then the terminating zero, with which no built-in word begins.
    return std::ranges::any_of(PL_BUILTINS, [&](const char* known) { return known[0] == word[0] && word == known; });
}

bool plIsKeyword(const std::string& word) { return std::ranges::count(KEYWORDS, word); }

std::string plBuiltinTemplate(const std::string& word) {
    if (!plIsBuiltin(word)) return "";
    for (auto& dotted : DOTTED)
        if (word == dotted.word) return std::string(dotted.fillIn);
    return "{" + word + "}";
}

std::string plTemplateWord(const std::string& text) {
    if (!text.starts_with('{') || !text.ends_with('}')) return "";
    for (auto& dotted : DOTTED)
        if (text == dotted.fillIn) return std::string(dotted.word);
    std::string word = text.substr(1, text.size() - 2);
    // The way back must give the same text. "{username}" fails because that word's fill-in is
    // "{user.name}", and "{var.x}" fails because "var.x" is not a built-in word.
    return plBuiltinTemplate(word) == text ? word : "";
}

std::string plVarTemplate(const std::string& name) { return "{var." + name + "}"; }

static bool holds(const Names& names, const std::string& name) { return std::ranges::find(names, name) != names.end(); }

static void addName(Names& names, const PlNode& block, const char* operand) {
    std::string name = operand ? gv(block, operand) : "";
    if (!name.empty() && !holds(names, name)) names.push_back(std::move(name));
}

void plVarsIn(const std::vector<PlNode>& blocks, Names& vars, Names& lists) {
    for (const PlNode& block : blocks) {
        for (auto& naming : NAMING) {
            if (block.kind != naming.kind) continue;
            addName(vars, block, naming.variable);
            addName(lists, block, naming.list);
        }
        // A block's own names come before those nested in it, and the body's before those of the
        // else part. This gives the order of first use.
        plVarsIn(block.body, vars, lists);
        plVarsIn(block.elseBody, vars, lists);
    }
}

void plAllVars(const std::vector<PlNode>& handlers, const std::vector<PlNode>& drafts, Names& vars, Names& lists) {
    for (const PlNode& handler : handlers) plVarsIn(handler.body, vars, lists);
    for (const PlNode& stack : drafts) plVarsIn(stack.body, vars, lists);
    // Done only at the end, because a later handler or stack may be the first to use a variable's
    // name as a list.
    std::erase_if(vars, [&](const std::string& name) { return holds(lists, name); });
}

Names plFunctions(const std::vector<PlNode>& handlers) {
    Names names;
    for (const PlNode& handler : handlers)
        if (gv(handler, "on") == "function") names.push_back(gv(handler, "name"));
    return names;
}

std::string plFirstVar(const std::vector<PlNode>& handlers, const std::vector<PlNode>& drafts) {
    Names vars, lists;
    plAllVars(handlers, drafts, vars, lists);
    return vars.empty() ? "count" : vars[0];
}

std::string plFirstList(const std::vector<PlNode>& handlers, const std::vector<PlNode>& drafts) {
    Names vars, lists;
    plAllVars(handlers, drafts, vars, lists);
    return lists.empty() ? "names" : lists[0];
}

std::string plNewListName(const std::vector<PlNode>& handlers, const std::vector<PlNode>& drafts) {
    Names vars, lists;
    plAllVars(handlers, drafts, vars, lists);
    std::string name = "names";
    // If "names" is taken, tries "list2", "list3" and so on. Variables count too, since a list of
    // the same name would drop the variable from the result of plAllVars.
    for (int n = 2; holds(vars, name) || holds(lists, name); n++) name = "list" + std::to_string(n);
    return name;
}
