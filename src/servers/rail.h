// The rail at the window's left edge: home, unread conversations, servers. And the screen of a server that banned me.
// Called by the frame painter; the order by menus and after a drop. UI thread.
#pragma once
#include <string>
#include <vector>

#include "platform/platform.h"

void paintRail(int top); // down to the window's end

void paintBanScreen(RECT area, long long gid); // shown instead of a server that banned me

void railTip(RECT item, const std::wstring& text, int serverBadge = -1); // painted over the screen, right of the item

void moveGuild(long long gid, int delta);                 // -1 moves it up by one place
void saveGuildOrder(const std::vector<long long>& order); // shows and sends it, if there is a connection
