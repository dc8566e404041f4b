#include "base/webhost.h"

#include <algorithm>

#include "base/text.h"

// RFC 3492: the ASCII letters, then for each other letter, in the order of their codes, its distance from the last one.
static std::string punycode(const std::wstring& label) {
    constexpr unsigned BASE = 36, LOWEST = 1, HIGHEST = 26, SKEW = 38, DAMP = 700;
    std::string out;
    for (wchar_t c : label)
        if (c < 0x80) out += char(c);
    const size_t plain = out.size();
    if (plain) out += '-';
    unsigned code = 0x80, distance = 0, bias = 72;
    for (size_t done = plain; done < label.size(); distance++, code++) {
        unsigned next = ~0u;
        for (wchar_t c : label)
            if (unsigned(c) >= code) next = std::min(next, unsigned(c));
        distance += (next - code) * unsigned(done + 1);
        code = next;
        for (wchar_t c : label) {
            distance += unsigned(c) < code;
            if (unsigned(c) != code) continue;
            unsigned rest = distance, k = BASE;
            for (;; k += BASE) {
                unsigned threshold = k <= bias + LOWEST ? LOWEST : std::min(k - bias, HIGHEST);
                unsigned digit = rest < threshold ? rest : threshold + (rest - threshold) % (BASE - threshold);
                out += char(digit < 26 ? 'a' + digit : '0' + digit - 26);
                if (rest < threshold) break; // a digit below its threshold ends the number
                rest = (rest - threshold) / (BASE - threshold);
            }
            // The next distance is probably of a similar size: `bias` makes its number short.
            distance = done == plain ? distance / DAMP : distance / 2;
            distance += distance / unsigned(++done);
            for (bias = 0; distance > (BASE - LOWEST) * HIGHEST / 2; bias += BASE) distance /= BASE - LOWEST;
            bias += BASE * distance / (distance + SKEW);
            distance = 0;
        }
    }
    return out;
}

std::wstring webHost(const std::wstring& address) {
    // Like browsers: a backslash is a slash, there may be more than two of them, and other full stops are dots.
    const wchar_t* const SLASHES = L"/\\";
    size_t begin = address.find(L':');
    if (begin != std::wstring::npos) begin = address.find_first_not_of(SLASHES, begin + 1);
    if (begin == std::wstring::npos) return L"";
    std::wstring host = address.substr(begin, address.find_first_of(L"/\\?#", begin) - begin);
    host.erase(0, host.rfind(L'@') + 1); // a user and a password, which may look like a host
    size_t port = host.rfind(L':');      // before a "]" it is part of an IPv6 address
    if (port != std::wstring::npos && host.find(L']', port) == std::wstring::npos) host.erase(port);
    std::ranges::replace_if(
        host, [](wchar_t c) { return c == 0x3002 || c == 0xFF0E || c == 0xFF61; }, L'.');

    std::string shown;
    for (const std::string& part : splitOn(lowerAscii(U(host)), '.')) {
        bool foreign = std::ranges::any_of(part, [](unsigned char c) { return c >= 0x80; });
        shown += (shown.empty() ? "" : ".") + (foreign ? "xn--" + punycode(W(part)) : part);
    }
    return W(shown);
}
