#include "messages/view/found.h"

#include "base/text.h"
#include "messages/view/rows.h"
#include "servers/roles.h"
#include "store/chanrefs.h"
#include "ui/ui.h"

static const int SIDE = 12, GAP = 8; // around the cards
static const int TEXT_X = 50, TEXT_Y = 27;
static const int TEXT_LINES = 3;

static std::wstring shownText(const Msg& m, const FoundList& list) {
    std::wstring text = chanTokensToNames(m.text);
    if (text.empty() && !m.att.empty()) text = L"[" + std::to_wstring(m.att.size()) + L" attachment(s)]";
    if (text.empty()) text = W(m.content); // nothing but an invite link
    if (text.size() > list.longest) text = text.substr(0, list.longest) + L"...";
    if (!list.spoilers && text.find(L"||") != std::wstring::npos) return L"(contains a spoiler)";
    return text;
}

static void openFound(Overlay* ov, long long cid, long long mid) {
    destroyOverlay(ov);
    jumpTo(cid, mid);
    g_focusField = FIELD_COMPOSER; // and not in the search any more
}

static void paintCard(Overlay* ov, const RECT& r, const Msg& m, const std::wstring& text, const FoundList& list) {
    fillR(r, 10 * g_dpi, mix(C.nav, list.hover, hovT(r)));
    std::wstring name = m.pli ? W(m.pl) : wname(m.uid), time = fmtTime(m.ts, true);
    COLORREF colour = m.pli ? C.text : nameColor(channelOf(list.cid).gid, m.uid, C.text);
    if (m.pli) drawPluginFace(m, r.left + px(10), r.top + px(10), px(30));
    else avatar(r.left + px(10), r.top + px(10), px(30), m.uid, name);

    long long cid = m.cid ? m.cid : list.cid;
    if (cid != list.cid && g_channels.count(cid)) time = L"#" + isolated(W(channelOf(cid).name)) + L"  " + time;
    int x = r.left + px(TEXT_X), y = r.top + px(8), right = r.right - px(10);
    int nameWidth = std::min(textSize(F[FONT_LABEL], name), (right - x) / 2);
    txt(name, {x, y, x + nameWidth + px(2), y + px(18)}, F[FONT_LABEL], colour);
    txt(time, {x + nameWidth + px(8), y, right, y + px(18)}, F[FONT_CAPTION], C.textMuted);
    txt(text, {x, r.top + px(TEXT_Y), right, r.bottom - px(8)}, F[FONT_SMALL], C.text, DT_WORDBREAK | DT_END_ELLIPSIS);
    hit(r, [ov, cid, mid = m.mid] { openFound(ov, cid, mid); });
}

int paintFound(Overlay* ov, RECT area, const std::vector<Msg>& messages, const FoundList& list) {
    int left = area.left + px(SIDE), right = area.right - px(SIDE), total = 0;
    int textWidth = right - left - px(TEXT_X) - px(10), highest = TEXT_LINES * lineHeight(F[FONT_SMALL]);
    std::vector<std::pair<std::wstring, int>> cards; // text, height
    for (const Msg& m : messages) {
        std::wstring text = shownText(m, list);
        int height =
            px(TEXT_Y) + std::min(measureTextH(text, F[FONT_SMALL], std::max(textWidth, 10)), highest) + px(10);
        cards.push_back({text, std::max(height, px(50))});
        total += cards.back().second + px(GAP);
    }
    ov->scroll = std::clamp(ov->scroll, 0.0f, float(std::max<int>(total - (area.bottom - area.top), 0)));

    Clip clip(area);
    size_t before = g_ctx->hits.size();
    int y = area.top - int(ov->scroll);
    for (size_t i = 0; i < cards.size(); i++) {
        RECT r{left, y, right, y + cards[i].second};
        if (r.bottom > area.top && r.top < area.bottom) paintCard(ov, r, messages[i], cards[i].first, list);
        y = r.bottom + px(GAP);
    }
    clipHits(before, area);
    return total;
}
