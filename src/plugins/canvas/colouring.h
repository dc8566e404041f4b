// The colours of plugin code. Any text can be coloured, also one that does not compile.
// Called by the code box, and the drawn code of the side panel and the guide. UI thread only.
// Lines may end with CR or with LF.
#pragma once
#include <string_view>
#include <vector>

#include "platform/edit_code.h"

struct PlSpan {
    enum Kind { Plain, String, Number, Comment, Member, TopWord, Keyword, FillIn };
    int start = 0, end = 0;
    Kind kind = Plain;
};
std::vector<PlSpan> plCodeSpans(std::wstring_view text); // in order; the text between them is plain

COLORREF plSpanColour(PlSpan::Kind kind); // in the current theme
COLORREF plErrorLineColour();

// For the code box, whose lines end with CR. `errorLine` counts from 1; 0: no line is marked.
std::vector<EditRun> plCodeRuns(std::wstring_view text, int errorLine);
