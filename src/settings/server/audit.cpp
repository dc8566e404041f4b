// The Audit log tab: who changed what, newest first. The service keeps the log and does the undoing.
#include "base/text.h"
#include "modals/actions.h"
#include "modals/stack.h"
#include "settings/server/answers.h"
#include "settings/server/tabs.h"
#include "ui/ink.h"
#include "ui/ui.h"

namespace {

enum Tone { NEUTRAL, GOOD, BAD, UNKNOWN };

struct Verb {
    const char* action;
    const wchar_t* text;
    Ic icon;
    Tone tone;
    bool complete = false; // the sentence ends here, even if the record names a target
};
const Verb VERBS[] = {
    {"channel_create", L"created channel", Ic::Hash, GOOD},
    {"category_create", L"created category", Ic::Folder, GOOD},
    {"channel_update", L"changed channel", Ic::Hash, NEUTRAL},
    {"channel_delete", L"deleted channel", Ic::Hash, BAD},
    {"category_delete", L"deleted category", Ic::Folder, BAD},
    {"role_create", L"created a role", Ic::Tag, GOOD, true},
    {"role_update", L"changed role", Ic::Tag, NEUTRAL},
    {"role_delete", L"deleted role", Ic::Tag, BAD},
    {"member_roles", L"changed the roles of", Ic::Tag, NEUTRAL},
    {"kick", L"kicked", Ic::DoorOpen, BAD},
    {"ban", L"banned", Ic::Hammer, BAD},
    {"unban", L"unbanned", Ic::Hammer, GOOD},
    {"mute", L"muted", Ic::MicOff, BAD},
    {"unmute", L"unmuted", Ic::Mic, GOOD},
    {"appeal", L"appealed their ban", Ic::Pencil, NEUTRAL, true},
    {"appeal_deny", L"turned down the appeal of", Ic::Hammer, BAD},
    {"server_update", L"changed the server", Ic::Settings, NEUTRAL, true},
    {"welcome_update", L"changed welcome settings", Ic::DoorOpen, NEUTRAL, true},
    {"crown", L"changed the owner crown", Ic::Crown, NEUTRAL, true},
    {"transfer", L"gave the server to", Ic::Crown, NEUTRAL},
};
// Its null text makes sentence() print the raw action name, so an action that the table lacks
// still gets a readable row.
const Verb UNKNOWN_VERB{"", nullptr, Ic::Info, UNKNOWN};
// At scale 1. An entry has this height with or without details; renewAudit relies on that to turn
// a number of new entries into a scroll distance.
const int ENTRY_H = 62;

const Verb& verbOf(const std::string& action) {
    auto found = std::ranges::find_if(VERBS, [&action](const Verb& verb) { return action == verb.action; });
    return found == std::end(VERBS) ? UNKNOWN_VERB : *found;
}

COLORREF colourOf(Tone tone) {
    return tone == GOOD ? GREEN : tone == BAD ? RED : tone == NEUTRAL ? C.accentHover : C.textDim;
}

// With aname Ann, action channel_update and tname general this gives "Ann changed channel
// #general". Category actions don't start with "channel", so they get a plain space.
std::wstring sentence(const Rec& entry, const Verb& verb) {
    std::string action = rg(entry, "action"), target = rg(entry, "tname");
    std::wstring text = isolated(W(rg(entry, "aname"))) + L" " + (verb.text ? verb.text : W(action));
    if (verb.complete || target.empty()) return text;
    return text + (action.starts_with("channel") ? L" #" : L" ") + isolated(W(target));
}

void undo(long long gid, long long id) { sendOrToast(Pkt("audit_revert").s("gid", gid).s("id", id)); }

// `before` is the id of the oldest loaded entry. onServerList appends a page whose packet carries
// a non-zero `before`, and leaves out entries already listed.
void loadOlder(long long gid, long long before) { sendOrToast(Pkt("audit_get").s("gid", gid).s("before", before)); }

// `rev` wins over `can`: an undone entry shows the label even if it is still marked as undoable.
// With neither, the place stays empty.
void undoState(RECT r, const Rec& entry, long long gid) {
    if (rg(entry, "rev") == "1") {
        InflateRect(&r, 0, -px(4));
        fillR(r, 7 * g_dpi, C.nav);
        txt(L"Undone", r, F[FONT_CAPTION], C.textMuted, TEXT_CENTRE);
    } else if (rg(entry, "can") == "1") {
        button(
            r, L"Undo", BtnKind::Neutral, [gid, id = toI(rg(entry, "id"))] { undo(gid, id); }, Ic::Undo);
    }
}

void entryRow(const PageColumn& col, const Rec& entry, long long gid) {
    const Verb verb = verbOf(rg(entry, "action"));
    int y = col.y, right = col.right();
    RECT tile{col.x + px(14), y + px(13), col.x + px(48), y + px(47)};
    COLORREF colour = colourOf(verb.tone), ground = soft(cardColour(), colour, 0.18f);
    fillR(tile, 9 * g_dpi, ground);
    icon(verb.icon, tile.left + px(8), tile.top + px(8), 18 * g_dpi, ink(colour, ground));

    std::wstring when = listTime(toI(rg(entry, "ts"))), detail = W(rg(entry, "detail"));
    // The time is measured first, since the texts get what it leaves. With right at 800, scale 1
    // and a time 100 wide, it starts at 580 and the sentence ends at 568.
    int x = col.x + px(60), whenX = right - px(120) - textSize(F[FONT_CAPTION], when), end = whenX - px(12);
    int top = y + px(detail.empty() ? 20 : 10);
    textOrTip(sentence(entry, verb), {x, top, end, top + px(20)}, F[FONT_BODY_STRONG], C.text);
    textOrTip(detail, {x, y + px(31), end, y + px(49)}, F[FONT_SMALL], C.textMuted);
    txt(when, {end, y, right - px(120), y + px(60)}, F[FONT_CAPTION], C.textMuted, TEXT_RIGHT);
    undoState({right - px(102), y + px(13), right - px(16), y + px(47)}, entry, gid);
}

auto byId(const Rec& entry) {
    return [id = rg(entry, "id")](const Rec& other) { return rg(other, "id") == id; };
}

} // namespace

// Merges a fresh first page into the loaded rows, so that older pages stay loaded. It needs an
// overlap: rows 9 8 7 6 and a page 11 10 9 8 give 11 10 9 8 7 6, with two entries added. Without
// one it changes nothing and returns false, and onServerList then replaces the rows.
bool renewAudit(ModalState& settings, const Pkt& newest) {
    std::vector<Rec>& rows = settings.rows;
    if (rows.empty() || newest.records.size() < 2) return false; // the first record holds no entry
    std::vector<Rec> page(newest.records.begin() + 1, newest.records.end());
    const auto top = std::ranges::find_if(page, byId(rows.front()));
    const auto lastOfPage = std::ranges::find_if(rows, byId(page.back()));
    if (top == page.end() || lastOfPage == rows.end()) return false;
    const float added = float(px(ENTRY_H) * (top - page.begin()));
    // Only then does the page's `more` speak about what follows the last row; otherwise the older
    // page that was loaded has settled it.
    if (lastOfPage + 1 == rows.end()) settings.rowsMore = newest.g("more") == "1"; // no older page is loaded
    // lastOfPage points into rows, so the tail must be copied before rows is replaced.
    page.insert(page.end(), lastOfPage + 1, rows.end());
    rows = std::move(page);
    // Both values move by the same distance, 124 for two entries at scale 1, so the entries that
    // were in sight stay there.
    g_scroll[SCROLL_SETTINGS] += added;
    g_scrollTo[SCROLL_SETTINGS] += added;
    return true;
}

void auditUndone(long long id) {
    ModalState* settings = findModal(Mo::ServerSettings);
    // Other tabs keep other records in the same rows, where an equal id would mean something else.
    if (!settings || settings->tab != SERVER_PAGE_AUDIT) return;
    for (Rec& entry : settings->rows)
        if (toI(rg(entry, "id")) == id) entry["rev"] = "1"; // it may be older than the page that is requested now
}

void auditTab(PageColumn& col, long long gid) {
    if (listMissing(col, 4, 56)) return;
    const std::vector<Rec>& entries = g_mo.rows;
    if (entries.empty()) {
        pageHint(col, L"Nothing has changed yet.", px(40));
        col.y += px(50);
        return;
    }
    card(col.row(px(ENTRY_H) * int(entries.size()) + px(8)));
    col.y += px(4);
    // col.y advances in the loop header, so a row skipped outside the pane still takes its height.
    for (size_t i = 0; i < entries.size(); i++, col.y += px(ENTRY_H)) {
        if (!inPane(col.y, px(ENTRY_H))) continue;
        if (i) cardLine(col);
        entryRow(col, entries[i], gid);
    }
    col.y += px(16);
    if (!g_mo.rowsMore) return;
    button({col.x, col.y, col.x + px(150), col.y + px(36)}, L"Load older", BtnKind::Neutral,
           [gid, last = toI(rg(entries.back(), "id"))] { loadOlder(gid, last); });
    col.y += px(52);
}
