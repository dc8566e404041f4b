/*
 * Keeps the selection in g_ped as a path plus a flag for the "Otherwise" row, and works out from
 * it where new nodes go. An insertion runs from plInsert() through plInsertAt() to addEvent() or
 * addBlock(), which return the new path; that path is then selected before the first text box gets
 * the focus. Moving with the keys and anchoring quick add use g_plRows, the rows as they were last
 * laid out.
 */
#include "plugins/canvas/selection.h"

#include "plugins/canvas/state.h"
#include "plugins/canvas/view.h"
#include "plugins/maker/page.h"
#include "plugins/program/editor/blocks.h"
#include "plugins/program/editor/changes.h"
#include "plugins/program/editor/limits.h"
#include "plugins/program/editor/operands.h"
#include "ui/scroll.h"
#include "ui/theme.h"
#include "ui/toasts.h"
#include "ui/window.h"

// ---- selecting ----

void plSelect(PlPath path, bool otherwise) {
    // Only a block inside the event needs it unfolded; selecting the event itself leaves it
    // folded.
    if (path.size() > 1) g_ped.folded.erase(path[0]);
    // Has to run before selPath is replaced, as it compares the old path with the new one.
    if (g_ped.panel == PL_PANEL_EDIT && path != g_ped.selPath) plScrollToTop(SCROLL_PANEL);
    g_ped.selPath = std::move(path);
    g_ped.selElse = otherwise;
    g_ped.focusField = -1;
    SetFocus(g_hwnd);
    plLoadFields();
    g_plReveal = true;
    repaint();
}

void plDeselect() { plSelect({}); }

void plSelectMoved(PlPath path) {
    g_ped.lastField = -1;
    plSelect(std::move(path));
    plChanged();
}

// Returns the index in g_plRows, or -1 if the selection was not laid out.
static int selectedRow() {
    int i = (int)g_plRows.size() - 1;
    while (i >= 0 && (g_plRows[i].path != g_ped.selPath || g_plRows[i].otherwise != g_ped.selElse)) i--;
    return i;
}

void plNav(int delta) {
    if (g_plRows.empty()) return;
    int from = selectedRow(), last = (int)g_plRows.size() - 1;
    // From row 4 of rows 0 to 5, a delta of 3 stops at 5.
    int to = from >= 0 ? std::clamp(from + delta, 0, last) : delta > 0 ? 0 : last;
    // The rows may be older than the document, so a path that no longer leads to a node is not
    // selected.
    if (to != from && plAt(g_plRows[to].path)) plSelect(g_plRows[to].path, g_plRows[to].otherwise);
}

RECT plAddAnchor() {
    int i = selectedRow();
    if (i < 0) return g_plAddBtn;
    const PlRowInfo& row = g_plRows[i];
    int bottom = row.y + row.h;
    if (bottom <= g_plView.top || bottom >= g_plView.bottom - px(60)) return g_plAddBtn;
    int left = std::max<int>(g_plView.left + px(10), row.x + px(20)), top = bottom + px(8);
    return {left, top, left + px(360), top + 1};
}

// ---- inserting ----

PlTarget plAfterSel() {
    bool selected = plAt(g_ped.selPath);
    // With no events this is {-1}, which leads to no node, and the result is {}.
    PlPath path = selected ? g_ped.selPath : PlPath{(int)g_ped.handlers.size() - 1};
    PlNode* node = plAt(path);
    if (!node) return {};
    // With [2, 0, 3] selected, a block that holds no others, the target is index 4 in branch 0 of
    // [2]. An event [2] with three blocks gives index 3 in its own body.
    if (path.size() > 1 && !plHasKids(*node))
        return {.path = plParent(path), .branch = path[path.size() - 2], .index = path.back() + 1, .valid = true};
    int branch = node->kind == "if" && g_ped.selElse ? PL_ELSE : PL_BODY;
    return {.path = path, .branch = branch, .index = (int)plBranch(*node, branch).size(), .valid = true};
}

void plInsertEvent(int index, PlNode event) {
    std::set<int> folded;
    // Folded events are remembered by index, so those from the insertion point on move up by one:
    // {1, 3} becomes {1, 4} for an insertion at 2.
    for (int top : g_ped.folded) folded.insert(top >= index ? top + 1 : top);
    g_ped.folded = std::move(folded);
    g_ped.handlers.insert(g_ped.handlers.begin() + index, std::move(event));
}

// These two return the path of the new node, or an empty one if it was not added.
static PlPath addEvent(const PlTarget& target, PlNode event) {
    if (!plRoomForEvents()) return {};
    int count = (int)g_ped.handlers.size();
    const PlPath& after = target.valid && !target.path.empty() ? target.path : g_ped.selPath;
    int index = target.valid && target.topLevel ? target.index : after.empty() ? count : after[0] + 1;
    // If the selection is in a loose stack, its number is beyond the events, and the new event
    // goes to the end.
    index = std::clamp(index, 0, count);
    if (gv(event, "x").empty()) plPlaceNew(event, nullptr); // a dropped event already has its place
    plInsertEvent(index, std::move(event));
    return {index};
}

static PlPath addBlock(PlTarget target, PlNode block) {
    if (g_ped.handlers.empty()) {
        toast(L"Add an event first", L"Blocks run when something happens - start with a \"When...\" block.", AMBER,
              Ic::Info, 2800);
        return {};
    }
    // A place between events can't hold a block, so the selection decides instead.
    if (!target.valid || target.topLevel) target = plAfterSel();
    PlNode* holder = plAt(target.path);
    if (!holder) return {};
    std::vector<PlNode>& list = plBranch(*holder, target.branch);
    int index = std::clamp(target.index, 0, (int)list.size());
    list.insert(list.begin() + index, std::move(block));
    return plChild(target.path, target.branch, index);
}

bool plInsertAt(PlTarget target, PlNode node) {
    PlPath path = node.kind == "on" ? addEvent(target, std::move(node)) : addBlock(std::move(target), std::move(node));
    if (path.empty()) return false;
    // Selecting moves the focus to the canvas and clears focusField, so plFocusFirst() has to come
    // after it.
    plSelectMoved(std::move(path));
    plFocusFirst();
    return true;
}

bool plInsert(const std::string& key, PlTarget target) {
    // Resolved here already, because the type of the surrounding event is needed to create the
    // node.
    if (!target.valid) target = plAfterSel();
    const std::string event = plOnOf(target.path.empty() ? g_ped.selPath : target.path);
    std::vector<PlNode> nodes{plNew(key, event)};
    plGiveChannels(nodes, event);
    return plInsertAt(std::move(target), std::move(nodes[0]));
}
