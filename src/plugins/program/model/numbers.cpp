/*
 * Reads and writes numbers as text, with strtod in a fixed "C" locale and with to_chars, which
 * ignores the locale. plIsNum demands that the whole text is a number, while plNumValue and
 * plCount are content with its beginning.
 */
#include "plugins/program/model/numbers.h"

#include <algorithm>
#include <charconv>
#include <clocale>

constexpr size_t LONGEST_NUMBER = 15;

static double readNumber(const std::string& text, char** end) {
    static const locale_t plain = newlocale(LC_ALL_MASK, "C", nullptr);
    return strtod_l(text.c_str(), end, plain);
}

bool plIsNum(const std::string& text) {
    if (text.empty() || text.size() > LONGEST_NUMBER) return false;
    char first = text[text[0] == '-']; // the one after a minus
    if (first < '0' || first > '9') return false;
    char* end = nullptr;
    readNumber(text, &end);
    return end == text.c_str() + text.size();
}

double plNumValue(const std::string& text) { return readNumber(text, nullptr); }

double plCount(const std::string& operand, const PlRange& range) {
    // Looks for a digit first, because strtod also reads "infinite" as a number.
    size_t first = operand.find_first_not_of(" \t+-.");
    if (first == operand.npos || operand[first] < '0' || operand[first] > '9') return range.fallback;
    char* end = nullptr;
    double count = readNumber(operand, &end);
    // "1e999" reads as infinity and is clamped to the maximum. "- 5" passes the digit test, but
    // strtod reads nothing from it, which gives the fallback.
    return end == operand.c_str() ? range.fallback : std::clamp(count, range.min, range.max);
}

std::string plCountText(const std::string& operand, const PlRange& range) {
    return plNumText(plCount(operand, range), 10);
}

std::string plNumText(double value, int digits) {
    char text[40];
    // to_chars writes no terminating zero, so the string ends at the pointer it returns.
    return {text, std::to_chars(text, std::end(text), value, std::chars_format::general, digits).ptr};
}
