// How the keyboard comes to a text field, other than by a click on it. Called by fields and dialogs. UI thread only.
#pragma once

extern int g_lastField; // the slot that had the focus last, or has it; -1 none yet

void tabInto(int slot); // text of one line is selected, so that typing replaces it
void refocus(int slot); // after a press, which took the focus away: back to the field that had it, or else to this one
