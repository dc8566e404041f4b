// Changes the order of the servers on the rail. Called by the rail's menu and after a drop. UI thread.
#pragma once
#include <vector>

void moveGuild(long long gid, int delta);                 // -1 moves it up by one place
void saveGuildOrder(const std::vector<long long>& order); // shows and sends it, if there is a connection
