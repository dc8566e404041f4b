// What each form of the language means, and how it is printed.
#include <gtest/gtest.h>

#include <clocale>
#include <filesystem>
#include <fstream>

#include "documents.h"

namespace {

Document eventWith(const std::string& statements) {
    return Document::compiled("on join {\n" + statements + R"(
        } function f {} setting channel log "L" setting role mod "M" setting roles teams "T")");
}

std::string printed(const std::vector<PlNode>& blocks) {
    std::string text;
    plListText(blocks, text, 0);
    return text;
}

struct Form {
    std::string code;
    std::string json;         // with ' instead of "
    std::string printed = ""; // empty if it is the same as the code
};

// The event's JSON between `before` and `after` must equal `json`.
void expectForm(const Form& form, const std::string& before, const std::string& after) {
    SCOPED_TRACE(form.code);
    Document d = eventWith(form.code);
    // Leaves only this form, so the others are still checked, and protects the access to
    // handlers[0] below.
    ASSERT_EQ(d.err, "");
    // The end of the expected text reaches into the next handler, function f. That way a surplus
    // block after the form is noticed, while the rest of f and the settings are not compared.
    std::string json = d.json(), expected = "'handlers':[{'on':'join','do':[" + before + form.json + after + "]},{'on'";
    std::ranges::replace(json, '"', '\'');
    EXPECT_EQ(json.substr(json.find("'handlers'"), expected.size()), expected);
    EXPECT_EQ(printed(d.handlers[0].body), (form.printed.empty() ? form.code : form.printed) + "\n");
}

void expectStatements(std::initializer_list<Form> forms) {
    for (const Form& form : forms) expectForm(form, "{'do':", "}");
}

void expectConditions(std::initializer_list<Form> forms) {
    // An empty condition must stay empty, because expectForm takes an empty printed text as "same
    // as the code".
    auto loop = [](const std::string& cond) { return cond.empty() ? "" : "while " + cond + " {\n}"; };
    for (auto& [code, json, printed] : forms)
        expectForm({loop(code), json, loop(printed)}, "{'do':'while','cond':{'is':", "},'body':[]}");
}

} // namespace

// Bare words become placeholders: username gives {user.name}, and a name without a built-in
// meaning, such as n, gives {var.n}. Numbers stay literal and yes becomes 1. Curly quotes work
// like straight ones, and wide or non-breaking spaces separate words but are kept inside quotes.
TEST(PluginLanguage, StatementsAreCompiledAndPrinted) {
    // Times are stored in seconds and printed in a unit that gives a whole number: 1.5 min is
    // stored as 90 and printed as 90 seconds, not as 1.5 minutes. In the last form, an if alone in
    // an else is printed as "else if", and 'els':1 keeps the empty else from getting lost.
    expectStatements({
        {"send \"Hi {user}\"", "'send','to':'here','text':'Hi {user}'"},
        {"send to log username", "'send','to':{'set':'log'},'text':'{user.name}'"},
        {"reply set.teams", "'reply','text':'{set.teams}'"},
        {"reply “a\\tb\\n\\q\"", "'reply','text':'a\\u0009b\\nq'", "reply \"a\tb\\nq\""},
        {"reply yes", "'reply','text':'1'", "reply 1"},
        {"\u00A0 reply\u00A0\"a\u00A0b\"", "'reply','text':'a\u00A0b'", "reply \"a\u00A0b\""}, // pasted from a web page
        {"\u3000reply\u3000\"a\u3000b\"", "'reply','text':'a\u3000b'", "reply \"a\u3000b\""},  // typed in Japanese
        {"react \"1\"", "'react','emoji':'1'"},
        {"delete", "'delete'"},
        {"role toggle mod", "'role','op':'toggle','role':{'set':'mod'}"},
        {"role add teams named arg1", "'role','op':'add','roles':{'set':'teams'},'name':'{arg1}'"},
        {"role clear teams named 1", "'role','op':'clear','roles':{'set':'teams'}", "role clear teams"},
        {"repeat 2.5 times { break }", "'repeat','times':2.5,'body':[{'do':'break'}]", "repeat 2.5 {\n    break\n}"},
        {"repeat 1.2.3 {}", "'repeat','times':1.2,'body':[]", "repeat 1.2 {\n}"},
        {"for i from -1 to n {}", "'for','var':'i','from':'-1','to':'{var.n}','body':[]", "for i = -1 to n {\n}"},
        {"for each n in names {\n}", "'foreach','list':'names','var':'n','body':[]"},
        {"wait 1 s", "'wait','seconds':1", "wait 1 second"},
        {"wait 1.5 min", "'wait','seconds':90", "wait 90 seconds"},
        {"wait 1 hour", "'wait','seconds':3600", "wait 60 minutes"},
        {"wait 60", "'wait','seconds':60", "wait 1 minute"},
        {"run f()", "'call','name':'f'", "call f"},
        {"f", "'call','name':'f'", "call f"},
        {"save \"k\" = random", "'save','key':'k','value':'{random}'"},
        {"load n from userid", "'load','key':'{user.id}','name':'n'"},
        {"add -1 to \"k\"", "'add','key':'k','by':'-1'"},
        {"add n to \"k\" into n", "'add','key':'k','by':'{var.n}','name':'n'"},
        {"erase \"k\"", "'erase','key':'k'"},
        {"if chance 1% {\n    stop\n}", "'if','cond':{'is':'chance','pct':1},'then':[{'do':'stop'}],'else':[]"},
        {"if chance 1 {} else { if chance 2 {} else {} }",
         "'if','cond':{'is':'chance','pct':1},'then':[],'else':["
         "{'do':'if','cond':{'is':'chance','pct':2},'then':[],'else':[],'els':1}]",
         "if chance 1% {\n} else if chance 2% {\n} else {\n}"},
    });
}

TEST(PluginLanguage, AssignmentsAndListsAreCompiledAndPrinted) {
    // The same word can mean different things by its place: in l.insert the first "last" is the
    // variable and the second one the position, and in l.set it is the other way round with
    // "first". A missing argument can differ from an empty one, too: join() uses a comma and a
    // space, join("") nothing. In -1 -2, the first minus is a sign and the second one the
    // operator.
    expectStatements({
        {"upper = upper", "'var','name':'upper','value':'{var.upper}'"},
        {"x = x / 2", "'math','name':'x','op':'/','a':'{var.x}','b':'2'", "x /= 2"},
        {"x -= -2", "'math','name':'x','op':'-','a':'{var.x}','b':'-2'"},
        {"x = x % 2", "'math','name':'x','op':'%','a':'{var.x}','b':'2'"},
        {"x = -1 -2", "'math','name':'x','op':'-','a':'-1','b':'2'", "x = -1 - 2"},
        {"x = random 1 to 6", "'math','name':'x','op':'rand','a':'1','b':'6'"},
        {"x = max(1, \"\")", "'math','name':'x','op':'max','a':'1','b':''"},
        {"x = round(1, 2)", "'math','name':'x','op':'round','a':'1','b':'2'"},
        {"x = round(1, \"\")", "'math','name':'x','op':'round','a':'1','b':'0'", "x = round(1)"},
        {"x = sqrt(1)", "'math','name':'x','op':'sqrt','a':'1','b':'0'"},
        {"x = abs(1, 2)", "'math','name':'x','op':'abs','a':'1','b':'2'", "x = abs(1)"},
        {"x = length(1)", "'text','name':'x','op':'length','a':'1','b':'','c':''"},
        {"x = sub(1, 2)", "'text','name':'x','op':'sub','a':'1','b':'2','c':''"},
        {"x = sub(1, 2, 3)", "'text','name':'x','op':'sub','a':'1','b':'2','c':'3'"},
        {"x = replace(1, 2, \"\")", "'text','name':'x','op':'replace','a':'1','b':'2','c':''"},
        {"l = list()", "'list','name':'l','op':'new','a':'','b':''"},
        {"l = list(\"a, b\")", "'list','name':'l','op':'new','a':'a, b','b':''"},
        {"l = split(args)", "'list','name':'l','op':'split','a':'{args}','b':''"},
        {"l.insert(last, last)", "'list','name':'l','op':'insert','a':'{var.last}','b':'last'"},
        {"l.set(\"first\", first)", "'list','name':'l','op':'set','a':'first','b':'{var.first}'",
         "l.set(first, first)"},
        {"l.removeValue(1)", "'list','name':'l','op':'removeval','a':'1','b':''"},
        {"l.sortDesc()", "'list','name':'l','op':'sortdesc','a':'','b':''"},
        {"x = set.indexOf(1)", "'list','name':'set','op':'index','a':'1','b':'','into':'x'"},
        {"x = l.join()", "'list','name':'l','op':'join','a':', ','b':'','into':'x'"},
        {"x = l.join(\"\")", "'list','name':'l','op':'join','a':'','b':'','into':'x'"},
        {"x = l.random()", "'list','name':'l','op':'random','a':'','b':'','into':'x'"},
    });
}

TEST(PluginLanguage, ConditionsAreCompiledAndPrinted) {
    const std::string one = "{'is':'chance','pct':1}", two = "{'is':'chance','pct':2}";
    // "and" binds more tightly than "or", and brackets are printed only where leaving them out
    // would change the meaning. A chain of three nests to the right: a, then (b, c). In "1 between
    // 2 and 3 and chance 1%", the first "and" belongs to between and only the second one joins
    // conditions. A tiny chance may have an exponent in JSON, but is printed in full as code.
    expectConditions({
        {"1 equals 2", "'equals','a':'1','b':'2'", "1 == 2"},
        {"1 != 2", "'ne','a':'1','b':'2'"},
        {"1 >= 2", "'ge','a':'1','b':'2'"},
        {"1 <= 2", "'le','a':'1','b':'2'"},
        {"1 > 2", "'gt','a':'1','b':'2'"},
        {"1 < 2", "'lt','a':'1','b':'2'"},
        {"1 startswith 2", "'starts','a':'1','b':'2'"},
        {"1 endswith 2", "'ends','a':'1','b':'2'"},
        {"user in banned", "'oneof','a':'{user}','b':'{var.banned}'"},
        {"1 is number", "'isnum','a':'1'"},
        {"not 1 is empty", "'not','c':{'is':'empty','a':'1'}", "1 is not empty"},
        {"1 is not number", "'not','c':{'is':'isnum','a':'1'}"},
        {"has role teams", "'hasrole','role':{'set':'teams'}"},
        {"chance .5", "'chance','pct':0.5", "chance 0.5%"},
        {"chance .00001", "'chance','pct':1e-05", "chance 0.00001%"},
        {"cooldown 120", "'cooldown','seconds':120,'per':'user'", "cooldown 2 minutes"},
        {"cooldown 60 min shared", "'cooldown','seconds':3600,'per':'server'", "cooldown 1 hour shared"},
        {"1 between 2 and 3 and chance 1%", "'and','a':{'is':'between','a':'1','b':'2','c':'3'},'b':" + one},
        {"chance 1% or chance 2% or chance 1%", "'or','a':" + one + ",'b':{'is':'or','a':" + two + ",'b':" + one + "}"},
        {"chance 1% and chance 2% or chance 1%", "'or','a':{'is':'and','a':" + one + ",'b':" + two + "},'b':" + one},
        {"(chance 1 || chance 2) && (chance 1)", "'and','a':{'is':'or','a':" + one + ",'b':" + two + "},'b':" + one,
         "(chance 1% or chance 2%) and chance 1%"},
        {"!(chance 1 and chance 2)", "'not','c':{'is':'and','a':" + one + ",'b':" + two + "}",
         "not (chance 1% and chance 2%)"},
    });
}

TEST(PluginLanguage, AValueKeepsItsQuotesIfTheBareWordWouldMeanSomethingElse) {
    // Without quotes, yes would be 1, user the member instead of a variable, and first a position
    // in a list. The danger depends on the place: "not" needs quotes at the start of a condition
    // but not after ==, and random needs them at the start of an assignment but not after the
    // operator.
    for (std::string code :
         {R"(reply "1e5")", R"(reply "0x1F")", R"(reply "{var.yes}")", R"(reply "{var.false}")",
          R"(reply "{var.user}")", R"(reply "{username}")", R"(reply "{var.a}{var.b}")", R"(reply "\“hi\” \"\\")",
          R"(l.remove("{var.first}"))", R"(x = l.get("{var.last}"))", R"(x = "{random}")", R"(x = "{random}" * random)",
          R"(send "{var.to}")", "send to log to", "if \"{var.not}\" == not {\n}", "if \"{var.has}\" is not empty {\n}",
          "if \"{var.chance}\" between 1 and 2 {\n}", "if \"{var.cooldown}\" in l {\n}"}) {
        Document d = eventWith(code);
        ASSERT_EQ(d.err, "") << code;
        EXPECT_EQ(printed(d.handlers[0].body), code + "\n");
    }
}

TEST(PluginLanguage, AWholePluginKeepsItsNotesAndLineNumbers) {
    // The note before "else if" is dropped, although one before a plain else is kept in its body,
    // as the next test shows. Names become lower case, a line break inside a description is
    // printed as \n, and the settings move to the top.
    Document d = Document::compiled(R"(#
// Greets
#
   #   people
on command Say-Hello-2 - "Says
hello" {
    reply "{" reply "function"
    if a == 1 {
        # kept
    }
    # dropped
    else if a == 2 { greet() }
}
# dropped
setting list teams "Teams" "Any of them"
on message in log {} on reaction "👍" {} on every 1 day {} on every 1.5 hours {}
function
greet() { if has role teams {} }
setting channel log "Log")");
    EXPECT_EQ(d.text(), R"(setting roles teams "Teams" "Any of them"
setting channel log "Log"

# Greets
)"
                        "# \n"
                        R"(# people
on command say-hello-2 "Says\nhello" {
    reply "{"
    reply "function"
    if a == 1 {
        # kept
    } else if a == 2 {
        call greet
    }
}

on message in log {
}

on reaction "👍" {
}

on every 24 hours {
}

on every 90 minutes {
}

function greet {
    if has role teams {
    }
}
)");
    const std::pair<std::vector<int>, const char*> lines[] = {
        {{0}, "5"}, {{0, 0, 1}, "7"}, {{0, 0, 2, 0, 0}, ""}, {{0, 0, 2, 1, 0}, "12"}, {{5}, "18"}};
    for (auto& [path, line] : lines) {
        PlNode* node = plNodeAt(d.handlers, d.drafts, path);
        ASSERT_TRUE(node);
        EXPECT_EQ(gv(*node, "__line"), line);
    }
}

TEST(PluginLanguage, NotesAreKeptWhereBlocksCanHoldThem) {
    // A note behind a block moves above it, one behind an opening brace becomes the first in the
    // body, and one above an else moves into it.
    const std::string text = R"(# at a setting
setting channel log "Log" # behind it
# above
on join { # inside
    send to log "Hi" # behind
    # alone
    if 1 == 1 { stop } # behind an if
    # above an else
    else { # in it
        stop #
    }
} # at the end
#
# reply "Code"
)";
    EXPECT_EQ(Document::compiled(text).text(), R"(setting channel log "Log"

# above
on join {
    # inside
    # behind
    send to log "Hi"
    # alone
    # behind an if
    if 1 == 1 {
        stop
    } else {
        # above an else
        # in it
        stop
    }
    # at the end
}
)");
    std::vector<int> lost;
    for (const PlNote& note : plLostNotes(text)) lost.insert(lost.end(), note.lines.begin(), note.lines.end());
    EXPECT_EQ(lost, (std::vector{1, 2, 14}));
}

TEST(PluginLanguage, ACommandMayHaveDigitsAndLettersOfEveryAlphabet) {
    // All names are in lower case already, since the compiler would change capitals and the text
    // would no longer match.
    for (std::string name : {"8ball", "24", "2-7up", "say-2nd-_x", "점수", "8ゲーム-2", "top-שלום", "नमस्ते", "🎲"}) {
        const std::string text = "on command " + name + " \"Text\" {\n}\n";
        EXPECT_EQ(Document::compiled(text).text(), text);
    }
    EXPECT_NE(Document::compiled("on command 1.5 {}").err, "");
}

TEST(PluginLanguage, PrintsUnfinishedBlocks) {
    auto when = [](PlCond cond) { return PlNode{.kind = "while", .cond = std::move(cond)}; };
    // A missing name is printed as a question mark, a missing number as its default. Unlike in
    // JSON, an empty "and", "or" or "not" isn't replaced but shown as empty brackets. A stack
    // prints nothing, not even its blocks.
    const std::pair<PlNode, const char*> cases[] = {
        {{"send"}, "send \"\"\n"},
        {{"role"}, "role add ?\n"},
        {{"call"}, "call ?\n"},
        {{"wait"}, "wait 5 seconds\n"},
        {{"note"}, "# \n"},
        {{"repeat"}, "repeat 3 {\n}\n"},
        {{"for"}, "for i = \"\" to \"\" {\n}\n"},
        {{"foreach"}, "for each item in list {\n}\n"},
        {{"math", {{"name", "x"}, {"a", "{var.x}"}, {"b", "1"}}}, "x += 1\n"},
        {{"text", {{"name", "x"}}}, "x = upper(\"\")\n"},
        {{"text", {{"name", "x"}, {"op", "max"}, {"a", "1"}, {"b", "2"}}}, "x = max(1)\n"},
        {{"list"}, "list.clear()\n"},
        {{"list", {{"op", "sum"}}}, "x = list.sum()\n"},
        {{"stack", {}, {{"stop"}}}, ""},
        {when({.op = "and", .kids = {{"hasrole"}, {"chance"}, {"cooldown", "0"}, {"not"}, {"or"}, {"odd"}}}),
         "while has role ? and chance 50% and cooldown 1 second and not () and () and \"\" contains \"\" {\n}\n"},
    };
    for (auto& [block, text] : cases) EXPECT_EQ(printed({block}), text);
}

// A fresh system has no locale with a decimal comma, so a minimal one is built.
TEST(PluginLanguage, NumbersKeepTheirPointInALocaleWithADecimalComma) {
    std::string dir = testing::TempDir() + "quorvel-locale-XXXXXX";
    // mkdtemp writes the final name into the string itself.
    ASSERT_TRUE(mkdtemp(dir.data()));
    std::ofstream(dir + "/letters") << "<code_set_name> ANSI_X3.4-1968\nCHARMAP\n<U002C> \\x2c\nEND CHARMAP\n";
    std::ofstream(dir + "/rules")
        << "LC_NUMERIC\ndecimal_point \"<U002C>\"\nthousands_sep \"\"\ngrouping -1\nEND LC_NUMERIC\n";
    // The result is ignored because localedef may complain about the categories left out here, and
    // -c makes it write the locale despite warnings. Whether it worked is checked by loading it.
    std::ignore = system(("cd '" + dir + "' && localedef --quiet -c -f ./letters -i ./rules ./comma").c_str());
    setenv("LOCPATH", dir.c_str(), 1);
    bool made = setlocale(LC_NUMERIC, "comma") && *localeconv()->decimal_point == ',';
    unsetenv("LOCPATH");
    // Compiling, writing, reading and printing all happen under the comma locale, so a slip in any
    // of them would show in the text.
    Document d = Document::read(eventWith("wait 2.5 if chance .25 { reply 1.5 }").json());
    std::string text = d.handlers.empty() ? "" : printed(d.handlers[0].body);
    setlocale(LC_NUMERIC, "C");
    std::filesystem::remove_all(dir);
    // Checked only after the locale is reset and the directory deleted, as a failure leaves the
    // test at once. Without this check, the test could pass under a locale with a point and prove
    // nothing.
    ASSERT_TRUE(made);
    EXPECT_EQ(text, "wait 2.5 seconds\nif chance 0.25% {\n    reply 1.5\n}\n");
}
