// The guide: finding a section, and its examples.
#include "plugins/maker/maker.h"

#include "base/text.h"
#include "plugins/canvas/codebox.h"
#include "plugins/canvas/selection.h"
#include "plugins/maker/examples.h"
#include "plugins/maker/guide.h"
#include "plugins/maker/kinds.h"
#include "plugins/program/editor/limits.h"
#include "plugins/program/editor/settings.h"
#include "service/plugin_program.h"

namespace {

// Adds one shortcut to the shared fixture. example() gives the code of the first item in a
// section, so a test can name a section by its PL_GUIDE_ constant. It reads items[0] directly, so
// the section must have at least one item.
struct MakerGuide : Maker {
    static const char* example(int section) { return plGuide()[section].items[0].code; }
};

} // namespace

// Every item of every section goes through three stages: it is added to an emptied plugin and
// printed back, the resulting JSON is checked, and each of its handlers is run once.
TEST_F(MakerGuide, EveryExampleIsPreservedPassesTheCheckAndRuns) {
    for (const PlGuideSec& section : plGuide())
        for (const PlGuideItem& item : section.items) {
            plReset();
            plAddExample(item.code);
            // The printed form must equal the guide's text plus a final newline, so an example has
            // to be written with exactly the spacing and indentation that program() produces.
            EXPECT_EQ(program(), item.code + std::string("\n")) << U(item.title);
            const standin::Program checked = standin::checkProgram(plJson());
            EXPECT_EQ(checked.problem.text, "") << U(item.title);
            // The Occasion is itself the loop counter. Its fills are replaced at the start of each
            // pass, so no value of one handler reaches the next.
            for (standin::Occasion run{.test = true}; run.handler < int(g_ped.handlers.size()); run.handler++) {
                run.fills = standin::fillsOf(checked.handlers()[size_t(run.handler)], "3 20");
                // A fresh memory for each run keeps a handler from depending on what an earlier
                // one saved.
                standin::Memory memory;
                // Set after fillsOf, which would otherwise overwrite it. The fixed hour keeps the
                // outcome the same at any time of day.
                run.fills["hour"] = "14";
                const standin::Outcome outcome = standin::runProgram(checked, run, memory);
                EXPECT_EQ(outcome.problem.text, "") << U(item.title);
                // Only a command has to produce an act. Handlers of other events may end without
                // one, as long as they report no problem.
                const bool answers =
                    gv(g_ped.handlers[size_t(run.handler)], "on") != "command" || !outcome.acts.empty();
                EXPECT_TRUE(answers) << U(item.title);
            }
        }
}

TEST_F(MakerGuide, AnExampleStartsAPlugin) {
    click("Open the guide");
    picture("guide-start");
    click("Start a plugin from this", {0, 0, 1400, 560});
    EXPECT_EQ(g_ped.name, "My plugin");
    EXPECT_EQ(g_ped.tab, PL_TAB_BUILD);
    // The whole program is compared, so nothing but the example may be in the new plugin.
    EXPECT_EQ(program(), "on command hello \"Says hello\" {\n    reply \"Hello {mention}!\"\n}\n");
}

// The same four examples are added in block mode and in code mode, and both must end with the same
// program.
TEST_F(MakerGuide, AddedExamplesGetUnusedNamesAsBlocksAndAsCode) {
    std::string asBlocks;
    for (bool code : {false, true}) {
        open("setting role notify \"Mine\"\non command win {\n}");
        plSetMode(code);
        // Even with the cursor in an event, the examples must be added as handlers of their own
        // after it.
        if (code) plCodeShowLine(4); // inside the event
        for (int section : {PL_GUIDE_FUNCTIONS, PL_GUIDE_FUNCTIONS, PL_GUIDE_ROLES, PL_GUIDE_SETTINGS})
            plAddExample(example(section));
        std::string names;
        for (const PlNode& handler : g_ped.handlers) {
            names += gv(handler, "name") + " ";
            if (!handler.body.empty() && handler.body.back().kind == "call")
                names += "(" + gv(handler.body.back(), "name") + ") ";
        }
        // The command win exists already, so the example's own win becomes win2. On the second
        // adding, show, points and win become show2, points2 and win3, and their calls follow to
        // show2. The command notify keeps its name although a setting is called that too.
        EXPECT_EQ(names, "win show points (show) win2 (show) show2 points2 (show2) win3 (show2) notify motto ");
        ASSERT_EQ(g_ped.settings.size(), 5u);
        EXPECT_EQ(g_ped.settings[0].label, "Mine");
        if (!code) asBlocks = program();
        // In the first pass this compares the program with itself; the second pass compares code
        // mode with block mode.
        EXPECT_EQ(program(), asBlocks);
    }
}

// The names lobby, teams and motto are taken by settings of the wrong kind, so the examples must
// bring their own settings with a 2 at the end.
TEST_F(MakerGuide, AnExampleDoesNotUseASettingOfAnotherKind) {
    for (bool code : {false, true}) {
        open("setting text lobby \"A\"\nsetting role teams \"B\"\nsetting channel motto \"C\"\non join {\n}");
        plSetMode(code);
        const char* welcome = plGuide()[PL_GUIDE_START].items[1].code;
        for (const char* added :
             {welcome, welcome, plGuide()[PL_GUIDE_ROLES].items[1].code, example(PL_GUIDE_SETTINGS)})
            plAddExample(added);
        EXPECT_EQ(g_ped.codeErr + standin::checkProgram(plJson()).problem.text, "");
        // The new name must reach each kind of use: a channel, a role block, a condition and a
        // fill-in inside text.
        for (const char* use : {"send to lobby2", "role clear teams2", "has role teams2", "{set.motto2}"})
            EXPECT_NE(program().find(use), std::string::npos) << use;
        // The welcome example was added twice. The second time lobby2 is there with the right kind
        // and is used again, so no lobby3 appears.
        EXPECT_FALSE(plSettingOf(g_ped.settings, "lobby3"));
    }
}

// An example is added whole or not at all. There is room for one more setting and one more event,
// but each example needs more than that.
TEST_F(MakerGuide, AnExampleThatDoesNotFitAddsNothing) {
    open("on join {\n}");
    while (g_ped.settings.size() < PL_MAX_SETTINGS - 1) plAddSetting(plNewSetting("text"));
    // The explicit copy means that the fill value does not refer to an element of the vector being
    // resized.
    g_ped.handlers.resize(PL_MAX_EVENTS - 1, PlNode(g_ped.handlers[0]));
    const std::string before = program();
    plAddExample(example(PL_GUIDE_FUNCTIONS));
    EXPECT_TRUE(toasted("40 events and functions at most."));
    plAddExample(example(PL_GUIDE_SETTINGS));
    EXPECT_TRUE(toasted("16 settings at most."));
    EXPECT_FALSE(toasted("Added to your plugin"));
    EXPECT_EQ(program(), before);
}

TEST_F(MakerGuide, SearchingAndF1OpenSections) {
    open("on command hi {\n    for each n in names {\n    }\n}");
    plSelect({0, PL_BODY, 0});
    key(VK_RETURN); // F1 and Ctrl+E work from a text field, too
    // The first Ctrl+E goes to code and the second comes back to blocks.
    for (bool code : {true, false}) {
        key('E', CTRL);
        EXPECT_EQ(g_ped.codeMode, code);
    }
    plSelect({0, PL_BODY, 0});
    key(VK_RETURN);
    // F1 opens the section that belongs to the selected block, here the one on lists.
    key(VK_F1);
    EXPECT_TRUE(shows("A list holds several items"));
    click("Make a list (list() is an empty one)");
    EXPECT_TRUE(toasted("names = list(\"a, b\")"));

    g_scroll[SCROLL_SETTINGS] = g_scrollTo[SCROLL_SETTINGS] = 300;
    // Capitals and the space at the end must not matter to the search.
    fill(FIELD_GUIDE_SEARCH, "REPEAT ");
    EXPECT_TRUE(shows("Three times in a row"));
    EXPECT_FALSE(shows("The second word"));
    picture("guide-search");
    fill(FIELD_GUIDE_SEARCH, "Zebra");
    EXPECT_TRUE(shows("Nothing in the guide matches “Zebra”."));
    fill(FIELD_GUIDE_SEARCH, "terms of service");
    click("Open section");
    // A plain index, so it has to change when a section is put in before this one. Opening a
    // result also empties the search box.
    EXPECT_EQ(g_ped.guideAt, 19);
    EXPECT_EQ(fstr(FIELD_GUIDE_SEARCH), "");
    EXPECT_FALSE(shows("Next: "));
    click("←  All blocks");
    EXPECT_TRUE(shows("When someone joins - Runs when someone joins the server."));
}

TEST_F(MakerGuide, EverySectionCanBeReachedInTheSmallestWindow) {
    open("on join {\n}");
    resize(940, 640);
    for (int i = 0; i < int(plGuide().size()); i++) {
        plOpenGuide(i);
        frame();
        // The title must be found in this strip at the left, so opening a section has to bring its
        // entry into view, however far down it is.
        EXPECT_TRUE(find(U(plGuide()[i].title), {0, 140, 250, 608})) << i;
        if (i == PL_GUIDE_LISTS || i == PL_GUIDE_START || i == PL_GUIDE_ALL_BLOCKS)
            picture("guide-small-" + std::to_string(i));
    }
}

TEST_F(MakerGuide, SectionsAreShownInEveryTheme) {
    open("on join {\n}");
    // One counter picks the theme and numbers the picture, so each section is drawn in a different
    // theme.
    int number = 0;
    for (int section : {PL_GUIDE_CONDITIONS, PL_GUIDE_CANVAS, PL_GUIDE_SETTINGS}) {
        plOpenGuide(section);
        theme(number);
        EXPECT_TRUE(shows(U(plGuide()[section].rows[0].b)));
        picture("guide-theme-" + std::to_string(number++));
    }
}
