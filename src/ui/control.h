// What all edit controls of the client share, be they fields or not: reading the text, and emoji as pictures.
// Called by their owners. UI thread only.
// Places count the characters of the text as the control holds it.
#pragma once
#include <functional>
#include <string>

#include "platform/platform.h"
#include "ui/menu.h"

std::wstring controlText(HWND control);

// After its WM_PAINT: the control draws emoji as letters, and ours go over them. `backAt` tells what lies behind one.
void paintControlEmoji(HWND control, const std::function<COLORREF(int place)>& backAt, bool rich = false);

std::vector<MenuItem> editRows(HWND field, bool secret); // what the menu of any text field offers

// A text box that a popup only draws. A field that nobody sees does there what keys and letters do in any other.
bool writeInBox(HWND popup, std::wstring& text, UINT msg, WPARAM key, int limit); // true when it changed the text
void drawInBox(HWND popup, const std::wstring& text, RECT r, bool writes = true); // in FONT_SMALL
