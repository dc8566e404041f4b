/*
 * Draws up to two notice cards above the content, and warns with toasts as planned maintenance
 * comes near. paintNotices() runs the maintenance painter and then the update painter. Both draw
 * through paintCard(), which moves the shared y down, so a second card lands below the first and
 * the distance y went is the height to report. What shows depends on g_mt and g_upd, whose
 * dismissed flags the cards' buttons set. The toasts go by g_mt.warned instead, so they still come
 * after the card was hidden.
 */
#include "messages/view/strip.h"

#include <ctime>

#include "base/text.h"
#include "modals/stack.h"
#include "store/account.h"
#include "ui/browser.h"
#include "ui/ink.h"
#include "ui/ui.h"

namespace {

struct Card {
    COLORREF colour = 0;
    Ic glyph = Ic::None;
    std::wstring title, text;
    // Already scaled: callers pass px(...), and paintCard() subtracts it as it is.
    int buttons = 0; // width that is kept free for them
    float tint = 0.12f;
};

// Draws the card and moves y below it. Returns its rectangle, for the buttons.
RECT paintCard(int x, int& y, int w, const Card& c) {
    // Left of the text 60 are taken by the icon, and 24 stay free on the right. However narrow the
    // view, the text keeps a width of 120.
    int tw = std::max(px(120), w - c.buttons - px(60) - px(24));
    int th = std::min(measureTextH(c.text, F[FONT_SMALL], tw), px(54));
    // At scale 1, text 18 high gives 10 + 30 + 18 = 58, and text at the limit of 54 gives 94. Text
    // 15 high would give 55, so the minimum of 56 applies.
    int h = std::max(px(56), px(10) + px(30) + th);
    RECT card{x, y, x + w, y + h};
    fillR(card, 12 * g_dpi, soft(C.panel, c.colour, c.tint));
    strokeR(card, 12 * g_dpi, soft(C.panel, c.colour, 0.55f));
    int ty = y + (h - px(32)) / 2;
    const COLORREF ground = soft(C.panel, c.colour, 0.28f);
    fillR({x + px(14), ty, x + px(46), ty + px(32)}, 9 * g_dpi, ground);
    icon(c.glyph, x + px(14) + 7 * g_dpi, ty + 7 * g_dpi, 18 * g_dpi, ink(c.colour, ground));
    txt(c.title, {x + px(60), y + px(9), x + px(60) + tw, y + px(29)}, F[FONT_BODY_STRONG], C.text);
    txt(c.text, {x + px(60), y + px(29), x + px(60) + tw, y + px(31) + th}, F[FONT_SMALL], C.textDim,
        DT_WORDBREAK | DT_END_ELLIPSIS);
    // The gap of 10 below the card is included, so it also counts in the result of paintNotices().
    y += h + px(10);
    return card;
}

int buttonTop(const RECT& card) { return card.top + (card.bottom - card.top - px(34)) / 2; }

// ---- maintenance ----

void showMaintenance() {
    std::wstring text = g_mt.text.empty() ? L"Quorvel will be down for maintenance for a while." : g_mt.text;
    text += L"\n\nStarts " + fmtWhen(g_mt.startsAt);
    // Left out if backAt is 0. The full stop follows only in the call below, because the sentence
    // may end after either time.
    if (g_mt.backAt) text += L", expected back " + fmtWhen(g_mt.backAt);
    confirmBox(g_mt.title.empty() ? L"Planned maintenance" : g_mt.title, text + L".", L"OK", false, false, closeModal);
}

void hideMaintenance() { g_mt.dismissed = true; }

void paintMaintenance(int x, int& y, int w) {
    if (g_mt.phase == MAINT_ON && g_mt.exempt) {
        paintCard(x, y, w,
                  {C.accent, Ic::Wrench, L"Maintenance is on",
                   L"You can keep using Quorvel because you're on the exception list."});
    } else if (g_mt.phase == MAINT_PLANNED && !g_mt.dismissed) {
        std::wstring text = L"Quorvel goes into maintenance at " + fmtWhen(g_mt.startsAt) +
                            L". Finish what you're doing. Quorvel won't be available for a while from then.";
        // The 128 are 14 margin, 30 for the X, 8 gap and 76 for "Details". Change them together
        // with the rectangles below.
        RECT card = paintCard(x, y, w, {AMBER, Ic::Wrench, L"Planned maintenance", text, px(128)});
        int by = buttonTop(card), end = card.right - px(14);
        iconButton({end - px(30), by + px(2), end, by + px(32)}, Ic::X, hideMaintenance, false, 0, L"Hide", 14);
        RECT details{end - px(38) - px(76), by, end - px(38), by + px(34)};
        // 0.12 is also the card's default tint, so the button has the card's colour until the
        // pointer is over it.
        fillR(details, 9 * g_dpi, mix(soft(C.panel, AMBER, 0.12f), C.hover, hovT(details)));
        strokeR(details, 9 * g_dpi, C.border);
        txt(L"Details", details, F[FONT_LABEL], C.text, TEXT_CENTRE);
        hit(details, showMaintenance);
    }
}

// ---- updates ----

void downloadUpdate() {
    openModal(Mo::Update);
    startUpdate();
}

void postponeUpdate() { g_upd.dismissed = true; }

void paintUpdate(int x, int& y, int w) {
    // A required update gets no card, so it can't be put off with "Later" here.
    if (!g_upd.build || g_upd.dismissed || g_upd.required) return;
    std::wstring text = L"A new version of Quorvel is ready.";
    if (g_upd.requiredFrom) text += L" Required from " + fmtDate(g_upd.requiredFrom) + L".";
    // The 260 are 14 margin, 166 for the download button, 8 gap and 72 for "Later".
    RECT card = paintCard(x, y, w, {C.accent, Ic::Download, L"Update available", text, px(260), 0.14f});
    int by = buttonTop(card), end = card.right - px(14);
    button({end - px(166), by, end, by + px(34)}, L"Download update", BtnKind::Accent, downloadUpdate);
    RECT later{end - px(166) - px(80), by, end - px(166) - px(8), by + px(34)};
    float over = hovT(later);
    if (over > 0.01f) fillR(later, 9 * g_dpi, C.hover, BYTE(over * 255));
    txt(L"Later", later, F[FONT_LABEL], C.text, TEXT_CENTRE);
    hit(later, postponeUpdate);
}

} // namespace

int paintNotices(int x, int y, int w) {
    int top = y;
    paintMaintenance(x, y, w);
    paintUpdate(x, y, w);
    return y - top;
}

// Shows a notice fifteen, five and one minute before maintenance begins. Until then a frame comes every second.
void warnOfMaintenance() {
    if (g_mt.phase != MAINT_PLANNED) return;
    long long left = g_mt.startsAt - time(nullptr);
    // With 890 seconds left the step is 15, with 300 it is 5, with 60 it is 1.
    int step = left < 61 ? 1 : left < 301 ? 5 : left < 901 ? 15 : 99; // in minutes; 99: not due yet
    // Steps only go down, so each is announced once. If the first look comes with 200 seconds
    // left, step 5 is shown at once and 15 never.
    if (step >= g_mt.warned) return;
    g_mt.warned = step;
    if (step > 98) return;
    // The start may have passed while the phase is still "planned"; then the time left counts as
    // 0.
    toast(L"Maintenance " + fmtLeft(std::max(left, 0LL)),
          L"Quorvel goes into maintenance at " + fmtHm(g_mt.startsAt) + L". Finish what you're doing.", AMBER,
          Ic::Wrench, 8000);
}

void startUpdate() { openInBrowser(W(g_upd.url)); }
