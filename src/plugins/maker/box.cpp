#include "plugins/maker/box.h"

#include "base/text.h"
#include "plugins/canvas/state.h"
#include "plugins/maker/page.h"
#include "plugins/program/editor/changes.h"
#include "ui/fields.h"
#include "ui/frame.h"
#include "ui/press.h"

// For each box: its value when box and value last agreed, and how the box showed it.
static struct { std::string value, shown; } g_lastSynced[FIELD_COUNT];

static bool g_hasCaret[FIELD_COUNT]; // the box was focused since its text was set: its caret is where the user left it

void plPutBox(int slot, const std::string& value) {
    HWND control = g_f[slot].hwnd;
    DWORD from = 0, to = 0;
    SendMessageW(control, EM_GETSEL, (WPARAM)&from, (LPARAM)&to);
    fset(slot, W(value));
    g_hasCaret[slot] = GetFocus() == control;
    if (g_hasCaret[slot]) SendMessageW(control, EM_SETSEL, from, to);
    g_lastSynced[slot] = {value, fstr(slot)};
}

bool plTakeBox(int slot, std::string& value) {
    std::string shown = fstr(slot);
    if (shown == g_lastSynced[slot].shown) { // the user has not typed
        if (value != g_lastSynced[slot].value) plPutBox(slot, value);
        return false;
    }
    g_lastSynced[slot] = {shown, shown};
    if (value == shown) return false;
    value = shown;
    plChanged();
    return true;
}

// The box in which the user was typing when it was scrolled out of view. Keys are meant for it until the next click.
static struct {
    int slot = -1;
    unsigned pressedAt = 0, paintedAt = 0; // paintedAt: the last frame in which its page was shown
} g_scrolledAway;

static bool awaitsKeys(int slot) {
    return slot >= 0 && g_scrolledAway.slot == slot && g_scrolledAway.pressedAt == g_pressedAt && GetFocus() == g_hwnd;
}

// Notices when the focused box is scrolled out of view, and focuses it again when it is back.
static void followScrolling(int slot) {
    if (g_fieldsHidden || g_fieldCover.alpha) return; // covered, not scrolled away
    if (GetFocus() == g_f[slot].hwnd) g_scrolledAway = {g_f[slot].placed ? -1 : slot, g_pressedAt, g_paintAt};
    if (!awaitsKeys(slot)) return;
    g_scrolledAway.paintedAt = g_paintAt;
    if (g_f[slot].placed) g_focusField = std::exchange(g_scrolledAway.slot, -1);
}

bool plFetchScrolledBox() {
    const int slot = g_scrolledAway.slot;
    if (!awaitsKeys(slot) || g_scrolledAway.paintedAt != g_paintAt) return false;
    g_focusField = slot;
    for (int frame = 0; frame < 2; frame++) { // the first frame scrolls, the second one shows the box
        repaint();
        UpdateWindow(g_hwnd);
    }
    return GetFocus() == g_f[slot].hwnd;
}

void plField(int slot, RECT r, std::function<void()> onEnter, COLORREF bg) {
    field(slot, r, std::move(onEnter), bg);
    if (GetFocus() == g_f[slot].hwnd) g_hasCaret[slot] = true;
    followScrolling(slot);
    if (g_fieldsHidden || (g_ped.focusField != slot && g_focusField != slot)) return;
    if (!g_f[slot].placed) {
        if (PlPage* page = PlPage::current()) page->reveal(r);
    } else if (g_ped.focusField == slot) {
        g_focusField = std::exchange(g_ped.focusField, -1);
        SendMessageW(g_f[slot].hwnd, EM_SETSEL, 0, -1);
    }
}

void plTypeInto(int slot, const std::string& text) {
    HWND control = g_f[slot].hwnd;
    DWORD from = 0, to = 0;
    SendMessageW(control, EM_GETSEL, (WPARAM)&from, (LPARAM)&to);
    const DWORD end = GetWindowTextLengthW(control);
    if (!std::exchange(g_hasCaret[slot], true) || (from == 0 && to == end)) SendMessageW(control, EM_SETSEL, end, end);
    SendMessageW(control, EM_REPLACESEL, TRUE, (LPARAM)W(text).c_str());
}
