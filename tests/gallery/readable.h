// Checks whether the texts and icons of a page are visible, by comparing their colour with the pixels behind them.
// Called by the gallery around one frame. UI thread.
#pragma once
#include <string>
#include <vector>

#include "platform/platform.h"

struct Written {
    std::wstring text; // empty for an icon
    RECT r{};
    COLORREF colour = 0, ground = 0;
    bool large = false; // an icon or a heading
};

class Reader {
public:
    Reader();
    ~Reader();
    Reader(const Reader&) = delete;
    const Written* find(const std::wstring& text) const; // the last one if there are several

    std::vector<Written> all; // without those on pictures
};

// Returns the texts and icons with too little contrast; empty if there are none.
std::string tooWeak(const std::vector<Written>& page);
