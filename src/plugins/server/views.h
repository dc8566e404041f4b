// The views of the Plugins tab, and what they have in common. All of them show g_plv.
// Called by the files of this folder. UI thread; the painters inside a frame.
#pragma once
#include <string>

#include "plugins/server/state.h"
#include "ui/ui.h"

// A column that is painted from top to bottom. Lengths in arguments are at scale 1.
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

    // A card's content is painted into the column that `card` returns. `endCard` draws the outline and goes on below.
    PlColumn card(int padTop) const { return {x + px(16), y + px(padTop), width - px(32)}; }
    void endCard(const PlColumn& content, int padBottom, int gap);
};

void plInstalledView(PlColumn& c);
void plStorageSection(PlColumn& c);
void plCloseStorageForm();
void plLibraryView(PlColumn& c);
void plFormView(PlColumn& c);

void plShowView(PlView view); // from its top; removes the status line
void plScrollToTop();
void plOpenForm(PlFormMode mode, const Rec& plugin);
std::string plFormJson();             // the values, as they are sent
void plFollowForm(const Rec& plugin); // a newer record has arrived: updates what the user has not edited
void plReportMenu(long long pid, RECT anchor);
bool plRequest(const Pkt& request); // sends it; while offline shows a notice and returns false

std::wstring plValueName(long long gid, const PlSet& setting, const std::string& value);

extern const wchar_t* const PL_NEVER_NOTE; // what no plugin can do
