// The Edit panel: what the selected block is, its form, and the fill-ins that its texts can use.
#include "base/text.h"
#include "plugins/canvas/state.h"
#include "plugins/maker/guide.h"
#include "plugins/maker/inspector/rows.h"
#include "plugins/maker/inspector/typing.h"
#include "plugins/maker/kinds.h"
#include "plugins/maker/panels.h"
#include "plugins/program/editor/blocks.h"
#include "plugins/program/model/names.h"
#include "ui/ink.h"
#include "ui/ui.h"

namespace {

// ---- nothing selected ----

const struct {
    const wchar_t *keys, *meaning;
} KEYS[] = {
    {L"Ctrl+K  or  type", L"Add a block"},
    {L"↑ ↓", L"Select the block above / below"},
    {L"Enter", L"Edit the selected block"},
    {L"Esc", L"Back to the blocks"},
    {L"Del", L"Delete"},
    {L"Ctrl+D", L"Duplicate"},
    {L"Ctrl+C / X / V", L"Copy, cut, paste (as code)"},
    {L"Alt+↑ / ↓", L"Move up / down"},
    {L"Ctrl+Z / Y", L"Undo / redo"},
    {L"F5", L"Test the event"},
    {L"Ctrl+E", L"Blocks ↔ Code"},
    {L"Ctrl+S", L"Save"},
    {L"F1", L"Guide for this block"},
};

void paintNothing(PlPage& page) {
    page.heading(L"Nothing selected");
    // A plugin without events has no block to click, so the advice is about adding the first event
    // instead.
    page.explain(g_ped.handlers.empty()
                     ? L"Start with an event: click one on the left - like \"When a /command is used\" - or press "
                       L"Ctrl+K and type its name."
                     : L"Click a block to select it; click one of its values to change it right away. Press Ctrl+K (or "
                       L"just start typing) to add a block after the selected one.");
    page.y += px(4);
    page.label(L"Keyboard");
    // The left column gives way first in a narrow panel, within limits. With px leaving numbers as
    // they are, a width of 280 gives 280 - 176 = 104, while 320 gives 144, which is cut to 122.
    const int column = std::clamp(page.w - px(176), px(98), px(122));
    for (auto [keys, meaning] : KEYS) {
        RECT r = page.row(20, 1);
        txt(keys, {r.left, r.top, r.left + column, r.bottom}, F[FONT_CAPTION], C.textDim);
        txt(meaning, {r.left + column, r.top, r.right + px(8), r.bottom}, F[FONT_CAPTION], C.textMuted);
    }
}

// ---- what the block is ----

// If a sum becomes "x = x + 1" while the user types, its title stays "Do maths".
const PlKind* shownKind(const PlNode& block) {
    // plIsChangeBy judges the block as it stands, the flag tells which form is open. When only the
    // first is true, the kind of a plain maths block is used, which matches the rows that maths()
    // returns.
    return plIsChangeBy(block) && !g_ped.changeBy ? plKindOf({.kind = "math"}) : plKindOf(block);
}

// `kind` may be null for a block that plKindOf doesn't know. The header then falls back to a
// general icon and title and leaves out the guide button.
void paintHeader(PlPage& page, const PlKind* kind, COLORREF colour) {
    const RECT r = page.row(32, 8);
    const COLORREF ground = soft(C.panel, colour, 0.25f);
    fillR({r.left, r.top, r.left + px(32), r.bottom}, 9 * g_dpi, ground);
    icon(kind ? kind->icon : Ic::CodeXml, r.left + 7 * g_dpi, r.top + 7 * g_dpi, 18 * g_dpi, ink(colour, ground));
    // "Otherwise" comes first because selecting that part keeps the path of its If, so `kind`
    // still describes the If.
    txt(g_ped.selElse ? L"Otherwise"
        : kind        ? kind->title
                      : L"Block",
        {r.left + px(42), r.top, r.right - px(34), r.bottom}, F[FONT_BODY_STRONG], C.text);
    if (kind)
        iconButton(
            {r.right - px(32), r.top, r.right, r.bottom}, Ic::BookOpen,
            [section = kind->guide] { plOpenGuide(section); }, false, 0, L"Open the guide for this block (F1)", 18);
}

void paintDescription(PlPage& page, const PlKind& kind) {
    page.explain(kind.description);
    page.y -= px(4);
    const std::wstring code = L"Code:  " + W(kind.code);
    // The code line can wrap, so its height is measured for this width before it is drawn. As it
    // doesn't go through page.row, page.y must be moved below it by hand.
    const RECT lines{page.x, page.y, page.x + page.w, page.y + measureTextH(code, F[FONT_MONO], page.w) + px(2)};
    txt(code, lines, F[FONT_MONO], mix(C.textMuted, C.textDim, 0.4f), DT_WORDBREAK);
    page.y = lines.bottom + px(12);
}

// ---- fill-ins: "{user}" in a text becomes the user's name when the plugin runs ----

bool takesFillIns(const PlNode& block) {
    // Blocks of these kinds get no list of fill-ins under their form. Kinds not named here do,
    // events included.
    static const std::set<std::string> WITHOUT{"note", "break", "stop", "delete", "call"};
    return !WITHOUT.contains(block.kind);
}

// The walk starts at the block itself, so a selected loop counts as being in a loop and is offered
// {loop} too. Each step must lead to an existing block, as the result of plAt is used directly.
bool inLoop(PlPath path) {
    for (; !path.empty(); path = plParent(path))
        if (plIsLoop(plAt(path)->kind)) return true;
    return false;
}

// Collects the fill-ins in the order in which their chips appear, starting with those of the
// event's type. The path must lead to a block: its first index selects the event whose variables
// are listed.
std::vector<std::string> fillInsAt(const PlPath& path) {
    std::vector<std::string> all;
    auto add = [&](std::initializer_list<std::string> more) {
        // Skips what is already there and keeps the order of first appearance. A name used both as
        // a variable and as a list therefore gives one chip.
        for (const std::string& fillIn : more)
            if (!std::ranges::count(all, fillIn)) all.push_back(fillIn);
    };
    const std::string on = plOnOf(path);
    if (on == "message") add({"{message}"});
    if (on == "command" || on == "function") add({"{args}", "{arg1}", "{arg2}"});
    // A timer runs without a person or a channel behind it. A function does get these, because it
    // uses the fill-ins of the event that runs it.
    if (on != "every") add({"{user}", "{mention}", "{channel}"});
    add({"{server}", "{members}", "{random}", "{time}", "{date}"});
    if (on == "reaction") add({"{emoji}"});
    if (inLoop(path)) add({"{loop}"});
    for (const PlSet& setting : g_ped.settings)
        if (setting.type == "text") add({"{set." + setting.key + "}"});
    std::vector<std::string> vars, lists;
    // Searches the body of the whole event, not only the blocks before the selected one, so a
    // variable set further down is offered as well.
    plVarsIn(plTop(path[0])->body, vars, lists);
    for (const std::string& name : vars) add({plVarTemplate(name)});
    for (const std::string& name : lists) add({plVarTemplate(name)});
    return all;
}

void typeFillIn(const std::string& fillIn) {
    const PlTyped typed = plTypeIntoLastBox(fillIn);
    // Clicking a chip is a click outside the box, so the focus is put back on the last field and
    // the user can go on typing.
    if (typed == PlTyped::Done) g_focusField = g_ped.lastField;
    else if (typed == PlTyped::NoBox) toast(L"Click a text box first", L"", C.textMuted, Ic::Info, 1600);
    else toast(L"No fill-ins in this box", L"It is used exactly as you type it.", C.textMuted, Ic::Info, 2400);
}

void paintFillIns(PlPage& page) {
    std::vector<PlChip> chips;
    // The callback keeps its own copy of the text, as the list from fillInsAt is gone by the time
    // a chip is clicked.
    for (const std::string& fillIn : fillInsAt(g_ped.selPath))
        chips.push_back({W(fillIn), false, [fillIn] { typeFillIn(fillIn); }});
    page.y += px(2);
    page.rule();
    page.label(L"Fill-ins - click to put one in the text box");
    page.y += px(3);
    plChips(page, std::move(chips));
}

} // namespace

// Paints from the current selection and keeps nothing between calls, so an edit shows at the next
// paint. Callbacks made along the way outlive the form and must hold their own data.
void plPaintInspector(RECT r) {
    PlPage page(r, SCROLL_PANEL);
    const PlNode* block = plAt(g_ped.selPath);
    if (!block) return paintNothing(page);

    const PlKind* kind = shownKind(*block);
    paintHeader(page, kind, plNodeColor(*block));
    // The "Otherwise" part has no values of its own. Going on would show the form of the If under
    // the wrong title.
    if (g_ped.selElse)
        return page.explain(L"The blocks under \"Otherwise\" run when the If's condition isn't true. Add blocks here "
                            L"with Ctrl+K or the palette.");
    if (kind) paintDescription(page, *kind);
    for (const PlRow& row : plFormOf(*block)) row.paint(page, *block);
    if (takesFillIns(*block)) paintFillIns(page);
}
