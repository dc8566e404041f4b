// The conditions of "if" and "while". "or" binds least, then "and", then "not".
#include "plugins/program/model/numbers.h"
#include "plugins/program/text/parser.h"

// Limits the recursion here, and the depth of the JSON form, in which each part is nested one level deeper.
constexpr int MOST_PARTS = 500;

// Starts the count afresh, so the limit holds for each condition by itself.
bool PlParser::condition(PlCond& cond) {
    conditionParts = 0;
    return orC(cond);
}

// A single operand becomes the condition itself; several become the kids of an `op`.
bool PlParser::chain(PlCond& cond, const char* op, std::string_view sign, bool (PlParser::*operand)(PlCond&)) {
    std::vector<PlCond> kids;
    do {
        // Each operand is read completely before the next kid is added, so growth of the vector
        // can't invalidate a reference that is still in use.
        if (!(this->*operand)(kids.emplace_back())) return false;
    } while (accept(op) || accept(sign));
    // Without the case of one kid, even a plain comparison would be wrapped in an "and" and an
    // "or". "a == 1 or b == 2 and c == 3" gives an "or" whose second kid is an "and".
    cond = kids.size() == 1 ? std::move(kids[0]) : PlCond{.op = op, .kids = std::move(kids)};
    return true;
}

bool PlParser::orC(PlCond& cond) { return chain(cond, "or", "||", &PlParser::andC); }
bool PlParser::andC(PlCond& cond) { return chain(cond, "and", "&&", &PlParser::notC); }

bool PlParser::notC(PlCond& cond) {
    // Counts each "not" and each pair of parentheses as well as the tests, since they recurse:
    // "not (a == 1 and b == 2)" has 4 parts.
    if (++conditionParts > MOST_PARTS) return fail("This condition is too long (500 parts at most).");
    if (accept("not") || accept("!")) {
        cond.op = "not";
        return notC(cond.kids.emplace_back());
    }
    // Fills the same condition, so parentheses leave no level of their own.
    if (accept("(")) return orC(cond) && need(")");
    if (accept("has")) return hasRole(cond);
    if (accept("chance")) return chance(cond);
    if (accept("cooldown")) return cooldown(cond);
    return comparison(cond);
}

bool PlParser::hasRole(PlCond& cond) {
    cond.op = "hasrole";
    if (!need("role", "Write: has role <setting>")) return false;
    if (eventKind == "leave" || eventKind == "every")
        return fail("\"has role\" needs someone - it doesn't work in " + eventKind + " events.");
    return setRef(cond.a, "role", "a role setting");
}

bool PlParser::chance(PlCond& cond) {
    cond.op = "chance";
    if (!number(cond.a, "Write a percentage after chance, like: chance 25")) return false;
    accept("%");
    return PL_CHANCE_PERCENT.holds(plNumValue(cond.a)) || fail("Chance is 0-100 %.");
}

bool PlParser::cooldown(PlCond& cond) {
    cond.op = "cooldown";
    if (!accept(PlTok::Number, cond.a)) return fail("Write how long, like: if cooldown 30 seconds { ... }");
    // Without a unit the number means seconds. "2 minutes" is saved as "120".
    double seconds = plNumValue(cond.a) * std::max(unit(PL_SECOND, PL_HOUR), PL_SECOND);
    if (!PL_COOLDOWN_SECONDS.holds(seconds)) return fail("A cooldown is 1 second to 24 hours.");
    cond.a = plNumText(seconds);
    if (accept("shared")) cond.b = "server";
    return true;
}

bool PlParser::comparison(PlCond& cond) {
    if (!value(cond.a)) return false;
    if (accept("is")) return isTest(cond);
    if (accept("between")) {
        cond.op = "between";
        // This "and" is taken here, before chain can see it: in "x between 1 and 10 and y == 2"
        // only the second one joins two conditions.
        return value(cond.b) && need("and", "Write: x between 1 and 10") && value(cond.c);
    }
    for (auto [written, op] : PL_COMPARISONS) {
        if (!accept(written)) continue;
        cond.op = op;
        return value(cond.b);
    }
    if (is("=")) return fail("To compare, use == (a single = sets a variable).");
    return fail(
        "Expected a comparison (==, !=, >, <, >=, <=, contains, startswith, endswith) after the value, but found " +
        what() + ".");
}

bool PlParser::isTest(PlCond& cond) {
    bool negated = accept("not");
    cond.op = accept("number") ? "isnum" : "empty";
    if (cond.op == "empty" && !need("empty", "Write: <value> is empty, or <value> is number")) return false;
    // The condition is copied into the new one before the assignment replaces it: "x is not empty"
    // becomes "not" with the kid "empty".
    if (negated) cond = PlCond{.op = "not", .kids = {cond}};
    return true;
}
