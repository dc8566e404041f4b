// The 49 kinds of block that can be placed, and their nine categories.
// Called by the palette, quick add, the canvas, the inspector and the guide. Constant: any thread.
// The user sees both in the order of their tables.
#pragma once
#include <array>

#include "plugins/program/model/document.h"
#include "ui/icons.h"

// The sections of the guide, in its order.
enum : int {
    PL_GUIDE_START,
    PL_GUIDE_CANVAS,
    PL_GUIDE_EVENTS,
    PL_GUIDE_MESSAGES,
    PL_GUIDE_FILL_INS,
    PL_GUIDE_CONDITIONS,
    PL_GUIDE_VARIABLES,
    PL_GUIDE_TEXT,
    PL_GUIDE_SAVED_DATA,
    PL_GUIDE_SETTINGS,
    PL_GUIDE_ROLES,
    PL_GUIDE_LOOPS,
    PL_GUIDE_LISTS,
    PL_GUIDE_FUNCTIONS,
    PL_GUIDE_WAITING,
    PL_GUIDE_TESTING,
    PL_GUIDE_CODE_MODE,
};

struct PlKind {
    const char* key; // for plNew(): a node's kind, or kind:variant
    const char* category;
    const wchar_t* title;
    const wchar_t* description;
    Ic icon;
    const char* code; // how it is written in the plugin language
    int guide;        // the section that explains it

    bool isEvent() const { return std::string_view(key).starts_with("on:"); } // also true for a function
};
extern const std::array<PlKind, 49> PL_KINDS;

inline constexpr std::array<const char*, 9> PL_CATS = {"Events",    "Messages", "Roles",      "Logic",    "Loops",
                                                       "Variables", "Lists",    "Saved data", "Functions"};

const PlKind* plKindOf(const PlNode& node); // null for a loose stack or an unknown kind
bool plIsChangeBy(const PlNode& node);      // a maths block that adds to its own variable

// The same in every theme.
constexpr COLORREF PL_NOTE_GREY = 0x998F8A, PL_FILL_IN_BLUE = RGB(58, 169, 216);
COLORREF plCatColor(std::string_view category);
COLORREF plNodeColor(const PlNode& node);
