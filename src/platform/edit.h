// The text input control: one or several lines, selection, undo, clipboard, password mask, cue text.
// Any window of class "EDIT" (plain) or "RICHEDIT50W" (rich). The client talks to it with the EM_ and WM_ messages
// only. UI thread. Plain controls store a line break as CR LF, rich ones as CR.
#pragma once
#include "platform/types.h"

struct CHARRANGE {
    LONG cpMin = 0, cpMax = 0;
};
struct FINDTEXTEXW { // EM_FINDTEXTEXW searches from chrg.cpMin on, and stores in chrgText where the text is
    CHARRANGE chrg;
    const wchar_t* lpstrText = nullptr;
    CHARRANGE chrgText;
};

void qv_editCreated(QvWnd* w); // call before WM_CREATE is sent
LRESULT qv_editProc(HWND w, UINT msg, WPARAM wParam, LPARAM lParam);
