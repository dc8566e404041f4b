/*
 * Paints a popup's messages as cards in two passes. The first lays out the messages and adds up
 * their heights, since the scroll offset can be limited only once the total is known. The second
 * draws the cards that touch the visible area and makes them clickable. Layouts are kept in the
 * messages between frames, so a frame of unchanged width reuses them.
 */
#include "messages/view/found.h"

#include "base/text.h"
#include "messages/view/jumps.h"
#include "messages/view/richtext.h"
#include "messages/view/rows.h"
#include "people/roles.h"
#include "store/plain.h"
#include "ui/ui.h"

static const int SIDE = 12, GAP = 8; // around the cards
static const int TEXT_X = 50, TEXT_Y = 27;
static const int TEXT_LINES = 3;

static std::wstring shownText(const Msg& m, const FoundList& list) {
    if (m.text.empty() || isGif(m.content)) return messageLine(m.content);
    // Even a single, unpaired "||" counts as a spoiler here.
    if (!list.spoilers && m.text.find(L"||") != std::wstring::npos) return L"(contains a spoiler)";
    return m.text;
}

// Lays out the text as in the channel, but only its first lines.
static std::shared_ptr<RtLayout> beginning(const std::wstring& text, int width) {
    const int highest = TEXT_LINES * (lineHeight(F[FONT_BODY]) + px(3));
    auto layout = rtLayout(text, width, false);
    if (layout->height <= highest) return layout;
    std::vector<RtPiece>& pieces = layout->pieces;
    // A piece that crosses the limit goes as a whole, while a panel or bar that begins above it is
    // only shortened. With a line height of 20 and a gap of 3, the limit is 69.
    std::erase_if(pieces, [highest](const RtPiece& p) { return p.y + p.h > highest; });
    layout->height = highest;
    for (std::vector<RECT>* grounds : {&layout->panels, &layout->bars}) {
        std::erase_if(*grounds, [highest](const RECT& r) { return r.top >= highest; });
        for (RECT& r : *grounds) r.bottom = std::min<int>(r.bottom, highest);
    }
    // Dots follow only plain text that is read from left to right.
    if (pieces.empty() || pieces.back().leftward || pieces.back().flags & RtFlag::Objects) return layout;
    // Letters go from the end until the dots fit too. If there is no room even for the dots, they
    // remain alone.
    RtPiece& last = pieces.back();
    const std::wstring dots = L"...";
    const HFONT font = rtFont(last.flags);
    while (!last.text.empty() && last.x + textSize(font, last.text + dots) > width) last.text.pop_back();
    last.text += dots;
    return layout;
}

static void openFound(Overlay* ov, long long cid, long long mid) {
    destroyOverlay(ov);
    jumpTo(cid, mid);
    g_focusField = FIELD_COMPOSER; // instead of the search
}

static void paintCard(Overlay* ov, const RECT& r, const Msg& m, const FoundList& list) {
    fillR(r, 10 * g_dpi, mix(C.nav, list.hover, hovT(r)));
    std::wstring name = m.pli ? W(m.pl) : wname(m.uid), time = fmtTime(m.ts, true);
    COLORREF colour = m.pli ? C.text : nameColor(channelOf(list.cid).gid, m.uid, C.text);
    if (m.pli) drawPluginFace(m, r.left + px(10), r.top + px(10), px(30));
    else avatar(r.left + px(10), r.top + px(10), px(30), m.uid, name);

    // A message without a channel id belongs to the popup's channel.
    long long cid = m.cid ? m.cid : list.cid;
    if (cid != list.cid && g_channels.count(cid)) time = L"#" + isolated(W(channelOf(cid).name)) + L"  " + time;
    int x = r.left + px(TEXT_X), y = r.top + px(8), right = r.right - px(10);
    int nameWidth = std::min(textSize(F[FONT_LABEL], name), (right - x) / 2);
    txt(name, {x, y, x + nameWidth + px(2), y + px(18)}, F[FONT_LABEL], colour);
    txt(time, {x + nameWidth + px(8), y, right, y + px(18)}, F[FONT_CAPTION], C.textMuted);
    rtDraw(*m.layout, x, r.top + px(TEXT_Y), -m.mid, C.text, channelOf(cid).gid);
    // Captures ids instead of the message, because the click comes after this frame, when the
    // message may be gone.
    hit(r, [ov, cid, mid = m.mid] { openFound(ov, cid, mid); });
}

int paintFound(Overlay* ov, RECT area, std::vector<Msg>& messages, const FoundList& list) {
    int left = area.left + px(SIDE), right = area.right - px(SIDE), total = 0;
    const int textWidth = std::max(right - left - px(TEXT_X) - px(10), 10);
    // The minimum of 50 leaves room for the picture: 10 above, 30 high, 10 below.
    auto heightOf = [](const Msg& m) { return std::max(px(TEXT_Y) + m.layout->height + px(10), px(50)); };
    for (Msg& m : messages) {
        // The exchange comes first, so the new width is stored even if there is no layout yet.
        if (std::exchange(m.layoutW, textWidth) != textWidth || !m.layout)
            m.layout = beginning(shownText(m, list), textWidth);
        total += heightOf(m) + px(GAP);
    }
    // 500 of cards in an area of 300 allow offsets from 0 to 200; if all fit, only 0.
    ov->scroll = std::clamp(ov->scroll, 0.0f, float(std::max<int>(total - (area.bottom - area.top), 0)));

    Clip clip(area);
    size_t before = g_ctx->hits.size();
    int y = area.top - int(ov->scroll);
    for (const Msg& m : messages) {
        RECT r{left, y, right, y + heightOf(m)};
        if (r.bottom > area.top && r.top < area.bottom) paintCard(ov, r, m, list);
        y = r.bottom + px(GAP);
    }
    // Without this, the hidden part of a half-scrolled card would still take clicks outside the
    // area.
    clipHits(before, area);
    return total;
}
