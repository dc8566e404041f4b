// Pages that show popups, which are windows of their own.
#include "gallery/pages.h"
#include "messages/notices.h"
#include "store/records.h"
#include "ui/ui.h"

// Opens a popup without closing those that are open.
static Overlay* beside(const std::function<void()>& open) {
    // The open popups are taken out of the list, so open() finds none to close. With A and B open,
    // open() leaves the list as C alone, and the insertion below makes it A, B, C, in order of
    // opening.
    std::vector<Overlay*> others = std::exchange(g_overlays, {});
    g_closedAnchor = {}; // left over from the previous page
    // Animations are off while the popup opens, so that it starts in its final state.
    g_reducedMotion = true;
    open();
    g_reducedMotion = false;
    // Has to be read before the others are put back. It is null if open() added nothing.
    Overlay* opened = g_overlays.empty() ? nullptr : g_overlays.back();
    g_overlays.insert(g_overlays.begin(), others.begin(), others.end());
    return opened;
}

// Menus are windows of their own and are placed in screen coordinates, so a point of the page has
// to be scaled first and then moved by the position of the window.
static POINT onScreen(int x, int y) {
    POINT p{px(x), px(y)};
    ClientToScreen(g_hwnd, &p);
    return p;
}

void backdrop() {
    fillRect({0, 0, px(240), g_H}, C.nav);
    fillRect({g_W - px(240), 0, g_W, g_H}, C.bg);
    // Gives 15 rows, from y = 20 to 636; the last one runs over the lower edge of a page 640 high.
    for (int y = 20; y < 640; y += 44) {
        fillR({px(260), px(y), px(296), px(y + 36)}, 18 * g_dpi, C.hover);
        txt(L"Messages go on behind whatever lies over them", {px(310), px(y), px(740), px(y + 36)}, F[FONT_BODY],
            C.textDim);
    }
}

void backdropWithTip() {
    backdrop();
    g_tipText = L"Create a channel";
    // This is the round shape in the second row of the backdrop, at y = 20 + 44 = 64, so the tip
    // has something to point at.
    g_tipRect = {px(260), px(64), px(296), px(100)};
    g_tipInstant = true;
}

// ---- menus ----

static MenuItem checkRow(const wchar_t* label, bool on, int group = 0) {
    // Sets check as well as checked, so a row that is off still counts as one that can be ticked.
    MenuItem m = MI(label);
    m.check = true;
    m.checked = on;
    m.group = group;
    m.keepOpen = true;
    return m;
}

static std::vector<MenuItem> channelMenu() {
    // Only checked is set here, not check, so the menu shows a chosen row with an icon next to the
    // rows made by checkRow.
    MenuItem chosen = MI(L"Every message", Ic::Bell);
    chosen.checked = true;
    return {MI(L"Mark as read", Ic::Check),
            MI(L"Copy link", Ic::Link),
            menuSeparator(),
            menuHeader(L"Notifications"),
            chosen,
            MI(L"Only mentions", Ic::BellOff),
            checkRow(L"Muted", true),
            checkRow(L"Hide muted channels", false),
            menuSeparator(),
            MI(L"Delete channel", Ic::Trash2, {}, true)};
}

static std::vector<MenuItem> personMenu() {
    MenuItem volume;
    volume.slider = true;
    volume.icon = Ic::Volume2;
    // A fixed value is enough, as nobody drags the slider in a picture.
    volume.get = [] { return 0.5f; };
    std::vector<MenuItem> rows = {MI(L"Profile", Ic::User), MI(L"Message", Ic::MessageSquare), volume, menuSeparator(),
                                  menuHeader(L"Roles")};
    const std::pair<const wchar_t*, COLORREF> roles[] = {{L"Founders", AMBER}, {L"Moderators", GREEN},
                                                         {L"Artists", VIOLET}, {L"Translators", RED},
                                                         {L"Testers", AMBER},  {L"Guests", GREEN}};
    for (auto [name, colour] : roles) {
        // Ticks the two green roles, Moderators and Guests, so the group has ticked and unticked
        // rows. The colour is then set on the row just added.
        rows.push_back(checkRow(name, colour == GREEN, 1));
        rows.back().dotColour = colour;
    }
    rows.push_back(menuSeparator());
    rows.push_back(MI(L"Remove from the server of the very long name", Ic::DoorOpen, {}, true));
    return rows;
}

void openMenus() {
    // Rows are counted from 0 with headers and separators included: 1 is "Copy link" and 9, in the
    // third menu, is "Delete channel". In the middle menu 7 is "Artists". Adding a row above any
    // of these means changing the numbers here.
    beside([] { openMenu(channelMenu(), onScreen(40, 40)); })->sel = 1;
    Overlay* person = beside([] { openMenu(personMenu(), onScreen(360, 40)); });
    person->sel = 7;
    person->scroll = 20;
    beside([] { openMenu(channelMenu(), onScreen(680, 40)); })->sel = 9;
}

// ---- lists ----

static std::vector<DdItem> presets() {
    return {{L"480p", L"", -1, Ic::Monitor, 0, {}},
            {L"720p", L"", -1, Ic::Monitor, 0, {}},
            {L"1080p", L"Quor+", -1, Ic::Monitor, 0, {}},
            {L"1440p", L"Quor+", -1, Ic::Monitor, 0, {}}};
}

static std::vector<DdItem> countries() {
    std::vector<DdItem> rows;
    // The numbers are just a running count for the second column, not real dialling codes. The
    // size is read before the row is added, so Argentina gets +32 and Germany +43.
    for (const wchar_t* name : {L"Argentina", L"Australia", L"Austria", L"Belgium", L"Brazil", L"Canada", L"Chile",
                                L"Denmark", L"Estonia", L"Finland", L"France", L"Germany"})
        rows.push_back({name, L"+" + std::to_wstring(32 + rows.size()), -1, Ic::None, 0, {}});
    return rows;
}

void openLists() {
    auto list = [](int x, std::vector<DdItem> rows, bool search, int selected) {
        // Unlike the menus, a list gets its anchor in coordinates of the window, so onScreen is
        // not used.
        RECT anchor{px(x), px(40), px(x + 300), px(80)};
        return beside([&] { openDropdown(std::move(rows), anchor, px(300), search, selected); });
    };
    list(20, presets(), false, 1);
    // Row 6 is Chile. The next list has nothing selected, which is what -1 says.
    list(345, countries(), true, 6);
    Overlay* filtered = list(670, countries(), true, -1);
    // Fed one character at a time, as typing would be. No name starts with these letters;
    // Australia, Brazil and France have them inside and in lower case, so they stay only if the
    // search looks there and ignores case.
    for (wchar_t c : std::wstring(L"RA")) filtered->onChar(c);
}

// ---- notices ----

void openNotices() {
    // The page is opened again for each theme and scale, so notices and the tip of the last round
    // have to be forgotten first.
    g_toasts.clear();
    g_tipShown.clear();
    beside([] { toast(L"Copied", L"", GREEN, Ic::Check, 2000); });
    beside([] {
        toast(L"Your new password was saved, and all your other devices have been signed out", L"", GREEN, Ic::Check,
              3500);
    });
    beside([] {
        toast(L"Heads up",
              L"While Quorvel is in front, M will do this instead of typing. Add Ctrl or Alt if you still "
              L"need the key.",
              AMBER, Ic::Keyboard, 6000);
    });
    beside([] { toastErr(L"The service did not answer."); });
}

// These notices are in the corner of the screen, so the window is moved there.
void openDeskNotices() {
    RECT work = workArea({0, 0});
    // Puts the lower right corner of the window into that of the work area. With a work area
    // ending at 1920 x 1040 and a window of 1000 x 640 that is (920, 400). The two zeros are
    // ignored because of SWP_NOSIZE, and the next page moves the window back to 0, 0.
    SetWindowPos(g_hwnd, nullptr, work.right - g_W, work.bottom - g_H, 0, 0, SWP_NOSIZE | SWP_NOZORDER);
    g_me.id = 1;
    // The numbers 7 and 3 are the ones passed to deskToast below, so the person and the server
    // have to be stored before the notices open.
    g_users[7].display = "Juniper Vale";
    g_guilds[3].name = "Paper Lanterns";
    beside([] { deskToast(L"Juniper Vale", L"Direct message", L"Are you coming?", 7, 0, 5, false); });
    beside([] {
        deskToast(L"Juniper Vale", L"#general  \x2022  Paper Lanterns",
                  L"The new lanterns arrived this morning. Who has time to hang them up before the evening begins? It "
                  L"takes two "
                  L"people and a ladder.",
                  7, 3, 5, false);
    });
    beside([] { deskToast(L"Juniper Vale", L"Incoming call", L"Juniper Vale is calling you", 7, 0, 5, true); });
    beside([] { deskToast(L"You left the call", L"", L"You joined from another device.", 0, 0, 0, false); });
}
