/*
 * Records a global shortcut or the push-to-talk key from the next key press and saves it in the
 * preferences. capturePttKey receives the keys: if g_bindRec names a slot, recordShortcut stores
 * the key with the modifiers held at that moment, otherwise g_capturePtt decides. Both end their
 * recording before they store anything.
 */
#include "settings/shortcuts.h"

#include "app/roof.h"
#include "settings/settings.h"
#include "store/prefs.h"
#include "ui/ui.h"

int g_bindRec = -1;
bool g_capturePtt = false;
bool g_bindOk[4] = {true, true, true, true};

static bool isModifier(int vk) {
    constexpr int LEFT_SHIFT = 0xA0, RIGHT_ALT = 0xA5;
    return vk == VK_SHIFT || vk == VK_CONTROL || vk == VK_MENU || vk == VK_LWIN || vk == VK_RWIN ||
           (vk >= LEFT_SHIFT && vk <= RIGHT_ALT);
}

bool shortcutTypes(int slot) {
    const int vk = g_prefs.bindVk[slot];
    auto between = [vk](int first, int last) { return vk >= first && vk <= last; };
    // With Ctrl, Alt or Win the key types nothing. Shift alone still types.
    if (g_prefs.bindMods[slot] & ~MOD_SHIFT) return false;
    return between('0', 'Z') || vk == VK_TAB || vk == VK_RETURN || vk == VK_SPACE || between(VK_NUMPAD0, VK_DIVIDE) ||
           between(VK_OEM_1, 0xDF); // punctuation
}

// Asks for the left and the right Ctrl key, because VK_CONTROL is also true for the Win key.
static int heldModifiers() {
    // Each key counts as 0 or 1, so Ctrl+Shift gives 2 + 4 = 6.
    return held(VK_MENU) * MOD_ALT + (held(VK_LCONTROL) || held(VK_RCONTROL)) * MOD_CONTROL +
           held(VK_SHIFT) * MOD_SHIFT + (held(VK_LWIN) || held(VK_RWIN)) * MOD_WIN;
}

static void warnOfLostKey(int slot) {
    toast(L"Heads up",
          L"While Quorvel is in front, " + bindLabel(slot) +
              L" will do this instead of typing. Add Ctrl or Alt if you still need the key.",
          AMBER, Ic::Keyboard, 6000);
}

static void recordShortcut(int slot, int vk) {
    int mods = heldModifiers();
    g_bindRec = -1;
    repaint();
    // Escape alone cancels. With a modifier it is recorded like other keys.
    if (!mods && vk == VK_ESCAPE) return;
    bool clears = !mods && (vk == VK_BACK || vk == VK_DELETE);
    // Backspace or Delete alone empties the slot. Key 0 types nothing, so no warning follows.
    g_prefs.bindVk[slot] = clears ? 0 : vk;
    g_prefs.bindMods[slot] = mods;
    savePrefs();
    applyHotkeys();
    if (shortcutTypes(slot)) warnOfLostKey(slot);
}

bool capturePttKey(int vk) {
    if (g_bindRec >= 0) {
        // A modifier alone is swallowed and recording goes on, since the main key is still to
        // come.
        if (!isModifier(vk)) recordShortcut(g_bindRec, vk);
        return true;
    }
    if (!g_capturePtt) return false;
    g_capturePtt = false;
    if (vk != VK_ESCAPE) {
        g_prefs.pttkey = vk;
        savePrefs();
    }
    repaint();
    return true;
}

void endKeyRecording() {
    if (g_bindRec >= 0 || g_capturePtt) repaint();
    g_bindRec = -1;
    g_capturePtt = false;
}
