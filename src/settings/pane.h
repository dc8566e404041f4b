// What the user, server and channel settings share: the scrolled pane that slides in, and the look of a page in it.
// Called by their painters with paintSettingsPage or paintPane; the pages draw themselves from the pieces below.
// UI thread, inside a frame.
#pragma once
#include <functional>
#include <string>

#include "platform/platform.h"
#include "ui/action.h"
#include "ui/icons.h"

// The column in which a page draws itself downwards. Where y ends tells the pane how far it scrolls.
struct PageColumn {
    int x = 0, y = 0, w = 0;
    int right() const { return x + w; }
    RECT row(int height) const { return {x, y, x + w, y + height}; }
};
using PagePainter = std::function<void(PageColumn&)>;

// ---- the frame ----

int settingsNavWidth(RECT window); // of settings that fill the window

// All that lies right of that navigation column: close button, heading, status line (g_settingsMsg), the page and the
// bar of unsaved changes. Without a title the page begins at the top. `beside` may put a button next to the heading:
// its column stands at the top of the window.
void paintSettingsPage(RECT window, const std::wstring& title, const std::wstring& description, const PagePainter& page,
                       const PagePainter& beside = {});

// The pane alone, in SCROLL_SETTINGS, and the bar at the foot of `window`. Nothing of the page shows or reacts outside
// `pane`. The page begins with its `error`, if it has one; once that has scrolled away the pane keeps it in sight.
void paintPane(RECT window, RECT pane, int x, int w, const std::wstring& error, const PagePainter& page);

void turnPage(); // another page was chosen: no status line, scrolled to the top, sliding in

// Tab in a field of the pane: on to the next one, which is scrolled into sight. False for other fields.
bool tabInPane(int slot, bool backwards);

const RECT& paneRect();           // of the page that is being painted
bool inPane(int top, int height); // long lists paint only the rows that show

// ---- pieces of a page ----

COLORREF cardColour();
void card(RECT r);                    // the ground of a list or a group
void cardLine(const PageColumn& col); // between two of its rows, at col.y
void pageHeading(PageColumn& col, const std::wstring& text);
void fieldLabel(int x, int y, int w, const std::wstring& text);
void pageHint(const PageColumn& col, const std::wstring& text, int height); // one muted line; y stays

void note(PageColumn& col, Ic ic, COLORREF colour, const std::wstring& text); // a tinted box, wrapped
void offlineNote(PageColumn& col); // nothing while connected; the page hides the strip that tells it elsewhere

// A card with a switch, as high as its text. No font: the usual one.
void switchCard(PageColumn& col, const std::wstring& title, const std::wstring& text, bool on, Action onClick,
                HFONT titleFont = nullptr);

void searchField(int slot, RECT r, const wchar_t* cue);                        // with the looking glass
void loadingRows(PageColumn& col, int count, int height);                      // placeholders; the height at scale 1
void textOrTip(const std::wstring& text, RECT r, HFONT font, COLORREF colour); // one line; cut, it has a tooltip

// Places chips side by side, and begins a new row where one would not fit. The column stands at the last row.
class ChipFlow {
public:
    ChipFlow(PageColumn& col, int height, int gap) : col(col), x(col.x), height(height), gap(gap) {}
    RECT next(int width);

private:
    PageColumn& col;
    int x, height, gap;
};
