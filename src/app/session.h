// The signed-in session on this side: its end, and what it owes the service.
// Packet handlers and the window procedure come in. UI thread only.
// Signing out is in roof.h; the token is in store/account.h.
#pragma once

void resetData();       // forgets the service's records, and nothing else
bool sendCrashReport(); // what an earlier run left behind; false: nothing was sent
