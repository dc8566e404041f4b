// Whom and what the preferences mute or let through, and Game Mode: of one account. Another one that signs in on this
// computer has its own, and finds them again.
// Called by the dispatcher with each sign-in. UI thread.
#pragma once

void usePrefsOf(long long uid);
