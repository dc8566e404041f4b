// Numbers in a plugin's operands, which are all text. Always with a decimal point, whatever the locale says.
// Called by the JSON form, the language, and painters that show a number differently from a text.
// Any thread.
#pragma once
#include <string>

// At most 15 bytes that begin with a digit, or "-" and a digit, and are a number as a whole ("1e3" and "0x1F" are).
bool plIsNum(const std::string& text);

double plNumValue(const std::string& text);          // the number that the text begins with; 0 when there is none
std::string plNumText(double value, int digits = 6); // as "%g" writes it with so many significant digits

// What the service accepts for an operand, and what stands in for one that is no number.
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

// An operand that can only be a number, as it is saved: "90 min" is 90, where none begins the fallback counts, and what
// is out of range is brought into it.
double plCount(const std::string& operand, const PlRange& range);
std::string plCountText(const std::string& operand, const PlRange& range);
