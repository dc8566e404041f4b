// The two bars of the Build tab: tools above, and below the result of the check and how full the plugin is.
#include "base/text.h"
#include "modals/actions.h"
#include "net/session.h"
#include "plugins/canvas/codebox.h"
#include "plugins/canvas/edits.h"
#include "plugins/canvas/history.h"
#include "plugins/canvas/menus.h"
#include "plugins/canvas/state.h"
#include "plugins/canvas/view.h"
#include "plugins/maker/build.h"
#include "plugins/program/editor/blocks.h"
#include "plugins/program/editor/limits.h"
#include "plugins/program/editor/requests.h"
#include "ui/ink.h"
#include "ui/ui.h"

// ---- the toolbar ----

namespace {

// Gives each tool its place, from left to right.
struct Tools {
    int x, top, end; // x: left edge of the next tool; end: right limit for all

    // The width is at scale 1 here but in pixels in nextPixels(); the gap is at scale 1 in both.
    RECT next(float width, float gap) { return nextPixels(px(width), gap); }
    RECT nextPixels(int width, float gap) {
        RECT r{x, top, x + width, top + px(34)};
        x = r.right + px(gap);
        return r;
    }
    void iconTool(Ic icon, void (*onClick)(), const wchar_t* tooltip, float gap) {
        iconButton(next(34, gap), icon, onClick, false, 0, tooltip, 18);
    }
};

void openSnippets() {
    plCodeFocus();
    plCodeSnippets();
}

// Takes the tools by value: the places it hands out move only its own copy.
void paintCodeTools(Tools tools) {
    button(tools.next(196, 8), L"Insert   Ctrl+Space", BtnKind::Neutral, openSnippets, Ic::Plus);
    RECT tidy = tools.next(96, 8);
    button(tidy, L"Tidy", BtnKind::Subtle, plCodeTidy, Ic::CodeXml);
    tip(tidy, L"Write the code out neatly (Ctrl+Shift+F)");
    // The box takes what is left up to `end`, less 38 for the search button and its gap. At scale
    // 1, 200 left give a box of 162, and 300 left give the maximum of 220. It never gets narrower
    // than 60.
    field(FIELD_CODE_FIND, tools.nextPixels(std::clamp(tools.end - tools.x - px(38), px(60), px(220)), 4), plCodeFind);
    tools.iconTool(Ic::Search, plCodeFind, L"Find next (F3)", 0);
}

void paintBlockTools(Tools tools) {
    tools.iconTool(Ic::Undo, plUndo, L"Undo (Ctrl+Z)", 2);
    tools.iconTool(Ic::Redo, plRedo, L"Redo (Ctrl+Y)", 10);
    // Kept in the global because the click comes after painting and still needs the rectangle.
    g_plAddBtn = tools.next(190, 8);
    button(
        g_plAddBtn, L"Add block   Ctrl+K", BtnKind::Neutral, [] { plQuickAdd(g_plAddBtn, {}, L""); }, Ic::Plus);
    tip(g_plAddBtn, L"Type a few letters and press Enter. You can also just start typing.");
    tools.iconTool(Ic::List, plCleanUp, L"Clean up: line the blocks up in a column", 4);
    // Folding all is the last tool, so leaving it out for fewer than two entries moves no other
    // button.
    if (g_ped.handlers.size() < 2) return;
    if (plAllFolded()) tools.iconTool(Ic::ChevronRight, plToggleAllFolds, L"Unfold all events", 0);
    else tools.iconTool(Ic::ChevronDown, plToggleAllFolds, L"Fold all events", 0);
}

} // namespace

// The test button is placed first, from the right edge, because its left side limits the tools.
// The mode switch then takes the first place in either mode, and the rest goes to the painter of
// that mode.
void plPaintToolbar(RECT bar, int titleX) {
    int top = bar.top + px(6);
    RECT test{bar.right - px(144), top, bar.right - px(18), top + px(34)};
    button(test, g_ped.testing ? L"Testing…" : L"Test   F5", BtnKind::Success, plRunTest, Ic::Play,
           !g_ped.handlers.empty() && !g_ped.testing);
    tip(test, L"Try the selected event - nothing is posted or changed");

    Tools tools{titleX, top, test.left - px(12)};
    if (tools.end - titleX < px(648)) tools.x = bar.left + px(13); // too narrow to align the tools with the title
    RECT mode = tools.next(170, 12);
    segmented(mode, {L"Blocks", L"Code"}, g_ped.codeMode, [](int i) { plSetMode(i == 1); });
    tip(mode, L"The same plugin as blocks or as text (Ctrl+E)");
    (g_ped.codeMode ? paintCodeTools : paintBlockTools)(tools);
}

// ---- the status bar ----

namespace {

// `clickable` means that showProblem() has a target: a path in block mode, a line in code mode.
struct Status {
    std::wstring text;
    COLORREF colour;
    Ic icon;
    bool clickable = false;
};

// Returns the line of the error that the bar shows in code mode; 0 if the error has none.
int errorLine() { return g_ped.codeErr.empty() ? g_ped.checkErrLine : g_ped.codeErrLine; }

// The first case that applies wins. Errors come before the connection, so a known problem stays
// visible offline. In code mode an error of the compiler hides the one of the check, which belongs
// to the last text that compiled. "Checking…" shows only until the first answer since the plugin
// was opened; after that the last result stays while a new check runs.
Status status() {
    bool compileError = g_ped.codeMode && !g_ped.codeErr.empty();
    if (compileError || (g_ped.checked && !g_ped.checkErr.empty())) {
        std::wstring error = W(compileError ? g_ped.codeErr : g_ped.checkErr);
        if (!g_ped.codeMode) return {error, ink(RED), Ic::Info, !g_ped.errPath.empty()};
        if (errorLine() < 1) return {error, ink(RED), Ic::Info};
        return {L"Line " + std::to_wstring(errorLine()) + L": " + error, ink(RED), Ic::Info, true};
    }
    if (!g_net.answers()) // offline nothing is checked, and the maker may cover the banner that says so
        return {RECONNECTING, ink(AMBER), Ic::Info};
    if (g_ped.saving || !g_ped.checked) return {g_ped.saving ? L"Saving…" : L"Checking…", C.textMuted, Ic::RotateCw};
    if (g_ped.handlers.empty()) return {L"Start with an event - Ctrl+K", C.textMuted, Ic::Check};
    return {L"No problems", ink(GREEN), Ic::Check};
}

// Looks the path up again at the click, because the selection must always name something that
// exists. In block mode it also switches to the panel where the selected block is edited.
void showProblem() {
    if (g_ped.codeMode) {
        if (errorLine() > 0) plCodeShowLine(errorLine());
    } else if (plAt(g_ped.errPath)) {
        g_ped.panel = PL_PANEL_EDIT;
        plSelect(g_ped.errPath);
    }
}

// Returns the x at which they begin.
int paintCounters(RECT bar) {
    // The events are part of the count and are taken off again: 13 counted with 3 entries leave 10
    // blocks. Functions are in the same list, so they count as events here; loose stacks count
    // nowhere.
    int events = (int)g_ped.handlers.size(), blocks = plCountBlocks(g_ped.handlers) - events;
    int commands =
        (int)std::ranges::count(g_ped.handlers, "command", [](const PlNode& event) { return gv(event, "on"); });
    auto share = [](int count, int most) { return std::to_wstring(count) + L" / " + std::to_wstring(most); };
    std::wstring text = share(blocks, PL_MAX_BLOCKS) + L" blocks   •   " + share(events, PL_MAX_EVENTS) +
                        L" events   •   " + share(commands, PL_MAX_COMMANDS) + L" commands";
    if (g_ped.codeMode) {
        PlCaret caret = plCodeCaret();
        text = L"Ln " + std::to_wstring(caret.line) + L", Col " + std::to_wstring(caret.column) + L"   •   " + text;
    }
    // Amber begins when fewer than 40 blocks are left or at most one event. The number of commands
    // doesn't affect the colour.
    bool nearlyFull = blocks > PL_MAX_BLOCKS - 40 || events >= PL_MAX_EVENTS - 1;
    bar.right -= px(15);
    txt(text, bar, F[FONT_CAPTION], nearlyFull ? ink(AMBER) : C.textMuted, TEXT_RIGHT);
    return bar.right - textSize(F[FONT_CAPTION], text);
}

} // namespace

// The counters are painted first, because the message may only reach to 24 before their left edge.
// A longer message is cut there, and the tooltip of a problem then gives its whole text.
void plPaintStatusBar(RECT bar) {
    int end = paintCounters(bar) - px(24);
    Status now = status();
    std::wstring text = now.clickable ? now.text + L"   (click to see it)" : now.text;
    RECT box{bar.left + px(11), bar.top + px(4), 0, bar.bottom - px(3)};
    // The 40 covers the 28 before the text, where the icon is, and the 10 after it, with 2 to
    // spare.
    box.right = std::min<int>(box.left + px(40) + textSize(F[FONT_CAPTION], text), end);
    if (now.clickable) {
        // Uses the final box, so the highlight and the click area end where the message ends, not
        // at the counters.
        fillR(box, 6 * g_dpi, soft(C.panel, RED, 0.12f + 0.08f * hovT(box)));
        hit(box, showProblem);
    }
    if (now.icon == Ic::Info) tip(box, now.text); // a problem, whose text may be cut
    icon(now.icon, box.left + px(6), (box.top + box.bottom) / 2 - px(7), px(14), now.colour);
    txt(text, {box.left + px(28), box.top, box.right - px(10), box.bottom}, F[FONT_CAPTION], now.colour);
}
