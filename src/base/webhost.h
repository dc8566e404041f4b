// Where a web address leads. Whoever shows an address before it is opened shows this first. Any thread.
#pragma once
#include <string>

// The host alone, as the network knows it: without what may stand before and behind it, and "xn--..." for each part
// with letters that may look like others. Empty for an address without one.
std::wstring webHost(const std::wstring& address);
