// Formatting the selected text: the bubble above it and the composer's context menu.
// Comes in here: the field's window procedure (menu, keys) and the composer's painter (bubble).
// UI thread.
#pragma once
#include <string>

#include "platform/platform.h"

struct FormatOpt {
    const wchar_t* glyph = L""; // on the bubble's button
    const wchar_t* before = L"";
    const wchar_t* after = L"";
    bool perLine = false;
};
constexpr int FMT_COUNT = 7;
extern const FormatOpt FMT_OPTS[FMT_COUNT];
extern const wchar_t* const FMT_NAMES[FMT_COUNT];

void composerWrap(const std::wstring& before, const std::wstring& after, bool perLine);

void composerMenu(HWND field, POINT at); // screen coordinates

extern bool g_fmtBubble;                  // text is selected in the composer
void paintFmtBubble(RECT box, RECT area); // over everything else, at the end of the frame
