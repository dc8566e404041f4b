/*
 * Builds the canvas popups as lists of rows with callbacks, and hands them to openMenu() or
 * openDropdown(). A right click on a row first selects that row, because the callbacks for
 * copying, moving, wrapping and deleting get no path and work on the selection. The callbacks that
 * do need a place keep a path, an event index or a PlTarget by value. The add row of both menus
 * leads on to quick add, which passes the chosen kind to plInsert().
 */
#include "plugins/canvas/menus.h"

#include "base/text.h"
#include "plugins/canvas/edits.h"
#include "plugins/canvas/state.h"
#include "plugins/canvas/view.h"
#include "plugins/maker/kinds.h"
#include "plugins/program/editor/blocks.h"
#include "plugins/program/editor/changes.h"
#include "plugins/program/editor/requests.h"
#include "ui/drag.h"
#include "ui/ui.h"

using Menu = std::vector<MenuItem>;

constexpr float QUICK_ADD_W = 360;

// ---- quick add ----

// Returns the beginning of a kind's code, without options and texts.
static std::wstring codeHint(std::string code) {
    // Without a match, find() returns npos and substr() keeps the whole text. A code like `a b "c"
    // {` first loses its brace, then the quoted text, and `a b` is left.
    for (const char* cut : {" {", " [", " \"", "(\""}) code = code.substr(0, code.find(cut));
    return W(code);
}

void plQuickAdd(RECT anchor, PlTarget target, const std::wstring& query) {
    // Without an event, or with a target between events, a block would have no holder, so only
    // events are listed.
    bool blocksFit = !g_ped.handlers.empty() && !(target.valid && target.topLevel);
    std::vector<DdItem> rows;
    for (const PlKind& kind : PL_KINDS)
        if (kind.isEvent() || blocksFit)
            rows.push_back({.label = kind.title,
                            .right = codeHint(kind.code),
                            .colour = plCatColor(kind.category),
                            .action = [key = kind.key, target] { plInsert(key, target); }});
    openDropdown(std::move(rows), anchor, std::max<int>(px(QUICK_ADD_W), anchor.right - anchor.left), true, -1);
    for (wchar_t letter : query) overlayChar(letter); // types it into the list's search box
}

// ---- rows that both menus have ----

static MenuItem addRow(const wchar_t* label) {
    // The position is taken while the menu is built, since the pointer has moved by the time the
    // row is chosen. The empty target makes plInsert() use the selection of that later moment.
    POINT at = g_mainCtx.mouse;
    return MI(label, Ic::Plus, [at] { plQuickAdd({at.x, at.y, at.x + px(QUICK_ADD_W), at.y + 1}, {}, L""); });
}

static void offerPaste(Menu& menu) {
    if (IsClipboardFormatAvailable(CF_UNICODETEXT)) menu.push_back(MI(L"Paste   Ctrl+V", Ic::Paperclip, plPaste));
}

static void openAtPointer(Menu menu) {
    POINT at = g_mainCtx.mouse;
    // g_mainCtx.mouse is relative to the window, and the menu is placed in screen coordinates.
    ClientToScreen(g_hwnd, &at);
    openMenu(std::move(menu), at);
}

void plCanvasMenu() {
    if (g_drag.active) return; // a paste would change the paths of the dragged blocks
    Menu menu{addRow(L"Add an event or block…   Ctrl+K")};
    offerPaste(menu);
    menu.push_back(menuSeparator());
    menu.push_back(MI(L"Clean up the blocks", Ic::List, plCleanUp));
    menu.push_back(MI(L"Back to the start", Ic::House, plPanHome));
    openAtPointer(std::move(menu));
}

// ---- a row's menu ----

static void addOtherwise(const PlPath& path) {
    // Looked up again when the row is chosen; if the If has gone or another kind of block has its
    // path, nothing happens.
    PlNode* node = plAt(path);
    if (!node || node->kind != "if") return;
    node->args["els"] = "1";
    plSelect(path, true);
    plChanged();
}

static void testEvent(int top) {
    g_ped.testEvent = top;
    plRunTest();
}

static void offerWrapping(Menu& menu, const PlNode& block, const PlPath& path) {
    bool isIf = block.kind == "if";
    menu.push_back(menuSeparator());
    menu.push_back(MI(L"Put it inside an If", Ic::SlidersHorizontal, [] { plWrap("if"); }));
    menu.push_back(MI(L"Put it inside a Repeat", Ic::RotateCw, [] { plWrap("repeat"); }));
    if (plHasKids(block))
        menu.push_back(
            MI(isIf ? L"Remove the If, keep its blocks" : L"Remove the loop, keep its blocks", Ic::LogOut, plUnwrap));
    // Blocks in elseBody or the "els" mark each count as having the part already.
    if (isIf && block.elseBody.empty() && gv(block, "els") != "1")
        menu.push_back(MI(L"Add an \"Otherwise\" part", Ic::Plus, [path] { addOtherwise(path); }));
}

static void offerForEvent(Menu& menu, int top) {
    menu.push_back(menuSeparator());
    menu.push_back(MI(L"Test this event   F5", Ic::Play, [top] { testEvent(top); }));
    menu.push_back(MI(g_ped.folded.count(top) ? L"Unfold" : L"Fold", Ic::ChevronRight, [top] { plToggleFold(top); }));
}

void plRowMenu(const PlPath& path, bool otherwise) {
    const PlNode* node = plAt(path);
    if (!node) return;
    plSelect(path, otherwise);
    Menu menu{addRow(plHasKids(*node) ? L"Add a block inside…   Ctrl+K" : L"Add a block below…   Ctrl+K")};
    // This row shares the path of its If, so Delete, Move or Cut here would hit the whole If.
    if (otherwise) {
        offerPaste(menu);
        return openAtPointer(std::move(menu));
    }
    menu.push_back(MI(L"Duplicate   Ctrl+D", Ic::Copy, plDuplicate));
    menu.push_back(MI(L"Copy   Ctrl+C", Ic::Copy, [] { plCopy(false); }));
    menu.push_back(MI(L"Cut   Ctrl+X", Ic::Pencil, [] { plCopy(true); }));
    offerPaste(menu);
    if (path.size() > 1) offerWrapping(menu, *node, path);
    menu.push_back(menuSeparator());
    menu.push_back(MI(L"Move up   Alt+Up", Ic::ArrowUp, [] { plMove(-1); }));
    menu.push_back(MI(L"Move down   Alt+Down", Ic::ArrowDown, [] { plMove(1); }));
    if (path.size() == 1) offerForEvent(menu, path[0]);
    menu.push_back(menuSeparator());
    menu.push_back(MI(L"Delete   Del", Ic::Trash2, plRemove, true));
    openAtPointer(std::move(menu));
}
