// What the program's arguments mean: an invite link, another server.
#include "app/session.h"
#include "app/shell.h"
#include "app/text.h"
#include "net/session.h"

std::string inviteCode(const std::string& argument) {
    constexpr size_t SHORTEST = 4, LONGEST = 32;
    std::string lower = lowerAscii(argument);
    bool link = lower.starts_with("quorvel://") || lower.find(std::string(SERVICE_WEB) + "/") != std::string::npos;
    if (!link) return "";
    size_t begin = lower.find("invite/");
    if (begin != std::string::npos) begin += 7;
    else if ((begin = lower.find("/i/")) != std::string::npos) begin += 3;
    else return "";
    size_t end = begin;
    while (end < lower.size() && end - begin < LONGEST && isalnum((unsigned char)lower[end])) end++;
    return end - begin < SHORTEST ? "" : argument.substr(begin, end - begin);
}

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
