// The pages about the program itself: "Advanced" and "About".
#include "settings/user/pages.h"

#include "messages/view/strip.h"
#include "modals/stack.h"
#include "net/session.h"
#include "plugins/plugins.h"
#include "store/account.h"
#include "ui/ui.h"

void advancedPage(PageColumn& col) {
    group(col, L"In the background",
          {prefSwitch(L"Keep running when closed", L"Closing only minimises the window. Close it again to quit.",
                      &Prefs::tray),
           prefSwitch(L"Go idle automatically", L"After ten minutes without the mouse or keyboard.", &Prefs::idle)});
    // A vector, because the second row depends on the first: flipping the switch repaints, and the
    // plugin maker appears or disappears at once.
    std::vector<Row> tools{
        prefSwitch(L"Developer mode", L"Shows IDs in menus and lets you make plugins.", &Prefs::dev)};
    if (g_prefs.dev)
        tools.push_back(Row(L"Plugin maker", L"Build plugins from blocks or code.")
                            .withIcon(Ic::Bot)
                            .withButton(L"Open plugin maker", BtnKind::Accent, [] { openPluginMaker(); }));
    group(col, L"For developers", tools);
}

static void paintProduct(PageColumn& col) {
    RECT r = col.row(px(128));
    // The logo takes 24 + 80 units from the left, and 20 more separate it from the texts.
    int x = r.left + px(124), end = r.right - px(24);
    card(r);
    drawImageShape(appLogo(), r.left + px(24), r.top + px(24), px(80), 20 * g_dpi);
    txt(L"Quorvel", {x, r.top + px(34), end, r.top + px(68)}, F[FONT_BRAND], C.text);
    txt(L"Build " + std::to_wstring(CLIENT_BUILD), {x, r.top + px(70), end, r.top + px(92)}, F[FONT_BODY], C.textMuted);
    // col.row() only returns a rectangle at col.y and doesn't move it, so the step to the next
    // card is made here.
    col.y = r.bottom + px(24);
}

static Row updateRow(const PageColumn& col) {
    // Build 0 means that no update is known.
    if (!g_upd.build)
        return Row(L"You're up to date", L"Quorvel tells you when there is a new version.").withIcon(Ic::Check, GREEN);
    // The date is shown only while it still matters. If the update is already required, or no date
    // is set, the general sentence is used.
    bool hasDate = g_upd.requiredFrom && !g_upd.required;
    Row row(L"Build " + std::to_wstring(g_upd.build) + L" is available",
            hasDate ? L"It becomes required on " + fmtDate(g_upd.requiredFrom) + L"."
                    : L"A new version of Quorvel is ready.");
    row.withIcon(Ic::Download).withButton(L"Download update", BtnKind::Accent, startUpdate);
    // The notes are measured with the font and width in which they are painted. A different width
    // would wrap them differently and the reserved height would no longer fit.
    return row.withBelow(measureTextH(g_upd.notes, F[FONT_SMALL], insideWidth(col)),
                         [](RECT r) { txt(g_upd.notes, r, F[FONT_SMALL], C.textDim, DT_WORDBREAK); });
}

void aboutPage(PageColumn& col) {
    paintProduct(col);
    group(col, L"Updates", {updateRow(col)});
    group(col, L"Legal",
          {Row(L"Terms and privacy", L"The rules of Quorvel, and what happens to your data.")
               .withIcon(Ic::Scale)
               .withButton(L"Terms", BtnKind::Neutral, [] { openSubModal(Mo::Terms); })});
}
