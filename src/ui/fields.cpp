#include "ui/fields.h"

#include "base/text.h"
#include "platform/clipboard.h"
#include "platform/reading.h"
#include "ui/anim.h"
#include "ui/control.h"
#include "ui/draw.h"
#include "ui/fieldtap.h"
#include "ui/focus.h"
#include "ui/frame.h"
#include "ui/press.h"
#include "ui/text.h"
#include "ui/theme.h"
#include "ui/widgets.h"
#include "ui/writing.h"

EditSlot g_f[FIELD_COUNT];
int g_focusField = -1, g_lastField = -1;
unsigned g_lettersTyped = 0, g_wroteAt = 0;
double g_lastInputAt = 0;
bool g_fieldsHidden = false;
const std::map<int, std::wstring>* g_heldTexts = nullptr;
RECT g_fieldClip;
FieldCover g_fieldCover;
std::vector<int> g_tab;
void (*g_fieldTap)(int, const RECT&) = nullptr;

constexpr unsigned long long FOCUSED = 0xcc623af8783354e7; // second animation on a field's rectangle
constexpr wchar_t MASK = 0x25CF;

// ---- texts ----

std::wstring ftext(int slot) {
    if (g_heldTexts)
        if (auto held = g_heldTexts->find(slot); held != g_heldTexts->end()) return held->second;
    return controlText(g_f[slot].hwnd);
}

std::string fstr(int slot) {
    std::wstring text = ftext(slot);
    std::erase(text, L'\r');
    return U(text);
}

static std::string inAscii(int slot) { // names and codes are ASCII, but keyboards of other scripts may write others
    std::wstring text = ftext(slot);
    // Names and codes are often copied with marks that can't be seen, and with the special blanks of web pages.
    std::erase_if(text, [](wchar_t c) { return isInvisible(c) && !wcwidth(c); });
    for (wchar_t& c : text) c = isInvisible(c) ? L' ' : qv::asciiOf(c);
    return U(text);
}

std::string nameIn(int slot) {
    const std::string name = trim(inAscii(slot));
    return name.starts_with('@') ? name.substr(1) : name;
}

std::string codeIn(int slot) {
    std::string code = inAscii(slot);
    for (char& c : code) c = char(std::max<signed char>(c, ' ')); // no code contains the quotes or dashes of web pages
    code = trim(code);
    std::string digits = code;
    std::erase(digits, ' ');
    return digits.size() == 6 && digits.find_first_not_of("0123456789") == digits.npos ? digits : code;
}

void fset(int slot, const std::wstring& text) {
    std::wstring lines;
    for (wchar_t c : text) {
        if (c == L'\n' && (lines.empty() || lines.back() != L'\r')) lines += L'\r';
        lines += c;
    }
    SetWindowTextW(g_f[slot].hwnd, lines.c_str());
}

bool typedInto(int slot) { return SendMessageW(g_f[slot].hwnd, EM_CANUNDO, 0, 0) && !ftext(slot).empty(); }

void wroteByHand() {
    g_lettersTyped++;
    g_wroteAt = GetTickCount();
}

long long g_heedsFrom = 0;

void ignoreTyping() {
    constexpr int PAUSE_MS = 1500;
    g_heedsFrom = (long long)GetTickCount64() + PAUSE_MS;
}
void heedTyping() { g_heedsFrom = 0; }
bool isTypingIgnored() { return (long long)GetTickCount64() < g_heedsFrom; }

bool mayBeWriting() {
    constexpr unsigned CLICK_MS = 1000; // letters may follow a click
    return GetTickCount() - g_wroteAt < SENTENCE_MS || GetTickCount() - g_pressedAt < CLICK_MS;
}

bool isPaste(unsigned vk) { return (vk == 'V' && held(VK_CONTROL)) || (vk == VK_INSERT && held(VK_SHIFT)); }

std::string copiedText() {
    const std::string text = qv_clipboardText().value_or("");
    std::string lines; // CR LF is one line end
    for (size_t i = 0; i < text.size(); i++)
        if (text[i] != '\r' || text[i + 1] != '\n') lines += text[i] == '\r' ? '\n' : text[i];
    return lines;
}

// ---- the field in a frame ----

HFONT fieldFont(int slot) {
    return slot == FIELD_LOGIN_CODE || slot == FIELD_VERIFY_CODE || slot == FIELD_FORGOT_CODE ? F[FONT_HEADING]
                                                                                              : F[FONT_BODY];
}

// Returns the place of the control in its frame. It is as high as its lines, so that the text is vertically centred.
static RECT controlRect(int slot, const RECT& r, int padRight, int padLeft) {
    const EditSlot& f = g_f[slot];
    bool composer = slot == FIELD_COMPOSER;
    int side = px(composer ? 14 : 12), lines = 1;
    RECT inner{r.left + std::max(side, padLeft), r.top + px(10), r.right - side - padRight, r.bottom - px(10)};
    if (f.multiline && !composer) return inner;
    if (composer) lines = std::clamp((int)SendMessageW(f.hwnd, EM_GETLINECOUNT, 0, 0), 1, 8); // then it scrolls
    int height = lines * lineHeight(fieldFont(slot));
    inner.top = r.top + (r.bottom - r.top - height) / 2;
    inner.bottom = inner.top + height;
    return inner;
}

static bool covered(const RECT& r) {
    bool clipped = g_fieldClip.left < g_fieldClip.right && (r.top < g_fieldClip.top || r.bottom > g_fieldClip.bottom);
    RECT common;
    return g_fieldsHidden || clipped || IntersectRect(&common, &r, &g_fieldCover.panel);
}

// Paints the text as the control does, where the control itself would cover a dialog.
static void paintContent(int slot, RECT r) {
    const EditSlot& f = g_f[slot];
    unsigned flags = f.multiline ? DT_WORDBREAK | DT_EDITCONTROL : TEXT_LEFT;
    std::wstring text = ftext(slot);
    COLORREF colour = C.text;
    if (f.password && !f.revealed) text.assign(text.size(), MASK);
    if (text.empty()) {
        wchar_t cue[256] = {};
        SendMessageW(f.hwnd, EM_GETCUEBANNER, (WPARAM)cue, std::size(cue));
        text = cue;
        colour = mix(f.lastBg, C.text, 0.5f); // as the control does
    }
    if (text.empty()) return;
    Clip clip(r);
    InflateRect(&r, -1, 0); // the control's own margin
    txt(text, r, fieldFont(slot), colour, flags);
}

void field(int slot, RECT r, std::function<void()> onEnter, COLORREF bg, int padRight, int padLeft) {
    EditSlot& f = g_f[slot];
    if (g_fieldTap) g_fieldTap(slot, r);
    bool live = !covered(r);
    float focus = animTo(rectKey(r) ^ FOCUSED, live && GetFocus() == f.hwnd, 140);
    COLORREF colour = bg ? bg : mix(C.nav, C.panel, focus);
    float radius = (slot == FIELD_COMPOSER ? 18 : 9) * g_dpi;
    if (focus > 0.01f) {
        RECT glow = r;
        InflateRect(&glow, px(3), px(3));
        fillR(glow, radius + 3 * g_dpi, C.accent, (unsigned char)(45 * focus));
    }
    fillR(r, radius, colour);
    strokeR(r, radius, mix(C.border, C.accent, focus));
    // A ringing call darkens the frame. The control lies above the frame, so its background has to be darker, too.
    if (live && g_fieldCover.alpha) colour = mix(colour, g_fieldCover.shade, g_fieldCover.alpha / 255.0f);
    if (colour != f.lastBg && f.shown) InvalidateRect(f.hwnd, nullptr, TRUE);
    f.lastBg = colour;

    const RECT place = controlRect(slot, r, padRight, padLeft);
    if (!live) return paintContent(slot, place);
    f.editRect = place;
    f.placed = true;
    f.onEnter = std::move(onEnter);
    g_tab.push_back(slot);
    hit(r, [slot] { SetFocus(g_f[slot].hwnd); }); // for a click on the margin
}

void revealPassword(int slot, bool reveal) {
    g_f[slot].revealed = reveal;
    SendMessageW(g_f[slot].hwnd, EM_SETPASSWORDCHAR, reveal ? 0 : MASK, 0);
}

void tabInto(int slot) {
    const EditSlot& f = g_f[slot];
    if (!f.multiline) SendMessageW(f.hwnd, EM_SETSEL, 0, -1);
    if (f.shown) SetFocus(f.hwnd);
    else g_focusField = slot;
}

void refocus(int slot) { g_focusField = g_lastField >= 0 && g_f[g_lastField].shown ? g_lastField : slot; }

void eyeButton(RECT r, std::initializer_list<int> slots) {
    int size = px(30), left = r.right - px(38), top = r.top + (r.bottom - r.top - size) / 2;
    bool revealed = g_f[*slots.begin()].revealed;
    auto turn = [slots = std::vector<int>(slots), reveal = !revealed] {
        for (int slot : slots) revealPassword(slot, reveal);
        refocus(slots[0]);
    };
    iconButton({left, top, left + size, top + size}, revealed ? Ic::EyeOff : Ic::Eye, about(*slots.begin(), turn),
               false, 0, revealed ? L"Hide password" : L"Show password");
}
