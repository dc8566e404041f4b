// Thousands of random edits: none loses a block or leaves a mark on one, and undo reverts each of them.
#include "plugins/canvas/drag.h"
#include "plugins/canvas/edits.h"
#include "plugins/canvas/history.h"
#include "plugins/maker/build.h"
#include "plugins/maker/kinds.h"
#include "plugins/maker/on_canvas.h"
#include "plugins/plugins.h"
#include "plugins/program/editor/blocks.h"
#include "ui/canvas.h"

#include <random>

struct MakerRandomEdits : OnCanvas {
    // The fixed seed gives the same sequence in every run, so a failing edit can be reached again.
    std::mt19937 random{20};
    // A count of 0 would make the remainder undefined, so lists that may be empty are checked
    // before they get here.
    int any(size_t count) { return int(random() % count); }

    static int blocks() {
        // Each draft is a stack node around loose blocks. Taking one off per draft keeps the sum
        // steady when a drop on free canvas creates a stack or empties one.
        return plCountBlocks(g_ped.handlers) + plCountBlocks(g_ped.drafts) - (int)g_ped.drafts.size();
    }

    static bool marked(const std::vector<PlNode>& list) {
        return std::ranges::any_of(list, [](const PlNode& node) {
            return node.args.count("__old") || node.args.count("__new") || marked(node.body) || marked(node.elseBody);
        });
    }

    // Uses a tiny view: whole frames would take minutes, and rows and slots outside the view exist, too.
    static void layOut() {
        Canvas canvas(120, 120);
        beginFrame();
        plPaintCanvas({0, 0, 120, 120});
    }

    POINT somewhere() {
        if (g_plSlots.empty() || any(4) == 0) return {any(900), any(900)};
        const PlSlot& slot = g_plSlots[any(g_plSlots.size())];
        return {slot.x + any(20), slot.y + any(20)};
    }

    void dropAt(POINT at) {
        g_drag.active = true;
        followPointer(g_drag.kind, at);
        if (any(2)) layOut(); // otherwise a flick: a drop without a frame
        // The exchange empties g_drag before plFinishDrag starts, so the drop works on its own
        // copy and the next drag begins from nothing.
        plFinishDrag(std::exchange(g_drag, {}));
    }

    void moveSelected(bool toPalette) {
        if (g_ped.selPath.empty()) return;
        int before = blocks();
        plDragBlock(g_ped.selPath, {}, {});
        g_plDragOne = any(2);
        dropAt(toPalette ? middle(g_plPal) : somewhere());
        // A drop on the palette deletes, and a dragged block can take others along, so the count
        // must fall but not by exactly one.
        EXPECT_TRUE(toPalette ? blocks() < before : blocks() == before);
    }

    void edit() {
        if (!g_plRows.empty()) {
            PlRowInfo row = g_plRows[any(g_plRows.size())];
            plSelect(row.path, row.otherwise);
        }
        const char* kind = PL_KINDS[any(PL_KINDS.size())].key;
        switch (any(16)) {
        case 0: return plRemove();
        case 1: return plDuplicate();
        case 2: return plWrap(any(2) ? "if" : "repeat");
        case 3: return plUnwrap();
        case 4: return plMove(any(2) ? 1 : -1);
        case 5: return plCopy(any(2));
        case 6: return plPaste();
        case 7: return any(3) ? plToggleFold(any(4)) : plCleanUp();
        case 8: return moveSelected(true);
        case 9:
        case 10: plInsert(kind); return;
        case 11:
        case 12: plDragNewBlock(kind, {}, {}); return dropAt(somewhere());
        // 13, 14 and 15 land here, so three edits in sixteen move an existing block.
        default: return moveSelected(false);
        }
    }
};

TEST_F(MakerRandomEdits, AreUndoneOneByOne) {
    open("setting channel log \"Log\"\non join {\n send to log 1\n if x > 1 {\n call f\n } else {\n stop\n }\n}\n"
         "on command go {\n repeat 2 {\n reply 2\n }\n}\nfunction f {\n wait 5 seconds\n}");
    copyToClipboard(g_hwnd, L"send 0");
    // Far to the left, so that no drop meant for the canvas hits the palette by chance and deletes
    // blocks.
    g_plPal = {-90000, 0, -80000, 100};
    const std::string first = plState();
    size_t steps = 0;
    for (int round = 0; round < 50; round++) { // the history keeps 120 steps
        std::vector<std::string> states{first};
        for (int i = 0; i < 60; i++) {
            layOut();
            edit();
            g_toasts.clear();
            ASSERT_FALSE(marked(g_ped.handlers) || marked(g_ped.drafts));
            ASSERT_TRUE(g_ped.selPath.empty() || plAt(g_ped.selPath));
            ASSERT_TRUE(std::ranges::none_of(g_ped.drafts, [](const PlNode& stack) { return stack.body.empty(); }));
            // Records the edit as one step. An edit that changed nothing must not become a step,
            // or the undos below would fall behind the states.
            plSnapshot();
            if (std::string state = plState(); state != states.back()) states.push_back(state);
        }
        steps += states.size() - 1;
        // The newest state is dropped first, as it is the current one. With {first, A, B}, the
        // first undo must give A and the second one first; then the list is empty and the next
        // round starts from the same plugin.
        for (states.pop_back(); !states.empty(); states.pop_back()) {
            plUndo();
            ASSERT_EQ(plState(), states.back()) << "round " << round << ", back to step " << states.size() - 1;
        }
    }
    EXPECT_GT(steps, 2000u);
}
