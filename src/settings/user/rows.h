// The building blocks of the user settings: cards of rows. Each row has a title, a text that explains it, and controls.
// Called by the pages. UI thread, inside a frame. Painters run before group() returns, but callbacks run later.
#pragma once
#include <functional>
#include <set>
#include <string>
#include <vector>

#include "modals/pane.h"
#include "store/prefs.h"
#include "ui/action.h"
#include "ui/dropdown.h"
#include "ui/widgets.h"

using BoxPainter = std::function<void(RECT)>;

//  [lead]  title                    [control] [control]
//          text
//  [below                                             ]
struct Row {
    struct Box {
        int size = 0; // in pixels: side of `lead`, height of `below`, width of a control
        BoxPainter paint;
    };
    std::wstring title, text; // `text` can have several lines
    COLORREF titleColour = 0, textColour = 0;
    Box lead, below;
    std::vector<Box> controls; // from left to right
    Action click;              // anywhere in the row

    Row(std::wstring title = {}, std::wstring text = {}) : title(std::move(title)), text(std::move(text)) {}

    Row& withIcon(Ic ic, COLORREF colour = 0); // on a tinted tile; colour 0 for the accent colour
    Row& withRadio(bool chosen, Action choose);
    Row& withSwitch(bool on, Action flip);
    Row& withButton(const std::wstring& label, BtnKind kind, Action press, bool enabled = true, Ic ic = Ic::None);
    // `share`: position of the slider, 0 to 1. `reading`: its value as text, to the right of it.
    Row& withSlider(float share, const std::wstring& reading, std::function<void(float)> slide);
    Row& withSegments(const std::vector<std::wstring>& labels, int chosen, std::function<void(int)> choose);
    Row& withSelect(const std::wstring& label, std::function<void(RECT anchor)> open); // disabled without `open`
    Row& withTag(const std::wstring& label, COLORREF colour);
    Row& withWarning(const std::wstring& warning); // replaces the text
    Row& withBelow(int height, BoxPainter paint);
};

// Paints the rows as a card, with a heading above unless that is empty. Moves col.y to the place of the next card.
void group(PageColumn& col, const std::wstring& heading, const std::vector<Row>& rows);
void dangerGroup(PageColumn& col, Row row);

int insideWidth(const PageColumn& col); // width of Row::below
int controlWidth();                     // width of segments, select boxes and keys: all the same, to line up

// ---- rows for preferences: a change takes effect and is saved immediately, and `then` is called ----

void prefChanged(); // saves the preferences and repaints
Row prefSwitch(const wchar_t* title, const wchar_t* text, bool Prefs::*pref, Action then = {});
Row bitSwitch(const wchar_t* title, const wchar_t* text, int Prefs::*pref, int bit, Action then = {});
Row prefRadio(const wchar_t* title, const wchar_t* text, int Prefs::*pref, int value);
Row& withVolume(Row& row, float& pref, float most); // `pref` is a field of g_prefs. 1 is 100 %
Row volumeRow(const wchar_t* title, const wchar_t* text, float& pref, float most); // `most`: 2 is 200 %

// ---- a choice of people or servers ----

struct Choice {
    enum Among { FRIENDS, ANYONE, SERVERS } among; // ANYONE: all known people that aren't blocked
    std::set<long long> chosen;
    std::function<void(long long id, bool in)> change; // null if nothing can be changed

    bool people() const { return among != SERVERS; }
};
Row choiceRow(const PageColumn& col, const wchar_t* title, const wchar_t* text, const Choice& choice);

// ---- forms ----

constexpr int FORM_LINE = 80; // unscaled height of a label, its field and the gap below
void formField(int x, int y, int w, const wchar_t* label, int slot, std::function<void()> onEnter); // with its label
