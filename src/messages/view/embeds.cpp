#include "messages/view/embeds.h"

#include "base/text.h"
#include "messages/composer/gifpanel.h"
#include "messages/navigation.h"
#include "messages/view/attachments.h"
#include "messages/view/previews.h"
#include "modals/actions.h"
#include "modals/invitelink.h"
#include "net/session.h"
#include "people/badges.h"
#include "store/plain.h"
#include "ui/ui.h"

// ---- a message that is nothing but the address of a GIF ----

bool gifOnly(const Msg& msg) { return msg.att.empty() && isGif(msg.content); }

// Remembers the sizes when the pictures are dropped from memory, so that the message list doesn't jump.
static void gifSize(const Msg& msg, int maxWidth, int& w, int& h) {
    static std::map<std::string, SIZE> known;
    std::string url = trim(msg.content);
    auto gif = g_gifs.find(url);
    if (gif != g_gifs.end() && gif->second.pic)
        known[url] = {LONG(gif->second.pic->GetWidth()), LONG(gif->second.pic->GetHeight())};
    SIZE size = lookUp(known, url);
    w = std::min(px(300), maxWidth);
    h = px(200);
    if (size.cx <= 0 || size.cy <= 0) return;
    double scale = std::min({double(px(300)) / size.cy, double(std::min(px(360), maxWidth)) / size.cx, 2.0});
    w = int(size.cx * scale + 1e-6); // no pixel less because of a rounding error
    h = int(size.cy * scale + 1e-6);
}

static void saveGif(const std::string& url) {
    auto gif = g_gifs.find(url);
    if (gif != g_gifs.end() && !gif->second.data.empty()) saveBytes(L"quorvel.gif", gif->second.data, qv::For::user);
}

static void drawGif(const Msg& msg, int x, int y, int width) {
    const float ROUND = 10 * g_dpi;
    int w, h;
    gifSize(msg, width, w, h);
    RECT r{x, y, x + w, y + h};
    std::string url = trim(msg.content);
    Gdiplus::Bitmap* picture = gifFor(url);
    if (!picture) return drawMissing(r, ROUND, lookUp(g_gifs, url).state != GIF_FAILED);
    animFrame(picture);
    {
        RoundClip clip(r, ROUND);
        drawFilling(picture, r);
    }
    RECT mark{x + px(8), y + px(8), x + px(18) + textSize(F[FONT_TAG], L"GIF"), y + px(25)};
    fillR(mark, 5 * g_dpi, BLACK, 150); // black and white are visible on any picture
    txt(L"GIF", mark, F[FONT_TAG], WHITE, TEXT_CENTRE);
    cornerDownload(r, about(url, [url] { saveGif(url); }));
}

// ---- the card of an invite ----

static void openOrJoin(const std::string& code, long long gid) {
    if (g_guilds.count(gid)) selectGuild(gid);
    else if (onlineOrToast()) g_net.send(Pkt("guild_join").s("code", code));
}

static void drawInviteIcon(const Rec& rec, const RECT& r) {
    const float ROUND = 14 * g_dpi;
    if (Gdiplus::Bitmap* picture = imageFor(rg(rec, "icon")))
        return drawImageShape(picture, r.left, r.top, r.right - r.left, ROUND);
    fillR(r, ROUND, C.raised);
    txt(initials(W(rg(rec, "name"))), r, F[FONT_BODY_STRONG], C.text, TEXT_CENTRE);
}

static void drawCounts(const Rec& rec, int x, int top, int right) {
    long long members = toI(rg(rec, "members"));
    std::wstring online = W(rg(rec, "online")) + L" online";
    std::wstring all = std::to_wstring(members) + (members == 1 ? L" member" : L" members");
    int w = textSize(F[FONT_CAPTION], online), y = top + px(60);
    float middle = top + 69 * g_dpi;
    fillCircle(x + 4 * g_dpi, middle, 4 * g_dpi, GREEN);
    txt(online, {x + px(12), y, x + px(16) + w, y + px(18)}, F[FONT_CAPTION], C.textMuted);
    fillCircle(x + px(24) + w + 4 * g_dpi, middle, 4 * g_dpi, C.textMuted);
    txt(all, {x + px(36) + w, y, right, y + px(18)}, F[FONT_CAPTION], C.textMuted);
}

static void drawInvite(const std::string& code, int x, int y, int width) {
    askAboutInvite(code);
    const InvInfo& info = inviteOf(code);
    const Rec& rec = info.rec;
    int top = y + px(6), left = x + px(14);
    RECT card{x, top, x + std::min(px(440), width), top + px(92)};
    fillR(card, 12 * g_dpi, C.nav);
    strokeR(card, 12 * g_dpi, C.alt);
    txt(L"You've been invited to join a server", {left, top + px(10), card.right - px(14), top + px(28)}, F[FONT_LABEL],
        C.textDim);
    if (info.state != 2) { // not answered yet
        shimmerBlock({left, top + px(36), left + px(44), top + px(80)}, 12 * g_dpi);
        shimmerBlock({x + px(70), top + px(42), x + px(230), top + px(54)}, 6 * g_dpi);
        return;
    }
    if (rg(rec, "bad") == "1") {
        const std::string& why = rg(rec, "why");
        txt(why.empty() ? L"This invite is invalid or has expired." : W(why),
            {left, top + px(36), card.right - px(14), top + px(76)}, F[FONT_SMALL], C.textMuted);
        return;
    }
    drawInviteIcon(rec, {left, top + px(34), left + px(46), top + px(80)});
    left += px(58);
    int buttonX = card.right - px(110);
    drawServerBadge(int(std::clamp(toI(rg(rec, "badge")), 0LL, 3LL)), left, top + px(38), px(18), true);
    txt(W(rg(rec, "name")), {left + px(24), top + px(34), buttonX - px(8), top + px(58)}, F[FONT_BODY_STRONG], C.text);
    drawCounts(rec, left, top, buttonX - px(8));

    long long gid = toI(rg(rec, "gid"));
    bool joined = g_guilds.count(gid);
    button({buttonX, top + px(40), buttonX + px(96), top + px(76)}, joined ? L"Joined" : L"Join",
           joined ? BtnKind::Neutral : BtnKind::Accent, about(code, [code, gid] { openOrJoin(code, gid); }));
}

int embedHeight(const Msg& msg, int maxWidth) {
    if (msg.kind != 0) return 0;
    if (gifOnly(msg)) {
        int w, h;
        gifSize(msg, maxWidth, w, h);
        return h + px(4);
    }
    return inviteCodeIn(msg.content).empty() ? 0 : px(104);
}

void drawEmbed(const Msg& msg, int x, int y, int width) {
    if (gifOnly(msg)) return drawGif(msg, x, y, width);
    std::string code = inviteCodeIn(msg.content);
    if (!code.empty()) drawInvite(code, x, y, width);
}
