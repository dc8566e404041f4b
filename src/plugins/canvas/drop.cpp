// Changes the plugin when dragged blocks are released.
// A move marks the old blocks, inserts copies and then deletes the marked blocks. Marks stay on their nodes, so no path
// or index needs correcting, wherever the blocks are inserted. At the end no mark is left.
#include "plugins/canvas/drag.h"
#include "plugins/canvas/edits.h"
#include "plugins/canvas/selection.h"
#include "plugins/canvas/state.h"
#include "plugins/plugins.h"
#include "plugins/program/editor/blocks.h"
#include "plugins/program/editor/changes.h"
#include "plugins/program/editor/operands.h"
#include "ui/theme.h"
#include "ui/toasts.h"
#include "ui/window.h"

#include <span>

constexpr const char *OLD = "__old", *NEW = "__new";

// ---- marks ----

// Returns the path of the marked node in or below `node`, and removes its mark; empty if there is none.
static PlPath plFindMark(PlNode& node, const PlPath& path, const char* mark) {
    if (node.args.erase(mark)) return path;
    for (int branch : {PL_BODY, PL_ELSE}) {
        std::vector<PlNode>& list = plBranch(node, branch);
        for (int i = 0; i < (int)list.size(); i++)
            if (PlPath found = plFindMark(list[i], plChild(path, branch, i), mark); !found.empty()) return found;
    }
    return {};
}

static PlPath plFindNew() {
    for (int first : {0, PL_DRAFT_TOP}) // events, then loose stacks
        for (int top = first; plTop(top); top++)
            if (PlPath found = plFindMark(*plTop(top), {top}, NEW); !found.empty()) return found;
    return {};
}

static void plEraseMarked(std::vector<PlNode>& list, const char* mark) {
    std::erase_if(list, [mark](const PlNode& node) { return node.args.count(mark); });
    for (PlNode& node : list) {
        plEraseMarked(node.body, mark);
        plEraseMarked(node.elseBody, mark);
    }
}

static void plEraseAllMarked(const char* mark) {
    plEraseMarked(g_ped.handlers, mark);
    plEraseMarked(g_ped.drafts, mark);
}

static void markDraggedRun(size_t count) {
    for (PlNode& block : std::span(plAt(g_plDragPath), count)) block.args[OLD] = "1";
}

// ---- blocks ----

// Inserts blocks at the slot, whose node must exist, or without a slot on the canvas. Marks the first one as new.
static void plDrop(const PlSlot* slot, POINT corner, PlNode stack) {
    stack.body[0].args[NEW] = "1";
    if (!slot) {
        plSetPlace(stack, plCanvasPoint(corner));
        g_ped.drafts.push_back(std::move(stack));
        return;
    }
    plGiveChannels(stack.body, plOnOf(slot->path));
    PlNode& holder = *plAt(slot->path);
    std::vector<PlNode>& list = plBranch(holder, slot->branch);
    auto at = list.begin() + std::clamp(slot->index, 0, (int)list.size());
    list.insert(at, std::make_move_iterator(stack.body.begin()), std::make_move_iterator(stack.body.end()));
    if (holder.kind == "if" && slot->branch == PL_ELSE) holder.args["els"] = "1"; // stays when it is emptied
}

static void addBlock(const PlSlot* slot, POINT corner, PlNode stack) {
    plDrop(slot, corner, std::move(stack));
    plSelectMoved(plFindNew());
    plFocusFirst();
    if (!slot)
        toast(L"A loose block", L"It doesn't run until it's snapped under an event. Drag it under one.", C.textMuted,
              Ic::Info, 2600);
}

static void moveBlocks(const PlSlot* slot, POINT corner, PlNode stack) {
    PlNode& from = *plAt(plParent(g_plDragPath));
    if (!slot && from.kind == "stack" && from.body.size() == stack.body.size()) { // a whole loose stack
        plSetPlace(from, plCanvasPoint(corner));
        plChanged();
    } else {
        markDraggedRun(stack.body.size());
        plDrop(slot, corner, std::move(stack));
        plEraseAllMarked(OLD);
        plTidyDrafts();
        plSelectMoved(plFindNew());
    }
}

// ---- events ----

static void addEvent(POINT corner, PlNode event) {
    plSetPlace(event, plCanvasPoint(corner));
    plInsertAt({.path = {}, .index = (int)g_ped.handlers.size(), .topLevel = true, .valid = true}, std::move(event));
}

// An event that is dropped directly above loose stacks takes over their blocks.
static void moveEvent(int top, POINT corner) {
    PlNode& event = g_ped.handlers[top];
    plSetPlace(event, plCanvasPoint(corner));
    for (PlNode& stack : g_ped.drafts) {
        const POINT at = plWindowPoint(plPlaceOf(stack));
        if (abs(at.x - corner.x) >= px(60) || abs(at.y - corner.y - g_plGhostH) >= px(30)) continue;
        plGiveChannels(stack.body, gv(event, "on"));
        std::ranges::move(std::exchange(stack.body, {}), std::back_inserter(event.body));
    }
    plSelect({top});
    // The event stays where the user has dropped it, even at the edge of the view. Only if that was on another event,
    // it is drawn below that one, and the view must follow.
    g_plReveal = std::ranges::any_of(
        g_plStacks, [&](const PlStackBox& other) { return other.top != top && PtInRect(&other.box, corner); });
    plChanged();
}

// ---- the release ----

static void throwAway(const PlNode& dragged) {
    if (dragged.kind == "on") {
        plEraseEvent(g_plDragPath[0]);
    } else {
        markDraggedRun(dragged.body.size());
        plEraseAllMarked(OLD);
    }
    plSelectMoved({});
    toast(L"Deleted", L"Ctrl+Z brings it back.", C.textMuted, Ic::Trash2, 2200);
}

void plFinishDrag(const DragState& drag) {
    plAimDrag(drag); // the pointer may have moved since the last frame
    PlNode dragged = plDragged(drag);
    const PlSlot* slot = std::exchange(g_plSnapOk, false) ? &g_plSnap : nullptr;
    bool isNew = drag.kind == DRAG_NEW_BLOCK, isEvent = dragged.kind == "on";
    bool gone = (!isEvent && dragged.body.empty()) || (slot && !plAt(slot->path));
    if (gone || !plCanvasShows() || (isNew && plOverPalette(drag))) return; // a new block was put back

    plFreezePositions(true);
    POINT corner = plDragCorner(drag);
    if (plOverPalette(drag)) throwAway(dragged);
    else if (isEvent && isNew) addEvent(corner, std::move(dragged));
    else if (isEvent) moveEvent(g_plDragPath[0], corner);
    else if (isNew) addBlock(slot, corner, std::move(dragged));
    else moveBlocks(slot, corner, std::move(dragged));
}
