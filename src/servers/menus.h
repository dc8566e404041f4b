// The context menus of a server, and of a channel or conversation, within the user's rights. Each opens at the pointer.
// Called by whatever shows one of them. UI thread.
#pragma once

void guildMenu(long long gid);
void channelMenu(long long cid);
