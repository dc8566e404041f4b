/*
 * Turns plugin code into coloured rows that fit a width, paints and copies them, and fills the
 * side panels "Code" and "Insert". plDrawCode() gets its rows from rowsOf(), which keeps them
 * between frames and calls layOut() only for a new combination of text, width and scaling.
 * Positions in a row count from its own start, so the same rows serve for measuring first and for
 * drawing anywhere later. Copying takes the code itself, not the rows, so wrapping never gets into
 * the clipboard.
 */
#include "plugins/maker/codeview.h"

#include "base/text.h"
#include "plugins/canvas/codebox.h"
#include "plugins/canvas/colouring.h"
#include "plugins/canvas/edits.h"
#include "plugins/canvas/snippets.h"
#include "plugins/canvas/state.h"
#include "plugins/maker/kinds.h"
#include "plugins/maker/page.h"
#include "plugins/maker/panels.h"
#include "plugins/program/text/language.h"
#include "plugins/server/cards.h"
#include "ui/ui.h"

// ---- drawing code ----

namespace {

// Neighbouring letters of one colour on one row.
struct Run {
    std::wstring text;
    PlSpan::Kind kind;
    // In pixels from the start of the row, with the indent included.
    int left, right;
};
using Row = std::vector<Run>;

int widthOf(std::wstring_view text) { return textSize(F[FONT_MONO], std::wstring(text)); }

// Returns the kind of each character.
std::vector<PlSpan::Kind> kindsOf(const std::wstring& text) {
    // Characters that no span covers stay Plain. A span's `end` is the first character after it.
    std::vector<PlSpan::Kind> kinds(text.size(), PlSpan::Plain);
    for (const PlSpan& span : plCodeSpans(text))
        std::fill(kinds.begin() + span.start, kinds.begin() + span.end, span.kind);
    return kinds;
}

// `kinds` points at the kind of the first character of `text`, and needs one for each character.
Row rowOf(std::wstring_view text, const PlSpan::Kind* kinds, int indent) {
    Row row;
    int left = indent;
    for (size_t from = 0, to = 0; from < text.size(); from = to) {
        while (to < text.size() && kinds[to] == kinds[from]) to++;
        const std::wstring_view letters = text.substr(from, to - from);
        const int right = indent + widthOf(text.substr(0, to)); // measured from the start, because widths are rounded
        // A run of blanks alone is not stored, but its width still counts, because `left` moves on
        // below.
        if (letters.find_first_not_of(L' ') != letters.npos)
            row.push_back({std::wstring(letters), kinds[from], left, right});
        left = right;
    }
    return row;
}

void drawRow(const Row& row, int x, int y) {
    for (const Run& run : row)
        txt(run.text, {x + run.left, y, x + run.right + px(4), y + lineHeight(F[FONT_MONO])}, F[FONT_MONO],
            plSpanColour(run.kind), DT_SINGLELINE | DT_NOCLIP);
}

// Returns how many characters of a line fit on one row: whole words if possible, and never half an emoji.
size_t fittingLength(const std::wstring& rest, int room) {
    if (rest.size() <= size_t(room) && widthOf(rest) <= room) return rest.size(); // doesn't measure huge lines
    size_t length = 0;
    while (length < rest.size()) {
        const size_t longer = length + std::max<size_t>(emojiLen(rest, length), 1);
        // The first character is accepted even if it is too wide. Otherwise the length could be 0,
        // and the loop in addLine() would never end.
        if (length && widthOf(rest.substr(0, longer)) > room) break;
        length = longer;
    }
    // If the row ends exactly before a blank, the blanks go with this row, so that the next one
    // starts with a word.
    if (length == rest.size() || rest[length] == L' ')
        return std::min(rest.find_first_not_of(L' ', length), rest.size());
    // Cuts a word if otherwise almost nothing would stay on this row.
    const size_t blank = rest.rfind(L' ', length - 1);
    // If 8 characters of "send hello" fit, the blank at 4 is far enough, and "send " stays here.
    // If 6 of "say hello" fit, the blank at 3 is too near the start, so the word is cut after "say
    // he". A blank within the indent doesn't count either, as a break there would leave an empty
    // row.
    return blank != rest.npos && blank >= std::max<size_t>(4, rest.find_first_not_of(L' ')) ? blank + 1 : length;
}

// The rest of a long line is indented by half a level, so that it doesn't look like a nested block.
void addLine(std::vector<Row>& rows, std::wstring line, const PlSpan::Kind* kinds, int width) {
    const size_t depth = std::min(line.find_first_not_of(L' '), line.size());
    // At most half the width, so that deeply nested code still has room for its text.
    const int hang = std::min(widthOf(std::wstring(depth + 2, L' ')), width / 2);
    int left = 0;
    // Runs at least once, because an empty line needs its row too.
    do {
        const size_t length = fittingLength(line, std::max(width - left, px(40)));
        // The first row starts at 0, since its indent is still in the text as blanks; the later
        // ones start at `hang`.
        rows.push_back(rowOf(line.substr(0, length), kinds, std::exchange(left, hang)));
        line.erase(0, length);
        // Moves along with the erased text, so that `kinds` again belongs to the first character
        // of `line`.
        kinds += length;
    } while (!line.empty());
}

std::vector<Row> layOut(const std::wstring& code, int width) {
    std::wstring text;
    // Done before the colouring, because each kind is found by its character's position in the
    // text that is drawn.
    for (wchar_t c : code) text += c == L'\t' ? L"    " : c == L'\r' ? L"" : std::wstring(1, c);
    const std::vector<PlSpan::Kind> kinds = kindsOf(text);
    std::vector<Row> rows;
    // `<=` gives the text after the last line feed a row of its own: "a\n" makes two rows, and an
    // empty text makes one.
    for (size_t start = 0, end; start <= text.size(); start = end + 1) {
        end = std::min(text.find(L'\n', start), text.size());
        addLine(rows, text.substr(start, end - start), kinds.data() + start, width);
    }
    return rows;
}

// The reference holds until a later call empties the map, so use it at once. Adding other entries
// doesn't move it.
const std::vector<Row>& rowsOf(const std::wstring& code, int width) {
    constexpr size_t MOST_CHARACTERS = 200000; // the whole guide and a large plugin
    static std::map<std::tuple<float, int, std::wstring>, std::vector<Row>, std::less<>> kept;
    static size_t characters = 0;
    // Looks up by references, so that a hit, the usual case in each frame, doesn't copy the code.
    if (auto found = kept.find(std::tie(g_dpi, width, code)); found != kept.end()) return found->second;
    // Checked before the new text is counted, so even a text above the limit is kept, until the
    // next one that is not found. Each width counts separately, so resizing fills this quickly.
    if (characters > MOST_CHARACTERS) {
        kept.clear();
        characters = 0;
    }
    // The 1 makes empty texts count too.
    characters += code.size() + 1;
    return kept[{g_dpi, width, code}] = layOut(code, width);
}

} // namespace

int plDrawCode(const std::wstring& code, int x, int y, int width, bool draw) {
    const std::vector<Row>& rows = rowsOf(code, width);
    const int pitch = lineHeight(F[FONT_MONO]) + px(2);
    const PlPage* page = PlPage::current();
    // Rows outside the page's view are skipped, but the returned height includes them. Without a
    // current page all rows are drawn.
    for (size_t i = 0; draw && i < rows.size(); i++, y += pitch)
        if (!page || page->shows({x, y, x + width, y + pitch})) drawRow(rows[i], x, y);
    return int(rows.size()) * pitch;
}

void plDrawCodeLine(const std::wstring& line, int x, int y) { drawRow(rowOf(line, kindsOf(line).data(), 0), x, y); }

static void toClipboard(const std::wstring& code) {
    std::wstring text;
    // Windows programs expect CR LF in clipboard text. The code must have bare LFs, as a CR in it
    // would be doubled.
    for (wchar_t c : code) text += c == L'\n' ? L"\r\n" : std::wstring(1, c);
    copyToClipboard(g_hwnd, text);
}

void plCopyCode(const std::wstring& code) {
    constexpr size_t MOST_SHOWN = 60;
    toClipboard(code);
    toast(L"Copied", code.size() <= MOST_SHOWN ? code : L"", C.textMuted, Ic::Copy, 1400);
}

// ---- the panel "Code" ----

static const std::wstring& selectionAsCode() {
    static std::tuple<int, int, PlPath> madeFor{-1, -1, {}};
    static std::wstring code;
    // Comparing two counters and a path is cheap enough for each frame, unlike writing out the
    // whole plugin.
    if (auto now = std::tie(g_plResets, g_ped.changes, g_ped.selPath); now != madeFor) {
        madeFor = now;
        const PlNode* node = plAt(g_ped.selPath);
        code = W(node ? plNodeCode(*node) : plToText(g_ped.settings, g_ped.handlers));
        // If there is nothing but line feeds, npos + 1 is 0, and all is erased.
        code.erase(code.find_last_not_of(L'\n') + 1);
    }
    return code;
}

static void copySelection() {
    toClipboard(selectionAsCode());
    toast(L"Code copied", L"", C.textMuted, Ic::Copy, 1400);
}

void plPaintCodeView(RECT r) {
    PlPage page(r, SCROLL_PANEL);
    const RECT head = page.row(28, 10);
    const wchar_t* title = !plAt(g_ped.selPath)        ? L"The whole plugin as code"
                           : g_ped.selPath.size() == 1 ? L"This event as code"
                                                       : L"This block as code";
    const bool roomy = page.w >= px(300); // room for the longest title and the button's icon
    const int parting = head.right - px(roomy ? 90 : 62);
    txt(title, {head.left, head.top, parting - px(6), head.bottom}, F[FONT_BODY_STRONG], C.text);
    button({parting, head.top, head.right, head.bottom}, L"Copy", BtnKind::Neutral, copySelection, Ic::Copy);

    const std::wstring& code = selectionAsCode();
    const int pad = px(10), width = page.w - 2 * pad;
    const RECT box{page.x, page.y, page.x + page.w, page.y + plDrawCode(code, 0, 0, width, false) + 2 * pad};
    // The margin puts the cut edges outside the view, so that their round corners don't look like
    // the end of the box.
    RECT near{box.left, std::max(box.top, r.top - 2 * pad), box.right, std::min(box.bottom, r.bottom + 2 * pad)};
    if (near.top < near.bottom) { // only what is near the view: a long plugin's box is many windows high
        fillR(near, 10 * g_dpi, C.nav);
        strokeR(near, 10 * g_dpi, C.alt);
        plDrawCode(code, box.left + pad, box.top + pad, width, true);
    }
    // Continues below the whole box, not below the painted part, so that scrolling doesn't change
    // the page's height.
    page.y = box.bottom + px(12);
    page.explain(L"Blocks and code are the same plugin. Ctrl+E switches the whole editor to Code mode; Ctrl+C on a "
                 L"block copies it as code like this, and Ctrl+V pastes code back in as blocks.");
}

// ---- the panel "Insert" ----

static void categoryHead(PlPage& page, const char* category) {
    RECT r = page.row(18, 6);
    if (!page.shows(r)) return;
    fillCircle(r.left + 5 * g_dpi, r.top + 9 * g_dpi, 4 * g_dpi, plCatColor(category));
    r.left += px(16);
    txt(W(category), r, F[FONT_SECTION], C.textMuted);
}

void plPaintCodeHelp(RECT r) {
    PlPage page(r, SCROLL_PANEL);
    page.explain(L"Click to insert at the cursor - or press Ctrl+Space in the code and type a few letters.");
    std::string_view category;
    int x = 0;
    for (const PlSnip& snippet : PL_SNIPS) {
        const int width = textSize(F[FONT_LABEL], snippet.label) + px(18);
        // Compares only with the snippet before, so those of one category must stand together in
        // PL_SNIPS, or its head appears twice.
        if (snippet.category != category) {
            if (!category.empty()) page.y += px(36);
            categoryHead(page, snippet.category);
            category = snippet.category;
            x = page.x;
        } else if (x + width > page.x + page.w) {
            page.y += px(31);
            x = page.x;
        }
        const RECT place{x, page.y, x + width, page.y + px(26)};
        x = place.right + px(5);
        // Skipped only after `x` has moved on, because the places of the later chips depend on it.
        if (!page.shows(place)) continue;
        chip(place, snippet.label, false, [code = snippet.code] { plCodeInsert(code); });
        // Only the visible part gets the tooltip, so that a chip scrolled halfway out doesn't show
        // it outside the panel.
        if (RECT seen; IntersectRect(&seen, &place, &r)) tip(seen, W(snippet.code));
    }
    page.y += px(44);
}
