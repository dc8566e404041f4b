// Lists of statements in braces, and the statements that begin with a keyword.
#include "plugins/program/model/names.h"
#include "plugins/program/model/numbers.h"
#include "plugins/program/text/parser.h"

// Lists of depth 0 to 10 are accepted and one of depth 11 is refused. Since block(), stmt() and
// keywordStmt() call each other, this also bounds the recursion, however long the text is.
constexpr int DEEPEST_LIST = 10; // a handler's own list has depth 0

static constexpr std::string_view ROLE_OPS[] = {"add", "remove", "toggle", "clear"};

// Words that can't begin a statement, because they show that something is wrong further up.
static constexpr struct {
    std::string_view word;
    const char* message;
} MISPLACED[] = {
    {"function", "A function can't be inside an event - a } is probably missing above."},
    {"on", "'on' can't be inside an event - a } is probably missing above."},
    {"setting", "'setting' can't be inside an event - a } is probably missing above."},
    {"else", "This 'else' has no 'if' before it (else goes right after the if's closing })."},
};

// Extracting removes the note from the map, so a second call at the same token adds nothing. `cur`
// must still be at the token to which the lexer tied the note.
void PlParser::takeNote(std::vector<PlNode>& list) {
    if (auto note = notes.extract(cur)) list.push_back({"note", {{"text", std::move(note.mapped().text)}}});
}

// Reads up to and including the closing brace. On failure the list keeps the half-filled
// statement, so the caller must not use it.
bool PlParser::block(std::vector<PlNode>& list, int depth) {
    if (depth > DEEPEST_LIST) return fail("Blocks are nested too deeply (10 levels at most).");
    if (!need("{")) return false;
    for (;;) {
        // Tells fail() where this statement begins. If its first token is already wrong, the error
        // gets that token's line instead of the previous statement's.
        itemStart = cur;
        // Comes before the test for "}", because a comment above the closing brace is tied to that
        // brace and becomes the last entry of the list.
        takeNote(list);
        if (accept("}")) return true;
        if (at(PlTok::End)) return fail("A { is never closed - add a }.");
        // The reference to the new element stays valid during the call, because nested statements
        // are appended to the node's own lists and not to this one.
        if (!stmt(list.emplace_back(), depth)) return false;
    }
}

bool PlParser::stmt(PlNode& node, int depth) {
    markLine(node);
    if (!at(PlTok::Word)) return fail("Expected a block (send, reply, if...) but found " + what() + ".");
    // The first matching row wins, so "for each" has to stand above "for" in the table. Nothing is
    // consumed until all words of a row match.
    for (const PlStatement& form : PL_STATEMENTS) {
        if (!is(form.word) || (!form.secondWord.empty() && !is(form.secondWord, 1))) continue;
        cur += form.secondWord.empty() ? 1 : 2;
        return keywordStmt(form, node, depth);
    }
    // Must come before nameStmt(), which would otherwise take such a word for a name and give a
    // less helpful error.
    for (auto [word, message] : MISPLACED)
        if (is(word)) return fail(message);
    return nameStmt(node);
}

// Reads the pieces in the order of the table, then the lists. Unused pieces have the type None and
// no lead, so they pass through piece() without effect.
bool PlParser::keywordStmt(const PlStatement& form, PlNode& node, int depth) {
    node.kind = form.kind;
    for (const PlPiece& p : form.pieces) {
        if (p.optional() && !is(p.lead)) {
            // With 'send "hi"' the operand "to" becomes "here". A piece with an empty blank, like
            // "named" after role, leaves its operand unset.
            if (*p.blank) node.args[p.key] = p.blank;
        } else if ((p.lead && !need(p.lead, p.hint)) || !piece(p, node)) {
            return false;
        }
    }
    // The body and the else-list both lie one level below the list that contains this statement.
    if (form.lists != PlStatement::NoList && !block(node.body, depth + 1)) return false;
    return form.lists != PlStatement::BodyAndElse || elsePart(node, depth + 1);
}

// "else if" is an "if" inside the else-list, so each one is a further level of nesting.
bool PlParser::elsePart(PlNode& node, int depth) {
    if (!is("else")) return true;
    // Has to run before the cursor moves on, because the note is tied to the "else" itself.
    if (!is("if", 1)) takeNote(node.elseBody); // the comment above it; an "else if" has no place for one
    cur++;
    // With an "if" directly in a handler, its body has depth 1, the first "else if" body depth 2
    // and the ninth depth 10. A tenth fails in block().
    if (is("if")) return stmt(node.elseBody.emplace_back(), depth);
    if (!block(node.elseBody, depth)) return false;
    // Marks "else { }", which would otherwise look the same as no else at all: both have an empty
    // list.
    if (node.elseBody.empty()) node.args["els"] = "1";
    return true;
}

bool PlParser::piece(const PlPiece& form, PlNode& node) {
    // A function and not a reference, since args[...] creates the entry. Conditions have no key
    // and would get an operand with an empty name.
    auto operand = [&]() -> std::string& { return node.args[form.key]; };
    switch (form.type) {
    case PlPiece::None: break;
    case PlPiece::Value: return value(operand());
    case PlPiece::Variable: return varName(operand());
    case PlPiece::List: return listName(operand());
    case PlPiece::Function: return functionName(operand());
    case PlPiece::Channel: return setRef(operand(), "channel", "a channel setting");
    case PlPiece::RoleOp: return roleOp(operand());
    case PlPiece::Role: return roleSetting(node);
    case PlPiece::RoleName: return roleName(node);
    case PlPiece::Times: return times(operand());
    case PlPiece::Seconds: return waitSeconds(operand());
    case PlPiece::Condition: return condition(node.cond);
    case PlPiece::Emoji: return accept(PlTok::String, operand()) || fail("Put the emoji in quotes, like: react \"👍\"");
    case PlPiece::Start:
        if (accept("=") || accept("from")) return value(operand());
        return fail("Write: for i = 1 to 10 { ... }  (or: for each item in list { ... })");
    }
    return true;
}

// Checks the form of the name, not whether a list is ever stored under it.
bool PlParser::listName(std::string& out) {
    if (!ident(out, "a list's name")) return false;
    if (plIdentOk(out) && !plIsBuiltin(out)) return true;
    return failBefore("'" + out + "' isn't a list - make one with: " + out + " = list()");
}

bool PlParser::functionName(std::string& out) {
    if (!ident(out, "a function's name")) return false;
    // The function must already be in `funcs` at this point, so the names have to be collected
    // before any statement that calls them is compiled.
    if (funcs.contains(out)) return emptyParentheses();
    return failBefore("There's no function called '" + out + "'. Add it: function " + out + " { ... }");
}

bool PlParser::roleOp(std::string& out) {
    if (!ident(out, "add, remove, toggle or clear")) return false;
    return std::ranges::count(ROLE_OPS, out) || failBefore("After role write add, remove, toggle or clear.");
}

bool PlParser::roleSetting(PlNode& node) {
    std::string& key = node.args["role"];
    if (!setRef(key, "role", "a role setting")) return false;
    // Uses the operand "op", so RoleOp must precede Role in the table. at() finds the key because
    // setRef() has just checked it.
    if (gv(node, "op") != "clear" || settingTypes.at(key) == "roles") return true;
    return fail("role clear needs a role list setting (setting roles ...).");
}

bool PlParser::roleName(PlNode& node) {
    std::string key = gv(node, "role");
    if (settingTypes.at(key) == "roles") return value(node.args["name"]);
    return fail("'named' picks from a role list - make '" + key + "' a roles setting.");
}

bool PlParser::times(std::string& out) {
    if (!number(out, "Write how many times, like: repeat 3 { ... }")) return false;
    accept("times");
    return PL_REPEAT_TIMES.holds(plNumValue(out)) || fail("Repeat runs 1 to 100 times.");
}

// Stores plain seconds, so the unit is not kept: "wait 2 minutes" becomes "120".
bool PlParser::waitSeconds(std::string& out) {
    if (!accept(PlTok::Number, out)) return fail("Write how long, like: wait 5 seconds");
    double seconds = plNumValue(out);
    // "s" is not in the table of units. Without a unit, unit() returns 0 and max() turns that into
    // 1, so "wait 5" means 5 seconds.
    if (!accept("s")) seconds *= std::max(unit(PL_SECOND, PL_HOUR), PL_SECOND);
    out = plNumText(seconds);
    return PL_WAIT_SECONDS.holds(seconds) || fail("Wait is 1 second to 1 hour.");
}
