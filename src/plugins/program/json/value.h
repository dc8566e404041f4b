// Reads JSON text into a tree of values, and writes a text as a JSON string.
// Called by all plugin code that handles JSON: documents, installed settings, the data of a test run. Any thread.
#pragma once
#include <string>
#include <string_view>
#include <vector>

struct PJ {
    enum Kind { Null, Boolean, Number, String, Array, Object };
    struct Member;
    Kind kind = Null;
    double number = 0; // 1 or 0 for a boolean
    std::string text;
    std::vector<PJ> items;
    std::vector<Member> members; // in the order of the text, including repeated keys

    // Returns the first member with that key, or else a null value, so that look-ups can be chained without checks.
    const PJ& operator[](std::string_view key) const;

    std::string str() const; // a string as it is, a number as "%.10g", true as "1"; everything else is empty
};

// Key and value. Not a std::pair, because some compilers can't make one of a type that is still incomplete.
struct PJ::Member {
    std::string first;
    PJ second;
};

// Reads the value at the beginning of the text and ignores the rest. Returns false, with a null value in `out`, if that
// is not JSON or is nested in more than `maxDepth` arrays and objects.
bool pjRead(const std::string& text, PJ& out, int maxDepth = 60);

std::string pjStr(const std::string& text); // in quotes, escaped
