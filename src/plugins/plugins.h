// Entry points of the plugin code, for the dispatcher, the window procedures, the dialogs and a drop. UI thread only.
#pragma once
#include <functional>
#include <string>

#include "net/packet.h"
#include "platform/platform.h"

struct DragState;

bool plOnPacket(Pkt& p); // handles packets whose type begins with "pl_"; false if it isn't a known one

// Handles the answer to a request of type `ctx`. Returns true if nothing else has to be done with it.
bool plOnResult(const std::string& ctx, bool ok, const std::wstring& message);

void plStopWaiting(); // the connection is lost, and with it all pending answers
void plWaitInVain();  // an answer has not come in time: gives up a save that needed it
void plResume();      // there is a new connection: requests again what is shown
void plSignedOut();   // forgets what the service told this account

// Input while the plugin maker is open. Return true if it was handled.
bool plKey(unsigned vk);
bool plChar(wchar_t c);
bool plFieldKey(int slot, WPARAM key);
bool plWheel(POINT at, int delta, bool shift);
void plLeaveBoxes(); // takes over typed text and removes the focus from the text box
void plFinishDrag(const DragState& drag);

void plCodeApply();   // after each frame: shows or hides the code box
void plCodeChanged(); // TIMER_PLUGIN_CODE, after typing: compiles the text of the code box
void plSendCheck();   // TIMER_PLUGIN_CHECK, after an edit: adds an undo step, and lets the service check the plugin

void openPluginMaker(); // does nothing without developer mode
void paintPluginMaker(RECT r);
void plAskDiscard(std::function<void()> then); // runs `then` when nothing unsaved is lost by it; may ask the user first
bool plWorkAtRisk();                           // true if there is unsaved work
void plBackTarget();                           // closes the maker and returns to the place from which it was opened
