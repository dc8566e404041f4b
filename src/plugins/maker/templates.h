// Complete plugins from which the user can start.
// Called by the maker's start screen. Constant: any thread.
// Their cards have the same order.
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
