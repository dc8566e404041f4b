// The context menus of a server, a channel or conversation, and a person, within the user's rights.
// Called by whatever shows one of the three. Each menu opens at the pointer. UI thread.
#pragma once
#include <string>
#include <vector>

#include "ui/menu.h"

void guildMenu(long long gid);
void channelMenu(long long cid);
void memberMenu(long long gid, long long uid); // gid 0: outside any server

void showProfile(long long uid, long long gid); // opens the card at the pointer

// In developer mode appends "Copy ... ID".
void copyIdItem(std::vector<MenuItem>& rows, const std::wstring& what, long long id);
