// What a sign-out has in common with the next "ready". Signing out itself is in roof.h.
// UI thread only.
#pragma once

void resetData(); // forgets the service's records, and nothing else
