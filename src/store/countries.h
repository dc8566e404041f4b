// The countries of the registration form. Called by start screens and when the service greets the client. Constant.
// Store a country by its code, never by its row number.
#pragma once
#include <string>

struct Country {
    const char* name; // UTF-8
    const char* iso;  // two capital letters
    int dial;
};
constexpr int COUNTRY_COUNT = 252;
extern const Country COUNTRIES[COUNTRY_COUNT];
extern int g_regCountry; // row chosen in the registration form

int countryByIso(const std::string& iso); // returns the row, or -1 if there is none
