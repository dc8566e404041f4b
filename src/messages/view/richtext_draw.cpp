#include "base/text.h"
#include "base/webhost.h"
#include "messages/composer/emojis.h"
#include "messages/notices.h"
#include "messages/view/richtext.h"
#include "messages/view/select.h"
#include "modals/stack.h"
#include "people/card.h"
#include "store/account.h"
#include "store/screen.h"
#include "ui/browser.h"
#include "ui/ink.h"
#include "ui/ui.h"

// The spoilers of a text have the numbers from 0 on, those of its attachments from 200 on.
long long spoilerKey(long long mid, int spoiler) { return mid << 8 | (spoiler & 0xFF); }
long long attSpoilerKey(long long mid, int index) { return spoilerKey(mid, 200 + index); }
// Covers only those of the text again: an edit doesn't change the attachments.
void hideSpoilers(long long mid) {
    for (const long long shown : {mid, -mid}) // below 0: in the lists of pinned and found messages
        g_revealed.erase(g_revealed.lower_bound(spoilerKey(shown, 0)), g_revealed.lower_bound(attSpoilerKey(shown, 0)));
}

void openLink(const std::wstring& target) {
    if (!isWebAddress(U(target))) return;
    // The host comes first. Within a long address it is hard to find, and the text before it may look like a host.
    std::wstring text = L"This link opens in your browser:\n\n" + webHost(target) + L"\n\n" + withMarksShown(target) +
                        L"\n\nOnly continue if you trust it.";
    confirmBox(L"Leaving Quorvel", text, L"Visit site", false, false, [target] {
        openInBrowser(target);
        closeModal();
    });
}

namespace {

const unsigned PLAIN = DT_SINGLELINE | DT_NOCLIP | DT_NOPREFIX;

COLORREF linkColour() { return ink(C.light ? C.accent : C.accentHover); }

void showCard(long long uid, long long gid, RECT pill) { openProfileCard(uid, gid, toScreen(pill)); }

void reveal(long long key) {
    g_revealed.insert(key);
    repaint();
}

struct Painter {
    const RtLayout& layout;
    int x, y;
    long long mid, gid;
    COLORREF colour;

    RECT place(const RtPiece& p) const { return {x + p.x, y + p.y, x + p.x + p.w, y + p.y + p.h}; }
    RECT moved(RECT r) const {
        OffsetRect(&r, x, y);
        return r;
    }

    void panels() const {
        for (const RECT& panel : layout.panels) {
            RECT r = moved(panel);
            fillR(r, 9 * g_dpi, C.nav);
            strokeR(r, 9 * g_dpi, C.alt);
        }
        for (const RECT& bar : layout.bars) fillR(moved(bar), 1.5f * g_dpi, C.textMuted);
    }

    void selection(const RtPiece& p) const {
        int from, to;
        if (mid <= 0 || !g_selOn || g_selCid != g_selChan) return; // 0 and below: not in the message list
        if (!selRange(mid, int(&p - layout.pieces.data()), int(p.text.size()), from, to)) return;
        COLORREF tint = mix(C.panel, C.accent, C.light ? 0.21f : 0.42f);
        int a = pieceCharX(p, from), b = pieceCharX(p, to);
        bool leftward = p.level % 2;
        int x1 = x + p.x + (leftward ? p.w - b : a), x2 = x + p.x + (leftward ? p.w - a : b);
        fillRect({x1, y + p.y, std::max(x2, x1 + 1), y + p.y + p.h}, tint);
    }

    // Returns false if a spoiler covers the text.
    bool spoiler(const RtPiece& p, const RECT& wide) const {
        if (p.spoiler < 0) return true;
        long long key = spoilerKey(mid, p.spoiler);
        bool shown = g_revealed.count(key) > 0;
        fillR(wide, 4 * g_dpi, shown ? C.raised : mix(C.hover, C.text, 0.12f));
        if (!shown) hit(wide, [key] { reveal(key); });
        return shown;
    }

    COLORREF pill(const RECT& wide) const {
        fillR(wide, 4 * g_dpi, soft(C.panel, C.accent, 0.16f + 0.14f * hovT(wide)));
        return linkColour();
    }

    COLORREF mention(const RtPiece& p, const RECT& wide) const {
        if (p.id) hit(wide, [uid = p.id, g = gid](const RECT& r) { showCard(uid, g, r); }); // 0: @everyone, @here
        return pill(wide);
    }

    COLORREF channel(const RtPiece& p, const RECT& wide) const {
        tip(wide, p.id ? L"Go to the channel" : L"You don't have access to this channel");
        if (!p.id) {
            fillR(wide, 4 * g_dpi, C.nav);
            return C.textMuted;
        }
        hit(wide, [cid = p.id] { openChannel(cid); });
        return pill(wide);
    }

    COLORREF link(const RtPiece& p, const RECT& r) const {
        float over = hovT(r);
        COLORREF c = mix(linkColour(), C.text, 0.3f * over);
        if (p.link >= 0) {
            const std::wstring& target = layout.links[size_t(p.link)];
            hit(r, about(target, [target] { openLink(target); }));
        }
        if (over > 0.5f) fillRect({r.left, r.bottom - px(2), r.right, r.bottom - px(2) + 1}, c);
        return c;
    }

    void emoji(const RtPiece& p, const RECT& r, COLORREF c) const {
        RECT square{r.left, r.top, r.left + p.h, r.top + p.h};
        if (Gdiplus::Bitmap* picture = emojiBitmap(p.text, p.h))
            g_g->DrawImage(picture, square.left, square.top, p.h, p.h);
        else txt(p.text, r, rtFont(p.flags & ~RtFlag::Emoji), c, PLAIN);
        if (!hovered(square)) return;
        if (const char* name = emojiNameOf(p.text)) tipNow(square, L":" + W(name) + L":");
    }

    void text(const RtPiece& p, COLORREF c) const {
        RECT r = place(p);
        if (p.flags & RtFlag::Emoji) emoji(p, r, c);
        else if (p.level || p.joined) txt(pieceAlone(p), r, rtFont(p.flags), c, PLAIN);
        else txt(p.text, r, rtFont(p.flags), c, PLAIN);
        if (p.flags & RtFlag::Strike) { // the font doesn't draw this line
            int middle = r.top + int(0.58f * float(r.bottom - r.top));
            fillRect({r.left, middle, r.right, middle + std::max(px(1), 1)}, c);
        }
    }

    // Draws the piece `first`, and returns the next one to draw. A name, an address or code with words of both
    // directions consists of several pieces on a line. These share a background and a click, and are drawn together.
    const RtPiece* drawGroup(const RtPiece* first) const {
        const RtPiece &p = *first, *end = first + 1;
        RECT r = place(p);
        for (; end != layout.pieces.data() + layout.pieces.size() && p.flags & RtFlag::Objects; end++) {
            if (end->level == end[-1].level || end->flags != p.flags || end->y != p.y) break;
            if (end->link != p.link || end->id != p.id) break;
            r.left = std::min(r.left, place(*end).left);
            r.right = std::max(r.right, place(*end).right);
        }
        COLORREF c = colour;
        if (!drawBackground(p, r, c)) return end;
        const bool hasBackground = p.spoiler >= 0 || p.flags & (RtFlag::Objects & ~RtFlag::Link);
        // Draws the selection again if the background has covered it.
        for (const RtPiece* each = first; each != end && hasBackground; each++) selection(*each);
        for (const RtPiece* each = first; each != end; each++) text(*each, c);
        return end;
    }

    // Draws the background, adds the click, and sets the colour of the text. False: a spoiler covers the text.
    bool drawBackground(const RtPiece& p, const RECT& r, COLORREF& c) const {
        RECT wide{r.left - px(2), r.top, r.right + px(2), r.bottom};
        if (!spoiler(p, wide)) return false;
        const uint32_t OWN_COLOUR = RtFlag::H1 | RtFlag::H2 | RtFlag::H3 | RtFlag::CodeBlock | RtFlag::Code;
        if (p.flags & OWN_COLOUR) c = C.text;
        if (p.flags & RtFlag::Code) {
            fillR(wide, 4 * g_dpi, C.nav);
            strokeR(wide, 4 * g_dpi, C.alt);
        }
        if (p.flags & RtFlag::Mention) c = mention(p, wide);
        if (p.flags & RtFlag::Channel) c = channel(p, wide);
        if (p.flags & RtFlag::Link) c = link(p, r);
        return true;
    }
};

} // namespace

void rtDraw(const RtLayout& layout, int x, int y, long long mid, COLORREF colour, long long gid) {
    Painter painter{layout, x, y, mid, gid, colour};
    painter.panels();
    for (const RtPiece& piece : layout.pieces) painter.selection(piece);
    const RtPiece *p = layout.pieces.data(), *end = p + layout.pieces.size();
    while (p != end) p = painter.drawGroup(p);
}
