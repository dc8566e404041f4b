// Colours that are readable on their background in every theme, also if a user has chosen them.
// Called by painters that use a colour for text, an icon or the highlight of a row. UI thread only.
#pragma once
#include "ui/theme.h"

float contrast(COLORREF a, COLORREF b); // 1 to 21

// Returns a colour for text or icons: mixed with that of the theme's text until the contrast with `ground` is `least`.
// What is readable on C.hover is so on all backgrounds of the theme; tinted backgrounds have to be passed.
COLORREF ink(COLORREF colour, COLORREF ground = C.hover, float least = 4.5f);

// Highlights of rows on C.nav. In the light theme C.hover looks the same as C.nav.
inline COLORREF navHovered() { return C.light ? C.raised : C.hover; }
inline COLORREF navSelected() { return C.light ? C.panel : C.hover; }

inline COLORREF edge() { return ink(C.border, C.hover, 3); } // of an empty checkbox; also the empty part of a slider

// Set by tests: called for every icon that is drawn, with its colour.
extern void (*g_signTap)(const RECT& r, COLORREF colour);
