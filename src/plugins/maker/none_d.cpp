// Not written yet: code mode and the guide.
#include "plugins/canvas/codebox.h"
#include "plugins/maker/guide.h"
#include "plugins/maker/panels.h"
#include "plugins/plugins.h"

// While this is null, plLeaveBoxes() in typing.cpp also returns early if no window of the thread
// has the focus, because GetFocus() is null then too.
HWND g_plCodeWnd = nullptr;

void plSetMode(bool) {}
void plPaintCodeArea(RECT) {}
void plCodeApply() {}
void plCodeChanged() {}
std::wstring plCodeGet() { return L""; }
bool plCodeEdited() { return false; }
PlCaret plCodeCaret() { return {}; }
void plCodeShowLine(int) {}
void plCodeFocus() {}
void plCodeFind() {}
void plCodeSnippets() {}
void plCodeInsert(const std::string&) {}
void plCodeTidy() {}

void plPaintCodeView(RECT) {}
void plPaintCodeHelp(RECT) {}

void plPaintGuide(RECT) {}
void plOpenGuide(int) {}
