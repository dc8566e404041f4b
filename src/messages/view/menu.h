// The context menu of a message and the actions that it shares with the hover toolbar.
// Called by message rows and toolbar; findMsg also from dialogs.
// UI thread.
#pragma once

struct ListRights;
struct Msg;

void messageMenu(const Msg& msg, const ListRights& rights); // at the mouse

void editMessage(long long mid);
void setPinned(long long mid, bool on);
void pinned(long long mid); // the service has done it, for whomever
void notPinned();
void deleteMsg(long long mid); // asks first, unless Shift is held

// A loaded message or null. The pointer is good until the next packet is handled.
Msg* findMsg(long long mid);
