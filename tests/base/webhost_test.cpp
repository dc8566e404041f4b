/*
 * Checks which host webHost() finds in addresses that seem to name another one. What stands before
 * an @ is a user name, not the host, and a backslash ends the host as a slash does. Hosts come out
 * in lower case, with foreign letters in their xn-- form; without a scheme or a host the result is
 * empty.
 */
#include "base/webhost.h"

#include <gtest/gtest.h>

#include "base/text.h"

TEST(WebHost, FindsTheRealHostOfAnAddress) {
    const struct {
        const wchar_t *address, *host;
    } cases[] = {
        {L"https://Bank.example/a?b=c", L"bank.example"},
        {L"https://bank.example:80@evil.test:8080/", L"evil.test"},
        {L"https://evil.test/@bank.example", L"evil.test"},
        {L"https://evil.test?@bank.example", L"evil.test"},
        {L"https://evil.test\\@bank.example/", L"evil.test"},
        {L"https:////evil.test#bank.example", L"evil.test"},
        {L"http://[::1]:80/", L"[::1]"},
        {L"https://\u202E@evil.test/elpmaxe.knab", L"evil.test"},
        {L"https://p\u0430ypal.test", L"xn--pypal-4ve.test"}, // a letter that only looks like "a"
        {L"https://bank.example\u2044.evil\u3002test", L"bank.xn--example-7d7c.evil.test"},
        {L"https://m\u00FCnchen.de", L"xn--mnchen-3ya.de"},
        {L"https://\u4ED6\u4EEC\u4E3A\u4EC0\u4E48\u4E0D\u8BF4\u4E2D\u6587.a", L"xn--ihqwcrb4cv8a8dqg056pqjye.a"},
        {L"https://", L""},
        {L"nothing", L""},
    };
    for (auto& c : cases) EXPECT_EQ(U(webHost(c.address)), U(c.host)) << U(c.address);
}
