// The GIF picker and the GIFs that it shares with the message list.
// Called by composer and emoji picker (openGifPanel), the message list (gifFor), TIMER_GIF (gifQueryTick).
// UI thread.
#pragma once
#include <string>

#include "platform/platform.h"

void openGifPanel(RECT anchor, long long cid); // screen coordinates

// The search. Its answer fills g_gifResults, but only when it belongs to g_gifQuery.
extern std::string g_gifQuery; // last sent; empty for what is popular now
extern bool g_gifLoading;
extern std::wstring g_gifErr;   // shown in place of results
extern unsigned g_gifPendingAt; // tick of the last letter
void gifQueryTick();            // sends what is typed once it has settled

// Null while it is loading. The cache keeps what was asked for lately, so ask in every frame that draws it.
Gdiplus::Bitmap* gifFor(const std::string& url);
