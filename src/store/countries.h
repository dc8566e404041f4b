// The countries of the registration form, with their codes.
// Called by the start screens and the greeting. Constant.
// A stored country is a code, never a row number.
#pragma once
#include <string>

struct Country {
    const char* name; // UTF-8
    const char* iso;  // two capital letters
    int dial;
};
constexpr int COUNTRY_COUNT = 252;
extern const Country COUNTRIES[COUNTRY_COUNT];
extern int g_regCountry; // the form's choice

int countryByIso(const std::string& iso); // the row, -1 when there is none
