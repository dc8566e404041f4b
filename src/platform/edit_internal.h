// The state of an edit control, and the functions that its files call from each other: edit.cpp handles messages and
// changes the text, edit_layout.cpp knows where each character is and paints, edit_runs.cpp colours, edit_bars.cpp
// draws scroll bars. UI thread.
#pragma once
#include "platform/edit_code.h"
#include "platform/internal.h"

// A part of the text between line breaks. Typing changes one paragraph; the others keep their layout.
struct EditParagraph {
    struct Line { // start: its first character, counted from the paragraph's. x: its left end, in pango units
        int start, x;
    };
    struct Unref {
        void operator()(PangoLayout* l) const { g_object_unref(l); }
    };
    std::wstring text; // without its line break
    int start = 0;     // in the control's text
    int firstLine = 0; // number of its first line in the control; a wrapped paragraph has several lines
    std::vector<Line> lines;

    // In a control for code, the rest is made only for paragraphs that are shown or asked about.
    std::vector<int> bytes; // byte at which each character begins in the layout's text, and the text's end
    std::unique_ptr<PangoLayout, Unref> layout;
    int width = 0;             // in pixels
    std::vector<EditRun> runs; // those in the layout; places are counted from the paragraph's start
    uint32_t runsNumber = 0;   // Edit::runsNumber when `runs` were last compared with the control's
};

struct Edit {
    std::wstring text; // with CR LF for a line break, in a rich control CR
    int anchor = 0, caret = 0;
    bool multiLine = false, password = false, readOnly = false, numbersOnly = false, rich = false, noHideSel = false;
    bool code = false; // for source code: several lines, none of which wraps
    wchar_t passwordChar = 0x25CF;
    int limit = 30000;
    std::wstring cue;
    bool cueWhenFocused = false;
    bool focused = false, caretOn = true, dragging = false;
    LPARAM draggedTo = 0; // where the pointer was last during the drag
    DWORD eventMask = 0;
    COLORREF bgColour = 0;
    bool customBg = false;
    std::optional<COLORREF> textColour;
    std::vector<EditRun> runs;
    uint32_t runsNumber = 0; // counts the changes of `runs`

    enum class Bar { none, upright, level } heldBar = Bar::none;
    int heldAt = 0; // distance of the pointer from the start of that bar's thumb

    // Only the newest step contains a whole text. An older one contains the part that differs from the next newer step;
    // `before` and `after` count the characters around it that are the same.
    struct Step {
        std::wstring text;
        size_t before = 0, after = 0;
        int caret = 0;
        std::vector<EditRun> runs = {}; // empty for code, which its owner colours again
    };
    std::deque<Step> undo, redo;
    size_t undoLimit = 1000;
    // What the user is doing. Letters that are written or erased in a row are one undo step.
    enum class Typing { none, writing, erasing } typing = Typing::none;
    std::wstring word; // the unfinished word before the caret, which the input method may still change

    // Kept by edit_layout.cpp.
    bool dirty = true;        // the text has changed since it was laid out
    bool revealCaret = false; // scroll the caret into view before the scroll position is used
    POINT scroll;             // in pixels
    int wrapWidth = 0;
    uint32_t fontNumber = 0;               // Font::number of the font in which it was laid out
    std::vector<EditParagraph> paragraphs; // never empty once laid out
    int selStart() const { return std::min(anchor, caret); }
    int selEnd() const { return std::max(anchor, caret); }
    int length() const { return int(text.size()); }
};

// All that typing a letter changes. talk.cpp keeps it and restores it if the key was held to talk.
using EditSnapshot = std::tuple<std::wstring, int, int, std::vector<EditRun>, Edit::Typing, std::deque<Edit::Step>,
                                std::deque<Edit::Step>>;
EditSnapshot editSnapshot(QvWnd* w);
void editRestore(QvWnd* w, const EditSnapshot& snapshot);

struct EditLine {
    int start = 0, end = 0;
    bool wrapped = false; // the paragraph continues in the next line
};
struct EditPlace { // in the laid-out text, whose corner is (0, 0)
    double x = 0;
    int y = 0;
};
struct EditWord { // whether words begin or end at a place; one may end where the next begins
    bool begins = false, ends = false;
};

qv::Font* editFont(QvWnd* w);
int editLineCount(QvWnd* w);
int editLineOf(QvWnd* w, int index);
EditLine editLine(QvWnd* w, int line);         // without its line break
EditPlace editPlaceOf(QvWnd* w, int index);    // the top of the caret there, which is as high as the font
int editIndexAt(QvWnd* w, double x, double y); // the caret position nearest to a place in the laid-out text
int editIndexAtPoint(QvWnd* w, int x, int y);  // the same for a point in the window
// `by` is 1 or -1. editStep moves over a whole letter with its accents, or a whole line break. editStepSideways does
// the same to the right or left, whichever way the text is read.
int editStep(QvWnd* w, int index, int by);
int editStepSideways(QvWnd* w, int index, int by);
bool editReadLeftward(QvWnd* w, int index); // true if that line is read from right to left
EditWord editWordAt(QvWnd* w, int index);
std::pair<int, int> editWordAround(QvWnd* w, int index);
// Returns where the deletion begins when the user presses Backspace at `index`: in some scripts within a letter.
int editBackspace(QvWnd* w, int index);
POINT& editScroll(QvWnd* w);     // scrolls the caret into view first, if `revealCaret` is set
POINT editScrollRange(QvWnd* w); // the largest scroll position of a control with several lines
void editPaint(QvWnd* w);

void editMoveRuns(Edit& e, int at, int removed, int added);
std::vector<EditRun> editRunsOf(const Edit& e, const EditParagraph& p);
void editApplyRuns(const EditParagraph& p); // puts the paragraph's runs into its layout
void editPaintBacks(cairo_t* cr, const EditParagraph& p, int x, const RECT& line);
void editPaintRuns(cairo_t* cr, const EditParagraph& p, int x, int y, COLORREF plain, const qv::Font* font);

void editPaintBars(QvWnd* w, HDC dc);
bool editOverBar(QvWnd* w, POINT at);
bool editBarMouse(QvWnd* w, UINT msg, POINT at); // returns true if the event was meant for a bar

PangoAttrList* qv_noHyphens();                                                        // in text.cpp
EditWord qv_wordAt(const std::wstring& paragraph, const PangoLogAttr* attrs, int at); // in reading.cpp
