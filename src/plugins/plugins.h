// What the rest of the client asks of the plugin subsystems.
// Called by the packet dispatcher, the window procedures with keys and the wheel, the dialogs, a drop.
// UI thread.
#pragma once
#include <functional>
#include <string>

#include "net/packet.h"
#include "platform/platform.h"

struct DragState;

bool plOnPacket(Pkt& p); // packets whose type begins with "pl_"; false: not handled

// The answer to a request of type `ctx`; true when a plugin request had asked and took it.
bool plOnResult(const std::string& ctx, bool ok, const std::wstring& message);

void plStopWaiting(); // the connection is lost, and with it the answers
void plWaitInVain();  // some have not come for too long
void plResume();      // there is a new one: asks again for what is open
void plSignedOut();   // forgets what the service told this account

// Input while the plugin maker is open; true: taken.
bool plKey(unsigned vk);
bool plChar(wchar_t c);
bool plFieldKey(int slot, WPARAM key);
bool plWheel(POINT at, int delta, bool shift);
void plLeaveBoxes(); // for what acts outside them: takes the last letters first
void plFinishDrag(const DragState& drag);

void plCodeApply();   // after each frame: shows or hides the code box
void plCodeChanged(); // TIMER_PLUGIN_CODE
void plSendCheck();   // TIMER_PLUGIN_CHECK

void openPluginMaker();
void paintPluginMaker(RECT r);
void plAskDiscard(std::function<void()> then); // runs `then` once nothing unsaved is in the way
bool plWorkAtRisk();                           // there is something unsaved
void plBackTarget();                           // leaves the maker for where it was opened from
