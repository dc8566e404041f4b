// The context menus of a server, and of a channel or conversation, within the user's rights. Each opens at the pointer.
// And a server's popover card. Called by whatever shows one of them. UI thread.
#pragma once
#include "platform/platform.h"

void guildMenu(long long gid);
void channelMenu(long long cid);

void openServerCard(long long gid, RECT anchor); // of the clicked control, in screen coordinates; a second click closes
