// The GIF picker, and the GIFs that it shares with the message list.
// Called by the composer, the emoji picker, the message list and TIMER_GIF. UI thread.
#pragma once
#include <string>

#include "platform/platform.h"

void openGifPanel(RECT anchor, long long cid); // screen coordinates

// Results are put into g_gifResults if they are for g_gifQuery, the query that was sent last.
extern std::string g_gifQuery; // empty for popular GIFs
extern bool g_gifLoading;
extern std::wstring g_gifErr;   // shown instead of results
extern unsigned g_gifPendingAt; // tick of the last key
void gifQueryTick();            // sends the query when the user has stopped typing
void forgetGifSearch();         // when the user signs out

// Null while the GIF is loading. To be called in every frame that shows it, because the cache drops unused ones.
Gdiplus::Bitmap* gifFor(const std::string& url);
