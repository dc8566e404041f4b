// Code mode: the plugin as text in an edit control of its own, compiled into the document while the user types.
// Called by the Build tab, the maker's keys, saving and testing, the guide. UI thread only.
// They do nothing before the control exists. plCodeChanged() and plCodeApply() are in plugins.h.
#pragma once
#include <functional>
#include <string>

#include "platform/platform.h"

constexpr int PL_CODE_ID = 990; // its control id
extern HWND g_plCodeWnd;        // null until it is first needed

void plSetMode(bool code); // to blocks: shows a notice instead if the user has changed the text and it doesn't compile

// Paints the code box with its frame and line numbers. The control is visible only after frames that call this.
void plPaintCodeArea(RECT area);

std::wstring plCodeGet(); // lines end with CR
bool plCodeEdited();      // true if the text has changed since code mode began
bool plTextUnsaved();     // the same, or since the last save if that was later. Both are false in block mode

// Runs `then`. Asks first, with this button, if the text has notes that would get lost because a plugin has no place
// for them. Doesn't ask if `earlierText` has the same ones: they are lost already.
void plConfirmLosingNotes(const wchar_t* button, const std::wstring& earlierText, std::function<void()> then);

struct PlCaret {
    int line = 1, column = 1;
};
PlCaret plCodeCaret();
void plCodeShowLine(int line); // from 1: selects the line, scrolls there and focuses the box
void plCodeFocus();            // focuses the box, or the main window if there is none

void plCodeFind();                             // selects the next match of FIELD_CODE_FIND
void plCodeSnippets();                         // opens the list of snippets at the caret
void plCodeInsert(const std::string& snippet); // at the caret, on a line of its own
void plCodeAppend(const std::string& code);    // at the end of the text, after an empty line
void plCodeTidy();

bool plCodeToolKey(unsigned vk); // the keys for these functions, also while the box is not focused; true if handled
