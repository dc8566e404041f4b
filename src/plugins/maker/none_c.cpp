// Not written yet: the inspector and the panels beside it.
#include "plugins/maker/panels.h"

void plPaintInspector(RECT) {}
void plPaintVars(RECT) {}
void plPaintCanDo(RECT) {}
void plPaintTest(RECT) {}
