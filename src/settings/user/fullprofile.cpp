// The full profile of a person: the contents of the small card with more room, and servers in common.
#include "settings/settings.h"

#include "base/text.h"
#include "messages/navigation.h"
#include "modals/actions.h"
#include "modals/stack.h"
#include "net/session.h"
#include "people/badges.h"
#include "people/card.h"
#include "people/person.h"
#include "people/presence.h"
#include "store/order.h"
#include "store/people.h"
#include "store/records.h"
#include "ui/ui.h"

namespace {

const int WIDTH = 640, PAD = 24, BANNER_H = 168, AVATAR = 104, HEAD_H = BANNER_H + 66, GAP = 14;
const int SERVER_H = 40, SERVERS_TOP = 34;

std::vector<long long> serversWith(long long uid) {
    std::vector<long long> servers = orderedGuilds();
    std::erase_if(servers, [uid](long long gid) { return uid != g_me.id && !membersOf(gid).count(uid); });
    return servers;
}

int boxWidth(int cardW) { return (cardW - 2 * px(PAD) - px(GAP)) / 2; }

int serversHeight(size_t count) { return px(SERVERS_TOP + 8) + std::max<int>(count, 1) * px(SERVER_H); }

int boxHeight(const PersonFacts& p, int cardW) {
    return std::max(personInfoHeight(p, boxWidth(cardW)), serversHeight(serversWith(p.uid).size()));
}

int bodyHeight(const PersonFacts& p, int cardW) {
    return personNameHeight(p, cardW - 2 * px(PAD)) + px(16) + boxHeight(p, cardW);
}

// ---- the head ----

void talkTo(long long uid, bool call) {
    closeModal();
    openDm(uid, call);
}

void paintActions(long long uid, int right, int top) {
    int bottom = top + px(38);
    if (uid == g_me.id)
        return button({right - px(140), top, right, bottom}, L"Edit profile", BtnKind::Accent, openOwnProfile,
                      Ic::Pencil);
    if (!accountExists(uid)) return;
    bool online = g_net.answers();
    button(
        {right - px(228), top, right - px(104), bottom}, L"Message", BtnKind::Accent, [uid] { talkTo(uid, false); },
        Ic::MessageSquare, online || conversationWith(uid)); // offline, only an existing conversation opens
    button(
        {right - px(96), top, right, bottom}, L"Call", BtnKind::Neutral, [uid] { talkTo(uid, true); }, Ic::Phone,
        online);
}

void paintHead(const PersonFacts& p, RECT r) {
    int edge = r.top + px(BANNER_H), side = px(AVATAR), x = r.left + px(PAD), y = edge - side / 2;
    drawBanner(p.uid, {r.left, r.top, r.right, edge}, p.banner, 18 * g_dpi);
    fillCircle(x + side / 2.0f, y + side / 2.0f, side / 2.0f + 6 * g_dpi, C.panel);
    avatar(x, y, side, p.uid, p.display, ustatus(p.uid), C.panel);
    paintActions(p.uid, r.right - px(PAD), edge + px(16));

    RECT close{r.right - px(46), r.top + px(14), r.right - px(14), r.top + px(46)};
    fillR(close, 16 * g_dpi, BLACK, BYTE(100 + 60 * hovT(close)));
    icon(Ic::X, close.left + 8 * g_dpi, close.top + 8 * g_dpi, 16 * g_dpi, WHITE);
    hit(close, tryCloseModal);
    tip(close, L"Close (Esc)");
}

// ---- servers in common ----

void visit(long long gid) {
    closeModal();
    selectGuild(gid);
}

void paintServer(long long gid, RECT r) {
    const Guild& g = guildOf(gid);
    if (float over = hovT(r); over > 0.01f) fillR(r, 8 * g_dpi, C.light ? C.panel : C.raised, BYTE(255 * over));
    hit(r, [gid] { visit(gid); });
    drawGuildIcon(g, r.left + px(6), r.top + px(6), px(28), 8 * g_dpi);
    drawServerBadge(g.badge, r.left + px(44), r.top + px(12), px(16), true);
    txt(W(g.name), {r.left + px(66), r.top, r.right - px(6), r.bottom}, F[FONT_LABEL], C.text);
}

void paintServers(long long uid, int x, int y, int w, const RECT& view) {
    std::vector<long long> servers = serversWith(uid);
    int left = x + px(12), right = x + w - px(12);
    txt(uid == g_me.id ? L"Your servers" : L"Servers in common", {left, y + px(10), right, y + px(27)}, F[FONT_SECTION],
        C.textMuted);
    y += px(SERVERS_TOP);
    if (servers.empty()) txt(L"None yet.", {left, y, right, y + px(SERVER_H)}, F[FONT_SMALL], C.textMuted);
    for (long long gid : servers) {
        if (y < view.bottom && y + px(SERVER_H) > view.top)
            paintServer(gid, {x + px(6), y, x + w - px(6), y + px(SERVER_H)});
        y += px(SERVER_H);
    }
}

} // namespace

SIZE fullProfileSize() {
    int w = std::min(g_W - px(80), px(WIDTH)), h = px(HEAD_H + PAD) + bodyHeight(personFacts(g_mo.uid, g_mo.target), w);
    return {w, std::min({h, g_H - px(64), px(680)})};
}

void paintFullProfile(RECT r) {
    PersonFacts p = personFacts(g_mo.uid, g_mo.target);
    int w = r.right - r.left, x = r.left + px(PAD), half = boxWidth(w);
    paintHead(p, r);

    RECT view{r.left, r.top + px(HEAD_H), r.right, r.bottom - px(PAD)};
    scrollArea(view, SCROLL_DIALOG, bodyHeight(p, w) - (view.bottom - view.top));
    size_t regions = g_ctx->hits.size();
    bool blocked = std::exchange(g_hoverBlocked, !hovered(view));
    Clip clip(view);
    int y = view.top - int(g_scroll[SCROLL_DIALOG]);
    y += paintPersonName(p, x, y, w - 2 * px(PAD)) + px(16);
    int second = r.right - px(PAD) - half, bottom = y + boxHeight(p, w);
    for (int left : {x, second}) fillR({left, y, left + half, bottom}, 12 * g_dpi, C.nav);
    paintPersonInfo(p, x, y, half);
    paintServers(p.uid, second, y, half, view);
    clipHits(regions, view);
    g_hoverBlocked = blocked;
}
