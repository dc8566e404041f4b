// The code box as a text with a selection, and what typing does to it beyond adding letters.
// Called only by the files of code mode, and only while the box exists. UI thread only.
// Places count characters; lines end with CR. Every change is one step of the box's undo.
#pragma once
#include <string>

#include "platform/platform.h"

void plCodeEnsure();              // makes the box, unless it exists
void plColorize(bool full);       // without `full` only when text, error or theme have changed
COLORREF plCodeBackAt(int place); // what lies behind that character

LRESULT plCodeAsk(UINT msg, WPARAM wp = 0, LPARAM lp = 0); // a message to the box
CHARRANGE plCodeSelection();

// How the box stands at this moment.
struct PlCodeText {
    PlCodeText();
    std::wstring text;
    int from = 0, to = 0; // the selection

    int length() const { return int(text.size()); }
    wchar_t at(int place) const { return place >= 0 && place < length() ? text[size_t(place)] : 0; }
    std::wstring part(int start, int end) const { return text.substr(size_t(start), size_t(end - start)); }
    int lineStart(int place) const;
    int lineEnd(int place) const;     // before its CR
    int afterBlanks(int place) const; // the first place from there on that holds no blank
    int indentAt(int place) const { return afterBlanks(lineStart(place)) - lineStart(place); }
};

void plCodeMakeRoom(size_t length); // for a text that long, and for some typing

void plCodeSelect(int from, int to);                          // and scrolls there
void plCodeReplace(int from, int to, const std::wstring& by); // the caret ends behind it

bool plCodeEditKey(unsigned vk); // indenting, notes, duplicating, Enter; true: taken
bool plCodeEditChar(wchar_t c);  // pairs of quotes and brackets; true: taken
