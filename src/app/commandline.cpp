// The argument --server, which names another service than the usual one.
#include "app/shell.h"
#include "base/text.h"
#include "net/session.h"

// "host", "host:port", "[address]:port" or a bare IPv6 address, whose colons are its own.
void applyServerArg(const std::string& value, std::string& host, int& port) {
    size_t colon = value.find(':');
    if (value.starts_with("[")) {
        size_t end = value.find(']');
        host = value.substr(1, end == std::string::npos ? end : end - 1);
        colon = end != std::string::npos && value.compare(end + 1, 1, ":") == 0 ? end + 1 : std::string::npos;
    } else if (colon == value.rfind(':')) {
        host = value.substr(0, colon);
    } else {
        host = value;
        colon = std::string::npos;
    }
    long long number = colon == std::string::npos ? port : toI(value.substr(colon + 1));
    port = number >= 1 && number <= 65535 ? (int)number : SERVICE_PORT;
}
