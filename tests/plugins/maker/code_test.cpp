// Code mode: typing in the code editor, converting to blocks and back, its colours, and when it shows.
#include "plugins/maker/maker.h"

#include "base/text.h"
#include "messages/call/ring.h"
#include "modals/stack.h"
#include "platform/edit_internal.h"
#include "plugins/canvas/codebox.h"
#include "plugins/canvas/codetext.h"
#include "plugins/canvas/colouring.h"
#include "plugins/canvas/lifecycle.h"
#include "plugins/canvas/selection.h"
#include "plugins/maker/templates.h"
#include "plugins/plugins.h"
#include "plugins/program/editor/changes.h"
#include "store/prefs.h"

namespace {

// Runs tests on a plugin in code mode. put writes a text with its caret or selection marked in it,
// and box reads the editor back in the same notation, so one string compares both the text and the
// selection.
struct MakerCode : Maker {
    // Some tests compare this with the text made from the blocks or expect Tidy to leave it alone,
    // so it has to stay in the exact form that the program writes, with four spaces of
    // indentation.
    static constexpr const char* GREETER = "on command hi {\n    reply \"Hi\"\n}\n";

    void openCode(const std::string& code, long long pid = 0) {
        open(code, pid);
        // Ctrl+E toggles, so pressing it when the plugin has already opened in code mode would
        // leave that mode.
        if (!g_ped.codeMode) key('E', CTRL);
        ASSERT_EQ(GetFocus(), g_plCodeWnd);
    }

    // '|' marks the caret; two of them enclose the selection.
    void put(const std::string& marked) {
        std::wstring text = W(marked);
        const size_t from = text.find(L'|'), last = text.rfind(L'|');
        std::erase(text, L'|');
        plCodeReplace(0, -1, text);
        // Once the marks are erased, the second one stands one place too far right, because it was
        // counted with the first in front of it. In "a|b|c" they are at 1 and 3, which selects
        // from 1 to 2. Without a mark the selection stays as the replacement left it.
        if (from != text.npos) plCodeSelect(int(from), int(last - (last != from)));
        frame();
    }

    static std::string box() {
        PlCodeText code;
        // The later position comes first, since a mark inserted at the start of the selection
        // would shift its end.
        code.text.insert(size_t(code.to), L"|");
        if (code.from != code.to) code.text.insert(size_t(code.from), L"|");
        // The editor separates lines with a single carriage return, while the tests write line
        // feeds.
        std::ranges::replace(code.text, L'\r', L'\n');
        return U(code.text);
    }
};

} // namespace

TEST_F(MakerCode, TheNextRunRestoresCodeThatDoesNotCompile) {
    openCode(GREETER, 4);
    EXPECT_FALSE(plUnfinished()) << "nothing was changed";
    put("on command hi {\n reply ");
    fire(TIMER_PLUGIN_CODE);
    // The unfinished work is compared by identity below: a second call without a change in between
    // must return the same copy.
    const auto work = plUnfinished();
    ASSERT_TRUE(work);
    EXPECT_EQ(plUnfinished(), work) << "unchanged work is not copied again";
    // Resetting the maker and closing its window leaves only the copy, as at the start of a new
    // run.
    plReset();
    closeAllModals();
    frame();

    // Reopening only puts the work back. The editor must not take the focus until the maker is
    // opened.
    plReopenUnfinished(*work);
    EXPECT_NE(GetFocus(), g_plCodeWnd);
    openPluginMaker();
    frame();
    EXPECT_EQ(box(), "on command hi {\n reply |");
    EXPECT_TRUE(plDirty());
    plAskDiscard([] {});
    frame();
    click("Discard");
    EXPECT_FALSE(plUnfinished());
}

TEST_F(MakerCode, LineCommandsAreOneUndoStepEach) {
    // A selection that ends at the start of a line leaves that line out, as the c after Tab shows.
    // Shift+Tab takes away at most four spaces: six become two. The slash key adds a comment sign
    // to every line with text unless all of these have one already, and skips the blank line.
    // Backspace deletes both halves of an empty pair, but not when the halves differ or the quote
    // is escaped.
    const struct {
        const char* before;
        int key, held;
        const char* after;
    } cases[] = {
        {"on join {|}", VK_RETURN, 0, "on join {\n    |\n}"},
        {"  if a { |  } x", VK_RETURN, 0, "  if a { \n      |\n  } x"},
        {"    if a {|", VK_RETURN, 0, "    if a {\n        |"},
        {"    stop|", VK_RETURN, 0, "    stop\n    |"},
        {"a {\n|    stop", VK_RETURN, 0, "a {\n\n|    stop"},
        {"a|b", VK_TAB, 0, "a    |b"},
        {"a|a\n\nb\n|c", VK_TAB, 0, "|    aa\n\n    b|\nc"},
        {"x\n |  a", VK_TAB, SHIFT, "x\n|a"},
        {"      a|", VK_TAB, SHIFT, "  a|"},
        {"|# a\n  b\n \n#c|", VK_OEM_2, CTRL, "|# # a\n  # b\n \n# #c|"},
        {"|# a\n  # b\n \n#c|", VK_OEM_2, CTRL, "|a\n  b\n \nc|"},
        {"a|a\nb\n|c", 'D', CTRL, "aa\nb\naa\nb|\nc"},
        {"f(|)x", VK_BACK, 0, "f|x"},
        {"a \"|\"", VK_BACK, 0, "a |"},
        {"\"a\\\"|\"", VK_BACK, 0, "\"a\\|\""},
        {"(|}", VK_BACK, 0, "|}"},
    };
    openCode(GREETER);
    for (const auto& c : cases) {
        put(c.before);
        const std::wstring text = plCodeGet();
        key(c.key, c.held);
        EXPECT_EQ(box(), c.after) << c.before;
        // A single undo must bring back the whole text, even where the command changed several
        // lines.
        SendMessageW(g_plCodeWnd, EM_UNDO, 0, 0);
        EXPECT_EQ(plCodeGet(), text) << c.before;
    }
}

// An opening bracket gets its partner only when no text follows directly. A closing one that is
// already there is stepped over rather than doubled, and a quote typed inside a string just ends
// it, unless a backslash escapes it. A closing brace moves back four spaces only on a line that is
// otherwise blank.
TEST_F(MakerCode, QuotesAndBracketsCloseThemselves) {
    const char* cases[][3] = {
        {"f|", "(", "f(|)"},
        {"|x", "(", "(|x"},
        {"f(|)", ")", "f()|"},
        {"a |\nb", "{", "a {|}\nb"},
        {"|", "\"a\"", "\"a\"|"},
        {"\"a| b", "\"", "\"a\"| b"},
        {"|a|", "(", "(|"},
        {"        |", "}", "    }|"},
        {"    a    |", "}", "    a    }|"},
        {"\"|\"", "\\\"", "\"\\\"|\""},
        {"\"\\\"a|", "\"", "\"\\\"a\"|"},
    };
    openCode(GREETER);
    for (auto [before, typed, after] : cases) {
        put(before);
        type(typed);
        EXPECT_EQ(box(), after) << before;
    }
}

TEST_F(MakerCode, ValidCodeBecomesBlocksAndKeepsPositionsAndLooseStacks) {
    open(GREETER, 4);
    // Neither the position of an event nor a loose stack appears in the code, so both have to be
    // carried over from the old blocks when the text is compiled.
    g_ped.handlers[0].args["x"] = "70";
    g_ped.handlers[0].args["y"] = "30";
    g_ped.drafts.push_back({.kind = "stack", .args = {{"x", "1"}, {"y", "2"}}, .body = {{.kind = "stop"}}});
    plChanged();
    click("Code", {0, 0, 700, 200});
    EXPECT_TRUE(g_prefs.plcode);
    put("on command ho {\nreply \"Ho\"|\n}");
    // Ten characters precede the caret in that line, and columns count from 1.
    EXPECT_TRUE(shows("Ln 2, Col 11"));
    fire(TIMER_PLUGIN_CODE);
    EXPECT_EQ(gv(g_ped.handlers[0], "name"), "ho");
    EXPECT_EQ(gv(g_ped.handlers[0], "x") + gv(g_ped.handlers[0], "y"), "7030");
    EXPECT_EQ(g_ped.drafts.size(), 1u);

    key('E', CTRL);
    EXPECT_FALSE(g_ped.codeMode || IsWindowVisible(g_plCodeWnd));
    key('Z', CTRL);
    EXPECT_EQ(program(), GREETER);
    EXPECT_EQ(g_ped.drafts.size(), 1u); // the edit just before code mode is a separate undo step
}

TEST_F(MakerCode, InvalidCodeIsNeitherSavedNorDiscarded) {
    openCode(GREETER, 4);
    EXPECT_FALSE(plDirty());
    put("on join {\n\n    sned \"Hi\"\n}");
    // Reading the sent messages also empties the list, so the later check sees only what is sent
    // from here on.
    sent();
    key('S', CTRL); // before the timer has compiled the text
    EXPECT_TRUE(toasted("Fix the problem in the code first (line 3)."));
    key('E', CTRL);
    EXPECT_TRUE(toasted("The code has a problem on line 3 - fix it to switch to blocks."));
    fire(TIMER_PLUGIN_CHECK);
    EXPECT_TRUE(sent().empty());
    // The blocks still hold the last code that compiled, and the check sends nothing while the
    // text has an error.
    EXPECT_EQ(program(), GREETER);
    plCodeShowLine(3);
    EXPECT_EQ(box(), "on join {\n\n|    sned \"Hi\"|\n}");

    tryCloseModal();
    frame();
    EXPECT_TRUE(shows("Save your changes?"));
    // The editor is a window of its own and would cover the question painted beneath it, so it
    // hides until the question is answered.
    EXPECT_FALSE(IsWindowVisible(g_plCodeWnd));
    picture("code-question");
    click("Keep editing");
    EXPECT_TRUE(IsWindowVisible(g_plCodeWnd));
    EXPECT_EQ(GetFocus(), g_plCodeWnd);
}

TEST_F(MakerCode, BlocksCanBePressedRightAfterCtrlE) {
    openCode(GREETER);
    // Ten seconds pass so that the switch to blocks is the only recent change. Its new areas must
    // then take a press at once, although they have only just appeared.
    passTime(10000);
    key('E', CTRL);
    ASSERT_FALSE(g_ped.codeMode);
    for (const Hit& h : g_mainCtx.hits) EXPECT_FALSE(missesPress(g_mainCtx, h));
}

// In code mode the text itself is compared, so the extra line counts as unsaved. Back in block
// mode only the blocks count, and they are the same as before.
TEST_F(MakerCode, ABlankLineAloneIsNoChangeOfTheBlocks) {
    openCode(GREETER, 4);
    put("\n" + std::string(GREETER));
    fire(TIMER_PLUGIN_CODE);
    EXPECT_TRUE(shows("v0 • private • unsaved"));
    key('E', CTRL);
    EXPECT_TRUE(shows("v0 • private • saved"));
}

TEST_F(MakerCode, CommentsOutsideBlocksAreDroppedOnlyAfterAQuestion) {
    openCode(GREETER, 4);
    put(std::string(GREETER) + "# later: a dice");
    fire(TIMER_PLUGIN_CODE);
    EXPECT_TRUE(shows("v0 • private • unsaved"));
    sent();
    key('S', CTRL);
    EXPECT_TRUE(shows("on line 4 won't be kept."));
    click("Cancel");
    EXPECT_TRUE(sent().empty());
    key('S', CTRL);
    picture("code-notes");
    click("Save without them");
    // The save is complete only after both replies; the second brings the version that the title
    // then shows.
    receive("pl_mine", {{{"pid", "4"}}});
    receive("pl_saved", {{{"pid", "4"}, {"ver", "1"}}});
    frame();
    EXPECT_TRUE(shows("v1 • private • saved"));
    put("# first\n" + std::string(GREETER) + "# later: a dice");
    // The first eight characters are "# first" and its line break.
    plCodeSelect(0, 8);
    key(VK_DELETE);
    key('S', CTRL); // drops no further comment, so it doesn't ask again
    EXPECT_EQ(sent().back().type, "pl_mine");

    // Switching to blocks would drop the comment from the text as well, so it asks although the
    // save no longer does.
    key('E', CTRL);
    click("Cancel");
    EXPECT_TRUE(g_ped.codeMode);
    key('E', CTRL);
    click("Switch without them");
    EXPECT_EQ(program(), GREETER);
    EXPECT_FALSE(g_ped.codeMode);
}

TEST_F(MakerCode, UnfinishedBlocksDoNotPreventLeavingCodeMode) {
    open(GREETER);
    g_ped.handlers[0].body.push_back({.kind = "call"});
    const std::string unfinished = program();
    key('E', CTRL);
    EXPECT_EQ(g_ped.codeErrLine, 3);
    put(GREETER);
    fire(TIMER_PLUGIN_CODE);
    // Undo returns to the text that was made from the unfinished blocks. Since it is unchanged,
    // leaving brings those blocks back without having to compile it.
    key('Z', CTRL);
    key('E', CTRL);
    EXPECT_FALSE(g_ped.codeMode);
    EXPECT_EQ(program(), unfinished);
}

TEST_F(MakerCode, AnEventCutAndPastedBackKeepsItsPosition) {
    const std::string both = GREETER + std::string("on join {\n}");
    open(both);
    g_ped.handlers[1].args["x"] = g_ped.handlers[1].args["y"] = "70";
    key('E', CTRL);
    // The first text lacks the second event and the next one has it again, each with a compile, so
    // the position must outlive the event.
    for (const std::string& text : {std::string(GREETER), both}) {
        put(text);
        fire(TIMER_PLUGIN_CODE);
    }
    EXPECT_EQ(gv(g_ped.handlers.at(1), "x"), "70");
}

TEST_F(MakerCode, SwitchingToCodeAndBackChangesNoBlock) {
    open(GREETER);
    // The line break in the note is something the code may not give back in the same form.
    // Comparing the whole JSON shows that untouched code returns the very same blocks.
    g_ped.handlers[0].body.push_back({.kind = "note", .args = {{"text", "two\nlines"}}});
    const std::string before = plJson();
    key('E', CTRL);
    key('E', CTRL);
    EXPECT_EQ(plJson(), before);
}

TEST_F(MakerCode, AVeryLongPluginIsNotTruncated) {
    std::string code = "on command hi {\n";
    // Each line has 173 characters, so the text is about 102,000 long. 590 replies stay below the
    // limit of 600 blocks.
    for (int i = 0; i < 590; i++) code += "    reply \"" + std::string(160, 'a') + "\"\n";
    openCode(code + "}\n");
    EXPECT_EQ(g_ped.codeErr, "");
    // The 2 is for the closing brace and its line break, which are added only in the call above.
    EXPECT_EQ(plCodeGet().size(), code.size() + 2);
    plCodeSelect(0, -1);
    key(VK_TAB);
    key(VK_TAB);
    EXPECT_TRUE(plCodeGet().ends_with(L"\r        }\r"));
}

TEST_F(MakerCode, TheErrorOfTheCheckFollowsItsLine) {
    open(GREETER);
    fire(TIMER_PLUGIN_CHECK);
    receive("pl_checked", {{{"err", "No good"}, {"at", "0/0/0"}}});
    key('E', CTRL);
    EXPECT_TRUE(shows("Line 2: No good"));
    type("\n");
    fire(TIMER_PLUGIN_CODE);
    EXPECT_TRUE(shows("Line 3: No good"));
}

TEST_F(MakerCode, SnippetsComeFromTheListAndFromThePanel) {
    openCode(GREETER);
    // The caret is in the middle of a word. The snippet must go on a new line below it instead of
    // splitting the word.
    put("on join {\n    st|op\n}");
    key(VK_SPACE, CTRL);
    type("repeat");
    picture("code-snippets");
    key(VK_RETURN);
    EXPECT_EQ(box(), "on join {\n    stop\n    repeat 3 {\n        |\n    }\n}");
    click("break");
    EXPECT_EQ(box(), "on join {\n    stop\n    repeat 3 {\n        break|\n    }\n}");
    EXPECT_EQ(GetFocus(), g_plCodeWnd);
    // No timer has fired here, so inserting a snippet compiles the code at once.
    EXPECT_EQ(g_ped.handlers[0].body.at(1).body.size(), 1u);
    click("Insert   Ctrl+Space"); // the same list
    type("stop\n");
    EXPECT_EQ(box(), "on join {\n    stop\n    repeat 3 {\n        break\n        stop|\n    }\n}");
}

TEST_F(MakerCode, TidyIndentsTheCodeAndFindSelectsMatches) {
    openCode(GREETER);
    key('F', CTRL | SHIFT);
    EXPECT_TRUE(toasted("Already tidy"));
    put("on command hi {\nreply| \"Hi\" }");
    click("Tidy");
    EXPECT_EQ(box(), "on command hi {\n|    reply \"Hi\"\n}");

    key('F', CTRL);
    type("hi\n");
    EXPECT_EQ(box(), "on command hi {\n    reply \"|Hi|\"\n}");
    key(VK_F3);
    EXPECT_EQ(box(), "on command |hi| {\n    reply \"Hi\"\n}");
    type("x\n");
    EXPECT_TRUE(toasted("Not found"));

    // Without the focus in the editor, Ctrl+Z would go to the search field. It takes back the
    // whole tidying in one step.
    plCodeFocus();
    key('Z', CTRL);
    EXPECT_EQ(plCodeGet(), L"on command hi {\rreply \"Hi\" }");
    type("?");
    click("Tidy");
    EXPECT_TRUE(toasted("Fix the problem first"));
}

TEST(CodeSpans, ClassifiesWords) {
    // The second text of a pair has one letter for each character of the first. The last case
    // shows that an unclosed string ends with its line, even after a backslash, and that curly
    // quotes count too.
    const wchar_t* cases[][2] = {
        // String, Number, Comment, Member, Top word, Keyword, Fill-in
        {L"on x arg1 2.5 / if", L"TT   FFFF NNN   KK"}, {L"a.add set.add u.name", L"  MMM     KKK       "},
        {L"text text\n text", L"TTTT       TTTT"},      {L"\"a\\\"#\" // if\nif # x", L"SSSSSS CCCCC KK CCC"},
        {L"“a” \"b\\\rif \"\\", L"SSS SSS KK SS"},
    };
    for (auto [text, expected] : cases) {
        // Characters outside any span keep the space. The letters below are indexed by the kind of
        // span and must follow its order.
        std::wstring kinds(wcslen(text), L' ');
        for (auto [start, end, kind] : plCodeSpans(text))
            for (int i = start; i < end; i++) kinds.at(size_t(i)) = L" SNCMTKF"[kind];
        EXPECT_EQ(kinds, expected);
    }
}

TEST_F(MakerCode, ColoursAndFontFollowErrorThemeAndScale) {
    // Returns the text with a background colour of its own, which is how the line with the error
    // is marked.
    auto marked = [] {
        const Edit& edit = *g_plCodeWnd->edit;
        auto run = std::ranges::find_if(edit.runs, [](const EditRun& r) { return r.back.has_value(); });
        return run == edit.runs.end() ? L"" : edit.text.substr(size_t(run->start), size_t(run->end - run->start));
    };
    openCode(GREETER);
    // Filling the editor when it opens must not count as a step, or undo would empty it.
    EXPECT_FALSE(SendMessageW(g_plCodeWnd, EM_CANUNDO, 0, 0));
    put("on join {\n?|\n}");
    fire(TIMER_PLUGIN_CODE);
    EXPECT_EQ(marked(), L"?\r");
    key(VK_BACK);
    fire(TIMER_PLUGIN_CODE);
    EXPECT_EQ(marked(), L"");

    theme(2);
    EXPECT_EQ(g_plCodeWnd->edit->bgColour, C.nav);
    EXPECT_EQ(g_plCodeWnd->edit->runs.at(0).colour, plSpanColour(PlSpan::TopWord));

    // The change from 96 to 144 DPI is a scale of 150 percent, so the editor's font must grow with
    // it.
    const int height = editFont(g_plCodeWnd)->height;
    const RECT place{0, 0, 1400, 960};
    SendMessageW(g_hwnd, WM_DPICHANGED, MAKELPARAM(144, 144), (LPARAM)&place);
    frame();
    EXPECT_GT(editFont(g_plCodeWnd)->height, height);
    picture("code-scaled");
    SendMessageW(g_hwnd, WM_DPICHANGED, MAKELPARAM(96, 96), (LPARAM)&place);
}

TEST_F(MakerCode, TheEditorShowsOnlyOnTheBuildTabAndNotOverACall) {
    openCode(GREETER);
    key(VK_F1);
    EXPECT_FALSE(IsWindowVisible(g_plCodeWnd));
    // A hidden window must not keep the focus, or keys would go to an editor that nobody sees.
    EXPECT_EQ(GetFocus(), g_hwnd);
    click("Build");
    EXPECT_EQ(GetFocus(), g_plCodeWnd);
    showRing(5, 2);
    frame();
    EXPECT_FALSE(IsWindowVisible(g_plCodeWnd));
    EXPECT_TRUE(find("\"Hi\"")); // painted in its place
    closeRing();
    frame();
    EXPECT_TRUE(IsWindowVisible(g_plCodeWnd));
    EXPECT_EQ(GetFocus(), g_plCodeWnd);
}

TEST_F(MakerCode, ToolbarShortcutsWorkWithoutFocusInTheEditor) {
    openCode(GREETER);
    // Escape takes the focus out of the editor, and later the test field has it. The shortcuts
    // must work from both places.
    key(VK_ESCAPE);
    key('F', CTRL);
    EXPECT_EQ(GetFocus(), g_f[FIELD_CODE_FIND].hwnd);
    g_ped.panel = PL_PANEL_TEST;
    frame();
    SetFocus(g_f[FIELD_TEST_TEXT].hwnd);
    key('F', CTRL);
    EXPECT_EQ(GetFocus(), g_f[FIELD_CODE_FIND].hwnd);
    SetFocus(g_hwnd);
    key(VK_SPACE, CTRL);
    EXPECT_TRUE(shows("Type to search"));
}

TEST_F(MakerCode, ThePanelShowsTheSelectionOfTheOpenPlugin) {
    auto showPanel = [&] {
        g_ped.panel = PL_PANEL_CODE;
        frame();
    };
    open("on command hi {\n    reply \"First\"\n}");
    showPanel();
    EXPECT_TRUE(shows("This event as code") && find("\"First\""));
    // The second plugin has the same shape as the first, so a panel that kept its text for the
    // same selection would still show the old code.
    open("on command hi {\n    reply \"Second\"\n}");
    showPanel();
    EXPECT_TRUE(find("\"Second\""));
    plSelect({0, PL_BODY, 0});
    showPanel();
    EXPECT_TRUE(shows("This block as code"));
    click("Copy");
    key('E', CTRL);
    // Emptying the editor first leaves only the pasted text to compare. The block was copied
    // without the indentation it has inside its event.
    put("|");
    key('V', CTRL);
    EXPECT_EQ(box(), "reply \"Second\"|");
}

TEST_F(MakerCode, IsPaintedInBothThemesAndInASmallWindow) {
    // The added event brings a comment outside the blocks, an emoji, a number range and a list
    // into the picture.
    open(std::string(PL_TEMPLATES[3].code) + "\n# thanks\non message {\n if message contains \"thanks\" {\n"
                                             "react \"👍\"\nn = random 1 to 6\nnames.add(user)\n}\n}");
    g_ped.panel = PL_PANEL_CODE;
    plDeselect();
    picture("code-panel");
    key('E', CTRL);
    picture("code-dark");
    plCodeShowLine(4);
    key(VK_END);
    type(" ?");
    fire(TIMER_PLUGIN_CODE);
    EXPECT_TRUE(shows("Line 4: "));
    theme(2);
    picture("code-light");
    theme(1);
    resize(940, 640);
    picture("code-small");
}
