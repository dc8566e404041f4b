// The state of one edit control, and what its files ask of each other: edit.cpp takes messages and changes the text,
// edit_layout.cpp knows where each character stands and paints, edit_runs.cpp colours, edit_bars.cpp has scroll bars.
// Interface thread.
#pragma once
#include "platform/edit_code.h"
#include "platform/internal.h"

// Typing touches one paragraph; the others keep their layout.
struct EditParagraph {
    struct Line {
        int start, x;
    }; // its first character, counted from the paragraph's; its left end, in pango units
    struct Unref {
        void operator()(PangoLayout* l) const { g_object_unref(l); }
    };
    std::wstring text; // without its line break
    int start = 0;     // in the control's text
    int firstLine = 0; // lines as they are shown, so that a wrapped paragraph has several
    std::vector<Line> lines;

    // Where nothing wraps, the rest is made only for paragraphs that somebody looks at.
    std::vector<int> bytes; // where each character begins in the layout's text, and the end
    std::unique_ptr<PangoLayout, Unref> layout;
    int width = 0;             // in pixels
    std::vector<EditRun> runs; // those in the layout, counted from the paragraph's start
    uint32_t runsNumber = 0;   // the control's, when they were last compared
};

struct Edit {
    std::wstring text; // line breaks: CR LF, in a rich control CR
    int anchor = 0, caret = 0;
    bool multiLine = false, password = false, readOnly = false, numbersOnly = false, rich = false, noHideSel = false;
    bool code = false; // several lines, none of which wraps
    wchar_t passwordChar = 0x25CF;
    int limit = 30000;
    std::wstring cue;
    bool cueWhenFocused = false;
    bool focused = false, caretOn = true, dragging = false;
    LPARAM draggedTo = 0; // by the last movement
    DWORD eventMask = 0;
    COLORREF bgColour = 0;
    bool customBg = false;
    std::optional<COLORREF> textColour;
    std::vector<EditRun> runs;
    uint32_t runsNumber = 0; // counts their changes

    enum class Bar { none, upright, level } heldBar = Bar::none;
    int heldAt = 0; // the mouse's distance from the start of that bar's thumb

    // The newest step holds a whole text; each older one only what the next newer one has different.
    struct Step {
        std::wstring text;
        size_t before = 0, after = 0;
        int caret = 0;
        std::vector<EditRun> runs = {}; // but not of code, which is coloured anew
    };
    std::deque<Step> undo, redo;
    size_t undoLimit = 1000;
    enum class Run { none, writing, erasing } run = Run::none; // of letters, which the newest step takes back together
    std::wstring word;                                         // before the caret: the input method may still change it

    // Kept by edit_layout.cpp.
    bool dirty = true;   // the text or the mask has changed since it was laid out
    bool reveal = false; // the caret is to be scrolled into view before anybody looks
    POINT scroll;        // in pixels
    int wrapWidth = 0;
    uint32_t fontNumber = 0;
    std::vector<EditParagraph> paragraphs; // never empty once laid out
    int selStart() const { return std::min(anchor, caret); }
    int selEnd() const { return std::max(anchor, caret); }
    int length() const { return int(text.size()); }
};

// All that a letter changes.
using EditMoment =
    std::tuple<std::wstring, int, int, std::vector<EditRun>, Edit::Run, std::deque<Edit::Step>, std::deque<Edit::Step>>;
EditMoment editMoment(QvWnd* w);
void editReturn(QvWnd* w, const EditMoment& moment);

struct EditLine {
    int start = 0, end = 0;
    bool wrapped = false;
}; // wrapped: the paragraph goes on in the next line
struct EditPlace {
    double x = 0;
    int y = 0;
}; // in the laid-out text, which begins at (0, 0)
struct EditWord {
    bool begins = false, ends = false;
}; // at a place: one may end where the next one begins

qv::Font* editFont(QvWnd* w);
int editLineCount(QvWnd* w);
int editLineOf(QvWnd* w, int index);
EditLine editLine(QvWnd* w, int line);         // without its line break
EditPlace editPlaceOf(QvWnd* w, int index);    // the top of the caret there; as high as the font
int editIndexAt(QvWnd* w, double x, double y); // the nearest caret position to a place in the laid-out text
int editHit(QvWnd* w, int x, int y);           // the same for a point of the client area
int editStep(QvWnd* w, int index, int by);     // by 1 or -1: over a whole letter with its accents, a whole line break
int editBeside(QvWnd* w, int index, int by);   // the same to the right or left, whichever way the text is read
bool editReadLeftward(QvWnd* w, int index);    // the line there, as a whole
EditWord editWordAt(QvWnd* w, int index);
std::pair<int, int> editWordAround(QvWnd* w, int index);
int editBackspace(QvWnd* w, int index); // from where a Backspace deletes: some scripts lose one sign of a letter
POINT& editScroll(QvWnd* w);            // with the caret in view, if that was asked for
POINT editScrollRange(QvWnd* w);        // how far several lines can be scrolled
void editPaint(QvWnd* w);

void editMoveRuns(Edit& e, int at, int removed, int added);
std::vector<EditRun> editRunsOf(const Edit& e, const EditParagraph& p);
void editApplyRuns(const EditParagraph& p); // to its layout
void editPaintBacks(cairo_t* cr, const EditParagraph& p, int x, const RECT& line);
void editPaintRuns(cairo_t* cr, const EditParagraph& p, int x, int y, COLORREF plain, const qv::Font* font);

void editPaintBars(QvWnd* w, HDC dc);
bool editOverBar(QvWnd* w, POINT at);
bool editBarMouse(QvWnd* w, UINT msg, POINT at); // true: it was meant for a bar

PangoAttrList* qv_noHyphens();                                                        // in text.cpp
EditWord qv_wordAt(const std::wstring& paragraph, const PangoLogAttr* attrs, int at); // in reading.cpp
