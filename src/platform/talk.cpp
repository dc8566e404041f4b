// The push-to-talk key. In a text field it may type as well: a tap writes, and holding it talks. Until it is clear
// which the user does, the letter is in the field; it is removed if the key is held.
#include "platform/caret.h"
#include "platform/edit_internal.h"

static std::optional<EditSnapshot> g_before; // the field before a press that may turn out to talk
static QvWnd* g_field = nullptr;             // that field, or the window that passes characters on to a drawn box
static int g_heldKey = 0; // the key that talks and writes nothing until it is released, even if the call ends before

void qv_talkWith(int vk) { qvs().talkKey = vk; }

bool qv_mayTalk() { return g_before.has_value(); }

bool qv_talkTypes(const SDL_Keysym& key) {
    if (g_heldKey && qv_keyOf(key) == g_heldKey) return true;
    return key.unused & QV_TYPES && (qv_takesText(GetFocus()) || qv_drawnBox()) && qv_keyOf(key) == qvs().talkKey;
}

void qv_notePress(const SDL_Keysym& key, bool repeat) {
    constexpr UINT TAP_MS = 200;
    if (qv_isModifier(key)) return;
    if (!repeat && qv_keyOf(key) == g_heldKey) g_heldKey = 0; // another program got its release
    if (qv_keyOf(key) != qvs().talkKey) g_before.reset(); // fast writers press the next key before releasing this one
    else if (!g_before && !repeat && qv_talkTypes(key) && !qv_isShortcut(key)) {
        g_field = GetFocus();
        g_before = qv_takesText(g_field) ? editSnapshot(g_field) : EditSnapshot();
        SetTimer(g_field, QV_TAP_TIMER, TAP_MS, nullptr);
    }
}

void qv_noteRelease(const SDL_Keysym& key) {
    const int vk = qv_keyOf(key);
    if (vk == g_heldKey) g_heldKey = 0;
    if (vk != qvs().talkKey) return;
    g_before.reset();
    qvs().keys[vk] = 0;
}

void qv_heldToTalk() {
    if (g_before && !qvs().keyboardAway && qv_alive(g_field)) {
        qv_endWord(); // the input method forgets the letter, too
        g_heldKey = qvs().talkKey;
        qvs().keys[g_heldKey] = 1;
        if (qv_takesText(g_field) && !qv_drawnBox()) editRestore(g_field, *g_before);
        else qv_postInput(g_field, WM_CHAR, VK_BACK, 1);
    }
    g_before.reset();
}
