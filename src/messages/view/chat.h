// The page of the selected channel or conversation: header, notices, call stage, messages, composer, side panel.
// Called by the frame painter.
// UI thread, inside a frame.
#pragma once
#include <set>

#include "platform/platform.h"

extern bool g_showMembers; // the side panel: members beside a channel, the partner's profile beside a conversation

void paintChat(RECT area);

// The partner's profile. It asks for each profile once; a new connection empties the list of those asked.
void paintDmProfile(RECT panel, long long cid);
extern std::set<long long> g_dmProfileAsked;
