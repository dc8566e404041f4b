// The Bans tab: who is banned, why and for how long, and the appeals that wait for a decision.
#include <ctime>

#include "base/text.h"
#include "modals/stack.h"
#include "net/session.h"
#include "servers/actions.h"
#include "settings/server/tabs.h"
#include "ui/ui.h"

namespace {

bool appeals(const Rec& ban) { return rg(ban, "ast") == "1"; }

int heightOf(const Rec& ban) { return px(appeals(ban) ? 126 : LIST_ROW_H); }

std::wstring details(const Rec& ban) {
    long long made = toI(rg(ban, "ts")), ends = toI(rg(ban, "exp")), now = time(nullptr);
    std::wstring text = rg(ban, "reason").empty() ? L"No reason given" : W(rg(ban, "reason"));
    if (!rg(ban, "by").empty()) text += L", by " + W(rg(ban, "by"));
    if (made) text += L", " + fmtDate(made);
    return text + (ends > now ? L", ends " + fmtLeft(ends - now) : ends > 0 ? L", ended" : L", forever");
}

void decide(const char* request, long long gid, long long uid) {
    if (onlineOrToast()) g_net.send(Pkt(request).s("gid", gid).s("uid", uid));
}

void appealBox(RECT r, const Rec& ban, long long gid, long long uid) {
    int left = r.left + px(12), right = r.right - px(108);
    std::wstring text = W(rg(ban, "appeal"));
    fillR(r, 9 * g_dpi, C.nav);
    txt(L"Appeal, " + listTime(toI(rg(ban, "ats"))), {left, r.top + px(5), right, r.top + px(21)}, F[FONT_CAPTION],
        C.accentHover);
    txt(text, {left, r.top + px(22), right, r.bottom}, F[FONT_SMALL], C.text,
        DT_WORDBREAK | DT_EDITCONTROL | DT_END_ELLIPSIS);
    button({r.right - px(104), r.top + px(13), r.right - px(8), r.top + px(47)}, L"Turn down", BtnKind::Subtle,
           [=] { decide("appeal_deny", gid, uid); });
}

// A long name is cut before the chip, and the chip ends before the button.
void nameLine(RECT r, const std::wstring& name, bool kept) {
    const int CHIP_W = px(130), GAP = px(8);
    if (kept) {
        r.right = std::min<int>(r.left + textSize(F[FONT_BODY_STRONG], name), r.right + px(24) - CHIP_W - GAP);
        RECT chip{r.right + GAP, r.top, r.right + GAP + CHIP_W, r.bottom};
        fillR(chip, 6 * g_dpi, soft(cardColour(), RED, 0.16f));
        txt(L"Kept in the server", chip, F[FONT_TINY], RED, TEXT_CENTRE);
        r.right += px(2);
    }
    textOrTip(name, r, F[FONT_BODY_STRONG], C.text);
}

void banRow(const PageColumn& col, const Rec& ban, long long gid) {
    long long uid = toI(rg(ban, "uid"));
    std::wstring name = W(rg(ban, "name"));
    int x = col.x + px(60), y = col.y, right = col.right();
    avatar(col.x + px(16), y + px(13), px(32), uid, name);
    nameLine({x, y + px(9), right - px(140), y + px(29)}, name, rg(ban, "keep") == "1");
    textOrTip(details(ban), {x, y + px(29), right - px(116), y + px(47)}, F[FONT_SMALL], C.textMuted);
    button({right - px(100), y + px(12), right - px(16), y + px(46)}, L"Unban", BtnKind::Neutral,
           [=] { decide("unban", gid, uid); });
    if (appeals(ban)) appealBox({x, y + px(56), right - px(16), y + px(116)}, ban, gid, uid);
}

} // namespace

void bansTab(PageColumn& col, long long gid) {
    std::wstring search = searchRow(col, L"Search bans");
    col.y += px(54);
    if (g_mo.loading) return loadingRows(col, 3, 52);

    std::vector<const Rec*> found;
    int height = 0;
    for (const Rec& ban : g_mo.rows) {
        if (!search.empty() && folded(W(rg(ban, "name"))).find(search) == std::wstring::npos) continue;
        found.push_back(&ban);
        height += heightOf(ban);
    }
    card(col.row(std::max(height, px(LIST_ROW_H)) + px(8)));
    col.y += px(4);
    if (found.empty()) emptyListRow(col, L"No one is banned.");
    for (const Rec* ban : found) {
        if (inPane(col.y, heightOf(*ban))) {
            if (ban != found[0]) cardLine(col);
            banRow(col, *ban, gid);
        }
        col.y += heightOf(*ban);
    }
    col.y += px(16);
}
