#include "app/dialogs/dialogs.h"
#include "modals/backdrop.h"
#include "modals/pieces.h"
#include "modals/stack.h"
#include "plugins/maker/frame.h"
#include "plugins/plugins.h"
#include "settings/settings.h"
#include "ui/ui.h"

std::string g_lightboxRefetch;

namespace {

const int CARD_W = 460, PAD = 28, MARGIN = 12;
const float ENTRANCE_MS = 180;

typedef void (*DialogPainter)(DialogColumn&);
DialogPainter painterOf(Mo kind) {
    switch (kind) {
    case Mo::AddServer: return addServerDialog;
    case Mo::CreateChannel: return createChannelDialog;
    case Mo::Invite: return inviteDialog;
    case Mo::Confirm: return confirmDialog;
    case Mo::TwoFactor: return totpDialog;
    case Mo::RecoveryCodes: return recoveryCodesDialog;
    case Mo::VerifyServer: return verifyServerDialog;
    case Mo::Terms: return termsDialog;
    case Mo::Status: return statusDialog;
    case Mo::ShareScreen: return shareDialog;
    case Mo::Moderation: return moderationDialog;
    case Mo::Ad: return adDialog;
    case Mo::Update: return updateDialog;
    case Mo::Report: return reportDialog;
    default: return nullptr;
    }
}

// The background of a dialog that paints its own pages.
void pageGround(RECT r) {
    if (r.right - r.left < g_W) { // a card above the dimmed window
        blendRect({0, 0, g_W, g_H}, RGB(5, 6, 8), 150);
        hit({0, 0, g_W, g_H}, clickBesideModal);
        shadow(r, 18 * g_dpi, px(30), 150);
        fillR(r, 18 * g_dpi, C.panel);
        strokeR(r, 18 * g_dpi, C.border);
        hit(r);
    } else {
        fillRect(r, C.panel);
        hit(r); // keeps clicks from the screen below
    }
}

RECT centred(int w, int h) {
    int left = (g_W - w) / 2, top = (g_H - h) / 2;
    return {left, top, left + w, top + h};
}

// Paints the dialog if it has pages of its own instead of a card; false if it hasn't.
bool paintPages() {
    RECT window{0, 0, g_W, g_H};
    switch (g_mo.kind) {
    case Mo::Settings:
        pageGround(window);
        paintUserSettings(window);
        return true;
    case Mo::ServerSettings:
        pageGround(window);
        paintServerSettings(window);
        return true;
    case Mo::ChannelSettings: {
        RECT r = centred(std::min(g_W - px(80), px(940)), std::min(g_H - px(64), px(700)));
        pageGround(r);
        paintChannelSettings(r);
        return true;
    }
    case Mo::Profile: {
        SIZE size = fullProfileSize();
        RECT r = centred(size.cx, size.cy);
        pageGround(r);
        paintFullProfile(r);
        return true;
    }
    case Mo::PluginMaker: {
        RECT r = g_plFill ? window : centred(std::min(g_W - px(80), px(1440)), std::min(g_H - px(64), px(900)));
        pageGround(r);
        paintPluginMaker(r);
        return true;
    }
    case Mo::Image: imageViewer(window); return true;
    default: return false;
    }
}

int contentWidth(Mo kind) { return std::min(px(kind == Mo::Terms ? 720 : CARD_W), g_W - px(48)) - 2 * px(PAD); }

// Removes all that painters have registered (hit regions, tab stops, scroll areas) since the mark was made.
struct FrameMark {
    size_t regions = g_ctx->hits.size(), tabs = g_tab.size(), areas = g_scrollAreas.size();

    void takeBack() const {
        g_ctx->hits.resize(std::min(regions, g_ctx->hits.size()));
        g_tab.resize(std::min(tabs, g_tab.size()));
        g_scrollAreas.resize(std::min(areas, g_scrollAreas.size()));
    }
};

// Returns the height of the content, by painting it far outside the window.
int measureContent(DialogPainter paint, int w) {
    const int OUTSIDE = -30000;
    FrameMark mark;
    DialogColumn col{0, OUTSIDE, w};
    paint(col);
    mark.takeBack();
    return col.y - OUTSIDE;
}

// Paints the dimmed window and a card for content of this height. Returns the height that the content really took.
int paintCard(DialogPainter paint, int height) {
    float rest = g_reducedMotion ? 0 : 1 - std::min(1.0f, (ptick() - g_mo.opened) / ENTRANCE_MS); // from 1 to 0
    if (rest > 0) g_animating = true;
    blendRect({0, 0, g_W, g_H}, RGB(5, 6, 8), BYTE(150 * (1 - rest)));
    g_backdrop.region = int(g_ctx->hits.size());
    hit({0, 0, g_W, g_H}, clickBesideModal);

    int w = contentWidth(g_mo.kind);
    RECT card = centred(w + 2 * px(PAD), height + 2 * px(PAD));
    if (card.top < px(MARGIN)) { // taller than the window: it can be scrolled
        scrollArea({0, 0, g_W, g_H}, SCROLL_DIALOG, card.bottom - card.top + 2 * px(MARGIN) - g_H);
        OffsetRect(&card, 0, px(MARGIN) - card.top - int(g_scroll[SCROLL_DIALOG]));
    }
    OffsetRect(&card, 0, int(px(14) * rest * rest * rest));
    shadow(card, 18 * g_dpi, px(30), 150);
    fillR(card, 18 * g_dpi, C.panel);
    strokeR(card, 18 * g_dpi, C.border);
    hit(card);
    DialogColumn col{card.left + px(PAD), card.top + px(PAD), w};
    int top = col.y;
    paint(col);
    return col.y - top;
}

// Paints a card that is as high as its content was in the last frame. If that has changed, it is painted again in the
// same frame: otherwise buttons would stick out, and a click between them would close the dialog.
void paintFittingCard(DialogPainter paint) {
    static std::pair<Mo, unsigned> measured;
    static int height = 0;
    const std::pair open(g_mo.kind, g_mo.opened);
    if (std::exchange(measured, open) != open) height = measureContent(paint, contentWidth(g_mo.kind));
    FrameMark mark;
    int took = paintCard(paint, height);
    if (took == height) return;
    height = took;
    mark.takeBack();
    restoreBackdrop();
    paintCard(paint, height);
}

} // namespace

void paintModal() {
    if (!g_backdrop.shown) keepBackdrop(); // below a question the picture includes the dialog on hold
    const size_t first = g_mainCtx.hits.size();
    DialogPainter paint = paintPages() ? nullptr : painterOf(g_mo.kind);
    if (paint) paintFittingCard(paint);
    for (size_t i = first; i < g_mainCtx.hits.size(); i++) g_mainCtx.hits[i].click.owner = g_mo.id;
}
