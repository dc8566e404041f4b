// What the pages of the user settings are made of: cards of rows, each with a title, a line that says what it does and
// its controls. Called by the pages, each frame.
// UI thread, inside a frame. Painters run before group() returns; only the callbacks outlive the frame.
#pragma once
#include <functional>
#include <set>
#include <string>
#include <vector>

#include "settings/pane.h"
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
        int size = 0; // of a lead its side, of a control its width, below its height; in pixels
        BoxPainter paint;
    };
    std::wstring title, text; // the text is wrapped
    COLORREF titleColour = 0, textColour = 0;
    Box lead, below;
    std::vector<Box> controls; // from left to right
    Action click;              // anywhere in the row

    Row(std::wstring title = {}, std::wstring text = {}) : title(std::move(title)), text(std::move(text)) {}

    Row& withIcon(Ic ic, COLORREF colour = 0); // on a tinted tile; colour 0 is the accent
    Row& withRadio(bool chosen, Action choose);
    Row& withSwitch(bool on, Action flip);
    Row& withButton(const std::wstring& label, BtnKind kind, Action press, bool enabled = true, Ic ic = Ic::None);
    Row& withSlider(float share, const std::wstring& reading, std::function<void(float)> slide); // 0 to 1
    Row& withSegments(const std::vector<std::wstring>& labels, int chosen, std::function<void(int)> choose);
    Row& withSelect(const std::wstring& label, std::function<void(RECT anchor)> open); // no function: disabled
    Row& withTag(const std::wstring& label, COLORREF colour);
    Row& withWarning(const std::wstring& warning); // in the place of the text
    Row& withBelow(int height, BoxPainter paint);
};

// One card under a heading, which may be empty. Moves the column to where the next one begins.
void group(PageColumn& col, const std::wstring& heading, const std::vector<Row>& rows);
void dangerGroup(PageColumn& col, Row row);

int insideWidth(const PageColumn& col); // of what stands below the texts of a row
int controlWidth();                     // of the boxes that stand below each other in a card

// ---- rows for preferences: a change shows and is saved at once ----

void prefChanged();
Row prefSwitch(const wchar_t* title, const wchar_t* text, bool Prefs::*pref, Action then = {});
Row bitSwitch(const wchar_t* title, const wchar_t* text, int Prefs::*pref, int bit, Action then = {});
Row prefRadio(const wchar_t* title, const wchar_t* text, int Prefs::*pref, int value);
Row& withVolume(Row& row, float& pref, float most); // `pref` is a field of g_prefs
Row volumeRow(const wchar_t* title, const wchar_t* text, float& pref, float most);

// ---- a choice of people or servers ----

struct Choice {
    enum Among { FRIENDS, ANYONE, SERVERS } among; // anyone: whom I know at all and have not blocked
    std::set<long long> chosen;
    std::function<void(long long id, bool in)> change; // no function: shown only

    bool people() const { return among != SERVERS; }
};
Row choiceRow(const PageColumn& col, const wchar_t* title, const wchar_t* text, const Choice& choice);

// ---- forms ----

constexpr int FORM_LINE = 80; // a label, its field and the gap beneath, at scale 1
void formField(int x, int y, int w, const wchar_t* label, int slot, std::function<void()> onEnter);
