// Reads a document from JSON. What it can't use is ignored, not reported.
#include "plugins/program/json/form.h"
#include "plugins/program/json/value.h"

// Each part of a condition is nested one level deeper in the JSON form, so an ordinary word filter has many levels.
constexpr int DEEPEST_DOCUMENT = 1000;

using Keys = std::initializer_list<const char*>;

// Creates the operand even if the member is missing, with an empty value.
static void copyAlways(const PJ& from, PlNode& to, Keys keys) {
    for (const char* key : keys) to.args[key] = from[key].str();
}

// Leaves a missing or null member out of the operands, so that absent and empty stay
// distinguishable.
static void copyPresent(const PJ& from, PlNode& to, Keys keys) {
    for (const char* key : keys)
        if (from[key].kind != PJ::Null) to.args[key] = from[key].str();
}

static PlCond plCondFrom(const PJ& v);

// In JSON each "and" and "or" has two operands. Makes one list of those that are nested in each other.
static void plCondFlat(const PJ& v, const std::string& op, std::vector<PlCond>& kids) {
    // Only the same operator is merged: a and (b and c) gives the kids a, b, c, while an "or"
    // inside an "and" remains one kid with its own list. A missing operand ends the recursion too,
    // as its "is" is empty.
    if (v["is"].str() != op) return kids.push_back(plCondFrom(v));
    plCondFlat(v["a"], op, kids);
    plCondFlat(v["b"], op, kids);
}

static PlCond plCondFrom(const PJ& v) {
    PlCond c;
    // Without "is", the default operator of PlCond stays.
    if (std::string op = v["is"].str(); !op.empty()) c.op = op;
    if (c.op == "and" || c.op == "or") plCondFlat(v, c.op, c.kids);
    else if (c.op == "not") c.kids.push_back(plCondFrom(v["c"]));
    else if (c.op == "hasrole") c.a = v["role"]["set"].str();
    else if (c.op == "chance") c.a = v["pct"].str();
    else if (c.op == "cooldown") {
        c.a = v["seconds"].str();
        // "user" is not stored: an empty b means the same, and the writer turns it back into
        // "user".
        if (v["per"].str() == "server") c.b = "server";
    } else {
        c.a = v["a"].str();
        c.b = v["b"].str();
        if (c.op == "between") c.c = v["c"].str();
    }
    return c;
}

static void readOperands(const PJ& v, PlNode& n) {
    if (n.kind == "send") {
        // Any string counts as "here"; otherwise the key of the channel setting is taken from the
        // object.
        n.args["to"] = v["to"].kind == PJ::String ? "here" : v["to"]["set"].str();
        copyAlways(v, n, {"text"});
    } else if (n.kind == "role") {
        // Both forms end up in the operand "role". Which one is written again depends on the
        // operation and the type of the setting, not on what was read.
        n.args["role"] = v[v["roles"].kind == PJ::Object ? "roles" : "role"]["set"].str();
        copyAlways(v, n, {"op", "name"});
    } else if (n.kind == "if") {
        // Marks an else branch that is shown but has no blocks. A boolean true is accepted as
        // well, since its text is also "1".
        if (v["els"].str() == "1") n.args["els"] = "1";
    } else if (n.kind == "reply" || n.kind == "note") copyAlways(v, n, {"text"});
    else if (n.kind == "react") copyAlways(v, n, {"emoji"});
    else if (n.kind == "wait") copyAlways(v, n, {"seconds"});
    else if (n.kind == "repeat") copyAlways(v, n, {"times"});
    else if (n.kind == "for" || n.kind == "foreach") copyPresent(v, n, {"list", "var", "from", "to"});
    else if (n.kind != "while") copyPresent(v, n, {"name", "value", "op", "a", "b", "c", "key", "by", "into"});
}

static void readBlocks(const PJ& list, std::vector<PlNode>& blocks) {
    for (const PJ& v : list.items) {
        // The reference stays valid during the recursion, which adds to the lists inside this
        // block and not to `blocks`.
        PlNode& n = blocks.emplace_back();
        n.kind = v["do"].str();
        readOperands(v, n);
        if (n.kind == "if" || n.kind == "while") n.cond = plCondFrom(v["cond"]);
        if (n.kind == "if") {
            readBlocks(v["then"], n.body);
            readBlocks(v["else"], n.elseBody);
        } else if (n.kind == "repeat" || n.kind == "while" || n.kind == "for" || n.kind == "foreach") {
            // The same four kinds get a "body" in the writer's block(); a new kind of loop must be
            // added in both places, or its contents are lost.
            readBlocks(v["body"], n.body);
        }
    }
}

static PlNode handlerFrom(const PJ& v) {
    PlNode n{"on"};
    copyAlways(v, n, {"on"});
    // Position is optional here: an event without "x" is written without a place again.
    copyPresent(v, n, {"name", "desc", "emoji", "minutes", "note", "x", "y"});
    if (v["ch"].kind == PJ::Object) n.args["ch"] = v["ch"]["set"].str();
    readBlocks(v["do"], n.body);
    return n;
}

static PlNode draftFrom(const PJ& v) {
    PlNode n{"stack"};
    copyAlways(v, n, {"x", "y"});
    readBlocks(v["do"], n.body);
    return n;
}

bool plFromJson(const std::string& text, std::vector<PlSet>& settings, std::vector<PlNode>& handlers,
                std::vector<PlNode>& drafts) {
    PJ root;
    // Parsed completely before the lists are cleared, so the text may even belong to one of them.
    bool ok = pjRead(text, root, DEEPEST_DOCUMENT);
    settings.clear();
    handlers.clear();
    drafts.clear();
    if (!ok) return false;
    for (const PJ& v : root["settings"].items)
        settings.push_back({v["key"].str(), v["type"].str(), v["label"].str(), v["hint"].str()});
    for (const PJ& v : root["handlers"].items) handlers.push_back(handlerFrom(v));
    // A loose stack without blocks is dropped.
    for (const PJ& v : root["drafts"].items)
        if (!v["do"].items.empty()) drafts.push_back(draftFrom(v));
    return true;
}
