/*
 * Shows a searchable grid of emoji in an overlay, passes the chosen one to a callback and
 * remembers it as recently used. Each paint builds the grid anew from the search text, then
 * settles the scroll offset, and only then draws tabs, cells and footer, which depend on both.
 * Positions in the grid count from the top of the scrolled content and become screen positions
 * when the cells are drawn. Scroll offset and search text live in the overlay, where painting, tab
 * clicks and keys share them.
 */
#include "messages/composer/emojipanel.h"

#include "base/text.h"
#include "messages/composer/emojis.h"
#include "messages/composer/gifpanel.h"
#include "messages/composer/panelplace.h"
#include "store/permissions.h"
#include "store/screen.h"
#include "ui/control.h"
#include "ui/ui.h"

std::deque<std::string> g_recentEmoji;

void drawEmoji(const std::string& emoji, int x, int y, int size) {
    std::wstring text = W(emoji);
    if (Gdiplus::Bitmap* picture = emojiBitmap(text, size)) g_g->DrawImage(picture, x, y, size, size);
    else txt(text, {x, y, x + size, y + size}, F[size >= px(24) ? FONT_EMOJI : FONT_EMOJI_SMALL], C.text, TEXT_CENTRE);
}

// Moves the emoji to the front. The old entry is erased first, so there are no duplicates, and a
// call adds at most one entry, so a single pop_back() is enough.
void noteEmoji(const std::string& emoji) {
    const size_t KEPT = 16;
    std::string note = emoji; // a copy, since `emoji` may be an entry of the list
    std::erase(g_recentEmoji, note);
    g_recentEmoji.push_front(note);
    if (g_recentEmoji.size() > KEPT) g_recentEmoji.pop_back();
}

namespace {

// CELL and TITLE are sizes before scaling by px(). Section 0 is for recent emoji and category c
// has section c + 1, so TITLES and ICONS must keep the order of the categories in EMOJIS.
const int SECTIONS = 9, COLUMNS = 9, CELL = 36, TITLE = 26;
const wchar_t* const TITLES[SECTIONS] = {L"Frequently used",  L"Smileys & emotion", L"People & body",
                                         L"Animals & nature", L"Food & drink",      L"Activities",
                                         L"Travel & places",  L"Objects",           L"Symbols"};
const Ic ICONS[SECTIONS] = {Ic::Clock,    Ic::Smile,  Ic::Users, Ic::Leaf, Ic::Coffee,
                            Ic::Gamepad2, Ic::Rocket, Ic::Star,  Ic::Heart};

struct Cell {
    std::string emoji, name; // the name is empty for recently used emoji
    int x = 0, y = 0;        // relative to the scrolled content
};
struct Section {
    int number = 0, y = 0;
};
struct Grid {
    std::vector<Cell> cells;
    std::vector<Section> sections;
    int height = 0;
};

// Lays out cells from left to right and top to bottom. A builder serves for one build() only: the
// position isn't reset and the grid is moved out.
class GridBuilder {
public:
    Grid build(const std::wstring& typed) {
        if (typed.empty()) {
            everything();
        } else {
            // Matches keep their ranking and get no sections, so no tab is highlighted during a
            // search.
            for (int i : emojiMatches(U(typed), 200)) add(EMOJIS[i].emoji, EMOJIS[i].name);
            endRow();
        }
        grid.height = y;
        return std::move(grid);
    }

private:
    void everything() {
        if (!g_recentEmoji.empty()) {
            section(0); // frequently used
            for (const std::string& emoji : g_recentEmoji) add(emoji, "");
            endRow();
        }
        // No category has this number, so the first emoji opens a section too. Emoji of one
        // category must stand together in EMOJIS, or its title would appear twice.
        long long category = -1;
        for (const EmojiDef& e : EMOJIS) {
            if (e.cat != category) {
                endRow();
                category = e.cat;
                section(int(category) + 1);
            }
            add(e.emoji, e.name);
        }
        endRow();
    }
    // The row before must have been ended, or the title would overlap it.
    void section(int number) {
        grid.sections.push_back({number, y});
        y += px(TITLE);
    }
    void add(const std::string& emoji, const std::string& name) {
        // A full row ends only when another emoji follows. Nine emoji thus make one row, and the
        // tenth starts the second at x = 0; a later endRow() adds no empty row.
        if (column == COLUMNS) endRow();
        grid.cells.push_back({emoji, name, column * px(CELL), y});
        column++;
    }
    void endRow() {
        if (column) y += px(CELL);
        column = 0;
    }
    Grid grid;
    int y = 0, column = 0;
};

// Held by a shared pointer, which the painter and the click handlers copy. `o` is the overlay that
// shows it.
struct EmojiPicker {
    Overlay* o = nullptr;
    RECT anchor{};
    std::function<void(const std::string&)> pick;
    std::wstring title;

    // The title isn't drawn; it decides about the search hint and the GIF tab. Callers must pass
    // exactly these words to get them.
    bool reaction() const { return title == L"Add reaction"; }
    bool offersGifs() const { return title == L"Emoji" && g_selChan && canIn(g_selChan, Perm::SendGifs); }

    void choose(const std::string& emoji) {
        noteEmoji(emoji);
        // Copied because closing the overlay can release this picker, and `pick` with it.
        auto callback = pick;
        destroyOverlay(o);
        callback(emoji);
        repaint();
    }

    void showGifs() {
        RECT at = anchor;
        at.left++; // a different anchor, or this would count as a second click on the same button and close the picker
        destroyOverlay(o);
        openGifPanel(at, g_selChan);
    }

    // Glides to the section whose tab was clicked. `ownerId2` is its offset + 1, or 0 for none.
    void scroll(const Grid& grid, int viewH) {
        float most = float(std::max(0, grid.height - viewH));
        // The grid may have shrunk since the last frame, for example through a search.
        o->scroll = std::clamp(o->scroll, 0.0f, most);
        if (o->ownerId2 <= 0) return;
        // The last sections may be too short to reach the top, so the glide ends at the lowest
        // possible offset. Otherwise it would never arrive.
        float target = std::min(most, float(o->ownerId2 - 1)), left = target - o->scroll;
        // Covers 35% of the remaining way per frame: of 100 pixels, 65 are left after one frame
        // and about 42 after two. Once less than 1 is left, the offset snaps to the target.
        o->scroll += 0.35f * left;
        g_animating = true;
        if (fabsf(left) >= 1) return;
        o->scroll = target;
        o->ownerId2 = 0;
    }

    void tabs(const Grid& grid, int width) {
        int current = -1, w = (width - px(20)) / SECTIONS;
        // Sections are in order of y, so the last one that has reached the top is the current one.
        for (const Section& s : grid.sections)
            if (float(s.y) <= o->scroll + px(4)) current = s.number;
        for (int i = 0; i < SECTIONS; i++) {
            RECT r{px(10) + i * w, px(54), px(10) + (i + 1) * w, px(86)};
            float over = hovT(r);
            if (i == current) fillR(r, 8 * g_dpi, C.raised);
            else if (over > 0.01f) fillR(r, 8 * g_dpi, C.hover, BYTE(255 * over));
            icon(ICONS[i], r.left + (w - 18 * g_dpi) / 2, r.top + 7 * g_dpi, 18 * g_dpi,
                 i == current ? C.text : mix(C.textMuted, C.textDim, over));
            tipNow(r, TITLES[i]);
            hit(r, [ov = o, i] {
                // During a search the shown grid has no sections. So the search is cleared and the
                // full grid is built to find the offset. The tab for recent emoji does nothing
                // while there are none.
                ov->search.clear();
                for (const Section& s : GridBuilder().build(L"").sections)
                    if (s.number == i) ov->ownerId2 = s.y + 1;
            });
        }
    }

    void paint(RECT client, const std::shared_ptr<EmojiPicker>& self) {
        bool gifs = offersGifs();
        RECT box = panelSearch(client, o, reaction() ? L"Find a reaction" : L"Find an emoji", gifs, C.border);
        if (gifs) panelTabs(box, false, about("GIFs", [self] { self->showGifs(); }));

        Grid grid = GridBuilder().build(o->search);
        RECT area{px(10), px(92), client.right - px(10), client.bottom - px(36)};
        scroll(grid, area.bottom - area.top);
        tabs(grid, client.right);
        // Points into `grid`, so it is valid only until this paint ends.
        const Cell* over = cells(grid, area, self);
        if (grid.cells.empty()) txt(L"No emoji found", area, F[FONT_SMALL], C.textMuted, TEXT_CENTRE);
        footer({px(10), client.bottom - px(34), client.right - px(10), client.bottom - px(6)}, over);
    }

    // Returns the emoji under the pointer, or null.
    const Cell* cells(const Grid& grid, const RECT& area, const std::shared_ptr<EmojiPicker>& self) {
        Clip clip(area);
        // Regions from this index on belong to the cells. Only these are cut to the area below,
        // not those of the search box and the tabs.
        size_t regions = g_ctx->hits.size();
        const Cell* under = nullptr;
        int top = area.top - int(lroundf(o->scroll));
        for (const Section& s : grid.sections) {
            int y = top + s.y;
            if (y + px(TITLE) > area.top && y < area.bottom)
                txt(TITLES[s.number], {area.left + px(4), y + px(4), area.right, y + px(24)}, F[FONT_LABEL],
                    C.textMuted);
        }
        for (const Cell& cell : grid.cells) {
            RECT r{area.left + cell.x, top + cell.y, area.left + cell.x + px(CELL), top + cell.y + px(CELL)};
            // Cells out of view get neither a picture nor a click region.
            if (r.bottom <= area.top || r.top >= area.bottom) continue;
            // A cell that is partly scrolled out reaches beyond the area. Without this check it
            // would light up while the pointer is on a tab or the footer.
            float t = hovered(area) ? hovT(r) : 0;
            if (t > 0.01f) fillR(r, 9 * g_dpi, C.hover, BYTE(255 * t));
            if (t > 0.5f) under = &cell;
            drawEmoji(cell.emoji, r.left + px(5), r.top + px(5), px(26));
            hit(r, about(cell.emoji, [self, emoji = cell.emoji] { self->choose(emoji); }));
        }
        clipHits(regions, area);
        return under;
    }

    static void footer(RECT r, const Cell* over) {
        if (!over) return txt(L"Tip: type :name: in the message box", r, F[FONT_CAPTION], C.textMuted);
        drawEmoji(over->emoji, r.left, r.top + px(2), px(24));
        if (!over->name.empty())
            txt(L":" + W(over->name) + L":", {px(42), r.top, r.right, r.bottom}, F[FONT_LABEL], C.textDim);
    }
};

void typeInto(Overlay* o, UINT msg, unsigned key) {
    // After a change of the search the best matches stand at the top, so the old offset would hide
    // them.
    if (writeInBox(o->hwnd, o->search, msg, key, 24)) o->scroll = 0;
}

} // namespace

void openEmojiPanel(RECT anchor, std::function<void(const std::string&)> pick, const wchar_t* title) {
    if (anchor.right - anchor.left > 1 && toggleGuard(anchor)) return; // a menu opens it at the pointer, 1 pixel wide
    closeOverlays(OV_ANCHORED);
    // Ten pixels of margin on each side and nine cells: 20 + 9 * 36 = 344 before scaling.
    int w = px(20) + COLUMNS * px(CELL), h = px(392);
    POINT at = panelPlace(anchor, w, h);
    auto picker = std::make_shared<EmojiPicker>();
    picker->anchor = anchor;
    picker->pick = std::move(pick);
    picker->title = title;
    Overlay* o = createOverlay(OV_PICKER, at.x, at.y, w, h, [picker](RECT client) {
        if (picker->o) picker->paint(client, picker); // null until createOverlay() has returned
    });
    picker->o = o;
    o->onChar = [o](wchar_t c) { typeInto(o, WM_CHAR, c); };
    // A plain pointer is enough here: the painter of the same overlay holds the picker.
    o->onKey = [o, picker = picker.get()](unsigned vk) {
        const std::vector<int> found = emojiMatches(U(o->search), 1);
        // Enter takes the match that stands first in the grid, since both use the same ranking.
        // With an empty search it chooses nothing.
        if (vk == VK_RETURN && !o->search.empty() && !found.empty()) picker->choose(EMOJIS[found[0]].emoji);
        else typeInto(o, WM_KEYDOWN, vk);
        return true;
    };
}
