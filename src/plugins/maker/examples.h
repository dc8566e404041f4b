// The examples of the guide: paints them as blocks and as code, and adds them to the user's plugin.
// Called by the guide's painter. UI thread only.
// An example is identified by the address of its constant code.
#pragma once
#include "plugins/maker/guide_content.h"
#include "plugins/maker/page.h"

void plGuideItem(PlPage& page, const PlGuideItem& item);

// Adds an example to the open plugin, or opens it as a new one. If not all of it fits, only shows a notice.
void plAddExample(const char* code);

void plGuideParagraph(PlPage& page, const wchar_t* text, float gap); // an empty text takes no room
