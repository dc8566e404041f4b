// The plugins to start from. Each works as it is.
// Called by the maker's start screen. Constant: any thread.
// The order is the order of their cards.
#pragma once
#include <array>

struct PlTemplate {
    const wchar_t* title;
    const wchar_t* subtitle;
    int icon; // in PL_ICONS
    const char* description;
    const char* code; // in the plugin language
};
extern const std::array<PlTemplate, 11> PL_TEMPLATES;
