// The interpreter: runs the blocks of one event, and notes each step and the acts that result.
#include "plugin_program.h"
#include "world.h"

#include <algorithm>
#include <cmath>

namespace standin {

namespace {

// Limits on a single run: steps in total, rounds of one loop, and depth of nested block lists.
// Together they end any program, including one whose functions call each other.
const int MOST_STEPS = 1000, MOST_ROUNDS = 100, DEEPEST = 100;

// Tells the enclosing lists how to go on: ON continues, BREAK ends the nearest loop or function,
// and STOP ends the whole run.
enum Flow { ON, BREAK, STOP };

std::string quoted(const std::string& text) { return "\"" + text + "\""; }

// The state of one run. The occasion is a copy, because loops and role blocks change it; the
// memory is the caller's own, so what is saved there stays even if the run ends with a problem.
struct Run {
    const Program& program;
    Occasion occasion;
    Memory& memory;
    Outcome out = {};
    std::map<std::string, Texts> lists = {}; // also in out.vars, as text
    std::string at = {};                     // path of the current block
    // `waited` is the sum of the waits so far, in seconds, and `depth` the number of block lists
    // now open.
    int waited = 0, depth = 0;

    // The event of the handler that began the run. Inside a called function it is still that event
    // and not "function".
    const std::string& event() const { return program.handlers()[size_t(occasion.handler)]["on"].text; }
    void step(const char* kind, const std::string& text) { out.steps.push_back({kind, text, at}); }
    void unknown(const std::string& what) { step("warn", "The stand-in service doesn't know " + what + ": skipped."); }

    // Acts are only recorded here, each with the delay reached so far; the caller carries them
    // out.
    void act(Act::Kind kind, const std::string& target, const std::string& text, const std::string& told) {
        out.acts.push_back({kind, target, text, waited});
        step(kind == Act::SEND || kind == Act::REPLY ? "say" : "act", told);
    }

    // ---- values ----

    std::string label(const std::string& key) const { return program.setting(key)["label"].text; }
    // A setting without a value reads as empty. In a test the label stands in, so steps show a
    // name instead of an id.
    std::string setting(const std::string& key) { return occasion.test ? label(key) : occasion.values[key]; }

    // Unknown variables and settings become empty, while any other unknown word stays as written,
    // braces included.
    std::string fillIn(const std::string& word) {
        if (word.starts_with("var.")) return out.vars.count(word.substr(4)) ? out.vars[word.substr(4)] : "";
        if (word.starts_with("set.")) return setting(word.substr(4));
        return occasion.fills.count(word) ? occasion.fills[word] : "{" + word + "}";
    }

    // Pairs each closing brace with the nearest opening one before it. For a user called kit,
    // "{{user}}" becomes "{kit}": the inner pair is replaced, and the last brace finds only an
    // opening one that lies before `done`.
    std::string value(const PJ& operand) { // doesn't search the filled-in text again
        std::string text = operand.str(), filled;
        size_t done = 0;
        for (size_t close = 0; (close = text.find('}', close)) != std::string::npos; close++) {
            size_t open = text.rfind('{', close);
            if (open == std::string::npos || open < done || filled.size() > LONGEST_TEXT) continue;
            filled += text.substr(done, open - done) + fillIn(text.substr(open + 1, close - open - 1));
            done = close + 1;
        }
        return cut(filled + text.substr(done), LONGEST_TEXT);
    }

    // Drops the list form of the name, so that a later listOf reads the new text. Blocks without a
    // target name pass an empty one, which is ignored.
    void assign(const std::string& name, const std::string& text) {
        if (name.empty()) return;
        lists.erase(name);
        step("var", name + " = " + (out.vars[name] = cut(text, LONGEST_TEXT)));
    }

    // Prefers the list itself: read back from its text, an item that contains a comma would fall
    // into two.
    Texts listOf(const std::string& name) { return lists.count(name) ? lists[name] : itemsOf(fillIn("var." + name)); }

    // ---- conditions ----

    bool hasRole(const std::string& key) {
        if (occasion.test) return occasion.hasRoles;
        // A setting of type "roles" holds several ids, and one of them is enough.
        return std::ranges::any_of(itemsOf(setting(key)), [&](auto& id) { return occasion.roles.count(id); });
    }

    bool cooledDown(const PJ& cond) {
        // The key is the block's path and, unless the cooldown is for the server, the person's id,
        // as in "0/0/1 42". Each block thus has a cooldown of its own.
        Id& until = memory.cooldowns[at + " " + (cond["per"].text == "server" ? "" : occasion.fills["user.id"])];
        if (until > nowS()) return false;
        // Asking starts the cooldown, so the condition must not be evaluated just to look.
        until = nowS() + Id(std::clamp(cond["seconds"].number, 1.0, 86400.0));
        return true;
    }

    bool holds(const PJ& cond) {
        const std::string& op = cond["is"].text;
        // The right side is not evaluated if the left one decides. A cooldown in "b" therefore
        // doesn't start when "a" is false.
        if (op == "and") return holds(cond["a"]) && holds(cond["b"]);
        if (op == "or") return holds(cond["a"]) || holds(cond["b"]);
        if (op == "not") return !holds(cond["c"]);
        if (op == "hasrole") return hasRole(cond["role"]["set"].text);
        // With 25 percent the limit is 2500, met by the draws 0 to 2499 out of 10000. 0 never
        // holds and 100 always does.
        if (op == "chance") return double(randomBetween(0, 9999)) < cond["pct"].number * 100;
        if (op == "cooldown") return cooledDown(cond);
        std::string a = value(cond["a"]), b = value(cond["b"]);
        double x = numberOf(a), y = numberOf(b);
        // An empty search text is found nowhere here, whereas "starts" and "ends" are true for it.
        if (op == "contains") return !b.empty() && lower(a).find(lower(b)) != std::string::npos;
        if (op == "starts") return lower(a).starts_with(lower(b));
        if (op == "ends") return lower(a).ends_with(lower(b));
        // One comparison serves an operator and its opposite: the result has to match whether the
        // first of the two was asked for. For 5 and 3, "gt" gives true == true, and "le" gives
        // true == false.
        if (op == "equals" || op == "ne") return !compare(a, b) == (op == "equals");
        if (op == "gt" || op == "le") return (x > y) == (op == "gt");
        if (op == "lt" || op == "ge") return (x < y) == (op == "lt");
        // Both ends count as inside. Without the test for a number, "abc" would count as 0 and lie
        // between -1 and 1.
        if (op == "between") return isNumber(a) && x >= y && x <= numberOf(value(cond["c"]));
        if (op == "empty") return itemsOf(a, " ").empty();
        if (op == "isnum") return isNumber(a);
        // The right side may be the name of a list or a text with commas.
        if (op == "oneof")
            return std::ranges::any_of(lists.count(b) ? lists[b] : itemsOf(b),
                                       [&](auto& item) { return !compare(item, a); });
        unknown("the condition " + quoted(op));
        return false;
    }

    // ---- blocks with a visible effect ----

    void message(const std::string& kind, const PJ& block) {
        std::string text = value(block[kind == "react" ? "emoji" : "text"]), to = block["to"]["set"].text;
        // Says whether there is a message to react to or delete. The order of the cases below
        // matters: a channel setting works for any event, and without one, a command can still be
        // answered but offers no message to react to.
        bool hasMessage = event() == "message" || event() == "reaction" || event() == "function";
        if (kind != "delete" && text.empty()) step("warn", "The text is empty, so nothing is sent.");
        else if (!to.empty() && setting(to).empty()) step("warn", quoted(label(to)) + " isn't set.");
        else if (!to.empty()) act(Act::SEND, setting(to), text, "Send to " + label(to) + ": " + text);
        else if (!hasMessage && event() != "command")
            step("warn", "This event has no channel: pick a channel setting.");
        else if (kind == "send") act(Act::SEND, "", text, "Send: " + text);
        else if (kind == "reply") act(Act::REPLY, "", text, "Reply: " + text);
        else if (!hasMessage) step("warn", "A command has no message for this block.");
        else if (kind == "react") act(Act::REACT, "", text, "React with " + text);
        else act(Act::DELETE_MESSAGE, "", "", "Delete the message");
    }

    void role(const PJ& block) {
        std::string op = block["op"].text, key = block["role"]["set"].text + block["roles"]["set"].text;
        bool byName = block["roles"].kind && op != "clear";
        std::string name = value(block["name"]);
        std::string shown = op == "clear" ? "every role of " + quoted(label(key))
                            : byName      ? "the role " + quoted(name) + " of " + quoted(label(key))
                                          : "the role " + quoted(label(key));
        if (event() == "every") return step("warn", "Nobody started this event, so no role can change.");
        // A test has no ids, so the setting's key stands for one role.
        for (const std::string& id : occasion.test ? Texts{key} : itemsOf(setting(key))) {
            // A nonzero comparison means a different name. If no role has the name, the loop ends
            // without any act.
            if (byName && !occasion.test && compare(occasion.roleNames[id], name)) continue;
            bool held = occasion.test ? occasion.hasRoles : occasion.roles.count(id);
            bool give = op == "add" || (op == "toggle" && !held);
            // Keeps the run's own view of the roles up to date, since the real change happens
            // later. Paint Pot depends on it: after "clear" and "add", "hasrole" is true only if
            // the name matched a role.
            if (give) occasion.roles.insert(id);
            else occasion.roles.erase(id);
            act(give ? Act::GIVE : Act::TAKE, id, "", (give ? "Give " : "Take away ") + shown);
        }
    }

    // ---- blocks that compute and store ----

    void compute(const std::string& kind, const PJ& block) {
        std::string name = block["name"].text, op = block["op"].text, a = value(block["a"]), b = value(block["b"]);
        std::string result;
        // `before` is kept to see whether the operation changed the list.
        Texts before = listOf(name), list = before;
        bool known = kind == "math"   ? doMath(op, a, b, result)
                     : kind == "text" ? doText(op, a, b, value(block["c"]), result)
                                      : doList(op, list, a, b, result);
        if (!known) return unknown("the operation " + quoted(op));
        if (kind != "list") return assign(name, result);
        // An operation that only reads a list leaves the variable alone. assign() erases the list
        // form, so the next line has to come after it.
        if (list != before || !lists.count(name)) assign(name, joined(list, ", "));
        lists[name] = list;
        assign(block["into"].text, result);
    }

    void data(const std::string& kind, const PJ& block) {
        // An absent key reads as empty, which "add" counts as 0: the first biscuit stores 1 and
        // the second 2.
        std::string key = value(block["key"]), kept = memory.data.count(key) ? memory.data[key] : "";
        if (kind == "erase") {
            memory.data.erase(key);
            return step("data", "Erase " + quoted(key));
        }
        if (kind == "save") kept = value(block["value"]);
        if (kind == "add") kept = textOf(numberOf(kept) + numberOf(value(block["by"])));
        // Written at once, even after a wait; loading an absent key doesn't create it.
        if (kind != "load") memory.data[key] = kept;
        step("data", (kind == "load" ? "Load " : "Save ") + quoted(key) + " = " + kept);
        assign(block["name"].text, kept);
    }

    // ---- blocks that contain blocks ----

    Texts roundsOf(const std::string& kind, const PJ& block) { // returns the loop variable's value for each round
        if (kind == "foreach") return listOf(block["list"].text);
        // The rounds carry empty values, as only their number matters. 2.7 gives two rounds, and
        // anything above 100 gives 100.
        if (kind == "repeat") return Texts(size_t(std::clamp<double>(block["times"].number, 0, MOST_ROUNDS)));
        // Only the upper bound; loop() tests the condition before each round.
        if (kind == "while") return Texts(MOST_ROUNDS);
        Texts rounds;
        double from = numberOf(value(block["from"])), to = numberOf(value(block["to"]));
        // Counts in steps of one in either direction: 5 to 3 gives 5, 4, 3, and 1 to 2.5 gives 1,
        // 2.
        for (int i = 0; i < MOST_ROUNDS && i <= fabs(to - from); i++)
            rounds.push_back(textOf(to < from ? from - i : from + i));
        return rounds;
    }

    Flow loop(const std::string& kind, const PJ& block) {
        // The outer loop's {loop} is put back afterwards, so an inner loop doesn't disturb its
        // count.
        std::string here = at, outer = occasion.fills["loop"];
        Texts rounds = roundsOf(kind, block);
        Flow flow = ON;
        for (size_t i = 0; i < rounds.size() && i < MOST_ROUNDS && flow == ON; i++) {
            // The body has moved the path on; a cooldown in the condition needs the loop's own
            // path to find its entry again.
            at = here;
            if (kind == "while" && !holds(block["cond"])) break;
            occasion.fills["loop"] = std::to_string(i + 1);
            step("loop", "Round " + std::to_string(i + 1));
            assign(block["var"].text, rounds[i]);
            // A round counts as a step as well, so 100 rounds of three blocks use 400 of the 1000,
            // besides the loop block itself.
            flow = counted() ? blocks(block["body"], here + "/0") : STOP;
        }
        occasion.fills["loop"] = outer;
        // A "break" has done its work here, while a "stop" goes on to the lists outside.
        return flow == STOP ? STOP : ON;
    }

    // Passes BREAK on unchanged, so a "break" inside an "if" leaves the loop around it.
    Flow branch(const PJ& block) {
        bool yes = holds(block["cond"]);
        step("if", yes ? "The condition is true" : "The condition is not true");
        return blocks(block[yes ? "then" : "else"], at + (yes ? "/0" : "/1"));
    }

    Flow handler(int index) { // "break" outside a loop ends the function
        return blocks(program.handlers()[size_t(index)]["do"], std::to_string(index) + "/0") == STOP ? STOP : ON;
    }

    Flow one(const PJ& block) {
        const std::string& kind = block["do"].text;
        if (kind == "if") return branch(block);
        if (kind == "repeat" || kind == "while" || kind == "for" || kind == "foreach") return loop(kind, block);
        if (kind == "call") {
            step("call", "Run " + block["name"].text);
            // The index can't be -1: checkProgram reports a call to a missing function, and a
            // program with a problem isn't run.
            return handler(program.handler("function", block["name"].text));
        }
        if (kind == "break" || kind == "stop") {
            step("flow", kind == "stop" ? "Stop" : "Leave the loop");
            return kind == "stop" ? STOP : BREAK;
        }
        if (kind == "send" || kind == "reply" || kind == "react" || kind == "delete") message(kind, block);
        else if (kind == "role") role(block);
        else if (kind == "var") assign(block["name"].text, value(block["value"]));
        else if (kind == "math" || kind == "text" || kind == "list") compute(kind, block);
        else if (kind == "save" || kind == "load" || kind == "add" || kind == "erase") data(kind, block);
        else if (kind == "wait") {
            // Waits add up: after waits of 10 and 5 seconds the next act gets a delay of 15. One
            // wait is held to 1 to 3600 seconds and the sum to a day.
            waited = std::min(waited + int(std::clamp(block["seconds"].number, 1.0, 3600.0)), 86400);
            step("wait", "Wait " + block["seconds"].str() + " s");
        } else if (kind != "note") unknown("the block " + quoted(kind));
        return ON;
    }

    // Called before each block and each round. The problem it sets makes the callers return STOP.
    bool counted() { // returns false if the run must end
        if (++out.count > MOST_STEPS) out.problem = {"An event can run 1000 steps at most.", at};
        else if (depth > DEEPEST) out.problem = {"Functions and blocks lie too deep inside each other.", at};
        return out.problem.text.empty();
    }

    Flow blocks(const PJ& list, const std::string& path) {
        Flow flow = ON;
        depth++;
        for (size_t i = 0; i < list.items.size() && flow == ON; i++) {
            // Set before counting, so that a problem names the block that was about to run.
            at = path + "/" + std::to_string(i);
            flow = counted() ? one(list.items[i]) : STOP;
        }
        // Reached on every way out of the loop, which keeps the depth right after a "break" too.
        depth--;
        return flow;
    }
};

} // namespace

Outcome runProgram(const Program& program, const Occasion& occasion, Memory& memory) {
    Run run{program, occasion, memory};
    // A program with a problem runs nothing and returns that problem. If a limit ends the run
    // instead, the acts recorded until then stay in the result.
    run.out.problem = program.problem;
    if (program.problem.text.empty()) run.handler(occasion.handler);
    // Added only after the run, so no block ever sees the mark in a variable.
    for (const auto& list : run.lists) run.out.vars[list.first].insert(0, "\x1E"); // marks a list for the maker
    return run.out;
}

} // namespace standin
