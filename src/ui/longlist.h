// A dropdown of any number of rows: each is made when it is looked at. See dropdown.h. UI thread only.
#pragma once
#include "ui/dropdown.h"

void openLongList(int count, std::function<DdItem(int i)> item, RECT anchor, int width, bool search, int selected);
