// Mouse and keys of the main window. The mouse acts on the regions that the last frame registered; keys arrive here
// only while no text field has the focus.
#include "app/roof.h"
#include "app/shell.h"
#include "messages/view/select.h"
#include "modals/backdrop.h"
#include "modals/stack.h"
#include "plugins/canvas/state.h"
#include "plugins/plugins.h"
#include "servers/navigation.h"
#include "settings/gamemode.h"
#include "settings/shortcuts.h"
#include "store/prefs.h"
#include "store/screen.h"
#include "ui/drag.h"
#include "ui/focus.h"
#include "ui/ui.h"
#include "voice/calls.h"
#include "voice/ring.h"
#include "voice/share.h"

// The region at a point, -1 for none; while a popup paints, g_ctx is the popup's.
static int hitAt(POINT p) {
    UiCtx* before = std::exchange(g_ctx, &g_mainCtx);
    int i = hitIndexAt(p);
    g_ctx = before;
    return i;
}

// By value: many callbacks replace the regions, and with them what holds the callback.
template <class... Args>
static void run(std::function<void(Args...)> action, Args... args) {
    if (action) action(args...);
}

// ---- mouse ----

static void moveOverStream(POINT p) {
    if (!g_streamFs || (p.x == g_fsLastMouse.x && p.y == g_fsLastMouse.y)) return;
    g_fsLastMouse = p;
    unsigned now = GetTickCount();
    bool hidden = now - g_fsMoveAt >= STREAM_CONTROLS_MS;
    g_fsMoveAt = now;
    if (!hidden) return;
    startAnim();
    repaint();
    SetCursor(LoadCursorW(nullptr, IDC_ARROW));
}

static void mouseMove(HWND wnd, POINT p) {
    UiCtx& ctx = g_mainCtx;
    bool otherZone = crossesZone(ctx, p);
    ctx.mouse = p;
    g_lastInputAt = preciseMs();
    moveOverStream(p);
    if (!ctx.mouseInside) {
        ctx.mouseInside = true;
        TRACKMOUSEEVENT leave{sizeof leave, TME_LEAVE, wnd, 0};
        TrackMouseEvent(&leave);
    }
    if (ctx.mouseDown && ctx.drag) {
        run(ctx.drag, (int)p.x, (int)p.y);
        repaint();
    }
    if (int i = hitAt(p); i != ctx.hover || otherZone) {
        ctx.hover = i;
        repaint();
    }
}

static void mouseLeave() {
    g_mainCtx.mouseInside = false;
    g_mainCtx.mouse = {-1, -1};
    g_mainCtx.hover = -2;
    repaint();
}

// Where the region under the press lay. Frames come before the release, and each numbers the regions anew: one more
// row behind a dialog must not cost the click. The number still counts, for a button that slides in.
static RECT g_pressedPlace;

// When one of these has changed since the last press, by its click or by an answer, something else lies there now.
static auto whatShows() {
    return std::tuple(g_scr, g_selGuild, g_selChan, g_voiceChat, g_myVoice, g_ringCid, g_mo.kind, g_mo.opened,
                      g_plResets);
}

static void press(HWND wnd, POINT p) {
    static auto before = whatShows();
    if (whatShows() != before) clickOnce();
    if (!pressCounts(wnd, p)) return;
    before = whatShows();
    closeOverlays(OV_ANCHORED);
    UiCtx& ctx = g_mainCtx;
    ctx.mouseDown = true;
    SetCapture(wnd);
    ctx.pressed = hitAt(p);
    g_dragSession++;
    const Hit* pressed = ctx.pressed < 0 ? nullptr : &ctx.hits[ctx.pressed];
    g_pressedPlace = pressed && pressed->click ? pressed->rect : RECT{};
    ctx.drag = pressed ? pressed->drag : nullptr;
    if (g_selOn && !(pressed && pressed->text)) g_selOn = false;
    bool takesFocus = !pressed || !g_f[FIELD_COMPOSER].shown; // else typing goes on in the composer
    run(ctx.drag, (int)p.x, (int)p.y);
    if (takesFocus) SetFocus(wnd);
    repaint();
}

void abandonPress() {
    UiCtx& ctx = g_mainCtx;
    if (std::exchange(ctx.mouseDown, false)) repaint();
    ReleaseCapture();
    ctx.drag = nullptr;
    ctx.pressed = -1;
    g_drag = {};
}

static void release(POINT p) {
    UiCtx& ctx = g_mainCtx;
    const DragState drag = g_drag;
    int i = hitAt(p);
    bool same = i >= 0 && ctx.pressed >= 0 && (i == ctx.pressed || EqualRect(&ctx.hits[i].rect, &g_pressedPlace));
    abandonPress();
    // What follows the mouse (a slider, a scrollbar) has no click. A row that can be moved has one when it was not.
    if (drag.kind && drag.active) finishDrag(drag);
    else if (same && (!ctx.hits[i].drag || drag.kind)) run(ctx.hits[i].click);
    giveFocus();        // letters may follow before the next frame
    saveWaitingPrefs(); // what a slider has changed
    repaint();
}

static void secondRelease(POINT p) {
    if (int i = hitAt(p); i >= 0) run(g_mainCtx.hits[i].second);
}

static void wheel(POINT p, int delta) {
    closeOverlays(OV_ANCHORED);
    g_lastInputAt = preciseMs();
    if (g_crop.open) {
        g_crop.zoom += delta / 120.0f * 0.15f;
        cropClamp();
        repaint();
        return;
    }
    if (plWheel(p, delta, held(VK_SHIFT))) return;
    auto area = std::find_if(g_scrollAreas.rbegin(), g_scrollAreas.rend(),
                             [p](const ScrollArea& a) { return PtInRect(&a.rect, p); });
    if (area == g_scrollAreas.rend()) return;
    float step = px(90) * delta / 120.0f;
    if (area->id != SCROLL_MESSAGES) step = -step; // that one counts from its end
    float& target = g_scrollTo[area->id];
    target = std::max(0.0f, std::min(target + step, (float)area->max));
    startAnim();
    repaint();
}

static HCURSOR cursorAt(POINT p) {
    bool still = g_streamFs && GetTickCount() - g_fsMoveAt >= STREAM_CONTROLS_MS && g_mo.kind == Mo::None;
    if (still) return nullptr;
    int i = hitAt(p);
    const wchar_t* shape = IDC_ARROW;
    if (i >= 0) {
        const Hit& h = g_mainCtx.hits[i];
        if (h.text) shape = IDC_IBEAM;
        else if ((h.click || h.drag) && i != g_backdropHit) shape = IDC_HAND;
    }
    return LoadCursorW(nullptr, shape);
}

// ---- keys ----

static bool escapeKey() {
    if (g_selOn) {
        selClear();
    } else if (g_mo.kind != Mo::None && g_mo.kind != Mo::VerifyServer) {
        tryCloseModal();
    } else if (g_streamFs) {
        g_streamFs = false;
        repaint();
    } else {
        return false;
    }
    return true;
}

static bool windowKey(int vk) {
    switch (vk) {
    case VK_ESCAPE: return escapeKey();
    case 'C':
    case VK_INSERT: return held(VK_CONTROL) && g_selOn && selCopy();
    case VK_TAB:
        if (g_tab.empty()) return false;
        tabInto(g_tab[0]);
        return true;
    }
    return false;
}

bool sharedKey(int vk) {
    g_lastInputAt = preciseMs();
    if (capturePttKey(vk)) return true;
    if (g_crop.open) {
        if (vk == VK_ESCAPE) g_crop = {};
        repaint();
        return true;
    }
    if (overlayKey(vk)) return true;
    if (vk == VK_F11 && g_watching && g_myVoice) { // in a conversation the composer has the keys
        toggleStreamFullscreen();
        return true;
    }
    if (vk == VK_OEM_COMMA && held(VK_CONTROL) && g_scr == Scr::Main && g_mo.kind == Mo::None) {
        openModal(Mo::Settings);
        return true;
    }
    return false;
}

// Keys with Alt are the desktop's, but for the two that move a block in the plugin maker.
static bool altKey(int vk) {
    return vk == VK_UP || vk == VK_DOWN ? sharedKey(vk) || plKey((unsigned)vk) : capturePttKey(vk);
}

// ---- global shortcuts ----

static void shareShortcut() {
    if (g_streaming) stopStream();
    else if (!g_myVoice)
        toast(L"Join a voice channel first", L"Then press the shortcut again to share Screen 1.", AMBER, Ic::Monitor,
              3500);
    else if (!g_voiceCanStream)
        toast(L"You can't share your screen here", L"You need the Video permission in this channel.", AMBER,
              Ic::Monitor, 3500);
    else startStream(0, g_prefs.res, g_prefs.fps);
}

void onHotkey(int id, int vk) {
    if (capturePttKey(vk) || g_scr != Scr::Main) return; // a combination that is in use can be recorded anew
    auto outside = [](const wchar_t* text, Ic icon) { toast(L"Not in a call", text, C.textMuted, icon, 2500); };
    switch (id) {
    case 100:
        if (g_myVoice) toggleMute();
        else outside(L"Join a voice channel to use the mute shortcut.", Ic::MicOff);
        break;
    case 101:
        if (g_myVoice) toggleDeaf();
        else outside(L"Join a voice channel to use the deafen shortcut.", Ic::HeadphoneOff);
        break;
    case 102: shareShortcut(); break;
    case 103: setGameMode(!g_prefs.game); break;
    }
    repaint();
}

// ---- all of it ----

std::optional<LRESULT> onInput(HWND wnd, UINT msg, WPARAM wp, LPARAM lp) {
    POINT at{GET_X_LPARAM(lp), GET_Y_LPARAM(lp)};
    bool taken = true;
    switch (msg) {
    case WM_MOUSEMOVE: mouseMove(wnd, at); break;
    case WM_MOUSELEAVE: mouseLeave(); break;
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK: press(wnd, at); break;
    case WM_LBUTTONUP: release(at); break;
    case WM_RBUTTONDOWN:
    case WM_RBUTTONDBLCLK: closeOverlays(OV_ANCHORED); break;
    case WM_RBUTTONUP: secondRelease(at); break;
    case WM_MBUTTONDOWN: taken = capturePttKey(VK_MBUTTON); break;
    case WM_XBUTTONDOWN:
        if (capturePttKey(GET_XBUTTON_WPARAM(wp) == 1 ? VK_XBUTTON1 : VK_XBUTTON2)) return 1;
        taken = false;
        break;
    case WM_MOUSEWHEEL:
        ScreenToClient(wnd, &at);
        wheel(at, (short)HIWORD(wp));
        break;
    case WM_MOUSEHWHEEL:
        ScreenToClient(wnd, &at);
        taken = plWheel(at, -(short)HIWORD(wp), true);
        break;
    case WM_SETCURSOR:
        if ((HWND)wp != wnd || LOWORD(lp) != HTCLIENT) return {};
        GetCursorPos(&at);
        ScreenToClient(wnd, &at);
        SetCursor(cursorAt(at));
        return 1;

    case WM_KEYDOWN: taken = sharedKey((int)wp) || plKey((unsigned)wp) || windowKey((int)wp); break;
    case WM_SYSKEYDOWN: taken = altKey((int)wp); break;
    case WM_CHAR: taken = overlayChar((wchar_t)wp) || plChar((wchar_t)wp); break;
    default: taken = false;
    }
    if (taken) return 0;
    return {};
}
