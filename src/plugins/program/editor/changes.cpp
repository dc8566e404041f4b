/*
 * Counts an edit, drops loose stacks that it emptied, and restarts the delay before the check.
 */
#include "plugins/program/editor/changes.h"

#include "plugins/canvas/state.h"
#include "ui/window.h"

void plChanged() {
    constexpr unsigned CHECK_AFTER_MS = 450;
    plTidyDrafts();
    g_ped.changes++;
    g_ped.testLit.clear();
    // Setting a running timer again restarts it, so the 450 ms count from the last edit.
    SetTimer(g_hwnd, TIMER_PLUGIN_CHECK, CHECK_AFTER_MS, nullptr);
    repaint();
}

void plTidyDrafts() {
    PlPath& selected = g_ped.selPath;
    // Runs backwards, so an erase cannot shift stacks still to be visited.
    for (int i = (int)g_ped.drafts.size() - 1; i >= 0; i--) {
        if (!g_ped.drafts[i].body.empty()) continue;
        g_ped.drafts.erase(g_ped.drafts.begin() + i);
        if (selected.empty()) continue;
        // With stack 2 selected, erasing stack 0 makes the selection stack 1.
        if (selected[0] == PL_DRAFT_TOP + i) selected.clear();
        else if (selected[0] > PL_DRAFT_TOP + i) selected[0]--;
    }
    if (selected.size() == 1 && selected[0] >= PL_DRAFT_TOP) selected.clear();
}
