// What time it is for the service. This computer's clock may be wrong, and what ends at a moment that the service has
// named ends by the service's own. Any thread.
#pragma once

long long serviceNow(); // seconds since the epoch

// A message bears that time, in milliseconds: it has just been written, or at some time before.
void heardTime(long long ms, bool justNow);
