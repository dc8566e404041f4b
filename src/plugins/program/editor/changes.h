// What follows every edit of the plugin: it is counted, and a little later checked and made an undo step.
// Called by everything that changes g_ped's document or details. UI thread only.
// Edits that follow each other within the wait become one step and one check.
#pragma once

void plChanged(); // ends every edit; paths into loose stacks that were kept elsewhere may be stale afterwards

void plTidyDrafts(); // drops empty loose stacks and keeps the selection on its block; a whole stack is never selected
