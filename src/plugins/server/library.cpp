// The plugin library: the search, what it found, and above that the user's own plugins that are not published.
#include "base/text.h"
#include "modals/actions.h"
#include "plugins/server/cards.h"
#include "plugins/server/views.h"
#include "store/prefs.h"
#include "store/records.h"

// Paints the plugin library and sends its searches. A search only asks: onLibrary() later fills
// g_plv.library and clears the stored row heights, and the next paint shows the result. The view
// draws the search field, then a developer's private plugins from g_plMine, then the results. Both
// lists use libraryRow(), which moves the column down by the height of its card. A search puts the
// focus back into the field even when offline.
static void search() {
    if (onlineOrToast()) plAskLibrary();
    g_focusField = FIELD_LIBRARY_SEARCH;
    repaint();
}

static void libraryRow(PlColumn& page, const Rec& plugin, bool own) {
    PlColumn c = page.card(16);
    std::string installs = rg(plugin, "installs");
    plCard(c.x, c.y, c.width - px(150), plugin, W(rg(plugin, "name")),
           W("by " + rg(plugin, "author") + "  •  added to " + std::to_string(toI(installs)) +
             (installs == "1" ? " server" : " servers") + (own ? "  •  private, yours" : "")));
    const auto pid = [](const Rec& record) { return rg(record, "pid"); };
    // Compares the pid with the server's current list on each paint, so the button changes to
    // "Added" once a new list has the plugin.
    const bool added = std::ranges::count(g_plv.installed, pid(plugin), pid);
    button({c.right() - px(140), c.y + px(4), c.right(), c.y + px(40)}, added ? L"Added" : L"Add to server",
           BtnKind::Accent, about(pid(plugin), [plugin] { plOpenForm(PLFORM_ADD, plugin); }),
           added ? Ic::Check : Ic::Plus, !added);
    c.skip(54);
    if (std::string text = rg(plugin, "descr"); !text.empty()) c.paragraph(W(text), FONT_SMALL, C.textDim, 10);
    c.y = plDrawCaps(c.x, c.y, c.width, rg(plugin, "caps"), plSetsFrom(rg(plugin, "settings")), C.textMuted);
    // The user's published plugins also turn up among the results, where `own` is false, so the
    // author's name is compared too.
    if (!own && rg(plugin, "author") != g_me.name) {
        auto report = [pid = toI(rg(plugin, "pid"))](const RECT& r) { plReportMenu(pid, r); };
        button(c.box(0, 100, 30), L"Report", BtnKind::Subtle, report, Ic::Flag);
        c.skip(38);
    }
    page.endCard(c, 6, 14);
}

static bool isPrivate(const Rec& plugin) { return rg(plugin, "removed") != "1" && rg(plugin, "public") != "1"; }

static void privatePlugins(PlColumn& c) {
    // Without private plugins both headings are left out, as there is nothing to separate.
    if (std::ranges::none_of(g_plMine, isPrivate)) return;
    c.heading(L"Your private plugins");
    for (const Rec& plugin : g_plMine)
        if (isPrivate(plugin)) libraryRow(c, plugin, true);
    c.heading(L"Plugin library");
}

// There may be a thousand rows. Those far out of view are not painted, only their height is added.
static void results(PlColumn& c) {
    g_plv.libHeights.resize(g_plv.library.size());
    for (size_t i = 0; i < g_plv.library.size(); i++) {
        int top = c.y, &height = g_plv.libHeights[i];
        // A height of 0 means not measured yet, so such a row is painted wherever it is. With a
        // window height of 800, a measured row is skipped if it ends above -800 or starts below
        // 1600.
        if (height && (top + height < -g_H || top > 2 * g_H)) c.y += height;
        else libraryRow(c, g_plv.library[i], false);
        height = c.y - top;
    }
}

void plLibraryView(PlColumn& c) {
    field(FIELD_LIBRARY_SEARCH, {c.x, c.y, c.right() - px(130), c.y + px(40)}, search);
    button({c.right() - px(120), c.y, c.right(), c.y + px(40)}, L"Search", BtnKind::Neutral, search, Ic::Search);
    c.skip(56);
    if (g_prefs.dev) privatePlugins(c);
    // Loading and refusals show only while the list is empty; earlier results stay visible during
    // a new search.
    if (g_plv.library.empty()) {
        if (g_plv.libLoading) c.loading();
        else c.paragraph(g_plv.refusal.empty() ? L"No plugins found." : g_plv.refusal, FONT_SMALL, C.textDim);
    }
    results(c);
    c.note(L"Plugins are made by Quorvel users, not by Quorvel. Check what a plugin can do before you add it. You can "
           L"turn it off or remove it at any time.");
}
