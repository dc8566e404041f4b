// The worked examples of the guide: blocks beside their code, and the way from there into one's own plugin.
// Called by the guide's painter. UI thread only.
// An example is known by the address of its constant code.
#pragma once
#include "plugins/maker/guide_content.h"
#include "plugins/maker/page.h"

void plGuideItem(PlPage& page, const PlGuideItem& item);

// All of it or, with a toast, nothing. Without an open plugin it becomes a new one.
void plAddExample(const char* code);

void plGuideParagraph(PlPage& page, const wchar_t* text, float gap); // an empty one takes no room
