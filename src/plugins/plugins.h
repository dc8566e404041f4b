// What the rest of the client asks of the plugin subsystems.
// Comes in here: the packet dispatcher, the window procedures with keys and the wheel, the dialogs, a drop.
// UI thread. Plugins are not built yet: nothing is taken and nothing happens.
#pragma once
#include <functional>
#include <string>

#include "net/packet.h"
#include "platform/platform.h"

struct DragState;

inline bool plOnPacket(Pkt& p) { return false; } // packets whose type begins with "pl_"; false: not handled

// The answer to a request of type `ctx`; true when a plugin request had asked and took it.
inline bool plOnResult(const std::string& ctx, bool ok, const std::wstring& message) { return false; }

// Input while the plugin maker is open; true: taken.
inline bool plKey(unsigned vk) { return false; }
inline bool plChar(wchar_t c) { return false; }
inline bool plFieldKey(int slot, WPARAM key) { return false; }
inline bool plWheel(POINT at, int delta, bool shift) { return false; }
inline void plFinishDrag(const DragState& drag) {}

inline void plCodeApply() {}   // after each frame: shows or hides the code box
inline void plCodeChanged() {} // timer 14
inline void plSendCheck() {}   // timer 13

inline void openPluginMaker() {}
inline void paintPluginMaker(RECT r) {}
inline void plAskDiscard(std::function<void()> then) { then(); } // runs `then` once nothing unsaved is in the way
inline void plBackTarget() {}                                    // leaves the maker for where it was opened from
