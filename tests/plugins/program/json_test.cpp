/*
 * Checks how plugin programs are read from JSON and written to it. The value tests call the parser
 * and the string writer directly, while the form tests convert whole documents or single blocks
 * and compare the resulting text or nodes. Expected JSON is written with single quotes and
 * converted by a helper; another one wraps blocks in a join handler, so that a case needs to show
 * only the block it is about. The tests share no state.
 */
#include <gtest/gtest.h>

#include "documents.h"
#include "plugins/program/json/value.h"

// Turns each ' into ", so that the expected texts are easy to read.
static std::string json(std::string text) {
    // Replaces every apostrophe, so a text passed here can't contain a real one.
    std::ranges::replace(text, '\'', '"');
    return text;
}

static std::string withBlocks(const std::string& blocks) {
    return json("{'settings':[],'handlers':[{'on':'join','do':[" + blocks + "]}]}");
}

TEST(PluginJsonValue, ReadsScalars) {
    const std::pair<const char*, std::string> cases[] = {{R"("a\"\\\/\b\f\n\r\t\q")", "a\"\\/\b\f\n\r\tq"},
                                                         {R"("\u0041\u00e9\u20AC\ud83d\ude00")", "Aé€😀"},
                                                         {R"("\ud800x")", "\xED\xA0\x80x"},
                                                         {R"("\u00zzb")", std::string("\0b", 2)},
                                                         {" \t\r\n100", "100"},
                                                         {"0.1", "0.1"},
                                                         {"-0", "-0"},
                                                         {"123456789012", "1.23456789e+11"},
                                                         {"1e3", "1000"},
                                                         {"+4", "4"},
                                                         {"1.2.3", "1.2"},
                                                         {"-", "0"},
                                                         {"0x10", "0"},
                                                         {"true1", "1"},
                                                         {"false", ""},
                                                         {"null", ""},
                                                         {"[ ]", ""},
                                                         {"{ } and more", ""}};
    for (auto& [text, value] : cases) {
        PJ v;
        EXPECT_TRUE(pjRead(text, v)) << text;
        EXPECT_EQ(v.str(), value) << text;
    }
}

TEST(PluginJsonValue, RefusesInvalidAndTooDeepText) {
    PJ v;
    for (const char* text : {"", " ", "tru", "[1,]", "[1 2]", "[1", "{'a' 1}", "{1:2}", "{'a':1,}", "{'a':}", "{'a':1",
                             "'open", "'a\\", "'\\u12'", "\v1"})
        EXPECT_FALSE(pjRead(json(text), v)) << text;
    // Sixty nested arrays are the limit; the number inside them doesn't count as a level.
    EXPECT_TRUE(pjRead(repeated("[", 60) + "1" + repeated("]", 60), v));
    EXPECT_FALSE(pjRead(repeated("[", 61) + "1" + repeated("]", 61), v));
}

TEST(PluginJsonValue, KeepsTheOrderAndFindsTheFirstMemberOfAName) {
    PJ v;
    ASSERT_TRUE(pjRead(json("{ 'b' : [ 1 , 'x' ] , 'a':1, 'a':2 }"), v));
    ASSERT_EQ(v.members.size(), 3u);
    EXPECT_EQ(v.members[0].first, "b");
    EXPECT_EQ(v["b"].items.at(1).text, "x");
    EXPECT_EQ(v["a"].number, 1);
    // "b" is an array without named members. A failed lookup gives a Null value that can be
    // searched again, so chains need no checks.
    EXPECT_EQ(v["b"]["a"]["c"].kind, PJ::Null);
    EXPECT_EQ(pjStr("\"\\\n\t\x1f/\x7fé"), "\"\\\"\\\\\\n\\u0009\\u001f/\x7fé\"");
}

TEST(PluginJsonForm, WritesTheWholeDocumentAndReadsItBack) {
    Document d;
    EXPECT_EQ(d.json(), json("{'settings':[],'handlers':[]}"));
    d.settings = {{"log", "channel", "Log", ""}, {"teams", "roles", "Teams", "Any"}};
    // Arguments that don't belong to the event are left out, as is __line. Positions are limited,
    // so 1e9 becomes 100000. An x without y gets y 0, but the function's y without x is dropped.
    // Two minutes are raised to the minimum of five.
    d.handlers = {{"on", {{"on", "command"}, {"note", "n"}, {"x", "1e9"}, {"__line", "3"}}},
                  {"on", {{"on", "function"}, {"name", "f"}, {"desc", "no"}, {"y", "4"}}},
                  {"on", {{"on", "message"}, {"ch", "log"}, {"emoji", "no"}}},
                  {"on", {{"on", "reaction"}, {"emoji", "👍"}, {"ch", "no"}}},
                  {"on", {{"on", "every"}, {"minutes", "2"}}}};
    d.drafts = {{"stack", {{"y", "-7"}}, {{"stop"}}}};
    std::string text = json("{'settings':[{'key':'log','type':'channel','label':'Log'},"
                            "{'key':'teams','type':'roles','label':'Teams','hint':'Any'}],'handlers':["
                            "{'on':'command','name':'','desc':'','note':'n','x':100000,'y':0,'do':[]},"
                            "{'on':'function','name':'f','do':[]},{'on':'message','ch':{'set':'log'},'do':[]},"
                            "{'on':'reaction','emoji':'👍','do':[]},{'on':'every','minutes':5,'do':[]}],"
                            "'drafts':[{'x':0,'y':-7,'do':[{'do':'stop'}]}]}");
    EXPECT_EQ(d.json(), text);
    EXPECT_EQ(Document::read(text).json(), text);
    // A stack without blocks doesn't survive the way through JSON.
    d.drafts.push_back({"stack"});
    EXPECT_EQ(Document::read(d.json()).json(), text);
}

// The compiler never creates such blocks, but the block editor does.
TEST(PluginJsonForm, FillsInMissingOperandsOfUnfinishedBlocks) {
    auto when = [](PlCond cond) { return PlNode{.kind = "while", .cond = std::move(cond)}; };
    // Incomplete conditions still give valid JSON: an empty "and" becomes 1 equals 1, which is
    // true, and an "or" with a single member becomes that member.
    auto loop = [](std::string cond) { return "{'do':'while','cond':{'is':" + cond + "},'body':[]}"; };
    auto wait = [](const char* seconds) { return PlNode{"wait", {{"seconds", seconds}}}; };
    // Numbers are moved into their range and replaced by a default if they aren't numbers: a wait
    // of 0.5 becomes 1, 1e999 becomes 3600 and nan becomes 5. An unknown kind keeps nothing but
    // its name. "els" is left out here because the else branch has a block.
    const std::pair<PlNode, std::string> cases[] = {
        {{"send"}, "{'do':'send','to':'here','text':''}"},
        {{"role", {{"role", "r"}, {"name", "n"}}}, "{'do':'role','op':'add','role':{'set':'r'}}"},
        {{"role", {{"op", "clear"}, {"name", "n"}}}, "{'do':'role','op':'clear','roles':{'set':''}}"},
        {{"math"}, "{'do':'math','name':'','op':'+','a':'','b':''}"},
        {{"text"}, "{'do':'text','name':'','op':'upper','a':'','b':'','c':''}"},
        {{"list"}, "{'do':'list','name':'','op':'add','a':'','b':''}"},
        {{"dance", {{"name", "n"}}, {{"stop"}}}, "{'do':'dance'}"},
        {{"repeat", {{"times", "{var.n}"}}}, "{'do':'repeat','times':3,'body':[]}"},
        {wait("0.5"), "{'do':'wait','seconds':1}"},
        {wait("-5"), "{'do':'wait','seconds':1}"},
        {wait("1e999"), "{'do':'wait','seconds':3600}"},
        {wait("2.25"), "{'do':'wait','seconds':2.25}"},
        {wait("0x1F"), "{'do':'wait','seconds':31}"},
        {wait("+7"), "{'do':'wait','seconds':7}"},
        {wait("nan"), "{'do':'wait','seconds':5}"},
        {{"if", {{"els", "1"}}, {}, {{"stop"}}},
         "{'do':'if','cond':{'is':'contains','a':'','b':''},'then':[],'else':[{'do':'stop'}]}"},
        {when({"and"}), loop("'equals','a':'1','b':'1'")},
        {when({"not"}), loop("'not','c':{'is':'empty','a':''}")},
        {when({.op = "or", .kids = {{"chance"}}}), loop("'chance','pct':50")},
        {when({"chance", "150"}), loop("'chance','pct':100")},
        {when({"cooldown", "", "x"}), loop("'cooldown','seconds':30,'per':'user'")},
    };
    for (auto& [block, expected] : cases)
        EXPECT_EQ(plCodeJsonOf({}, {{"on", {{"on", "join"}}, {block}}}), withBlocks(expected));
}

TEST(PluginJsonForm, ReadsWhatItCanOfUnknownJson) {
    auto first = [](const char* block) { return Document::read(withBlocks(block)).handlers.at(0).body.at(0); };
    EXPECT_EQ(first("{'do':'send','to':'anywhere','text':5}"), (PlNode{"send", {{"to", "here"}, {"text", "5"}}}));
    EXPECT_EQ(first("{'do':'dance','name':'n','key':null,'text':'t'}"), (PlNode{"dance", {{"name", "n"}}}));
    EXPECT_EQ(first("{'do':'role','roles':1,'role':{'set':'r'}}"),
              (PlNode{"role", {{"op", ""}, {"role", "r"}, {"name", ""}}}));
    // The inner "and" merges into the outer one, giving three members: the comparison with "x",
    // the "or" with both sides filled in, and a default for the missing outer "b".
    PlCond flat = first("{'do':'if','cond':{'is':'and','a':{'is':'and','a':{'a':'x'},'b':{'is':'or'}}}}").cond;
    EXPECT_EQ(plCondText(flat), R"("x" contains "" and ("" contains "" or "" contains "") and "" contains "")");
    EXPECT_EQ(Document::read(json("{'settings':[7],'handlers':{}}")).settings, std::vector<PlSet>(1));

    for (auto [text, isJson] : {std::pair{"[]", true}, {"{}", true}, {"{'settings':[{}],'handlers':[{", false}}) {
        // The document starts with content in all three lists, which must be gone afterwards even
        // if the text is cut off and refused.
        Document d{{{"k"}}, {{"on"}}, {{"stack"}}};
        EXPECT_EQ(plFromJson(json(text), d.settings, d.handlers, d.drafts), isJson);
        EXPECT_EQ(d.json(), Document().json());
    }
}

TEST(PluginJsonForm, TheLongestConditionInTheDeepestBlockCanBeReadAgain) {
    for (std::string cond :
         {repeated("message contains \"x\" or ", 499) + "a == 1", repeated("not ", 499) + "a == 1"}) {
        // 499 repeats and the final comparison make the condition. The eleven braces close ten ifs
        // and the event.
        Document d = Document::compiled("on message {" + repeated("if " + cond + " {", 10) + repeated("}", 11));
        ASSERT_EQ(d.err, "");
        // Compared as a bool, so that a failure doesn't print both huge texts.
        EXPECT_TRUE(Document::read(d.json()).text() == d.text());
    }
}
