// Keys and mouse wheel in the maker, in the main window and in its text boxes. The code box has keys of its own.
#include <cwctype>

#include "modals/stack.h"
#include "plugins/canvas/codebox.h"
#include "plugins/canvas/edits.h"
#include "plugins/canvas/history.h"
#include "plugins/canvas/menus.h"
#include "plugins/canvas/selection.h"
#include "plugins/canvas/state.h"
#include "plugins/canvas/view.h"
#include "plugins/maker/box.h"
#include "plugins/maker/guide.h"
#include "plugins/maker/inspector/typing.h"
#include "plugins/maker/kinds.h"
#include "plugins/plugins.h"
#include "plugins/program/editor/operands.h"
#include "plugins/program/editor/requests.h"
#include "plugins/program/editor/variables.h"
#include "ui/drag.h"
#include "ui/ui.h"

static bool makerInFront() { return g_mo.kind == Mo::PluginMaker && g_moStack.empty(); }

static bool isSaveKey(unsigned vk) { return vk == 'S' && held(VK_CONTROL); }
static bool isModeKey(unsigned vk) { return vk == 'E' && held(VK_CONTROL); }
static bool isUndoKey(unsigned vk) { return vk == 'Z' && held(VK_CONTROL) && !held(VK_SHIFT); }
static bool isTestKey(unsigned vk) { return vk == VK_F5 || (vk == VK_RETURN && held(VK_CONTROL)); }

// ---- on the canvas ----

static void openGuideAtSelection() {
    const PlNode* node = plAt(g_ped.selPath);
    if (const PlKind* kind = node ? plKindOf(*node) : nullptr) plOpenGuide(kind->guide);
    g_ped.tab = PL_TAB_GUIDE; // without a selection, at the section that was shown last
    SetFocus(g_hwnd);
}

static void changeMode() { plSetMode(!g_ped.codeMode); }

static void quickAdd(const std::wstring& query) { plQuickAdd(plAddAnchor(), {}, query); }

static void selectEnd(bool last) {
    if (g_plRows.empty()) return;
    const PlRowInfo row = last ? g_plRows.back() : g_plRows.front();
    if (plAt(row.path)) plSelect(row.path, row.otherwise); // it may have been deleted since the last frame
}

static void foldSelection(bool fold) {
    const PlPath& selected = g_ped.selPath;
    if (selected.size() == 1 && g_ped.folded.contains(selected[0]) != fold) plToggleFold(selected[0]);
}

static bool commandKey(unsigned vk) {
    switch (vk) {
    case 'Z':
        if (held(VK_SHIFT)) plRedo();
        else plUndo();
        return true;
    case 'Y': plRedo(); return true;
    case 'D': plDuplicate(); return true;
    case 'C': plCopy(false); return true;
    case 'X': plCopy(true); return true;
    case 'V': plPaste(); return true;
    case 'K': quickAdd(L""); return true;
    case 'F': g_focusField = FIELD_PALETTE_SEARCH; return true;
    }
    return false;
}

// True if keys must not change the blocks. What is being dragged must still exist when it is dropped. And an incoming
// call may cover the text box in which the user types: the rest of the word, or Backspace, is not meant for the blocks.
static bool ignoresKeys() { return g_drag.active || g_fieldCover.alpha; }

static bool canvasKey(unsigned vk) {
    if (ignoresKeys()) return true;
    if (held(VK_CONTROL) && commandKey(vk)) return true;
    switch (vk) {
    case VK_INSERT: quickAdd(L""); return true;
    case VK_DELETE:
    case VK_BACK: plRemove(); return true;
    case VK_RETURN: plFocusFirst(); return true;
    case VK_HOME:
    case VK_END: selectEnd(vk == VK_END); return true;
    case VK_UP:
    case VK_DOWN: (held(VK_MENU) ? plMove : plNav)(vk == VK_UP ? -1 : 1); return true;
    case VK_RIGHT: foldSelection(false); return true;
    case VK_LEFT:
        if (g_ped.selPath.size() > 1) plSelect(plParent(g_ped.selPath));
        else foldSelection(true);
        return true;
    case VK_ESCAPE:
        if (g_ped.selPath.empty()) return false;
        plDeselect();
        return true;
    }
    return false;
}

// If the user's text box was scrolled out of view, Backspace deletes a letter there and not the selected block.
static bool passToScrolledBox(UINT message, WPARAM key) {
    if (!plFetchScrolledBox()) return false;
    SendMessageW(GetFocus(), message, key, 1); // 1: pressed once
    return true;
}

bool plKey(unsigned vk) {
    if (g_mo.kind != Mo::PluginMaker || !g_ped.open) return false;
    if (vk != VK_SHIFT && vk != VK_CONTROL && passToScrolledBox(WM_KEYDOWN, vk)) return true; // alone they type nothing
    if (isSaveKey(vk)) plSave();
    else if (vk == VK_F1) openGuideAtSelection();
    else if (g_ped.tab != PL_TAB_BUILD) return false;
    else if (isTestKey(vk)) plRunTest();
    else if (isModeKey(vk)) changeMode();
    else if (!(g_ped.codeMode ? plCodeToolKey(vk) : canvasKey(vk))) return false;
    repaint();
    return true;
}

bool plChar(wchar_t c) {
    if (g_mo.kind == Mo::PluginMaker && passToScrolledBox(WM_CHAR, WPARAM(c))) return true;
    if (!plCanvasShows() || ignoresKeys() || held(VK_CONTROL) || held(VK_MENU) || !iswalpha(wint_t(c))) return false;
    quickAdd({c});
    return true;
}

bool plWheel(POINT at, int delta, bool sideways) {
    if (!plCanvasShows() || !PtInRect(&g_plView, at)) return false;
    (sideways ? g_ped.panTo.x : g_ped.panTo.y) -= delta * px(80) / 120.0f; // 80 pixels a notch
    startAnim();
    repaint();
    return true;
}

// ---- in a text box ----

static void leaveBox(int slot) {
    bool searches = slot == FIELD_PALETTE_SEARCH || slot == FIELD_GUIDE_SEARCH || slot == FIELD_CODE_FIND;
    if (searches && !ftext(slot).empty()) fset(slot, L"");
    else if (slot == FIELD_CODE_FIND) plCodeFocus();
    else plLeaveBoxes();
}

// For actions after which the user goes on typing: the box keeps the focus.
static void afterTakingBoxes(void (*action)()) {
    plTakeBoxes();
    if (g_ped.nameTyped >= 0) plLeaveBoxes(); // this turns the name into an allowed one
    action();
}

static void afterLeavingBoxes(void (*action)()) {
    plLeaveBoxes();
    action();
}

static void focusSearch() { SetFocus(g_f[g_ped.codeMode ? FIELD_CODE_FIND : FIELD_PALETTE_SEARCH].hwnd); }

static bool isOneLineOperand(int slot) {
    return (slot >= FIELD_OPERAND && slot < FIELD_OPERAND_LONG) ||
           (slot >= FIELD_CONDITION && slot < FIELD_VARIABLE_NAME);
}

bool plFieldKey(int slot, WPARAM key) {
    if (!makerInFront() || !isMakerField(slot) || slot == FIELD_LIBRARY_SEARCH) return false;
    unsigned vk = unsigned(key);
    if (vk == VK_ESCAPE) leaveBox(slot);
    else if (!g_ped.open) return false;
    else if (isSaveKey(vk)) afterTakingBoxes(plSave);
    else if (isTestKey(vk)) afterTakingBoxes(plRunTest);
    else if (vk == VK_F1) afterLeavingBoxes(openGuideAtSelection);
    else if (isModeKey(vk) && g_ped.tab == PL_TAB_BUILD) afterLeavingBoxes(changeMode);
    else if (vk == 'F' && held(VK_CONTROL) && g_ped.tab == PL_TAB_BUILD) focusSearch();
    else if (vk == 'K' && held(VK_CONTROL) && plCanvasShows()) afterLeavingBoxes([] { quickAdd(L""); });
    else if (isUndoKey(vk) && !SendMessageW(g_f[slot].hwnd, EM_CANUNDO, 0, 0) && plCanvasShows())
        afterLeavingBoxes(plUndo); // the box itself has nothing to undo
    else if (vk == VK_F3 && slot == FIELD_CODE_FIND) plCodeFind();
    else if (vk == VK_RETURN && slot == FIELD_VARIABLE_NAME) plVarCommit();
    else if (vk == VK_RETURN && isOneLineOperand(slot)) plLeaveBoxes();
    else if (vk == VK_DOWN && slot == FIELD_PALETTE_SEARCH) SetFocus(g_hwnd); // the next arrow selects a block
    else if (vk != VK_TAB || !plTabToHiddenBox(slot, held(VK_SHIFT))) return false;
    repaint();
    return true;
}
