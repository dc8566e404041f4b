// Prints a document as plugin text. The text must compile into the same blocks, so a value is put in quotes wherever
// the compiler would understand its bare word differently.
#include <charconv>

#include "base/text.h"
#include "plugins/program/model/names.h"
#include "plugins/program/model/numbers.h"
#include "plugins/program/text/grammar.h"
#include "plugins/program/text/language.h"
#include "plugins/program/text/lexer.h"

constexpr int INDENT = 4;

static std::string orElse(const std::string& text, const char* blank) { return text.empty() ? blank : text; }

// ---- Values

static thread_local const PlDeclared* g_declared = nullptr;

// Links this object in front of the one that was current on this thread, so the declared settings
// nest like a stack. Objects must be destroyed in reverse order of creation, because the
// destructor puts back the `outer` that was seen here.
PlDeclared::PlDeclared(const std::vector<PlSet>& settings)
    : settings(settings), outer(std::exchange(g_declared, this)) {}
PlDeclared::~PlDeclared() { g_declared = outer; }

// Searches from the innermost settings outwards. While no PlDeclared is alive on this thread there
// is nothing to check against, so any key counts as declared.
static bool isDeclared(const std::string& key) {
    for (const PlDeclared* one = g_declared; one; one = one->outer)
        if (plSettingOf(one->settings, key)) return true;
    return !g_declared;
}

std::string plQuote(const std::string& text) {
    std::string out = "\"";
    for (std::string_view rest = text; !rest.empty(); rest.remove_prefix(1)) {
        // A line break is written as a backslash and the letter n, which keeps the quoted text on
        // one line. A backslash is itself escaped, so that a text which already contains \n does
        // not turn into a line break when it is read back.
        if (rest[0] == '\n' || rest[0] == '\\' || plQuoteLength(rest)) out += '\\';
        out += rest[0] == '\n' ? 'n' : rest[0];
    }
    return out += '"';
}

// The minus sign is taken off first because plNumberLength measures just the digits. They must be
// one number token to the end: "-5" passes, "1e-05" does not.
static bool isBareNumber(const std::string& text) {
    std::string_view digits = std::string_view(text).substr(text.starts_with('-'));
    return plIsNum(text) && plNumberLength(digits) == digits.size();
}

// Returns NAME if the text is exactly `opening` NAME "}", otherwise an empty text.
static std::string nameIn(const std::string& text, std::string_view opening) {
    if (!text.starts_with(opening) || !text.ends_with('}')) return "";
    // The length can't wrap below zero: no `opening` ends in "}", so a text that passes both tests
    // is longer than the opening. For "{var.score}" and "{var." it is 11 - 5 - 1 = 5, which gives
    // "score".
    std::string name = text.substr(opening.size(), text.size() - opening.size() - 1);
    // Two templates in one text, such as "{var.a} {var.b}", also pass the tests above and leave
    // "a} {var.b". The check of the name rejects that, so the caller quotes the whole text.
    return plIdentOk(name) ? name : "";
}

// Prints an operand as a number, a name or a quoted text.
static std::string plValText(const std::string& operand) {
    if (isBareNumber(operand)) return operand;
    if (std::string word = plTemplateWord(operand); !word.empty()) return word;
    // An undeclared key falls through to the last line and is printed as the quoted template
    // "{set.KEY}".
    if (std::string key = nameIn(operand, "{set."); !key.empty() && isDeclared(key)) return "set." + key;
    std::string name = nameIn(operand, "{var.");
    // A variable whose name is also a built-in or a truth word keeps its template form in quotes,
    // because the bare word would mean the other thing.
    return name.empty() || plIsBuiltin(name) || plWrittenAs(PL_TRUTH_WORDS, name) ? plQuote(operand) : name;
}

// Prints an operand, in quotes if it would be one of the `reserved` words, which mean something else in this place.
static std::string valueAvoiding(const std::string& operand, std::initializer_list<std::string_view> reserved) {
    std::string text = plValText(operand);
    // Compares the printed form, not the operand: "{var.not}" prints as the bare word not, and
    // becomes "{var.not}" in quotes if that word is reserved. A text that already has quotes can't
    // match.
    return std::ranges::count(reserved, text) ? plQuote(operand) : text;
}

// Real position words stay bare. A variable that is named first or last would look the same, so it
// is quoted.
static std::string positionText(const std::string& operand) {
    return plIsPositionWord(operand) ? operand : valueAvoiding(operand, {"first", "last"});
}

// Prints an operand that must be a number token. A tiny chance comes from JSON as "1e-05", which is not such a token.
static std::string numberText(const std::string& operand) {
    // A number that is already a valid token keeps its spelling, and a text that is no number
    // passes through unchanged.
    if (!plIsNum(operand) || isBareNumber(operand)) return operand;
    char text[400]; // enough for any double without an exponent
    // Fixed notation turns "1e-05" into 0.00001. to_chars writes no terminating zero, so the
    // string is built from the start and the end pointer.
    return {text, std::to_chars(text, std::end(text), plNumValue(operand), std::chars_format::fixed).ptr};
}

// The lower bound excludes 0, which is a multiple of every unit and would otherwise print as "0
// hours".
static bool isWhole(double amount, int unit) { return amount >= unit && std::fmod(amount, unit) == 0; }
static std::string counted(double count, const char* unit) { return plNumText(count) + unit + (count == 1 ? "" : "s"); }

// Uses the largest allowed unit that divides the time evenly. 7200 seconds give "2 hours" up to
// hours but "120 minutes" up to minutes, and 90 seconds stay "90 seconds".
static std::string durationText(double seconds, int largestUnit) {
    if (largestUnit >= PL_HOUR && isWhole(seconds, PL_HOUR)) return counted(seconds / PL_HOUR, " hour");
    return isWhole(seconds, PL_MINUTE) ? counted(seconds / PL_MINUTE, " minute") : counted(seconds, " second");
}

// ---- Conditions

enum { AT_TOP, INSIDE_OR, INSIDE_AND };

// These words begin other kinds of conditions, so a variable with such a name is quoted when it
// stands first.
static std::string subjectText(const PlCond& c) { return valueAvoiding(c.a, {"not", "has", "chance", "cooldown"}); }
static bool isTest(const PlCond& c) { return c.op == "empty" || c.op == "isnum"; }

static std::string testText(const PlCond& c, const char* is) {
    return subjectText(c) + is + (c.op == "empty" ? "empty" : "number");
}

// `level` tells where the chain stands: on its own, inside an "or" or inside an "and" (also used
// for "not"). Kids get the level of this chain's operator.
static std::string chainText(const PlCond& c, int level) {
    int inside = c.op == "or" ? INSIDE_OR : INSIDE_AND;
    std::string text;
    for (const PlCond& kid : c.kids) {
        if (&kid != c.kids.data()) text += " " + c.op + " ";
        text += plCondText(kid, inside);
    }
    // An "and" inside an "or" needs no parentheses (1 >= 2 is false), but an "or" inside an "and"
    // does (2 >= 1). A chain inside one of its own kind gets them too, which keeps the nesting of
    // the blocks.
    return level >= inside ? "(" + text + ")" : text;
}

static std::string notText(const PlCond& c) {
    if (c.kids.empty()) return "not ()";
    // A negated test puts the "not" after "is", as in "x is not empty". Other kids are printed at
    // the level INSIDE_AND, which puts parentheses around both "or" and "and" chains.
    return isTest(c.kids[0]) ? testText(c.kids[0], " is not ") : "not " + plCondText(c.kids[0], INSIDE_AND);
}

static std::string cooldownText(const PlCond& c) {
    return "cooldown " + durationText(plCount(c.a, PL_COOLDOWN_SECONDS), PL_HOUR) + (c.b == "server" ? " shared" : "");
}

static std::string comparisonText(const PlCond& c) {
    // An operator that the table does not know is printed as "contains", so the line still has the
    // form of a comparison.
    auto known = std::ranges::find(PL_COMPARISONS, c.op, &PlSpelling::stored);
    std::string word(known == std::end(PL_COMPARISONS) ? "contains" : known->written);
    return subjectText(c) + " " + word + " " + plValText(c.b);
}

// `level` affects just "or" and "and". An operator that matches no case here ends up in
// comparisonText.
std::string plCondText(const PlCond& c, int level) {
    if (c.op == "or" || c.op == "and") return chainText(c, level);
    if (c.op == "not") return notText(c);
    if (c.op == "hasrole") return "has role " + orElse(c.a, "?");
    if (c.op == "chance") return "chance " + numberText(plCountText(c.a, PL_CHANCE_PERCENT)) + "%";
    if (c.op == "cooldown") return cooldownText(c);
    if (c.op == "between") return subjectText(c) + " between " + plValText(c.b) + " and " + plValText(c.c);
    return isTest(c) ? testText(c, " is ") : comparisonText(c);
}

// ---- Statements that begin with a name

static const PlCall* callFor(std::string_view kind, std::string_view op) {
    // The same `op` may occur under several kinds, so both must match. A null result lets each
    // caller choose its own fallback.
    for (const PlCall& call : PL_CALLS)
        if (call.kind == kind && call.op == op) return &call;
    return nullptr;
}

static bool canBeOmitted(PlArg arg, const std::string& operand) {
    if (arg == PlArg::None || arg == PlArg::Ignored) return true;
    // An argument may go if it equals what the compiler puts in when it is left out, so dropping
    // it does not change the block.
    return plOptional(arg) && (operand == plWhenLeftOut(arg) || (operand.empty() && arg == PlArg::Decimals));
}

static std::string callText(const PlCall& call, const PlNode& n) {
    std::string text = std::string(call.word) + "(";
    for (size_t i = 0; i < std::size(call.args); i++) {
        std::string operand = gv(n, PL_ARGUMENT_KEYS[i]);
        // Arguments are told apart by position, so a gap can't be written: the list ends at the
        // first one that can be left out.
        if (canBeOmitted(call.args[i], operand)) break;
        if (i > 0) text += ", ";
        text += call.args[i] == PlArg::Position ? positionText(operand) : plValText(operand);
    }
    return text + ")";
}

// A bare "random" after "=" would begin the random form, so a variable of that name is quoted.
static std::string assignedText(const std::string& operand) { return valueAvoiding(operand, {"random"}); }

static std::string mathLine(const PlNode& n) {
    std::string name = gv(n, "name"), op = orElse(gv(n, "op"), "+"), a = gv(n, "a"), b = plValText(gv(n, "b"));
    if (const PlCall* call = callFor("math", op)) return name + " = " + callText(*call, n);
    if (op == "rand") return name + " = random " + plValText(a) + " to " + b;
    // The short form needs the first operand to be the assigned variable itself: `score`, "+",
    // "{var.score}" and 5 print as "score += 5". With another first operand the line is written
    // out in full.
    if (op != "%" && a == plVarTemplate(name)) return name + " " + op + "= " + b; // the language has no "%="
    return name + " = " + assignedText(a) + " " + op + " " + b;
}

static std::string textLine(const PlNode& n) {
    std::string op = orElse(gv(n, "op"), "upper");
    const PlCall unknown{PlCall::Function, op, "text", op, {PlArg::Value}}, *call = callFor("text", op);
    return gv(n, "name") + " = " + callText(call ? *call : unknown, n); // unknown: printed as op(a)
}

static std::string listLine(const PlNode& n) {
    const PlCall* call = callFor("list", gv(n, "op"));
    if (!call) call = callFor("list", "clear"); // for an unknown operation
    std::string list = orElse(gv(n, "name"), "list");
    // There are three shapes: a Function assigns its result to the list, an Answer assigns the
    // result of a call on the list to the variable in "into", and the others are just a call on
    // the list.
    if (call->form == PlCall::Function) return list + " = " + callText(*call, n);
    std::string target = call->form == PlCall::Answer ? orElse(gv(n, "into"), "x") + " = " : "";
    return target + list + "." + callText(*call, n);
}

// ---- Statements that begin with a keyword

static bool isLeftOut(const PlPiece& piece, const PlNode& n) {
    // Clearing has no role to name, so this piece is dropped even if the node still holds an old
    // value.
    if (piece.type == PlPiece::RoleName && gv(n, "op") == "clear") return true;
    return piece.optional() && orElse(gv(n, piece.key), piece.blank) == piece.blank;
}

// `omittedWord` is the word that begins an optional piece which was left out just before this one.
static std::string pieceText(const PlPiece& piece, const PlNode& n, std::string_view omittedWord) {
    // An empty operand is printed as the piece's blank, the same text that isLeftOut compares
    // with.
    std::string operand = orElse(gv(n, piece.key), piece.blank);
    switch (piece.type) {
    case PlPiece::Value:
    // After an omitted piece, a bare value equal to that piece's first word would be read as the
    // start of it, hence the quotes.
    case PlPiece::RoleName: return valueAvoiding(operand, {omittedWord});
    case PlPiece::Start: return "= " + plValText(operand);
    case PlPiece::Emoji: return plQuote(operand);
    case PlPiece::Times: return numberText(plCountText(operand, PL_REPEAT_TIMES));
    case PlPiece::Seconds: return durationText(plCount(operand, PL_WAIT_SECONDS), PL_MINUTE);
    // The condition lives in the node's `cond`, not under a key, so `operand` is not used here.
    case PlPiece::Condition: return plCondText(n.cond, AT_TOP);
    default: return operand;
    }
}

static std::string keywordLine(const PlStatement& form, const PlNode& n) {
    std::string text(form.word);
    if (!form.secondWord.empty()) text.append(" ").append(form.secondWord);
    std::string_view omittedWord; // the next value gets quotes if it is this word
    for (const PlPiece& piece : form.pieces) {
        if (piece.type == PlPiece::None) break;
        if (isLeftOut(piece, n)) {
            omittedWord = piece.lead;
            continue;
        }
        if (piece.lead) text.append(" ").append(piece.lead);
        // The exchange empties `omittedWord`, so the extra quotes can affect just the first piece
        // printed after the omitted one.
        text += " " + pieceText(piece, n, std::exchange(omittedWord, {}));
    }
    return text;
}

// ---- Lines

static void addLine(const std::string& text, std::string& out, int level) {
    // A level below 0 counts as 0; a negative count would become a huge size in append.
    out.append(std::max(level, 0) * INDENT, ' ').append(text) += '\n';
}

static void addNote(const std::string& note, std::string& out, int level) {
    // An empty note still gets a line, so that the block is not lost from the text.
    if (note.empty()) addLine("# ", out, level);
    for (const std::string& line : splitOn(note, '\n')) addLine("# " + line, out, level);
}

// Does not close the brace, because "else" stands on the same line as the closing one.
static void openList(const std::string& head, const std::vector<PlNode>& blocks, std::string& out, int level) {
    addLine(head + " {", out, level);
    plListText(blocks, out, level + 1);
}

static void addElse(const PlNode& n, std::string& out, int level) {
    // An else list with a single "if" is folded into "else if", and the recursion continues with
    // the else part of that inner "if". With a second block beside it, even a note, a plain "else"
    // is needed to hold both.
    if (n.elseBody.size() == 1 && n.elseBody[0].kind == "if") {
        openList("} else if " + plCondText(n.elseBody[0].cond, AT_TOP), n.elseBody[0].body, out, level);
        // Same level as before: the whole chain stays at one indentation and shares the single
        // closing brace that addKeywordStatement prints.
        addElse(n.elseBody[0], out, level);
    } else if (!n.elseBody.empty() || gv(n, "els") == "1") {
        openList("} else", n.elseBody, out, level);
    }
}

static void addKeywordStatement(const PlStatement& form, const PlNode& n, std::string& out, int level) {
    if (form.lists == PlStatement::NoList) return addLine(keywordLine(form, n), out, level);
    openList(keywordLine(form, n), n.body, out, level);
    // Must come before the closing brace, because addElse begins its lines with the brace that
    // ends the previous list.
    if (form.lists == PlStatement::BodyAndElse) addElse(n, out, level);
    addLine("}", out, level);
}

void plNodeText(const PlNode& n, std::string& out, int level) {
    // The table of keyword statements is tried first; the remaining kinds begin with a name or are
    // notes. A kind that is in neither group prints nothing.
    auto form = std::ranges::find(PL_STATEMENTS, n.kind, &PlStatement::kind);
    if (form != std::end(PL_STATEMENTS)) addKeywordStatement(*form, n, out, level);
    else if (n.kind == "note") addNote(gv(n, "text"), out, level);
    else if (n.kind == "var") addLine(gv(n, "name") + " = " + assignedText(gv(n, "value")), out, level);
    else if (n.kind == "math") addLine(mathLine(n), out, level);
    else if (n.kind == "text") addLine(textLine(n), out, level);
    else if (n.kind == "list") addLine(listLine(n), out, level);
}

// Calls plNodeText, which comes back here for nested lists one level deeper, so the depth of the
// blocks becomes the indentation.
void plListText(const std::vector<PlNode>& blocks, std::string& out, int level) {
    for (const PlNode& block : blocks) plNodeText(block, out, level);
}

// ---- The whole

static std::string quotedIfAny(const std::string& text) { return text.empty() ? "" : " " + plQuote(text); }

static std::string periodText(double minutes) {
    // The period is counted in minutes, unlike the seconds of durationText, so an hour is
    // converted first: 120 prints as "2 hours", 90 as "90 minutes".
    constexpr int HOUR = PL_HOUR / PL_MINUTE;
    return isWhole(minutes, HOUR) ? counted(minutes / HOUR, " hour") : plNumText(minutes) + " minutes";
}

// Details that are missing are left out: a message event without a channel falls through to the
// last line and prints as "on message".
static std::string headerText(const PlNode& handler) {
    std::string on = gv(handler, "on");
    if (on == "function") return "function " + gv(handler, "name");
    if (on == "command") return "on command " + gv(handler, "name") + quotedIfAny(gv(handler, "desc"));
    if (on == "message" && !gv(handler, "ch").empty()) return "on message in " + gv(handler, "ch");
    if (on == "reaction") return "on reaction" + quotedIfAny(gv(handler, "emoji"));
    if (on == "every") return "on every " + periodText(plCount(gv(handler, "minutes"), PL_EVERY_MINUTES));
    return "on " + on;
}

std::string plToText(const std::vector<PlSet>& settings, const std::vector<PlNode>& handlers) {
    // Must stay alive until the handlers are printed, since plValText looks here to decide whether
    // "{set.KEY}" can be written as set.KEY.
    const PlDeclared declared(settings);
    std::string out;
    for (const PlSet& s : settings)
        addLine("setting " + s.type + " " + s.key + " " + plQuote(s.label) + quotedIfAny(s.hint), out, 0);
    if (!settings.empty()) out += '\n';
    for (const PlNode& handler : handlers) {
        // Comparing addresses finds the first handler, which gets no blank line before it.
        if (&handler != handlers.data()) out += '\n';
        if (std::string note = gv(handler, "note"); !note.empty()) addNote(note, out, 0);
        openList(headerText(handler), handler.body, out, 0);
        addLine("}", out, 0);
    }
    return out;
}
