// Text and selection of the code box, and the keys that do more there than add a letter.
// Called only by the files of code mode, and only while the control exists. UI thread only.
// Positions (`place`) count characters; lines end with CR. Each change is one undo step of the box.
#pragma once
#include <string>

#include "platform/platform.h"

void plCodeEnsure();              // creates the control, unless it exists
void plColorize(bool full);       // without `full` only if text, error or theme have changed
COLORREF plCodeBackAt(int place); // the colour behind that character

LRESULT plCodeSend(UINT msg, WPARAM wp = 0, LPARAM lp = 0); // sends a message to the control
CHARRANGE plCodeSelection();

// A copy of the box's current text and selection.
struct PlCodeText {
    PlCodeText();
    std::wstring text;
    int from = 0, to = 0; // the selection

    int length() const { return int(text.size()); }
    wchar_t at(int place) const { return place >= 0 && place < length() ? text[size_t(place)] : 0; }
    std::wstring part(int start, int end) const { return text.substr(size_t(start), size_t(end - start)); }
    int lineStart(int place) const;
    int lineEnd(int place) const;     // before its CR
    int afterBlanks(int place) const; // the first position from there on that has no space
    int indentAt(int place) const { return afterBlanks(lineStart(place)) - lineStart(place); }
};

void plCodeMakeRoom(size_t length); // raises the length limit for such a text and some more typing

void plCodeSelect(int from, int to);                          // and scrolls there
void plCodeReplace(int from, int to, const std::wstring& by); // and puts the caret behind the new text

bool plCodeEditKey(unsigned vk); // Tab, Enter, Ctrl+D; true if handled
bool plCodeEditChar(wchar_t c);  // Ctrl+/, pairs of quotes and brackets; true if handled
