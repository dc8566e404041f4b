// The frame and the building blocks of all settings pages: those of the user, of a server and of a channel.
// Called by the painters of the settings. UI thread, inside a frame.
#pragma once
#include <functional>
#include <string>

#include "platform/platform.h"
#include "ui/action.h"
#include "ui/icons.h"

// The column in which a page paints itself from top to bottom, moving `y` down. The last `y` is the end of the page.
struct PageColumn {
    int x = 0, y = 0, w = 0;
    int right() const { return x + w; }
    RECT row(int height) const { return {x, y, x + w, y + height}; }
};
using PagePainter = std::function<void(PageColumn&)>;

extern std::string g_emailPending; // the new e-mail address, while its code is awaited
extern bool g_revealPrivate;       // the full e-mail address is shown

// ---- the frame ----

int settingsNavWidth(RECT window); // width of the list of pages at the left edge

// Paints everything to the right of that list: close button, heading, status line (g_settingsMsg), the page and the bar
// of unsaved changes. Without a title, the page begins at the top. `beside` can paint a button next to the heading; its
// column begins at the top of the window.
void paintSettingsPage(RECT window, const std::wstring& title, const std::wstring& description, const PagePainter& page,
                       const PagePainter& beside = {});

// Paints only the page, scrolled inside `pane`, and the bar of unsaved changes at the bottom of `window`. If the page
// begins with an error message, pass it as `error`, too: it then stays visible when the page is scrolled.
void paintPane(RECT window, RECT pane, int x, int w, const std::wstring& error, const PagePainter& page);

void followEdits(); // clears the status line with the first change; called before each frame of a settings window

void turnPage(); // another page was chosen: clears the status line, scrolls to the top, slides the page in

// Handles Tab in a field of the pane: moves to the next one, and scrolls to it. Returns false for other fields.
bool tabInPane(int slot, bool backwards);

const RECT& paneRect();           // of the page that is being painted
bool inPane(int top, int height); // false if it can't be seen: long lists don't paint such rows

// ---- pieces of a page ----

COLORREF cardColour();
void card(RECT r);                    // the background of a list or a group
void cardLine(const PageColumn& col); // the line between two of its rows, at col.y
void pageHeading(PageColumn& col, const std::wstring& text);
void fieldLabel(int x, int y, int w, const std::wstring& text);
void pageHint(const PageColumn& col, const std::wstring& text, int height); // one muted line; doesn't move col.y

void note(PageColumn& col, Ic ic, COLORREF colour, const std::wstring& text); // text in a tinted box
void offlineNote(PageColumn& col); // only while offline; settings hide the strip that says so on other screens

// A card with a switch. Its height depends on the text. Without `titleFont` the title is in FONT_BODY.
void switchCard(PageColumn& col, const std::wstring& title, const std::wstring& text, bool on, Action onClick,
                HFONT titleFont = nullptr);

void searchField(int slot, RECT r, const wchar_t* cue);                        // with a magnifying glass
void loadingRows(PageColumn& col, int count, int height);                      // placeholders; `height` is unscaled
void textOrTip(const std::wstring& text, RECT r, HFONT font, COLORREF colour); // one line; if cut, it has a tooltip

// Places chips side by side, and starts a new row if one doesn't fit. col.y is the top of the last row.
class ChipFlow {
public:
    ChipFlow(PageColumn& col, int height, int gap) : col(col), x(col.x), height(height), gap(gap) {}
    RECT next(int width);

private:
    PageColumn& col;
    int x, height, gap;
};
