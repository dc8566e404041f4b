// Colours that can be seen on their ground, whatever the theme and whoever has chosen them.
// Called by painters where a colour of the user's or the client's becomes letters, a sign or the mark of a row.
// UI thread only.
#pragma once
#include "ui/theme.h"

float contrast(COLORREF a, COLORREF b); // 1 to 21

// A colour as letters or as a sign: where it would be too weak it comes nearer to the theme's text. What can be read on
// C.hover can be on all grounds of the theme; tinted ones are named.
COLORREF ink(COLORREF colour, COLORREF ground = C.hover, float least = 4.5f);

// What lies on C.nav. A light C.hover could not be told from it.
inline COLORREF navOver() { return C.light ? C.raised : C.hover; }
inline COLORREF navChosen() { return C.light ? C.panel : C.hover; }

inline COLORREF edge() { return ink(C.border, C.hover, 3); } // of an empty box, and the empty part of a slider

// Tests set this to see every icon before it is drawn, with its colour.
extern void (*g_signTap)(const RECT& r, COLORREF colour);
