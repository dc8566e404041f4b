/*
 * Draws the popover card of a server and opens it below the control that was clicked. With each
 * paint paintServerCard() looks the server up by id and hands a Column from part to part; each
 * part paints at its `y` and moves it down, so the final `y` is the height the popup is resized
 * to. The buttons send requests or open other windows and don't edit the server's record here, so
 * the card shows a change once the record itself has changed.
 */
#include "base/text.h"
#include "modals/actions.h"
#include "people/badges.h"
#include "people/card.h"
#include "people/members.h"
#include "people/presence.h"
#include "servers/menus.h"
#include "settings/settings.h"
#include "store/permissions.h"
#include "store/records.h"
#include "ui/ink.h"
#include "ui/ui.h"

namespace {

// Turning it off is sent at once. Turning it on reaches all accounts, so the request is handed to
// a confirmation dialog instead.
void makeOfficial(long long gid, bool on) {
    if (!on) {
        sendOrToast(Pkt("guild_official").s("gid", gid).s("on", 0));
        return;
    }
    confirmRequest(
        L"Make this the official server?",
        L"Every existing account joins it now, and every new account joins it on sign-up. People can still leave.",
        L"Make official", false, Pkt("guild_official").s("gid", gid).s("on", 1));
}

// The card is painted from top to bottom; `y` moves down with each part.
struct Column {
    // `right` is the position of the right edge, not a width; the parts use it directly as the end
    // of their rectangles.
    int x, right, y;
    int width() const { return right - x; }
};

void paintHead(Column& col, int w, const Guild& g) {
    RECT band{0, 0, w, px(70)};
    if (g.boosted) {
        Gdiplus::LinearGradientBrush brush({0, 0}, {float(w), 0}, argb(255, VIOLET), argb(255, BLUE));
        g_g->FillRectangle(&brush, 0, 0, w, px(70));
    } else {
        fillRect(band, soft(C.panel, C.accent, 0.5f));
    }
    roundBanner(w);
    int x = col.x, y = px(32), size = px(72);
    // The icon starts at 32 and is 72 high, so it hangs over the lower edge of the 70-high band.
    // The plate behind it is 4 larger on each side and sets it off from the band.
    fillR({x - px(4), y - px(4), x + size + px(4), y + size + px(4)}, 24 * g_dpi, C.raised);
    drawGuildIcon(g, x, y, size, 20 * g_dpi, F[FONT_TITLE], C.raised, C.text);

    y = px(114);
    drawServerBadge(g.badge, x, y + px(4), px(20), false);
    txt(W(g.name), {x + px(28), y, col.right, y + px(28)}, F[FONT_TITLE], C.text);
    // Clamped because it indexes the names: a badge of 7 would get the name of badge 3.
    int kind = std::clamp(g.badge, 0, 3);
    // Badge 0 is that of an unofficial server, 2 that of a partnered one.
    txt(SERVER_BADGE_NAMES[kind], {x, px(142), col.right, px(160)}, F[FONT_CAPTION],
        g.badge == 0 ? C.textMuted : ink(g.badge == 2 ? VIOLET : C.accentHover));
    // Set rather than added to, because the head has a fixed layout; the parts after it build on
    // this value.
    col.y = px(166);
}

void paintCounts(Column& col, long long gid) {
    const size_t total = membersOf(gid).size();
    // A bool that adds 0 or 1 to the sum below: with 4 members counted as online and me invisible
    // among the members, the card says 5.
    const bool hidden = ustatus(g_me.id) == "invisible" && membersOf(gid).count(g_me.id); // I see myself as online
    const size_t online = onlineMembers(gid) + hidden;
    std::wstring around = std::to_wstring(online) + L" online";
    std::wstring all = std::to_wstring(total) + (total == 1 ? L" member" : L" members");
    int w = textSize(F[FONT_SMALL], around), x = col.x, y = col.y;
    float middle = y + 9 * g_dpi;
    fillCircle(x + 5 * g_dpi, middle, 4.5f * g_dpi, GREEN);
    txt(around, {x + px(14), y, x + px(16) + w, y + px(18)}, F[FONT_SMALL], C.textDim);
    fillCircle(x + w + 35 * g_dpi, middle, 4.5f * g_dpi, C.textMuted);
    txt(all, {x + w + px(44), y, col.right, y + px(18)}, F[FONT_SMALL], C.textDim);
    col.y += px(28);
}

void paintAbout(Column& col, const Guild& g) {
    if (!g.desc.empty()) {
        hline(col.x, col.right, col.y, C.alt);
        col.y += px(12);
        txt(L"About", {col.x, col.y, col.right, col.y + px(18)}, F[FONT_LABEL], C.textDim);
        std::wstring text = W(g.desc);
        int h = measureTextH(text, F[FONT_SMALL], std::max(10, col.width()));
        txt(text, {col.x, col.y + px(22), col.right, col.y + px(24) + h}, F[FONT_SMALL], C.text, DT_WORDBREAK);
        col.y += px(22) + h + px(12);
    }
    hline(col.x, col.right, col.y, C.alt);
    col.y += px(12);

    // Paints one fact and moves down by a row. Ic::None picks the badge tile in place of an icon,
    // and the glyph colour is then unused. Facts that are 0 get no row at all.
    auto line = [&](Ic glyph, COLORREF glyphColour, const std::wstring& text, COLORREF colour) {
        if (glyph == Ic::None) badgeTile(USER_BADGES[2], col.x, col.y, px(18)); // the badge of Quor+
        else icon(glyph, float(col.x), col.y + g_dpi, 16 * g_dpi, ink(glyphColour));
        txt(text, {col.x + px(24), col.y, col.right, col.y + px(18)}, F[FONT_SMALL], ink(colour));
        col.y += px(26);
    };
    if (g.created) line(Ic::Calendar, C.textMuted, L"Created " + fmtDate(g.created), C.textDim);
    if (g.owner) line(Ic::Crown, GOLD, L"Owned by " + isolated(wname(g.owner)), C.textDim);
    if (g.boosts)
        line(Ic::None, 0,
             L"Boosted by " + std::to_wstring(g.boosts) + (g.boosts == 1 ? L" Quor+ member" : L" Quor+ members"),
             VIOLET);
}

void paintFounderControls(Column& col, long long gid, const Guild& g) {
    hline(col.x, col.right, col.y + px(4), C.alt);
    txt(L"Founder: server badge", {col.x, col.y + px(14), col.right, col.y + px(32)}, F[FONT_LABEL], C.textDim);
    col.y += px(36);
    // Four tiles with three gaps of 6 between them: a column 308 wide gives (308 - 18) / 4 = 72
    // for each.
    int w = (col.width() - px(18)) / 4;
    for (int kind = 0; kind < 4; kind++) {
        int x = col.x + kind * (w + px(6));
        RECT tile{x, col.y, x + w, col.y + px(30)};
        bool current = g.badge == kind;
        fillR(tile, 8 * g_dpi, current ? soft(C.panel, C.accent, 0.2f) : mix(C.nav, C.raised, hovT(tile)));
        strokeR(tile, 8 * g_dpi, current ? C.accent : C.alt);
        drawServerBadge(kind, x + (w - px(18)) / 2, col.y + px(6), px(18), false);
        hit(tile, [gid, kind] { sendOrToast(Pkt("guild_badge").s("gid", gid).s("badge", kind)); });
    }
    col.y += px(40);
    txt(L"Everyone joins this server", {col.x, col.y, col.right - px(50), col.y + px(22)}, F[FONT_LABEL], C.text);
    txt(L"New and existing accounts start here (they can leave)",
        {col.x, col.y + px(20), col.right - px(50), col.y + px(38)}, F[FONT_CAPTION], C.textMuted);
    // Copied into the handler, so a click asks for the opposite of the state that was painted.
    bool on = g.def;
    toggle({col.x, col.y, col.right, col.y + px(44)}, on, [gid, on] { makeOfficial(gid, !on); });
    col.y += px(52);
}

void paintActions(Column& col, long long gid, Overlay* ov) {
    long long rights = permsOf(gid, g_me.id);
    // Leaves 52 for the menu button of 40 and the gaps. A column 308 wide gives two buttons of
    // 128; with 8 between them they end at 264, and the menu button starts at 268.
    int w = (col.width() - px(52)) / 2, x = col.x, bottom = col.y + px(36);
    if (rights & Perm::CreateInvites) {
        button(
            {x, col.y, x + w, bottom}, L"Invite", BtnKind::Accent,
            [gid, ov] {
                destroyOverlay(ov);
                sendOrToast(Pkt("invite_create").s("gid", gid));
            },
            Ic::UserPlus);
        // Moves on only if Invite was painted, so without that right Settings takes the left
        // place.
        x += w + px(8);
    }
    if (rights & Perm::ManageServer || myRoleOwner(gid) == 2) // 2: the server is mine
        button(
            {x, col.y, x + w, bottom}, L"Settings", BtnKind::Neutral,
            [gid, ov] {
                destroyOverlay(ov);
                openServerSettings(gid);
            },
            Ic::Settings);
    iconButton(
        {col.right - px(40), col.y, col.right, bottom}, Ic::Ellipsis,
        [gid, ov] {
            destroyOverlay(ov);
            guildMenu(gid);
        },
        false, 0, L"More", 18);
    col.y = bottom + px(16);
}

void paintServerCard(long long gid, RECT rc, Overlay* ov) {
    // The height of the empty card that remains when the server is no longer in g_guilds.
    int h = px(100);
    auto guild = g_guilds.find(gid);
    if (guild != g_guilds.end()) {
        // Used during this paint only. The handlers below capture the id instead, because they run
        // later, when the record may be gone.
        const Guild& g = guild->second;
        Column col{px(16), int(rc.right) - px(16), 0};
        paintHead(col, rc.right, g);
        paintCounts(col, gid);
        paintAbout(col, g);
        if (g_me.founder) paintFounderControls(col, gid, g);
        paintActions(col, gid, ov);
        h = col.y;
    }
    if (std::abs(h - int(rc.bottom)) > 2) resizeOverlay(ov, rc.right, h); // not for a pixel or two
}

} // namespace

void openServerCard(long long gid, RECT anchor) {
    if (toggleGuard(anchor)) return;
    closeOverlays(OV_ANCHORED);
    int w = px(340), h = px(400), x = anchor.left + px(8), y = anchor.bottom + px(4); // h: until it is painted
    RECT work = workArea({x, y});
    // Moves the card up when it would pass the lower edge: with y = 800, h = 400 and a work area
    // ending at 1040, it starts at 636.
    if (y + h > work.bottom) y = work.bottom - h - 4;
    auto self = std::make_shared<Overlay*>(nullptr);
    Overlay* ov = createOverlay(OV_CARD, x, y, w, h, [gid, self](RECT rc) {
        if (*self) paintServerCard(gid, rc, *self); // null while the popup is being created
    });
    *self = ov;
    if (ov) ov->ownerId = gid;
}
