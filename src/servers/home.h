// The home view: friends, requests, and the calls that go on in my servers.
// Called by the frame painter, while no server and no conversation is selected. UI thread, inside a frame.
#pragma once
#include "platform/platform.h"

struct FriendPage {
    enum : int { Online, All, Pending, Blocked, Add, Requests };
};
extern int g_friendTab; // the chosen FriendPage

void paintFriends(RECT rc);
void paintHappening(RECT col); // its right column in wide windows
