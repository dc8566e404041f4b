// The column beside a conversation: who the partner is, what we share, and the way to the full profile.
#include "base/text.h"
#include "messages/navigation.h"
#include "messages/view/chat.h"
#include "modals/actions.h"
#include "people/badges.h"
#include "people/card.h"
#include "people/person.h"
#include "people/presence.h"
#include "store/caches.h"
#include "store/people.h"
#include "ui/ink.h"
#include "ui/ui.h"

namespace {

const int SERVERS_SHOWN = 4, SERVER_ROW = 36;

struct Column {
    int x, y, w; // `y`: where the next part begins

    // Paints a card with a title. Returns the place for its content.
    RECT card(const std::wstring& title, int height) {
        RECT r{x, y, x + w, y + height};
        fillR(r, 14 * g_dpi, C.raised);
        txt(title, {x + px(14), y + px(10), r.right - px(14), y + px(28)}, F[FONT_LABEL], C.textMuted);
        y = r.bottom + px(12);
        return {x + px(14), r.top + px(32), r.right - px(14), r.bottom};
    }
};

void paintHead(Column& col, RECT panel, long long uid) {
    const int banner = px(104), size = px(76);
    drawBanner(uid, {panel.left, panel.top, panel.right, panel.top + banner}, profileOf(uid).banner);
    int top = panel.top + banner - size / 2;
    std::wstring name = wname(uid);
    fillCircle(col.x + size / 2.0f, top + size / 2.0f, size / 2.0f + 5 * g_dpi, C.nav);
    avatar(col.x, top, size, uid, name, ustatus(uid), C.nav);
    col.y = top + size + px(10);
    txt(name, {col.x, col.y, col.x + col.w, col.y + px(30)}, F[FONT_TITLE], C.text);
    col.y += px(32);

    paintPersonHandle(personFacts(uid, 0), col.x, col.y, col.w);
    col.y += px(32);
}

void paintAbout(Column& col, const Profile& profile) {
    if (!profile.bio.empty()) {
        std::wstring bio = W(profile.bio);
        int height = std::min(measureTextH(bio, F[FONT_SMALL], std::max(col.w - px(28), 10)), px(120));
        RECT body = col.card(L"About me", height + px(44));
        txt(bio, {body.left, body.top, body.right, body.top + px(2) + height}, F[FONT_SMALL], C.text,
            DT_WORDBREAK | DT_END_ELLIPSIS);
    }
    if (profile.created) {
        RECT body = col.card(L"Member since", px(62));
        txt(fmtDate(profile.created), {body.left, body.top, body.right, body.top + px(20)}, F[FONT_SMALL], C.text);
    }
}

void paintServer(RECT row, long long gid, long long uid) {
    const Guild& guild = guildOf(gid);
    float h = hovT(row);
    if (h > 0.01f) fillR(row, 9 * g_dpi, C.hover, BYTE(255 * h));
    int x = row.left + px(6);
    bool owner = guild.owner == uid && guild.crown;
    drawGuildIcon(guild, x, row.top + px(3), px(28), 8 * g_dpi);
    txt(W(guild.name), {x + px(38), row.top, row.right - px(owner ? 32 : 8), row.bottom}, F[FONT_SMALL], C.text);
    if (owner) icon(Ic::Crown, row.right - 26 * g_dpi, row.top + 9 * g_dpi, 15 * g_dpi, ink(GOLD));
    hit(row, [gid] { selectGuild(gid); });
}

// Shows only as many servers as leave room for the button below them.
void paintServers(Column& col, long long uid, int bottom) {
    std::vector<long long> common;
    for (const auto& [gid, guild] : g_guilds)
        if (membersOf(gid).count(uid)) common.push_back(gid);
    if (common.empty()) return;
    int room = (bottom - col.y - px(44 + 12 + 36 + 12)) / px(SERVER_ROW); // title, gap, button, gap
    int shown = std::min({int(common.size()), SERVERS_SHOWN, std::max(room, 1)});
    RECT body = col.card(L"Servers in common, " + std::to_wstring(common.size()), px(44) + shown * px(SERVER_ROW));
    for (int i = 0; i < shown; i++) {
        int y = body.top + i * px(SERVER_ROW);
        paintServer({body.left - px(6), y, body.right + px(6), y + px(SERVER_ROW - 2)}, common[size_t(i)], uid);
    }
}

} // namespace

void paintDmProfile(RECT panel, long long cid) {
    long long uid = channelOf(cid).peer;
    fillRect(panel, C.nav);
    needProfile(uid, 0);
    Column col{int(panel.left) + px(18), 0, int(panel.right - panel.left) - px(36)};
    paintHead(col, panel, uid);
    paintAbout(col, profileOf(uid));
    paintServers(col, uid, panel.bottom);
    if (!accountExists(uid)) return;
    button(
        {col.x, col.y, col.x + col.w, col.y + px(36)}, L"View full profile", BtnKind::Subtle,
        [uid] { openFullProfile(uid, 0); }, Ic::Maximize2);
}
