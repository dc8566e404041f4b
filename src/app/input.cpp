// Mouse and keys of the main window. The mouse acts on the regions that the last frame registered; keys arrive here
// only while no text field has the focus.
#include "app/roof.h"
#include "app/shell.h"
#include "messages/call/streamview.h"
#include "messages/view/select.h"
#include "modals/backdrop.h"
#include "modals/stack.h"
#include "people/gamemode.h"
#include "platform/caret.h"
#include "platform/touch.h"
#include "plugins/canvas/state.h"
#include "plugins/plugins.h"
#include "settings/shortcuts.h"
#include "store/prefs.h"
#include "store/screen.h"
#include "ui/drag.h"
#include "ui/focus.h"
#include "ui/press.h"
#include "ui/ui.h"
#include "ui/wheel.h"
#include "ui/writing.h"
#include "voice/calls.h"
#include "voice/share.h"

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
    g_lastInputAt = preciseMs();
    moveOverStream(p);
    if (movePointer(g_mainCtx, wnd, p)) repaint();
}

static void mouseLeave() {
    g_mainCtx.mouseInside = false;
    g_mainCtx.mouse = {-1, -1};
    g_mainCtx.hover = -2; // not known
    repaint();
}

static void press(HWND wnd, POINT p) {
    UiCtx& ctx = g_mainCtx;
    if (!beginPress(ctx, wnd, p)) return;
    closeOverlays(OV_ANCHORED);
    plLeaveBoxes();
    g_dragSession++;
    const Hit pressed = ctx.pressed;
    if (!pressed.text) g_selOn = false;
    const EditSlot& composer = g_f[FIELD_COMPOSER]; // has the focus after any click: the user can go on writing
    runIn(ctx, pressed.drag, (int)p.x, (int)p.y);
    SetFocus(composer.shown ? composer.hwnd : wnd);
    repaint();
}

void abandonPress() {
    if (g_mainCtx.mouseDown) repaint();
    endPress(g_mainCtx);
    g_drag = {};
}

static void release(POINT p) {
    if (!g_mainCtx.mouseDown) return; // the press did not count
    const DragState drag = std::exchange(g_drag, {});
    const bool isSlider = g_mainCtx.pressed.drag && !drag.kind; // or a scrollbar: it has no click
    bool slipped = false; // a row that is back in its place has been clicked, unless the user has carried it far
    if (drag.active && overDropList(drag)) slipped = !finishDrag(drag) && !drag.carried;
    const auto click = clickOf(g_mainCtx, slipped ? POINT{drag.startX, drag.startY} : p);
    if (!isSlider && (!drag.active || slipped)) runIn(g_mainCtx, click);
    giveFocus();        // letters may follow before the next frame
    saveWaitingPrefs(); // what a slider has changed
    repaint();
    if (g_hwnd) UpdateWindow(g_hwnd); // shows the text field that the click has opened: letters may follow
}

static void wheel(POINT p, int delta) {
    delta = wheelBesidePopup(delta);
    if (!delta) return;
    g_lastInputAt = preciseMs();
    if (g_crop.open) {
        g_crop.zoom += delta / 120.0f * 0.15f; // 120: one notch of the wheel
        cropClamp();
        repaint();
        return;
    }
    if (plWheel(p, delta, held(VK_SHIFT))) return;
    auto area = std::find_if(g_scrollAreas.rbegin(), g_scrollAreas.rend(),
                             [p](const ScrollArea& a) { return PtInRect(&a.rect, p); });
    if (area == g_scrollAreas.rend()) return;
    float step = px(90) * delta / 120.0f;
    if (area->id != SCROLL_MESSAGES) step = -step; // the message list scrolls from its end
    float& target = g_scrollTo[area->id];
    target = std::max(0.0f, std::min(target + step, (float)area->max));
    startAnim();
    repaint();
}

static HCURSOR cursorAt(POINT p) {
    bool hidden = g_streamFs && GetTickCount() - g_fsMoveAt >= STREAM_CONTROLS_MS && g_mo.kind == Mo::None;
    if (hidden) return nullptr; // like the controls of the share
    int i = hitIndexAt(g_mainCtx, p);
    const wchar_t* shape = IDC_ARROW;
    if (i >= 0) {
        const Hit& h = g_mainCtx.hits[i];
        if (h.text) shape = IDC_IBEAM;
        else if ((h.click || h.drag) && i != g_backdrop.region) shape = IDC_HAND;
    }
    return LoadCursorW(nullptr, shape);
}

// ---- keys: each function returns true if it has used the key ----

static bool escapeKey() {
    if (g_selOn) {
        selClear();
    } else if (g_mo.kind != Mo::None && g_mo.kind != Mo::VerifyServer) { // that one must be answered
        escapeModal();
    } else if (g_streamFs) {
        g_streamFs = false;
        repaint();
    } else {
        return false;
    }
    return true;
}

// Letters and pasted text go to the composer if no field has the focus, as after selecting text. Enter does not: it
// would send what is in the composer.
static bool composerTakes(UINT msg, WPARAM wp, LPARAM lp) {
    const EditSlot& composer = g_f[FIELD_COMPOSER];
    const KeyTarget now = keyTarget();
    if (!composer.shown || now.dialog || now.popup || GetFocus() != g_hwnd) return false;
    SetFocus(composer.hwnd);
    SendMessageW(composer.hwnd, msg, wp, lp);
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
    if (vk == VK_SHIFT) repaint(); // with Shift a message has one more button
    if (capturePttKey(vk)) return true;
    if (vk == VK_ESCAPE && g_drag.active) { // ends the drag, and nothing else
        abandonPress();
        return true;
    }
    if (g_crop.open) {
        if (vk == VK_ESCAPE) g_crop = {};
        repaint();
        return true;
    }
    if (overlayKey(vk)) return true;
    if (vk == VK_F11 && g_watching && g_myVoice) { // here, because in a conversation the composer has the focus
        toggleStreamFullscreen();
        return true;
    }
    if (vk == VK_OEM_COMMA && held(VK_CONTROL) && g_scr == Scr::Main && g_mo.kind == Mo::None) {
        openModal(Mo::Settings);
        return true;
    }
    if (vk == 'F' && held(VK_CONTROL) && g_mo.kind == Mo::None && g_f[FIELD_MESSAGE_SEARCH].shown) {
        closeOverlays(OV_ANCHORED); // a card may have a text box of its own that would get the letters
        tabInto(FIELD_MESSAGE_SEARCH);
        return true;
    }
    return false;
}

// Keys with Alt belong to the desktop, except the two that move a block in the plugin maker.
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
    else startStream(0, g_prefs.res, g_prefs.fps); // 0: Screen 1
}

void onHotkey(int id, int vk) {
    if (capturePttKey(vk) || g_scr != Scr::Main) return; // so that a shortcut in use can be recorded again
    auto outside = [](const wchar_t* text, Ic icon) { toast(L"Not in a call", text, C.textMuted, icon, 2500); };
    enum { MUTE = 100, DEAFEN, SHARE, GAME_MODE }; // as applyHotkeys() numbers them
    switch (id) {
    case MUTE:
        if (hasCall()) toggleMute();
        else outside(L"Join a voice channel to use the mute shortcut.", Ic::MicOff);
        break;
    case DEAFEN:
        if (hasCall()) toggleDeaf();
        else outside(L"Join a voice channel to use the deafen shortcut.", Ic::HeadphoneOff);
        break;
    case SHARE: shareShortcut(); break;
    case GAME_MODE: setGameMode(!g_prefs.game); break;
    }
    repaint();
}

// ---- the messages of the window ----

static bool g_secondCounted = false; // the last press of the right button counted

std::optional<LRESULT> onInput(HWND wnd, UINT msg, WPARAM wp, LPARAM lp) {
    POINT at{GET_X_LPARAM(lp), GET_Y_LPARAM(lp)};
    bool taken = true;
    switch (msg) {
    case WM_MOUSEMOVE: mouseMove(wnd, at); break;
    case WM_MOUSELEAVE: mouseLeave(); break;
    case WM_LBUTTONDOWN: press(wnd, at); break;
    case WM_LBUTTONDBLCLK:
        press(wnd, at);
        if (!g_mainCtx.pressed.text) break;
        selWord(at.x, at.y);
        g_mainCtx.drag = nullptr; // a small movement must not change the selected word
        break;
    case WM_LBUTTONUP: release(at); break;
    case WM_RBUTTONDOWN:
    case WM_RBUTTONDBLCLK:
        g_secondCounted = beginSecond(g_mainCtx, at);
        if (!g_secondCounted) break;
        closeOverlays(OV_ANCHORED);
        plLeaveBoxes();
        break;
    case WM_RBUTTONUP:
        if (const auto menu = secondOf(g_mainCtx, at)) {
            runIn(g_mainCtx, menu);
        } else if (g_secondCounted && qv_byFinger()) { // a long tap where there is no menu
            press(wnd, at);
            release(at);
        }
        break;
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
        taken = plWheel(at, -(short)HIWORD(wp), true); // true: sideways, as with Shift
        break;
    case WM_SETCURSOR:
        if ((HWND)wp != wnd || LOWORD(lp) != HTCLIENT) return {};
        GetCursorPos(&at);
        ScreenToClient(wnd, &at);
        SetCursor(cursorAt(at));
        return 1;

    case QV_WRITES: taken = composerTakes(msg, wp, lp); break; // before a key that writes
    case WM_KEYDOWN:
        taken = sharedKey((int)wp) || plKey((unsigned)wp) || windowKey((int)wp) ||
                (isPaste((unsigned)wp) && composerTakes(msg, wp, lp));
        break;
    case WM_KEYUP:
        if (wp == VK_SHIFT) repaint();
        return {};
    case WM_SYSKEYDOWN: taken = altKey((int)wp); break;
    case WM_CHAR:
        taken = overlayChar((wchar_t)wp) || plChar((wchar_t)wp) || (wp >= L' ' && composerTakes(msg, wp, lp));
        break;
    default: taken = false;
    }
    if (taken) return 0;
    return {};
}
