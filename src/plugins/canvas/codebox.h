// Code mode: the plugin as text in an edit control of its own, compiled into the document while the author types.
// Called by the Build tab, the maker's keys, saving and testing, the guide. UI thread only.
// Before the box exists these do nothing. plCodeChanged() and plCodeApply() are in plugins.h.
#pragma once
#include <functional>
#include <string>

#include "platform/platform.h"

constexpr int PL_CODE_ID = 990; // its control id
extern HWND g_plCodeWnd;        // null until it is first needed

void plSetMode(bool code); // back to blocks is refused, with a toast, while a changed text does not compile

// The box with its frame and line numbers. It shows only in frames that call this.
void plPaintCodeArea(RECT area);

std::wstring plCodeGet(); // lines end with CR
bool plCodeEdited();      // in code mode, and the text is no longer the one that code mode began with
bool plTextUnsaved();     // in code mode, and it is neither that one nor the one that was saved since

// Runs `then`, but asks first, with that button, when notes of the text would get lost for which a plugin has no place.
// Those that `goneWith` has as well are lost already.
void plWithoutNotes(const wchar_t* button, const std::wstring& goneWith, std::function<void()> then);

struct PlCaret {
    int line = 1, column = 1;
};
PlCaret plCodeCaret();
void plCodeShowLine(int line); // from 1: selects it, scrolls to it and takes the keyboard
void plCodeFocus();            // the keyboard goes to the box; to the main window when there is none

void plCodeFind();                             // the next match of FIELD_CODE_FIND
void plCodeSnippets();                         // their list, at the caret
void plCodeInsert(const std::string& snippet); // at the caret, on a line of its own
void plCodeAppend(const std::string& code);    // at the end of the text, after an empty line
void plCodeTidy();

bool plCodeToolKey(unsigned vk); // the keys of these, in the box and after a click beside it; true: taken
