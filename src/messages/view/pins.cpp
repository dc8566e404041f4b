#include "messages/view/pins.h"

#include "base/text.h"
#include "messages/view/found.h"
#include "net/session.h"
#include "ui/ink.h"
#include "ui/ui.h"

long long g_pinsCid = 0;
bool g_pinsLoaded = false;
std::vector<Msg> g_pins;
std::wstring g_pinsRefusal;

static const int WIDTH = 340, OPENED = 230, LOWEST = 140, HIGHEST = 460;
static const int HEAD = 42;

static std::wstring titleOf(long long cid) {
    const Channel& c = channelOf(cid);
    if (!g_channels.count(cid)) return L"Pinned in ";
    return L"Pinned in " + isolated(c.kind == CH_DM ? wname(c.peer) : L"#" + W(c.name));
}

static void paintHead(long long cid, int w) {
    icon(Ic::Pin, 16 * g_dpi, 14 * g_dpi, 16 * g_dpi, C.textDim);
    txt(titleOf(cid), {px(40), px(6), w - px(50), px(38)}, F[FONT_BODY_STRONG], C.text);
    if (g_pinsLoaded)
        txt(std::to_wstring(g_pins.size()), {w - px(60), px(6), w - px(16), px(38)}, F[FONT_SMALL], C.textMuted,
            TEXT_RIGHT);
}

static void paintLoading(int w) {
    for (int i = 0; i < 3; i++) {
        int y = px(HEAD + 18 + i * 70);
        shimmerBlock({px(16), y, px(136), y + px(12)}, 6 * g_dpi);
        shimmerBlock({px(16), y + px(22), w - px(44), y + px(34)}, 6 * g_dpi);
    }
}

static void paintEmpty(int w) {
    int y = px(HEAD);
    icon(Ic::Pin, w / 2.0f - 18 * g_dpi, y + 48 * g_dpi, 36 * g_dpi, C.textMuted);
    txt(L"No pinned messages yet", {0, y + px(98), w, y + px(124)}, F[FONT_HEADING], C.text, TEXT_CENTRE);
    txt(L"Pin important messages from the message menu.", {0, y + px(126), w, y + px(146)}, F[FONT_SMALL], C.textMuted,
        TEXT_CENTRE);
}

static void paintPins(Overlay* ov, RECT rc, long long cid) {
    paintHead(cid, rc.right);
    if (!g_pinsLoaded) return paintLoading(rc.right);
    if (!g_pinsRefusal.empty())
        return txt(g_pinsRefusal, {px(16), px(HEAD + 10), rc.right - px(16), rc.bottom}, F[FONT_SMALL], C.textDim,
                   DT_WORDBREAK);
    if (g_pins.empty()) return paintEmpty(rc.right);
    FoundList list{cid};
    list.hover = mix(C.nav, navHovered(), C.light ? 1 : 0.6f);
    int height = px(HEAD + 4) + paintFound(ov, {0, px(HEAD), rc.right, rc.bottom - px(4)}, g_pins, list);
    height = std::clamp(height, px(LOWEST), px(HIGHEST));
    if (std::abs(height - int(rc.bottom)) > 2) resizeOverlay(ov, rc.right, height);
}

void openPins(long long cid, RECT button) {
    POINT corner{button.left, button.top};
    ClientToScreen(g_hwnd, &corner);
    OffsetRect(&button, corner.x - button.left, corner.y - button.top); // now in screen coordinates
    if (toggleGuard(button)) return;
    closeOverlays(OV_ANCHORED);

    g_pinsCid = cid;
    g_pinsLoaded = false;
    g_pins.clear();
    g_pinsRefusal.clear();
    if (cid > 0) g_net.send(Pkt("pins_get").s("cid", cid)); // for a new conversation, resumePanels() asks later

    int x = button.right + px(150) - px(WIDTH), y = button.bottom + px(8);
    x = std::max<int>(x, workArea({x, y}).left + 4);
    auto self = std::make_shared<Overlay*>(nullptr); // null until createOverlay() has returned
    *self = createOverlay(OV_CARD, x, y, px(WIDTH), px(OPENED), [self](RECT rc) {
        if (*self) paintPins(*self, rc, g_pinsCid);
    });
}
