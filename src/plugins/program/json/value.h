// JSON text as a tree of values, and a text as a JSON string.
// Called by every part of the plugins that meets JSON: documents, installed settings, a test run's data.
// Any thread.
#pragma once
#include <string>
#include <string_view>
#include <vector>

struct PJ {
    enum Kind { Null, Boolean, Number, String, Array, Object };
    struct Member;
    Kind kind = Null;
    double number = 0; // a boolean has 1 or 0
    std::string text;
    std::vector<PJ> items;
    std::vector<Member> members; // in the text's order, repeated keys too

    // The first member of that name, else a null value: look-ups can be chained without checks.
    const PJ& operator[](std::string_view key) const;

    std::string str() const; // a string as it is, a number as "%.10g", true as "1"; everything else is empty
};

// Key and value. Not a std::pair, which some compilers cannot make of a type that holds it.
struct PJ::Member {
    std::string first;
    PJ second;
};

// Reads the value that the text begins with and ignores what follows. False, with nothing of use in `out`, for what is
// no JSON or lies inside more than `maxDepth` arrays and objects.
bool pjRead(const std::string& text, PJ& out, int maxDepth = 60);

std::string pjStr(const std::string& text); // in quotes, escaped
