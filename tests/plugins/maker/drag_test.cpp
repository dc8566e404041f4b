// Dragging blocks, and what their drop does.
#include "plugins/canvas/drag.h"
#include "plugins/canvas/edits.h"
#include "plugins/maker/on_canvas.h"

// Performs whole drags with the pointer. The tests say where the top left corner of the block
// should land, and the helpers work out the pointer position from where it was gripped.
struct MakerDrag : OnCanvas {
    void dragTo(const PlPath& path, POINT corner, int held = 0) {
        modifiers = held;
        press(gripOf(path));
        modifiers = 0; // the key only counts when the drag begins
        // The detour over free ground lifts the block out, so the rows below it close up before it
        // is dropped.
        move(freeGround());
        move(grip(corner));
        release(grip(corner));
    }
    void dragNew(const std::string& title, POINT corner) {
        RECT text = *find(title, g_plPal);
        POINT from{text.left, middle(text).y};
        press(from);
        // The distance between pointer and corner is set by the press, so the target can only be
        // worked out after it.
        POINT to{corner.x + g_plGrab.x, corner.y + g_plGrab.y};
        move(to);
        release(to);
    }
    // The corner that a block attached directly under this one would have.
    static POINT below(const PlPath& path) { return {row(path).x, row(path).y + row(path).h}; }
};

TEST_F(MakerDrag, AltOrCtrlMovesOneBlockAlone) {
    for (int held : {ALT, CTRL}) {
        open(FOUR);
        int changes = g_ped.changes;
        dragTo({0, 0, 1}, cornerOf({0, 0, 3}), held); // the last block has moved up meanwhile
        EXPECT_EQ(outline(), "on{1 3 4 2}");
        EXPECT_EQ(g_ped.selPath, (PlPath{0, 0, 3}));
        // Taking the block out and putting it back count as one change together.
        EXPECT_EQ(g_ped.changes, changes + 1);
        // These two marks are needed only during the move and must not stay in the plugin.
        for (const PlNode& block : g_ped.handlers[0].body)
            EXPECT_FALSE(block.args.count("__old") || block.args.count("__new"));
    }
}

TEST_F(MakerDrag, DraggingABlockMovesThoseBelowIt) {
    open(std::string("on leave {\n if x > 1 {\n } else {\n }\n}\n") + FOUR);
    PlRowInfo otherwise = row({0, 0, 0}, true);
    // The target is the start of the Otherwise branch, 18 to the right of its row and directly
    // below it. Without a key, block 2 takes 3 and 4 along.
    dragTo({1, 0, 1}, {otherwise.x + 18, otherwise.y + otherwise.h});
    EXPECT_EQ(outline(), "on{ifelse{2 3 4}} on{1}");
    EXPECT_EQ(g_ped.selPath, (PlPath{0, 0, 0, 1, 0}));
    EXPECT_GT(g_plStacks[1].box.top, g_plStacks[0].box.bottom) << "the second event has made room";
}

TEST_F(MakerDrag, ABlockSnapsWithin70PixelsAcrossAnd34Down) {
    // The first case is the furthest corner that still snaps; the other two are one pixel beyond
    // it in one direction.
    for (auto [dx, dy, snaps] : {std::tuple(70, 34, true), std::tuple(71, 0, false), std::tuple(0, 35, false)}) {
        open("on join {\n send 1\n}");
        dragNew("Delete the message", {below({0, 0, 0}).x + dx, below({0, 0, 0}).y + dy});
        EXPECT_EQ(outline(), snaps ? "on{1 delete}" : "on{1} stack{delete}");
        EXPECT_EQ(toasted("A loose block"), !snaps);
    }
}

TEST_F(MakerDrag, TheGapFollowsThePointerWithoutClosing) {
    open(FOUR);
    POINT first = cornerOf({0, 0, 0});
    press(middle(*find("Reply", g_plPal)));
    // The steps of 9 go down to 126, which is three rows of 42.
    for (int dy = 0; dy <= 126; dy += 9) {
        // One frame for each move, as on the screen
        SendMessageW(g_hwnd, WM_MOUSEMOVE, 0, MAKELPARAM(first.x + g_plGrab.x, first.y + g_plGrab.y + dy));
        UpdateWindow(g_hwnd);
        ASSERT_TRUE(g_plSnapOk) << dy;
        // The gap moves on once the block is 22 below a row's start: at 18, 38 / 42 gives 0, and
        // at 27, 47 / 42 gives 1. At 126 it is 146 / 42, or 3.
        EXPECT_EQ(g_plSnap.index, (dy + 20) / 42);
        // The gap is at index 3 at most and therefore above the last block, which stays one row
        // lower throughout.
        EXPECT_EQ(row({0, 0, 3}).y, first.y + 4 * 42);
    }
    move(middle(g_plPal));
    release(middle(g_plPal));
    EXPECT_EQ(outline(), "on{1 2 3 4}") << "a new block that returns to the palette is discarded";
}

TEST_F(MakerDrag, AQuickDropDoesNotPutBlocksIntoThemselves) {
    open("on join {\n send 1\n repeat 2 {\n send 2\n }\n}");
    // The target is inside the repeat, which is itself dragged along below block 1. It must be
    // refused even when no frame has updated the place to snap to.
    POINT inside = grip(cornerOf({0, 0, 1, 0, 0}));
    press(gripOf({0, 0, 0}));
    SendMessageW(g_hwnd, WM_MOUSEMOVE, 0, MAKELPARAM(inside.x, inside.y)); // and no frame in between
    release(inside);
    EXPECT_EQ(outline(), "on stack{1 repeat{2}}");
}

TEST_F(MakerDrag, LooseStacksFormMoveSplitAndJoin) {
    open(FOUR);
    // Loose stacks follow the same path scheme as events, but their first index counts from
    // PL_DRAFT_TOP.
    const PlPath loose{PL_DRAFT_TOP, 0, 0};
    POINT at = freeGround();
    dragTo({0, 0, 1}, at);
    EXPECT_EQ(outline(), "on{1} stack{2 3 4}");
    EXPECT_EQ(g_ped.selPath, loose);

    // Ten pixels away is well within the range for snapping, so only leaving out the stack's own
    // old place lets it stay there.
    dragTo(loose, {at.x - 10, at.y + 10});
    EXPECT_EQ(cornerOf(loose).x, at.x - 10) << "it does not snap to its old place";
    dragTo(loose, {at.x, at.y - 200}, ALT);
    EXPECT_EQ(outline(), "on{1} stack{3 4} stack{2}");
    // The remaining two blocks go below block 2. With one stack gone, the joined one is first
    // again, and the selected block 3 has index 1 in it.
    dragTo(loose, below({PL_DRAFT_TOP + 1, 0, 0}));
    EXPECT_EQ(outline(), "on{1} stack{2 3 4}");
    EXPECT_EQ(g_ped.selPath, (PlPath{PL_DRAFT_TOP, 0, 1}));

    // 50 across and 20 down are within snapping range, so the event takes the stack below it.
    POINT above{at.x - 50, at.y - 200 - 90 + 20}; // the event's lower edge is 20 below the stack's top
    dragTo({0}, above);
    EXPECT_EQ(outline(), "on{1 2 3 4}");
    EXPECT_EQ(cornerOf({0}).y, above.y) << "it stays where it was dropped";
}

TEST_F(MakerDrag, DroppingOnThePaletteDeletes) {
    open(std::string(FOUR) + "on leave {\n send 5\n}");
    // Folds are stored by index, so deleting the first event has to turn 1 into 0.
    g_ped.folded = {1};
    press(gripOf({0, 0, 2}));
    move(middle(g_plPal));
    EXPECT_TRUE(shows("Drop to delete"));
    EXPECT_TRUE(g_scrollAreas.empty()) << "scroll bars would be drawn over it";
    release(middle(g_plPal));
    EXPECT_EQ(outline(), "on{1 2} on{5}");
    EXPECT_TRUE(toasted("Deleted"));
    drag(gripOf({0}), middle(g_plPal));
    EXPECT_EQ(outline(), "on{5}");
    EXPECT_EQ(g_ped.folded, std::set<int>{0});
    EXPECT_TRUE(g_ped.selPath.empty());
}

TEST_F(MakerDrag, ANewBlockScrollsAtTheLeftEdgeOnlyWhenItReturnsThere) {
    open(FOUR);
    // The palette is on the left, so a new block must cross this edge on its way in. Scrolling
    // there has to wait until the block has once been further inside.
    const POINT edge{g_plView.left + 10, freeGround().y};
    press(middle(*find("Send a message", g_plPal)));
    move(edge);
    EXPECT_EQ(g_ped.panTo.x, 0);
    move(freeGround());
    move(edge);
    EXPECT_LT(g_ped.panTo.x, 0);
    release(edge);
}

TEST_F(MakerDrag, ANewEventNeverSnapsAndComesLast) {
    open(std::string(FOUR) + "on leave {\n}");
    POINT at = cornerOf({0, 0, 2});
    dragNew("Every few minutes", at);
    EXPECT_EQ(outline(), "on{1 2 3 4} on on");
    EXPECT_EQ(g_ped.selPath, PlPath{2});
    EXPECT_GT(g_plStacks[2].box.top, g_plStacks[0].box.bottom) << "it covers no blocks";
}

TEST_F(MakerDrag, DraggedBlocksReturnWhenTheWindowLosesThePointer) {
    // In both cases the button's release may never reach the window, so the drag has to end here.
    for (auto [message, how] : {std::pair<UINT, WPARAM>(WM_SIZE, SIZE_MINIMIZED), {WM_ACTIVATEAPP, FALSE}}) {
        open(FOUR);
        press(gripOf({0, 0, 1}));
        move(freeGround());
        SendMessageW(g_hwnd, message, how, 0); // the button is released elsewhere
        resize(1400, 900);
        EXPECT_FALSE(plDragging());
        // If the drag were still going on, this click on the palette would delete the blocks.
        click(POINT{g_plPal.left + 3, g_plPal.top + 3});
        EXPECT_EQ(outline(), "on{1 2 3 4}");
    }
}

TEST_F(MakerDrag, ABlockDeletedWhileItIsDraggedIsNotDropped) {
    open(FOUR);
    press(gripOf({0, 0, 3}));
    move(freeGround());
    plRemove(); // removes the event, which is selected
    frame();
    // The dragged block went with its event, so the release must not bring it back.
    release(freeGround());
    EXPECT_EQ(outline(), "");
}
