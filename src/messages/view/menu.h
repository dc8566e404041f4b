// The context menu of a message, and the actions that it shares with the toolbar.
// Called by message rows and toolbar; findMsg also by dialogs. UI thread.
#pragma once

struct ListRights;
struct Msg;

void messageMenu(const Msg& msg, const ListRights& rights); // at the pointer

void editMessage(long long mid);
void setPinned(long long mid, bool on);
void pinned(long long mid);    // called for each change of a pinned message; shows a notice if the user has pinned it
void pinRefused();             // the service has refused it
void deleteMsg(long long mid); // asks first, unless Shift is held

// Returns a loaded message or null. The pointer is valid until the next packet is handled.
Msg* findMsg(long long mid);
