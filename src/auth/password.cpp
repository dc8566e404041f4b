#include "auth/password.h"

#include <algorithm>

#include "base/text.h"

// Passwords that attackers try first.
static const char* const COMMON[16] = {"password", "quorvel",  "qwerty",   "letmein", "passw0rd", "12345",
                                       "111111",   "abc123",   "iloveyou", "welcome", "monkey",   "dragon",
                                       "sunshine", "football", "admin",    "secret"};

static int countKinds(const std::string& password) {
    bool lower = false, upper = false, digit = false, other = false;
    for (char c : password) {
        if (c >= 'a' && c <= 'z') lower = true;
        else if (c >= 'A' && c <= 'Z') upper = true;
        else if (c >= '0' && c <= '9') digit = true;
        else other = true;
    }
    return lower + upper + digit + other;
}

// Counts places where three characters ascend ("abc") or repeat ("aaa"). Four such characters count twice.
static int countRuns(const std::string& password) {
    int runs = 0;
    for (size_t i = 2; i < password.size(); i++) {
        int a = (signed char)password[i - 2], b = (signed char)password[i - 1], c = (signed char)password[i];
        runs += (a + 1 == b && b + 1 == c) || (a == b && b == c);
    }
    return runs;
}

PwCheck pwStrength(const std::string& password, const std::string& username, const std::string& email) {
    const std::string lower = lowerAscii(password);
    auto contains = [&](const std::string& part) { // parts of one or two letters may be there by chance
        return part.size() >= 3 && lower.find(lowerAscii(part)) != std::string::npos;
    };
    const size_t n = password.size();
    const int kinds = countKinds(password);

    PwCheck check;
    check.len8 = n >= 8;
    check.threeKinds = kinds >= 3;
    check.notCommon = !contains(username) && !contains(email.substr(0, email.find('@'))) &&
                      std::none_of(std::begin(COMMON), std::end(COMMON), contains);

    int score =
        check.len8 + check.threeKinds + (n >= 12) + (n >= 16 || (kinds == 4 && n >= 10)) - (countRuns(password) >= 2);
    if (!check.notCommon) score = std::min(score, 1);
    if (n < 8) score = std::min(score, n >= 6 ? 1 : 0);
    check.score = std::max(score, 0);
    return check;
}
