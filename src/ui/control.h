// What all edit controls of the client share, also those that are no fields (fields.h): text, emoji and context menu.
// Called by their owners. UI thread only. A `place` is the index of a character in the control's text.
#pragma once
#include <functional>
#include <string>

#include "platform/platform.h"
#include "ui/menu.h"

std::wstring controlText(HWND control);

// Called after the control's WM_PAINT, which draws emoji as letters: draws pictures over them. `backAt` returns the
// background colour at a place. `rich`: it is a rich edit control.
void paintControlEmoji(HWND control, const std::function<COLORREF(int place)>& backAt, bool rich = false);

std::vector<MenuItem> editRows(HWND field, bool secret); // the context menu of a text field; `secret`: a password

// A text box in a popup, which has no control because popups never get the focus. An invisible one handles its input.
bool writeInBox(HWND popup, std::wstring& text, UINT msg, WPARAM key, int limit);   // true if the text has changed
void drawInBox(HWND popup, const std::wstring& text, RECT r, bool hasCaret = true); // `hasCaret`: with selection, too
