// Writes a document as JSON. The service runs this text, so the keys, their order and the form of numbers are fixed.
#include "plugins/program/json/form.h"
#include "plugins/program/json/value.h"
#include "plugins/program/model/numbers.h"

namespace {

// For each kind of block, the operands that are written as plain strings, in this order. Its other operands follow.
constexpr struct {
    std::string_view kind;
    // Unused places are null and end the list. A row with more than five operands needs a larger
    // array.
    const char* operands[5];
    // Written in place of an empty "op"; it has no effect on rows without that operand.
    const char* defaultOp = "";
    const char* optional = nullptr; // left out when empty
} PLAIN_OPERANDS[] = {
    {"reply", {"text"}},
    {"react", {"emoji"}},
    {"role", {"op"}, "add"},
    {"var", {"name", "value"}},
    {"math", {"name", "op", "a", "b"}, "+"},
    {"text", {"name", "op", "a", "b", "c"}, "upper"},
    {"list", {"name", "op", "a", "b"}, "add", "into"},
    {"save", {"key", "value"}},
    {"load", {"key", "name"}},
    {"erase", {"key"}},
    {"add", {"key", "by"}, "", "name"},
    {"foreach", {"list", "var"}},
    {"for", {"var", "from", "to"}},
    {"note", {"text"}},
    {"call", {"name"}},
};

// Builds the text from front to back in `out`. Each method appends complete members to the object
// that is open at that moment, so the order of the calls is the order of the keys. The settings
// are only referred to and must outlive the writer.
class Writer {
public:
    explicit Writer(const std::vector<PlSet>& settings) : settings(settings) {
        // If a key occurs twice, the type of its first setting counts.
        for (const PlSet& s : settings) settingTypes.emplace(s.key, s.type);
    }

    std::string document(const std::vector<PlNode>& handlers, const std::vector<PlNode>* drafts) {
        out = "{";
        array("settings", settings, &Writer::setting);
        array("handlers", handlers, &Writer::handler);
        // Empty drafts are left out like null ones, so both give the same text.
        if (drafts && !drafts->empty()) array("drafts", *drafts, &Writer::draft);
        return std::move(out += '}');
    }

private:
    const std::vector<PlSet>& settings;
    std::map<std::string_view, std::string_view> settingTypes; // by key
    std::string out;

    // Begins a member of the open object. The caller appends its value to the returned text.
    std::string& member(const char* key) {
        // A last character of "{" means that the object has no member yet. This works because no
        // finished value ends with "{": strings end with a quote, arrays with "]", objects with
        // "}".
        if (out.back() != '{') out += ',';
        return out.append("\"").append(key).append("\":");
    }

    void text(const char* key, const std::string& value) { member(key) += pjStr(value); }
    // Refers to a setting by its key, as in {"set":"channel1"}, so that it can't be confused with
    // a plain text.
    void reference(const char* key, const std::string& setting) { member(key) += "{\"set\":" + pjStr(setting) + "}"; }

    void textIfAny(const char* key, const std::string& value) {
        if (!value.empty()) text(key, value);
    }

    // Written without quotes, after plCountText() has applied the range.
    void number(const char* key, const std::string& value, PlRange range) { member(key) += plCountText(value, range); }

    template <class T>
    void array(const char* key, const std::vector<T>& items, void (Writer::*membersOf)(const T&)) {
        member(key) += '[';
        for (const T& item : items) {
            // The first item is recognised by its address, so the loop must go by reference, not
            // by copy.
            out += &item == items.data() ? "{" : ",{";
            (this->*membersOf)(item);
            out += '}';
        }
        out += ']';
    }

    void blocks(const char* key, const std::vector<PlNode>& list) { array(key, list, &Writer::block); }

    void setting(const PlSet& s) {
        text("key", s.key);
        text("type", s.type);
        text("label", s.label);
        textIfAny("hint", s.hint);
    }

    void place(const PlNode& n) {
        number("x", gv(n, "x"), PL_CANVAS_PLACE);
        number("y", gv(n, "y"), PL_CANVAS_PLACE);
    }

    void handler(const PlNode& n) {
        std::string on = gv(n, "on");
        text("on", on);
        // Only operands that fit the type of event are written. One left over from an earlier
        // type, such as "minutes" on a command, doesn't make two documents differ.
        if (on == "command" || on == "function") text("name", gv(n, "name"));
        if (on == "command") text("desc", gv(n, "desc"));
        textIfAny("note", gv(n, "note"));
        if (on == "message" && !gv(n, "ch").empty()) reference("ch", gv(n, "ch"));
        if (on == "reaction") textIfAny("emoji", gv(n, "emoji"));
        if (on == "every") number("minutes", gv(n, "minutes"), PL_EVERY_MINUTES);
        // Only "x" decides; "y" is then written along with it.
        if (!gv(n, "x").empty()) place(n);
        blocks("do", n.body);
    }

    void draft(const PlNode& n) {
        place(n);
        blocks("do", n.body);
    }

    void block(const PlNode& n) {
        // In a block, "do" holds its kind; in an event or a loose stack, it holds the list of
        // blocks.
        text("do", n.kind);
        plainOperands(n);
        if (n.kind == "send") send(n);
        else if (n.kind == "role") role(n);
        else if (n.kind == "wait") number("seconds", gv(n, "seconds"), PL_WAIT_SECONDS);
        else if (n.kind == "repeat") number("times", gv(n, "times"), PL_REPEAT_TIMES);
        else if (n.kind == "while") condition("cond", n.cond);
        else if (n.kind == "if") branches(n);
        // "for" and "foreach" have no branch above, because their operands come from the table.
        if (n.kind == "repeat" || n.kind == "while" || n.kind == "for" || n.kind == "foreach") blocks("body", n.body);
    }

    void plainOperands(const PlNode& n) {
        for (auto& row : PLAIN_OPERANDS) {
            if (n.kind != row.kind) continue;
            for (const char* key : row.operands) {
                if (!key) break;
                std::string value = gv(n, key);
                // Empty operands are written too, except that "op" gets its default: a "math"
                // block without one is written with "+".
                text(key, value.empty() && !strcmp(key, "op") ? row.defaultOp : value);
            }
            if (row.optional) textIfAny(row.optional, gv(n, row.optional));
        }
    }

    void send(const PlNode& n) {
        std::string to = gv(n, "to");
        // An empty target means "here", so a block without a chosen channel is written like one
        // that says "here".
        if (to.empty() || to == "here") text("to", "here");
        else reference("to", to);
        text("text", gv(n, "text"));
    }

    void role(const PlNode& n) {
        auto type = settingTypes.find(gv(n, "role"));
        // "clear" uses the list form whatever the type of the setting. Otherwise the type decides,
        // and an unknown key counts as a single role. "op" itself has already been written by
        // plainOperands().
        bool clears = gv(n, "op") == "clear",
             ofList = clears || (type != settingTypes.end() && type->second == "roles");
        reference(ofList ? "roles" : "role", gv(n, "role"));
        if (ofList && !clears) textIfAny("name", gv(n, "name"));
    }

    void branches(const PlNode& n) {
        condition("cond", n.cond);
        blocks("then", n.body);
        blocks("else", n.elseBody);
        // An empty "else" list is written whether or not the branch is shown, so this mark is what
        // tells the two apart. Once the branch has blocks, the mark is left out.
        if (n.elseBody.empty() && gv(n, "els") == "1") member("els") += '1';
    }

    void condition(const char* key, const PlCond& c) {
        if (c.op == "and" || c.op == "or") return chain(key, c);
        member(key) += '{';
        text("is", c.op);
        conditionOperands(c);
        out += '}';
    }

    // The service's "and" and "or" have two operands: a longer chain nests to the right.
    void chain(const char* key, const PlCond& c) {
        // Ends the recursion, because "equals" is no chain.
        if (c.kids.empty()) return condition(key, {"equals", "1", "1"}); // always true
        // Each round opens one object and leaves it open. For x, y, z under "cond" this gives
        // "cond":{"is":"and","a":x,"b":{"is":"and","a":y,"b":z}}. The two objects opened are
        // closed at the end, one fewer than there are kids. A single kid opens none and is written
        // directly under the key.
        for (size_t i = 0; i + 1 < c.kids.size(); i++, key = "b") {
            member(key) += '{';
            text("is", c.op);
            condition("a", c.kids[i]);
        }
        condition(key, c.kids.back());
        out.append(c.kids.size() - 1, '}');
    }

    void conditionOperands(const PlCond& c) {
        // Stands in for the missing operand of a "not", so that the member "c" is always there.
        static const PlCond nothing{"empty"};
        if (c.op == "not") return condition("c", c.kids.empty() ? nothing : c.kids[0]);
        if (c.op == "hasrole") return reference("role", c.a);
        if (c.op == "chance") return number("pct", c.a, PL_CHANCE_PERCENT);
        if (c.op == "cooldown") {
            number("seconds", c.a, PL_COOLDOWN_SECONDS);
            return text("per", c.b == "server" ? "server" : "user");
        }
        text("a", c.a);
        // These two test a single operand. Whatever b still holds from another operator is not
        // written, and the same goes for c below.
        if (c.op != "empty" && c.op != "isnum") text("b", c.b);
        if (c.op == "between") text("c", c.c);
    }
};

} // namespace

std::string plCodeJsonOf(const std::vector<PlSet>& settings, const std::vector<PlNode>& handlers,
                         const std::vector<PlNode>* drafts) {
    // Each call has its own Writer, so calls on different threads share no text.
    return Writer(settings).document(handlers, drafts);
}
