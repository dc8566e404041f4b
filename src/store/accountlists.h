// Keeps some preferences for each account that signs in on this computer: what is muted, who may notify, and Game Mode.
// Called by the dispatcher at each sign-in. UI thread.
#pragma once

void usePrefsOf(long long uid);
