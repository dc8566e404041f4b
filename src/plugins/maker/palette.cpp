// The palette beside the canvas: all kinds of block, to be clicked, dragged and searched.
#include "base/text.h"
#include "platform/reading.h"
#include "plugins/canvas/drag.h"
#include "plugins/canvas/selection.h"
#include "plugins/canvas/shapes.h"
#include "plugins/canvas/state.h"
#include "plugins/maker/build.h"
#include "plugins/maker/kinds.h"
#include "plugins/maker/page.h"
#include "ui/ui.h"

// ---- searching ----

static std::string query() { return U(qv::searched(ftext(FIELD_PALETTE_SEARCH))); }

// Only the texts of the table are put in lower case here, so `query` must arrive that way. An
// empty one matches every kind.
static bool plKindMatches(const PlKind& kind, const std::string& query) {
    // lowerAscii is enough for PL_KINDS, which has no accents and no other capital letters than A to Z.
    auto holds = [&](const std::string& text) { return lowerAscii(text).find(query) != text.npos; };
    return query.empty() || holds(U(kind.title)) || holds(kind.code) || holds(kind.category) ||
           holds(U(kind.description));
}

// While the plugin has no handlers, other blocks are passed over, so the one inserted need not be
// the first one on show.
static void insertFirstMatch() {
    std::string wanted = query();
    auto first = std::ranges::find_if(PL_KINDS, [&](const PlKind& kind) {
        return plKindMatches(kind, wanted) && (kind.isEvent() || !g_ped.handlers.empty());
    });
    // Without the check for an empty search, the first kind of the table would be inserted, as it
    // matches too.
    if (wanted.empty() || first == PL_KINDS.end()) return;
    plInsert(first->key);
    fset(FIELD_PALETTE_SEARCH, L"");
}

// ---- the list ----

static void paintHeading(PlPage& page, const char* category) {
    // Taken even if the heading is out of view, because the rows below and the scroll range depend
    // on it.
    RECT r = page.row(18, 8);
    if (!page.shows(r)) return;
    fillCircle(r.left + px(6), r.top + px(9), 5 * g_dpi, plCatColor(category));
    txt(W(category), {r.left + px(18), r.top, r.right, r.bottom}, F[FONT_SECTION], C.textMuted);
}

static void paintKind(PlPage& page, const PlKind& kind) {
    // The shape of an event reaches above its row, so the room for that is added first.
    int hat = kind.isEvent() ? px(12) : 0;
    page.y += hat;
    RECT row = page.row(32, 10);
    // Counts the hat above and the tab below the row, so that a block stays painted while just one
    // of these is in view.
    if (!page.shows({row.left, row.top - hat, row.right, row.bottom + px(PL_TAB)})) return;
    // The block is as wide as its title needs, up to a limit: at scale 1, a title of 100 gives
    // 144, and one of 200 is held at 223.
    row.right = row.left + std::min(px(44) + textSize(F[FONT_LABEL], kind.title), px(223));
    RECT touch{row.left, row.top - hat, row.right, row.bottom};
    // Hover and tip are tested right now, but the page clips its hit regions only when it ends.
    // Without this, a row that is partly scrolled away would react under the search box.
    IntersectRect(&touch, &touch, &page.area);

    std::string_view key = kind.key;
    float hover = animTo(rectKey(row), hovered(touch) && !plDragging(), 140);
    COLORREF fill = mix(key == "note" ? PL_NOTE_GREY : plCatColor(kind.category), WHITE, 0.1f * hover);
    plDrawShape({kind.isEvent(),
                 key == "stop" || key == "break",
                 float(row.left),
                 float(row.top),
                 float(row.right - row.left),
                 {float(row.bottom - row.top)},
                 {}},
                fill, plEdgeColor(fill));
    icon(kind.icon, row.left + px(9), row.top + px(10), px(16), WHITE);
    txt(kind.title, {row.left + px(31), row.top + px(3), row.right - px(4), row.bottom}, F[FONT_LABEL], WHITE);

    // Both callbacks run after this function has returned, so they hold copies. The key points
    // into the constant table. A drag gets the corner of the whole row, not of the clipped part.
    hit(touch, [key = kind.key] { plInsert(key); })->drag = [key = kind.key, row](int x, int y) {
        plDragNewBlock(key, {row.left, row.top}, {x, y});
    };
    if (!plDragging())
        tip(touch, kind.description +
                       std::wstring(L"\nClick to add it after the selected block, or drag it into place.\nCode: ") +
                       W(kind.code));
}

void plPaintPalette(RECT palette) {
    g_plPal = palette;
    // Painted before the page exists, so it neither scrolls nor is clipped with the list.
    field(FIELD_PALETTE_SEARCH,
          {palette.left + px(12), palette.top + px(8), palette.right - px(12), palette.top + px(42)}, insertFirstMatch);

    PlPage page({palette.left, palette.top + px(50), palette.right, palette.bottom}, SCROLL_PANEL2, 4, 12);
    std::string wanted = query();
    int start = page.y;
    for (const char* category : PL_CATS) {
        int matches = 0;
        for (const PlKind& kind : PL_KINDS) {
            if (strcmp(kind.category, category) != 0 || !plKindMatches(kind, wanted)) continue;
            // The heading waits for the first match, so a category without one leaves no gap.
            if (matches++ == 0) paintHeading(page, category);
            paintKind(page, kind);
        }
        if (matches) page.y += px(8);
    }
    // Rows out of view move `y` as well, so an unchanged `y` means that nothing matched.
    if (page.y == start) txt(L"No block matches that.", page.row(30, 0), F[FONT_SMALL], C.textMuted);
}
