// A scrolled page or side panel of the maker, written from top to bottom, and the rows that all of them have.
// Called by the painters of tabs and panels, each frame. UI thread only.
// Lengths that are given to its functions are at scale 1; x, y and w are pixels of the window.
#pragma once
#include <string>

#include "ui/draw.h"

// While it lives, what is drawn and the text fields stay inside `area`. At its end the regions that were registered are
// cut to the area, and the scroll area is declared so that everything above `y` can be reached.
class PlPage {
public:
    PlPage(const RECT& area, int scroll, float top = 10, float side = 16); // SCROLL_..., and the margins
    ~PlPage();

    const RECT area;
    int x, y, w; // the column, and the top of the next row; move them as you like

    RECT row(float height, float gap); // the next one, as wide as the column; y goes on to `gap` below it
    void label(const std::wstring& text);
    void heading(const std::wstring& text);
    void explain(const std::wstring& text, COLORREF colour = 0); // see plExplain()
    void rule();                                                 // a line across the column
    void pair(const std::wstring& name, COLORREF nameColour, const std::wstring& value,
              COLORREF valueColour);                           // of data
    bool box(int slot, std::string& value, float height = 36); // see plBox()

    bool shows(const RECT& r) const { return r.bottom >= area.top && r.top <= area.bottom; } // worth drawing
    void reveal(const RECT& r); // scrolls so that all of it shows in the next frame

    static PlPage* current(); // the one that is being painted; null outside any

private:
    Clip clip;
    int scroll, offset;
    size_t firstHit;
    RECT outerFieldClip;
    std::wstring outerTip;
    PlPage* outer;
};

void plScrollToTop(int scroll); // at once

// One line of monospaced text. What is cut short shows in full under the mouse.
void plMonoText(RECT r, const std::wstring& text, COLORREF colour);

// A wrapped paragraph of small text; colour 0 is the muted one. Gives the y of what follows it.
int plExplain(int x, int y, int w, const std::wstring& text, COLORREF colour = 0);
