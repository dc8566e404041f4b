// The home view: friends, requests, and the calls that go on in my servers.
// Comes in here: the frame painter, while no server and no conversation is selected.
// UI thread, inside a frame.
#pragma once
#include "platform/platform.h"

struct FriendPage {
    enum : int { Online, All, Pending, Blocked, Add, Requests };
};
extern int g_friendTab;

struct FriendTab {
    const wchar_t* label = L"";
    const wchar_t* emptyTitle = L"";
    const wchar_t* emptyText = L"";
    const wchar_t* heading = L"";
};
extern const FriendTab FRIEND_TABS[4]; // the pages that list people

void paintFriends(RECT rc);
void paintHappening(RECT col); // its right column in wide windows
