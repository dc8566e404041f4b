// Opening a plugin in the maker, and whether it holds unsaved work.
// Called by the start screen, "My plugins", the guide's examples, the title bar. UI thread only.
// Call plAskDiscard() of plugins.h before you replace an open plugin.
#pragma once
#include <memory>
#include <string>

#include "net/packet.h"
#include "platform/platform.h"

struct PlOpening {
    long long pid = 0; // 0: a new plugin
    std::string name, descr;
    int icon = 0;
    std::string img;
    std::string code; // the document as JSON
    int latest = 0;   // version
    bool published = false;
    int installs = 0;
};

// Replaces g_ped and shows the Build tab. If the code can't be read, shows a notice, changes nothing and returns false.
bool plOpenDraft(const PlOpening& plugin);
void plShowStartScreen(); // closes the plugin without saving it

void plOpenSaved(); // drops all edits and opens the newest version that is in the list of plugins

bool plDirty(); // true if it has unsaved changes; always true for a plugin that was never saved

// Returns the unsaved work, which is kept for the next start; null if there is none. Each change gives another object.
std::shared_ptr<const Rec> plUnfinished();
void plReopenUnfinished(const Rec& work); // opens it again after a start, while the maker is closed

void plMineMenu(RECT anchor); // "New plugin" and the user's own plugins
void plForgetOthersWork();    // after a sign-in: closes a plugin that another account has left open
bool plKeepsField(int slot);  // true if the text field belongs to the open plugin: it keeps its text after a sign-out
