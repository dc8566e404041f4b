/*
 * Opens the plugin maker, paints its title bar and hands the rest of the window to the page of the
 * current tab. openPluginMaker remembers the dialog it came from, and plBackTarget returns there
 * once plAskDiscard lets it. On each paint, paintPluginMaker draws the title bar first, because
 * the right edge of the back button decides where the title and the pages begin. Clicks only
 * change g_ped or the two switches, and the next paint shows the result. Without an open plugin,
 * the start screen or the guide takes the place of the tabs.
 */
#include "plugins/maker/frame.h"

#include "base/text.h"
#include "modals/actions.h"
#include "modals/stack.h"
#include "plugins/canvas/lifecycle.h"
#include "plugins/canvas/state.h"
#include "plugins/maker/build.h"
#include "plugins/maker/guide.h"
#include "plugins/maker/tabs.h"
#include "plugins/plugins.h"
#include "plugins/program/editor/requests.h"
#include "plugins/server/cards.h"
#include "plugins/server/state.h"
#include "settings/settings.h"
#include "store/prefs.h"
#include "store/records.h"
#include "ui/ink.h"
#include "ui/ui.h"

bool g_plFill = false;
bool g_plGuideOnly = false;

// ---- opening and closing ----

// The dialog from which the maker was opened.
static Mo g_plFrom = Mo::None;
// The server and tab of that dialog. They mean something only together with g_plFrom, which
// plBackTarget clears.
static long long g_plFromGid = 0;
static int g_plFromTab = 0;

// Does nothing unless developer mode is on and draftsBlock lets it pass. A plugin that is still
// open in g_ped from an earlier visit is kept and shown again.
void openPluginMaker() {
    if (!g_prefs.dev || draftsBlock()) return;
    // These three have to be read before openModal, because g_mo describes the maker afterwards.
    // The user settings keep their tab in g_settingsTab, other dialogs in g_mo.
    g_plFrom = g_mo.kind;
    g_plFromGid = g_mo.target;
    g_plFromTab = g_plFrom == Mo::Settings ? g_settingsTab : g_mo.tab;
    openModal(Mo::PluginMaker);
    // Set after openModal, so that it belongs to the maker and not to the dialog before it.
    // Leaving then goes through the same question about unsaved changes as the back button.
    g_mo.leave = [] { plAskDiscard(plBackTarget); };
    SetFocus(g_hwnd);
    plAskMine();
    if (g_ped.open) SetTimer(g_hwnd, TIMER_PLUGIN_CHECK, 150, nullptr); // it may have been closed before the check
}

static const wchar_t* plBackLabel() {
    return g_plFrom == Mo::ServerSettings ? L"Server settings" : g_plFrom == Mo::Settings ? L"Settings" : L"Back";
}

// Runs when the maker may really be left. Clearing g_plFrom first means that the origin is used
// once. If the server is no longer in g_guilds, or the maker wasn't opened from either kind of
// settings, the dialog just closes.
void plBackTarget() {
    const Mo from = std::exchange(g_plFrom, Mo::None);
    if (from == Mo::ServerSettings && g_guilds.count(g_plFromGid)) { // the user is still a member
        openServerSettings(g_plFromGid, g_plFromTab);
    } else if (from == Mo::Settings) {
        // Put back before the settings open, so that they open with the tab the user came from.
        g_settingsTab = g_plFromTab;
        openUserSettings();
    } else {
        closeModal();
    }
}

// ---- the title bar ----

namespace {

const int TITLE_H = 58;
const int ROOMY = 1060; // a maker of this width has room for all labels in its title bar

void toggleFill() { g_plFill = !g_plFill; }

void showTab(int tab) {
    // This test needs the old tab, so it has to stay above the assignment.
    if (g_ped.codeMode && g_ped.tab == PL_TAB_BUILD) plCodeChanged(); // the other tabs show what the text compiles to
    g_ped.tab = tab;
    SetFocus(g_hwnd);
}

void editName() {
    showTab(PL_TAB_DETAILS);
    // Asked for after showTab, because that moves the keyboard focus to the main window.
    g_ped.focusField = FIELD_PLUGIN_NAME;
}

void leaveGuide() { g_plGuideOnly = false; }

// Pages and side panels share two scroll positions, so each one that is opened begins at its top.
void startAtTop() {
    // Compares what is shown now with what the last paint showed, and scrolls only on a
    // difference, so the user's own scrolling is left alone in between. The section of the guide
    // isn't part of the comparison; openSection scrolls for itself.
    static std::tuple<int, bool, bool, int, int> last;
    const std::tuple shown{g_plResets, g_plGuideOnly, g_ped.codeMode, g_ped.tab, g_ped.panel};
    if (std::exchange(last, shown) == shown) return;
    for (int area : {SCROLL_SETTINGS, SCROLL_PANEL}) plScrollToTop(area);
}

// Returns its right edge.
int paintBack(RECT bar, bool labelled) {
    const std::wstring label = plBackLabel();
    int left = bar.left + px(18), top = bar.top + px(13);
    // With a label, the button is 40 pixels wider than its text, which leaves room for the icon on
    // the left. Without one, it is a square of 32. The caller places the title after the returned
    // edge, so a longer label moves the title along.
    RECT r{left, top, left + (labelled ? px(40) + textSize(F[FONT_LABEL], label) : px(32)), top + px(32)};
    fillR(r, 9 * g_dpi, mix(C.panel, C.raised, hovT(r)));
    strokeR(r, 9 * g_dpi, C.border);
    icon(Ic::Reply, left + 8 * g_dpi, top + 8 * g_dpi, 16 * g_dpi, C.textDim);
    if (labelled) txt(label, {left + px(28), top, r.right - px(2), r.bottom}, F[FONT_LABEL], C.text);
    tip(r, g_plFrom == Mo::None ? L"Back (Esc closes)" : L"Back to " + label + L" (Esc closes)");
    hit(r, [] { plAskDiscard(plBackTarget); });
    return r.right;
}

void paintWindowButtons(RECT bar) {
    // Gives a square of 32 whose left edge is fromRight away from the right end of the bar. With
    // 46 and 84, the close button ends 14 before the edge and the other one 6 before the close
    // button.
    auto at = [&](int fromRight) {
        return RECT{bar.right - px(fromRight), bar.top + px(13), bar.right - px(fromRight) + px(32), bar.top + px(45)};
    };
    iconButton(at(46), Ic::X, tryCloseModal, false, 0, L"Close the maker (Esc)", 18);
    iconButton(at(84), g_plFill ? Ic::Minimize2 : Ic::Maximize2, toggleFill, false, 0,
               g_plFill ? L"Back to a window" : L"Fill the whole window");
}

// The buttons on the right are placed from right to left, each one measured from the left edge of
// its neighbour.
RECT buttonEndingAt(RECT bar, int right, int width) {
    return {right - px(width), bar.top + px(10), right, bar.top + px(48)};
}

void mineButton(RECT r) { button(r, L"My plugins", BtnKind::Neutral, plMineMenu, Ic::ChevronDown); }

// A pid of 0 means that the plugin was never saved, so there is no version to show. Otherwise the
// line reads like "v3 • published • unsaved".
std::wstring statusLine(bool dirty) {
    if (!g_ped.pid) return L"Not saved yet";
    return L"v" + std::to_wstring(g_ped.version) + (g_ped.published ? L" • published" : L" • private") +
           (dirty ? L" • unsaved" : L" • saved");
}

// The width counts only the text; picture and gap take another 48 pixels before it. Both lines and
// the picture act as one button that leads to the name field.
void paintName(int x, int top, int width, bool dirty) {
    plDrawPic(x, top + px(10), px(38), g_ped.icon, g_ped.img, 11 * g_dpi);
    int left = x + px(48);
    txt(g_ped.name.empty() ? L"Untitled plugin" : W(g_ped.name), {left, top + px(9), left + width, top + px(31)},
        F[FONT_BODY_STRONG], C.text);
    txt(statusLine(dirty), {left, top + px(30), left + width, top + px(48)}, F[FONT_CAPTION],
        dirty ? ink(AMBER) : C.textMuted);
    RECT all{x, top + px(10), x + width + px(46), top + px(48)};
    tip(all, L"Name, description, picture and settings");
    hit(all, editName);
}

void saveButton(RECT r, bool dirty) {
    // An error in the text counts only in code mode, and a check error only while checked is set.
    // Either one disables saving, as does a save that is still running or a plugin without
    // changes.
    bool problem = (g_ped.codeMode && !g_ped.codeErr.empty()) || (g_ped.checked && !g_ped.checkErr.empty());
    button(r, g_ped.saving ? L"Saving…" : L"Save", BtnKind::Accent, plSave, Ic::Check,
           dirty && !g_ped.saving && !problem);
    tip(r, problem && dirty ? L"Fix the problem shown at the bottom first" : L"Save a new version (Ctrl+S)");
}

void paintPluginTitle(RECT bar, int titleX, bool roomy) {
    const bool dirty = plDirty();
    // The numbers depend on the window buttons, which begin 84 pixels from the right. A roomy bar
    // leaves 12 pixels before them, a narrow one 6.
    RECT save = buttonEndingAt(bar, bar.right - px(roomy ? 96 : 90), roomy ? 128 : 100);
    RECT mine = buttonEndingAt(bar, save.left - px(8), roomy ? 138 : 124);
    constexpr int TABS = 264; // the width that their labels need
    int nameW = std::clamp(int(0.2f * (bar.right - px(18) - titleX)), px(150), px(280));
    // In a narrow bar the name gives way to the tabs, down to 60. At scale 1 in a maker of 800,
    // titleX is 62 and mine.left is 478. The name would get 150 but is cut to 478 - 328 - 62 = 88.
    // The tabs then begin at 200 and are exactly 264 wide. The 50 here has to match the gap used
    // for left below.
    if (!roomy) nameW = std::clamp<int>(mine.left - px(14 + TABS + 50) - titleX, px(60), nameW);
    paintName(titleX, bar.top, nameW, dirty);
    saveButton(save, dirty);
    mineButton(mine);
    int left = titleX + nameW + px(roomy ? 60 : 50), width = std::min<int>(mine.left - px(14) - left, px(450));
    // The position of a label is the number of its tab, so the order here has to follow the PL_TAB
    // constants.
    segmented({left, bar.top + px(11), left + width, bar.top + px(47)}, {L"Build", L"Details", L"Publish", L"Guide"},
              g_ped.tab, showTab);
}

void paintPlainTitle(RECT bar, int x) {
    icon(Ic::CodeXml, float(x), bar.top + 18 * g_dpi, 22 * g_dpi, ink(C.accent));
    txt(g_plGuideOnly ? L"Plugin guide" : L"Plugin maker",
        {x + px(32), bar.top + px(10), x + px(332), bar.top + px(48)}, F[FONT_HEADING], C.text);
    RECT mine = buttonEndingAt(bar, bar.right - px(96), 170);
    mineButton(mine);
    // Leads from the guide to the start screen, inside the maker. The back button on the left
    // leaves the maker.
    if (g_plGuideOnly)
        button(buttonEndingAt(bar, mine.left - px(10), 140), L"Back", BtnKind::Subtle, leaveGuide, Ic::Reply);
}

} // namespace

void paintPluginMaker(RECT r) {
    const RECT bar{r.left, r.top, r.right, r.top + px(TITLE_H)};
    const bool roomy = r.right - r.left >= px(ROOMY);
    hline(r.left + 1, r.right - 1, bar.bottom, C.alt);
    paintWindowButtons(bar);
    // The label is left out only for an open plugin in a narrow maker, where name, tabs and
    // buttons need the room.
    const int titleX = paintBack(bar, roomy || !g_ped.open) + px(12);
    // Has to run before a page is painted, so that a newly opened one is already laid out from its
    // top.
    startAtTop();

    const RECT body{r.left + 1, r.top + px(TITLE_H + 1), r.right - 1, r.bottom - px(g_ped.open ? 2 : 6)};
    // At scale 1 with titleX at 150 in a maker of 1200, the margin is 84 and the column is 1032
    // wide. That is the room from 150 to 18 before the right edge.
    const int margin = (titleX - r.left + px(18)) / 2; // pages are as wide as the title, and centred
    const RECT column{r.left + margin, body.top, r.right - margin, body.bottom};
    if (!g_ped.open) {
        paintPlainTitle(bar, titleX);
        return g_plGuideOnly ? plPaintGuide(body) : plPaintStart(body, column);
    }
    paintPluginTitle(bar, titleX, roomy);
    switch (g_ped.tab) {
    // The build tab gets the full width and height of the window below the bar, while the others
    // get the body inset from the border.
    case PL_TAB_BUILD: return plPaintBuild({r.left, body.top, r.right, r.bottom}, titleX);
    case PL_TAB_DETAILS: return plPaintDetails(body, column);
    case PL_TAB_PUBLISH: return plPaintPublish(body, column);
    case PL_TAB_GUIDE: return plPaintGuide(body);
    }
}

// Paints two parts of a page side by side, or below each other if the column is too narrow. Each
// part draws at page.x with page.w and leaves page.y at its end, so both have to keep to these.
void plTwoParts(RECT body, RECT column, void (*first)(PlPage&), void (*second)(PlPage&)) {
    PlPage page(body, SCROLL_SETTINGS, 14);
    const int room = column.right - column.left, top = page.y;
    const bool beside = room >= px(980);
    // The 56 are the outer margins of 8 on both sides and the gap of 40. A column of 1056 at scale
    // 1 gives two parts of 500, at 8 to 508 and 548 to 1048. Stacked parts are at most 720 wide
    // and centred.
    page.w = beside ? (room - px(56)) / 2 : std::min(room - px(8), px(720));
    page.x = column.left + (beside ? px(8) : (room - page.w) / 2);
    first(page);
    if (!beside) return second(page);
    // Keeps where the first part ended and goes back up, so that the second starts at the same
    // height.
    const int firstEnd = std::exchange(page.y, top);
    page.x += page.w + px(40);
    second(page);
    // The page ends where the longer part ends, whichever it is. The divider below uses this
    // height as well, so it has to be drawn after this line. It stands 20 before the second part,
    // in the middle of the gap.
    page.y = std::max(page.y, firstEnd);
    fillRect({page.x - px(20), top, page.x - px(20) + 1, page.y}, C.alt);
}
