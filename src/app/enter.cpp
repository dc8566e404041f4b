// Enter and Esc act once for each press. Much of what they do puts something else under the same key: a dialog ends and
// the composer has the keyboard again, with half a message in it. What a held key repeats, or a finger that bounces
// presses again, would act on that.
#include "app/shell.h"
#include "plugins/canvas/codebox.h"
#include "ui/control.h"
#include "ui/ui.h"

// The last press that acted.
static struct {
    int vk = 0; // 0 once another key or the mouse has been pressed
    HWND field = nullptr;
    std::wstring text; // of the field, before
} g_first;
static unsigned g_lastAt = 0;

static bool isField(HWND control) {
    return control && (control == g_plCodeWnd ||
                       std::ranges::any_of(g_f, [control](const EditSlot& f) { return f.hwnd == control; }));
}

static std::wstring letters(std::wstring text) {
    std::erase_if(text, iswspace); // the code box indents the new line
    return text;
}

// Enter still means to this field what it meant before: it looks for the next match, or breaks lines, perhaps in place
// of what was selected.
static bool goesOn(bool held) {
    if (g_first.vk != VK_RETURN || !g_first.field || g_first.field != GetFocus()) return false;
    const std::wstring now = controlText(g_first.field);
    if (now == g_first.text) return !held && !now.empty();
    const std::wstring before = letters(g_first.text), rest = letters(now);
    const auto head = std::mismatch(rest.begin(), rest.end(), before.begin(), before.end()).first - rest.begin();
    const auto tail = std::mismatch(rest.rbegin(), rest.rend(), before.rbegin(), before.rend()).first - rest.rbegin();
    return now.find(L'\r') != std::wstring::npos && size_t(head + tail) >= rest.size();
}

// An answer has closed the dialog that had the keyboard, or opened another.
static struct {
    unsigned at = 0;
    unsigned keys = 0;
} g_moved;
static unsigned g_keys = 0; // pressed so far

void keyboardMoved() { g_moved = {GetTickCount(), g_keys}; }

static bool isStray(int vk, bool held, unsigned at) {
    constexpr int DOUBLE_PRESS = 450; // ms
    const bool second = vk == g_first.vk && int(at - g_lastAt) < DOUBLE_PRESS;
    g_lastAt = at;
    if (held || second) return !goesOn(held);
    if (vk == VK_RETURN && g_moved.keys == g_keys && int(at - g_moved.at) < DOUBLE_PRESS) return true;
    const bool popup = std::ranges::any_of(g_overlays, [](const Overlay* o) { return o->kind & OV_ANCHORED; });
    HWND focus = popup ? nullptr : GetFocus(); // the popup has the keys
    g_first = {vk, isField(focus) ? focus : nullptr, {}};
    if (g_first.field) g_first.text = controlText(g_first.field);
    return false;
}

bool strayKey(const MSG& m) {
    constexpr LPARAM REPEATED = 0x40000000;
    static bool stray = false; // what the key types goes the same way
    switch (m.message) {
    case WM_KEYDOWN:
    case WM_SYSKEYDOWN: {
        const int vk = int(m.wParam);
        const bool menu = std::ranges::any_of(g_overlays, [](const Overlay* o) { return o->kind & OV_MENU; });
        if (vk == VK_SPACE && menu && m.lParam & REPEATED) return true; // it would turn the row on and off
        const bool modifier = vk == VK_SHIFT || vk == VK_CONTROL || vk == VK_MENU;
        const bool once = vk == VK_RETURN || vk == VK_ESCAPE;
        g_keys += !once && !modifier;
        stray = once && isStray(vk, m.lParam & REPEATED, m.time);
        if (!once && !modifier) g_first.vk = 0;
        return stray;
    }
    case WM_LBUTTONDOWN:
    case WM_RBUTTONDOWN: g_first.vk = 0; break;
    case WM_CHAR:
        if (m.wParam > L' ') g_first.vk = 0; // ":" of a French keyboard comes without its key
        return stray && (m.wParam == L'\r' || m.wParam == VK_ESCAPE);
    }
    return false;
}
