// A dropdown for very long lists: `item` makes a row each time it is needed. See dropdown.h. UI thread only.
#pragma once
#include "ui/dropdown.h"

void openLongList(int count, std::function<DdItem(int i)> item, RECT anchor, int width, bool search, int selected);
