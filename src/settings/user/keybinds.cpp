// The page "Keybinds", and how keys are named and shown.
#include "settings/user/pages.h"

#include "app/roof.h"
#include "settings/settings.h"
#include "settings/shortcuts.h"
#include "ui/ui.h"

// ---- names ----

// Names contain no "+", because paintCaps splits labels there.
std::wstring keyLabel(int vk) {
    static const std::map<int, const wchar_t*> OTHERS = {
        {VK_MBUTTON, L"Middle mouse"}, {VK_XBUTTON1, L"Mouse 4"}, {VK_XBUTTON2, L"Mouse 5"},
        {VK_MULTIPLY, L"Num *"},       {VK_ADD, L"Num plus"},     {VK_SUBTRACT, L"Num -"},
        {VK_DECIMAL, L"Num ."},        {VK_DIVIDE, L"Num /"},     {VK_LWIN, L"Win"},
        {VK_RWIN, L"Right Win"}};
    if (auto other = OTHERS.find(vk); other != OTHERS.end()) return other->second;
    wchar_t name[64];
    if (GetKeyNameTextW(LONG(MapVirtualKeyW(vk, 0) << 16), name, std::size(name))) return name; // by scan code
    return L"Key " + std::to_wstring(vk);
}

std::wstring bindLabel(int slot) {
    const std::pair<int, const wchar_t*> MODIFIERS[] = {
        {MOD_CONTROL, L"Ctrl+"}, {MOD_ALT, L"Alt+"}, {MOD_SHIFT, L"Shift+"}, {MOD_WIN, L"Win+"}};
    if (!g_prefs.bindVk[slot]) return L"Not set";
    std::wstring label;
    for (auto [bit, name] : MODIFIERS)
        if (g_prefs.bindMods[slot] & bit) label += name;
    return label + keyLabel(g_prefs.bindVk[slot]);
}

// ---- key caps ----

static void paintCaps(RECT r, const std::wstring& label) {
    std::vector<std::wstring> keys(1);
    for (wchar_t c : label) {
        if (c == L'+') keys.emplace_back();
        else keys.back() += c;
    }
    auto widthOf = [](const std::wstring& key) { return std::max(px(24), textSize(F[FONT_CHIP], key) + px(14)); };
    int gap = px(4), all = -gap;
    for (const std::wstring& key : keys) all += widthOf(key) + gap;
    if (all > r.right - r.left - 2 * gap) return txt(label, r, F[FONT_CHIP], C.text, TEXT_LEFT | DT_CENTER);

    int x = (r.left + r.right - all) / 2;
    for (const std::wstring& key : keys) {
        RECT cap{x, r.top + px(6), x + widthOf(key), r.bottom - px(6)};
        fillR(cap, 6 * g_dpi, C.light ? C.border : mix(C.border, C.nav, 0.35f)); // its lower edge stays visible
        cap.bottom -= px(2);
        fillR(cap, 6 * g_dpi, C.light ? C.panel : mix(C.border, C.textMuted, 0.15f));
        txt(key, cap, F[FONT_CHIP], C.text, TEXT_CENTRE);
        x = cap.right + gap;
    }
}

Row& withKeys(Row& row, int width, const std::wstring& label, bool recording, Action record) {
    row.controls.push_back({width, [=](RECT r) {
                                fillR(r, 9 * g_dpi, recording ? soft(C.nav, C.accent, 0.16f) : C.nav);
                                strokeR(r, 9 * g_dpi, recording ? C.accent : mix(C.border, C.textMuted, hovT(r)));
                                if (recording) txt(L"Press a key...", r, F[FONT_LABEL], C.text, TEXT_CENTRE);
                                else if (label.empty()) txt(L"Not set", r, F[FONT_SMALL], C.textMuted, TEXT_CENTRE);
                                else paintCaps(r, label);
                                hit(r, record);
                            }});
    return row;
}

// ---- the page ----

namespace {

const struct {
    const wchar_t* name;
    Ic icon;
    const wchar_t* text;
} SHORTCUTS[] = {{L"Mute", Ic::MicOff, L"Turns your microphone off and on."},
                 {L"Deafen", Ic::HeadphoneOff, L"Silences the call and mutes you."},
                 {L"Share your screen", Ic::Monitor, L"Starts or stops sharing Screen 1."},
                 {L"Toggle Game Mode", Ic::Gamepad2, L"Turns Game Mode on and off."}};
const int SHORTCUT_COUNT = int(std::size(SHORTCUTS));

bool sameKeys(const Prefs& a, int slotA, const Prefs& b, int slotB) {
    return a.bindVk[slotA] == b.bindVk[slotB] && a.bindMods[slotA] == b.bindMods[slotB];
}

void resetShortcuts() {
    const Prefs usual;
    std::ranges::copy(usual.bindVk, g_prefs.bindVk);
    std::ranges::copy(usual.bindMods, g_prefs.bindMods);
    g_bindRec = -1;
    applyHotkeys();
    prefChanged();
}

Row shortcutRow(int slot) {
    Row row(SHORTCUTS[slot].name, SHORTCUTS[slot].text);
    bool set = g_prefs.bindVk[slot], recording = g_bindRec == slot;
    for (int other = 0; other < SHORTCUT_COUNT; other++)
        if (set && other != slot && sameKeys(g_prefs, slot, g_prefs, other))
            row.withWarning(L"\"" + std::wstring(SHORTCUTS[other].name) + L"\" has the same keys. Only one will work.");
    if (recording) {
        row.text = L"Esc cancels, Backspace clears.";
        row.textColour = 0;
    }
    return withKeys(row.withIcon(SHORTCUTS[slot].icon), px(176), set ? bindLabel(slot) : L"", recording,
                    [slot] { g_bindRec = g_bindRec == slot ? -1 : slot; });
}

} // namespace

void keybindsPage(PageColumn& col) {
    const Prefs usual;
    std::vector<Row> rows;
    bool changed = false, everywhere = true;
    for (int slot = 0; slot < SHORTCUT_COUNT; slot++) {
        rows.push_back(shortcutRow(slot));
        changed |= !sameKeys(g_prefs, slot, usual, slot);
        everywhere &= g_bindOk[slot];
    }
    if (!everywhere) note(col, Ic::Info, C.accent, L"Works while Quorvel is in front.");
    group(col, L"Shortcuts", rows);
    if (changed)
        group(col, L"",
              {Row(L"Start over", L"Go back to the shortcuts that Quorvel came with.")
                   .withButton(L"Reset", BtnKind::Neutral, resetShortcuts, true, Ic::Undo)});
}
