// The page of the selected channel or conversation: header, notices, call, messages, composer, side panel.
// Called by the frame painter. UI thread, inside a frame.
#pragma once
#include "platform/platform.h"

extern bool g_showMembers; // the side panel: members beside a channel, the partner's profile beside a conversation

void paintChat(RECT area);

void paintDmProfile(RECT panel, long long cid); // the partner's profile
