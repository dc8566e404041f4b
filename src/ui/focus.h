// Gives the focus to text fields. Called by fields, screens and dialogs. UI thread only.
#pragma once

extern int g_lastField; // the field that has the focus, or had it last; -1: none yet

void tabInto(int slot); // selects its text if it is of one line, so that typing replaces it
void refocus(int slot); // for buttons, whose click takes the focus away: back to the last field, or else to `slot`
