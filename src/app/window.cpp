// The main window's procedure: creation and closing, size and scale, painting, and events from the desktop. Mouse and
// keys are in input.cpp, timers in timers.cpp, what other threads hand over in handover.cpp.
#include "app/paint.h"
#include "app/roof.h"
#include "app/shell.h"
#include "app/unfinished.h"
#include "auth/screens.h"
#include "messages/composer/attached.h"
#include "messages/composer/complete.h"
#include "messages/composer/drafts.h"
#include "messages/composer/recorder.h"
#include "messages/composer/send.h"
#include "messages/notices.h"
#include "messages/view/richtext.h"
#include "messages/view/sight.h"
#include "messages/view/voiceplayer.h"
#include "modals/backdrop.h"
#include "modals/filedialog.h"
#include "modals/invitelink.h"
#include "modals/stack.h"
#include "net/session.h"
#include "platform/clipboard.h"
#include "platform/instance.h"
#include "platform/shell.h"
#include "plugins/canvas/codebox.h"
#include "plugins/plugins.h"
#include "settings/settings.h"
#include "settings/shortcuts.h"
#include "store/messages.h"
#include "store/prefs.h"
#include "store/screen.h"
#include "ui/browser.h"
#include "ui/moving.h"
#include "ui/ui.h"
#include "ui/writing.h"
#include "voice/calls.h"
#include "voice/share.h"

bool g_exiting = false;
static bool g_quitting = false; // the user wants to end the program, not only to hide its window
UINT g_wmShowMe = 0;
WNDPROC g_editBase = nullptr;
HICON g_icon = nullptr, g_iconSm = nullptr;
bool g_inTray = false;
NOTIFYICONDATAW g_nid;
POINT g_fsLastMouse{-1, -1};

UINT dpiOf(HWND) { return UINT(std::lround(96 * qv_screenScale())); }

void readMotionSetting() {
    BOOL animated = TRUE;
    SystemParametersInfoW(SPI_GETCLIENTAREAANIMATION, 0, &animated, 0);
    g_reducedMotion = !animated || !g_prefs.anim;
}

// ---- creation and closing ----

static float g_desktopScale = 1; // as set on the desktop; g_dpi is smaller if the window is small

static void onCreate(HWND wnd) {
    g_hwnd = wnd;
    g_dpi = g_desktopScale = dpiOf(wnd) / 96.0f;
    makeFonts();
    applyHotkeys();
    createFields(wnd);
    setFieldFonts();
    DragAcceptFiles(wnd, TRUE);
    SetTimer(wnd, TIMER_IDLE, 30000, nullptr);
    SetTimer(wnd, TIMER_SECOND, 1000, nullptr);
    SetTimer(wnd, TIMER_CARET, 530, nullptr);
}

static DWORD g_failedCloseAt = 0; // tick of a close that has not minimised the window yet; some desktops never do

// True if the user closes the window again, minimised or not, which ends the program. A double click counts once.
static bool closedAgain(HWND wnd) {
    constexpr DWORD DOUBLE_CLICK = 300; // ms
    return g_inTray && (IsIconic(wnd) || (g_failedCloseAt && GetTickCount() - g_failedCloseAt > DOUBLE_CLICK));
}

// Asks the user if quitting would lose something that the next run can't restore. False: there is nothing to ask.
static bool asksBeforeQuitting() {
    if (g_scr != Scr::Main) return false;
    const ModalState* codes = findModal(Mo::RecoveryCodes);
    const wchar_t* loses = nullptr;
    if (codes && !codes->kept) loses = L"You haven't saved your recovery codes, and they won't be shown again.";
    else if (!g_prefs.keep && !unsentRecords().empty())
        loses = L"You don't stay signed in on this device, so anything you haven't sent will be lost.";
    if (!loses && !plWorkAtRisk()) return false;
    const auto end = [] { plAskDiscard([] { PostMessageW(g_hwnd, WM_CLOSE, QV_CLOSE_ENDING, 0); }); };
    restoreWindow();
    if (loses) confirmBox(L"Close Quorvel?", loses, L"Close", true, false, end);
    else end();
    return true;
}

void quit(HWND wnd) {
    if (asksBeforeQuitting()) return;
    g_quitting = g_exiting = true;
    SendMessageW(wnd, WM_CLOSE, QV_CLOSE_ENDING, 0);
}

// The window is no longer visible: ends a microphone test, and makes a draft of a recording.
static void onHidden() {
    settingsCovered();
    leaveVoiceMessage();
}

static void tellCallGoesOn() {
    std::wstring open = microphoneIsOff() ? L"" : L"Your microphone is on. ";
    if (g_streaming) open += L"Your screen is shared.";
    deskToast(L"You're still in the call", L"", open, 0, 0, 0, false, [] { return g_myVoice && g_inTray; });
}

// `ending`: the session of the desktop ends, or the user has confirmed it. Then the window neither hides nor asks.
static void onClose(HWND wnd, bool ending) {
    if (ending || closedAgain(wnd) || g_quitting || !g_prefs.tray || g_scr != Scr::Main) {
        if (!ending && asksBeforeQuitting()) return;
        finishUnfinished(); // before the text fields go
        DestroyWindow(wnd);
        return;
    }
    closeOverlays(OV_ANCHORED | OV_TIP);
    onHidden();
    voiceStop(); // ends a voice message: a hidden window has no button for that
    if (!g_inTray || !g_failedCloseAt) g_failedCloseAt = GetTickCount(); // not again for a double click
    trayAdd();
    if (g_myVoice) tellCallGoesOn();
    trimMemory();
}

static void onDestroy() {
    g_exiting = true;
    qv_handOverClipboard();
    g_desk.clear(); // notices on the desktop don't belong to this window, so they would stay
    closeOverlays(OV_NOTICE);
    if (g_inTray) Shell_NotifyIconW(NIM_DELETE, &g_nid);
    g_inTray = false;
    PostQuitMessage(0);
}

// The window was minimised, or another program came to the front: that one gets the mouse and the keys.
static void onInactive() {
    closeOverlays(OV_ANCHORED | OV_TIP);
    g_mainCtx.mouseInside = false; // a tooltip that still waits must not open over another program
    g_mainCtx.mouse = {-1, -1};    // or the next movement would show nothing new: the control under it is the same
    repaint();
    if (g_mainCtx.mouseDown) abandonPress();
    endKeyRecording();
}

// ---- size and scale ----

// Desktops may make the window smaller than it allows. If the dialogs don't fit, everything is painted smaller.
static void fitScale() {
    constexpr float LEAST_W = 890, LEAST_H = 460, SMALLEST = 0.5f, STEPS = 40; // at scale 1; steps between whole scales
    float room = floorf(std::min(g_W / LEAST_W, g_H / LEAST_H) * STEPS) / STEPS;
    float scale = std::min(g_desktopScale, std::max(room, SMALLEST));
    if (scale == g_dpi) return;
    g_dpi = scale;
    makeFonts();
    rtFontsReset();
    setFieldFonts();
    for (auto& [cid, chan] : g_chan)
        for (Msg& msg : chan.msgs) msg.layout.reset();
}

static void onSize(bool minimised, LPARAM size) {
    g_W = LOWORD(size);
    g_H = HIWORD(size);
    if (!minimised) fitScale();
    if (minimised) {
        g_failedCloseAt = 0;
        onInactive();
        onHidden(); // not in onInactive(): the bar of a microphone test is watched while adjusting the desktop's mixer
        trimMemory();
    }
    layoutToasts();
    repaint();
}

static void onScale(HWND wnd, int dpi, const RECT& place) {
    closeOverlays(OV_ANCHORED | OV_TIP); // they would keep their size, with another row under the pointer
    g_desktopScale = dpi / 96.0f;
    fitScale();
    backdropChanged();
    SetWindowPos(wnd, nullptr, place.left, place.top, place.right - place.left, place.bottom - place.top,
                 SWP_NOZORDER | SWP_NOACTIVATE);
    repaint();
}

// ---- painting ----

void giveFocus() {
    if (g_focusField < 0 || !g_f[g_focusField].shown) return;
    SetFocus(g_f[g_focusField].hwnd);
    g_focusField = -1;
}

// Painters always run for the whole window. While only a part of it moves, only that part is drawn.
static void onPaint(HWND wnd) {
    PAINTSTRUCT ps;
    HDC dc = BeginPaint(wnd, &ps);
    const RECT part = ps.rcPaint, all{0, 0, g_W, g_H};
    paintAll(dc);
    applyFields(wnd);
    plCodeApply();
    EndPaint(wnd, &ps);

    giveFocus();
    // The backdrop of a dialog needs whole frames. An animation ends with a whole frame: other things may have changed.
    const bool covered = g_mo.kind != Mo::None || g_backdrop.closedAt;
    if (g_animating && covered) startAnim();
    else if (g_animating) followMotion();
    else if (g_wantFrames.exchange(false) && !EqualRect(&part, &all)) repaint();
    g_mainCtx.hover = hitIndexAt(g_mainCtx.mouse); // something may have moved under the pointer
    updateTooltip();
    if (!g_vrecShown) leaveVoiceMessage(); // nothing is recorded without a visible recording bar
    if (g_f[FIELD_COMPOSER].shown) giveDraftBack(g_selChan);
    reviewSight();
    reviewMentions();
}

// The background of a text field, which the control paints itself.
static HBRUSH fieldBrush(HDC dc, HWND control) {
    for (const EditSlot& f : g_f) {
        if (f.hwnd != control) continue;
        COLORREF background = f.lastBg ? f.lastBg : C.nav;
        SetBkColor(dc, background);
        SetTextColor(dc, C.text);
        return brushFor(background);
    }
    return nullptr;
}

// ---- other events ----

static bool onInvite(const COPYDATASTRUCT* data) {
    constexpr DWORD LONGEST = 199;
    if (!data || data->dwData != INVITE_TAG || data->cbData > LONGEST) return false;
    openedByLink();
    if (data->cbData) g_pendingInvite.assign((const char*)data->lpData, data->cbData);
    tryPendingInvite();
    return true;
}

static void onFieldChanged(int control) {
    constexpr unsigned TYPING_EVERY = 4001; // ms
    static unsigned typingSent = 0;
    switch (control) {
    case PL_CODE_ID: SetTimer(g_hwnd, TIMER_PLUGIN_CODE, 140, nullptr); return;
    case FIELD_ID + FIELD_REG_NAME:
        g_unameOk = 0; // not known
        g_unameMsg.clear();
        SetTimer(g_hwnd, TIMER_USERNAME, 450, nullptr);
        break;
    case FIELD_ID + FIELD_COMPOSER:
        acCompute(); // Tab may follow before the next frame
        // Tells others that I am typing a new message. A conversation without an id can't be named yet.
        if (g_selChan <= 0 || g_editing || g_editsLast || g_givingBack ||
            !GetWindowTextLengthW(g_f[FIELD_COMPOSER].hwnd))
            break;
        if (GetTickCount() - typingSent < TYPING_EVERY || qv_mayTalk()) break; // perhaps the key is held to talk
        typingSent = GetTickCount();
        g_net.send(Pkt{"typing", {}}.s("cid", g_selChan));
        break;
    }
    repaint();
}

// ---- the procedure ----

LRESULT CALLBACK WndProc(HWND wnd, UINT msg, WPARAM wp, LPARAM lp) {
    if (g_wmShowMe && msg == g_wmShowMe) {
        if (g_exiting) return 0;
        restoreWindow();
        return WINDOW_SHOWN;
    }
    switch (msg) {
    case WM_CREATE: onCreate(wnd); return 0;
    case WM_CLOSE:
        if (wp == QV_CLOSE_QUITS) quit(wnd);
        else onClose(wnd, wp == QV_CLOSE_ENDING);
        return 0;
    case WM_DESTROY: onDestroy(); return 0;

    case WM_MOVE:
        closeOverlays(OV_ANCHORED | OV_TIP);
        layoutToasts();
        return 0;
    case WM_SIZE: onSize(wp == SIZE_MINIMIZED, lp); return 0;
    case WM_GETMINMAXINFO: ((MINMAXINFO*)lp)->ptMinTrackSize = {px(940), px(640)}; return 0;
    case WM_DPICHANGED: onScale(wnd, HIWORD(wp), *(const RECT*)lp); return 0;

    case WM_ERASEBKGND: return 1; // a frame covers everything
    case WM_PAINT: onPaint(wnd); return 0;
    case WM_CTLCOLOREDIT:
    case WM_CTLCOLORSTATIC:
        if (HBRUSH brush = fieldBrush((HDC)wp, (HWND)lp)) return (LRESULT)brush;
        break;

    case WM_ACTIVATE:
        if (LOWORD(wp) != WA_INACTIVE) {
            broughtToFront();
            reviewSight();
        }
        break;
    case WM_ACTIVATEAPP:
        if (!wp) onInactive();
        layoutToasts();
        break;
    case WM_SETTINGCHANGE: readMotionSetting(); break;
    case WM_COPYDATA:
        if (onInvite((const COPYDATASTRUCT*)lp)) return 1;
        break;
    case WM_DROPFILES:
        addDroppedFiles((HDROP)wp);
        DragFinish((HDROP)wp);
        repaint();
        return 0;
    case WM_COMMAND:
        switch (HIWORD(wp)) {
        case EN_CHANGE:
            if (SendMessageW((HWND)lp, EM_CANUNDO, 0, 0))
                wroteByHand(); // a text that the client has set can't be undone
            onFieldChanged(LOWORD(wp));
            break;
        case EN_MAXTEXT: toastErr(L"That text is too long, so the end was cut off."); break;
        case EN_NOTPASTED:
            toastErr(L"That text couldn't be pasted. The program you copied it from isn't responding.");
            break;
        }
        return 0;

    case WM_HOTKEY: onHotkey((int)wp, HIWORD(lp)); return 0;
    case WM_TIMER: onTimer((unsigned)wp); return 0;
    case WM_QV_PACKETS: onPackets(wp != 0); return 0;
    case WM_QV_CONNECTION: onConnection(); return 0;
    case WM_QV_VERIFY:
        if (g_net.fingerprintAsked().empty()) {
            if (g_mo.kind == Mo::VerifyServer) closeModal(); // the client doesn't connect to that server any more
        } else if (!findModal(Mo::VerifyServer)) {
            openSubModal(Mo::VerifyServer); // what was open comes back afterwards
        }
        return 0;
    case WM_QV_TRAY: onTray(wnd, (UINT)lp); return 0;
    case WM_QV_NOTICE: onNotice((unsigned)wp, lp); return 0;
    case WM_QV_FILES: openFileDialogs(); return 0;
    case QV_NOT_OPENED: sayNothingOpened(); return 0;
    }
    if (auto answer = onInput(wnd, msg, wp, lp)) return *answer;
    return DefWindowProcW(wnd, msg, wp, lp);
}
