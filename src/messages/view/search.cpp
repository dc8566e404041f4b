/*
 * Draws the search box and its popup, and starts searches. msgSearch() resets the shared
 * g_search... state, sends the query and opens the popup. The popup keeps no results of its own:
 * at each paint paintSearch() reads that state and shows the filters, a waiting line, a refusal or
 * the results. Choosing a filter only edits the text in the box; the search starts with Enter or
 * the magnifier, both of which call msgSearch().
 */
#include "messages/view/search.h"

#include "base/text.h"
#include "messages/view/found.h"
#include "net/session.h"
#include "store/records.h"
#include "ui/ink.h"
#include "ui/ui.h"

long long g_searchCid = 0;
// With a query set, g_searchLoaded false means that the answer is still awaited. An empty query
// counts as loaded.
bool g_searchLoaded = false, g_searchMore = false;
std::string g_searchQ;
std::vector<Msg> g_searchRes;
std::wstring g_searchRefusal;

static const int WIDTH = 420, HEIGHT = 500;
static const int GLASS = 26; // width of the magnifier at the right end of the box

// ---- the box in the header ----

// Sets the hint only if it has changed, because that repaints the box.
static void showHint(HWND box, const std::wstring& hint) {
    wchar_t now[256] = {};
    SendMessageW(box, EM_GETCUEBANNER, WPARAM(now), std::size(now));
    // The buffer holds 255 characters and the final null, so only that much of the hint is
    // compared. Otherwise a longer hint would differ in each frame and repaint the box every time.
    if (hint.substr(0, std::size(now) - 1) != now) SendMessageW(box, EM_SETCUEBANNER, 0, LPARAM(hint.c_str()));
}

void searchBox(RECT r, long long cid) {
    static long long searched = 0;
    // exchange() stores the new id and returns the old one, so the box is emptied once per change
    // and not in each frame.
    if (const long long id = lastingId(cid); std::exchange(searched, id) != id)
        fset(FIELD_MESSAGE_SEARCH, L""); // the query was for the other channel
    const Channel& c = channelOf(cid);
    const std::wstring hint = c.kind == CH_DM ? L"Search, try has:image" : L"Search #" + isolated(W(c.name));
    // Leaves out the magnifier's 26 and 24 for the margins: at scale 1, a box 200 wide has 150 for
    // the hint. A longer hint gives way to the plain word.
    const bool fits = textSize(fieldFont(FIELD_MESSAGE_SEARCH), hint) <= r.right - r.left - px(24 + GLASS);
    showHint(g_f[FIELD_MESSAGE_SEARCH].hwnd, fits && g_channels.count(cid) ? hint : L"Search");
    auto start = [cid] { msgSearch(cid); };
    field(FIELD_MESSAGE_SEARCH, r, start, C.nav, px(GLASS));
    icon(Ic::Search, r.right - 28 * g_dpi, (r.top + r.bottom) / 2.0f - 8 * g_dpi, 16 * g_dpi, C.textMuted);
    RECT glass{r.right - px(32), r.top, r.right, r.bottom};
    hit(glass, start);
    tip(glass, L"Search (filters: from:, has:, mentions:, in:, before:, after:, pinned:)");
}

// ---- the popup ----

struct Filter {
    const wchar_t *label, *help, *inserted;
};
static const Filter FILTERS[] = {
    {L"from:", L"who sent it, for example from:tovi", L"from:"},
    {L"has:", L"image, video, file, voice, audio, link, gif", L"has:"},
    {L"\"words\"", L"an exact word or phrase", L"\"\""},
    {L"mentions:", L"messages that @ someone", L"mentions:"},
    {L"in:", L"another channel of this server", L"in:"},
    {L"before:", L"a date, also after: and on: (2026-11-13)", L"before:"},
    {L"pinned:", L"only pinned messages", L"pinned:yes"},
};

// Adds a filter to the query. The popup stays open, so that the user can add more.
static void insertFilter(const wchar_t* word) {
    std::wstring text = ftext(FIELD_MESSAGE_SEARCH);
    // The blank keeps the filter apart from the word before it: "cats" becomes "cats has:".
    if (!text.empty() && text.back() != L' ') text += L' ';
    text += word;
    fset(FIELD_MESSAGE_SEARCH, text);
    HWND box = g_f[FIELD_MESSAGE_SEARCH].hwnd;
    SetFocus(box);
    // ends_with() counts as 1 here. After "cats" the phrase filter makes a text of 7 characters,
    // and the caret goes to 6.
    const size_t caret = text.size() - text.ends_with(L'"'); // between the quotation marks
    SendMessageW(box, EM_SETSEL, caret, LPARAM(caret));
}

static void paintFilters(int w) {
    int x = px(14), right = w - px(14), y = px(12);
    txt(L"Add a filter", {x, y, right, y + px(20)}, F[FONT_LABEL], C.textMuted);
    y += px(28);
    for (const Filter& f : FILTERS) {
        RECT row{x - px(6), y, right + px(6), y + px(36)};
        float h = hovT(row);
        if (h > 0.01f) fillR(row, 9 * g_dpi, C.hover, BYTE(255 * h));
        txt(f.label, {x + px(4), y, x + px(88), row.bottom}, F[FONT_LABEL], ink(C.accentHover));
        txt(f.help, {x + px(92), y, right - px(4), row.bottom}, F[FONT_SMALL], C.textDim);
        // The pointer stays valid after painting, because it points to a string literal in
        // FILTERS.
        hit(row, [word = f.inserted] { insertFilter(word); });
        y += px(38);
    }
    hline(x, right, y + px(6), C.border);
    txt(L"Type words, add filters, then press Enter.", {x, y + px(20), right, y + px(40)}, F[FONT_CAPTION],
        C.textMuted);
}

static std::wstring headingOfResults() {
    size_t n = g_searchRes.size();
    if (!n) return L"No results";
    // If there are more, the number is only a lower bound, so even a single result reads "1+
    // results".
    return std::to_wstring(n) + (g_searchMore ? L"+ results" : n == 1 ? L" result" : L" results");
}

static void paintSearch(Overlay* ov, RECT rc, long long cid) {
    int x = px(14), right = rc.right - px(14), y = px(12);
    // The order of these checks matters: an empty query also counts as loaded and would otherwise
    // show "No results". A refusal likewise comes with an empty list and must be tested before it.
    if (g_searchQ.empty()) return paintFilters(rc.right);
    if (!g_searchLoaded) {
        txt(L"Searching...", {x, y, right, y + px(24)}, F[FONT_SMALL], C.textMuted);
        typingDots(x + textSize(F[FONT_SMALL], L"Searching...") + px(8), y + px(14), C.textMuted);
        return;
    }
    if (!g_searchRefusal.empty())
        return txt(g_searchRefusal, {x, y, right, rc.bottom}, F[FONT_SMALL], C.textDim, DT_WORDBREAK);
    txt(headingOfResults(), {x, y, right, y + px(22)}, F[FONT_LABEL], C.textMuted);
    if (g_searchRes.empty()) {
        txt(L"Try fewer words or another filter.", {x, y + px(30), right, y + px(50)}, F[FONT_SMALL], C.textDim);
        return;
    }
    paintFound(ov, {0, y + px(30), rc.right, rc.bottom - px(4)}, g_searchRes,
               {.cid = cid, .spoilers = true, .hover = navHovered()});
}

static void openSearchPanel() {
    // Closes a popup from an earlier search first, so that two never lie on top of each other.
    closeOverlays(OV_ANCHORED);
    RECT box = g_f[FIELD_MESSAGE_SEARCH].editRect;
    InflateRect(&box, px(12), px(8)); // includes the frame around the text
    POINT corner{box.right + px(GLASS), box.bottom};
    ClientToScreen(g_hwnd, &corner);
    // Lines up the popup's right edge with that of the box, 8 below it. The next step moves it
    // right if it would leave the screen's work area at the left.
    int x = corner.x - px(WIDTH), y = corner.y + px(8);
    RECT work = workArea({x, y});
    x = std::max<int>(x, work.left + 4);
    // Takes the space down to the screen's edge, within limits: at scale 1, 300 free gives 300,
    // and 900 gives 500. With only 100 it stays at 250 and reaches beyond the edge.
    int height = std::clamp<int>(work.bottom - 4 - y, px(HEIGHT) / 2, px(HEIGHT));
    auto self = std::make_shared<Overlay*>(nullptr); // null until createOverlay() has returned
    *self = createOverlay(OV_CARD, x, y, px(WIDTH), height, [self](RECT rc) {
        // Skips a paint that comes while createOverlay() is still running. The channel is read at
        // each paint, not captured.
        if (*self) paintSearch(*self, rc, g_searchCid);
    });
}

void msgSearch(long long cid) {
    g_searchCid = cid;
    std::wstring words = ftext(FIELD_MESSAGE_SEARCH);
    std::ranges::replace(words, L'\u3000', L' '); // Japanese input methods write a wide blank between words
    g_searchQ = trim(U(words));
    // An empty query sends nothing and waits for nothing; the popup then shows the filters.
    g_searchLoaded = g_searchQ.empty();
    // The old answer is dropped before the popup opens, so that results of the last query never
    // appear under the new one.
    g_searchMore = false;
    g_searchRes.clear();
    g_searchRefusal.clear();
    // For a new conversation, resumePanels() asks later.
    if (!g_searchQ.empty() && cid > 0) g_net.send(Pkt("msg_search").s("cid", cid).s("q", g_searchQ));
    openSearchPanel();
    g_focusField = FIELD_MESSAGE_SEARCH; // for the next query
    repaint();                           // at once: until that frame, a click or Esc could not move the keyboard away
}
