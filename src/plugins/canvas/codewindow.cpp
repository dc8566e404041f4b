// Creates the edit control of the code box, and handles the maker's keys in it.
#include "plugins/canvas/codebox.h"
#include "plugins/canvas/codetext.h"
#include "plugins/canvas/state.h"
#include "plugins/program/editor/requests.h"
#include "platform/edit_code.h"
#include "ui/control.h"
#include "ui/ui.h"
#include "ui/wheel.h"
#include "ui/writing.h"

HWND g_plCodeWnd = nullptr;

namespace {

WNDPROC g_plCodeOld = nullptr; // the control's own window procedure

LRESULT control(UINT msg, WPARAM wp = 0, LPARAM lp = 0) {
    return CallWindowProcW(g_plCodeOld, g_plCodeWnd, msg, wp, lp);
}

bool commandKey(unsigned vk) {
    switch (vk) {
    case 'S': plSave(); return true;
    case 'E': plSetMode(false); return true;
    case VK_RETURN: plRunTest(); return true;
    }
    return false;
}

bool makerKey(unsigned vk) {
    if (plCodeToolKey(vk) || (held(VK_CONTROL) && commandKey(vk))) return true;
    switch (vk) {
    case VK_F1: g_ped.tab = PL_TAB_GUIDE; return true;
    case VK_F5: plRunTest(); return true;
    case VK_ESCAPE: SetFocus(g_hwnd); return true;
    }
    return false;
}

// What is painted around the box depends on this. Most keys and mouse movements change none of it and need no frame.
std::array<LRESULT, 4> shownOutside() {
    CHARRANGE selection;
    POINT scroll;
    control(EM_EXGETSEL, 0, (LPARAM)&selection);
    control(EM_GETSCROLLPOS, 0, (LPARAM)&scroll);
    return {selection.cpMin, selection.cpMax, scroll.y, control(WM_GETTEXTLENGTH)};
}

LRESULT input(UINT msg, WPARAM wp, LPARAM lp) {
    if (msg != WM_MOUSEMOVE) g_lastInputAt = preciseMs();
    if (msg == WM_LBUTTONDOWN) closeOverlays(OV_ANCHORED);
    if (msg == WM_MOUSEWHEEL) {
        const int turn = wheelBesidePopup(GET_WHEEL_DELTA_WPARAM(wp));
        if (!turn) return 0;
        wp = MAKEWPARAM(LOWORD(wp), turn);
    }
    if (msg == WM_KEYDOWN && (overlayKey(unsigned(wp)) || makerKey(unsigned(wp)) || plCodeEditKey(unsigned(wp)))) {
        repaint();
        return 0;
    }
    const auto before = shownOutside();
    const bool taken = msg == WM_CHAR && (overlayChar(wchar_t(wp)) || plCodeEditChar(wchar_t(wp)));
    const LRESULT result = taken ? 0 : control(msg, wp, lp);
    if (shownOutside() != before) repaint();
    return result;
}

LRESULT CALLBACK plCodeProc(HWND, UINT msg, WPARAM wp, LPARAM lp) {
    // A change of the scale deletes the old font, even while the box is hidden.
    if (msg != WM_DESTROY && control(WM_GETFONT) != (LRESULT)F[FONT_MONO]) control(WM_SETFONT, (WPARAM)F[FONT_MONO]);
    switch (msg) {
    case WM_KEYDOWN:
    case WM_CHAR:
    case WM_MOUSEMOVE:
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
    case WM_MOUSEWHEEL: return input(msg, wp, lp);
    case WM_VSCROLL:
    case WM_SETFOCUS:
    case WM_KILLFOCUS: repaint(); break; // the line numbers scroll, and the frame shows the focus
    case WM_PAINT:
        control(msg, wp, lp);
        paintControlEmoji(g_plCodeWnd, plCodeBackAt, true);
        return 0;
    case WM_DESTROY: return CallWindowProcW(g_plCodeOld, std::exchange(g_plCodeWnd, nullptr), msg, wp, lp);
    }
    return control(msg, wp, lp);
}

} // namespace

void plCodeEnsure() {
    constexpr int UNDO_STEPS = 400;
    constexpr DWORD STYLE = WS_CHILD | WS_VSCROLL | WS_HSCROLL | ES_MULTILINE | ES_AUTOVSCROLL | ES_AUTOHSCROLL |
                            ES_NOHIDESEL | ES_WANTRETURN;
    if (g_plCodeWnd) return;
    g_plCodeWnd = CreateWindowExW(0, L"RICHEDIT50W", L"", STYLE, 0, 0, 10, 10, g_hwnd, (HMENU)(uintptr_t)PL_CODE_ID,
                                  nullptr, nullptr);
    if (!g_plCodeWnd) return;
    g_plCodeOld = (WNDPROC)SetWindowLongPtrW(g_plCodeWnd, GWLP_WNDPROC, (LONG_PTR)plCodeProc);
    control(EM_SETTEXTMODE, TM_RICHTEXT | TM_MULTILEVELUNDO);
    control(EM_SETEVENTMASK, 0, ENM_CHANGE);
    control(EM_SETUNDOLIMIT, UNDO_STEPS);
}
