// Buttons, icon buttons, checkboxes, switches, sliders.
// Called by every painter, each frame. UI thread only.
// Widgets have no state of their own: a callback changes the caller's, and the next frame shows it.
#pragma once
#include <functional>
#include <string>

#include "ui/action.h"
#include "ui/icons.h"

enum class BtnKind : int { Neutral = 0, Accent = 1, Subtle = 2, Danger = 3, Success = 4 };

// A disabled button registers no region: a click reaches what lies below it.
void button(RECT r, const std::wstring& label, BtnKind kind, Action onClick, Ic icon = Ic::None, bool enabled = true);
void iconButton(RECT r, Ic icon, Action onClick, bool active = false, COLORREF colour = 0,
                const std::wstring& tooltip = L"", float size = 17);

void checkbox(RECT r, bool checked, const std::wstring& label, Action onClick, HFONT font = nullptr);
void toggle(RECT r, bool on, Action onClick); // the switch is at the right end of r

// `value` from 0 to 1; onChange is called at the press and at every move. Colour 0 is the accent colour.
void slider(RECT r, float value, std::function<void(float)> onChange, COLORREF colour = 0);

void sliderKnob(float x, float y, float radius); // radius at scale 1

void sectionLabel(int x, int y, int w, const std::wstring& text);
void drawPlusMark(float x, float y, float size); // the sign of Quor+
