/*
 * Lays out and paints the cards of the settings, and builds ready-made rows for preferences, for
 * choosing people or servers, and for form fields. The functions that extend a Row paint nothing:
 * they store sizes, painters and actions in it. group() then measures all rows, paints the card
 * behind them and runs the painters from top to bottom while col.y moves along, so a size must be
 * known before its painter runs. Rows for preferences write to g_prefs when clicked and end in
 * prefChanged(), whereas a choice row reports each change through Choice::change and leaves the
 * set alone.
 */
#include "settings/user/rows.h"

#include "base/text.h"
#include "people/badges.h"
#include "platform/reading.h"
#include "store/order.h"
#include "store/people.h"
#include "store/records.h"
#include "ui/ink.h"
#include "ui/longlist.h"
#include "ui/ui.h"

namespace {

const int PAD = 16, CONTROL_H = 36, GAP = 8, GROUP_GAP = 24;

// ---- the layout of a row ----

struct RowLayout {
    int left = 0, right = 0; // of the texts
    // textH is the wrapped text alone, headH the part with title, text and controls, and height
    // adds the `below` box with its padding.
    int textH = 0, headH = 0, height = 0;
};

RowLayout layOut(const PageColumn& col, const Row& row) {
    RowLayout at{col.x + px(PAD), col.right() - px(PAD)};
    if (row.lead.size) at.left += row.lead.size + px(12);
    // Example without scaling: a column from 0 to 600 ends its content at 584. Controls of 44 and
    // 84 take 52 and 92 with their gaps, and one more gap puts the end of the texts at 432.
    // paintHead starts two gaps later, at 448, and the last control ends at 584 again.
    for (const Row::Box& control : row.controls) at.right -= control.size + px(GAP);
    if (!row.controls.empty()) at.right -= px(GAP); // texts and controls are two gaps apart
    // The minimum keeps the width for measuring positive if the controls leave hardly any room.
    at.textH = measureTextH(row.text, F[FONT_SMALL], std::max(at.right - at.left, px(40)));
    // A text 34 high gives a head of 80. Title and text together take 22 + 34 = 56, so paintHead
    // leaves 12 above and below.
    at.headH = row.title.empty() ? px(PAD) : std::max(px(56), px(46) + at.textH);
    at.height = at.headH + (row.below.size ? row.below.size + px(PAD) : 0);
    return at;
}

void paintHead(const PageColumn& col, const Row& row, const RowLayout& at) {
    int middle = col.y + at.headH / 2, top = middle - (px(22) + at.textH) / 2;
    if (row.click) {
        // The whole head can be clicked. Only the painted highlight is 4 units smaller on each
        // side.
        RECT r = col.row(at.headH), face = r;
        InflateRect(&face, -px(4), -px(4));
        if (float over = hovT(r); over > 0.01f) fillR(face, 9 * g_dpi, C.hover, BYTE(170 * over));
        hit(r, row.click);
    }
    if (int side = row.lead.size)
        row.lead.paint({col.x + px(PAD), middle - side / 2, col.x + px(PAD) + side, middle - side / 2 + side});
    // Colour 0 stands for "not set", so pure black can't be chosen for a title or text.
    textOrTip(row.title, {at.left, top, at.right, top + px(21)}, F[row.titleColour ? FONT_BODY_STRONG : FONT_BODY],
              row.titleColour ? row.titleColour : C.text);
    if (at.textH)
        txt(row.text, {at.left, top + px(22), at.right, top + px(24) + at.textH}, F[FONT_SMALL],
            row.textColour ? row.textColour : C.textMuted, DT_WORDBREAK);

    int x = at.right + 2 * px(GAP), y = middle - px(CONTROL_H) / 2;
    for (const Row::Box& control : row.controls) {
        control.paint({x, y, x + control.size, y + px(CONTROL_H)});
        x += control.size + px(GAP);
    }
}

void paintRow(PageColumn& col, const Row& row, const RowLayout& at) {
    // Without a title, lead, controls and click are ignored as well. A row that uses them needs a
    // title.
    if (!row.title.empty()) paintHead(col, row, at);
    int top = col.y + at.headH;
    if (row.below.size) row.below.paint({col.x + px(PAD), top, col.right() - px(PAD), top + row.below.size});
    col.y += at.height;
}

} // namespace

void group(PageColumn& col, const std::wstring& heading, const std::vector<Row>& rows) {
    if (!heading.empty()) pageHeading(col, heading);
    std::vector<RowLayout> layouts;
    int height = 0;
    // The card lies behind its rows and is painted first, so the total height has to be known
    // before. The layouts are kept, which spares measuring the texts twice. An empty list would
    // give a card of height 0, so callers with a variable list check for that.
    for (const Row& row : rows) height += layouts.emplace_back(layOut(col, row)).height;
    card(col.row(height));
    for (size_t i = 0; i < rows.size(); i++) {
        if (i) cardLine(col);
        paintRow(col, rows[i], layouts[i]);
    }
    col.y += px(GROUP_GAP);
}

void dangerGroup(PageColumn& col, Row row) {
    // The row was passed by value, so the caller's colours stay as they are.
    row.titleColour = ink(RED);
    row.textColour = C.textDim;
    RowLayout at = layOut(col, row);
    fillR(col.row(at.height), 13 * g_dpi, soft(C.panel, RED, 0.08f));
    // The same rectangle as in the line above, because only paintRow moves col.y.
    strokeR(col.row(at.height), 13 * g_dpi, RED, 1, 90);
    paintRow(col, row, at);
    col.y += px(GROUP_GAP);
}

// Must match the rectangle that paintRow hands to the `below` painter, since callers use it to
// measure wrapped texts and to lay out chips.
int insideWidth(const PageColumn& col) { return col.w - 2 * px(PAD); }

// In a small window, controls are narrower to leave room for the texts.
static bool narrowPage() { return paneRect().right - paneRect().left < px(820); }

int controlWidth() { return px(narrowPage() ? 230 : 262); }

// ---- what a row may hold ----

Row& Row::withIcon(Ic ic, COLORREF colour) {
    if (!colour) colour = C.accent;
    lead = {px(36), [=](RECT r) {
                COLORREF ground = soft(cardColour(), colour, 0.16f);
                fillR(r, 10 * g_dpi, ground);
                icon(ic, r.left + 9 * g_dpi, r.top + 9 * g_dpi, 18 * g_dpi, ink(colour, ground));
            }};
    return *this;
}

Row& Row::withRadio(bool chosen, Action choose) {
    constexpr unsigned long long CHOSEN = 0x6f1d3a90c25be847; // tells this animation from the hover, see rectKey
    click = std::move(choose);
    lead = {px(20), [chosen](RECT r) {
                float x = (r.left + r.right) / 2.0f, y = (r.top + r.bottom) / 2.0f;
                float on = animTo(rectKey(r) ^ CHOSEN, chosen, 140);
                fillCircle(x, y, 10 * g_dpi, mix(edge(), C.accent, on));
                // Off, a disc of 8.5 covers all but a ring of 1.5. On, it shrinks to a white dot
                // of 4 inside the accent colour.
                fillCircle(x, y, (8.5f - 4.5f * on) * g_dpi, mix(C.nav, WHITE, on));
            }};
    return *this;
}

Row& Row::withSwitch(bool on, Action flip) {
    // Looks only at the controls added so far, so a switch that shares its row with others has to
    // be added after them.
    if (controls.empty()) click = flip; // a click that misses another control must not switch it
    controls.push_back({px(44), [=](RECT r) { toggle(r, on, flip); }});
    return *this;
}

Row& Row::withButton(const std::wstring& label, BtnKind kind, Action press, bool enabled, Ic ic) {
    // An icon takes 25 units more. A label 60 wide gives 92, or 117 with an icon, and one of 40
    // without an icon gets the minimum of 84.
    int w = std::max(px(84), textSize(F[FONT_BUTTON], label) + px(ic == Ic::None ? 32 : 57));
    controls.push_back({w, [=](RECT r) { button(r, label, kind, press, ic, enabled); }});
    return *this;
}

Row& Row::withSlider(float share, const std::wstring& reading, std::function<void(float)> slide) {
    controls.push_back(
        {px(narrowPage() ? 190 : 270), [=](RECT r) {
             // The reading has a fixed place of 60 units, so the slider keeps its length when the
             // number gets longer.
             slider({r.left + px(8), r.top, r.right - px(70), r.bottom}, share, slide);
             txt(reading, {r.right - px(60), r.top, r.right, r.bottom}, F[FONT_SMALL], C.textDim, TEXT_RIGHT);
         }});
    return *this;
}

Row& Row::withSegments(const std::vector<std::wstring>& labels, int chosen, std::function<void(int)> choose) {
    controls.push_back({controlWidth(), [=](RECT r) { segmented(r, labels, chosen, choose); }});
    return *this;
}

Row& Row::withSelect(const std::wstring& label, std::function<void(RECT)> open) {
    // The title is copied under its own name. Used directly, it would be read through `this`, and
    // the row may have been copied into a vector and destroyed before the painter runs.
    controls.push_back({controlWidth(), [=, name = title](RECT r) {
                            if (textSize(F[FONT_BODY], label) > r.right - r.left - px(40)) tip(r, label);
                            if (open) selectBox(r, label, about(name, open));
                            else button(r, label, BtnKind::Neutral, {}, Ic::None, false);
                        }});
    return *this;
}

Row& Row::withTag(const std::wstring& label, COLORREF colour) {
    controls.push_back({textSize(F[FONT_CHIP], label) + px(20), [=](RECT r) {
                            // Reduces the control's height from 36 to 24, so that the radius of 12
                            // makes the ends round.
                            InflateRect(&r, 0, -px(6));
                            COLORREF ground = soft(cardColour(), colour, 0.16f);
                            fillR(r, 12 * g_dpi, ground);
                            txt(label, r, F[FONT_CHIP], ink(colour, ground), TEXT_CENTRE);
                        }});
    return *this;
}

Row& Row::withWarning(const std::wstring& warning) {
    text = warning;
    textColour = ink(AMBER);
    return *this;
}

Row& Row::withBelow(int height, BoxPainter paint) {
    below = {height, std::move(paint)};
    return *this;
}

// ---- rows for preferences ----

void prefChanged() {
    savePrefs();
    repaint();
}

static Row flipRow(const std::wstring& title, const wchar_t* text, bool on, Action then, std::function<void()> flip) {
    const auto click = [=](const RECT& place) {
        // The order matters: `then` already sees the new value, and whatever it changes in the
        // preferences is saved along with it.
        flip();
        if (then) then.run(place);
        prefChanged();
    };
    return Row(title, text).withSwitch(on, about(title, click));
}

Row prefSwitch(const wchar_t* title, const wchar_t* text, bool Prefs::*pref, Action then) {
    // Flips the value found at the time of the click, not the one that was painted.
    return flipRow(title, text, g_prefs.*pref, std::move(then), [=] { g_prefs.*pref = !(g_prefs.*pref); });
}

Row bitSwitch(const wchar_t* title, const wchar_t* text, int Prefs::*pref, int bit, Action then) {
    // Only this bit changes: with bit 4, a value of 5 becomes 1 and then 5 again.
    return flipRow(title, text, g_prefs.*pref & bit, std::move(then), [=] { g_prefs.*pref ^= bit; });
}

Row prefRadio(const wchar_t* title, const wchar_t* text, int Prefs::*pref, int value) {
    return Row(title, text).withRadio(g_prefs.*pref == value, [=] {
        g_prefs.*pref = value;
        prefChanged();
    });
}

// In steps of 5 %, so that the user can find 100 % again.
Row& withVolume(Row& row, float& pref, float most) {
    // The address is kept for later callbacks, so `pref` must outlive the frame. With `most` 2, a
    // share of 0.51 is 20.4 steps, rounded to 20, which gives exactly 1, or 100 %.
    return row.withSlider(pref / most, std::to_wstring(lroundf(pref * 100)) + L"%",
                          [volume = &pref, most](float share) {
                              *volume = roundf(share * most * 20) / 20;
                              prefChanged();
                          });
}

Row volumeRow(const wchar_t* title, const wchar_t* text, float& pref, float most) {
    Row row(title, text);
    return withVolume(row, pref, most);
}

// ---- a choice of people or servers ----

namespace {

const int CHIP_H = 32;

struct Chip {
    long long id;
    RECT place; // relative to the first chip
};

std::wstring nameIn(const Choice& choice, long long id) { return choice.people() ? wname(id) : W(guildOf(id).name); }

// Kept in order from frame to frame, because there may be a hundred thousand people.
const std::vector<PeopleInOrder::Entry>& peopleByName() {
    static PeopleInOrder people(everybody, [](long long uid) { return qv::sortKey(wname(uid)); });
    return people.now();
}

bool canBeChosen(const Choice& choice, long long id) {
    if (choice.chosen.count(id)) return false;
    if (!choice.people()) return true;
    const std::string& state = friendOf(id);
    return state == "friend" || (choice.among == Choice::ANYONE && id != g_me.id && state != "blocked");
}

// Decides whether the button is active without building the sorted list that offerMore needs, and
// stops at the first match.
bool anyLeft(const Choice& choice) {
    auto left = [&choice](const auto& entry) { return canBeChosen(choice, entry.first); };
    if (!choice.people()) return std::ranges::any_of(g_guilds, left);
    if (choice.among == Choice::ANYONE) return std::ranges::any_of(g_users, left);
    // A friend who is missing from g_users doesn't count, though canBeChosen alone would accept
    // them.
    return std::ranges::any_of(g_friends, [&](const auto& entry) { return g_users.count(entry.first) && left(entry); });
}

void offerMore(const Choice& choice, RECT anchor) {
    std::vector<long long> ids;
    if (!choice.people()) ids = orderedGuilds();
    else
        for (const auto& [name, uid] : peopleByName()) ids.push_back(uid);
    // Filtering after sorting keeps the order.
    std::erase_if(ids, [&choice](long long id) { return !canBeChosen(choice, id); });
    // Taken before `ids` is moved into the callback, which leaves nothing dependable to count.
    const int count = int(ids.size());
    // Holds its own copies, because entries are made and clicked when `choice` may be gone. Names
    // are looked up only for the entries asked for.
    auto item = [people = choice.people(), change = choice.change, ids = std::move(ids)](int i) {
        const long long id = ids[size_t(i)];
        DdItem out{people ? wname(id) : W(guildOf(id).name), people ? L"@" + W(userOf(id).name) : L""};
        out.action = [change, id] { change(id, true); };
        return out;
    };
    anchor.left = anchor.right - px(280);
    openLongList(count, std::move(item), anchor, px(280), count > 8, -1);
}

std::vector<Chip> layOutChips(const Choice& choice, int width) {
    std::vector<Chip> chips;
    int x = 0, y = 0;
    for (long long id : choice.chosen) {
        if (!choice.people() && !g_guilds.count(id)) continue; // a server that I have left
        // Of the 66 units, 34 are for the picture on the left and 28 for the remove button. The
        // width is capped at 260 or the whole line.
        int w = std::min(textSize(F[FONT_SMALL], nameIn(choice, id)) + px(66), std::min(width, px(260)));
        // A chip is never wider than the line, so the first one never wraps. In a width of 300,
        // chips of 120 and 120 end at 248. One of 100 would start at 256 and end at 356, so it
        // moves to the next line, 40 further down.
        if (x + w > width) {
            x = 0;
            y += px(CHIP_H + GAP);
        }
        chips.push_back({id, {x, y, x + w, y + px(CHIP_H)}});
        x += w + px(GAP);
    }
    return chips;
}

void paintChip(const Choice& choice, long long id, RECT r) {
    std::wstring name = nameIn(choice, id);
    fillR(r, 9 * g_dpi, C.nav);
    if (choice.people()) avatar(r.left + px(5), r.top + px(5), px(22), id, name);
    else drawGuildIcon(guildOf(id), r.left + px(5), r.top + px(5), px(22), 6 * g_dpi);
    txt(name, {r.left + px(34), r.top, r.right - px(28), r.bottom}, F[FONT_SMALL], C.text);
    if (!choice.change) return;
    iconButton({r.right - px(28), r.top + px(4), r.right - px(4), r.bottom - px(4)}, Ic::X,
               about(id, [change = choice.change, id] { change(id, false); }), false, 0, L"Remove", 13);
}

} // namespace

Row choiceRow(const PageColumn& col, const wchar_t* title, const wchar_t* text, const Choice& choice) {
    Row row(title, text);
    std::wstring label = choice.people() ? L"Add someone" : L"Add a server";
    // If nobody is left to add, the button stays in place but is disabled.
    bool more = choice.change && anyLeft(choice);
    row.controls.push_back({px(148), [=](RECT r) {
                                button(r, label, BtnKind::Neutral,
                                       about(label, [=](const RECT& place) { offerMore(choice, place); }), Ic::Plus,
                                       more);
                            }});
    std::vector<Chip> chips = layOutChips(choice, insideWidth(col));
    if (chips.empty()) return row;
    // Chips are placed line by line, so the bottom of the last one is the height of them all.
    return row.withBelow(chips.back().place.bottom, [=](RECT r) {
        // A copy, because the lambda's own list is const and OffsetRect changes the place.
        for (Chip chip : chips) {
            OffsetRect(&chip.place, r.left, r.top);
            // Chips scrolled out of view are skipped, which keeps long lists cheap.
            if (inPane(chip.place.top, px(CHIP_H))) paintChip(choice, chip.id, chip.place);
        }
    });
}

// ---- forms ----

void formField(int x, int y, int w, const wchar_t* label, int slot, std::function<void()> onEnter) {
    // 26 for the label and 40 for the field make 66, so 14 of FORM_LINE remain as the gap.
    RECT r{x, y + px(26), x + w, y + px(66)};
    bool secret = g_f[slot].password;
    fieldLabel(x, y, w, label);
    // A password field keeps 30 units free on the right for the eye button.
    field(slot, r, std::move(onEnter), 0, secret ? px(30) : 0);
    if (secret) eyeButton(r, {slot});
}
