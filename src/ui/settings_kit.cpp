/*
 * Paints the controls of settings pages and tracks changes that aren't saved yet. A control draws
 * itself from its arguments in each frame and registers its click action on the same rectangle.
 * Pages leave their draft's functions in g_drafts, and the bar, its buttons and the checks call
 * them when they need an answer, so no dirty flag is stored that could be out of date. Choosing
 * another page in the list goes through draftsBlock(), which may start the blink that unsavedBar()
 * shows in later frames. In a frame, drafts come before unsavedBar(), and unsavedBarTop() is asked
 * after it.
 */
#include "ui/settings_kit.h"

#include "ui/anim.h"
#include "ui/draw.h"
#include "ui/frame.h"
#include "ui/ink.h"
#include "ui/press.h"
#include "ui/scroll.h"
#include "ui/text.h"
#include "ui/theme.h"
#include "ui/widgets.h"

std::map<std::string, Draft> g_drafts;
unsigned g_unsavedBlink = 0;
bool g_settingsMsgBad = false;
std::wstring g_settingsMsg;

// Second animations on a widget's rectangle
constexpr unsigned long long CHOSEN = 0x28b7bd766a05068b, NAV_CHOSEN = 0x935172286182d787;

void segmented(RECT r, const std::vector<std::wstring>& labels, int selected, std::function<void(int)> onSelect) {
    fillR(r, 10 * g_dpi, C.nav);
    strokeR(r, 10 * g_dpi, C.border);
    int n = (int)labels.size(), room = r.right - px(8) - r.left;
    // Leaves an empty frame; the divisions by n below need at least one label.
    if (!n) return;
    std::vector<int> widths;
    int sum = 0;
    for (const std::wstring& label : labels) sum += widths.emplace_back(textSize(F[FONT_LABEL], label));
    const int space = (room - sum) / n; // around each label
    if (space < px(8)) {                // too narrow: equal cells, which cut long labels
        widths.assign(n, room / n);
    } else {
        for (int& width : widths) width += space;
        // The first cell takes the rounding rest, so that the cells fill the frame exactly: with
        // room 300, sum 200 and 3 labels, each gets 33 more and the first another 1.
        widths[0] += (room - sum) % n;
    }
    int x = r.left + px(4);
    for (int i = 0; i < n; i++) {
        RECT cell{x, r.top + px(4), x + widths[i], r.bottom - px(4)};
        float h = hovT(cell), chosen = animTo(rectKey(cell) ^ CHOSEN, i == selected, 140);
        // While the old choice fades out, its accent hides the hover colour.
        if (chosen > 0.01f) fillR(cell, 7 * g_dpi, C.accent, (unsigned char)(255 * chosen));
        else if (h > 0.01f) fillR(cell, 7 * g_dpi, C.raised, (unsigned char)(200 * h));
        const RECT words{cell.left + px(3), cell.top, cell.right - px(3), cell.bottom};
        txt(labels[i], words, F[FONT_LABEL], i == selected ? WHITE : mix(C.textDim, C.text, h), TEXT_LEFT | DT_CENTER);
        hit(cell, about(labels[i], [onSelect, i] { onSelect(i); }));
        x = cell.right;
    }
}

void selectBox(RECT r, const std::wstring& label, Action onClick) {
    fillR(r, 9 * g_dpi, mix(C.nav, C.raised, hovT(r)));
    strokeR(r, 9 * g_dpi, C.border);
    // The text ends 28 units before the right edge, just short of the arrow, which begins at 26.
    txt(label, {r.left + px(12), r.top, r.right + px(12) - px(40), r.bottom}, F[FONT_BODY], C.text);
    float size = 14 * g_dpi;
    icon(Ic::ChevronDown, r.right - px(26), r.top + (r.bottom - r.top - size) * 0.5f, size, C.textMuted);
    hit(r, std::move(onClick));
}

static void navItem(RECT r, Ic ic, const wchar_t* label, bool selected, Action onClick) {
    float h = hovT(r), chosen = animTo(rectKey(r) ^ NAV_CHOSEN, selected, 160), size = 17 * g_dpi;
    if (chosen > 0.01f) fillR(r, 9 * g_dpi, C.light ? C.panel : C.raised, (unsigned char)(255 * chosen));
    if (!selected && h > 0.01f) fillR(r, 9 * g_dpi, C.raised, (unsigned char)(140 * h));
    icon(ic, r.left + 12 * g_dpi, r.top + (r.bottom - r.top - size) * 0.5f, size,
         selected ? ink(C.accentHover) : C.textDim);
    txt(label, {r.left + px(38), r.top, r.right + px(38) - px(42), r.bottom},
        selected ? F[FONT_BODY_STRONG] : F[FONT_BODY], selected ? C.text : C.textDim);
    hit(r, std::move(onClick));
}

void settingsNav(RECT area, int width, const std::vector<std::pair<const wchar_t*, Ic>>& entries, int& selected,
                 std::function<void(int)> onSelect, const wchar_t* caption, const wchar_t* title, float radius) {
    RECT column{area.left, area.top, area.left + width, area.bottom};
    if (radius > 0) fillR(column, radius, C.nav);
    // Covers the column except a strip as wide as the radius, so just the left corners stay round.
    // With radius 0 it fills the whole column.
    fillRect({column.left + (int)ceilf(radius), column.top, column.right, column.bottom}, C.nav);
    int left = area.left + px(12), right = left + width - px(24), textLeft = left + px(10);
    int textRight = textLeft + width - px(24), top = area.top + px(16), titleTop = area.top + px(34);
    txt(caption, {textLeft, top, textRight, top + px(18)}, F[FONT_CAPTION], C.textMuted);
    txt(title, {textLeft, titleTop, textRight, titleTop + px(30)}, F[FONT_TITLE], C.text);

    const int ROW = px(40), count = (int)entries.size(), AREA = SCROLL_PANEL2;
    RECT list{column.left, area.top + px(74), column.right, area.bottom};
    static int shown = -1; // a page opened from elsewhere has to be scrolled into view
    // Moves no further than needed. With rows of 40, a list 300 high and page 9 selected, the
    // limits are 100 and 360: offset 0 becomes 100, which puts the row at the bottom edge. A lower
    // limit below 0 does no harm, as scrollArea() limits the offset next.
    if (std::exchange(shown, selected) != selected)
        g_scroll[AREA] = g_scrollTo[AREA] =
            std::clamp<float>(g_scrollTo[AREA], (selected + 1) * ROW - (list.bottom - list.top), selected * ROW);
    scrollArea(list, AREA, count * ROW + px(12) - (list.bottom - list.top));
    Clip clip(list);
    // Clip affects the drawing alone. The click areas added from here on are cut to the list by
    // clipHits(), or rows scrolled under the title would still take clicks.
    size_t regions = g_ctx->hits.size();
    for (int i = 0, y = list.top - (int)lroundf(g_scroll[AREA]); i < count; i++, y += ROW)
        navItem({left, y, right, y + px(38)}, entries[i].second, entries[i].first, i == selected,
                about(i, [onSelect, i, open = i == selected] {
                    if (open || !draftsBlock()) onSelect(i); // because Save and Discard are for the visible page
                }));
    clipHits(regions, list);
}

// ---- unsaved changes ----

void draft(const std::string& key, std::function<bool()> dirty, std::function<void()> save,
           std::function<void()> discard) {
    // Replaces the entry of the same key, so registering in each frame doesn't pile up drafts.
    g_drafts[key] = {std::move(dirty), std::move(save), std::move(discard)};
}

// A draft without a `dirty` function counts as unchanged; calling an empty std::function would
// throw.
static bool isDirty(const Draft& d) { return d.dirty && d.dirty(); }

bool draftDirty(const std::string& key) {
    auto found = g_drafts.find(key);
    return found != g_drafts.end() && isDirty(found->second);
}

bool anyDraftDirty() {
    return std::any_of(g_drafts.begin(), g_drafts.end(), [](const auto& entry) { return isDirty(entry.second); });
}

// discardAll and saveAll work on a copy, because saving may close the dialog, which clears the drafts.
static void discardAll() {
    for (auto& [key, d] : std::map(g_drafts))
        if (isDirty(d) && d.discard) d.discard();
    // A page that is still open registers its draft again in its next frame.
    std::erase_if(g_drafts, [](const auto& entry) { return isDirty(entry.second); }); // those that are still dirty
    g_unsavedBlink = 0;
    g_settingsMsg.clear();
}

// Clears the message first, so that one set by a `save` remains; discardAll() clears it last.
// Drafts stay registered, so the bar remains for as long as one of them reports changes. They are
// saved in the order of their keys.
static void saveAll() {
    g_settingsMsg.clear();
    for (auto& [key, d] : std::map(g_drafts))
        if (isDirty(d) && d.save) d.save();
    g_unsavedBlink = 0;
}

// Takes the longest wording that fits; the last one of each kind is used even if it doesn't.
static const wchar_t* barMessage(bool blinking, int room) {
    auto fits = [room](const wchar_t* text) { return textSize(F[FONT_LABEL], text) <= room; };
    if (blinking) {
        const wchar_t* full = L"Save, discard - or close again to leave";
        return fits(full) ? full : L"Close again to leave";
    }
    for (const wchar_t* text : {L"Do you want to save or discard the changes?", L"Save or discard your changes?"})
        if (fits(text)) return text;
    return L"Unsaved changes";
}

static int g_barTop = 0;
static unsigned g_barFrame = 0; // g_paintAt of the frame that had room for it

// A position from an earlier frame doesn't count, so once the settings are closed this is the
// window's height again.
int unsavedBarTop() { return g_barTop && g_barFrame == g_paintAt ? g_barTop : g_H; }

void unsavedBar(RECT area, int x, int w) {
    g_barTop = area.bottom - px(74); // set also without a bar, so that notices leave room for one
    g_barFrame = g_paintAt;
    if (!anyDraftDirty()) return;
    constexpr unsigned BLINK_MS = 1600, SHAKE_MS = 450;
    // Unsigned, so the difference stays right when the tick counter wraps around.
    unsigned dt = ptick() - g_unsavedBlink;
    bool blinking = g_unsavedBlink && dt < BLINK_MS;
    // Swings about every 176 ms and fades evenly: up to 6 units at first, 3 after 225 ms, none
    // from 450 ms on.
    float shake = blinking && dt < SHAKE_MS ? (1 - dt / (float)SHAKE_MS) * 6 * g_dpi * sinf(dt / 28.0f) : 0;

    // The shake is part of `left`, from which everything below is placed, so text and buttons move
    // with the bar.
    int left = x - px(10) + (int)shake, top = g_barTop, height = px(58);
    RECT bar{left, top, left + w + px(20), top + height};
    shadow(bar, 12 * g_dpi, px(14), 110);
    if (blinking) {
        float pulse = sinf(dt / 90.0f) * 0.5f + 0.5f;
        fillR(bar, 12 * g_dpi, soft(C.raised, RED, 0.16f + 0.1f * pulse));
        // The pulse runs from 0 to 1, so the opacity stays within 160 to 255.
        strokeR(bar, 12 * g_dpi, RED, 2 * g_dpi, (unsigned char)(95 * pulse + 160));
        g_animating = true;
    } else {
        fillR(bar, 12 * g_dpi, C.raised);
        strokeR(bar, 12 * g_dpi, C.border);
    }
    hit(bar); // so that clicks don't reach the page below

    // Laid out from the right. With w = 600 at normal scale the bar is 620 wide, Save begins at
    // 512, Discard at 408, and 354 remain for the text.
    int bw = px(96), bh = px(36), save = bar.right - px(12) - bw, discard = save - px(8) - bw;
    int buttonTop = top + (height - bh) / 2, room = discard - (left + px(54));
    const COLORREF warning = ink(RED, soft(C.raised, RED, 0.26f)); // the bar at its reddest
    icon(Ic::Info, left + 16 * g_dpi, top + 19 * g_dpi, 20 * g_dpi, blinking ? warning : ink(C.accent));
    txt(barMessage(blinking, room), {left + px(46), top, left + px(46) + room, top + height}, F[FONT_LABEL],
        blinking ? warning : C.text);
    button({discard, buttonTop, discard + bw, buttonTop + bh}, L"Discard", BtnKind::Subtle, discardAll);
    // One changed draft that can be saved is enough; saveAll() skips those that can't.
    bool canSave =
        std::ranges::any_of(g_drafts, [](const auto& entry) { return isDirty(entry.second) && entry.second.save; });
    button({save, buttonTop, save + bw, buttonTop + bh}, L"Save", BtnKind::Accent, saveAll, Ic::None, canSave);
}

void blinkUnsaved() {
    clickOnce(); // else a double click would close the page before the warning can be read
    g_unsavedBlink = ptick();
    startAnim();
    repaint();
    MessageBeep(MB_ICONEXCLAMATION);
}

// Not a mere query: each call with unsaved changes restarts the blink and beeps. Painting code
// should ask anyDraftDirty() instead.
bool draftsBlock() {
    if (!anyDraftDirty()) return false;
    blinkUnsaved();
    return true;
}
