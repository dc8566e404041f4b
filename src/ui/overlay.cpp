// Opens and closes popups, and passes keys on to them. Their painting and their mouse are in overlay_window.cpp.
#include "ui/overlay.h"

#include "base/text.h"
#include "ui/anim.h"
#include "ui/fields.h"
#include "ui/focus.h"
#include "ui/press.h"
#include "ui/toasts.h"
#include "ui/witness.h"
#include "ui/writing.h"

std::vector<Overlay*> g_overlays;
RECT g_pendingAnchor, g_closedAnchor;
unsigned g_closedAt = 0;
bool g_overlayDesktop = false;
RECT g_inlineTipRect;
std::wstring g_inlineTip;

// False also while it fades out.
static bool isOpen(const Overlay* o) { return std::find(g_overlays.begin(), g_overlays.end(), o) != g_overlays.end(); }

static void repaintOverlay(const Overlay* o) { InvalidateRect(o->hwnd, nullptr, FALSE); }

bool appActive() { return g_hwnd && GetForegroundWindow() == g_hwnd && IsWindowVisible(g_hwnd) && !IsIconic(g_hwnd); }

// ---- opening ----

static void forgetTooltip() {
    closeOverlays(OV_TIP);
    g_tipText.clear();
    KillTimer(g_hwnd, TIMER_TOOLTIP);
}

static void openWindow(Overlay* o) {
    DWORD extended = WS_EX_NOACTIVATE | WS_EX_LAYERED | WS_EX_TOOLWINDOW;
    if (o->kind & OV_TIP) extended |= WS_EX_TRANSPARENT;
    if (g_overlayDesktop) extended |= WS_EX_TOPMOST;
    HWND owner = g_overlayDesktop ? nullptr : g_hwnd;
    o->hwnd =
        CreateWindowExW(extended, L"QuorvelOverlay", L"", WS_POPUP, o->x, o->y, o->w, o->h, owner, nullptr, nullptr, o);
    SetLayeredWindowAttributes(o->hwnd, 0, g_reducedMotion ? 255 : 0, LWA_ALPHA); // from 0 stepIn() fades it in
    ShowWindow(o->hwnd, SW_SHOWNOACTIVATE);
}

Overlay* createOverlay(int kind, int x, int y, int w, int h, std::function<void(RECT)> paint) {
    if (kind & (OV_ANCHORED | OV_CALL)) forgetTooltip();
    Overlay* o = new Overlay;
    o->kind = kind;
    o->paint = std::move(paint);
    o->openedAt = preciseMs();
    o->x = x;
    o->y = y;
    o->w = w;
    o->h = h;
    o->fadeIn = g_reducedMotion; // 1: fully visible
    RECT anchor = std::exchange(g_pendingAnchor, {});
    if (kind & OV_ANCHORED) {
        o->anchor = anchor;
        o->slide = g_reducedMotion ? 0 : px(8);
    }
    g_overlays.push_back(o);
    openWindow(o);
    ovFrames(o->hwnd, true);
    return o;
}

RECT toScreen(RECT r) {
    POINT corner{};
    ClientToScreen(g_hwnd, &corner);
    OffsetRect(&r, corner.x, corner.y);
    return r;
}

RECT workArea(POINT p) {
    MONITORINFO screen{};
    screen.cbSize = sizeof screen;
    GetMonitorInfoW(MonitorFromPoint(p, MONITOR_DEFAULTTONEAREST), &screen);
    return screen.rcWork;
}

POINT cornerOf(const UiCtx& window) {
    POINT corner{};
    for (const Overlay* o : g_overlays)
        if (&o->ctx == &window) ScreenToClient(g_hwnd, &(corner = {o->x, o->y}));
    return corner;
}

void resizeOverlay(Overlay* o, int w, int h) {
    constexpr int MARGIN = 8; // physical pixels
    if (o->w == w && o->h == h) return;
    RECT work = workArea({o->x, o->y});
    if (o->y + h > work.bottom) o->y = std::max<int>(work.top, work.bottom - h - MARGIN);
    o->w = w;
    o->h = h;
    SetWindowPos(o->hwnd, nullptr, o->x, o->y, w, h, SWP_NOZORDER | SWP_NOACTIVATE);
    repaintOverlay(o);
}

// ---- closing ----

static int g_runningCallbacks = 0;
static std::vector<Overlay*> g_closedPopups; // their callbacks may still run

static void deleteClosed() {
    for (Overlay* o : std::exchange(g_closedPopups, {})) {
        if (o->backDC) DeleteDC(o->backDC);
        if (o->backBmp) DeleteObject(o->backBmp);
        delete o;
    }
}

OverlayUse::OverlayUse() { g_runningCallbacks++; }
OverlayUse::~OverlayUse() {
    if (!--g_runningCallbacks) deleteClosed();
}

void destroyOverlayNow(Overlay* o) {
    OverlayUse use;
    ovFrames(o->hwnd, false);
    SetWindowLongPtrW(o->hwnd, GWLP_USERDATA, 0); // later messages don't reach it
    DestroyWindow(o->hwnd);
    g_closedPopups.push_back(o);
}

void passMouseThrough(Overlay* o) {
    SetWindowLongPtrW(o->hwnd, GWL_EXSTYLE, GetWindowLongPtrW(o->hwnd, GWL_EXSTYLE) | WS_EX_TRANSPARENT);
}

// Gives the focus back to the text field that lost it by the click on a list's control or on the text box of a card.
static void backToText() {
    const int last = g_lastField;
    // Not to the message search, since the user may answer now, nor in the plugin maker, where keys may be for a block.
    const bool apart = last == FIELD_MESSAGE_SEARCH || (last >= FIELD_CONDITION && last <= FIELD_VARIABLE_NAME) ||
                       (last >= FIELD_OPERAND && last <= FIELD_CODE_FIND && last != FIELD_LIBRARY_SEARCH);
    if (last >= 0 && !apart && g_f[last].shown && GetFocus() == g_hwnd) SetFocus(g_f[last].hwnd);
}

void destroyOverlay(Overlay* o) {
    if (!isOpen(o)) return;
    std::erase(g_overlays, o);
    tellSoon();
    if (o->takesText) backToText();
    if (!IsRectEmpty(&o->anchor)) {
        const bool fromWithin = g_runningCallbacks > 0;   // by a row or a key
        g_closedAnchor = fromWithin ? RECT{} : o->anchor; // {}: the next click on its control opens it again
        g_closedAt = GetTickCount();
    }
    bool fades = !g_reducedMotion && o->kind & OV_ANCHORED && IsWindowVisible(o->hwnd);
    if (!fades || !qv_blends(o->hwnd)) return destroyOverlayNow(o); // an opaque fade would look like a delay
    o->closing = true;
    o->closedAt = preciseMs();
    if (GetCapture() == o->hwnd) ReleaseCapture();
    passMouseThrough(o);
    ovFrames(o->hwnd, true);
    repaintOverlay(o);
}

void closeOverlays(int kinds) {
    for (;;) {
        auto last = std::find_if(g_overlays.rbegin(), g_overlays.rend(), [=](Overlay* o) { return o->kind & kinds; });
        if (last == g_overlays.rend()) return;
        destroyOverlay(*last);
    }
}

bool toggleGuard(RECT anchor) {
    constexpr unsigned SAME_CLICK_MS = 400, LONG_CLICK_MS = 2000;
    clickOnce(); // a double click must not close it again
    for (Overlay* o : g_overlays) {
        if (!(o->kind & OV_ANCHORED) || !EqualRect(&o->anchor, &anchor)) continue;
        destroyOverlay(o);
        return true;
    }
    // The press of this click has closed it, as a press outside closes every popup. The button may have been held long.
    bool byPress = g_closedAt - g_pressedAt < SAME_CLICK_MS;
    bool sameClick = GetTickCount() - g_closedAt < (byPress ? LONG_CLICK_MS : SAME_CLICK_MS);
    if (sameClick && EqualRect(&g_closedAnchor, &anchor)) {
        g_closedAnchor = {};
        return true;
    }
    g_pendingAnchor = anchor;
    return false;
}

// ---- the row that is highlighted ----

bool mouseSelects(const Overlay* o) {
    const POINT &now = o->ctx.mouse, &then = o->keyedAt;
    return o->ctx.mouseInside && !g_hoverBlocked && (now.x != then.x || now.y != then.y);
}

// ---- keys, which the main window passes on because a popup never has the focus ----

static int g_closingKey = 0; // the key that has closed a popup: the character that it types is dropped

// Returns the popup that gets typed characters: one that takes text, or a menu, which ignores them.
static Overlay* takesLetters() {
    auto takes = [](Overlay* o) {
        return o->kind & OV_MENU || (o->onChar && (o->kind & OV_PICKER || (o->kind & OV_CARD && o->takesText)));
    };
    auto top = std::find_if(g_overlays.rbegin(), g_overlays.rend(), takes);
    return top == g_overlays.rend() ? nullptr : *top;
}

static bool pasteInto(const Overlay* o) {
    constexpr size_t LONGEST = 2000;
    const std::wstring text = o && o->onChar ? W(trim(copiedText())) : L"";
    for (wchar_t c : text.substr(0, LONGEST)) overlayChar(std::max(c, L' ')); // line ends become blanks
    return !text.empty(); // without text: the composer may paste a picture
}

bool overlayKey(unsigned vk) {
    g_closingKey = 0;
    if (isPaste(vk) && pasteInto(takesLetters())) return true;
    auto top = std::find_if(g_overlays.rbegin(), g_overlays.rend(), [](Overlay* o) { return o->kind & OV_ANCHORED; });
    if (top == g_overlays.rend()) return false;
    Overlay* o = *top;
    o->keyedAt = o->ctx.mouse;
    OverlayUse use;
    bool taken = true;
    if (vk == VK_ESCAPE) {
        destroyOverlay(o);
        backToText();
    } else if (auto onKey = o->onKey) {
        taken = onKey(vk);
    } else {
        taken = false;
    }
    // Only a card lets keys through that it doesn't handle, but not Tab and Enter while the user types into it.
    taken |= o->kind != OV_CARD || (o->takesText && (vk == VK_TAB || vk == VK_RETURN));
    if (isOpen(o)) repaintOverlay(o);
    else if (taken) g_closingKey = vk;
    return taken;
}

HWND overlayBox() {
    Overlay* o = takesLetters();
    return o && o->onChar ? o->hwnd : nullptr;
}

bool overlayChar(wchar_t ch) {
    if (std::exchange(g_closingKey, 0) == (int)ch) return true;
    Overlay* o = takesLetters();
    if (!o || !o->onChar) return o; // true for a menu: nobody else gets the character
    if (ch >= L' ') wroteByHand();
    OverlayUse use;
    auto onChar = o->onChar;
    onChar(ch);
    if (isOpen(o)) repaintOverlay(o);
    return true;
}
