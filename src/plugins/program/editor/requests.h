// What the maker asks of the service: to store the plugin, and to try one of its events.
// Called by buttons, keys and menus of the maker; the answers arrive in plugins/server. UI thread only. In code mode,
// both compile the typed text first. The check, plSendCheck(), is in plugins.h.
#pragma once

// Saves the plugin. Shows a notice instead while offline or if the code does not compile; does nothing while a save is
// pending. Requests the list of the user's plugins first, to ask before it replaces a newer version from elsewhere.
void plSave();
void plSendHeldSave(); // called when that list has arrived or was refused

void plRunTest(); // shows the Test panel

int plEventToTest(); // index in g_ped.handlers: the event chosen in the Test panel, or the selected one, or 0

// Equal to g_plResets if the answer to a save of the open plugin was lost. Nothing is saved until the list of the
// user's plugins tells whether it succeeded, because a new plugin would be created a second time.
extern int g_plSaveInDoubt;
