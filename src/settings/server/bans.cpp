// The Bans tab: who is banned, why and for how long, and the appeals that wait for a decision.
#include "base/text.h"
#include "modals/actions.h"
#include "modals/stack.h"
#include "people/person.h"
#include "platform/reading.h"
#include "settings/server/tabs.h"
#include "store/caches.h"
#include "store/clock.h"
#include "ui/ink.h"
#include "ui/ui.h"

namespace {

const int APPEAL_LEFT = 72, APPEAL_RIGHT = 124; // from the edges of the row to the text

bool appeals(const Rec& ban) { return rg(ban, "ast") == "1"; } // waits for a decision

// Returns the appeal without line breaks, because the sender could make the row very high with them.
std::wstring appealText(const Rec& ban) {
    std::wstring text = W(rg(ban, "appeal"));
    std::ranges::replace_if(
        text, [](wchar_t c) { return c < L' '; }, L' ');
    return text;
}

// An appeal is shown completely, because a moderator decides it here.
int heightOf(const Rec& ban, int width) {
    if (!appeals(ban)) return px(LIST_ROW_H);
    int text = textHeight(appealText(ban), F[FONT_SMALL], width - px(APPEAL_LEFT) - px(APPEAL_RIGHT));
    return std::max(px(126), px(96) + text); // 96: for all but the text
}

std::wstring details(const Rec& ban) {
    long long made = toI(rg(ban, "ts")), ends = toI(rg(ban, "exp")), now = serviceNow();
    std::wstring text = handleOf(toI(rg(ban, "uid")));
    if (!text.empty()) text += L"  \u2022  ";
    text += rg(ban, "reason").empty() ? L"No reason given" : isolated(W(rg(ban, "reason")));
    if (!rg(ban, "by").empty()) text += L", by " + isolated(W(rg(ban, "by")));
    if (made) text += L", " + fmtDate(made);
    return text + (ends > now ? L", ends " + fmtLeft(ends - now) : ends > 0 ? L", ended" : L", forever");
}

void decide(const char* request, long long gid, long long uid) {
    sendOrToast(Pkt(request).s("gid", gid).s("uid", uid));
}

void appealBox(RECT row, const Rec& ban, long long gid, long long uid) {
    RECT r{row.left + px(60), row.top + px(56), row.right - px(16), row.bottom - px(10)};
    int left = row.left + px(APPEAL_LEFT), right = row.right - px(APPEAL_RIGHT);
    fillR(r, 9 * g_dpi, C.nav);
    txt(L"Appeal, " + listTime(toI(rg(ban, "ats"))), {left, r.top + px(5), right, r.top + px(21)}, F[FONT_CAPTION],
        ink(C.accentHover));
    txt(appealText(ban), {left, r.top + px(22), right, r.bottom}, F[FONT_SMALL], C.text, DT_WORDBREAK);
    button({r.right - px(104), r.top + px(13), r.right - px(8), r.top + px(47)}, L"Turn down", BtnKind::Subtle,
           [=] { decide("appeal_deny", gid, uid); });
}

// A long name is cut off, so that the chip fits between the name and the button. The chip may end 24 beyond `r`.
void nameLine(RECT r, const std::wstring& name, bool kept) {
    const int CHIP_W = px(130), GAP = px(8);
    if (kept) {
        r.right = std::min<int>(r.left + textSize(F[FONT_BODY_STRONG], name), r.right + px(24) - CHIP_W - GAP);
        RECT chip{r.right + GAP, r.top, r.right + GAP + CHIP_W, r.bottom};
        fillR(chip, 6 * g_dpi, soft(cardColour(), RED, 0.16f));
        txt(L"Kept in the server", chip, F[FONT_TINY], ink(RED), TEXT_CENTRE);
        r.right += px(2);
    }
    textOrTip(name, r, F[FONT_BODY_STRONG], C.text);
}

void banRow(const PageColumn& col, const Rec& ban, int height, long long gid) {
    long long uid = toI(rg(ban, "uid"));
    std::wstring name = W(rg(ban, "name"));
    if (handleOf(uid).empty()) needProfile(uid, gid);
    int x = col.x + px(60), y = col.y, right = col.right();
    avatar(col.x + px(16), y + px(13), px(32), uid, name);
    nameLine({x, y + px(9), right - px(140), y + px(29)}, name, rg(ban, "keep") == "1");
    textOrTip(details(ban), {x, y + px(29), right - px(116), y + px(47)}, F[FONT_SMALL], C.textMuted);
    button({right - px(100), y + px(12), right - px(16), y + px(46)}, L"Unban", BtnKind::Neutral,
           [=] { decide("unban", gid, uid); });
    if (appeals(ban)) appealBox(col.row(height), ban, gid, uid);
}

} // namespace

void bansTab(PageColumn& col, long long gid) {
    std::wstring search = searchRow(col, L"Search bans");
    col.y += px(54);
    if (listMissing(col, 3, 52)) return;

    std::vector<std::pair<const Rec*, int>> found; // with their heights
    int total = 0;
    for (const Rec& ban : g_mo.rows) {
        if (!search.empty() &&
            qv::searched(W(rg(ban, "name")) + handleOf(toI(rg(ban, "uid")))).find(search) == std::wstring::npos)
            continue;
        total += found.emplace_back(&ban, heightOf(ban, col.w)).second;
    }
    card(col.row(std::max(total, px(LIST_ROW_H)) + px(8)));
    col.y += px(4);
    if (found.empty()) emptyListRow(col, L"No one is banned.");
    for (auto [ban, height] : found) {
        if (inPane(col.y, height)) {
            if (ban != found[0].first) cardLine(col);
            banRow(col, *ban, height, gid);
        }
        col.y += height;
    }
    col.y += px(16);
}
