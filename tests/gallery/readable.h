// Whether the texts and signs of a page can be seen: their colour against the pixels on which they are drawn.
// Called by the gallery, around one frame. UI thread.
#pragma once
#include <string>
#include <vector>

#include "platform/platform.h"

struct Written {
    std::wstring text; // empty: a sign
    RECT r{};
    COLORREF colour = 0, ground = 0;
    bool large = false; // a sign or a heading
};

class Reader {
public:
    Reader();
    ~Reader();
    Reader(const Reader&) = delete;
    const Written* find(const std::wstring& text) const; // of equal ones the last

    std::vector<Written> all; // without those on pictures
};

// What is too weak, empty when all is well.
std::string tooWeak(const std::vector<Written>& page);
