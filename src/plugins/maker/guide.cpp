/*
 * Paints the guide: a list of sections with a search field on the left, and on the right either
 * one section or everything that matches the search. plPaintGuide reads the query first, since it
 * decides which of the two is shown and whether the list marks a section. Sections are known by
 * their index in plGuide(), and g_ped.guideAt holds the open one. Links, list rows and outside
 * callers all go through openSection, which also ends a search. Actions run after the paint that
 * made them, so they hold copies of what they need.
 */
#include "plugins/maker/guide.h"

#include <cwctype>

#include "base/text.h"
#include "platform/reading.h"
#include "plugins/canvas/state.h"
#include "plugins/maker/codeview.h"
#include "plugins/maker/examples.h"
#include "plugins/maker/kinds.h"
#include "ui/ink.h"
#include "ui/ui.h"

namespace {

constexpr int LIST_W = 214, WIDEST_PAGE = 1040;

// Set by openSection and taken back by the row that is revealed. It works for one paint only, so
// the user can scroll the list freely afterwards.
bool g_revealSection = false; // the list has to scroll to the section that was opened

// Clearing the field matters as much as the index, because a remaining query would keep the
// results on the page instead of the section. The focus leaves the search field so that keys go to
// the window again.
void openSection(int section) {
    g_ped.guideAt = section;
    g_revealSection = true;
    fset(FIELD_GUIDE_SEARCH, L"");
    plScrollToTop(SCROLL_SETTINGS);
    SetFocus(g_hwnd);
}

// Only the text is converted here; the query must already have gone through qv::searched, as
// typedQuery does. An empty query is found in every text.
bool plHas(const std::wstring& text, const std::wstring& query) { return qv::searched(text).find(query) != text.npos; }

// ---- tables ----

struct PlRefRow {
    std::wstring a, b;
    COLORREF colour = 0; // of the dot before it; 0: none
};

// Returns the rows of a section in which either column matches. An empty query keeps all of them,
// which paintSection relies on.
std::vector<PlRefRow> rowsOf(int section, const std::wstring& query) {
    std::vector<PlRefRow> rows;
    for (auto [a, b] : plGuide()[section].rows) rows.push_back({a, b});
    // The list of blocks isn't written in the guide's text but built from PL_KINDS, so a new kind
    // appears here, and in the search, without a change to the guide.
    if (section == PL_GUIDE_ALL_BLOCKS)
        for (const PlKind& kind : PL_KINDS)
            rows.push_back(
                {W(kind.code), kind.title + (L" - " + std::wstring(kind.description)), plCatColor(kind.category)});
    std::erase_if(rows, [&](const PlRefRow& row) { return !plHas(row.a, query) && !plHas(row.b, query); });
    return rows;
}

// Texts such as "Drop on the left" are no code, even if they contain words of the language.
bool isProse(const PlRefRow& row) { return iswupper(wint_t(row.a[0])); }

void tableRow(PlPage& page, const PlRefRow& row, int leftW) {
    const int codeX = page.x + px(row.colour ? 32 : 16), codeW = page.x + leftW - codeX;
    const int textX = page.x + leftW + px(16), textW = std::max(page.w - leftW - px(40), 10);
    // Both columns are measured at the width they are drawn with, because either one may wrap and
    // the taller one decides the height of the row.
    const int codeH = plDrawCode(row.a, 0, 0, codeW, false) - px(2), textH = measureTextH(row.b, F[FONT_SMALL], textW);
    const int height = std::max(px(30), std::max(codeH, textH) + px(12));
    const RECT r{page.x + px(6), page.y, page.x + page.w - px(6), page.y + height};
    // Moves on before the test below, so that rows out of view still take their room.
    page.y = r.bottom + px(2);
    RECT seen;
    // From here on, seen is the part of the row inside the page. Hovering and the tip use it, so
    // the hidden part of a half-scrolled row doesn't react to the mouse.
    if (!IntersectRect(&seen, &r, &page.area)) return;

    if (float over = hovT(seen); over > 0.01f) fillR(r, 7 * g_dpi, C.hover, (unsigned char)(255 * over));
    // Centres each column by itself. At scale 1, code of 20 beside text of 40 gives a row of 52,
    // with the code 16 and the text 6 below its top.
    const int codeY = r.top + (height - codeH) / 2, textY = r.top + (height - textH) / 2;
    if (row.colour) fillCircle(r.left + 14 * g_dpi, codeY + lineHeight(F[FONT_MONO]) / 2.0f, 4 * g_dpi, row.colour);
    if (isProse(row)) txt(row.a, {codeX, codeY, codeX + codeW, r.bottom}, F[FONT_MONO], C.text, DT_WORDBREAK);
    else plDrawCode(row.a, codeX, codeY, codeW, true);
    txt(row.b, {textX, textY, textX + textW, textY + textH + px(2)}, F[FONT_SMALL], C.textDim, DT_WORDBREAK);
    // Copies the text into the action, because the rows are a temporary list that is gone when the
    // click arrives.
    hit(r, about(row.a, [code = row.a] { plCopyCode(code); }));
    tip(seen, L"Click to copy");
}

// The left column is as wide as its longest line, up to a little more than half of the page. Longer lines wrap.
void plGuideTable(PlPage& page, const std::vector<PlRefRow>& rows) {
    if (rows.empty()) return;
    // Starts at 360 or 44 percent of the page and can only grow, as each step uses the width so
    // far as its lower bound. On a page of 1000 at scale 1, a line of 460 without a dot needs 484
    // and gets it, while one of 600 stops at 540 and wraps.
    int leftW = std::min(px(360), int(page.w * 0.44f));
    for (const PlRefRow& row : rows)
        leftW = std::clamp(textSize(F[FONT_MONO], row.a) + px(row.colour ? 40 : 24), leftW, int(page.w * 0.54f));
    const int top = page.y;
    page.y += px(6);
    for (const PlRefRow& row : rows) tableRow(page, row, leftW);
    // The frame comes after the rows, when their total height is known. The last row already left
    // 2 pixels, so 4 more match the 6 above the first.
    const RECT frame{page.x, top, page.x + page.w, page.y + px(4)};
    if (page.shows(frame)) strokeR(frame, 12 * g_dpi, C.alt);
    page.y = frame.bottom + px(18);
}

// ---- one section ----

void paintNeighbours(PlPage& page, int section) {
    // The first section has no link back and the last has none forward. The row is taken in either
    // case, so the page ends alike.
    const RECT row = page.row(34, 16);
    auto link = [&](int left, const std::wstring& label, int to) {
        button({left, row.top, left + px(230), row.bottom}, label + plGuide()[to].title, BtnKind::Subtle,
               [to] { openSection(to); });
    };
    if (section > 0) link(row.left, L"←  ", section - 1);
    if (section + 1 < int(plGuide().size())) link(row.right - px(230), L"Next: ", section + 1);
}

void paintSection(PlPage& page, int index) {
    const PlGuideSec& section = plGuide()[index];
    const RECT head = page.row(40, 14);
    fillR({head.left, head.top, head.left + px(40), head.bottom}, 11 * g_dpi, soft(C.panel, C.accent, 0.2f));
    icon(section.icon, float(head.left + px(10)), float(head.top + px(10)), 20 * g_dpi, ink(C.accentHover));
    txt(section.title, {head.left + px(52), head.top, head.right, head.bottom}, F[FONT_TITLE], C.text);
    plGuideParagraph(page, section.text, 18);
    // Rows and examples come from the same functions that the search uses, so a change to how they
    // look shows in both places.
    plGuideTable(page, rowsOf(index, L""));
    for (const PlGuideItem& item : section.items) plGuideItem(page, item);
    paintNeighbours(page, index);
}

// ---- searching ----

void paintMatchHeading(PlPage& page, int index) {
    const RECT head = page.row(30, 10);
    if (!page.shows(head)) return;
    const PlGuideSec& section = plGuide()[index];
    icon(section.icon, float(head.left + px(2)), float(head.top + px(6)), 18 * g_dpi, ink(C.accentHover));
    txt(section.title, {head.left + px(30), head.top, head.right - px(130), head.bottom}, F[FONT_HEADING], C.text);
    button({head.right - px(130), head.top, head.right, head.bottom}, L"Open section", BtnKind::Subtle,
           [index] { openSection(index); });
}

void paintMatches(PlPage& page, int index, const std::wstring& query) {
    const PlGuideSec& section = plGuide()[index];
    const std::vector<PlRefRow> rows = rowsOf(index, query);
    // A copy, because the items that don't match are removed from it while the guide's own list
    // stays whole. The copies still point to the same code, so the compiled examples are found
    // again by address.
    std::vector<PlGuideItem> items = section.items;
    std::erase_if(items, [&](const PlGuideItem& item) {
        return !plHas(item.title, query) && !plHas(item.text, query) && !plHas(W(item.code), query);
    });
    const bool nothingInside = rows.empty() && items.empty();
    // A section can match by its title or introduction alone. It then shows its heading and
    // introduction, as there is no row or example to show. If there are any, the introduction is
    // left out to keep the results short.
    if (nothingInside && !plHas(section.title, query) && !plHas(section.text, query)) return;
    paintMatchHeading(page, index);
    if (nothingInside) plGuideParagraph(page, section.text, 18);
    plGuideTable(page, rows);
    for (const PlGuideItem& item : items) plGuideItem(page, item);
    page.y += px(6);
}

void paintSearch(PlPage& page, const std::wstring& query) {
    const int top = page.y;
    for (int i = 0; i < int(plGuide().size()); i++) paintMatches(page, i, query);
    // Each section with a match takes at least the room of its heading, so an unmoved page.y means
    // that there was none. The message quotes the text as typed and not the converted query.
    if (page.y == top)
        txt(L"Nothing in the guide matches “" + ftext(FIELD_GUIDE_SEARCH) + L"”.", page.row(30, 10), F[FONT_SMALL],
            C.textMuted);
}

// ---- the list of sections ----

void sectionRow(PlPage& list, int index, bool current) {
    const RECT r = list.row(32, 3);
    // The order of the test matters: the flag is taken back only at the current row, so the rows
    // before it leave it set.
    if (current && std::exchange(g_revealSection, false)) list.reveal(r);
    RECT seen;
    if (!IntersectRect(&seen, &r, &list.area)) return;
    if (current) fillR(r, 8 * g_dpi, soft(C.panel, C.accent, 0.2f));
    else if (float over = hovT(seen); over > 0.01f) fillR(r, 8 * g_dpi, C.hover, (unsigned char)(255 * over));
    const PlGuideSec& section = plGuide()[index];
    icon(section.icon, float(r.left + px(10)), float(r.top + px(8)), 16 * g_dpi,
         current ? ink(C.accentHover) : C.textMuted);
    txt(section.title, {r.left + px(34), r.top, r.right - px(4), r.bottom}, F[current ? FONT_LABEL : FONT_SMALL],
        current ? C.text : C.textDim);
    hit(r, [index] { openSection(index); });
}

// The list can be scrolled, because a small window has no room for all twenty sections.
void paintSections(RECT r, bool searching) {
    // The field stays outside the scrolled list, which begins 8 pixels below it, so it can be
    // reached from any position.
    field(FIELD_GUIDE_SEARCH, {r.left + px(12), r.top + px(10), r.right - px(12), r.top + px(44)});
    PlPage list({r.left, r.top + px(52), r.right, r.bottom}, SCROLL_PANEL, 2, 10);
    // During a search no section is marked, because the page shows matches from all of them.
    for (int i = 0; i < int(plGuide().size()); i++) sectionRow(list, i, !searching && i == g_ped.guideAt);
    list.y += px(6);
}

std::wstring typedQuery() {
    static std::wstring last;
    std::wstring query = qv::searched(ftext(FIELD_GUIDE_SEARCH));
    // Removes spaces at the end, so typing "role " after "role" neither changes the results nor
    // scrolls. If there are only spaces, find_last_not_of returns npos, adding 1 gives 0, and the
    // whole query is erased, which shows the section again.
    query.erase(query.find_last_not_of(L' ') + 1);
    // Remembers the query of the last paint to notice a change. Without the comparison, each paint
    // would send the user back to the top.
    if (std::exchange(last, query) != query) plScrollToTop(SCROLL_SETTINGS); // shows new results from their beginning
    return query;
}

} // namespace

void plPaintGuide(RECT r) {
    // Comes before the page below is set up, so that a changed query has already moved the scroll
    // position to the top.
    const std::wstring query = typedQuery();
    const int divider = r.left + px(LIST_W);
    paintSections({r.left, r.top, divider, r.bottom}, !query.empty());
    fillRect({divider, r.top, divider + 1, r.bottom}, C.alt);

    PlPage page({divider + 1, r.top, r.right, r.bottom}, SCROLL_SETTINGS, 14, 28);
    page.w = std::min(page.w, px(WIDEST_PAGE));
    // An index outside the guide leads to the first or last section instead of reading past the
    // list.
    if (query.empty()) paintSection(page, std::clamp(g_ped.guideAt, 0, int(plGuide().size()) - 1));
    else paintSearch(page, query);
}

void plOpenGuide(int section) {
    // The tab counts only while a plugin is open. Without one, g_plGuideOnly decides whether the
    // guide is on screen, and it isn't changed here.
    g_ped.tab = PL_TAB_GUIDE;
    openSection(section);
}
