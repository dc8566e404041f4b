// Tells to which host a web address leads, for the question before a link is opened. Any thread.
#pragma once
#include <string>

// Returns only the host: without user name, port and path, and with "xn--..." for each part that has other letters than
// ASCII, because these may look like others. Empty if the address has no host.
std::wstring webHost(const std::wstring& address);
