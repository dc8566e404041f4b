// Four messages that show how the edited role looks in chat, with and without its icon and its tag.
#include "base/text.h"
#include "modals/stack.h"
#include "people/roles.h"
#include "settings/server/tabs.h"
#include "ui/ink.h"
#include "ui/ui.h"

namespace {

// Paints the samples with the user's own name and avatar and with the colour, icon and tag of the
// draft, so they show edits before they are saved. rolePreview works out icon and tag once, and
// each sample then leaves out the parts it is meant to lack. markWidth measures what paintMark
// draws, so the two must change together: paintSample uses the width to keep room for the mark and
// to place the time behind it.
struct Sample {
    const wchar_t* title;
    bool icon, tag;
    const wchar_t* message;
};
const Sample SAMPLES[] = {
    {L"Icon and tag: one box, icon first", true, true, L"anyone up for a few rounds?"},
    {L"Only an icon: no box", true, false, L"yes! hop into Gaming"},
    {L"Only a tag", false, true, L"on my way"},
    {L"Neither", false, false, L"two minutes"},
};
const int SAMPLE_H = 64;

int markWidth(Ic mark, const std::wstring& tag) { // with the gap behind it
    if (tag.empty()) return mark == Ic::None ? 0 : px(20);
    return textSize(F[FONT_TINY], tag) + px(12) + (mark == Ic::None ? 0 : px(15)) + px(6);
}

void paintMark(int x, int y, Ic mark, const std::wstring& tag) {
    COLORREF colour = editedRoleColour();
    if (tag.empty()) return icon(mark, x, y + px(1), 15 * g_dpi, ink(colour));
    // markWidth includes the gap of 6 behind the mark, which isn't part of the box.
    RECT pill{x, y, x + markWidth(mark, tag) - px(6), y + px(17)};
    const COLORREF ground = soft(C.nav, colour, 0.2f);
    fillR(pill, 5 * g_dpi, ground);
    colour = ink(colour, ground);
    icon(mark, x + px(6), y + 2.5f * g_dpi, 12 * g_dpi, colour);
    // The text starts after the padding of 6 and, with an icon, the 15 that markWidth adds for it:
    // 6 + 15 = 21.
    pill.left += px(mark == Ic::None ? 6 : 21);
    txt(tag, pill, F[FONT_TINY], colour);
}

void paintSample(int x, int y, int right, const Sample& sample, Ic mark, const std::wstring& tag) {
    std::wstring name = wname(g_me.id);
    txt(sample.title, {x, y, right, y + px(16)}, F[FONT_CAPTION], C.textMuted);
    avatar(x, y + px(22), px(30), g_me.id, name);
    x += px(40);
    txt(sample.message, {x, y + px(38), right, y + px(56)}, F[FONT_SMALL], C.text);

    int top = y + px(20), bottom = top + px(18), after = px(6) + markWidth(mark, tag) + px(34); // for mark and time
    // A long name is cut off early enough that the mark and the time still fit before the right
    // edge.
    int nameEnd = std::min(x + textSize(F[FONT_LABEL], name) + px(4), right - after);
    txt(name, {x, top, nameEnd, bottom}, F[FONT_LABEL], ink(editedRoleColour()));
    x = nameEnd + px(6);
    paintMark(x, y + px(21), mark, tag);
    x += markWidth(mark, tag);
    txt(L"20:41", {x, top, x + px(40), bottom}, F[FONT_CAPTION], C.textMuted);
}

} // namespace

void rolePreview(PageColumn& col, long long rid) {
    std::wstring tag = ftext(FIELD_ROLE_TAG);
    // Without a tag the role's name stands in, so the samples with a tag still have text to show.
    tag = (tag.empty() ? W(roleOf(rid).name) : tag).substr(0, ROLE_TAG_LETTERS);
    Ic mark = g_mo.roleIcon > 0 && g_mo.roleIcon < ROLE_ICON_COUNT ? ROLE_ICONS[g_mo.roleIcon] : Ic::None;
    int columns = col.w < px(500) ? 1 : 2, w = (col.w - px(28)) / columns;

    pageHeading(col, L"How it looks in chat");
    // At a scale of 1, one column gives 64 * 4 + 14 = 270 and two give 64 * 4 / 2 + 14 = 142.
    RECT box = col.row(px(SAMPLE_H) * int(std::size(SAMPLES)) / columns + px(14));
    fillR(box, 12 * g_dpi, C.nav);
    strokeR(box, 12 * g_dpi, C.alt);
    int i = 0;
    for (const Sample& sample : SAMPLES) {
        int x = col.x + px(14) + i % columns * w, y = col.y + px(10) + i / columns * px(SAMPLE_H);
        paintSample(x, y, x + w - px(6), sample, sample.icon ? mark : Ic::None, sample.tag ? tag : L"");
        i++;
    }
    col.y = box.bottom + px(16);
}
