// Scrolling: the offsets shared by the whole program, the areas of this frame, and their scrollbars.
// Painters declare an area and draw their content shifted by its offset; wheel and thumb move it. UI thread only.
// The frame painter lets g_scroll glide toward g_scrollTo: write the target, and both only to jump.
#pragma once
#include <functional>
#include <vector>

#include "platform/platform.h"

enum : int {
    SCROLL_RAIL = 0,
    SCROLL_SIDEBAR = 1,
    SCROLL_MESSAGES = 2, // counts up from the newest message
    SCROLL_MEMBERS = 3,
    SCROLL_FRIENDS = 4,
    SCROLL_SETTINGS = 5, // main column of the settings and the plugin maker
    SCROLL_START = 6,    // sign-in screens
    SCROLL_PANEL = 7,    // side panels of the plugin maker
    SCROLL_DIALOG = 8,   // a dialog's card that is taller than the window
    SCROLL_PANEL2 = 9,
    SCROLL_FILES = 10, // that wait in the composer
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

void scrollArea(const RECT& r, int id, int max); // also keeps both offsets inside [0, max]
void drawScrollbars(bool interactive);

// ---- lists whose rows come, go and change places by themselves ----

struct ListRow {
    long long id = 0;
    int top = 0, height = 0; // in the content, from its beginning; without a height: it is not there
};

std::vector<ListRow> evenRows(const std::vector<long long>& ids, int top, int height);

// Said before scrollArea(): what the reader sees stays where it is, whatever changes above. Another `list` in this area
// begins at its top. The `chosen` row comes into view when it is another one, or has left it and one `writes` there.
void keepRows(int id, long long list, int view, std::vector<ListRow> rows, long long chosen = 0, bool writes = false);
void showRow(int id, long long row);     // once it is there
void showDropped(int id, long long row); // once it has changed places: some do so only with the answer

// The same for a list with too many rows to name them all. `seen`: in this frame, with one above the view.
using FindRow = std::function<ListRow(long long id)>;
void keepRows(int id, long long list, int view, const FindRow& find, long long chosen = 0, bool writes = false);
void seeRows(int id, std::vector<ListRow> seen);
