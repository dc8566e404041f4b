// Enter and Esc act once for each press. Much of what they do puts something else under the same key: a dialog ends and
// the composer has the keyboard again, with half a message in it. What a held key repeats, or a finger that bounces
// presses again, would act on that.
#include "app/shell.h"
#include "plugins/canvas/codebox.h"
#include "ui/control.h"
#include "ui/ui.h"

// The last press that acted.
static struct {
    int vk = 0; // 0 once another key has been pressed
    HWND field = nullptr;
    std::wstring text; // of the field, before
} g_first;
static unsigned g_lastAt = 0;

static bool isField(HWND control) {
    return control && (control == g_plCodeWnd ||
                       std::ranges::any_of(g_f, [control](const EditSlot& f) { return f.hwnd == control; }));
}

static std::wstring withoutBreaks(std::wstring text) {
    std::erase_if(text, iswspace); // the code box indents the new line
    return text;
}

// Enter still means to this field what it meant before: it breaks lines, or looks for the next match.
static bool goesOn(bool held) {
    if (g_first.vk != VK_RETURN || !g_first.field || g_first.field != GetFocus()) return false;
    const std::wstring now = controlText(g_first.field);
    if (now == g_first.text) return !held && !now.empty();
    return std::ranges::count(now, L'\r') > std::ranges::count(g_first.text, L'\r') &&
           withoutBreaks(now) == withoutBreaks(g_first.text);
}

static bool isStray(int vk, bool held) {
    constexpr unsigned DOUBLE_PRESS = 450; // ms
    const unsigned now = GetTickCount();
    const bool second = vk == g_first.vk && now - g_lastAt < DOUBLE_PRESS;
    g_lastAt = now;
    if (held || second) return !goesOn(held);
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
        const bool modifier = vk == VK_SHIFT || vk == VK_CONTROL || vk == VK_MENU;
        const bool once = vk == VK_RETURN || vk == VK_ESCAPE;
        stray = once && isStray(vk, m.lParam & REPEATED);
        if (!once && !modifier) g_first.vk = 0;
        return stray;
    }
    case WM_CHAR:
        if (m.wParam > L' ') g_first.vk = 0; // ":" of a French keyboard comes without its key
        return stray && (m.wParam == L'\r' || m.wParam == VK_ESCAPE);
    }
    return false;
}
