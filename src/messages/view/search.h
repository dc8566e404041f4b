// Message search: the box in the chat page's header, and the popup with filter help or results.
// Called by the chat page; the dispatcher brings the answer.
// UI thread. The service understands the query: it goes out as typed.
#pragma once
#include <string>
#include <vector>

#include "platform/platform.h"
#include "store/messages.h"

// The search last started. An answer with another channel or query is an old one.
extern long long g_searchCid;
extern std::string g_searchQ;
extern std::vector<Msg> g_searchRes; // in the service's order
extern bool g_searchLoaded;
extern std::wstring g_searchRefusal; // shown in their place
extern bool g_searchMore;

void searchBox(RECT r, long long cid);
void msgSearch(long long cid); // Enter and the magnifier, which search again instead of closing the popup
