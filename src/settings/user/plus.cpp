// The page "Quor+": the time that is left, watching ads to get more, boosting a server, and own colours.
#include "settings/user/pages.h"

#include "base/text.h"
#include "modals/ad.h"
#include "store/clock.h"
#include "store/order.h"
#include "store/records.h"
#include "ui/ui.h"

namespace {

const int ADS_NEEDED = 2;

long long timeLeft() { return g_me.plusUntil - serviceNow(); }

// ---- the membership ----

void watchAd() {
    sendChange(Pkt("ad_start"));
    g_ad.claiming = true;
}

void paintGlow(RECT r) {
    Gdiplus::LinearGradientBrush glow({float(r.left), float(r.top)}, {float(r.right), float(r.bottom)},
                                      argb(255, soft(C.panel, VIOLET, 0.3f)), argb(255, soft(C.panel, BLUE, 0.1f)));
    Gdiplus::GraphicsPath shape;
    roundPath(shape, r.left, r.top, r.right - r.left, r.bottom - r.top, 14 * g_dpi);
    g_g->FillPath(&glow, &shape);
    strokeR(r, 14 * g_dpi, VIOLET, 1, 90);
}

void paintAds(RECT r) {
    long long wait = g_me.adNext - serviceNow();
    int watched = std::clamp(g_me.adProgress, 0, ADS_NEEDED), left = r.right - px(156), end = left - px(24);
    std::wstring count = std::to_wstring(watched) + L" of " + std::to_wstring(ADS_NEEDED) + L" ads watched";
    txt(wait > 0 ? L"Next ad " + fmtLeft(wait) : count, {r.left, r.top, end, r.top + px(20)}, F[FONT_LABEL], C.textDim);
    int gap = px(6), w = (end - r.left + gap) / ADS_NEEDED;
    for (int i = 0; i < ADS_NEEDED; i++)
        fillR({r.left + i * w, r.top + px(28), r.left + (i + 1) * w - gap, r.top + px(36)}, 4 * g_dpi, VIOLET,
              i < watched ? 255 : 60);
    button({left, r.top, r.right, r.bottom}, L"Watch an ad", BtnKind::Accent, watchAd, Ic::Play,
           connected() && wait <= 0 && !g_ad.claiming);
}

void paintMembership(PageColumn& col) {
    long long left = timeLeft();
    RECT r = col.row(px(176));
    int x = r.left + px(104), end = r.right - px(24);
    paintGlow(r);
    drawPlusMark(r.left + 22 * g_dpi, r.top + 18 * g_dpi, 70 * g_dpi);
    txt(left > 0 ? L"Quor+ is on" : L"Get Quor+ for 24 hours", {x, r.top + px(28), end, r.top + px(58)}, F[FONT_TITLE],
        C.text);
    txt(left > 0 ? fmtCountdown(left, true) + L" left" : L"Watch two short ads. Nothing to pay or to cancel.",
        {x, r.top + px(58), end, r.top + px(80)}, F[FONT_BODY], C.textDim);
    paintAds({r.left + px(24), r.bottom - px(64), end, r.bottom - px(24)});
    col.y = r.bottom + px(24);
}

// ---- the boost ----

void boost(long long gid) { // 0 ends the boost
    if (gid == g_me.boostGuild) return;
    sendChange(Pkt("boost").s("gid", gid ? gid : g_me.boostGuild).s("on", gid ? 1 : 0));
}

void offerServers(RECT anchor) {
    std::vector<long long> ids = orderedGuilds();
    ids.insert(ids.begin(), 0);
    std::vector<DdItem> items;
    int chosen = -1;
    for (long long gid : ids) {
        if (gid == g_me.boostGuild) chosen = int(items.size());
        items.push_back({gid ? W(guildOf(gid).name) : L"No server"});
        items.back().action = [gid] { boost(gid); };
    }
    openDropdown(std::move(items), anchor, anchor.right - anchor.left, ids.size() > 8, chosen);
}

Row boostRow() { return Row(L"Boost a server", L"Its roles can have icons.").withIcon(Ic::Signal, VIOLET); }

// ---- my own colours ----

Row colourRow(const wchar_t* title, const wchar_t* text, int Prefs::*pref) {
    auto pick = [pref](int rgb) {
        g_prefs.*pref = rgb;
        coloursChanged();
    };
    int colour = g_prefs.*pref;
    bool brightness = pref != &Prefs::ctheme; // a tint keeps the theme's brightness
    return Row(title, text)
        .withButton(
            L"Reset", BtnKind::Subtle, [pick] { pick(-1); }, colour >= 0)
        .withBelow(px(brightness ? 128 : 108),
                   [=](RECT r) { colourEditor(r.left, r.top, r.right - r.left - px(8), colour, pick, brightness); });
}

} // namespace

void plusPage(PageColumn& col) {
    paintMembership(col);
    if (timeLeft() <= 0)
        return group(
            col, L"What you get",
            {Row(L"Your own colours", L"Tint all of Quorvel, and pick any accent you like.")
                 .withIcon(Ic::Paintbrush, VIOLET),
             boostRow(),
             Row(L"The Quor+ badge", L"On your profile, for everyone to see.").withIcon(Ic::Sparkles, VIOLET)});

    std::wstring boosted = g_guilds.count(g_me.boostGuild) ? W(guildOf(g_me.boostGuild).name) : L"No server";
    group(col, L"Your boost", {boostRow().withSelect(boosted, connected() ? offerServers : nullptr)});
    group(col, L"Your own colours",
          {colourRow(L"Theme colour", L"Tints the backgrounds of your theme.", &Prefs::ctheme),
           colourRow(L"Accent colour", L"For buttons, links and whatever is selected.", &Prefs::caccent)});
}
