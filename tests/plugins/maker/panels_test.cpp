// The Variables panel, the Test panel and "Can do".
#include "plugins/canvas/lifecycle.h"
#include "plugins/maker/panel.h"

namespace {

// `score` is both a variable and a function. The condition, the reply, the assignment and the save
// are the variable's 4 blocks. In paths, the join is event 0, the command 1 and the function 2.
const char* const GAME = R"(setting role vip "VIP"
on join {
    send "Hi"
}
on command roll {
    if score > 3 {
        reply "You have {var.score}"
    }
    score = 2
    names = list("a, b")
    save "best" = score
    load old from "best"
    call score
}
function score {
}
)";

struct MakerPanels : MakerPanel {
    void show(const char* name) {
        open(GAME);
        tap(name);
    }
    // The height at which tapTool looks for a variable's buttons: 15 pixels under its name.
    int toolsOf(const std::string& variable) { return find(variable, panel())->bottom + 15; }
    // The result's own fields must be the first record, with the steps after it in the order in
    // which they ran.
    void answer(Rec fields, std::vector<Rec> steps = {}) {
        steps.insert(steps.begin(), std::move(fields));
        receive("pl_tested", std::move(steps));
        frame();
    }
};

} // namespace

TEST_F(MakerPanels, VariablesShowTheirUsesAndTheValuesOfTheLastTest) {
    show("Variables");
    EXPECT_TRUE(has("4 blocks")); // the call of the function with the same name does not count
    EXPECT_FALSE(has("(not set in this test)"));
    // `score` is set but empty, `old` is missing and so counts as not set, and the value of
    // `names` is shown as a list of two items.
    answer({{"vars", R"({"score":"","names":"\u001ered, green"})"},
            {"fills", R"({"user.name":"ada"})"},
            {"data", R"({"best":7})"}});
    for (const char* text : {"= (empty)", "(not set in this test)", "1 block • 2 items", "[red, green]", "ada"})
        EXPECT_TRUE(has(text)) << text;
    // Goes far beyond the end, because the stored data is at the bottom of the panel.
    g_scroll[SCROLL_PANEL] = g_scrollTo[SCROLL_PANEL] = 10000;
    frame();
    EXPECT_TRUE(has("best") && has("7"));
}

TEST_F(MakerPanels, VariablesCanBeFoundCreatedRenamedAndUsed) {
    show("Variables");
    tapTool("Show the first block that uses it", toolsOf("score"));
    // The reply inside the `if`: event 1, body, block 0, body, block 0. It stays selected, so
    // block() reads its text after the renaming.
    EXPECT_EQ(g_ped.selPath, (PlPath{1, 0, 0, 0, 0}));
    tapTool("Rename it everywhere", toolsOf("score"));
    type("points\n");
    EXPECT_EQ(gv(block(), "text"), "You have {var.points}");

    tap("Make a list");
    type("guests");
    tap("OK");
    for (const auto& [name, adds] : {std::pair{"points", "Change points by 1"},
                                     {"points", "Set points to ..."},
                                     {"names", "Add ... to names"},
                                     {"names", "For each item in names"}}) {
        // Adding a block selects it and leaves this panel, so each round has to come back. Each
        // new block goes after the one before, which gives the order expected below.
        tap("Variables");
        tapTool("Add \"" + std::string(adds) + "\"", toolsOf(name));
    }
    const char* const ADDED = R"(
        guests = list()
        points += 1
        points = 0
        names.add(arg1)
        for each item in names {
        })";
    EXPECT_NE(program().find(ADDED), std::string::npos) << program();
    tap("Variables");
    // The 4 old uses, now under the new name, plus the change and the assignment just added.
    EXPECT_TRUE(has("6 blocks"));
}

TEST_F(MakerPanels, AFillInGoesIntoTheLastFieldOfTheSelectedBlockOrToTheClipboard) {
    open(GAME);
    select({0, 0, 0});
    fill(FIELD_OPERAND_LONG, "Score: ");
    // The word "Variables" may also appear further down, so the click is limited to the strip with
    // the tabs.
    click("Variables", {panel().left, 0, g_W, panel().top + 48});
    tap("score");
    tap("{user}");
    EXPECT_EQ(gv(block(), "text"), "Score: {var.score}{user}");
    EXPECT_FALSE(toasted("Copied"));

    const std::string before = program();
    for (const PlPath& other : {PlPath{0}, PlPath{1, 0, 0, 0, 0}, PlPath{1, 0, 1}}) { // two of them have the same field
        select(other);
        g_toasts.clear();
        tap("score");
        // These blocks were selected but none of their fields was used, so the text goes to the
        // clipboard, and the field remembered from the first block must not change unseen.
        EXPECT_TRUE(toasted("Copied") && toasted("{var.score}"));
        EXPECT_EQ(program(), before);
    }
    // Back at the first block its remembered field counts again, and the text is added at its end.
    select({0, 0, 0});
    tap("{user}");
    EXPECT_EQ(gv(block(), "text"), "Score: {var.score}{user}{user}");

    key('D', CTRL);
    select({0, 0, 0});
    key(VK_DELETE); // the copy takes its place
    tap("{user}");
    // The copy now has the path of the deleted block but was never edited itself. The field must
    // be remembered for the block and not for its place, so the text stays the same.
    EXPECT_EQ(gv(block(), "text"), "Score: {var.score}{user}{user}");

    const RECT tabs{panel().left, 0, g_W, panel().top + 48};
    click("Edit", tabs);
    fill(FIELD_OPERAND_LONG, "The copy");
    click("Variables", tabs);
    key('Z', CTRL);
    // The first undo takes back the text of the copy and the second the deletion. The field last
    // used was the copy's, so the block now at this path must stay unchanged.
    key('Z', CTRL); // the deleted block is back in its place
    const std::string undone = program();
    tap("{user}");
    EXPECT_EQ(program(), undone);
}

TEST_F(MakerPanels, EachPanelStartsAtItsTop) {
    resize(940, 640);
    const std::function<void()> waysOn[] = {
        [this] { plShowStartScreen(), frame(), click("Open the guide"); },
        [this] { key(VK_F1); },                         // the guide's list of sections
        [this] { plNav(1), plNav(1), key(VK_RETURN); }, // the Edit panel
    };
    for (const auto& goOn : waysOn) {
        show("Variables");
        plDeselect();
        g_scroll[SCROLL_PANEL] = g_scrollTo[SCROLL_PANEL] = 200;
        frame();
        // Makes sure that the panel really could scroll this far, otherwise the check for 0 would
        // prove nothing.
        ASSERT_EQ(g_scroll[SCROLL_PANEL], 200);
        goOn();
        frame();
        // The difference of the addresses is the index of the way that failed.
        EXPECT_EQ(g_scroll[SCROLL_PANEL], 0) << &goOn - waysOn;
    }
}

TEST_F(MakerPanels, ATestSendsThePanelsValuesAndItsStepsSelectTheirBlocks) {
    open(GAME);
    // The selected block is in event 1, so the panel offers a test of /roll.
    select({1, 0, 1});
    tap("Test");
    ASSERT_TRUE(has("Words after /roll  ({args})"));
    tap("\"Has role\" is not true");
    fill(FIELD_TEST_TEXT, "2 6");
    // Drops the packets sent so far, so that `asked` holds only what Return sends.
    sent();
    key(VK_RETURN);
    const std::vector<Pkt> asked = sent();
    ASSERT_EQ(asked.size(), 1u);
    // Event 1, the typed words, and 1 for the role condition that the tap has switched to true.
    EXPECT_EQ(asked[0].g("h") + "|" + asked[0].g("text") + "|" + asked[0].g("roles"), "1|2 6|1");
    EXPECT_TRUE(has("Running…"));

    answer({{"steps", "2"}, {"data", R"({"visits-7":3})"}},
           {{{"k", "t"}, {"kind", "say"}, {"text", "Says hello"}, {"at", "1/0/0/0/0"}},
            {{"k", "t"}, {"kind", "warn"}, {"text", "Long gone"}, {"at", "1/0/9"}}});
    // The step's "at" is a path, so tapping it selects the reply. The second one points to a block
    // 9 that doesn't exist, which must leave the selection alone.
    tap("Says hello");
    tap("Long gone");
    EXPECT_EQ(g_ped.selPath, (PlPath{1, 0, 0, 0, 0}));
    EXPECT_EQ(g_ped.panel, PL_PANEL_TEST);

    // Opens the list of events and then chooses another. The steps and the field for words belong
    // to /roll and disappear, while the stored test data stays until it is cleared.
    tap("When someone uses /roll");
    tap("When someone joins the server");
    EXPECT_TRUE(shows("Press Run test to see") && has("visits-7"));
    EXPECT_FALSE(has("Says hello") || g_f[FIELD_TEST_TEXT].shown);
    tap("Clear test data");
    EXPECT_FALSE(has("visits-7"));
}

TEST_F(MakerPanels, StepsShowOnlyForTheirEventAndDoNotOverlap) {
    auto steps = [](const std::string& first) {
        return std::vector<Rec>{{{"k", "t"}, {"text", first}}, {{"k", "t"}, {"text", "Second"}}};
    };
    show("Test");
    key(VK_F5);
    tap("When someone joins the server");
    tap("When someone uses /roll");
    // This answers the test of joining, but /roll is chosen by now, so neither its steps nor
    // "Running…" may show.
    answer({}, steps("Of joining"));
    EXPECT_FALSE(has("Of joining") || has("Running…"));

    const std::string wordy(150, 'w');
    answer({}, steps("Short"));
    // The same row first holds a short text and then one of 150 letters without a space. It must
    // be measured again, or "Second" would lie on top of it.
    answer({}, steps(wordy));
    EXPECT_LT(find(wordy).value().bottom, find("Second").value().top);
    const int wide = find("Second")->top - find(wordy)->top;
    resize(940, 900);
    // The narrower panel breaks the word into more lines, so the next step must move further down.
    EXPECT_GT(find("Second").value().top - find(wordy).value().top, wide);
}

TEST_F(MakerPanels, AFailedTestLeadsToItsBlock) {
    show("Test");
    answer({{"steps", "0"}});
    // A test without steps gets an explanation, because an empty list would look as if nothing had
    // run.
    EXPECT_TRUE(shows("It ran, but nothing visible happened"));
    answer({{"err", "There is no such channel."}, {"at", "0/0/0"}});
    EXPECT_TRUE(has("There is no such channel."));
    tap("Show the block");
    // An error can name its block as well, here the message in the join.
    EXPECT_EQ(g_ped.selPath, (PlPath{0, 0, 0}));

    open("");
    tap("Test");
    EXPECT_TRUE(shows("Add an event first - then you can try it here"));
}

TEST_F(MakerPanels, CanDoShowsTheResultOfTheLastCheck) {
    open(GAME);
    // "Can do" must also be reachable while the plugin is shown as code.
    g_ped.codeMode = true;
    frame();
    click("Can do");
    EXPECT_TRUE(shows("Nothing yet"));
    receive("pl_checked", {Rec{{"caps", "send,role+:vip"}}});
    frame();
    // The check names the setting by its key `vip`, and the panel shows the label that the author
    // gave it.
    EXPECT_TRUE(shows("Give people the role you pick for “VIP”"));
}
