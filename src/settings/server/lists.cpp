#include "settings/server/answers.h"

#include <climits>

#include "base/text.h"
#include "modals/asked.h"
#include "modals/stack.h"
#include "net/session.h"
#include "platform/reading.h"
#include "settings/server/tabs.h"
#include "ui/ui.h"

// ---- fetching ----

// The type of the packet that brings a tab's list; empty for a tab without one.
static std::string listOf(int page) {
    return page == SERVER_PAGE_INVITES ? "invites"
           : page == SERVER_PAGE_BANS  ? "bans"
           : page == SERVER_PAGE_AUDIT ? "audit"
                                       : "";
}

static bool g_listArrived = false; // false: `rows` is empty because the list is unknown, for example after a refusal

void openServerList() {
    g_mo.rows.clear();
    g_mo.rowsMore = g_listArrived = false;
    reloadServerList();
}

void reloadServerList(int page) {
    ModalState* settings = findModal(Mo::ServerSettings);
    if (!settings || (page >= 0 && page != settings->tab) || listOf(settings->tab).empty()) return;
    g_net.send(Pkt(listOf(settings->tab) + "_get").s("gid", settings->target));
    settings->loading = !g_listArrived;
}

void onServerList(const Pkt& p) {
    ModalState* settings = findModal(Mo::ServerSettings);
    if (!settings || p.type != listOf(settings->tab) || !pageStillShows()) return; // it may belong to another server
    std::set<long long> listed;
    if (p.type == "audit" && !toI(p.g("before")) && renewAudit(*settings, p)) return repaint();
    if (p.type != "audit" || !toI(p.g("before"))) settings->rows.clear();
    for (const Rec& row : settings->rows) listed.insert(toI(rg(row, "id"))); // an older page may arrive twice
    for (size_t i = 1; i < p.records.size(); i++)                            // the first record holds no row
        if (!listed.count(toI(rg(p.records[i], "id")))) settings->rows.push_back(p.records[i]);
    settings->rowsMore = p.g("more") == "1";
    g_listArrived = true;
    repaint();
}

// ---- helpers for the tabs ----

bool listMissing(PageColumn& col, int placeholders, int height) {
    if (g_mo.loading && g_net.state == NET_UP) loadingRows(col, placeholders, height);
    return !g_listArrived;
}

std::wstring searchRow(PageColumn& col, const wchar_t* cue) {
    searchField(FIELD_SETTINGS_SEARCH, {col.x, col.y, col.x + px(300), col.y + px(38)}, cue);
    return qv::searched(W(trim(fstr(FIELD_SETTINGS_SEARCH))));
}

void emptyListRow(PageColumn& col, const wchar_t* text) {
    txt(text, {col.x + px(16), col.y, col.right() - px(16), col.y + px(LIST_ROW_H)}, F[FONT_SMALL], C.textMuted);
    col.y += px(LIST_ROW_H);
}

std::wstring listTime(long long seconds) { return fmtTime(std::clamp(seconds, 0LL, LLONG_MAX / 1000) * 1000, true); }
