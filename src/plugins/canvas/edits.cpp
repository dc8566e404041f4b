#include "plugins/canvas/edits.h"

#include "plugins/canvas/selection.h"
#include "plugins/canvas/shapes.h"
#include "plugins/canvas/state.h"
#include "plugins/canvas/view.h"
#include "plugins/program/editor/blocks.h"
#include "plugins/program/editor/changes.h"
#include "plugins/program/editor/limits.h"
#include "plugins/program/editor/operands.h"

// ---- the selected block ----

// Null also for an "Otherwise" row, which is not a block.
static PlNode* selectedNode() { return g_ped.selElse ? nullptr : plAt(g_ped.selPath); }

static std::vector<PlNode>::iterator listPosition(const PlPath& path) {
    std::vector<PlNode>& list = *plListOf(path);
    return list.begin() + (plAt(path) - list.data()); // a loose stack's path doesn't end with its index
}

// Returns what is selected after a removal: the node that is now at this place, or the one before, or the parent.
static PlPath successorOf(PlPath path) {
    if (path.size() == 1 && path[0] >= PL_DRAFT_TOP) return {};
    int count = (int)plListOf(path)->size();
    if (count == 0) return plParent(path);
    path.back() = std::min(path.back(), count - 1);
    return path;
}

void plDuplicate() {
    const PlNode* node = selectedNode();
    PlPath path = g_ped.selPath;
    if (!node || (path.size() == 1 && !plRoomForEvents())) return;
    PlNode copy = *node;
    if (path.size() == 1) plPlaceNew(copy, node);
    if (copy.kind == "on") {
        std::string on = gv(copy, "on");
        if (on == "command" || on == "function") copy.args["name"] = plFreeName(on, gv(copy, "name"));
        plInsertEvent(path[0] + 1, std::move(copy));
    } else {
        plListOf(path)->insert(listPosition(path) + 1, std::move(copy));
    }
    path.back()++;
    plSelectMoved(path);
}

void plEraseEvent(int index) {
    std::set<int> folded;
    for (int top : g_ped.folded)
        if (top != index) folded.insert(top > index ? top - 1 : top);
    g_ped.folded = std::move(folded);
    g_ped.handlers.erase(g_ped.handlers.begin() + index);
}

void plRemove() {
    const PlNode* node = selectedNode();
    if (!node) return;
    PlPath path = g_ped.selPath;
    if (plListOf(path) == &g_ped.handlers) plEraseEvent(path[0]);
    else plListOf(path)->erase(listPosition(path));
    plSelectMoved(successorOf(path));
}

void plWrap(const std::string& kind) {
    PlNode* node = selectedNode();
    if (!node || g_ped.selPath.size() < 3) return; // an event can't be inside a block
    PlNode wrapper = plNew(kind, plOnOf(g_ped.selPath));
    wrapper.body.push_back(std::move(*node));
    *node = std::move(wrapper);
    plSelectMoved(g_ped.selPath);
    plFocusFirst();
}

void plUnwrap() {
    PlPath path = g_ped.selPath;
    PlNode* node = plAt(path);
    if (!node || path.size() < 3 || !plHasKids(*node)) return;
    std::vector<PlNode> kept = std::move(node->body);
    std::ranges::move(node->elseBody, std::back_inserter(kept));
    std::vector<PlNode>& list = *plListOf(path);
    list.insert(list.erase(listPosition(path)), kept.begin(), kept.end());
    plSelectMoved(successorOf(path));
}

void plMove(int dir) {
    PlPath from = g_ped.selPath, to = from;
    if (!plAt(from) || plListOf(from) == &g_ped.drafts) return; // loose stacks have no order
    to.back() += dir;
    if (!plAt(to)) return;
    std::swap(*plAt(from), *plAt(to));
    if (from.size() == 1) {
        bool folded = g_ped.folded.erase(from[0]);
        if (g_ped.folded.erase(to[0])) g_ped.folded.insert(from[0]);
        if (folded) g_ped.folded.insert(to[0]);
    }
    plSelectMoved(to);
}

// ---- the canvas ----

// If the selected block gets hidden by this, its event is selected instead.
static void fold(int top) {
    g_ped.folded.insert(top);
    if (g_ped.selPath.size() < 2 || g_ped.selPath[0] != top) return;
    g_ped.selPath = {top};
    g_ped.selElse = false;
    plLoadFields();
}

void plToggleFold(int top) {
    if (top < 0 || top >= (int)g_ped.handlers.size()) return;
    if (!g_ped.folded.erase(top)) fold(top);
}

// After an undo, `folded` may contain events that no longer exist.
bool plAllFolded() {
    int count = (int)g_ped.handlers.size();
    return count > 0 && std::ranges::count_if(g_ped.folded, [count](int top) { return top < count; }) == count;
}

void plToggleAllFolds() {
    bool unfold = plAllFolded();
    g_ped.folded.clear();
    for (int top = 0; !unfold && top < (int)g_ped.handlers.size(); top++) fold(top);
}

void plCleanUp() {
    int y = PL_HAT + 1; // of the first one; the layout moves each below the one before it
    for (std::vector<PlNode>* list : {&g_ped.handlers, &g_ped.drafts})
        for (PlNode& entry : *list) plSetPlace(entry, {0, y++});
    plPanHome();
    plChanged();
}
