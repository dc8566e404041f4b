#include "app/paint.h"

#include <cstdlib>

#include "app/dialogs/dialogs.h"
#include "app/shell.h"
#include "auth/screens.h"
#include "base/text.h"
#include "messages/call/ring.h"
#include "messages/call/room.h"
#include "messages/call/streamview.h"
#include "messages/composer/recorder.h"
#include "messages/view/chat.h"
#include "modals/backdrop.h"
#include "modals/stack.h"
#include "net/session.h"
#include "servers/home.h"
#include "servers/rail.h"
#include "servers/sidebar.h"
#include "store/records.h"
#include "store/screen.h"
#include "ui/crop.h"
#include "ui/drag.h"
#include "ui/ink.h"
#include "ui/ui.h"
#include "voice/calls.h"
#include "voice/share.h"

namespace {

const int RAIL_W = 84, COLUMN_W = 272, BANNER_H = 30;

// Moves the scroll offsets toward their targets: 63 % of the way in 85 ms.
void glideScroll() {
    float share = 1 - expf(g_frameDt / -85);
    for (int i = 0; i < SCROLL_COUNT; i++) {
        float left = g_scrollTo[i] - g_scroll[i];
        if (fabsf(left) < 0.5f || g_reducedMotion) {
            g_scroll[i] = g_scrollTo[i];
        } else {
            g_scroll[i] += left * share;
            g_animating = true;
        }
    }
}

int paintConnectionBanner() { // returns its height
    if (g_net.answers()) return 0;
    RECT strip{0, 0, g_W, px(BANNER_H)};
    fillRect(strip, soft(C.bg, AMBER, 0.18f));
    std::wstring text = W(g_net.statusText());
    if (text.empty()) text = L"Reconnecting to Quorvel...";
    txt(text, strip, F[FONT_LABEL], ink(AMBER), TEXT_CENTRE | DT_END_ELLIPSIS);
    return strip.bottom;
}

void paintLayout(int top) {
    paintRail(top);
    int x = px(RAIL_W);
    if (g_selGuild && guildOf(g_selGuild).locked) {
        if (g_myVoice) { // a call elsewhere goes on, so its controls stay visible
            paintSidebarFoot(x, top);
            x += px(COLUMN_W);
        }
        paintBanScreen({x, top, g_W, g_H}, g_selGuild);
        return;
    }
    if (!g_hideChannels || !showsMyVoiceRoom()) {
        paintSidebar(x, top);
        x += px(COLUMN_W);
    }
    RECT content{x, top, g_W, g_H};
    fillRect(content, C.panel);
    if (!g_selGuild && !g_selChan) paintFriends(content);
    else paintChat(content);
}

void paintScreen(bool covered) {
    if (g_scr != Scr::Main) {
        fillRect({0, 0, g_W, g_H}, C.bg);
        paintAuth();
        drawScrollbars(!covered);
        return;
    }
    int top = paintConnectionBanner();
    if (g_streamFs) paintStreamFullscreen({0, top, g_W, g_H});
    else paintLayout(top);
    for (auto& late : std::exchange(g_late, {})) late();
    drawScrollbars(!covered);
}

// Paints the dialog on hold under a question or the terms. It is visible, but none of its controls react.
void paintHeldDialog() {
    std::swap(g_mo, g_moStack.back()); // painters only know g_mo
    const size_t regions = g_mainCtx.hits.size();
    g_fieldsHidden = true;
    g_heldTexts = &g_mo.texts;
    paintModal();
    g_heldTexts = nullptr;
    g_fieldsHidden = g_crop.open;
    if (g_mainCtx.hits.size() > regions) g_mainCtx.hits.resize(regions);
    forgetDropLists();
    g_scrollAreas.clear();
    std::swap(g_mo, g_moStack.back());
}

void paintDialogs() {
    if (g_mo.kind == Mo::None) return;
    forgetDropLists();
    g_scrollAreas.clear();
    if (!g_backdrop.shown && !g_moStack.empty()) paintHeldDialog(); // the picture of the backdrop includes it
    paintModal();
    drawScrollbars(true);
}

} // namespace

// If QUOR_PROF is set, writes the average times of 40 frames to quorprof.txt, in ms: the screen, the dialogs, the rest.
static void profDump(double t0, double t1, double t2, double t3) {
    static const bool on = getenv("QUOR_PROF") != nullptr;
    static double app = 0, modal = 0, end = 0, longest = 0;
    static int frames = 0;
    if (!on) return;
    app += t1 - t0;
    modal += t2 - t1;
    end += t3 - t2;
    longest = std::max(longest, t3 - t0);
    if (++frames < 40) return;
    if (FILE* f = fopen("quorprof.txt", "ae")) {
        fprintf(f, "app %.2f modal %.2f end %.2f max %.2f (n=%d)\n", app / frames, modal / frames, end / frames,
                longest, frames);
        fclose(f);
    }
    app = modal = end = longest = 0;
    frames = 0;
}

void paintAll(HDC dc) {
    double t0 = preciseMs();
    g_paintAt = GetTickCount();
    g_dc = dc;
    Gdiplus::Graphics graphics(dc);
    graphics.SetSmoothingMode(Gdiplus::SmoothingModeAntiAlias);
    g_g = &graphics;
    g_ctx = &g_mainCtx;
    beginFrame();
    forgetDropLists();
    g_scrollAreas.clear();
    g_tab.clear();
    g_animating = false;
    g_backdrop.region = -1; // none
    glideScroll();
    for (EditSlot& slot : g_f) slot.placed = false;
    g_vrecShown = false;

    settle(true); // the last moment to open, close or change something; after the reset of g_animating, which it sets
    bool dialog = g_mo.kind != Mo::None, covered = dialog || g_crop.open;
    bool rings = g_ringCid && g_scr == Scr::Main; // then only its panel takes the mouse
    g_fieldsHidden = covered;
    g_fieldCover = rings ? FieldCover{ringPanel(), RING_SHADE, RING_SHADE_ALPHA} : FieldCover{};
    g_hoverBlocked = covered || rings;
    if (!dialog || !showBackdrop()) paintScreen(covered);

    g_fieldsHidden = g_crop.open;
    g_hoverBlocked = g_crop.open || rings;
    double t1 = preciseMs();
    paintDialogs();
    g_hoverBlocked = rings;
    if (g_crop.open) paintCropDialog();
    g_hoverBlocked = false;
    if (rings) paintRingPanel();

    double t2 = preciseMs();
    endFrame();
    graphics.Flush();
    g_g = nullptr;
    paintClosing(dc);
    profDump(t0, t1, t2, preciseMs());
}
