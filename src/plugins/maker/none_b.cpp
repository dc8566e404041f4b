// Not written yet: the canvas and its edits.
#include "plugins/canvas/edits.h"
#include "plugins/canvas/layout.h"
#include "plugins/canvas/menus.h"
#include "plugins/canvas/sentences.h"
#include "plugins/maker/build.h"
#include "plugins/plugins.h"

// Callers get an empty string for every event, which they can measure and join like any other.
std::wstring plEventLabel(const PlNode&) { return L""; }

float plLayStack(const PlLay&, const PlNode&, const PlPath&, float, float) { return 0; }
void plForgetMeasures() {}

std::string plNodeCode(const PlNode&) { return ""; }
// From here to plCleanUp(), a call leaves the blocks, the selection and the undo steps as they
// were, so no plChanged() is needed after it.
void plCopy(bool) {}
void plPaste() {}
void plDuplicate() {}
void plRemove() {}
void plWrap(const std::string&) {}
void plMove(int) {}
void plToggleFold(int) {}
void plCleanUp() {}

void plFinishDrag(const DragState&) {}
void plRowMenu(const PlPath&, bool) {}
void plQuickAdd(RECT, PlTarget, const std::wstring&) {}

void plPaintToolbar(RECT, int) {}
void plPaintStatusBar(RECT) {}
void plPaintCanvas(RECT) {}
void plPaintPalette(RECT) {}
void plPaintDrag(RECT) {}
