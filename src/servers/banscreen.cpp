// The card that is shown instead of a server that banned me: why, for how long, and what can be done.
#include "base/text.h"
#include "modals/actions.h"
#include "modals/stack.h"
#include "servers/rail.h"
#include "store/clock.h"
#include "store/records.h"
#include "ui/ink.h"
#include "ui/ui.h"

namespace {

// An appeal goes through the moderation dialog, with myself as the person concerned.
void appealBan(long long gid) { openModeration(gid, g_me.id, ModAction::Appeal); }

void leaveBanned(long long gid) {
    confirmRequest(L"Leave " + isolated(W(guildOf(gid).name)) + L"?", L"You can't rejoin while the ban lasts.",
                   L"Leave server", true, Pkt("guild_leave").s("gid", gid));
}

// Writes one line after the other, each across the card. `advance` is the distance to the next line.
struct Lines {
    int left, right, y;
    void line(const std::wstring& text, int height, HFONT font, COLORREF colour, int advance) {
        txt(text, {left, y, right, y + px(height)}, font, colour, TEXT_CENTRE | DT_END_ELLIPSIS);
        y += px(advance);
    }
};

// `textH` comes from the caller, which needs it earlier for the height of the whole card. The
// fallback for an empty reason must be worded as it is there, because that text was measured.
void reasonBox(Lines& at, const std::string& reason, int textH) {
    RECT box{at.left, at.y, at.right, at.y + px(48) + textH};
    fillR(box, 12 * g_dpi, C.panel);
    int x1 = box.left + px(14), x2 = box.right - px(14);
    txt(L"Reason", {x1, box.top + px(10), x2, box.top + px(26)}, F[FONT_CAPTION], C.textMuted);
    txt(reason.empty() ? L"No reason was given." : W(reason), {x1, box.top + px(28), x2, box.top + px(30) + textH},
        F[FONT_BODY], reason.empty() ? C.textMuted : C.text, DT_WORDBREAK);
    at.y = box.bottom + px(16);
}

void remainingTime(Lines& at, const Guild& g, const RECT& card, long long now) {
    // Zero or less stands for a ban without an end. The single line then advances 82 = 30 + 30 +
    // 22, the sum of the steps below, so both cases fill the same height.
    if (g.bexp <= 0) {
        at.line(L"This ban doesn't end on its own.", 30, F[FONT_HEADING], C.text, 82); // as high as what follows
        return;
    }
    at.line(L"Ends in " + fmtCountdown(g.bexp - now, true), 30, F[FONT_HEADING], C.text, 30);
    // The ban's times are in seconds, fmtTime takes milliseconds.
    at.line(fmtTime(g.bexp * 1000, true), 18, F[FONT_CAPTION], C.textMuted, 30);
    // The bar needs a known start and an end after it; otherwise the division below could be by
    // zero.
    if (g.bts && g.bexp > g.bts) {
        int x = card.left + px(60), w = card.right - card.left - px(120);
        // A ban from 1000 to 5000 gives 0.25 at 2000, so 100 of a bar 400 wide are red. The clamp
        // keeps the red part inside the bar before the start and after the end.
        double share = std::clamp(double(now - g.bts) / double(g.bexp - g.bts), 0.0, 1.0);
        fillR({x, at.y, x + w, at.y + px(6)}, 3 * g_dpi, C.border);
        fillR({x, at.y, x + int(w * share), at.y + px(6)}, 3 * g_dpi, RED);
    }
    // Also skipped without a bar, since the card's height counts on it.
    at.y += px(22);
}

} // namespace

void paintBanScreen(RECT area, long long gid) {
    const Guild& g = guildOf(gid);
    long long now = serviceNow();
    fillRect(area, C.panel);

    int w = std::min(int(area.right - area.left) - px(48), px(520));
    std::wstring reason = g.breason.empty() ? L"No reason was given." : W(g.breason);
    // In a very narrow area w can be negative; the text is still measured with a positive width.
    int textH = measureTextH(reason, F[FONT_BODY], std::max(10, w - px(40)));
    const std::wstring hint = L"You're still in the server, but you can't see or do anything in it until the ban ends.";
    int hintH = measureTextH(hint, F[FONT_SMALL], std::max(10, w - px(120))); // two lines of about the same length
    // 424 is the height with one line of hint, without the reason's text and the result of an appeal.
    int h = px(424) + hintH - px(20) + textH + (g.appeal ? px(36) : 0);
    // The 424 is the sum of the steps painted below: 28 + 80 + 32 + 20 + 14 + 64 + 28 + 82 + 40,
    // and 36 under the buttons. Whoever changes a step must change it, too.
    int left = area.left + (area.right - area.left - w) / 2;
    // If the area is too low for the card, its top stays 24 below the area's top and the rest runs
    // out at the bottom.
    int top = area.top + std::max((int(area.bottom - area.top) - h) / 2, px(24));
    RECT card{left, top, left + w, top + h};
    fillR(card, 18 * g_dpi, C.nav);
    strokeR(card, 18 * g_dpi, C.border);

    float cx = left + w * 0.5f, y0 = float(top + px(28));
    fillCircle(cx, y0 + 32 * g_dpi, 32 * g_dpi, soft(C.nav, RED, 0.22f));
    fillCircle(cx, y0 + 32 * g_dpi, 22 * g_dpi, RED);
    icon(Ic::Lock, cx - 11 * g_dpi, y0 + 21 * g_dpi, 22 * g_dpi, WHITE);

    Lines at{left + px(20), left + px(20) + (w - px(40)), int(y0) + px(80)};
    at.line(L"You're banned from " + isolated(W(g.name)), 30, F[FONT_TITLE], C.text, 32);
    // 20 + 40 on each side leave w - 120, the width with which hintH was measured.
    txt(hint, {at.left + px(40), at.y, at.right - px(40), at.y + hintH}, F[FONT_SMALL], C.textMuted,
        DT_CENTER | DT_WORDBREAK);
    at.y += hintH + px(14);
    reasonBox(at, g.breason, textH);
    // The name and the date can each be missing, which leaves just "Banned" if both are.
    at.line((g.bby.empty() ? L"Banned" : L"Banned by " + isolated(W(g.bby))) + (g.bts ? L" on " + fmtDate(g.bts) : L""),
            18, F[FONT_SMALL], C.textDim, 28);
    remainingTime(at, g, card, now);
    // 1 is a sent appeal and 2 a declined one. Either line advances by the 36 that h adds for a
    // nonzero value.
    if (g.appeal == 1)
        at.line(L"Your appeal was sent. The moderators will look at it.", 20, F[FONT_SMALL], ink(GREEN), 36);
    if (g.appeal == 2) at.line(L"Your appeal was turned down.", 20, F[FONT_SMALL], ink(RED), 36);

    // Two buttons take 150 + 12 + 150 = 312, so in a card 520 wide they start 104 from its left
    // edge. After an appeal only "Leave server" remains, centred alone.
    int bw = px(150), total = g.appeal ? bw : 2 * bw + px(12), x = left + (w - total) / 2;
    if (!g.appeal) {
        button(
            {x, at.y, x + bw, at.y + px(40)}, L"Appeal", BtnKind::Accent, [gid] { appealBan(gid); }, Ic::Pencil);
        x += bw + px(12);
    }
    button(
        {x, at.y, x + bw, at.y + px(40)}, L"Leave server", BtnKind::Danger, [gid] { leaveBanned(gid); }, Ic::DoorOpen);
}
