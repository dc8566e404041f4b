/*
 * Paints the rows of the message list and measures the part of a row's height that isn't its text.
 * paintMessageRow() runs a RowPainter for one row: background, arrival effect, then either a
 * system line or the header, the text and the parts below. The cursor `cy` moves down from step to
 * step, so the order of the calls decides where things stand. partsBelow() serves both drawing and
 * measuring, which keeps rowFrameHeight() in step with the painter. Painting also fills
 * g_ctx->hits and g_tboxes, on which clicks, menus and text selection depend.
 */
#include "messages/view/rows.h"

#include "base/text.h"
#include "messages/composer/send.h"
#include "messages/view/attachments.h"
#include "messages/view/embeds.h"
#include "messages/view/jumps.h"
#include "messages/view/menu.h"
#include "messages/view/reactions.h"
#include "messages/view/select.h"
#include "messages/view/toolbar.h"
#include "people/badges.h"
#include "people/card.h"
#include "people/roles.h"
#include "store/messages.h"
#include "store/prefs.h"
#include "ui/ink.h"
#include "ui/moving.h"
#include "ui/ui.h"

// The position in this table is the number in a message's `plic`, so reordering it changes the
// icons of existing messages. drawPluginFace() clamps the number: 40 shows the last icon, Smile,
// and -1 the first, Bot.
const Ic PL_ICONS[PL_ICON_COUNT] = {
    Ic::Bot,      Ic::Sparkles, Ic::Zap,       Ic::Star,     Ic::Heart,    Ic::Shield, Ic::ShieldCheck,   Ic::Gavel,
    Ic::Hammer,   Ic::Bell,     Ic::Megaphone, Ic::Music,    Ic::Gamepad2, Ic::Trophy, Ic::Gift,          Ic::Calendar,
    Ic::BookOpen, Ic::CodeXml,  Ic::Wrench,    Ic::KeyRound, Ic::Flag,     Ic::Rocket, Ic::Flame,         Ic::Leaf,
    Ic::Coffee,   Ic::Ghost,    Ic::Globe,     Ic::Moon,     Ic::Sun,      Ic::Camera, Ic::MessageSquare, Ic::Smile};

namespace {

// Unscaled; each use goes through px(). At scale 1 the avatar spans 20 to 58 from the row's left
// edge, and its middle, 39, is where connector() starts its arc.
const int MARGIN = 20, AVATAR = 38;
const unsigned long long ROW_KEY = 0x6D65737361676573ULL; // keeps the hover animations of rows apart from others

// Runs when the click comes, not while painting, so it gets an id and looks the message up again.
// If the message is gone by then, no menu opens. The menu gets a copy, not a reference into the
// store.
void menuOf(long long mid, const ListRights& rights) {
    const Msg* found = findMsg(mid);
    if (found) messageMenu(Msg(*found), rights);
}

// True if this part of a row is in view. Others are not drawn: an animated picture there would cause frames in vain.
bool isInView(const ListView& view, int y, int h) { return y < view.area.bottom && y + h > view.area.top; }

// Draws embed, files and reactions below the text, from `top` on. Returns their height. `draw` false: only measures.
int partsBelow(const ListView& view, const Msg& m, int top, bool draw) {
    // `y` must advance in the same way whether `draw` is set or the part is in view; otherwise the
    // measured height and the painted row drift apart.
    int y = top;
    if (int h = embedHeight(m, view.textW)) {
        if (draw && isInView(view, y, h - px(4))) drawEmbed(m, view.textX, y, view.textW);
        y += h;
    }
    // One gap above the first file, then one of 8 below each. At scale 1, files of 100 and 50 take
    // 6 + 100 + 8 + 50 + 8 = 172.
    if (!m.att.empty()) y += px(6);
    for (size_t i = 0; i < m.att.size(); i++) {
        int w = 0, h = 0;
        attSize(m.att[i], view.textW, w, h);
        if (draw && isInView(view, y, h)) drawAtt(m.att[i], view.textX, y, view.textW, m.mid, int(i));
        y += h + px(8);
    }
    // The row starts 4 lower, but 6 are added to its height, which leaves 2 below it: a height of
    // 24 counts as 30. With a result of 0, no gap is counted either.
    const int reactions = reactionRow(m, view.textX, y + px(4), view.textW, draw, view.mayReact);
    return y - top + (reactions ? reactions + px(6) : 0);
}

} // namespace

// Only the first piece decides. A message without a layout or without pieces counts as beginning
// at the left.
bool beginsRight(const Msg& m) { return m.layout && !m.layout->pieces.empty() && m.layout->pieces.front().leftward; }

// The icon stands in whenever imageFor() returns null. It takes 58% of the circle: for a size of
// 38 it is about 22 wide and begins about 8 from the edge.
void drawPluginFace(const Msg& m, int x, int y, int size) {
    if (Gdiplus::Bitmap* picture = imageFor(m.plimg)) return drawImageShape(picture, x, y, size, -1);
    float half = size / 2.0f, glyph = 0.58f * size;
    COLORREF ground = soft(C.panel, C.accent, 0.3f);
    fillCircle(x + half, y + half, half, ground);
    icon(PL_ICONS[std::clamp(m.plic, 0, PL_ICON_COUNT - 1)], x + half - glyph / 2, y + half - glyph / 2, glyph,
         ink(C.accentHover, ground));
}

// The distances are those that RowPainter leaves above and below the parts.
int rowFrameHeight(const ListView& view, const Msg& m, bool header) {
    const int h = partsBelow(view, m, 0, false);
    // Without a header, systemLine() leaves 3 + 6 above the text and 2 below it; the remaining 7
    // are the space under the row.
    if (m.kind) return h + px(18);
    // 3 above, as in paint(), and 3 below.
    if (!header) return h + px(6);
    // 16 above, 24 for the name's line and 4 below. The 22 are added once even if both `reply` and
    // `via` are set, because header() then paints only the `via` line.
    return h + px(16) + px(24) + px(4) + (m.reply || !m.via.empty() ? px(22) : 0);
}

namespace {

// Paints one row from top to bottom. `cy` is the top of the next part.
class RowPainter {
public:
    // Members are initialised in the order of their declaration. overRow() reads `view`, `m` and
    // `r`, so `isHovered` must stay declared after them.
    RowPainter(const ListView& view, const Msg& m, const MsgRow& row)
        : view(view), m(m), row(row), r{view.area.left, row.top, view.area.right, row.bottom}, isHovered(overRow()) {}

    void paint() {
        // Index of the first region that this row adds. The loop at the end starts here and leaves
        // the regions of earlier rows alone.
        const size_t regions = g_ctx->hits.size();
        hit(r); // for a right click beside the text
        background();
        cy = row.top + px(row.header ? 16 : 3);
        // Must come after background(), over which it paints, and before the content, because it
        // moves `cy`.
        arrival();
        if (m.kind) systemLine();
        else content();
        // Regions with a second action of their own, such as the member menu from personHit(),
        // keep it. The id and the rights are captured by value, because the action runs after this
        // painter is gone.
        for (size_t i = regions; i < g_ctx->hits.size(); i++) // also of links and pictures
            if (Action& second = g_ctx->hits[i].second; !second)
                second = [mid = m.mid, rights = ListRights(view)] { menuOf(mid, rights); };
    }

    bool wantsToolbar() const { return isHovered && !m.kind; }

private:
    void content() {
        // A row that continues the message above has no avatar, so its time appears in that column
        // while the pointer is on the row.
        if (row.header) header();
        else if (isHovered)
            txt(fmtTime(m.ts, false), {r.left + px(8), cy, r.left + px(8) + px(MARGIN) + px(AVATAR), cy + px(20)},
                F[FONT_CAPTION], C.textMuted, TEXT_CENTRE);
        text();
        partsBelow(view, m, cy, true);
    }

    // While the toolbar holds the pointer, the row it belongs to stays the hovered one, even if
    // the pointer is over a neighbouring row.
    bool overRow() const { return hovered(view.area) && (toolbarHolds() ? g_hbMid == m.mid : hovered(r)); }

    void leftBar(int w, COLORREF c) const { fillRect({r.left, r.top, r.left + px(float(w)), r.bottom}, c); }

    // The tint for a mention comes first and can be painted over. After that the first match wins:
    // flash, then the message being answered, then hovering. A mention keeps its tint under the
    // pointer.
    void background() {
        if (m.mentionsMe) {
            fillRect(r, soft(C.panel, AMBER, 0.08f));
            leftBar(2, AMBER);
        }
        if (g_flashMid == m.mid) return flash();
        if (g_replyTo && g_replyTo == m.mid) {
            fillRect(r, soft(C.panel, C.accent, 0.08f));
            leftBar(2, C.accent);
            return;
        }
        float over = animIn(r, ROW_KEY ^ (unsigned long long)m.mid, isHovered, 100);
        if (over > 0.01f && !m.mentionsMe) fillRect(r, mix(C.panel, C.raised, 0.55f * over));
    }

    void flash() {
        const unsigned STAYS = 1200, FADES = 600; // ms
        // Unsigned subtraction gives the right age even if the tick count has wrapped to 0 in
        // between.
        unsigned age = GetTickCount() - g_flashAt;
        if (age >= STAYS + FADES) {
            g_flashMid = 0;
            return;
        }
        // Full strength for 1200 ms, then a linear fade: at 1500 ms it is 1 - 300 / 600 = 0.5. The
        // comparison also keeps the unsigned `age - STAYS` from going below 0.
        float strength = age < STAYS ? 1 : 1 - (age - STAYS) / float(FADES);
        fillRect(r, soft(C.panel, C.accent, 0.18f * strength));
        leftBar(3, mix(C.panel, C.accent, strength));
        moveIn(r);
    }

    void arrival() {
        const float LENGTH = 420, UNSEEN = 0.02f; // ms; the part of the way that is too small to be seen
        auto born = g_msgBorn.find(m.mid);
        if (born == g_msgBorn.end()) return;
        // The fourth power makes the movement fast at first and slow at its end. The limit of 0 is
        // needed because an even power would turn a negative rest into a growing value again.
        float rest = std::max(1 - (GetTickCount() - born->second) / LENGTH, 0.0f), k = rest * rest * rest * rest;
        // With this limit the effect ends after about 262 of the 420 ms. Erasing the entry makes
        // later frames return at once.
        if (k < UNSEEN || g_reducedMotion) {
            g_msgBorn.erase(born);
            return;
        }
        fillRect(r, soft(C.panel, C.accent, 0.1f * k));
        const int low = int(k * px(12));
        // Everything painted after this follows the shift. At scale 1 and 42 ms, `rest` is 0.9,
        // `k` about 0.66, and the content stands 7 lower.
        cy += low;
        moveIn({r.left, r.top, r.right, r.bottom + low});
    }

    void systemLine() {
        int y = cy + px(6);
        const Ic glyphs[4] = {Ic::PhoneOff, Ic::ArrowDown, Ic::ArrowUp, Ic::Phone};
        const COLORREF colours[4] = {C.textMuted, ink(GREEN), ink(RED), ink(GREEN)};
        // Kinds outside 1 to 3 fall back to entry 0, so the index stays within both arrays.
        int kind = m.kind >= 1 && m.kind <= 3 ? m.kind : 0; // 0: the end of a call
        icon(glyphs[kind], float(view.textX - px(32)), y + g_dpi, 18 * g_dpi, colours[kind]);
        if (!m.layout) return;
        rtDraw(*m.layout, view.textX, y, m.mid, C.textDim, view.gid);
        // With a `top` of 0 all lines count, so the time stands beside the widest one.
        noteAfter(fmtTime(m.ts, true), 0, px(10), px(200), y, px(20));
        partsBelow(view, m, y + m.layout->height + px(2), true);
    }

    // Writes a note beside the text's lines from `top` on: at the left if they are read from right to left.
    void noteAfter(const std::wstring& note, int top, int gap, int w, int y, int h) {
        // Finds the outer edges of the lines that reach below `top`; the last piece decides the
        // side. If the text ends at 130 and the gap is 6, the note begins at 136. If leftward text
        // begins at 300, a note 60 wide begins at 234. Without pieces, it stands one gap from the
        // text's left edge.
        int left = view.textW, right = 0;
        bool leftward = false;
        for (const RtPiece& p : m.layout->pieces) {
            if (p.y + p.h <= top) continue;
            left = std::min(left, p.x);
            right = std::max(right, p.x + p.w);
            leftward = p.leftward;
        }
        int x = view.textX + (leftward ? left - gap - w : right + gap);
        txt(note, {x, y, x + w, y + h}, F[FONT_CAPTION], C.textMuted, leftward ? TEXT_RIGHT : TEXT_LEFT);
    }

    // ---- header ----

    void header() {
        if (!m.via.empty()) viaLine();
        else if (m.reply) replyLine();
        std::wstring time = fmtTime(m.ts, true) + (m.edited ? L"  (edited)" : L"");
        // The time is measured first, so that a long name is shortened before the time is.
        int room = view.textW - px(8) - textSize(F[FONT_CAPTION], time);
        int x = m.pli ? pluginHeader(room) : userHeader(room);
        int end = std::min(x + px(260), view.textX + view.textW + px(4));
        txt(time, {x, cy, end, cy + px(22)}, F[FONT_CAPTION], C.textMuted);
        cy += px(24);
    }

    // Depends on `cy`, so it must be called before header() moves on to the text.
    RECT avatarRect() const {
        int x = r.left + px(MARGIN);
        return {x, cy, x + px(AVATAR), cy + px(AVATAR)};
    }

    RECT nameRect(int w) const { return {view.textX, cy - px(1), view.textX + w + px(4), cy + px(21)}; }

    // Both actions capture ids by value, because they run after painting. The inner `r` is the
    // region that was clicked, not the row.
    void personHit(RECT where, long long uid) const {
        hit(
            where, [uid, gid = view.gid](const RECT& r) { openProfileCard(uid, gid, toScreen(r)); },
            [uid, gid = view.gid] { memberMenu(gid, uid); });
    }

    int userHeader(int room) { // `room`: width for the name, the role's icon and the badge
        RECT face = avatarRect();
        if (isInView(view, cy, px(AVATAR))) avatar(face.left, face.top, px(AVATAR), m.uid, wname(m.uid));
        personHit({face.left, face.top, view.textX, face.bottom}, m.uid); // also beside the picture

        std::wstring name = wname(m.uid);
        const int plus = plusBadge(0, false), mark = roleMarkWidth(view.gid, m.uid, px(18));
        int w = textSize(F[FONT_BODY_BOLD], name);
        room -= plus;
        // If that isn't enough for the icon and the first letters of the name, the time gets less room.
        room = std::clamp(mark + nameWidthBeside(mark, px(18), w, room), room, view.textW - px(8) - plus);
        w = nameWidthBeside(mark, px(18), w, room);
        RECT nr = nameRect(w);
        float over = hovT(nr);
        COLORREF colour = mix(nameColor(view.gid, m.uid, C.text), C.text, 0.25f * over);
        txt(name, nr, F[FONT_BODY_BOLD], colour);
        if (over > 0.5f) fillRect({nr.left, nr.bottom - px(2), nr.left + w, nr.bottom - px(2) + 1}, colour);
        personHit(nr, m.uid);

        int x = view.textX + w + px(8);
        if (int rw = drawRoleIcon(view.gid, m.uid, x - px(2), cy + px(1), px(18), room - w)) {
            tipNow({x - px(2), cy, x - px(2) + rw, cy + px(20)}, W(roleOf(iconRoleOf(view.gid, m.uid)).name));
            x += rw + px(2);
        }
        // Returns 0 without the badge, so nothing shifts. The width was already taken from `room`
        // above through the same function.
        x += plusBadge(x, true);
        if (g_prefs.dev)
            tip({x, cy, x + px(160), cy + px(22)},
                L"Message ID " + std::to_wstring(m.mid) + L"  \u2022  user ID " + std::to_wstring(m.uid));
        return x;
    }

    int plusBadge(int x, bool draws) const { // returns its width
        const BadgeDef& plus = USER_BADGES[2];
        // For the user's own messages the hidden badges are masked out here: earned 0b110 with
        // 0b010 hidden leaves 0b100.
        long long badges = m.uid == g_me.id ? g_me.earned & ~g_me.badgesHidden : userOf(m.uid).badges;
        if (!(badges & plus.mask)) return 0;
        if (draws) {
            badgeTile(plus, x, cy + px(3), px(16));
            tip({x, cy + px(3), x + px(16), cy + px(19)}, plus.name);
        }
        return px(22);
    }

    int pluginHeader(int room) {
        RECT face = avatarRect();
        drawPluginFace(m, face.left, face.top, px(AVATAR));
        std::wstring name = W(m.pl);
        int pillW = textSize(F[FONT_TAG], L"PLUGIN") + px(10);
        // The name gets what the pill and the gap leave: a room of 200 and a pill of 60 allow 132.
        // The lower limit of 0 matters in a very narrow list.
        int w = std::clamp(room - pillW - px(8), 0, textSize(F[FONT_BODY_BOLD], name));
        txt(name, nameRect(w), F[FONT_BODY_BOLD], C.text);
        if (g_prefs.dev)
            tip(nameRect(w),
                L"Install ID " + std::to_wstring(m.pli) + L"  \u2022  message ID " + std::to_wstring(m.mid));
        int x = view.textX + w + px(8);
        badge(x, cy + px(3), L"PLUGIN", C.accentHover);
        RECT pill{x, cy + px(3), x + pillW, cy + px(20)};
        tip(pill, L"An automatic message from a plugin this server added. Plugins are made by Quorvel users.");
        return pill.right + px(8);
    }

    // ---- the line with the answered message ----

    void connector(int ly) const {
        // A quarter of an ellipse: it starts at 180 degrees, above the avatar's middle, and bends
        // up and right towards the small avatar.
        Gdiplus::Pen pen(argb(255, C.border), 2 * g_dpi);
        pen.SetLineCap(Gdiplus::LineCapRound);
        g_g->DrawArc(&pen, float(r.left + px(MARGIN) + px(AVATAR) / 2), float(ly + px(6)), 26 * g_dpi, 20 * g_dpi, 180,
                     90);
    }

    // Paints a small avatar and name. Returns where the rest of the line begins.
    int smallPerson(int ly, long long uid) const {
        // The name takes at most half of the text's width, so that the rest of the line keeps some
        // room.
        std::wstring name = wname(uid);
        int w = std::min(textSize(F[FONT_LABEL], name), view.textW / 2), x = view.textX;
        avatar(x, ly, px(16), uid, name);
        txt(name, {x + px(22), ly - px(2), x + px(26) + w, ly + px(18)}, F[FONT_LABEL],
            nameColor(view.gid, uid, C.textDim));
        return x + w + px(30);
    }

    void viaLine() {
        int ly = cy + px(4);
        // `via` holds a user id, a bar and a command: "17|poll" shows person 17 and "used /poll".
        // Without a bar, substr(0, npos) takes the whole string as the id, and the command is
        // empty.
        size_t bar = m.via.find('|');
        std::string command = bar == std::string::npos ? "" : m.via.substr(bar + 1);
        connector(ly);
        int x = smallPerson(ly, toI(m.via.substr(0, bar)));
        txt(L"used /" + W(command), {x, ly - px(2), view.textX + view.textW, ly + px(18)}, F[FONT_CAPTION],
            C.textMuted);
        cy += px(22);
    }

    void replyLine() {
        int ly = cy + px(4), end = view.textX + view.textW;
        connector(ly);
        // Moved before the early return, so that the line takes its 22 in each case. The code
        // below uses `ly`.
        cy += px(22);
        // A deleted message gets no tip and no click region, as there is nothing to jump to.
        if (m.rd) {
            txt(L"Original message was deleted", {view.textX, ly - px(2), end, ly + px(16)}, F[FONT_CAPTION],
                C.textMuted);
            return;
        }
        if (m.ru) {
            int x = smallPerson(ly, m.ru);
            txt(m.replyText, {x, ly - px(2), end, ly + px(18)}, F[FONT_CAPTION], C.textMuted);
        } else {
            icon(Ic::Bot, float(view.textX), float(ly), 16 * g_dpi, ink(C.accentHover));
            txt(L"A plugin's message", {view.textX + px(22), ly - px(2), end, ly + px(18)}, F[FONT_CAPTION],
                C.textMuted);
        }
        RECT line{view.textX, ly - px(2), end, ly + px(18)};
        tip(line, L"Jump to the message");
        hit(line, [cid = view.cid, mid = m.reply] { jumpTo(cid, mid); });
    }

    // ---- body ----

    void text() {
        // `cy` stays where it is then, so the parts below move up into the place of the text.
        if (m.text.empty() || gifOnly(m) || !m.layout) return;
        const RtLayout& layout = *m.layout;
        RECT box{view.textX, cy, view.textX + view.textW, cy + layout.height};
        // Shares ownership of the layout, so that the selection can still read it if the message
        // gets a new one.
        g_tboxes.push_back({m.mid, m.layout, view.textX, cy, box});
        const size_t regions = g_ctx->hits.size();
        hit({box.left - px(10), box.top, box.right + px(10), box.bottom})->text = true; // drags may begin beside text
        rtDraw(layout, view.textX, cy, m.mid, g_editing == m.mid ? ink(C.accentHover) : C.text, view.gid);
        for (size_t i = regions; i < g_ctx->hits.size(); i++) g_ctx->hits[i].drag = selDrag; // also of links
        // A header already shows this beside the time. Passing the last piece's `y` makes
        // noteAfter() look at the last line only, not at a wider one above it.
        if (m.edited && !row.header && !layout.pieces.empty()) {
            const RtPiece& last = layout.pieces.back();
            noteAfter(L"(edited)", last.y, px(6), px(60), cy + last.y, last.h);
        }
        cy += layout.height;
    }

    // References, not copies: the painter must not outlive the call that created it.
    const ListView& view;
    const Msg& m;
    const MsgRow& row;
    RECT r;
    bool isHovered;
    int cy = 0;
};

} // namespace

bool paintMessageRow(const ListView& view, const Msg& msg, const MsgRow& row) {
    RowPainter painter(view, msg, row);
    painter.paint();
    return painter.wantsToolbar();
}
