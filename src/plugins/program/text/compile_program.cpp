// The top level of a plugin's text: settings, events and functions.
#include "base/text.h"
#include "plugins/program/model/names.h"
#include "plugins/program/model/numbers.h"
#include "plugins/program/text/language.h"
#include "plugins/program/text/parser.h"

static constexpr std::string_view EVENTS[] = {"command", "message", "join", "leave", "reaction", "every"};

static constexpr PlSpelling SETTING_TYPES[] = {
    {"channel", "channel"}, {"role", "role"}, {"roles", "roles"}, {"list", "roles"}, {"text", "text"}};

// Writes `settings` and `handlers` only if the whole text compiles, and `err` and `line` only if
// it does not, so a caller keeps its old document after an error.
bool plCompile(const std::string& text, std::vector<PlSet>& settings, std::vector<PlNode>& handlers, std::string& err,
               int& line) {
    PlLex lex = plLex(text);
    PlParser parser{.toks = std::move(lex.toks), .notes = std::move(lex.notes), .err = lex.err, .errLine = lex.errLine};
    if (!parser.err.empty() || !parser.program()) {
        // A string that lacks its closing quote is the cause of the errors below it.
        const bool open = lex.unclosedLine && lex.unclosedLine <= parser.errLine;
        err = open ? PL_NEVER_ENDS : parser.err;
        line = open ? lex.unclosedLine : parser.errLine;
        return false;
    }
    settings = std::move(parser.settings);
    handlers = std::move(parser.handlers);
    return true;
}

// Compiles the text only to see which notes remain. item() takes a handler's note out of `notes`,
// so those still there at the end found no place in the document. The result is also empty if the
// text has an error.
std::vector<PlNote> plLostNotes(const std::string& text) {
    PlLex lex = plLex(text);
    PlParser parser{.toks = std::move(lex.toks), .notes = std::move(lex.notes)};
    std::vector<PlNote> lost;
    if (!lex.err.empty() || !parser.program()) return lost;
    for (auto& [token, note] : parser.notes)
        if (!note.lines.empty()) lost.push_back(std::move(note));
    return lost;
}

// Reads the settings and the names of functions first, so that they can be used above their declarations.
bool PlParser::program() {
    if (!eachAtTopLevel("setting", &PlParser::settingDecl)) return false;
    if (!eachAtTopLevel("function", &PlParser::functionDecl)) return false;
    // The third pass starts again from the first token, now with the settings and the functions'
    // names known.
    for (cur = itemStart = 0; !at(PlTok::End); itemStart = cur)
        if (!item()) return false;
    auto isEvent = [](const PlNode& handler) { return gv(handler, "on") != "function"; };
    return std::ranges::any_of(handlers, isEvent) || fail("Add an event, like: on command hello { reply \"Hi!\" }");
}

// Calls `step` after each `word` that is outside all braces.
bool PlParser::eachAtTopLevel(std::string_view word, bool (PlParser::*step)()) {
    int depth = 0;
    for (cur = 0; !at(PlTok::End);) {
        itemStart = cur;
        // The step may stop anywhere behind the word; the scan goes on from there. functionDecl
        // takes no token, so the braces of the function's body are counted as usual.
        if (depth == 0 && accept(word)) {
            if (!(this->*step)()) return false;
        } else {
            depth += is("{") - is("}");
            cur++;
        }
    }
    return true;
}

bool PlParser::settingDecl() {
    PlSet s;
    if (!ident(s.type, "channel, role, roles or text")) return false;
    const PlSpelling* type = plWrittenAs(SETTING_TYPES, s.type);
    if (!type) return failBefore("Settings are channel, role, roles (a list of roles) or text.");
    // "list" is stored as "roles", so later code meets only four types.
    s.type = type->stored;

    if (!ident(s.key, "the setting's name")) return false;
    if (!plIdentOk(s.key)) return failBefore("Setting names: letters, numbers and _ (24 at most).");
    if (s.type == "channel" && s.key == "here")
        return failBefore("'here' means this channel - pick another name for the setting.");
    // emplace refuses a key that exists, whatever its type, so a channel and a role can't share a
    // name.
    if (!settingTypes.emplace(s.key, s.type).second)
        return failBefore("There are two settings called '" + s.key + "'.");

    if (!accept(PlTok::String, s.label))
        return fail("Give the setting a label in quotes - it's what admins see: setting " + s.type + " " + s.key +
                    " \"Label\"");
    accept(PlTok::String, s.hint);
    settings.push_back(std::move(s));
    return true;
}

bool PlParser::functionDecl() {
    if (!at(PlTok::Word) || funcs.insert(peek().text).second) return true; // function() reports a missing name
    return fail("There are two functions called '" + peek().text + "'.");
}

bool PlParser::item() {
    if (accept("setting")) { // already read by settingDecl: skips its type, name, label and hint
        // settingDecl has already insisted on these three tokens; only the hint may be absent.
        cur += 3;
        cur += at(PlTok::String);
        return true;
    }
    bool isEvent = is("on");
    if (!isEvent && !is("function"))
        return fail("Expected 'setting', 'on' (an event) or 'function' but found " + what() + ".");
    PlNode& handler = handlers.emplace_back(PlNode{"on"});
    // Notes are found by the index of a token, so this has to come before `cur` moves past "on" or
    // "function". Taking the note out of the map also keeps plLostNotes from reporting it.
    if (auto note = notes.extract(cur); note && !note.mapped().text.empty())
        handler.args["note"] = std::move(note.mapped().text);
    cur++;
    if (!(isEvent ? event(handler) : function(handler))) return false;
    handler.args["on"] = eventKind;
    return block(handler.body, 0);
}

// Leaves the kind in `eventKind`, where conditions in the body look it up: hasRole refuses "leave"
// and "every".
bool PlParser::event(PlNode& handler) {
    if (!ident(eventKind, "an event (command, message, join, leave, reaction, every)")) return false;
    if (!std::ranges::count(EVENTS, eventKind))
        return failBefore("Unknown event '" + eventKind + "'." + plNearest(eventKind, EVENTS) +
                          " Events: command, message, join, leave, reaction, every.");
    markLine(handler);
    if (eventKind == "command") return commandHeader(handler);
    if (eventKind == "every") return timerHeader(handler);
    // The channel and the emoji are optional. Without one its key stays absent, and gv gives an
    // empty text.
    if (eventKind == "message" && accept("in")) return setRef(handler.args["ch"], "channel", "a channel setting");
    if (eventKind == "reaction" && at(PlTok::String)) return value(handler.args["emoji"]);
    return true;
}

// Reads a part of a command's name between hyphens. "8ball" is two tokens: a number and a word.
bool PlParser::commandPart(std::string& out) {
    std::string word;
    out.clear();
    // A number with a decimal point, such as "1.5", is not taken as part of a name.
    if (at(PlTok::Number) && peek().text.find('.') == std::string::npos) accept(PlTok::Number, out);
    if (accept(PlTok::Word, word)) out += word;
    return !out.empty();
}

bool PlParser::commandHeader(PlNode& handler) {
    std::string name, part;
    if (!commandPart(name)) return fail("Write the command's name, like: on command hello \"Says hello\" { ... }");
    while (accept("-"))
        if (commandPart(part)) name += "-" + part; // a hyphen that no part follows is dropped
    handler.args["name"] = lowerAscii(name);
    return !at(PlTok::String) || value(handler.args["desc"]);
}

bool PlParser::timerHeader(PlNode& handler) {
    std::string count;
    if (!accept(PlTok::Number, count)) return fail("Write how often, like: on every 30 minutes { ... }");
    // Converts the unit to minutes: 1 for minutes, 60 for hours, 1440 for days. Zero means that no
    // unit was found.
    int minutesInUnit = unit(PL_MINUTE, PL_DAY) / PL_MINUTE;
    if (!minutesInUnit) return fail("Write minutes, hours or days after the number.");
    double minutes = plNumValue(count) * minutesInUnit;
    // "1.5 hours" is saved as "90". "8 days" is 11520 minutes, above the limit of 10080, and
    // fails.
    handler.args["minutes"] = plNumText(minutes);
    return PL_EVERY_MINUTES.holds(minutes) || fail("Timers run every 5 minutes to every 7 days.");
}

bool PlParser::function(PlNode& handler) {
    // Has to be set before the body is read, else the kind of the handler above would still hold,
    // and "has role" would be refused in a function that follows a "leave" event.
    eventKind = "function";
    markLine(handler);
    return varName(handler.args["name"]) && emptyParentheses();
}
