// The start screen of the maker, while no plugin is open: the templates, and a button that opens the guide.
#include "base/text.h"
#include "plugins/canvas/lifecycle.h"
#include "plugins/canvas/state.h"
#include "plugins/maker/frame.h"
#include "plugins/maker/tabs.h"
#include "plugins/maker/templates.h"
#include "plugins/program/json/form.h"
#include "plugins/program/text/language.h"
#include "plugins/server/cards.h"
#include "ui/ink.h"
#include "ui/ui.h"

namespace {

// Shows the templates as cards and opens the chosen one as a draft. templateGrid() gives each card
// its index in PL_TEMPLATES, and the card's click hands the same index to openTemplate(), which
// compiles the template's code and passes the result on as JSON. If the code doesn't compile, the
// click does nothing. plPaintStart() lays out the screen from top to bottom with a single PlPage,
// and each part moves page.y down for the next one.
void openTemplate(size_t index) {
    const PlTemplate& chosen = PL_TEMPLATES[index];
    std::vector<PlSet> settings;
    std::vector<PlNode> handlers;
    std::string error;
    int line = 0;
    if (!plCompile(chosen.code, settings, handlers, error, line)) return;
    plOpenDraft({.name = index == 0 ? "My plugin" : U(chosen.title), // "Hello" says nothing about a plugin
                 .descr = chosen.description,
                 .icon = chosen.icon,
                 .code = plCodeJsonOf(settings, handlers)});
    g_ped.focusField = FIELD_PLUGIN_NAME; // gets the focus when the Details tab is opened
}

void openGuide() { g_plGuideOnly = true; }

void templateCard(RECT r, size_t index) {
    const PlTemplate& shown = PL_TEMPLATES[index];
    float over = hovT(r);
    fillR(r, 13 * g_dpi, mix(C.nav, navHovered(), over));
    strokeR(r, 13 * g_dpi, mix(C.alt, C.accent, over));
    plDrawPic(r.left + px(16), r.top + px(22), px(42), shown.icon, "", 11 * g_dpi);
    int left = r.left + px(70), right = r.right - px(10);
    txt(shown.title, {left, r.top + px(18), right, r.top + px(40)}, F[FONT_BODY_STRONG], C.text);
    txt(shown.subtitle, {left, r.top + px(42), right, r.top + px(80)}, F[FONT_SMALL], C.textMuted,
        DT_WORDBREAK | DT_END_ELLIPSIS);
    hit(r, [index] { openTemplate(index); });
}

void templateGrid(PlPage& page) {
    // n columns have only n - 1 gaps, so one gap is added before dividing by 250 px, a card of 238
    // and its gap. At scale 1, a page 740 wide gives 752 / 250 = 3 columns of (740 - 24) / 3 =
    // 238. The minimum of 1 also prevents a division by zero on a narrow page.
    const int gap = px(12), columns = std::max(1, (page.w + gap) / px(250)),
              width = (page.w - gap * (columns - 1)) / columns;
    RECT row{};
    for (size_t i = 0; i < PL_TEMPLATES.size(); i++) {
        // The first card of each line reserves the row, and the others reuse it. With 3 columns,
        // 11 templates take 4 rows, the last with two cards.
        if (i % columns == 0) row = page.row(88, 12);
        int left = row.left + int(i % columns) * (width + gap);
        templateCard({left, row.top, left + width, row.bottom}, i);
    }
    page.y += px(10);
}

void promiseBox(PlPage& page) {
    // The height depends on the wrapped text, so it is measured with the same font and width that
    // txt() uses below. The 96 px leave 48 on each side, the left one for the icon; a single short
    // line still gets 20 px, the icon's height.
    int width = page.w - px(96), height = measureTextH(PL_PROMISE, F[FONT_CAPTION], width);
    RECT r{page.x, page.y, page.x + page.w, page.y + std::max(height, px(20)) + px(32)};
    fillR(r, 12 * g_dpi, soft(C.panel, C.accent, 0.06f));
    strokeR(r, 12 * g_dpi, C.alt);
    icon(Ic::ShieldCheck, r.left + 16 * g_dpi, r.top + 16 * g_dpi, 20 * g_dpi, ink(C.accent));
    txt(PL_PROMISE, {r.left + px(48), r.top + px(16), r.left + px(48) + width, r.bottom}, F[FONT_CAPTION], C.textDim,
        DT_WORDBREAK);
    page.y = r.bottom + px(16);
}

} // namespace

void plPaintStart(RECT body, RECT column) {
    PlPage page(body, SCROLL_SETTINGS, 14);
    page.x = column.left + px(4);
    page.w = column.right - column.left - px(8);
    txt(L"Make a plugin", page.row(30, 10), F[FONT_TITLE], C.text);
    const wchar_t* intro = L"Plugins add commands and automatic actions to servers. Build them from blocks or type "
                           L"them as code, and test them right here before anyone sees them. Start from one of these "
                           L"(they all work as they are), or open the guide to see everything plugins can do.";
    // The width is kept at 10 or more for measuring, as a very narrow window could make page.w
    // zero or negative.
    int height = measureTextH(intro, F[FONT_SMALL], std::max(page.w, 10));
    txt(intro, {page.x, page.y, page.x + page.w, page.y + height + px(2)}, F[FONT_SMALL], C.textDim, DT_WORDBREAK);
    page.y += height + px(20);
    templateGrid(page);
    RECT guide = page.row(38, 18);
    guide.right = guide.left + px(200);
    button(guide, L"Open the guide", BtnKind::Neutral, openGuide, Ic::BookOpen);
    promiseBox(page);
}
