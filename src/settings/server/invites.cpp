// The Invites tab: the links that let people in, to be copied or revoked.
#include "base/text.h"
#include "modals/actions.h"
#include "modals/invitelink.h"
#include "modals/stack.h"
#include "net/session.h"
#include "settings/server/tabs.h"
#include "store/clock.h"
#include "store/permissions.h"
#include "ui/ink.h"
#include "ui/ui.h"

namespace {

// At scale 1. The heads and the rows both use them, so that the columns line up.
const int USES_X = 320, EXPIRES_X = 220; // from the right edge

// Rounds down: 71 hours give "in 2 days", 47 hours "in 47 hours", 90 seconds "in 1 min". Less than
// a minute shows 1 rather than 0. An expiry of 0, or one more than 3650 days ahead, counts as
// never.
std::wstring expiryText(long long expires) {
    const long long HOUR = 3600, DAY = 24 * HOUR, TEN_YEARS = 3650 * DAY, now = serviceNow();
    if (expires <= 0 || expires > now + TEN_YEARS) return L"never";
    long long left = expires - now;
    if (left >= 2 * DAY) return L"in " + std::to_wstring(left / DAY) + L" days";
    if (left >= HOUR) return L"in " + std::to_wstring(left / HOUR) + L" hours";
    return L"in " + std::to_wstring(std::max(1LL, left / 60)) + L" min";
}

// 3 uses of at most 10 give "3 / 10"; a `max` of 0 means no limit and gives "3".
std::wstring usesText(const Rec& invite) {
    long long most = toI(rg(invite, "max"));
    return std::to_wstring(toI(rg(invite, "uses"))) + (most ? L" / " + std::to_wstring(most) : L"");
}

// Leaves out the host if there is little room, because only the code tells links apart.
std::wstring linkText(const std::string& code, int room) {
    // Measured in the font in which inviteRow draws it; with another one the choice could be wrong
    // for the room.
    std::wstring path = L"/invite/" + W(code), link = W(SERVICE_WEB) + path;
    return textSize(F[FONT_BODY_STRONG], link) <= room ? link : L"..." + path;
}

// The answer opens the invite dialog in place of the settings.
void createInvite(long long gid) { sendOrToast(Pkt("invite_create").s("gid", gid)); }

void revokeButton(RECT r, const std::string& code) {
    fillR(r, 8 * g_dpi, soft(cardColour(), RED, 0.25f * hovT(r)));
    strokeR(r, 8 * g_dpi, C.border);
    txt(L"Revoke", r, F[FONT_LABEL], ink(RED), TEXT_CENTRE);
    // The action keeps its own copy of the code, because it runs after the painting has ended.
    hit(r, about(code, [code] { sendOrToast(Pkt("invite_delete").s("code", code)); }));
}

// Moves col.y on by 38 at scale 1: 34 for the heads and 4 above the first row. invitesTab counts
// the same 34 into the height of its card.
void columnHeads(PageColumn& col) {
    auto head = [&col](const wchar_t* text, int x) {
        txt(text, {x, col.y + px(8), x + px(80), col.y + px(28)}, F[FONT_CAPTION], C.textMuted);
    };
    head(L"Link", col.x + px(16));
    head(L"Uses", col.right() - px(USES_X));
    head(L"Expires", col.right() - px(EXPIRES_X));
    col.y += px(34);
    cardLine(col);
    col.y += px(4);
}

void inviteRow(const PageColumn& col, const Rec& invite) {
    std::string code = rg(invite, "code");
    int x = col.x + px(16), y = col.y, right = col.right(), bottom = y + px(LIST_ROW_H);
    // With right at 800 and scale 1, uses stands at 480 and expires at 580; the link may reach to
    // 470.
    int uses = right - px(USES_X), expires = right - px(EXPIRES_X);
    textOrTip(linkText(code, uses - px(10) - x), {x, y + px(9), uses - px(10), y + px(29)}, F[FONT_BODY_STRONG],
              C.text);
    txt(L"by " + isolated(wname(toI(rg(invite, "creator")))), {x, y + px(29), uses - px(10), y + px(47)}, F[FONT_SMALL],
        C.textMuted);
    txt(usesText(invite), {uses, y, uses + px(90), bottom}, F[FONT_BODY], C.textDim);
    txt(expiryText(toI(rg(invite, "expires"))), {expires, y, expires + px(110), bottom}, F[FONT_BODY], C.textDim);
    iconButton({right - px(132), y + px(13), right - px(100), y + px(45)}, Ic::Copy,
               about(code, [code] { copyInviteLink(code); }), false, 0, L"Copy link", 16);
    revokeButton({right - px(92), y + px(13), right - px(16), y + px(45)}, code);
}

} // namespace

// Leaves `head` as it is, with or without the button.
void createInviteButton(PageColumn& head, long long gid) {
    if (!iMay(gid, Perm::CreateInvites)) return;
    button(
        {head.right() - px(146), head.y + px(26), head.right(), head.y + px(60)}, L"Create invite", BtnKind::Accent,
        [gid] { createInvite(gid); }, Ic::Plus);
}

void invitesTab(PageColumn& col, long long) {
    if (listMissing(col, 3, 52)) return;
    const std::vector<Rec>& invites = g_mo.rows;
    int rowH = px(LIST_ROW_H);
    // An empty list still gets one row, which emptyListRow fills. The 8 are 4 above and 4 below
    // the rows.
    card(col.row(px(34) + rowH * std::max(1, int(invites.size())) + px(8)));
    columnHeads(col);
    if (invites.empty()) emptyListRow(col, L"No active invites. Create one to share a link.");
    for (size_t i = 0; i < invites.size(); i++, col.y += rowH) {
        if (!inPane(col.y, rowH)) continue;
        if (i) cardLine(col);
        inviteRow(col, invites[i]);
    }
    col.y += px(16);
}
