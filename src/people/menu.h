// The context menu of a person, within the user's rights. It opens at the pointer.
// Called by whatever shows a person. UI thread.
#pragma once
#include <string>
#include <vector>

#include "ui/menu.h"

void memberMenu(long long gid, long long uid); // gid 0: outside any server

void showProfile(long long uid, long long gid); // opens the card at the pointer

// In developer mode appends "Copy ... ID".
void copyIdItem(std::vector<MenuItem>& rows, const std::wstring& what, long long id);
