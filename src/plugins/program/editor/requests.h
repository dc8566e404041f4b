// What the maker asks of the service: to store the plugin, and to try one of its events.
// Called by buttons, keys and menus of the maker; the answers arrive in plugins/server. UI thread only.
// Both compile what is typed first when the maker is in code mode. The check, plSendCheck(), is in plugins.h.
#pragma once

// Refused, with a toast, offline and while the code does not compile; ignored while one is in flight. What was saved
// elsewhere since is not replaced without a question, so the list of my plugins is asked for first.
void plSave();
void plSendHeldSave(); // the list has come, or will not

void plRunTest(); // shows the Test panel

int plEventToTest(); // g_ped.testEvent, else the selection's event, else the first

// g_plResets when the answer to a save was lost. Until the list of my plugins tells what became of it nothing is saved:
// a new plugin would be made a second time.
extern int g_plSaveInDoubt;
