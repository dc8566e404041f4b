// Generated plugins that are converted to text and JSON and back, and malicious input.
#include <gtest/gtest.h>

#include <ctime>
#include <random>

#include "documents.h"

namespace {

// The language's grammar, written again on purpose without the compiler's tables. "$X" is replaced by a choice from
// rule X.
// clang-format off
const std::map<char, std::vector<std::string>> RULES = {
    {'P', {"$H $H setting channel log $Q $Q\nsetting role mod $Q setting list teams $Q function f $B"}},
    {'H', {"on command Do-it-2 $Q $B", "on message in log $B", "\n# a\n#\non join $B", "on reaction $Q $B",
           "on message $B", "on every 7.123456789 min { stop }", "on every 2 days { $N = $W }"}},
    {'B', {"{ $S\n$S\n$S }", "{ $S }", "{}"}},
    {'S', {"send $W", "send to log $V", "reply $V", "react $Q", "delete", "stop", "break", "call f", "f()",
           "role remove mod", "role toggle teams named $V", "role clear teams", "wait $D sec", "wait 2 min",
           "if $C $B", "if $C $B else $B", "if $C $B else if $C $B", "while $C $B", "repeat $D $B",
           "for $N = $V to $V $B", "for each $N in $N $B", "\n  // a \"note\" {\n", "\n#\n",
           "save $V = $V", "load $N from $V", "add $V to $V", "add $V to $V into $N", "erase $V",
           "$N = $W", "$N = $W $O $V", "$N += $V", "x = x $O $V", "$N = random $V to $V", "$N = $1($V)",
           "$N = $2($V, $V)", "$N = $3($V, $V, $V)", "$N = list()", "$N.$a()", "$N.$b($V)", "$N.insert($V, $V)",
           "$N.set($V, $V)", "$N = $N.$c()", "$N = $N.$d($V)"}},
    {'1', {"upper", "lower", "length", "trim", "pick", "count", "title", "reverse", "round", "abs", "floor", "ceil",
           "sqrt", "list", "split"}},
    {'2', {"word", "join", "sub", "repeat", "find", "min", "max", "pow", "round", "split"}},
    {'3', {"replace", "sub"}},
    {'a', {"clear", "sort", "sortDesc", "shuffle", "reverse", "unique"}},
    {'b', {"add", "remove", "removeValue"}},
    {'c', {"length", "join", "random", "sum"}},
    {'d', {"get", "indexOf", "join"}},
    {'O', {"+", "-", "*", "/", "%"}},
    {'C', {"$W $R $V", "$C and $C", "$C or $C", "not $C", "($C)", "$W is empty", "$W is not number", "has role mod",
           "$W between $V and $V", "chance $D", "chance .0000001", "cooldown $D min shared", "cooldown $D"}},
    {'R', {"==", "!=", "<", ">", "<=", ">=", "contains", "startswith", "endswith", "equals", "in"}},
    {'D', {"1", "60", "2.50", "1.2.3", "007", "99.99999999999999999", "1.23456789012"}},
    {'N', {"x", "list", "first", "yes", "min", "s", "times", "shared", "f", "here"}},
    {'V', {"$W", "$W", "$W", "random", "to", "not", "has", "chance", "cooldown"}},
    {'W', {"$N", "$Q", "$D", "-$D", ".5", "user", "channelid", "set.log", "set", "and", "is", "last", "false",
           "\"{var.$N}\"", "\"{var.$K}\"", "\"{$K}\"", "\"{set.mod}\"", "\"{set.$N}\""}},
    {'K', {"to", "not", "has", "chance", "cooldown", "random", "last", "no", "true", "username", "into", "named"}},
    {'Q', {"\"\"", "\"1e5\"", "\"0x1F\"", "\"-\"", "\", \"", "\"0\"", "\"last\"", "\"}\"", "“else”", "\"a\nb\\t\r\"",
           "\"\\“\\” \\\" \\\\ # //\"", "\"\xE2\x80\"", "\"👍 {mention}\""}},
};
// clang-format on

struct Generator {
    // Starts from the default seed, so each run makes the same plugins and a failure can be
    // repeated.
    std::mt19937 random;

    // Picks a choice of the rule and expands each "$X" in it by calling itself, so "repeat $D $B"
    // could become "repeat 60 {}".
    std::string of(char rule, int depth = 0) {
        constexpr int DEEP = 8;
        if (depth > DEEP && rule == 'B') return "{}";
        auto& choices = RULES.at(rule);
        // Blocks and conditions are the rules that can contain themselves. Below the depth limit a
        // block becomes "{}" and a condition takes choice 0, which must therefore stay one without
        // a $C or $B, or the recursion might not end.
        const std::string& choice = choices[depth > DEEP && rule == 'C' ? 0 : random() % choices.size()];
        std::string text;
        for (size_t i = 0; i < choice.size(); i++)
            text += choice[i] == '$' ? of(choice[++i], depth + 1) : choice.substr(i, 1);
        return text;
    }

    // Makes one to three random changes: a cut, a changed byte, up to 11 bytes removed, or up to
    // 11 bytes copied from elsewhere in the text. It stops once the text is empty, as a remainder
    // by a size of zero is undefined.
    std::string damaged(std::string text) {
        for (int n = 1 + random() % 3; n-- > 0 && !text.empty();) {
            size_t at = random() % text.size();
            switch (random() % 4) {
            case 0: text.resize(at); break;
            // This can be any byte, so broken UTF-8 and zero bytes occur as well.
            case 1: text[at] = char(random()); break;
            case 2: text.erase(at, random() % 12); break;
            default: text.insert(at, text.substr(random() % text.size(), random() % 12));
            }
        }
        return text;
    }
};

// One trip goes from the document to JSON, back to a document, to text, and through the compiler.
Document afterATrip(const Document& d) { return Document::compiled(Document::read(d.json()).text()); }

template <class Work>
double cpuSecondsOf(Work work) {
    std::clock_t start = std::clock();
    work();
    // The conversion to double comes before the division, which would otherwise drop the fractions
    // of a second.
    return double(std::clock() - start) / CLOCKS_PER_SEC;
}

} // namespace

TEST(PluginTrips, GeneratedPluginsKeepTheirMeaningThroughTextAndJson) {
    Generator generate;
    for (int i = 0; i < 1000; i++) {
        std::string code = generate.of('P');
        // Prints the generated program with any failure in this round.
        SCOPED_TRACE(code);
        Document first = Document::compiled(code);
        ASSERT_EQ(first.err, "") << "line " << first.line;
        // Text alone must lose nothing: compiling the printed program again gives the same JSON.
        ASSERT_EQ(Document::compiled(first.text()).json(), first.json());
        Document once = afterATrip(first), twice = afterATrip(once);
        ASSERT_EQ(once.err, "");
        ASSERT_EQ(once.json(), Document::read(first.json()).json()); // JSON turns "(a or b) or c" into one chain
        // The first trip may regroup a chain of conditions, but the second one must find nothing
        // left to change.
        ASSERT_EQ(twice.text(), once.text());
        ASSERT_EQ(twice.handlers, once.handlers);
    }
}

TEST(PluginTrips, DamagedInputGivesAMessageOrADocument) {
    Generator generate;
    for (int i = 0; i < 100; i++) {
        std::string code = generate.of('P'), json = Document::compiled(code).json();
        for (int j = 0; j < 20; j++) {
            std::string text = generate.damaged(code);
            Document d = Document::compiled(text);
            // Exactly one of the two is empty. A refused text leaves no handlers, and an accepted
            // one has at least one, since a plugin without events gets a message.
            ASSERT_NE(d.err.empty(), d.handlers.empty()) << text;
            // The editor has to be able to show the line, so it can't be beyond the last one: a
            // text with three line breaks has four lines.
            ASSERT_LE(d.line, std::ranges::count(text, '\n') + 1) << text;
            // The result isn't compared with anything; damaged JSON just has to get through
            // reading, printing and compiling.
            Document::compiled(Document::read(generate.damaged(json)).text());
        }
    }
}

// Compares times, since a limit in seconds depends on the machine: quadratic time is 64 times as long for 8 times the
// input.
TEST(PluginTrips, HostileInputTakesLinearTimeAndLittleStack) {
    struct Attack {
        std::string opening, unit; // each "@" in the unit is replaced by a running number
        int count = 100000;
    };
    // take is the compiler or the JSON reader; both return a Document whose err is tested.
    auto check = [](const Attack& attack, Document (*take)(const std::string&)) {
        auto seconds = [&](int count) {
            std::string text = attack.opening;
            for (int i = 0; i < count; i++)
                for (char c : attack.unit) text += c == '@' ? std::to_string(i) : std::string(1, c);
            // The text is built before the clock starts, so its own cost doesn't blur the ratio.
            // Each input here is incomplete or wrong and must end in a message.
            return cpuSecondsOf([&] { EXPECT_NE(take(text).err, "") << attack.unit; });
        };
        double small = seconds(attack.count / 8);
        // The small run has an eighth of the units, such as 12500 against 100000. Linear work then
        // takes about 8 times as long, and the factor of 30 leaves room for noise while staying
        // well under 64. The added 0.1 seconds covers small runs too short to measure.
        EXPECT_LT(seconds(attack.count), 30 * small + 0.1) << attack.unit;
    };
    // Long runs of one opening sign test nesting, where a reader calling itself for each level
    // would need 100000 levels of stack. In the last entry "@" keeps the names of settings and
    // functions distinct, so the search for duplicates and the lookups are tested with many names.
    const Attack texts[] = {{"on join ", "{"},
                            {"on join { if ", "("},
                            {"on join { if ", "!"},
                            {"on join { ", "while a>1{", 20000},
                            {"on join { if a>1{}", "else if a>1{}", 20000},
                            {"on join { wait ", "9"},
                            {"on join { if chance 0.", "0"},
                            {"on join { ", "x"},
                            {"on command a", "-b"},
                            {"on join { reply \"", "\xE2\x80"},
                            {"", "# note\n"},
                            {"", "setting role r@ \"\" function f@ { role add r@ f@ }", 10000}};
    for (const Attack& attack : texts) check(attack, Document::compiled);
    const Attack jsons[] = {{"", "["}, {"", "{\"a\":"}, {"[", "9"}, {"\"", "\\ud800"}, {"{", "\"k@\":[],"}};
    for (const Attack& attack : jsons) check(attack, Document::read);
}

TEST(PluginTrips, TheDeepestJsonThatIsReadCanBeWrittenAndPrinted) {
    auto nested = [](const std::string& opening, const std::string& closing, int levels) {
        return repeated(opening, levels) + "{}" + repeated(closing, levels);
    };
    // Both shapes reach the same depth. The wrapper opens 4 brackets; 498 else branches open 2
    // each, and {} one more: 4 + 996 + 1 = 1001. The condition has the if itself, 995 nots and {}:
    // 4 + 1 + 995 + 1 = 1001.
    for (std::string block : {nested(R"({"do":"if","else":[)", "]}", 498),
                              R"({"do":"if","cond":)" + nested(R"({"is":"not","c":)", "}", 995) + "}"}) {
        Document d = Document::read(R"({"handlers":[{"do":[)" + block + "]}]}");
        ASSERT_EQ(d.err, "");
        // Reading must not have dropped the inner levels silently, so the written JSON has to be
        // longer than the block that went in.
        EXPECT_GT(d.json().size(), block.size());
        EXPECT_GT(d.text().size(), 3000u);
    }
}
