// Message search: the box in the chat page's header, and the popup with the filters or the results. The service
// understands the filters. Called by the chat page; the packet handlers bring the answer. UI thread.
#pragma once
#include <string>
#include <vector>

#include "platform/platform.h"
#include "store/messages.h"

// The last search. An answer for another channel or query is outdated.
extern long long g_searchCid;
extern std::string g_searchQ;
extern std::vector<Msg> g_searchRes; // in the service's order
extern bool g_searchLoaded;
extern std::wstring g_searchRefusal; // shown instead of results
extern bool g_searchMore;            // there are more results than these

void searchBox(RECT r, long long cid);
void msgSearch(long long cid); // starts the search and opens the popup; called by Enter and the magnifier
