// Numbers in a plugin's operands, which are all text. Always with a decimal point, whatever the locale says.
// Called by the JSON form, the language, and painters that show a number differently from a text. Any thread.
#pragma once
#include <string>

// True for a number ("1e3" and "0x1F" are) of at most 15 bytes that begins with a digit, or with "-" and a digit.
bool plIsNum(const std::string& text);

double plNumValue(const std::string& text);          // the number at the beginning of the text; 0 if there is none
std::string plNumText(double value, int digits = 6); // like "%g" with that many significant digits

// The values that the service accepts for an operand, and the one that replaces an operand that is not a number.
struct PlRange {
    double min, max, fallback;
    bool holds(double value) const { return value >= min && value <= max; }
};
constexpr PlRange PL_EVERY_MINUTES{5, 10080, 60};
constexpr PlRange PL_CANVAS_PLACE{-100000, 100000, 0};
constexpr PlRange PL_WAIT_SECONDS{1, 3600, 5};
constexpr PlRange PL_REPEAT_TIMES{1, 100, 3};
constexpr PlRange PL_CHANCE_PERCENT{0, 100, 50};
constexpr PlRange PL_COOLDOWN_SECONDS{1, 86400, 30};

// Returns the number that is saved for an operand that has to be one: 90 for "90 min", the fallback if the text does
// not begin with a number, and the nearest allowed value for a number outside the range.
double plCount(const std::string& operand, const PlRange& range);
std::string plCountText(const std::string& operand, const PlRange& range);
