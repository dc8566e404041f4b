// The page "Appearance": themes and accent colours, each with a preview.
#include "settings/user/pages.h"

#include "app/roof.h"
#include "store/clock.h"
#include "store/records.h"
#include "ui/ui.h"

namespace {

const wchar_t* const THEME_NAMES[] = {L"Dark", L"Midnight", L"Light"};
enum { BG, NAV, PANEL, RAISED, HOVER, BORDER, ALT, TEXT, TEXT_DIM, TEXT_MUTED }; // indexes of Theme::slots

bool ownAccent() { return g_prefs.caccent >= 0 && g_me.plusUntil > serviceNow(); }

void chooseTheme(int theme) {
    g_prefs.theme = theme;
    coloursChanged();
}

void chooseAccent(int accent) {
    if (ownAccent()) g_prefs.caccent = -1; // or it would hide the chosen one
    g_prefs.accent = accent;
    coloursChanged();
}

void checkMark(float x, float y, COLORREF ground) {
    fillCircle(x, y, 10 * g_dpi, ground);
    icon(Ic::Check, x - 6.5f * g_dpi, y - 6.5f * g_dpi, 13 * g_dpi, WHITE);
}

// Paints a small picture of the main window, in units of 1/160 of its width. The `%` vary the lengths of lines.
void paintMiniature(RECT r, const Theme& theme) {
    const COLORREF* c = theme.slots;
    float unit = (r.right - r.left) / 160.0f;
    auto box = [&](float x, float y, float w, float h, float radius, COLORREF colour) {
        fillRF(r.left + x * unit, r.top + y * unit, w * unit, h * unit, radius * unit, colour);
    };
    int column = r.left + int(18 * unit), chat = r.left + int(58 * unit);
    fillR(r, 10 * g_dpi, c[BG]);
    fillR({chat, r.top, r.right, r.bottom}, 10 * g_dpi, c[PANEL]);
    fillRect({chat, r.top, chat + px(12), r.bottom}, c[PANEL]); // only its right corners are round
    fillRect({column, r.top, chat, r.bottom}, c[NAV]);
    for (int i = 0; i < 3; i++) box(4.5f, 8 + 13 * i, 9, 9, 3, i ? c[BORDER] : C.accent);
    box(21, 19, 34, 10, 3, c[theme.light ? PANEL : HOVER]);
    box(24, 9, 22, 3.5f, 1.75f, c[TEXT_DIM]);
    for (int i = 0; i < 4; i++) box(24, 22.5f + 11 * i, 26 - i * 7 % 12, 3, 1.5f, i ? c[BORDER] : c[TEXT_DIM]);
    for (int i = 0; i < 3; i++) {
        float y = 11 + 22 * i;
        box(66, y, 11, 11, 5.5f, AVATAR_COLORS[i + 1]);
        box(82, y + 0.5f, 20 + i * 7 % 10, 3.5f, 1.75f, c[TEXT]);
        box(82, y + 7.5f, 66 - i * 23 % 30, 3, 1.5f, mix(c[PANEL], c[TEXT_MUTED], 0.6f));
    }
    box(66, 80, 86, 13, 5, c[theme.light ? HOVER : RAISED]);
    box(141, 82.5f, 8, 8, 4, C.accent);
}

void themeTile(RECT picture, int theme) {
    RECT tile{picture.left, picture.top, picture.right, picture.bottom + px(30)}, ring = picture;
    bool chosen = g_prefs.theme == theme;
    float over = hovT(tile);
    paintMiniature(picture, THEMES[theme]);
    strokeR(picture, 10 * g_dpi, mix(C.border, C.textMuted, chosen ? 0 : over));
    if (chosen) {
        InflateRect(&ring, px(4), px(4));
        strokeR(ring, 14 * g_dpi, C.accent, 2 * g_dpi);
        checkMark(picture.right - 16 * g_dpi, picture.top + 16 * g_dpi, C.accent);
    }
    txt(THEME_NAMES[theme], {tile.left, picture.bottom + px(10), tile.right, tile.bottom}, F[FONT_LABEL],
        chosen ? C.text : mix(C.textMuted, C.text, over), TEXT_CENTRE);
    hit(tile, [theme] { chooseTheme(theme); });
}

Row themeRow(const PageColumn& col) {
    int gap = px(16), w = (insideWidth(col) - 2 * gap) / 3, h = w * 100 / 160;
    return Row().withBelow(h + px(30), [=](RECT r) {
        for (int i = 0, x = r.left; i < 3; i++, x += w + gap) themeTile({x, r.top, x + w, r.top + h}, i);
    });
}

void accentTile(RECT tile, int accent) {
    const Accent& a = ACCENTS[accent];
    COLORREF colour = C.light ? a.light : a.dark;
    bool chosen = g_prefs.accent == accent && !ownAccent();
    float x = (tile.left + tile.right) / 2.0f, y = tile.top + 25 * g_dpi, over = hovT(tile);
    if (chosen) { // a ring around it
        fillCircle(x, y, 25 * g_dpi, colour);
        fillCircle(x, y, 23 * g_dpi, cardColour());
    }
    fillCircle(x, y, (chosen ? 20 : 20 + 2 * over) * g_dpi, colour);
    if (chosen) icon(Ic::Check, x - 9 * g_dpi, y - 9 * g_dpi, 18 * g_dpi, WHITE);
    txt(a.name, {tile.left, tile.bottom - px(20), tile.right, tile.bottom}, F[FONT_LABEL],
        chosen ? C.text : mix(C.textMuted, C.text, over), TEXT_CENTRE);
    hit(tile, [accent] { chooseAccent(accent); });
}

void paintAccents(RECT r) {
    int count = int(std::size(ACCENTS)), w = (r.right - r.left) / count;
    for (int i = 0; i < count; i++) accentTile({r.left + i * w, r.top, r.left + (i + 1) * w, r.bottom}, i);
}

} // namespace

void coloursChanged() {
    applyTheme();
    themeChanged();
    prefChanged();
}

void appearancePage(PageColumn& col) {
    group(col, L"Theme", {themeRow(col)});
    const wchar_t* text = ownAccent() ? L"Your own colour from Quor+ is in use. Picking one here replaces it."
                                      : L"For buttons, links and whatever is selected.";
    group(col, L"Colour", {Row(L"Accent", text).withBelow(px(76), paintAccents)});
    group(col, L"Motion",
          {prefSwitch(L"Animations", L"Things glide and fade instead of jumping into place.", &Prefs::anim,
                      readMotionSetting)});
}
