#include "people/card.h"

#include "base/text.h"
#include "messages/composer/attached.h"
#include "messages/composer/drafts.h"
#include "messages/composer/send.h"
#include "messages/navigation.h"
#include "modals/actions.h"
#include "people/person.h"
#include "people/presence.h"
#include "store/caches.h"
#include "store/people.h"
#include "store/records.h"
#include "ui/control.h"
#include "ui/ui.h"

const COLORREF BANNERS[BANNER_COUNT] = {RGB(0x3D, 0x8B, 0xFF), RGB(0x1F, 0xB6, 0xD6), RGB(0x8B, 0x6C, 0xFF),
                                        RGB(0x2F, 0xB6, 0x7C), RGB(0xF0, 0x8A, 0x2C), RGB(0xFF, 0x5D, 0x5D),
                                        RGB(0xE8, 0x5D, 0xA8), RGB(0x16, 0xA6, 0xB6), RGB(0xF6, 0xC5, 0x44),
                                        RGB(0x5B, 0x64, 0x70), RGB(0x5B, 0x5F, 0xE0), RGB(0x8F, 0xC9, 0x3A)};

void drawBanner(long long uid, RECT r, int preset, float radius) {
    bool me = uid == g_me.id;
    const User& user = userOf(uid);
    int own = me ? g_me.bcol : user.bcol, w = r.right - r.left, h = r.bottom - r.top;
    Gdiplus::Bitmap* picture = imageFor(me ? g_me.bimg : user.bimg, true);
    RECT shape{r.left, r.top, r.right, r.bottom + int(2 * radius)}; // only the upper corners are visible
    Clip clip(r);
    if (!picture || !picture->GetWidth() || !picture->GetHeight()) {
        COLORREF colour = own >= 0 ? fromRgb(own) : BANNERS[std::clamp(preset, 0, BANNER_COUNT - 1)];
        return radius > 0 ? fillR(shape, radius, colour) : fillRect(r, colour);
    }
    animFrame(picture);
    float pw = float(picture->GetWidth()), ph = float(picture->GetHeight()), scale = std::max(w / pw, h / ph);
    auto before = g_g->Save();
    if (radius > 0) {
        Gdiplus::GraphicsPath outline;
        roundPath(outline, r.left, r.top, w, shape.bottom - shape.top, radius);
        g_g->SetClip(&outline);
    }
    g_g->DrawImage(picture,
                   Gdiplus::RectF(r.left + (w - pw * scale) / 2, r.top + (h - ph * scale) / 2, pw * scale, ph * scale));
    g_g->Restore(before);
}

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

const int MESSAGE_LIMIT = 2000;

void paintHead(long long uid, long long gid, const PersonFacts& p, int w, Overlay* ov) {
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

// ---- the message box ----

void sendFromCard(long long uid, Overlay* ov) {
    std::string text = trim(U(lookUp(g_cardTexts, uid)));
    if (text.empty()) return;
    destroyOverlay(ov);
    g_cardTexts.erase(uid);
    openDm(uid, false);
    sendMessageText(conversationFor(uid), text);
}

// The text is kept when the card closes, for example because of a call or a turn of the wheel.
void typeIntoCard(long long uid, Overlay* ov, wchar_t c) {
    // If the profile has just said that the account is deleted, drops the text: it isn't for the composer either.
    if (!accountExists(uid)) return;
    if (c == L'\r' || c == L'\n') {
        if (!held(VK_SHIFT)) sendFromCard(uid, ov); // with Shift the user means a new line, and hasn't finished
    } else if (c == VK_ESCAPE) {
        ov->takesText = false;
    } else {
        writeInBox(ov->hwnd, g_cardTexts[uid], WM_CHAR, c, MESSAGE_LIMIT);
    }
}

void focusCardBox(Overlay* ov) {
    ov->takesText = true;
    SetFocus(g_hwnd); // which passes the characters on to the card
    InvalidateRect(ov->hwnd, nullptr, FALSE);
}

void takeKeys(Overlay* ov) {
    if (ov->ownerId != g_me.id && accountExists(ov->ownerId)) focusCardBox(ov);
}

void paintMessageBox(RECT r, long long uid, const PersonFacts& p, Overlay* ov) {
    fillR(r, 10 * g_dpi, mix(C.nav, C.panel, 0.4f * hovT(r)));
    strokeR(r, 10 * g_dpi, ov->takesText ? C.accent : C.border);
    RECT area{r.left + px(12), r.top, r.right - px(12), r.bottom};
    const std::wstring typed = lookUp(g_cardTexts, uid);
    if (typed.empty()) {
        RECT hint{area.left + px(4), area.top, area.right, area.bottom}; // beside the caret
        txt(L"Message @" + (p.name.empty() ? wname(uid) : W(p.name)), hint, F[FONT_SMALL], C.textMuted);
    }
    drawInBox(ov->hwnd, typed, area, ov->takesText);
}

// Returns the height that it needs.
int paintProfileCard(long long uid, long long gid, RECT rc, Overlay* ov) {
    PersonFacts p = personFacts(uid, gid);
    int x = px(14), w = rc.right - px(28);
    const bool writable = uid != g_me.id && accountExists(uid);
    // A click anywhere on the card selects the message box: it moves when the profile arrives, and after a click beside
    // it the composer would get the text.
    if (writable) hit(rc, [ov] { focusCardBox(ov); });
    paintHead(uid, gid, p, rc.right, ov);
    int y = px(120);
    y += paintPersonName(p, x, y, w) + px(10);
    const RECT work = workArea({ov->x, ov->y});
    const int end = work.bottom - work.top - px(10 + 36 + 14 + 8); // keeps the message box on the screen
    y += paintPersonInfo(p, x, y, w, end - y) + px(10);

    RECT action{x, y, x + w, y + px(36)};
    if (uid == g_me.id)
        button(
            action, L"Edit profile", BtnKind::Neutral,
            [ov] {
                destroyOverlay(ov);
                openOwnProfile();
            },
            Ic::Pencil);
    else if (writable) paintMessageBox(action, uid, p, ov);
    else return y + px(14);
    return action.bottom + px(14);
}

} // namespace

void openProfileCard(long long uid, long long gid, RECT anchor) {
    // The card gets the keyboard, so that the first words to this person are not posted in the channel. But a user who
    // has begun a message there goes on writing it.
    const bool writesThere = hasBegunText();
    static long long shown = 0;             // whose card has opened last
    if (std::exchange(shown, uid) != uid) { // this person may have moved to the place of the last one
        closeOverlays(OV_ANCHORED);
        g_closedAnchor = {};
    }
    if (toggleGuard(anchor)) return;
    closeOverlays(OV_ANCHORED);
    if (uid != g_me.id) askProfile(uid, gid);

    int w = px(300), h = px(400), gap = 8, margin = 4;
    RECT work = workArea({anchor.left, anchor.top});
    int x = anchor.right + w + gap <= work.right ? anchor.right + gap : anchor.left - w - gap;
    x = std::clamp<int>(x, work.left + margin, std::max<int>(work.left + margin, work.right - w - margin));
    int y = std::clamp<int>(anchor.top, work.top + margin, std::max<int>(work.top + margin, work.bottom - h - margin));

    auto self = std::make_shared<Overlay*>(nullptr);
    Overlay* ov = createOverlay(OV_CARD, x, y, w, h, [=](RECT rc) {
        if (!*self) return; // the popup is only being created
        int needed = paintProfileCard(uid, gid, rc, *self);
        if (std::abs(needed - int(rc.bottom)) > 2) resizeOverlay(*self, rc.right, needed); // not for a pixel or two
    });
    *self = ov;
    if (!ov) return;
    ov->ownerId = uid;
    ov->ownerId2 = gid;
    ov->onChar = [uid, ov](wchar_t c) { typeIntoCard(uid, ov, c); };
    ov->onKey = [uid, ov](unsigned vk) {
        return ov->takesText && writeInBox(ov->hwnd, g_cardTexts[uid], WM_KEYDOWN, vk, MESSAGE_LIMIT);
    };
    if (!writesThere) takeKeys(ov);
}

void cardFollowsSending() {
    constexpr double OVERLAP_MS = 500;
    for (Overlay* o : g_overlays) {
        const bool isPerson = o->kind & OV_CARD && o->onChar;
        // The same Enter would send a text that is in the box already.
        if (isPerson && preciseMs() - o->openedAt < OVERLAP_MS && lookUp(g_cardTexts, o->ownerId).empty()) takeKeys(o);
    }
}
