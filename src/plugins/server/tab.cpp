// The frame around the views of the Plugins tab, the activity log, and what the views share.
#include "plugins/server/tab.h"

#include "base/text.h"
#include "modals/actions.h"
#include "modals/requests.h"
#include "net/session.h"
#include "plugins/server/views.h"
#include "ui/ink.h"

const wchar_t* const PL_NEVER_NOTE =
    L"Plugins can never read direct messages, see email addresses, phone numbers or passwords, connect to other "
    L"websites, message people privately, hand out roles with staff permissions or act in channels the server keeps "
    L"private. Their makers never see the messages they handle.";

// ---- the column ----

void PlColumn::line(const std::wstring& text, int font, COLORREF colour, int h, int advance) {
    // `h` is the height of the text's box and `advance` the step to the next item: a heading is 18
    // high and the next item starts 26 below its top.
    txt(text, {x, y, right(), y + px(h)}, F[font], colour);
    skip(advance);
}

void PlColumn::paragraph(const std::wstring& text, int font, COLORREF colour, int gap) {
    // textHeight already gives pixels, so only the gap is scaled with px.
    int h = textHeight(text, F[font], width);
    txt(text, {x, y, right(), y + h}, F[font], colour, DT_WORDBREAK);
    y += h + px(gap);
}

// Called on the outer column, whose y is still the top of the card because `card` does not change
// it. The outline comes last, since the height is known only after the content is painted.
void PlColumn::endCard(const PlColumn& content, int padBottom, int gap) {
    int bottom = content.y + px(padBottom);
    strokeR({x, y, right(), bottom}, 13 * g_dpi, C.border);
    y = bottom + px(gap);
}

// ---- actions of several views ----

void plScrollToTop() { g_scroll[SCROLL_SETTINGS] = g_scrollTo[SCROLL_SETTINGS] = 0; }

void plShowView(PlView view) {
    g_plv.view = view;
    g_settingsMsg.clear();
    plScrollToTop();
}

// What to tell the user if a lost connection prevents this request.
static Wish pluginWish(const Pkt& p) {
    // Only an uninstall or a request that carries "enabled" gets a wish; for others it stays
    // empty.
    if (p.type != "pl_uninstall" && p.g("enabled").empty()) return {};
    const std::string iid = p.g("iid");
    const auto plugin = std::ranges::find_if(g_plv.installed, [&](const Rec& r) { return rg(r, "iid") == iid; });
    if (plugin == g_plv.installed.end()) return {};
    Rec as{{"iid", iid}};
    // A switched plugin stays in the list, so its iid alone would not tell the two states apart.
    // The `enabled` that its record holds now goes along.
    if (p.type == "pl_config") as["enabled"] = rg(*plugin, "enabled");
    const wchar_t* change = p.type != "pl_config"   ? L" was removed"
                            : p.g("enabled") == "1" ? L" was switched on"
                                                    : L" was switched off";
    return removalWish(isolated(W(rg(*plugin, "name"))) + change, Pkt("pl_server").s("gid", g_plv.gid), as);
}

bool plRequest(const Pkt& request) {
    if (!onlineOrToast()) return false;
    g_net.send(request);
    // Attached after sending, because lastSent looks the request up by its type. It can give null;
    // then there is no wish, but the request still counts as sent.
    if (Request* sent = lastSent(request.type)) sent->wish = pluginWish(request);
    return true;
}

void plReportMenu(long long pid, RECT anchor) {
    std::vector<DdItem> rows;
    for (const char* why : {"Spam or unwanted messages", "Harmful, hateful or abusive content", "Scam or misleading",
                            "Tries to collect people's information", "Doesn't work / breaks servers"})
        rows.push_back(
            {.label = W(why), .action = [pid, why] { plRequest(Pkt("pl_report").s("pid", pid).s("reason", why)); }});
    openDropdown(std::move(rows), anchor, px(320), false, -1);
}

// ---- the activity log ----

static void refreshLog() {
    // plAskLog does not check the connection itself. While offline, the last refusal therefore
    // stays visible.
    if (onlineOrToast()) plAskLog();
}

static void logView(PlColumn& c) {
    txt(L"Activity log: " + g_plv.logName, {c.x, c.y, c.right() - px(130), c.y + px(24)}, F[FONT_BODY_STRONG], C.text);
    button({c.right() - px(120), c.y - px(4), c.right(), c.y + px(30)}, L"Refresh", BtnKind::Neutral, refreshLog,
           Ic::RotateCw);
    c.skip(40);
    c.note(L"The last 80 things it did since the server last restarted. Logs are kept in memory only and never contain "
           L"message text.");
    // A refusal is shown only when there are no lines; after a failed refresh the older lines
    // stay.
    if (g_plv.logLines.empty())
        c.paragraph(g_plv.refusal.empty() ? L"Nothing yet." : g_plv.refusal, FONT_SMALL, C.textDim);
    for (const std::string& line : splitOn(g_plv.logLines, '\n')) {
        // Matches anywhere in the line and by exact case, so "error" in small letters is not
        // coloured.
        bool trouble = line.find("PAUSED") != line.npos || line.find("Error") != line.npos;
        c.paragraph(W(line), FONT_MONO, trouble ? ink(RED) : C.textDim, 4);
    }
    c.skip(10);
}

// ---- the tab ----

static void goBack() {
    if (draftsBlock()) return;
    // A form for adding was opened from the library, so it returns there; settings and updates
    // return to the installed plugins.
    bool adding = g_plv.view == PLV_FORM && g_plv.formMode == PLFORM_ADD;
    plShowView(adding ? PLV_LIBRARY : PLV_INSTALLED);
}

int plServerTab(long long gid, int x, int y, int width) {
    // Keeps another server's records from being painted if the tab was not opened through
    // plServerOpen. That call also clears `outdated`, so the next line does not ask a second time.
    if (gid != g_plv.gid) plServerOpen(gid);
    if (g_plv.outdated) plAskServer();
    PlColumn c{x, y, width};
    if (g_plv.view != PLV_INSTALLED) {
        button(c.box(0, 110, 34), L"Back", BtnKind::Subtle, goBack);
        c.skip(50);
    }
    // Each view gets c by reference and moves c.y down, which makes the result the bottom of what
    // was painted.
    switch (g_plv.view) {
    case PLV_INSTALLED: plInstalledView(c); break;
    case PLV_LIBRARY: plLibraryView(c); break;
    case PLV_FORM: plFormView(c); break;
    case PLV_LOG: logView(c); break;
    }
    return c.y;
}
