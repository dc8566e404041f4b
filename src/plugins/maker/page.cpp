/*
 * Paints a column from top to bottom: rows move `y` down, and at the end the destructor turns the
 * last `y` into the scroll range. The constructor makes the page current and swaps in its own
 * field clip; the destructor puts both back, so nested pages must end in reverse order. The scroll
 * position is read once, at the start, so reveal() shows its effect in the next page that is made.
 */
#include "plugins/maker/page.h"

#include "ui/ui.h"

static PlPage* g_page = nullptr;

PlPage::PlPage(const RECT& area, int scroll, float top, float side)
    : area(area), x(area.left + px(side)), w(area.right - area.left - 2 * px(side)), clip(area), scroll(scroll),
      offset((int)lroundf(g_scroll[scroll])), firstHit(g_ctx->hits.size()),
      outerFieldClip(std::exchange(g_fieldClip, area)), outerTip(g_tipText), outer(std::exchange(g_page, this)) {
    // Set here because `offset` is declared after `y` and has no value yet when `y` would be
    // initialised.
    y = area.top + px(top) - offset;
}

PlPage::~PlPage() {
    g_page = outer;
    g_fieldClip = outerFieldClip;
    // Regions before `firstHit` were there before the page and keep their size.
    clipHits(firstHit, area);
    if (g_tipText != outerTip && !PtInRect(&area, g_ctx->mouse)) g_tipText.clear(); // of a row that is out of view
    // Adding `offset` undoes the scrolling. With y 500, offset 200 and a bottom of 600, the
    // content can scroll by 100.
    int max = std::max<int>(y + offset - area.bottom, 0);
    scrollArea(area, scroll, max);
    if (offset > max) g_animating = true; // the content has become shorter: the next frame draws it in the right place
}

PlPage* PlPage::current() { return g_page; }

RECT PlPage::row(float height, float gap) {
    RECT r{x, y, x + w, y + px(height)};
    y = r.bottom + px(gap);
    return r;
}

void PlPage::label(const std::wstring& text) {
    if (textSize(F[FONT_LABEL], text) <= w) return txt(text, row(18, 3), F[FONT_LABEL], C.textDim);
    RECT lines{x, y, x + w, y + measureTextH(text, F[FONT_LABEL], w) + px(2)};
    txt(text, lines, F[FONT_LABEL], C.textDim, DT_WORDBREAK);
    y = lines.bottom + px(3);
}

void PlPage::heading(const std::wstring& text) { txt(text, row(24, 4), F[FONT_BODY_STRONG], C.text); }

void PlPage::explain(const std::wstring& text, COLORREF colour) { y = plExplain(x, y, w, text, colour); }

void PlPage::rule() {
    hline(x, x + w, y, C.alt);
    y += px(10);
}

void PlPage::pair(const std::wstring& name, COLORREF nameColour, const std::wstring& value, COLORREF valueColour) {
    RECT r = row(22, 2);
    // The row has already moved `y`, so skipping the painting doesn't change the scroll range.
    if (!shows(r)) return;
    int parting = x + w * 3 / 5;
    plMonoText({r.left, r.top, parting - px(6), r.bottom}, name, nameColour);
    plMonoText({parting, r.top, r.right, r.bottom}, value, valueColour);
}

// Scrolls without an animation, because letters that are typed meanwhile would miss the box.
void PlPage::reveal(const RECT& r) {
    // At most one is positive, unless `r` is taller than the page; then its top wins. With offset
    // 200 and a top 40 too high, the new position is 200 - 40 - 28 = 132 at scale 1.
    int above = area.top - r.top, below = r.bottom - area.bottom;
    if (above <= 0 && below <= 0) return;
    int margin = px(28); // room for its label
    g_scroll[scroll] = g_scrollTo[scroll] = float(offset + (above > 0 ? -above - margin : below + margin));
    g_animating = true;
}

void plScrollToTop(int scroll) { g_scroll[scroll] = g_scrollTo[scroll] = 0; }

void plMonoText(RECT r, const std::wstring& text, COLORREF colour) {
    txt(text, r, F[FONT_MONO], colour);
    if (textSize(F[FONT_MONO], text) > r.right - r.left) tip(r, text);
}

int plExplain(int x, int y, int w, const std::wstring& text, COLORREF colour) {
    int width = std::max(w - px(6), 10), height = measureTextH(text, F[FONT_CAPTION], width);
    txt(text, {x, y, x + width, y + height + px(2)}, F[FONT_CAPTION], colour ? colour : C.textMuted, DT_WORDBREAK);
    return y + height + px(10);
}
