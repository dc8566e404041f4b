/*
 * Paints the small marks beside servers and people with GDI+, straight into the current frame. Two
 * constant tables hold the wording and look; a server's kind is an index into its table, while a
 * person's badges are bits tested against each entry's mask. Server icons fall back to initials on
 * a coloured ground when there is no picture.
 */
#include "people/badges.h"

#include "base/text.h"
#include "store/records.h"
#include "ui/ink.h"
#include "ui/ui.h"

const wchar_t* const SERVER_BADGE_NAMES[4] = {L"Unofficial server", L"Official server", L"Partnered server",
                                              L"Made by Quorvel"};

// The order here is the order of the tiles in a row. Each mask must be a bit of its own, or one
// earned badge would show two tiles.
const BadgeDef USER_BADGES[3] = {
    {0x1, L"Founder of Quorvel", Ic::Crown, GOLD},
    {0x2, L"Early Tester", Ic::Compass, RGB(31, 182, 214)},
    {0x4, L"Quor+ member", Ic::None, VIOLET},
};

// A seal with eight soft points.
static void sealPath(Gdiplus::GraphicsPath& path, float cx, float cy, float radius) {
    Gdiplus::PointF points[16];
    for (int i = 0; i < 16; i++) {
        // Steps of 22.5 degrees, starting at the top: even points lie on the full radius, odd ones
        // at 0.8 of it. With radius 10, point 0 is 10 above the centre and point 1 is 8 away from
        // it.
        float angle = i * float(M_PI) / 8 - float(M_PI) / 2, r = i % 2 ? 0.8f * radius : radius;
        points[i] = {cx + r * cosf(angle), cy + r * sinf(angle)};
    }
    path.AddClosedCurve(points, 16, 0.35f);
}

void drawServerBadge(int kind, int x, int y, int size, bool tip) {
    // Also protects the three arrays below, which have no entry for 3 because that kind has its
    // own branch.
    kind = std::clamp(kind, 0, 3);
    float s = float(size), cx = x + s / 2, cy = y + s / 2;
    Gdiplus::GraphicsPath seal;
    sealPath(seal, cx, cy, s / 2);
    if (kind == 3) { // made by Quorvel
        Gdiplus::LinearGradientBrush brush({float(x), float(y)}, {x + s, y + s}, argb(255, BLUE), argb(255, VIOLET));
        g_g->FillPath(&brush, &seal);
        // Below a size of 11 the share would be thinner than 1.2 pixels, so the minimum applies.
        Gdiplus::Pen ring(argb(255, WHITE), std::max(0.11f * s, 1.2f));
        g_g->DrawEllipse(&ring, cx - 0.22f * s, cy - 0.22f * s, 0.44f * s, 0.44f * s);
        fillCircle(cx, cy, 0.07f * s, WHITE);
    } else {
        const COLORREF fills[3] = {mix(C.raised, C.textMuted, 0.35f), BLUE, VIOLET};
        const Ic glyphs[3] = {Ic::Globe, Ic::Check, Ic::Handshake};
        Gdiplus::SolidBrush brush(argb(255, fills[kind]));
        g_g->FillPath(&brush, &seal);
        icon(glyphs[kind], x + 0.24f * s, y + 0.24f * s, 0.52f * s, kind ? WHITE : C.textDim);
    }
    RECT r{x, y, x + size, y + size};
    if (tip) tipNow(r, SERVER_BADGE_NAMES[kind]);
}

void badgeTile(const BadgeDef& def, int x, int y, int size) {
    if (def.icon == Ic::None) return drawPlusMark(float(x), float(y), float(size));
    RECT r{x, y, x + size, y + size};
    COLORREF ground = soft(C.panel, def.colour, 0.22f);
    fillR(r, 0.32f * size, ground);
    strokeR(r, 0.32f * size, def.colour, 1, 160);
    icon(def.icon, x + 0.18f * size, y + 0.18f * size, 0.64f * size, ink(def.colour, ground));
}

void drawUserBadges(long long uid, int x, int y, int size) {
    // Only the user's own row subtracts hidden badges here: earned 0x3 with hidden 0x1 leaves 0x2,
    // the second tile.
    long long held = uid == g_me.id ? g_me.earned & ~g_me.badgesHidden : userOf(uid).badges;
    for (const BadgeDef& def : USER_BADGES) {
        if (!(held & def.mask)) continue;
        RECT r{x, y, x + size, y + size};
        badgeTile(def, x, y, size);
        hit(r);
        tipNow(r, def.name);
        // Moves on only after a drawn tile, so badges that aren't held leave no gap.
        x += size + px(6);
    }
}

void drawGuildIcon(const Guild& g, int x, int y, int size, float radius) {
    drawGuildIcon(g, x, y, size, radius, F[size < px(30) ? FONT_TINY : FONT_LABEL], C.accent, C.onAccent);
}

void drawGuildIcon(const Guild& g, int x, int y, int size, float radius, HFONT font, COLORREF ground,
                   COLORREF letters) {
    if (Gdiplus::Bitmap* picture = imageFor(g.icon)) return drawImageShape(picture, x, y, size, radius);
    RECT r{x, y, x + size, y + size};
    fillR(r, radius, ground);
    txt(initials(W(g.name)), r, font, letters, TEXT_CENTRE);
}
