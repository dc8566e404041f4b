// The text input control.
#include "platform/internal.h"

void qv_editCreated(QvWnd*) {}
LRESULT qv_editProc(HWND w, UINT msg, WPARAM wParam, LPARAM lParam) { return DefWindowProcW(w, msg, wParam, lParam); }
