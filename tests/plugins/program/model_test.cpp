/*
 * Checks how nodes are found by path in a plugin's tree, and how the names used in it are
 * collected. Handlers and drafts, the loose stacks beside them, are separate lists, and the
 * functions tested here search both where they are given both. The trees are either built by hand
 * or compiled from text, and the results are compared in order, because the first name found also
 * serves as a default.
 */
#include <gtest/gtest.h>

#include "documents.h"
#include "plugins/program/model/names.h"

using Names = std::vector<std::string>;

TEST(PluginModel, APathFindsOneNodeOrNone) {
    std::vector<PlNode> handlers{{"on", {}, {{"stop"}, {"if", {}, {{"then"}}, {{"otherwise"}}}}}, {"second"}};
    std::vector<PlNode> drafts{{"stack", {}, {{"loose"}}}};
    // A path alternates between an index and a choice of list: 0 is a node's first list and -7 its
    // second. {0, 0, 1, -7, 0} is handler 0, its body, block 1, the second list, block 0. A path
    // that ends with the choice gives the owner of the list, so {0, 0} is "on". Drafts start at
    // 10000.
    const std::pair<std::vector<int>, const char*> cases[] = {{{0}, "on"},
                                                              {{1}, "second"},
                                                              {{0, 0}, "on"},
                                                              {{0, 0, 1}, "if"},
                                                              {{0, 0, 1, 0, 0}, "then"},
                                                              {{0, 0, 1, -7, 0}, "otherwise"},
                                                              {{}, ""},
                                                              {{10000}, "stack"},
                                                              {{10000, 0, 0}, "loose"},
                                                              {{-1}, ""},
                                                              {{0, 0, -1}, ""},
                                                              {{0, 0, 2, 0, 0}, ""},
                                                              {{2}, ""},
                                                              {{9999}, ""},
                                                              {{10001}, ""}};
    for (auto& [path, kind] : cases) {
        PlNode* node = plNodeAt(handlers, drafts, path);
        // A path that leads nowhere gives null, shown here as an empty kind.
        EXPECT_EQ(node ? node->kind : "", kind) << testing::PrintToString(path);
    }
}

// "names" is assigned like a variable but also looped over, so it counts as a list and is left out
// of the variables. The draft's empty name is skipped.
TEST(PluginNames, AreListedInTheOrderOfFirstUseWithListsApart) {
    Document d = Document::compiled(R"(
        on join { names = 1  save "k" = 1  best = scores.get(1)
                  if 1 == 1 { for i = 1 to 2 { best += 1 } } else { for each n in names { add 1 to "k" } }  helper }
        function helper { load kept from "k"  t = upper(1)  list2.sort() })");
    d.drafts = {{"stack", {}, {{"add", {{"name", "loose"}}}, {"var", {{"name", ""}}}}}};
    Names vars, lists;
    plAllVars(d.handlers, d.drafts, vars, lists);
    EXPECT_EQ(vars, (Names{"best", "i", "n", "kept", "t", "loose"}));
    EXPECT_EQ(lists, (Names{"scores", "names", "list2"}));
    EXPECT_EQ(plFunctions(d.handlers), Names{"helper"});
    EXPECT_EQ(plFirstVar(d.handlers, d.drafts), "best");
    EXPECT_EQ(plFirstList(d.handlers, d.drafts), "scores");
    EXPECT_EQ(plNewListName(d.handlers, d.drafts), "list3");
    // The choice goes from names to list2 to list3 and takes the first free one. A plain variable
    // called names blocks it too.
    EXPECT_EQ(plNewListName(Document::compiled("on join { names = 1 }").handlers, {}), "list2");
    // With nothing to choose from, the defaults are count, names and names, joined here into one
    // text.
    EXPECT_EQ(plFirstVar({}, {}) + plFirstList({}, {}) + plNewListName({}, {}), "countnamesnames");
}

TEST(PluginNames, OnlyValidNamesAndBuiltInWordsAreRecognised) {
    for (std::string name : Names{"_x", "x2", std::string(24, 'a')}) EXPECT_TRUE(plIdentOk(name)) << name;
    for (std::string name : Names{"", "2fast", "my-var", "é", std::string(25, 'a')})
        EXPECT_FALSE(plIdentOk(name)) << name;
    // The two conversions must undo each other for each built-in word.
    for (const char* word : PL_BUILTINS) EXPECT_EQ(plTemplateWord(plBuiltinTemplate(word)), word);
    for (const char* word : {"User", "arg10", ""}) EXPECT_EQ(plBuiltinTemplate(word), "");
    for (const char* text : {"{username}", "{user} ", "user", "{}", "{", ""}) EXPECT_EQ(plTemplateWord(text), "");
    EXPECT_EQ(plBuiltinTemplate("serverid"), "{server.id}");
}
