/*
 * Draws a person's popover profile card and opens it beside the control that was clicked.
 * openProfileCard() asks for the profile and creates the overlay; the overlay's paint callback
 * runs paintProfileCard(), which lays the parts out from top to bottom and returns the height they
 * need, and the popup is resized to that. Typed characters gather in the overlay's `search` text,
 * and Enter sends them as a direct message. Heights measured in one paint are kept for the next,
 * so a card can settle in two passes.
 */
#include "base/text.h"
#include "messages/composer/send.h"
#include "messages/view/chat.h"
#include "modals/stack.h"
#include "net/session.h"
#include "servers/actions.h"
#include "servers/badges.h"
#include "servers/cards.h"
#include "servers/navigation.h"
#include "servers/presence.h"
#include "servers/roles.h"
#include "store/caches.h"
#include "store/records.h"
#include "ui/ui.h"

const COLORREF BANNERS[BANNER_COUNT] = {RGB(0x3D, 0x8B, 0xFF), RGB(0x1F, 0xB6, 0xD6), RGB(0x8B, 0x6C, 0xFF),
                                        RGB(0x2F, 0xB6, 0x7C), RGB(0xF0, 0x8A, 0x2C), RGB(0xFF, 0x5D, 0x5D),
                                        RGB(0xE8, 0x5D, 0xA8), RGB(0x16, 0xA6, 0xB6), RGB(0xF6, 0xC5, 0x44),
                                        RGB(0x5B, 0x64, 0x70), RGB(0x5B, 0x5F, 0xE0), RGB(0x8F, 0xC9, 0x3A)};

// A picture wins over a plain colour, and a plain colour over the preset. A negative colour means
// none was chosen, as 0 is a real one (black). The preset is clamped because it indexes BANNERS.
void drawBanner(long long uid, RECT r, int preset) {
    bool me = uid == g_me.id;
    const User& user = userOf(uid);
    int colour = me ? g_me.bcol : user.bcol, w = r.right - r.left, h = r.bottom - r.top;
    Gdiplus::Bitmap* picture = imageFor(me ? g_me.bimg : user.bimg);
    if (!picture || !picture->GetWidth() || !picture->GetHeight()) {
        fillRect(r, colour >= 0 ? fromRgb(colour) : BANNERS[std::clamp(preset, 0, BANNER_COUNT - 1)]);
        return;
    }
    animFrame(picture);
    // The larger ratio makes the picture cover the whole rectangle. On 300 x 76, a 600 x 200
    // picture gets max(0.5, 0.38) = 0.5, so it is drawn 300 x 100 from 12 pixels above the top,
    // and the clip cuts off the rest.
    float pw = float(picture->GetWidth()), ph = float(picture->GetHeight()), scale = std::max(w / pw, h / ph);
    Clip clip(r);
    g_g->DrawImage(picture,
                   Gdiplus::RectF(r.left + (w - pw * scale) / 2, r.top + (h - ph * scale) / 2, pw * scale, ph * scale));
}

// Covers both top corners with the card's ground, one pixel row at a time, so it has to run after
// the banner is drawn. With a radius of 11 the top row loses 8 pixels on each side and the last
// row none.
void roundBanner(int w) {
    float radius = 11 * g_dpi;
    for (int y = 0; y < radius; y++) {
        float rise = radius - float(y) - 0.5f;
        int in = int(radius - std::sqrt(radius * radius - rise * rise) + 0.5f);
        fillRect({0, y, in, y + 1}, C.raised);
        fillRect({w - in, y, w, y + 1}, C.raised);
    }
}

namespace {

const size_t MESSAGE_LIMIT = 2000;

// What the card shows of a person, from my account or from record and profile.
struct Person {
    std::string name, custom, bio, pronouns;
    int banner = 0;
    long long created = 0;
};
// The name of someone else falls back to the profile when the user record has none; bio, pronouns,
// banner and date come from the profile alone.
Person personOf(long long uid) {
    if (uid == g_me.id) return {g_me.name, g_me.custom, g_me.bio, g_me.pronouns, g_me.banner, g_me.created};
    const User& user = userOf(uid);
    const Profile& p = profileOf(uid);
    return {user.name.empty() ? p.name : user.name, user.custom, p.bio, p.pronouns, p.banner, p.created};
}

void paintHead(long long uid, long long gid, const Person& p, int w, Overlay* ov) {
    drawBanner(uid, {0, 0, w, px(76)}, p.banner);
    roundBanner(w);
    int x = w - px(38), y = px(10), side = px(28);
    RECT full{x, y, x + side, y + side};
    fillCircle(x + side / 2.0f, y + side / 2.0f, 14 * g_dpi, BLACK, BYTE(90 + 60 * hovT(full)));
    icon(Ic::Maximize2, x + 7 * g_dpi, y + 7 * g_dpi, 14 * g_dpi, WHITE);
    tipNow(full, L"Full profile");
    hit(full, [=] {
        destroyOverlay(ov);
        openFullProfile(uid, gid);
    });
    fillCircle(px(14) + 34 * g_dpi, px(42) + 34 * g_dpi, 39 * g_dpi, C.raised);
    avatar(px(14), px(42), px(68), uid, wname(uid), ustatus(uid), C.raised);
}

// Returns the width, by which paintName() moves on. paintName() works out the same width
// beforehand to shorten the name, so the 30 has to change in both places.
int ownerTag(int x, int y) {
    int w = textSize(F[FONT_CHIP], L"Owner") + px(30);
    RECT tag{x, y + px(3), x + w, y + px(23)};
    fillR(tag, 6 * g_dpi, soft(C.raised, GOLD, 0.16f));
    icon(Ic::Crown, x + 5 * g_dpi, tag.top + 3 * g_dpi, 14 * g_dpi, GOLD);
    txt(L"Owner", {x + px(23), tag.top, tag.right - px(2), tag.bottom}, F[FONT_CHIP], GOLD);
    return w;
}

void paintName(long long uid, long long gid, int x, int y, int w) {
    const Guild& g = guildOf(gid);
    bool owner = gid && g.owner == uid && g.crown;
    int tagW = owner ? textSize(F[FONT_CHIP], L"Owner") + px(30) : 0;
    std::wstring name = wname(uid);
    // The name gives way to what follows it: the tag, and 40 for gaps of 8 and 6 and a role icon
    // of 20. In a width of 272 with a tag of 70 it gets at most 162.
    int nameW = std::min(textSize(F[FONT_NAME], name), w - tagW - px(40));
    txt(name, {x, y, x + px(4) + nameW, y + px(26)}, F[FONT_NAME], nameColor(gid, uid, C.text));
    x += nameW + px(8);
    if (owner) x += ownerTag(x, y) + px(6);
    long long rid = iconRoleOf(gid, uid);
    if (!rid) return;
    int roleW = drawRoleIcon(gid, uid, x, y + px(3), px(20));
    RECT zone{x, y + px(2), x + roleW, y + px(24)};
    hit(zone);
    tipNow(zone, W(roleOf(rid).name));
}

int paintHandle(long long uid, const Person& p, int x, int y, int w) {
    std::wstring line = L"@" + W(p.name) + (p.pronouns.empty() ? L"" : L"  \u2022  " + W(p.pronouns));
    int lineW = std::min(textSize(F[FONT_SMALL], line), w - px(80));
    txt(line, {x, y, x + px(2) + lineW, y + px(20)}, F[FONT_SMALL], C.textMuted);
    drawUserBadges(uid, x + lineW + px(8), y, px(20));
    y += px(20);
    if (p.custom.empty()) return y;
    y += px(6);
    std::wstring custom = W(p.custom);
    int h = measureTextH(custom, F[FONT_SMALL], std::max(w, 10));
    txt(custom, {x, y, x + w, y + h + px(2)}, F[FONT_SMALL], C.textDim, DT_WORDBREAK);
    return y + h;
}

// ---- the box: about me, roles, member since ----

struct InfoBox {
    // `y` is a cursor: the parts paint at it and move it down, and paintProfileCard() derives the
    // box's height from where it ends.
    int x, y, w;
    void label(const wchar_t* text) {
        txt(text, {x, y, x + w, y + px(17)}, F[FONT_SECTION], C.textMuted);
        y += px(18);
    }
};

// Takes the list by value because it filters and sorts it. Roles missing from g_roles go first, as
// the steps below look each one up; roles of equal position keep their order.
void paintRoleChips(InfoBox& box, long long gid, std::vector<long long> roles) {
    std::erase_if(roles, [](long long rid) { return !g_roles.count(rid); });
    std::stable_sort(roles.begin(), roles.end(),
                     [](long long a, long long b) { return roleOf(a).pos > roleOf(b).pos; });
    bool glyphs = guildOf(gid).boosted;
    int x = box.x;
    for (long long rid : roles) {
        const Role& role = roleOf(rid);
        std::wstring name = W(role.name);
        bool glyph = glyphs && role.icon > 0 && role.icon < ROLE_ICON_COUNT;
        int before = px(22) + (glyph ? px(18) : 0), w = std::min(textSize(F[FONT_SMALL], name) + px(8) + before, box.w);
        // The first chip of a row never wraps, so one as wide as the box leaves no empty row above
        // it.
        if (x > box.x && x + w > box.x + box.w) {
            x = box.x;
            box.y += px(30);
        }
        RECT chip{x, box.y, x + w, box.y + px(24)};
        COLORREF colour = role.color ? fromRgb(int(role.color)) : C.textMuted;
        fillR(chip, 6 * g_dpi, C.raised);
        strokeR(chip, 6 * g_dpi, C.alt);
        fillCircle(x + 12 * g_dpi, box.y + 12 * g_dpi, 4.5f * g_dpi, colour);
        if (glyph) icon(ROLE_ICONS[role.icon], float(x + px(21)), box.y + 5 * g_dpi, 14 * g_dpi, colour);
        txt(name, {x + before, chip.top, chip.right - px(4), chip.bottom}, F[FONT_SMALL], C.textDim);
        x += w + px(6);
    }
    box.y += px(32);
}

// Marks the user as asked, so that paintInfo(), which runs again with each repaint, doesn't repeat
// the request while the answer is awaited.
void askProfile(long long uid, long long gid) {
    g_dmProfileAsked.insert(uid);
    g_net.send(Pkt("profile_get").s("uid", uid).s("gid", gid));
}

void paintInfo(InfoBox& box, long long uid, long long gid, const Person& p) {
    if (uid != g_me.id && !profileOf(uid).loaded) {
        if (!g_dmProfileAsked.count(uid)) askProfile(uid, gid); // the connection was lost under the open card
        shimmerBlock({box.x, box.y, box.x + px(90), box.y + px(12)}, 6 * g_dpi);
        shimmerBlock({box.x, box.y + px(22), box.x + box.w, box.y + px(34)}, 6 * g_dpi);
        shimmerBlock({box.x, box.y + px(42), box.x + box.w - px(60), box.y + px(54)}, 6 * g_dpi);
        box.y += px(64);
        return;
    }
    if (!p.bio.empty()) {
        box.label(L"About me");
        std::wstring bio = W(p.bio);
        int h = measureTextH(bio, F[FONT_SMALL], std::max(box.w, 10));
        txt(bio, {box.x, box.y, box.x + box.w, box.y + h + px(2)}, F[FONT_SMALL], C.text, DT_WORDBREAK);
        box.y += h + px(8);
    }
    const Member& member = memberOf(gid, uid);
    if (gid && !member.roles.empty()) {
        box.label(L"Roles");
        box.y += px(4);
        paintRoleChips(box, gid, member.roles);
    }
    box.label(L"Member since");
    txt(fmtDate(gid && member.joined ? member.joined : p.created), {box.x, box.y, box.x + box.w, box.y + px(20)},
        F[FONT_SMALL], C.text);
    box.y += px(22);
}

// ---- the message box ----

void sendFromCard(long long uid, Overlay* ov) {
    std::string text = trim(U(ov->search));
    if (text.empty() || !onlineOrToast()) return; // what was typed stays
    destroyOverlay(ov);
    // An existing conversation is opened and gets the text at once. Without one, the text is put
    // in g_pendingDm before openDm() runs; a second text for the same user replaces the first
    // there.
    if (long long cid = conversationWith(uid)) {
        g_selGuild = 0;
        selectChannel(cid);
        sendMessageText(cid, text);
        return;
    }
    g_pendingDm[uid] = text;
    openDm(uid, false);
}

// Backspace (8), Enter (13) and Escape (27) are below 32 themselves, so they are tested before the
// last branch, which drops control characters. Escape ends the typing but leaves the draft.
void typeIntoCard(long long uid, Overlay* ov, wchar_t c) {
    if (c == VK_BACK) {
        if (!ov->search.empty()) ov->search.pop_back();
    } else if (c == L'\r' || c == L'\n') {
        sendFromCard(uid, ov);
    } else if (c == VK_ESCAPE) {
        ov->takesText = false;
    } else if (c >= 32 && ov->search.size() < MESSAGE_LIMIT) {
        ov->search += c;
    }
}

void focusCardBox(Overlay* ov) {
    ov->takesText = true;
    SetFocus(g_hwnd); // from there the characters come to the card
    InvalidateRect(ov->hwnd, nullptr, FALSE);
}

void paintMessageBox(RECT r, long long uid, const Person& p, Overlay* ov) {
    fillR(r, 10 * g_dpi, mix(C.nav, C.panel, 0.4f * hovT(r)));
    strokeR(r, 10 * g_dpi, ov->takesText ? C.accent : C.border);
    hit(r, [ov] { focusCardBox(ov); });
    RECT area{r.left + px(12), r.top, r.right - px(12), r.bottom};
    std::wstring shown = ov->search;
    if (shown.empty()) {
        RECT hint{area.left + px(4), area.top, area.right, area.bottom}; // beside the caret
        txt(L"Message @" + (p.name.empty() ? wname(uid) : W(p.name)), hint, F[FONT_SMALL], C.textMuted);
    } else {
        // The end stays in view: the first character that still fits, found by halving.
        int room = area.right - area.left - px(8);
        // `high` starts at the last character, so at least one stays. Of 10 characters with the
        // last 4 fitting, the middles 4, 7, 6 and 5 narrow the range down to 6, and characters 6
        // to 9 are shown.
        size_t low = 0, high = shown.size() - 1;
        while (low < high) {
            size_t middle = (low + high) / 2;
            if (textSize(F[FONT_SMALL], shown.substr(middle)) > room) low = middle + 1;
            else high = middle;
        }
        shown = shown.substr(low);
        txt(shown, area, F[FONT_SMALL], C.text, DT_VCENTER | DT_SINGLELINE);
    }
    if (ov->takesText) searchCaret(area, shown);
}

std::map<long long, int> g_infoHeights; // of the box, by user: a later card has the right size at once

} // namespace

int paintProfileCard(long long uid, long long gid, RECT rc, Overlay* ov) {
    Person p = personOf(uid);
    int x = px(14), w = rc.right - px(28);
    paintHead(uid, gid, p, rc.right, ov);
    strokeR(rc, 11 * g_dpi, C.border);
    paintName(uid, gid, x, px(120), w);
    int y = paintHandle(uid, p, x, px(150), w) + px(10);

    // Starts at 0 for a user not seen before. The background must go under the text, yet its
    // height is known only after the text is laid out, so the height of the last paint is used.
    int& measured = g_infoHeights[uid];
    fillR({x, y, x + w, y + std::max(px(40), measured)}, 12 * g_dpi, C.nav);
    InfoBox box{x + px(12), y + px(10), w - px(24)};
    paintInfo(box, uid, gid, p);
    int h = box.y + px(8) - y;
    // While a profile loads, the height is 10 + 64 + 8 = 82: the first paint fills 40, stores 82
    // and asks for another, which then agrees. The tolerance keeps a difference of one pixel from
    // causing repaints.
    if (std::abs(h - measured) > 1) {
        measured = h;
        InvalidateRect(ov->hwnd, nullptr, FALSE);
    }
    y += h + px(10);

    RECT action{x, y, x + w, y + px(36)};
    if (uid == g_me.id)
        button(
            action, L"Edit profile", BtnKind::Neutral,
            [ov] {
                destroyOverlay(ov);
                openOwnProfile();
            },
            Ic::Pencil);
    else if (g_users.count(uid) || profileOf(uid).loaded) paintMessageBox(action, uid, p, ov);
    else return y + px(14);
    return action.bottom + px(14);
}

void openProfileCard(long long uid, long long gid, RECT anchor) {
    if (toggleGuard(anchor)) return;
    closeOverlays(OV_ANCHORED);
    if (uid != g_me.id) askProfile(uid, gid);

    int w = px(300), h = px(400), gap = 8, margin = 4;
    RECT work = workArea({anchor.left, anchor.top});
    // Right of the anchor if the card fits, else left of it. With an anchor from 1660 to 1700 and
    // a work area ending at 1920, 1700 + 300 + 8 is too far, so x is 1660 - 308 = 1352.
    int x = anchor.right + w + gap <= work.right ? anchor.right + gap : anchor.left - w - gap;
    // The inner std::max keeps the upper bound from falling below the lower one on a small work
    // area; std::clamp is undefined for such bounds.
    x = std::clamp<int>(x, work.left + margin, std::max<int>(work.left + margin, work.right - w - margin));
    int y = std::clamp<int>(anchor.top, work.top + margin, std::max<int>(work.top + margin, work.bottom - h - margin));

    // The paint callback needs the overlay, which is known only once createOverlay() returns. Both
    // share this pointer, and the callback paints nothing while it is null.
    auto self = std::make_shared<Overlay*>(nullptr);
    Overlay* ov = createOverlay(OV_CARD, x, y, w, h, [=](RECT rc) {
        if (!*self) return;
        int needed = paintProfileCard(uid, gid, rc, *self);
        if (std::abs(needed - int(rc.bottom)) > 2) resizeOverlay(*self, rc.right, needed);
    });
    *self = ov;
    if (!ov) return;
    ov->ownerId = uid;
    ov->ownerId2 = gid;
    ov->onChar = [uid, ov](wchar_t c) { typeIntoCard(uid, ov, c); };
}
