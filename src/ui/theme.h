// The current colours, and the tables from which they are chosen.
// Every painter reads C; start-up, the settings and the Quor+ timer fill it. UI thread only.
// All drawing functions take a COLORREF (red in the low byte); preferences and records hold 0xRRGGBB: see fromRgb.
#pragma once
#include "platform/platform.h"

struct Colours {
    COLORREF bg = 0;     // darkest background
    COLORREF nav = 0;    // side columns, unchecked boxes
    COLORREF panel = 0;  // content
    COLORREF raised = 0; // buttons, inputs, cards
    COLORREF hover = 0;
    COLORREF border = 0;
    COLORREF alt = 0; // dividers, and outlines of cards
    COLORREF text = 0;
    COLORREF textDim = 0;   // secondary text, icons
    COLORREF textMuted = 0; // hints, placeholders
    COLORREF accent = 0;
    COLORREF accentHover = 0;
    COLORREF onAccent = 0;
    bool light = false;
};
extern Colours C;

struct Theme {
    COLORREF slots[10]; // bg to textMuted, in the order of Colours
    bool light;
};
struct Accent {
    const wchar_t* name;
    COLORREF dark, darkHover, light, lightHover;
};
extern const Theme THEMES[3]; // Dark, Midnight, Light
extern const Accent ACCENTS[5];

// Colours that mean the same in every theme.
constexpr COLORREF WHITE = 0xFFFFFF;
constexpr COLORREF BLACK = 0x000000;
constexpr COLORREF RED = 0x5D5DFF;    // danger, errors, mentions, bans
constexpr COLORREF GREEN = 0x8AC938;  // success, voice
constexpr COLORREF AMBER = 0x4BB8F2;  // warnings
constexpr COLORREF VIOLET = 0xFF6C8B; // Quor+
constexpr COLORREF GOLD = 0x44C5F6;   // owners and founders
constexpr COLORREF BLUE = 0xFF8B3D;   // official servers

void applyTheme();   // refills C from the preferences
void themeChanged(); // repaints everything; call it after applyTheme if the window exists

COLORREF mix(COLORREF a, COLORREF b, float t);  // from a (t = 0) to b (t = 1)
COLORREF soft(COLORREF a, COLORREF b, float t); // the same, but weaker in the light theme

constexpr COLORREF fromRgb(int rgb) { return (COLORREF)((rgb & 0xFF) << 16 | (rgb & 0xFF00) | (rgb >> 16 & 0xFF)); }
constexpr int toRgb(COLORREF c) { return (int)((c & 0xFF) << 16 | (c & 0xFF00) | (c >> 16 & 0xFF)); }

struct Hsl {
    float h = 0, s = 0, l = 0; // each 0 to 1
};
Hsl rgbToHsl(int rgb);
COLORREF hslToRgb(float h, float s, float l);
