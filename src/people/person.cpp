/*
 * Collects what is known about a person into PersonFacts and lays out two blocks from it: the name
 * block and the info box. Each block has a height function and a painter that share their
 * arithmetic, NameLine with nameHeight() for the first and walkInfo() for the second, so a caller
 * can reserve the space before it paints. The two agree only for the same facts and width, and for
 * the box also the same `room`. A new element must add its height whether or not it is drawn.
 */
#include "people/person.h"

#include "base/text.h"
#include "modals/actions.h"
#include "net/session.h"
#include "people/badges.h"
#include "people/roles.h"
#include "store/caches.h"
#include "store/records.h"
#include "ui/ink.h"
#include "ui/ui.h"

PersonFacts personFacts(long long uid, long long gid) {
    if (uid == g_me.id)
        return {uid, gid, wname(uid), g_me.name, g_me.custom, g_me.bio, g_me.pronouns, g_me.banner, g_me.created};
    const User& user = userOf(uid);
    const Profile& p = profileOf(uid);
    const std::string& name = user.name.empty() ? p.name : user.name;
    return {uid, gid, wname(uid), name, user.custom, p.bio, p.pronouns, p.banner, p.created};
}

std::wstring handleOf(long long uid) {
    const std::wstring username = usernameOf(uid);
    return username.empty() ? username : L"@" + username;
}

// ---- the name ----

static int ownerTag(int x, int y) { // returns its width
    // NameLine reserves the text plus 36 for this chip: the 30 here and the gap of 6 that
    // paintName() adds after it. They have to change together.
    int w = textSize(F[FONT_CHIP], L"Owner") + px(30);
    RECT tag{x, y + px(3), x + w, y + px(23)};
    COLORREF ground = soft(C.raised, GOLD, 0.16f), colour = ink(GOLD, ground);
    fillR(tag, 6 * g_dpi, ground);
    icon(Ic::Crown, x + 5 * g_dpi, tag.top + 3 * g_dpi, 14 * g_dpi, colour);
    txt(L"Owner", {x + px(23), tag.top, tag.right - px(2), tag.bottom}, F[FONT_CHIP], colour);
    return w;
}

static const int MARK = 20, LOWER_LINE = 26; // size of the role's mark; height of its line, if that is below the name

static bool showsOwner(const PersonFacts& p) {
    const Guild& g = guildOf(p.gid);
    return p.gid && g.owner == p.uid && g.crown;
}

namespace {
struct NameLine {
    int room, markW, nameW; // width for name and mark together; of the mark; of the name
    int lowerH = 0;         // height of the line below, if the mark is there

    // The mark goes below when the name's minimum leaves too little room beside it. At scale 1, a
    // width of 108 without the owner's chip gives a room of 100. A mark of 80 and a name of 90
    // then give beside = 40; the remaining 60 are too few for the mark, so it moves down and the
    // name gets its full 90.
    NameLine(const PersonFacts& p, int width)
        : room(width - px(8) - (showsOwner(p) ? textSize(F[FONT_CHIP], L"Owner") + px(36) : 0)),
          markW(roleMarkWidth(p.gid, p.uid, px(MARK))), nameW(textSize(F[FONT_NAME], p.display)) {
        const int beside = nameWidthBeside(markW, px(MARK), nameW, room);
        if (markW > room - beside) lowerH = px(LOWER_LINE);
        nameW = lowerH ? std::min(nameW, room) : beside;
    }
};
} // namespace

static void paintName(const PersonFacts& p, const NameLine& line, int left, int y, int width) {
    txt(p.display, {left, y, left + px(4) + line.nameW, y + px(26)}, F[FONT_NAME], nameColor(p.gid, p.uid, C.text));
    int x = left + line.nameW + px(8);
    if (showsOwner(p)) x += ownerTag(x, y) + px(6);
    if (!line.markW) return;
    if (line.lowerH) x = left;
    y += line.lowerH;
    // Beside the name, the mark gets what is left up to the right edge: with a width of 300 and a
    // name cut to 192, it starts at 200 and has 292 - 192 = 100.
    int roleW = drawRoleIcon(p.gid, p.uid, x, y + px(3), px(MARK), line.lowerH ? width : line.room - line.nameW);
    RECT zone{x, y + px(2), x + roleW, y + px(24)};
    hit(zone);
    tipNow(zone, W(roleOf(iconRoleOf(p.gid, p.uid)).name));
}

void paintPersonHandle(const PersonFacts& p, int x, int y, int w) {
    if (p.name.empty()) return; // the account is gone, or its profile hasn't arrived
    std::wstring line = L"@" + W(p.name) + (p.pronouns.empty() ? L"" : L"  \u2022  " + W(p.pronouns));
    int lineW = std::min(textSize(F[FONT_SMALL], line), w - px(80));
    txt(line, {x, y, x + px(2) + lineW, y + px(20)}, F[FONT_SMALL], C.textMuted);
    drawUserBadges(p.uid, x + lineW + px(8), y, px(20));
}

// The 50 are the handle's offset of 30 and its height of 20, kept even while the handle is
// unknown, so the block does not grow when it arrives. With a lower line and a status text 32
// high: 50 + 26 + 6 + 32 = 114.
static int nameHeight(const PersonFacts& p, const NameLine& line, int w) {
    return px(50) + line.lowerH +
           (p.custom.empty() ? 0 : px(6) + measureTextH(W(p.custom), F[FONT_SMALL], std::max(w, 10)));
}

int personNameHeight(const PersonFacts& p, int w) { return nameHeight(p, {p, w}, w); }

int paintPersonName(const PersonFacts& p, int x, int y, int w) {
    const NameLine line(p, w);
    const int h = nameHeight(p, line, w), below = y + line.lowerH;
    paintName(p, line, x, y, w);
    paintPersonHandle(p, x, below + px(30), w);
    if (!p.custom.empty())
        txt(W(p.custom), {x, below + px(56), x + w, y + h + px(2)}, F[FONT_SMALL], C.textDim, DT_WORDBREAK);
    return h;
}

// ---- the box ----

namespace {

// Walks down the box twice: first to measure it, then to draw it.
struct InfoBox {
    int x, y, w;
    bool draws;
    int bottom, lastLineEnd = y; // y where the box must end; end of the last line that fits

    void lineEnds(int at) { lastLineEnd = at <= bottom ? at : lastLineEnd; }
    // A label does not call lineEnds(), so a heading is left out too if nothing below it fits.
    void label(const wchar_t* text) {
        if (draws) txt(text, {x, y, x + w, y + px(17)}, F[FONT_SECTION], C.textMuted);
        y += px(18);
    }
    void paragraph(const std::wstring& text) {
        int h = measureTextH(text, F[FONT_SMALL], std::max(w, 10));
        if (draws) txt(text, {x, y, x + w, y + h + px(2)}, F[FONT_SMALL], C.text, DT_WORDBREAK);
        for (int line = lineHeight(F[FONT_SMALL]), at = line; at <= h; at += line) lineEnds(y + at);
        y += h + px(8);
    }
};

// `glyph` may only be true if role.icon is a valid index of ROLE_ICONS; roleChips() checks that.
void paintRoleChip(const Role& role, bool glyph, RECT chip, int textLeft) {
    COLORREF colour = role.color ? fromRgb(int(role.color)) : C.textMuted;
    fillR(chip, 6 * g_dpi, C.raised);
    strokeR(chip, 6 * g_dpi, C.alt);
    fillCircle(chip.left + 12 * g_dpi, chip.top + 12 * g_dpi, 4.5f * g_dpi, colour);
    if (glyph) icon(ROLE_ICONS[role.icon], float(chip.left + px(21)), chip.top + 5 * g_dpi, 14 * g_dpi, ink(colour));
    txt(W(role.name), {textLeft, chip.top, chip.right - px(4), chip.bottom}, F[FONT_SMALL], C.textDim);
}

// Returns how many lines of roles a card can have on this screen. Roles beyond these are only counted: "+3".
int roleLines() {
    const int REST = 560; // for everything else on the card
    POINT window{};
    ClientToScreen(g_hwnd, &window);
    const RECT work = workArea(window);
    return std::max<int>((work.bottom - work.top - px(REST)) / px(30), 3);
}

void roleChips(InfoBox& box, long long gid, std::vector<long long> roles) {
    // Roles without a record go first, or the number of roles that don't fit would include them.
    std::erase_if(roles, [](long long rid) { return !g_roles.count(rid); });
    std::stable_sort(roles.begin(), roles.end(),
                     [](long long a, long long b) { return roleOf(a).pos > roleOf(b).pos; });
    int x = box.x, right = box.x + box.w, line = 1;
    // n lines take 30 * n - 6, as the last one needs no gap below it: 84 free give (84 + 6) / 30 =
    // 3 lines. At least one line is laid out; lineEnds() then decides whether it counts.
    const int lines = std::min(roleLines(), std::max((box.bottom - box.y + px(6)) / px(30), 1));
    for (size_t i = 0; i < roles.size(); i++) {
        const Role& role = roleOf(roles[i]);
        bool glyph = guildOf(gid).boosted && role.icon > 0 && role.icon < ROLE_ICON_COUNT;
        int before = px(22) + (glyph ? px(18) : 0);
        // The last line needs room for the number of roles that don't fit.
        const std::wstring rest = L"+" + std::to_wstring(roles.size() - i);
        const int restW = i + 1 < roles.size() ? px(6) + textSize(F[FONT_SMALL], rest) : 0;
        // The cap leaves room for the number even if one long name fills the line. When the loop
        // breaks, role i is not drawn and so is counted: with 10 roles and i = 7 the text is "+3".
        int w = std::min(textSize(F[FONT_SMALL], W(role.name)) + px(8) + before, box.w - restW);
        if (line == lines && x > box.x && x + w + restW > right) {
            if (box.draws) txt(rest, {x, box.y, right, box.y + px(24)}, F[FONT_SMALL], C.textDim);
            break;
        }
        // On the last line the stricter check above has already ended the loop, so no line beyond
        // `lines` is started. The first chip of a line never wraps, as that would leave an empty
        // line.
        if (x > box.x && x + w > right) {
            box.lineEnds(box.y + px(24));
            x = box.x;
            box.y += px(30);
            line++;
        }
        if (box.draws) paintRoleChip(role, glyph, {x, box.y, x + w, box.y + px(24)}, x + before);
        x += w + px(6);
    }
    box.lineEnds(box.y + px(24));
    box.y += px(32);
}

void placeholders(InfoBox& box, const PersonFacts& p) {
    // Only the drawing walk asks for the profile, so measuring causes no requests.
    if (box.draws) {
        needProfile(p.uid, p.gid); // again after a lost connection
        shimmerBlock({box.x, box.y, box.x + px(90), box.y + px(12)}, 6 * g_dpi);
        shimmerBlock({box.x, box.y + px(22), box.x + box.w, box.y + px(34)}, 6 * g_dpi);
        shimmerBlock({box.x, box.y + px(42), box.x + box.w - px(60), box.y + px(54)}, 6 * g_dpi);
    }
    box.y += px(64);
}

void facts(InfoBox& box, const PersonFacts& p) {
    if (!p.bio.empty()) {
        box.label(L"About me");
        box.paragraph(W(p.bio));
    }
    const Member& member = memberOf(p.gid, p.uid);
    if (p.gid && !member.roles.empty()) {
        box.label(L"Roles");
        box.y += px(4);
        roleChips(box, p.gid, member.roles);
    }
    box.label(L"Member since");
    if (box.draws)
        txt(fmtDate(p.gid && member.joined ? member.joined : p.created), {box.x, box.y, box.x + box.w, box.y + px(20)},
            F[FONT_SMALL], C.text);
    box.y += px(22);
}

int walkInfo(const PersonFacts& p, int x, int y, int w, int room, bool draws) {
    InfoBox box{x + px(12), y + px(10), w - px(24), draws, y + room - px(8)};
    const std::wstring excuse = g_net.answers() ? W(profileOf(p.uid).refusal) : RECONNECTING;
    // Loaded facts come before the excuse, so a lost connection does not hide a profile that is
    // already here.
    if (p.uid == g_me.id || profileOf(p.uid).loaded) facts(box, p);
    else if (excuse.empty()) placeholders(box, p);
    else box.paragraph(excuse);
    // With y = 0 and a room of 200, bottom is 192. A walk that ends at 150 gives 158; one that
    // ends at 230, with its last fitting line at 180, gives 188.
    return (box.y <= box.bottom ? box.y : box.lastLineEnd) + px(8) - y;
}

} // namespace

int personInfoHeight(const PersonFacts& p, int w, int room) { return walkInfo(p, 0, 0, w, room, false); }

int paintPersonInfo(const PersonFacts& p, int x, int y, int w, int room) {
    const RECT box{x, y, x + w, y + personInfoHeight(p, w, room)};
    fillR(box, 12 * g_dpi, C.nav);
    // Cuts off what the walk draws below the last line that fits, which ends 8 above the box's
    // bottom.
    const Clip clip({x, y, box.right, box.bottom - px(8)});
    return walkInfo(p, x, y, w, room, true);
}
