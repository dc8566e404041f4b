// What the canvas shows, and what clicks do on it, on the palette and on the toolbars.
#include "base/text.h"
#include "plugins/canvas/edits.h"
#include "plugins/canvas/sentences.h"
#include "plugins/maker/kinds.h"
#include "plugins/maker/on_canvas.h"
#include "plugins/program/editor/blocks.h"
#include "plugins/program/editor/operands.h"

using MakerCanvas = OnCanvas;

// Returns a block's sentence: words as they are; fields as [text], with a sign for a name ($), a list (#), a setting
// (@) or a number (=).
static std::string sentence(const PlNode& node) {
    // The index is the segment's kind, so the order must match its values: 0 is plain text without
    // brackets, 2 a setting, 3 a name, 4 a number and 6 a list. Kinds 1 and 5 get a bracket
    // without a sign.
    constexpr const char* OPENING[] = {"", "[", "[@", "[$", "[=", "[", "[#"};
    std::string text;
    for (const PlSeg& seg : plSegs(node))
        text += (text.empty() ? "" : " ") + (seg.kind ? OPENING[seg.kind] + U(plSegText(seg)) + "]" : U(seg.text));
    return text;
}

// All the cases are compiled together as the body of one command, and case i is compared with
// block i. A new case must therefore make exactly one block at the top level, and a setting that
// it uses must be declared in front of the command.
TEST_F(MakerCanvas, BlocksReadAsSentences) {
    const std::pair<std::string, std::string> cases[] = {
        {"send \"\"", "Send [(empty)] to this channel"},
        {"send to log user", "Send [$user] to [@Log]"},
        {"reply \"two\\nlines\"", "Reply [two lines]"},
        {"reply \"" + std::string(60, 'a') + "\"", "Reply [" + std::string(32, 'a') + "…]"},
        {"reply \"{var.a}{var.b}\"", "Reply [{var.a}{var.b}]"},
        {"reply \"{set.gone}\"", "Reply [@(gone?)]"},
        {"wait 1 seconds", "Wait [=1 second]"},
        {"wait 90 seconds", "Wait [=90 seconds]"},
        {"wait 3600 seconds", "Wait [=60 minutes]"},
        {"x -= 2", "Change [$x] by − [=2]"},
        {"x = y % 2", "Set [$x] to [$y] % [=2]"},
        {"x = names.get(1)", "Set [$x] to item [=1] of [#names]"},
        {"role add colours named arg1", "Give the role named [$arg1] from [@Colours]"},
        {"role remove colours", "Take away every role in [@Colours]"},
        {"if cooldown 7200 seconds {\n}", "If they didn't use it in the last [=2 hours]"},
        {"if x >= 1 and not x == 5 {\n}", "If [$x] ≥ [=1] and not [$x] is [=5]"},
        {"while x < 1 and (x > 2 or x != 3) {\n}", "Repeat while [$x] < [=1] and ( [$x] > [=2] or [$x] is not [=3] )"},
    };
    std::string code = "setting channel log \"Log\"\nsetting roles colours \"Colours\"\non command go {\n";
    for (const auto& [line, expected] : cases) code += line + "\n";
    open(code + "}\non every 1440 minutes {\n}\n");
    ASSERT_EQ(g_ped.handlers.size(), 2u);
    for (size_t i = 0; i < std::size(cases); i++) EXPECT_EQ(sentence(g_ped.handlers[0].body.at(i)), cases[i].second);
    EXPECT_EQ(plEventLabel(g_ped.handlers[0]), L"When someone uses /go");
    // 1440 minutes are 24 times 60, so the label switches to the larger unit, as 3600 seconds
    // above become 60 minutes.
    EXPECT_EQ(plEventLabel(g_ped.handlers[1]), L"Every 24 hours");
    for (const PlSeg& seg : plSegs(g_ped.handlers[0].body.back()))
        EXPECT_EQ(seg.field, -1) << "the panel has no rows for a nested condition";
}

// Writes 77 into the operand behind each field and looks for it in the sentence, which fails if a
// field leads to an operand that another segment shows.
TEST_F(MakerCanvas, EachFieldLeadsToTheOperandThatItShows) {
    open(FOUR);
    for (const PlKind& kind : PL_KINDS) {
        PlNode node = plNew(kind.key, "command");
        // The If gets a condition with two parts, so that fields beyond the first comparison are
        // covered too.
        if (node.kind == "if") node.cond = {"or", "", "", "", {{"gt", "", "", "", {}}, {"between", "", "", "", {}}}};
        std::vector<PlSeg> segs = plSegs(node);
        EXPECT_FALSE(segs.empty()) << kind.key;
        for (size_t i = 0; i < segs.size(); i++) {
            if (segs[i].field < 0) continue;
            // Each field starts from a fresh copy, or the 77 of an earlier field could satisfy the
            // search for this one.
            PlNode changed = node;
            std::string* operand = plOperandIn(changed, segs[i].field);
            ASSERT_TRUE(operand) << kind.key;
            *operand = "77";
            EXPECT_NE(sentence(changed).find("77"), std::string::npos) << kind.key;
            // With another number of segments, index i no longer means the same field, so the
            // search through the whole sentence has to do.
            if (plSegs(changed).size() != segs.size()) continue; // "Change x by" became "Set 77 to"
            EXPECT_NE(plSegs(changed)[i].text.find(L"77"), std::wstring::npos) << kind.key << ", segment " << i;
        }
    }
}

TEST_F(MakerCanvas, BlocksHaveTheirExpectedPositions) {
    open("# Why\non join {\n if x > 1 {\n send 1\n } else {\n }\n repeat 2 {\n }\n stop\n}");
    std::vector<std::tuple<PlPath, bool, int, int>> rows;
    // The event's row lies 18 below the origin here, so taking 18 off lets the expected numbers
    // start at 0.
    for (const PlRowInfo& r : g_plRows) rows.push_back({r.path, r.otherwise, r.x - g_plOrg.x, r.y - g_plOrg.y - 18});
    // A path alternates between a block's index and a branch, 0 for the body and 1 for Otherwise.
    // The send {0, 0, 0, 0, 0} is 42 below its If (64 + 42 = 106) and 18 to the right; the
    // Otherwise row follows another 42 lower, at 148.
    const decltype(rows) expected = {{{0}, false, 0, 0},         {{0, 0, 0}, false, 0, 64},
                                     {{0, 0, 0}, true, 0, 148},  {{0, 0, 0, 0, 0}, false, 18, 106},
                                     {{0, 0, 1}, false, 0, 234}, {{0, 0, 2}, false, 0, 328}};
    EXPECT_EQ(rows, expected);
}

TEST_F(MakerCanvas, AnEventWithoutAPositionGoesBelowThoseWithOne) {
    open(std::string(FOUR) + "on leave {\n}\n");
    // Only the first event gets a position. The second has to be placed by the layout, which runs
    // in the next frame.
    plSetPlace(g_ped.handlers[0], {0, 100});
    frame();
    EXPECT_GT(g_plStacks[1].box.top, g_plStacks[0].box.bottom);
}

TEST_F(MakerCanvas, AStackThatGrowsPushesThoseBelowItDown) {
    open("on join {\n send 1\n}\non leave {\n}\non command beside {\n}\n");
    plSetPlace(g_ped.handlers[0], {0, 20});
    plSetPlace(g_ped.handlers[1], {0, 150});
    // The third stack is level with the second but 400 to the right, so growth of the first must
    // not move it.
    plSetPlace(g_ped.handlers[2], {400, 150});
    frame();
    const int before = g_plStacks[1].y, beside = g_plStacks[2].y;
    plSelect({0, 0, 0});
    for (int i = 0; i < 3; i++) plDuplicate();
    frame();
    EXPECT_GT(g_plStacks[1].box.top, g_plStacks[0].box.bottom);
    EXPECT_EQ(g_plStacks[2].y, beside);
    for (int i = 0; i < 3; i++) plRemove();
    frame();
    // A push lasts only as long as it is needed: once the first stack has shrunk, the second is
    // back at its former y.
    EXPECT_EQ(g_plStacks[1].y, before) << "there is room again";
}

TEST_F(MakerCanvas, ClicksSelectABlockAndFocusItsOperand) {
    open("on join {\n send \"Hi\"\n if x > 1 {\n } else {\n }\n}");
    // The focus counts while it is still requested in focusField as well as when the field's
    // window already has it.
    auto asked = [](int slot) { return g_ped.focusField == slot || GetFocus() == g_f[slot].hwnd; };
    click("Send", g_plView);
    EXPECT_EQ(g_ped.selPath, (PlPath{0, 0, 0}));
    EXPECT_FALSE(asked(FIELD_OPERAND_LONG));
    // The first click on the text of a block only selects it; a second one on the selected block
    // asks for its operand.
    click("Send", g_plView);
    EXPECT_TRUE(asked(FIELD_OPERAND_LONG));

    // With the Test panel open, the click on the operand must also bring back the Edit panel. On
    // an operand one click is enough, even though another block was selected.
    g_ped.panel = PL_PANEL_TEST;
    click("1", g_plView);
    EXPECT_EQ(g_ped.selPath, (PlPath{0, 0, 1}));
    EXPECT_EQ(g_ped.panel, PL_PANEL_EDIT);
    EXPECT_TRUE(asked(plCondSlotB(0)));

    click("Otherwise", g_plView);
    EXPECT_TRUE(g_ped.selElse);
    click(freeGround());
    EXPECT_TRUE(g_ped.selPath.empty());

    // A row is 42 high, so 47 below the top of the Otherwise row is just inside its empty branch.
    // The button for adding a block appears there only under the pointer.
    POINT mouth{row({0, 0, 1}, true).x + 60, row({0, 0, 1}, true).y + 47};
    EXPECT_FALSE(shows("+ Add a block"));
    move(mouth);
    EXPECT_TRUE(shows("+ Add a block"));
    click(mouth);
    type("leave the l\n");
    EXPECT_EQ(outline(), "on{Hi ifelse{break}}");
}

TEST_F(MakerCanvas, FoldingHidesRowsWithoutChangingThePlugin) {
    open("on join {\n repeat 2 {\n send 1\n }\n}\non leave {\n stop\n}");
    int changes = g_ped.changes;
    // The selected send is inside the event that is about to be folded. As its row disappears, the
    // selection has to move up to the event.
    plSelect({0, 0, 0, 0, 0});
    RECT title = *find("When someone joins the server", g_plView);
    click(POINT{title.right + 26, middle(title).y});
    EXPECT_TRUE(shows("• 2 blocks"));
    EXPECT_EQ(g_ped.selPath, PlPath{0});
    // Left are the folded event, the other event and its stop. Unfolded there are five rows, with
    // the repeat and its send.
    EXPECT_EQ(g_plRows.size(), 3u);

    POINT foldAll{g_plAddBtn.right + 63, middle(g_plAddBtn).y};
    // One event is still open, so the first click folds that one too; the second click then opens
    // both.
    click(foldAll);
    EXPECT_TRUE(find("• 1 block"));
    click(foldAll);
    EXPECT_EQ(g_plRows.size(), 5u);
    EXPECT_EQ(g_ped.changes, changes);
}

TEST_F(MakerCanvas, PanningKeepsBlocksInViewAndFollowsTheSelection) {
    std::string code = "on join {\n";
    for (int i = 0; i < 60; i++) code += "send \"m" + std::to_string(i) + "\"\n";
    open(code + "}");
    EXPECT_EQ(g_plRows.size(), 61u);
    EXPECT_FALSE(shows("m59"));

    POINT from = freeGround();
    // A drag of seven pixels or more pans and keeps the selection. The pan grows as the blocks
    // move up, so 7 up gives 7.
    drag(from, {from.x, from.y - 7});
    EXPECT_EQ(g_ped.pan.y, 7);
    EXPECT_EQ(g_ped.selPath, PlPath{0});
    drag(from, {from.x, from.y - 6});
    EXPECT_EQ(g_ped.pan.y, 7);
    EXPECT_TRUE(g_ped.selPath.empty()) << "a drag of six pixels is a click";

    plSelect({0, 0, 59});
    frame();
    // The view scrolls just far enough for the lower edge of the block, 42 below its top, to stay
    // 40 above the edge of the view.
    EXPECT_EQ(row({0, 0, 59}).y + 42, g_plView.bottom - 40);
    click(POINT{row({0, 0, 59}).x + 20, g_plView.top - 3});
    EXPECT_EQ(g_ped.selPath, (PlPath{0, 0, 59})) << "a block under the toolbar takes no click";

    // A target far outside is limited, so that the stack can't get lost: 120 pixels of it stay in
    // view at the top and 160 at the right.
    g_ped.panTo = {-9000, 9000};
    frame();
    EXPECT_EQ(g_plStacks[0].box.bottom, g_plView.top + 120);
    EXPECT_EQ(g_plStacks[0].box.left, g_plView.right - 160);
    // The button in the lower right corner brings the blocks back to the start, 40 below the top
    // of the view.
    click(POINT{g_plView.right - 36, g_plView.bottom - 36});
    EXPECT_EQ(g_plOrg.y, g_plView.top + 40);
}

TEST_F(MakerCanvas, ThePaletteInsertsByClickAndBySearch) {
    open("");
    EXPECT_TRUE(find("Start with an event"));
    // Capitals make no difference to the search, and headings without a match, such as Events,
    // disappear.
    fill(FIELD_PALETTE_SEARCH, "GIVE");
    EXPECT_TRUE(find("Give a role", g_plPal));
    EXPECT_FALSE(find("Events", g_plPal));
    key(VK_RETURN);
    EXPECT_EQ(outline(), "") << "only an event can be the first";
    fill(FIELD_PALETTE_SEARCH, "xyzzy");
    EXPECT_TRUE(shows("No block matches that."));
    fill(FIELD_PALETTE_SEARCH, "joins");
    key(VK_RETURN);
    EXPECT_EQ(fstr(FIELD_PALETTE_SEARCH), "");
    click("Send a message", g_plPal);
    EXPECT_EQ(outline(), "on{Welcome {mention}!}");
}

TEST_F(MakerCanvas, TheStatusBarCountsAndLeadsToTheProblem) {
    open("on command go {\n repeat 2 {\n send 1\n }\n}\nfunction f {\n stop\n}");
    // The repeat, the send and the stop make three blocks; events are not among them. The function
    // counts as an event but not as a command.
    EXPECT_TRUE(find("3 / 600 blocks   •   2 / 40 events   •   1 / 20 commands"));
    EXPECT_TRUE(find("Checking…"));
    g_ped.checked = true;
    frame();
    EXPECT_TRUE(find("No problems"));

    g_ped.checkErr = "Not here.";
    g_ped.errPath = {0, 0, 0, 0, 0};
    // The block with the error is inside a folded event, and the wrong panel is open. One click on
    // the message has to undo both and select the block.
    g_ped.folded = {0};
    g_ped.panel = PL_PANEL_TEST;
    frame();
    click("Not here.   (click to see it)");
    EXPECT_EQ(g_ped.selPath, g_ped.errPath);
    EXPECT_EQ(g_ped.panel, PL_PANEL_EDIT);
    EXPECT_TRUE(find("Not here.", g_plView)) << "the bubble beside the block";
}
