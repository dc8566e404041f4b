// The service's time: mutes and subscriptions end by it, not by this computer's clock, which may be wrong. Any thread.
#pragma once

long long serviceNow(); // seconds since the epoch

// Learns the time from the timestamp of a message, in ms; 0 if it has none. `justNow`: the message has just been
// written.
void heardTime(long long ms, bool justNow);
void forgetTime(); // between tests, whose services have clocks of their own
