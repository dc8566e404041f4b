// This build has no plugins: their keys are nobody's, and the maker does not open.
#include "plugins/plugins.h"

bool plKey(unsigned) { return false; }
bool plChar(wchar_t) { return false; }
bool plFieldKey(int, WPARAM) { return false; }
bool plWheel(POINT, int, bool) { return false; }
void plFinishDrag(const DragState&) {}

void plCodeApply() {}
void plCodeChanged() {}
void plSendCheck() {}

void openPluginMaker() {}
void paintPluginMaker(RECT) {}
void plAskDiscard(std::function<void()> then) { then(); }
void plBackTarget() {}
