// Undo and redo of the blocks and details, as whole states of the plugin.
// Called by keys, the toolbar, and the check's timer. UI thread only.
// Code mode takes no snapshots: the code box has its own undo.
#pragma once

void plSnapshot(); // adds the current state as an undo step, unless the last step is the same
void plUndo();
void plRedo();
