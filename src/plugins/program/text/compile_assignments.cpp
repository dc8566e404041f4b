// The statements that begin with a name: assignments, a list's methods, and a call without "call".
#include "plugins/program/model/names.h"
#include "plugins/program/text/parser.h"

static constexpr std::string_view OPERATORS[] = {"+", "-", "*", "/", "%"};
static constexpr PlSpelling COMPOUND_OPERATORS[] = {{"+=", "+"}, {"-=", "-"}, {"*=", "*"}, {"/=", "/"}};

static constexpr std::string_view SUGGESTED_KEYWORDS[] = {"send",   "reply", "react", "delete", "role", "if",
                                                          "repeat", "while", "break", "call",   "wait", "stop",
                                                          "save",   "load",  "erase", "add",    "else"};

// The form is part of the key. A method that exists, but only for the other kind of statement,
// gives null, and wrongMethodMessage then finds out which case it is.
static const PlCall* callOf(PlCall::Form form, std::string_view word) {
    for (const PlCall& call : PL_CALLS)
        if (call.form == form && call.word == word) return &call;
    return nullptr;
}

static void become(PlNode& node, std::string_view kind, std::string_view op) {
    node.kind = kind;
    node.args["op"] = op;
}

static std::string unknownBlockMessage(const std::string& name) {
    std::string help = plNearest(name, SUGGESTED_KEYWORDS);
    if (help.empty()) help = " Blocks start with send, reply, if, role, wait, repeat, save... or 'name = value'.";
    return "Unknown block '" + name + "'." + help;
}

// Explains the error when a list's method is unknown, or is used in the wrong kind of statement.
static std::string wrongMethodMessage(const std::string& list, const std::string& method) {
    std::string example = list + "." + method + "(...)";
    if (callOf(PlCall::Change, method))
        return "'" + method + "' changes the list - write it on its own line: " + example;
    if (callOf(PlCall::Answer, method)) return "'" + method + "' gives an answer - write: x = " + example;
    std::vector<std::string_view> methods;
    for (const PlCall& call : PL_CALLS)
        if (call.form != PlCall::Function) methods.push_back(call.word);
    std::string help = plNearest(method, methods);
    return "Lists can't '" + method + "'." + (help.empty() ? " Try add, remove, get, length, sort..." : help);
}

// The token after the name decides what the statement is. The name is stored beforehand, because
// math blocks, plain variables and calls all keep it in "name"; listMethod overwrites it with the
// list's.
bool PlParser::nameStmt(PlNode& node) {
    std::string name;
    if (!varName(name)) return false;
    node.args["name"] = name;
    if (accept(".")) return listMethod(node, name, ""); // no variable receives an answer
    if (accept("=")) return assignment(node);
    for (auto [written, op] : COMPOUND_OPERATORS) {
        if (!accept(written)) continue;
        become(node, "math", op);
        // There is no block for a compound assignment: "x += 5" is stored as math with op "+", a
        // "{var.x}" and b "5".
        node.args["a"] = plVarTemplate(name);
        return value(node.args["b"]);
    }
    if (is("==")) return fail("== compares; to set a variable use a single =");
    // program() has collected the names of functions before any block is read, so a function may
    // be called above its declaration.
    if (!funcs.contains(name)) return fail(unknownBlockMessage(name));
    node.kind = "call";
    return emptyParentheses();
}

// Reads what follows "=". The order matters: in "set.get(1)" set is a list, and "random" is also a built-in word.
bool PlParser::assignment(PlNode& node) {
    const std::string& word = peek().text;
    // Looks four tokens ahead without taking any, so that a value that merely begins with a word
    // falls through. plIdentOk lets keywords such as "set" pass; built-in words are refused.
    if (at(PlTok::Word) && is(".", 1) && peek(2).kind == PlTok::Word && is("(", 3)) {
        if (!plIdentOk(word) || plIsBuiltin(word)) return fail("'" + word + "' isn't a list.");
        cur += 2;
        // gv returns a copy, so the target survives when listMethod overwrites "name": "x =
        // scores.get(1)" ends with name "scores" and into "x".
        return listMethod(node, word, gv(node, "name"));
    }
    if (const PlCall* call = at(PlTok::Word) && is("(", 1) ? callOf(PlCall::Function, word) : nullptr) {
        cur += 2;
        return arguments(*call, node);
    }
    if (accept("random")) {
        become(node, "math", "rand");
        return value(node.args["a"]) && need("to", "Write: x = random 1 to 6") && value(node.args["b"]);
    }
    std::string first;
    if (!value(first)) return false;
    // Takes one operator at most: "x = 2 * 3" becomes a math block, and "x = 2" falls through to a
    // plain variable.
    for (std::string_view op : OPERATORS) {
        if (!accept(op)) continue;
        become(node, "math", op);
        node.args["a"] = std::move(first);
        return value(node.args["b"]);
    }
    node.kind = "var";
    node.args["value"] = std::move(first);
    return true;
}

// `target` is the variable that receives the answer; empty if the method is a statement by itself.
bool PlParser::listMethod(PlNode& node, const std::string& list, const std::string& target) {
    std::string method;
    if (!ident(method, "what to do with the list (add, remove, get...)") || !need("(")) return false;
    const PlCall* call = callOf(target.empty() ? PlCall::Change : PlCall::Answer, method);
    if (!call) {
        cur -= 2; // to the method's name: the error belongs to its line
        return fail(wrongMethodMessage(list, method));
    }
    node.args["name"] = list;
    if (!target.empty()) node.args["into"] = target;
    return arguments(*call, node);
}

// Reads all arguments, from after "(" to after ")".
bool PlParser::arguments(const PlCall& call, PlNode& node) {
    become(node, call.kind, call.op);
    for (size_t i = 0; i < std::size(call.args) && call.args[i] != PlArg::None; i++) {
        PlArg arg = call.args[i];
        // The first argument has no comma before it, so ")" shows that it is missing; a later one
        // is missing if no comma comes. The loop goes on, so that the optional arguments after it
        // get their defaults too.
        if (plOptional(arg) && (i == 0 ? is(")") : !is(","))) { // the argument is left out
            // A missing Extra leaves no key at all, unlike an argument with a default.
            if (arg != PlArg::Extra) node.args[PL_ARGUMENT_KEYS[i]] = plWhenLeftOut(arg);
            continue;
        }
        // Only a required argument gets here without a comma.
        if (i > 0 && call.kind == "math" && !is(","))
            return fail(std::string(call.word) + " needs two values: " + std::string(call.word) + "(a, b)");
        if (i > 0 && !need(",", call.commaHint)) return false;
        std::string& operand = node.args[PL_ARGUMENT_KEYS[i]];
        if (!(arg == PlArg::Position ? pos(operand) : value(operand))) return false;
        // An argument written as an empty text counts as left out, too. The test relies on the
        // order of PlArg's enumerators, from Decimals on.
        if (operand.empty() && arg >= PlArg::Decimals) operand = plWhenLeftOut(arg);
    }
    return need(")");
}
