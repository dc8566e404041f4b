// Handles the keys, characters and clicks of a text field before the edit control gets them.
#include "app/roof.h"
#include "app/shell.h"
#include "messages/composer/attached.h"
#include "messages/composer/complete.h"
#include "messages/composer/format.h"
#include "messages/composer/drafts.h"
#include "messages/composer/send.h"
#include "messages/view/select.h"
#include "modals/stack.h"
#include "plugins/plugins.h"
#include "modals/pane.h"
#include "ui/control.h"
#include "ui/fields.h"
#include "ui/focus.h"
#include "ui/menu.h"
#include "ui/overlay.h"
#include "ui/window.h"
#include "ui/writing.h"
#include "voice/share.h"

static bool hasSelection(HWND control) {
    DWORD start = 0, end = 0;
    SendMessageW(control, EM_GETSEL, (WPARAM)&start, (LPARAM)&end);
    return start != end;
}

static bool isAllSelected(HWND control) {
    DWORD start = 0, end = 0;
    SendMessageW(control, EM_GETSEL, (WPARAM)&start, (LPARAM)&end);
    return !start && int(end) == GetWindowTextLengthW(control);
}

// ---- Tab ----

// After the last field people expect check boxes, and press the space bar there. But Tab leads back to a text field:
// this one. -1 if there is none, or the user has typed, clicked or selected all there.
static int g_wrappedTo = -1;

void focusNext(int slot, bool backwards) {
    if (tabInPane(slot, backwards)) return;
    auto at = std::find(g_tab.begin(), g_tab.end(), slot);
    if (at == g_tab.end() || g_tab.size() < 2) return;
    size_t step = backwards ? g_tab.size() - 1 : 1;
    const int next = g_tab[(at - g_tab.begin() + step) % g_tab.size()];
    tabInto(next);
    // With each further Tab the user may still be looking for the check boxes.
    g_wrappedTo = !backwards && (next == g_tab.front() || slot == g_wrappedTo) ? next : -1;
}

// In that field a space must not replace the selected text. A password can't be seen, so typing always replaces it.
static void keepSelectionFromSpace(HWND control, int slot, wchar_t typed) {
    if (slot != g_wrappedTo) return;
    if (typed > L' ') g_wrappedTo = -1;
    else if (typed == L' ' && !g_f[slot].password && isAllSelected(control))
        SendMessageW(control, EM_SETSEL, 0x7FFFFFFF, 0x7FFFFFFF); // the caret moves to the end
}

// ---- keys: each function returns true if the control must not get the key ----

static bool completionKey(int vk) {
    switch (vk) {
    case VK_RETURN:
    case VK_TAB: return !held(VK_SHIFT) && acApply(vk == VK_RETURN);
    case VK_ESCAPE: acDismiss(); break;
    case VK_UP:
    case VK_DOWN: acMove(vk == VK_UP ? -1 : 1); break;
    default: return false;
    }
    repaint();
    return true;
}

static bool escapeKey(int slot) {
    if (g_mo.kind != Mo::None) {
        escapeModal();
    } else if (g_streamFs) {
        g_streamFs = false;
        repaint();
    } else if (slot == FIELD_COMPOSER && (g_editing || g_editsLast || g_replyTo)) {
        cancelReplyOrEdit();
    } else {
        return false;
    }
    return true;
}

static bool composerKey(HWND control, int vk) {
    g_typedAt = GetTickCount();
    // Copies what is selected in the message list, unless text is selected here.
    if (vk == 'C' && held(VK_CONTROL)) return g_selOn && !hasSelection(control) && selCopy();
    if (isPaste(unsigned(vk))) {
        SendMessageW(control, WM_PASTE, 0, 0); // through EditProc, where copied files become attachments
        return true;
    }
    if (vk == VK_UP && GetWindowTextLengthW(control) == 0) {
        const auto covers = [](const Overlay* popup) { return popup->kind & OV_CARD; };
        if (std::ranges::none_of(g_overlays, covers)) editLastOwn();
        return true;
    }
    return !g_ac.rows.empty() && completionKey(vk);
}

static bool enterKey(int slot) {
    if (slot == FIELD_COMPOSER ? held(VK_SHIFT) : g_f[slot].multiline) return false;
    if (auto action = g_f[slot].onEnter) action(); // a copy, because the action may replace that of the field
    return true;
}

static bool fieldKey(HWND control, int slot, int vk) {
    // Esc ends a search. The key goes on to sharedKey(), which closes the card with the results.
    if (vk == VK_ESCAPE && slot == FIELD_MESSAGE_SEARCH && !keyTarget().popup) tabInto(FIELD_COMPOSER);
    if (sharedKey(vk) || plFieldKey(slot, vk)) return true;
    if (slot == FIELD_COMPOSER && composerKey(control, vk)) return true;
    switch (vk) {
    case VK_TAB:
        if (slot != FIELD_COMPOSER || !GetWindowTextLengthW(control)) focusNext(slot, held(VK_SHIFT));
        return true; // not in a composer with text: the user may want to indent code there
    case VK_ESCAPE: return escapeKey(slot);
    case VK_RETURN: return enterKey(slot);
    case 'A':
        if (!held(VK_CONTROL)) return false;
        g_wrappedTo = -1;
        SendMessageW(control, EM_SETSEL, 0, -1);
        return true;
    }
    return false;
}

// The characters of keys that fieldKey() handles must not become text.
static bool fieldChar(int slot, wchar_t c) {
    if (overlayChar(c)) return true;
    switch (c) {
    case 1: // Ctrl+A
    case L'\t':
    case 27: return true; // Esc
    case L'\r':
    case L'\n': return slot == FIELD_COMPOSER ? !held(VK_SHIFT) : !g_f[slot].multiline;
    }
    return false;
}

// ---- the window procedure ----

// Passes a key on to a dialog that has just covered the composer. The composer loses the focus only in the next frame,
// and keys come before frames: so that frame is painted now.
static LRESULT passToDialog(HWND control, UINT msg, WPARAM wp, LPARAM lp) {
    UpdateWindow(g_hwnd);
    if (GetFocus() == control) SetFocus(g_hwnd);
    return SendMessageW(GetFocus(), msg, wp, lp);
}

LRESULT CALLBACK EditProc(HWND wnd, UINT msg, WPARAM wp, LPARAM lp) {
    // A handled key still brings its character: an Enter that has chosen a row must not break the line, too.
    static bool keyTaken = false;
    int slot = (int)GetWindowLongPtrW(wnd, GWLP_ID) - FIELD_ID;
    bool composer = slot == FIELD_COMPOSER;
    auto base = [=] { return CallWindowProcW(g_editBase, wnd, msg, wp, lp); };
    if (composer && g_mo.kind != Mo::None && (msg == WM_KEYDOWN || msg == WM_CHAR))
        return passToDialog(wnd, msg, wp, lp);
    switch (msg) {
    case WM_KEYDOWN:
        keyTaken = fieldKey(wnd, slot, (int)wp);
        if (keyTaken) return 0;
        break;
    case WM_CHAR:
        if (fieldChar(slot, (wchar_t)wp) || (keyTaken && wp < L' ')) return 0;
        if (wp >= L' ') wroteByHand(); // even if the field is full
        keepSelectionFromSpace(wnd, slot, (wchar_t)wp);
        break;
    case WM_KEYUP:
    case WM_LBUTTONUP:
        if (composer) {
            LRESULT result = base();
            g_fmtBubble = hasSelection(wnd);
            repaint();
            return result;
        }
        break;
    case WM_LBUTTONDOWN:
        g_wrappedTo = -1;
        closeOverlays(OV_ANCHORED);
        break;
    case WM_CONTEXTMENU:
        g_wrappedTo = -1;          // the menu has "Select all"
        if (slot != FIELD_TERMS) { // read-only: nothing to cut or paste
            POINT at;
            GetCursorPos(&at);
            if (composer) composerMenu(wnd, at);
            else openMenu(editRows(wnd, g_f[slot].password), at);
            return 0;
        }
        break;
    case WM_PASTE:
        if (composer && pasteFiles()) return 0;
        break;
    case WM_SETFOCUS: g_lastField = slot; [[fallthrough]];
    case WM_KILLFOCUS:
        if (g_f[slot].password) applyHotkeys(); // single letters are no shortcuts while a password is typed
        repaint();                              // the painter draws the frame and the glow of the field
        break;
    case WM_PAINT: {
        LRESULT result = base();
        if (!g_f[slot].password) paintControlEmoji(wnd, [slot](int) { return g_f[slot].lastBg; });
        return result;
    }
    }
    return base();
}
