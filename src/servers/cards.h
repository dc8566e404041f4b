// A server's popover card. Called by whatever shows a server. UI thread.
// `anchor`: the clicked control, in screen coordinates. A second click on it closes the card.
#pragma once
#include "platform/platform.h"

void openServerCard(long long gid, RECT anchor);
