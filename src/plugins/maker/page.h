// A scrolled page or side panel of the maker, painted from top to bottom, and the rows that all pages use.
// Called by the painters of tabs and panels, each frame. UI thread only.
// Lengths in arguments are at scale 1; x, y and w are pixels of the window.
#pragma once
#include <string>

#include "ui/draw.h"

// While a page exists, all that is painted and the text fields are clipped to `area`. Its destructor also clips the hit
// regions, and sets the scroll range so that everything above `y` can be reached.
class PlPage {
public:
    PlPage(const RECT& area, int scroll, float top = 10, float side = 16); // `scroll`: SCROLL_...; top and side margin
    ~PlPage();

    const RECT area;
    int x, y, w; // left edge and width of the column, and the top of the next row; painters may change them

    RECT row(float height, float gap); // returns the next row, as wide as the column, and moves y to `gap` below it
    void label(const std::wstring& text);
    void heading(const std::wstring& text);
    void explain(const std::wstring& text, COLORREF colour = 0); // see plExplain()
    void rule();                                                 // a line across the column
    // A name and its value, side by side.
    void pair(const std::wstring& name, COLORREF nameColour, const std::wstring& value, COLORREF valueColour);

    bool shows(const RECT& r) const { return r.bottom >= area.top && r.top <= area.bottom; } // at least partly visible
    void reveal(const RECT& r); // scrolls so that all of it is visible in the next frame

    static PlPage* current(); // the page that is being painted, or null

private:
    Clip clip;
    int scroll, offset;
    size_t firstHit;
    RECT outerFieldClip;
    std::wstring outerTip;
    PlPage* outer;
};

void plScrollToTop(int scroll); // immediately, without an animation

// Paints one line of monospaced text. If it has to be cut, a tip shows the whole text.
void plMonoText(RECT r, const std::wstring& text, COLORREF colour);

// Paints a wrapped paragraph of small text; colour 0 is the muted one. Returns the y below it.
int plExplain(int x, int y, int w, const std::wstring& text, COLORREF colour = 0);
