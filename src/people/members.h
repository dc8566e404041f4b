// The people beside a server's chat: voice rooms first, then the members by role and presence.
// Called by the chat page, which decides whether there is room. UI thread, inside a frame.
#pragma once
#include "platform/platform.h"

void paintMembers(RECT panel, long long gid);
size_t onlineMembers(long long gid); // neither offline nor invisible
