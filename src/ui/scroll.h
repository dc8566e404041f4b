// Scrolling: the offset of each area, the areas of this frame, and their scrollbars.
// Painters call scrollArea() and shift their content by g_scroll; the wheel and the scrollbar change it. UI thread
// only. To scroll smoothly, set g_scrollTo: g_scroll follows in the next frames. To jump, set both.
#pragma once
#include <functional>
#include <vector>

#include "platform/platform.h"

enum : int {
    SCROLL_RAIL = 0,
    SCROLL_SIDEBAR = 1,
    SCROLL_MESSAGES = 2, // from the newest message upwards
    SCROLL_MEMBERS = 3,
    SCROLL_FRIENDS = 4,
    SCROLL_SETTINGS = 5, // main column of the settings and the plugin maker
    SCROLL_START = 6,    // sign-in screens
    SCROLL_PANEL = 7,    // side panel of the plugin maker, or the list of roles
    SCROLL_DIALOG = 8,   // a dialog's card that is taller than the window
    SCROLL_PANEL2 = 9,   // blocks of the plugin maker, or the list of settings pages
    SCROLL_FILES = 10,   // attached in the composer
    SCROLL_COUNT = 11,
};

struct ScrollArea {
    RECT rect{};
    int id = 0;
    int max = 0; // content height minus visible height
};

extern float g_scroll[SCROLL_COUNT];   // what painters draw with
extern float g_scrollTo[SCROLL_COUNT]; // where it glides to
extern std::vector<ScrollArea> g_scrollAreas;

void scrollArea(const RECT& r, int id, int max); // adds an area to this frame, and limits its offsets to 0..max
void drawScrollbars(bool interactive);

// ---- lists whose rows come, go and move by themselves ----

struct ListRow {
    long long id = 0;
    int top = 0, height = 0; // from the beginning of the content. Height 0: there is no such row
};

std::vector<ListRow> evenRows(const std::vector<long long>& ids, int top, int height);

// Called before scrollArea(). `id` is the area, `view` its visible height. The visible rows stay where they are on the
// screen when rows above them come, go or move. A different `list` in the area begins at its top. The `chosen` row is
// scrolled into view when it is a new choice, and with `follows` also when others have moved it away.
void keepRows(int id, long long list, int view, std::vector<ListRow> rows, long long chosen = 0, bool follows = false);
void scrollToRow(int id, long long row); // scrolls to it as soon as it exists
void showDropped(int id, long long row); // scrolls to a dropped row once it has moved, perhaps only after an answer

// The same for a list with too many rows for a vector: `find` returns one of them. Afterwards noteVisibleRows() gets
// those that are visible in this frame, and the one above them.
using FindRow = std::function<ListRow(long long id)>;
void keepRows(int id, long long list, int view, const FindRow& find, long long chosen = 0, bool follows = false);
void noteVisibleRows(int id, std::vector<ListRow> seen);
