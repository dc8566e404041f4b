// Opening a plugin in the maker, and whether it holds unsaved work.
// Called by the start screen, "My plugins", the guide's examples, the title bar. UI thread only.
// Whoever may replace an open plugin asks first, with plAskDiscard() of plugins.h.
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

// Replaces g_ped and shows the Build tab. False, with a toast and nothing changed, when the code cannot be read.
bool plOpenDraft(const PlOpening& plugin);
void plShowStartScreen(); // lets go of the open plugin

void plOpenSaved(); // the newest version of it that is known, in place of what was edited

bool plDirty(); // a plugin that was never saved always is

// Unsaved work for the next run: null when there is none, and another object after each change.
std::shared_ptr<const Rec> plUnfinished();
void plGoOnWith(const Rec& work); // back into the closed maker

void plMineMenu(RECT anchor); // "New plugin" and the user's own
void plForgetOthersWork();    // after a sign-in: lets go of a plugin that another account left in the maker
bool plHolds(int slot);       // a box of the maker while a plugin is open: its author may come back to it
