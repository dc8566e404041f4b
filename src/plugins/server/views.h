// The views of the Plugins tab, and what they have in common. All of them show g_plv.
// Called by the files of this folder.
// UI thread; the painters inside a frame.
#pragma once
#include <functional>
#include <string>

#include "plugins/server/state.h"
#include "ui/ui.h"

// A column that is filled from the top. Lengths that are handed in are at scale 1.
struct PlColumn {
    int x, y, width;

    int right() const { return x + width; }
    RECT box(int left, int w, int h) const { return {x + px(left), y, x + px(left + w), y + px(h)}; }
    void skip(int gap) { y += px(gap); }

    void line(const std::wstring& text, int font, COLORREF colour, int h, int advance); // cut with an ellipsis
    void paragraph(const std::wstring& text, int font, COLORREF colour, int gap = 14);
    void heading(const std::wstring& text) { line(text, FONT_LABEL, C.textDim, 18, 26); }
    void note(const std::wstring& text) { paragraph(text, FONT_SMALL, C.textMuted); }
    void loading() { line(L"Loading…", FONT_SMALL, C.textMuted, 20, 30); }

    // A card's content goes into the column that `card` gives; `endCard` draws the outline and goes on below it.
    PlColumn card(int padTop) const { return {x + px(16), y + px(padTop), width - px(32)}; }
    void endCard(const PlColumn& content, int padBottom, int gap);
};

void plInstalledView(PlColumn& c);
void plStorageSection(PlColumn& c);
void plCloseStorageForm();
void plLibraryView(PlColumn& c);
void plFormView(PlColumn& c);

void plShowView(PlView view); // from its top, without the status line
void plScrollToTop();
void plOpenForm(PlFormMode mode, const Rec& plugin);
std::string plFormJson();             // its values, as they are sent
void plFollowForm(const Rec& plugin); // its record came anew: what I have not touched follows
void plReportMenu(long long pid, RECT anchor);
bool plRequest(const Pkt& request); // false when offline, which the user is told

std::wstring plValueName(long long gid, const PlSet& setting, const std::string& value);

extern const wchar_t* const PL_NEVER_NOTE; // what no plugin can do
