// All messages of the compiler, and the line that each one names.
#include <gtest/gtest.h>

#include "documents.h"

namespace {

struct Mistake {
    std::string code, message;
    int line = 1;
};

// Compiles before + code + after for each entry and compares both the message and its line, so the
// right message on the wrong line fails too. Lines are counted from the start of before, which
// therefore must not hold a line break.
void expectMessages(const std::string& before, std::initializer_list<Mistake> mistakes, const std::string& after) {
    for (auto& [code, message, line] : mistakes) {
        Document d = Document::compiled(before + code + after);
        // The source labels a failure. The cut at 100 characters keeps the generated cases
        // readable, since some of them are thousands of characters long.
        EXPECT_EQ(d.err, message) << code.substr(0, 100);
        EXPECT_EQ(d.line, line) << code.substr(0, 100);
    }
}

void inAPlugin(std::initializer_list<Mistake> mistakes) { expectMessages("", mistakes, ""); }

// The code begins on line 1, and the event's closing brace is on the line after it.
void inAnEvent(std::initializer_list<Mistake> mistakes) {
    expectMessages(R"(setting channel log "L" setting role mod "M" setting roles teams "T" function f {} on join { )",
                   mistakes, "\n}");
}

// One character more than the 24 that a name may have.
const std::string LONG_NAME(25, 'x');
const std::string ADD_AN_EVENT = "Add an event, like: on command hello { reply \"Hi!\" }";
// The cases append what was found and a full stop, as in NO_VALUE + "'}'.".
const std::string NO_VALUE = "Expected a value (\"text\", a number or a name) but found ";
const std::string NO_BLOCK = "Expected a block (send, reply, if...) but found ";

} // namespace

TEST(PluginMessages, ExplainInvalidCharactersAndUnclosedTexts) {
    inAPlugin({
        {"\n\n“open\n\n", "This text never ends - add the closing \".", 3},
        {"\"a\\", "This text never ends - add the closing \"."},
        {"nonsense\nit’s", "Unexpected character.", 2},
        {"react 👍", "Emoji and other symbols go inside quotes, like react \"👍\"."},
        {"on join {\nreply \"Hi\n}\non leave {\nreply \"Bye?\"\n}", "This text never ends - add the closing \".", 2},
        {"a && b\r\na & b", "Unexpected character '&'.", 2},
        {"\"one\ntwo\\\nthree\\n\" # \"\n?", "Unexpected character '?'.", 4},
    });
}

TEST(PluginMessages, ExplainMistakesInSettingsEventsAndFunctions) {
    const std::string events = " Events: command, message, join, leave, reaction, every.";
    inAPlugin({
        {"", ADD_AN_EVENT},
        {"# only\nfunction f {}\n", ADD_AN_EVENT, 3},
        {"on join {}\n}", "Expected 'setting', 'on' (an event) or 'function' but found '}'.", 2},
        {"\"on\" join {}", "Expected 'setting', 'on' (an event) or 'function' but found \"on\"."},
        {"setting", "Expected channel, role, roles or text but found the end."},
        {"setting number\nx", "Settings are channel, role, roles (a list of roles) or text."},
        {"setting text\n5", "Expected the setting's name but found '5'."},
        {"setting text " + LONG_NAME + "\n\"L\"", "Setting names: letters, numbers and _ (24 at most)."},
        {"setting channel here\n\"L\"", "'here' means this channel - pick another name for the setting."},
        {"setting text a \"\"\nsetting role a\n\"\"", "There are two settings called 'a'.", 2},
        {"setting list a\non", "Give the setting a label in quotes - it's what admins see: setting roles a \"Label\""},
        {"on join { 5 }\nfunction f {}\nfunction f\n{}", "There are two functions called 'f'.", 3},
        {"function f {} function f {}\nsetting 1", "Expected channel, role, roles or text but found '1'.", 2},
        {"function if {}", "'if' is a keyword - pick another name for the variable."},
        {"function f(x) {}", "Expected ')' but found 'x'."},
        {"on {}", "Expected an event (command, message, join, leave, reaction, every) but found '{'."},
        {"on Joined\n{}", "Unknown event 'Joined'. Did you mean 'join'?" + events},
        {"on xyz {}", "Unknown event 'xyz'." + events},
        {"on command\n\"x\"", "Write the command's name, like: on command hello \"Says hello\" { ... }"},
        {"on message in log\n{}", "There's no setting called 'log'. Add it at the top: setting channel log \"Label\""},
        {"on message in log\n{} setting text log \"\"", "'log' is a text setting, not a channel setting."},
        {"on every day {}", "Write how often, like: on every 30 minutes { ... }"},
        {"on every 600 seconds {}", "Write minutes, hours or days after the number."},
        {"on every 4 min\n{}", "Timers run every 5 minutes to every 7 days."},
        {"on every 8 days {}", "Timers run every 5 minutes to every 7 days."},
        {"on join \"{\" }", "Expected '{' but found \"{\"."},
        {"on join {\nreply \"}\"\n", "A { is never closed - add a }.", 3},
        {"on leave { if has role\nr {} }", "\"has role\" needs someone - it doesn't work in leave events."},
        {"on every 1 day { if has role r {} }", "\"has role\" needs someone - it doesn't work in every events."},
    });
}

TEST(PluginMessages, ExplainMistakesInStatements) {
    const std::string tooDeep = "Blocks are nested too deeply (10 levels at most).";
    // A quoted text is cut to 20 bytes in a message and never inside a character. "nineteen
    // letters...é" has 19 bytes before the é, whose two bytes would end at 21, so the é is dropped
    // whole. A number without a unit counts as seconds after wait: 0.5 is refused, though half a
    // minute would be within the limits.
    inAnEvent({
        {repeated("repeat 2 {\n", 11), tooDeep, 11},
        {"if a == 1 {}" + repeated("\nelse if a == 1 {}", 10), tooDeep, 11},
        {"42", NO_BLOCK + "'42'."},
        {"\"send is not a keyword in quotes\"", NO_BLOCK + "\"send is not a keywor\"."},
        {"\"nineteen letters...é\"", NO_BLOCK + "\"nineteen letters...\"."},
        {"function", "A function can't be inside an event - a } is probably missing above."},
        {"on", "'on' can't be inside an event - a } is probably missing above."},
        {"setting", "'setting' can't be inside an event - a } is probably missing above."},
        {"else", "This 'else' has no 'if' before it (else goes right after the if's closing })."},
        {"sned", "Unknown block 'sned'. Did you mean 'send'?"},
        {"fi %= 2",
         "Unknown block 'fi'. Blocks start with send, reply, if, role, wait, repeat, save... or 'name = value'."},

        {"send to here", "There's no setting called 'here'. Add it at the top: setting channel here \"Label\""},
        {"send to \"log\"", "Expected a channel setting but found \"log\"."},
        {"reply", NO_VALUE + "'}'."},
        {"reply set.nope", "There's no setting called 'nope'."},
        {"reply set.", "Expected a setting name but found '}'."},
        {"reply " + LONG_NAME,
         "'" + LONG_NAME + "' can't be a variable name (letters, numbers and _ only, 24 at most)."},
        {"react smile", "Put the emoji in quotes, like: react \"👍\""},
        {"role 1", "Expected add, remove, toggle or clear but found '1'."},
        {"role give", "After role write add, remove, toggle or clear."},
        {"role add log", "'log' is a channel setting, not a role setting."},
        {"role add 1", "Expected a role setting but found '1'."},
        {"role clear mod", "role clear needs a role list setting (setting roles ...)."},
        {"role add mod named", "'named' picks from a role list - make 'mod' a roles setting."},

        {"repeat -1 {}", "Write how many times, like: repeat 3 { ... }"},
        {"repeat 101 times", "Repeat runs 1 to 100 times."},
        {"repeat .5 {}", "Repeat runs 1 to 100 times."},
        {"for i in x {}", "Write: for i = 1 to 10 { ... }  (or: for each item in list { ... })"},
        {"for i = 1 {}", "Expected 'to' but found '{'. Write: for i = 1 to 10 { ... }"},
        {"for each i of x", "Expected 'in' but found 'of'. Write: for each item in names { ... }"},
        {"for each i in 5", "Expected a list's name but found '5'."},
        {"for each i in user", "'user' isn't a list - make one with: user = list()"},
        {"wait x", "Write how long, like: wait 5 seconds"},
        {"wait 61 minutes", "Wait is 1 second to 1 hour."},
        {"wait 0.5", "Wait is 1 second to 1 hour."},
        {"run 5", "Expected a function's name but found '5'."},
        {"call g", "There's no function called 'g'. Add it: function g { ... }"},
        {"f(1)", "Expected ')' but found '1'."},

        {"save \"x\" 5", "Expected '=' but found '5'. Write: save \"name\" = value"},
        {"load x", "Expected 'from' but found '}'. Write: load count from \"count\""},
        {"load 5", "Expected a variable name but found '5'."},
        {"add 1 x", "Expected 'to' but found 'x'. Write: add 1 to \"count\" into total"},
        {"add 1 to x into random", "'random' is a built-in word - pick another name for the variable."},
    });
}

TEST(PluginMessages, ExplainMistakesInAssignmentsAndLists) {
    // An assignment takes one operator. After "x = 1 + 2" the statement is complete, so '*' is
    // reported as a bad start of the next block; "foo" is likewise a complete value and '(' the
    // surprise. A list's method needs its parenthesis before its name is looked up, which is why
    // "l.frobnicate" and "l.frobnicate()" get different messages. 'bet' is one letter away from
    // both 'get' and 'set', and the case fixes 'set' as the suggestion.
    inAnEvent({
        {"to\n= 1", "'to' is a keyword - pick another name for the variable."},
        {LONG_NAME + "\n= 1", "Variable names: letters, numbers and _ (24 at most)."},
        {"x ==", "== compares; to set a variable use a single ="},
        {"x = -y", NO_VALUE + "'-'."},
        {"x = 1 + 2 * 3", NO_BLOCK + "'*'."},
        {"x = foo(1)", NO_BLOCK + "'('."},
        {"x = random 1 6", "Expected 'to' but found '6'. Write: x = random 1 to 6"},
        {"x = pow(a)", "pow needs two values: pow(a, b)"},
        {"x = abs(1, 2, 3)", "Expected ')' but found ','."},
        {"x = upper(a, 2)", "Expected ')' but found ','."},
        {"x = replace(a, b)", "Expected ',' but found ')'."},
        {"x = list(\"a\", \"b\")", "Expected ')' but found ','."},
        {"x = split()", NO_VALUE + "')'."},
        {"x = user\n.get(1)", "'user' isn't a list."},
        {"l.", "Expected what to do with the list (add, remove, get...) but found '}'."},
        {"l.frobnicate", "Expected '(' but found '}'."},
        {"x = l.add\n(1)", "'add' changes the list - write it on its own line: l.add(...)"},
        {"l\n.get\n(1)", "'get' gives an answer - write: x = l.get(...)", 2},
        {"l.removevalue(2)", "Lists can't 'removevalue'. Did you mean 'removeValue'?"},
        {"l.bet(2)", "Lists can't 'bet'. Did you mean 'set'?"},
        {"l.frobnicate()", "Lists can't 'frobnicate'. Try add, remove, get, length, sort..."},
        {"l.insert(1)", "Expected ',' but found ')'. Write: list.insert(value, position)"},
        {"l.set(1)", "Expected ',' but found ')'. Write: list.set(position, value)"},
        {"l.sort(1)", "Expected ')' but found '1'."},
    });
}

TEST(PluginMessages, ExplainMistakesInConditions) {
    // Both long cases have 500 or 250 full lines and one more comparison after them, and expect
    // the last full line. In the second one the parentheses are never closed either, but the limit
    // is reported first.
    const std::string tooLong = "This condition is too long (500 parts at most).";
    // Units depend on the statement: a cooldown stops at hours, so "day" and "s" aren't read as
    // units and are reported where '{' should be. "between" needs the word "and"; the sign &&
    // isn't accepted in its place.
    inAnEvent({
        {"if has mod", "Expected 'role' but found 'mod'. Write: has role <setting>"},
        {"if has role boss", "There's no setting called 'boss'. Add it at the top: setting role boss \"Label\""},
        {"if chance x", "Write a percentage after chance, like: chance 25"},
        {"if chance 101%", "Chance is 0-100 %."},
        {"if cooldown {}", "Write how long, like: if cooldown 30 seconds { ... }"},
        {"if cooldown 25 hours", "A cooldown is 1 second to 24 hours."},
        {"if cooldown 0.5 {}", "A cooldown is 1 second to 24 hours."},
        {"if cooldown 1 day {}", "Expected '{' but found 'day'."},
        {"if cooldown 1 s {}", "Expected '{' but found 's'."},
        {"if x is not full", "Expected 'empty' but found 'full'. Write: <value> is empty, or <value> is number"},
        {"if x between 1 && 2", "Expected 'and' but found '&&'. Write: x between 1 and 10"},
        {"while x =", "To compare, use == (a single = sets a variable)."},
        {"if x \"contains\" y", "Expected a comparison (==, !=, >, <, >=, <=, contains, startswith, endswith) after "
                                "the value, but found \"contains\"."},
        {"if (x == 1 {}", "Expected ')' but found '{'."},
        {"if " + repeated("a == 1 or\n", 500) + "a == 1 {}", tooLong, 500},
        {"if " + repeated("not (\n", 250) + "a == 1", tooLong, 250},
    });
}

// The editor's document must survive a text that doesn't compile, so plCompile may hand over its
// settings and handlers only once the whole text is accepted.
TEST(PluginMessages, AFailedCompilationChangesNothingAndAGoodOneReplacesAll) {
    Document d = Document::compiled("setting text a \"A\" on join { stop }"), before = d;
    // The mistake is the very last word. A complete setting and a complete event come before it,
    // so storing results while reading would show up in the two comparisons below.
    EXPECT_FALSE(plCompile("setting text b \"B\" on leave {} on", d.settings, d.handlers, d.err, d.line));
    EXPECT_EQ(d.settings, before.settings);
    EXPECT_EQ(d.handlers, before.handlers);
    EXPECT_TRUE(plCompile("on leave {}", d.settings, d.handlers, d.err, d.line));
    // The setting from the first text is gone as well: a good compilation replaces both lists and
    // doesn't add to them.
    EXPECT_EQ(d.text(), "on leave {\n}\n");
}
