// What must follow every edit of the plugin: it is counted, and a little later it becomes an undo step and is checked.
// Called by all that changes the document or the details in g_ped. UI thread only. Quick edits become one step.
#pragma once

void plChanged(); // call it last in an edit: paths into loose stacks may be wrong afterwards

void plTidyDrafts(); // removes empty loose stacks and corrects the selection's path; a whole stack is never selected
