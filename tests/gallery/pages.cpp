/*
 * Draws the widget pages, with the states of a control side by side, at coordinates for scale 1
 * that are turned into pixels on the way. The pointer is faked by writing it to g_mainCtx around a
 * single drawing call, so one page can show normal, hovered and pressed controls together. A page
 * is painted for several frames per picture, so it resets shared state such as g_drafts, g_crop
 * and g_fieldsHidden before it returns. Texts and focus come from a second function, run once
 * after the first frame, when the text fields are in place. The table at the end joins both under
 * the name that also starts the file name.
 */
#include "gallery/pages.h"

#include "modals/pieces.h"
#include "servers/rail.h"
#include "store/caches.h"
#include "ui/ui.h"

// Position and size are converted separately, so boxes with the same w are equally wide in pixels
// wherever they stand. Converting x + w in one go could make them differ by a pixel at scale 1.5.
static RECT at(int x, int y, int w, int h) { return {px(x), px(y), px(x) + px(w), px(y) + px(h)}; }

enum class Mouse { Away, Over, Down };

// Draws a widget as it looks with the pointer over its middle.
static void with(Mouse mouse, const RECT& r, const std::function<void()>& draw) {
    // The position is set even for Away; what makes the pointer count is mouseInside, which is
    // true for Over and Down alike.
    g_mainCtx.mouse = {(r.left + r.right) / 2, (r.top + r.bottom) / 2};
    g_mainCtx.mouseInside = mouse != Mouse::Away;
    g_mainCtx.mouseDown = mouse == Mouse::Down;
    draw();
    // Without this the next widget drawn outside with() could still see a pointer. The old
    // position stays behind, but counts for nothing while mouseInside is false.
    g_mainCtx.mouseInside = g_mainCtx.mouseDown = false;
}

static void title(int x, int y, const wchar_t* text) { txt(text, at(x, y, 300, 20), F[FONT_CAPTION], C.textMuted); }

// ---- buttons ----

static void buttons() {
    const wchar_t* states[] = {L"Normal", L"Hover", L"Pressed", L"Disabled", L"With icon", L"Too narrow"};
    const std::pair<BtnKind, const wchar_t*> kinds[] = {{BtnKind::Neutral, L"Copy link"},
                                                        {BtnKind::Accent, L"Save changes"},
                                                        {BtnKind::Subtle, L"Cancel"},
                                                        {BtnKind::Danger, L"Delete"},
                                                        {BtnKind::Success, L"Join voice"}};
    auto nothing = [] {};
    for (int i = 0; i < 6; i++) title(24 + i * 160, 16, states[i]);
    for (int row = 0; row < 5; row++) {
        auto [kind, label] = kinds[row];
        for (int i = 0; i < 6; i++) {
            // One row per kind and one column per state. Column 5 is only 76 wide and gets a
            // longer label, to show how a text is cut. The last row starts at 44 + 4 * 52 = 252
            // and ends at 290, above the next title at 316.
            RECT r = at(24 + i * 160, 44 + row * 52, i == 5 ? 76 : 140, 38);
            Mouse mouse = i == 1 ? Mouse::Over : i == 2 ? Mouse::Down : Mouse::Away;
            Ic ic = i < 4 ? Ic::None : Ic::Check;
            with(mouse, r,
                 [&] { button(r, i == 5 ? std::wstring(label) + L" now" : label, kind, nothing, ic, i != 3); });
        }
    }
    title(24, 316, L"Heights 28 to 46");
    int x = 24;
    // The five heights share one top edge and advance by 122, so x goes from 24 to 634, where the
    // icon-only button follows.
    for (int h : {28, 32, 36, 40, 46}) {
        button(at(x, 340, 110, h), L"Apply gypq", BtnKind::Neutral, nothing);
        x += 122;
    }
    button(at(x, 340, 40, 40), L"", BtnKind::Neutral, nothing, Ic::Plus);
    button(at(x + 52, 340, 150, 40), L"Party \U0001F389", BtnKind::Accent, nothing);

    title(24, 404, L"Icon buttons: normal, hover, active, coloured");
    const Ic icons[] = {Ic::Mic, Ic::Headphones, Ic::Settings, Ic::Pin, Ic::Users, Ic::Search, Ic::Trash2, Ic::X};
    for (int i = 0; i < 8; i++)
        for (int state = 0; state < 4; state++) {
            RECT r = at(24 + i * 44 + state * 244 % 2, 430 + state * 40, 34, 34);
            // Only state 1 needs the pointer; states 2 and 3 are chosen by the last two arguments
            // of iconButton.
            with(state == 1 ? Mouse::Over : Mouse::Away, r,
                 [&] { iconButton(r, icons[i], nothing, state == 2, state == 3 ? RED : 0); });
        }
    title(420, 404, L"Close, section, Quor+");
    closeRound(at(420, 410, 120, 80));
    // Two rectangles are needed because closeRound takes the larger area while the pointer has to
    // be over the round part. The pointer goes to the middle of round, (572, 454), not to the
    // middle of hover, (560, 450).
    RECT hover = at(500, 410, 120, 80), round = at(552, 434, 40, 40);
    with(Mouse::Over, round, [&] { closeRound(hover); });
    sectionLabel(px(420), px(500), px(200), L"Section label gypq");
    float marks = 420;
    // The marks stand 14 apart whatever their size: 420, 450, 484, 522 and 568.
    for (float size : {16, 20, 24, 32, 48}) {
        drawPlusMark(marks * g_dpi, 530 * g_dpi, size * g_dpi);
        marks += size + 14;
    }
}

// ---- switches ----

static void switches() {
    auto nothing = [] {};
    title(24, 16, L"Checkboxes");
    // The two bits of i give the four combinations: the low bit is the pointer, the high bit the
    // tick. So 0 is off, 1 off with the pointer, 2 on, 3 on with the pointer. The toggles below
    // use the same scheme.
    for (int i = 0; i < 4; i++) {
        RECT r = at(24, 44 + i * 32, 260, 24);
        with(i & 1 ? Mouse::Over : Mouse::Away, r,
             [&] { checkbox(r, i > 1, i & 1 ? L"Show badges (hover)" : L"Keep me signed in", nothing); });
    }
    checkbox(at(24, 176, 250, 44), true, L"I am 13 or older and agree to the Terms of Service and the Privacy Policy",
             nothing);

    title(320, 16, L"Toggles");
    for (int i = 0; i < 4; i++) {
        RECT r = at(320, 40 + i * 40, 260, 36);
        txt(i > 1 ? L"Switched on" : L"Switched off", {r.left, r.top, r.right - px(60), r.bottom}, F[FONT_BODY],
            C.text);
        with(i & 1 ? Mouse::Over : Mouse::Away, r, [&] { toggle(r, i > 1, nothing); });
    }

    title(620, 16, L"Sliders");
    // Both ends of the range are included, since the knob must stay within the track there.
    float values[] = {0, 0.25f, 0.7f, 1};
    for (int i = 0; i < 4; i++) {
        RECT r = at(630, 40 + i * 40, 300, 36);
        with(i == 2 ? Mouse::Over : Mouse::Away, r, [&] {
            slider(
                r, values[i], [](float) {}, i == 3 ? GREEN : 0);
        });
    }

    title(24, 240, L"Segmented");
    auto choose = [](int) {};
    segmented(at(24, 264, 420, 40), {L"Dark", L"Midnight", L"Light"}, 0, choose);
    // Serves only to place the pointer, at x = 214. With three equal parts of 140 that is inside
    // the second one, 164 to 304, while the third is the selected one.
    RECT second = at(24 + 120, 314, 140, 40);
    with(Mouse::Over, second, [&] {
        segmented(at(24, 314, 420, 40), {L"Everyone", L"Friends", L"Nobody"}, 2, choose);
    });
    // Four choices in 200 show the control when its labels are short of room.
    segmented(at(24, 364, 200, 40), {L"720p", L"1080p", L"1440p", L"4K"}, 1, choose);

    title(480, 240, L"Select boxes");
    for (int i = 0; i < 2; i++) {
        RECT r = at(480 + i * 220, 264, 200, 40);
        with(i ? Mouse::Over : Mouse::Away, r,
             [&] { selectBox(r, i ? L"A long device name that is cut" : L"System default", nothing); });
    }

    title(480, 330, L"Navigation");
    int selected = 1;
    const std::vector<std::pair<const wchar_t*, Ic>> entries = {
        {L"Overview", Ic::Info}, {L"Roles", Ic::Shield}, {L"Members", Ic::Users}, {L"Invites", Ic::Link}};
    // Again only a place for the pointer. The navigation itself gets its width as a separate
    // argument, which is why its rectangle has none.
    RECT hoverRow = at(492, 350 + 74 + 80, 212, 38);
    with(Mouse::Over, hoverRow,
         [&] { settingsNav(at(480, 350, 0, 270), px(236), entries, selected, choose, L"The Garden"); });

    title(760, 330, L"Scroll areas");
    for (int i = 0; i < 2; i++) {
        RECT r = at(760 + i * 110, 354, 100, 240);
        fillR(r, 9 * g_dpi, C.nav);
        scrollArea(r, SCROLL_SETTINGS + i, px(700));
        // With 700 of content in a view of 240 there are 460 to scroll, so the second area stands
        // at 300 of 460 and the first at its top.
        g_scroll[SCROLL_SETTINGS + i] = px(i ? 300 : 0);
    }
    // The strip is the last 12 of the second area, which ends at 760 + 110 + 100 = 970, so one bar
    // is drawn with the pointer over it and one without.
    with(Mouse::Over, at(958, 354, 12, 240), [] { drawScrollbars(true); });

    title(24, 420, L"Waiting");
    shimmerBlock(at(24, 444, 300, 20), 6 * g_dpi);
    shimmerBlock(at(24, 474, 200, 20), 6 * g_dpi);
    typingDots(px(24), px(524), C.textDim);
}

// ---- fields ----

static void fields() {
    title(24, 16, L"Painted, as under a dialog");
    // Applies to the field calls that follow, so it has to be switched back before the live
    // column. The two columns use different slots, because a slot has one place and one text.
    g_fieldsHidden = true; // they are painted then
    field(FIELD_ADD_FRIEND, at(24, 44, 300, 42));
    field(FIELD_DISPLAY_NAME, at(24, 98, 300, 42));
    // The eye gets the same rectangle as its field, so the two have to be changed together.
    field(FIELD_LOGIN_PASSWORD, at(24, 206, 300, 42), {}, 0, px(34));
    eyeButton(at(24, 206, 300, 42), {FIELD_LOGIN_PASSWORD});
    field(FIELD_BIO, at(24, 314, 300, 100));
    field(FIELD_LOGIN_CODE, at(24, 426, 300, 42));
    field(FIELD_COMPOSER, at(24, 490, 460, 46));
    title(360, 16, L"Live: text, focused, hidden, revealed");
    g_fieldsHidden = false;
    field(FIELD_CAPTCHA, at(360, 44, 300, 42));
    field(FIELD_PRONOUNS, at(360, 98, 300, 42));
    field(FIELD_GUILD_NAME, at(360, 152, 300, 42));
    field(FIELD_REG_PASSWORD, at(360, 206, 300, 42), {}, 0, px(34));
    eyeButton(at(360, 206, 300, 42), {FIELD_REG_PASSWORD});
    field(FIELD_REG_PASSWORD2, at(360, 260, 300, 42), {}, 0, px(34));
    eyeButton(at(360, 260, 300, 42), {FIELD_REG_PASSWORD2});
    field(FIELD_GUILD_TEXT, at(360, 314, 300, 100));
    field(FIELD_VERIFY_CODE, at(360, 426, 300, 42));
}

// Runs after the first frame, since the window handles used here belong to fields that have been
// placed. Matching slots of both columns get the same text, so painted and live fields can be
// compared. The slots for adding a friend, the composer and the captcha are left out and show
// their empty state.
static void fillFields() {
    fset(FIELD_DISPLAY_NAME, L"Ada gypq \U0001F680 Lovelace");
    fset(FIELD_PRONOUNS, L"Ada gypq \U0001F680 Lovelace");
    fset(FIELD_GUILD_NAME, L"Focused");
    for (int slot : {FIELD_LOGIN_PASSWORD, FIELD_REG_PASSWORD, FIELD_REG_PASSWORD2}) fset(slot, L"secret12");
    // The flag and the edit control are separate: the flag records the state, and a password
    // character of 0 makes the control show its text. Setting just one would leave them in
    // disagreement.
    g_f[FIELD_REG_PASSWORD2].revealed = true;
    SendMessageW(g_f[FIELD_REG_PASSWORD2].hwnd, EM_SETPASSWORDCHAR, 0, 0);
    for (int slot : {FIELD_BIO, FIELD_GUILD_TEXT})
        fset(slot,
             L"Several lines of text, which are wrapped where the field ends.\nAnd a second paragraph \U0001F44D");
    for (int slot : {FIELD_LOGIN_CODE, FIELD_VERIFY_CODE}) fset(slot, L"123456");
    SetFocus(g_f[FIELD_GUILD_NAME].hwnd);
}

// ---- people and others ----

static void people() {
    title(24, 16, L"Avatars");
    int x = 24;
    const char* presences[] = {"online", "idle", "dnd", "offline", ""};
    const wchar_t* names[] = {L"ada", L"Grace", L"Linus", L"", L"Quentin"};
    int i = 0;
    // The gap of 20 is added to the size, so x runs 24, 64, 116, 176, 252 and ends at 352 for the
    // two avatars after the loop. The fourth name is empty on purpose of the test: an avatar has
    // to cope without one.
    for (int size : {20, 32, 40, 56, 80}) {
        avatar(px(x), px(44), px(size), 12 + i, names[i], presences[i], C.panel);
        x += size + 20;
        i++;
    }
    avatar(px(x), px(48), px(56), 0, L"", "", C.panel, true);
    avatar(px(x + 80), px(48), px(56), 17, L"\U0001F984 Uni", "online", C.panel, true);

    title(24, 150, L"Tags and counts");
    badge(px(24), px(176), L"OWNER", AMBER);
    badge(px(90), px(176), L"PLUGIN", C.accent);
    badge(px(160), px(176), L"Quor+", VIOLET);
    x = 270;
    for (int n : {1, 9, 42, 99, 5000}) {
        countBubble(px(x), px(185), n, RED);
        x += 44;
    }
    railTip(at(24, 220, 48, 48), L"The Garden");
    railTip(at(200, 220, 48, 48), L"A server with a name that is much too long to be shown whole in a tip");
    // The list is moved out before it is walked, so a painter that queues another one does not
    // change it meanwhile, and nothing queued here is painted a second time.
    for (auto& paint : std::exchange(g_late, {})) paint();

    title(24, 300, L"Colour editor");
    colourEditor(px(24), px(324), px(470), 0x3d8bff, [](int) {});
    // -1 is no 0xRRGGBB value, unlike the colour given to the first editor.
    colourEditor(px(520), px(324), px(470), -1, [](int) {});

    title(560, 16, L"Texts");
    const std::wstring sample = L"Handgloves gypq ÅÉ \U0001F389 1234";
    const int fonts[] = {0, 1, 2, 3, 4, 5, 8, 10, 11, 14};
    int y = 40;
    for (int font : fonts) {
        // The filled box is exactly one line high, so letters reaching above or below it show up.
        // The second box is as wide as the first but holds a longer text, to show the cut.
        RECT r{px(560), px(y), px(560) + px(200), px(y) + lineHeight(F[font])};
        fillRect(r, C.nav);
        txt(sample, r, F[font], C.text);
        r.left += px(210);
        r.right += px(210);
        fillRect(r, C.nav);
        txt(L"Handgloves gypq ÅÉ 1234 and so on", r, F[font], C.text);
        y += 27;
    }

    title(24, 480, L"Unsaved changes");
    // The draft says it has changes, so there is something for the bar to report. It is registered
    // anew in each frame because it is removed below.
    draft(
        "gallery", [] { return true; }, [] {}, {});
    g_unsavedBlink = 0;
    unsavedBar(at(0, 500, 500, 80), px(40), px(420));
    // Pretends the blink began 460 ticks ago, so the second bar is caught in the middle of it,
    // while 0 leaves the first one at rest.
    g_unsavedBlink = ptick() - 460;
    unsavedBar(at(500, 500, 500, 80), px(540), px(420));
    g_drafts.clear();
    g_unsavedBlink = 0;
}

// ---- cropping ----

static std::unique_ptr<Gdiplus::Bitmap> landscape() {
    auto picture = std::make_unique<Gdiplus::Bitmap>(1600, 1000);
    Gdiplus::Graphics g(picture.get());
    g.SetSmoothingMode(Gdiplus::SmoothingModeAntiAlias);
    Gdiplus::LinearGradientBrush sky({0, 0}, {0, 1000}, argb(255, RGB(38, 70, 130)), argb(255, RGB(250, 190, 140)));
    g.FillRectangle(&sky, 0, 0, 1600, 1000);
    Gdiplus::SolidBrush sun(argb(255, RGB(255, 240, 200))), hill(argb(255, RGB(40, 60, 70)));
    g.FillEllipse(&sun, 900, 380, 200, 200);
    // Both hills are ellipses reaching past the edges of the picture, so only their tops are seen,
    // from y = 650 and 720. The sun ends at 580, above them.
    g.FillEllipse(&hill, -300, 650, 1400, 900);
    g.FillEllipse(&hill, 700, 720, 1500, 900);
    return picture;
}

static void crop(int mode) {
    // Drawn on first use and kept, as the page is painted many times. The dialog gets a clone,
    // because g_crop owns its image and frees it when it is reset.
    static const std::unique_ptr<Gdiplus::Bitmap> picture = landscape();
    g_crop = {};
    g_crop.image.reset(picture->Clone(0, 0, 1600, 1000, Gdiplus::PixelFormat32bppARGB));
    g_crop.mode = mode;
    g_crop.aspect = mode == CROP_BANNER ? 3.75f : 1;
    g_crop.title = mode == CROP_BANNER ? L"Your banner" : L"Your profile picture";
    g_crop.hint = L"Drag to move the picture, zoom in or out to fit.";
    g_crop.zoom = 1.25f;
    g_crop.open = true;
    // A second in the past, so the dialog is not caught while opening.
    g_crop.opened = GetTickCount() - 1000;
    // Comes after zoom and aspect are set and before painting, so that the position fits them.
    cropClamp();
    paintCropDialog();
    g_crop = {};
}

// The table is built on the first call and lives until the program ends, so the reference stays
// valid. Pages with popups paint just a backdrop; their second function opens the popups once, and
// the later frames leave them open. For example, the first entry gives widgets-buttons-dark.png,
// and widgets-buttons-dark-150.png at scale 1.5.
const std::vector<GalleryPage>& galleryPages() {
    static const std::vector<GalleryPage> pages = {
        {"widgets-buttons", buttons, {}},
        {"widgets-switches", switches, {}},
        {"widgets-fields", fields, fillFields},
        {"widgets-people", people, {}},
        {"widgets-crop", [] { crop(CROP_AVATAR); }, {}},
        {"widgets-banner", [] { crop(CROP_BANNER); }, {}},
        {"widgets-menus", backdrop, openMenus},
        {"widgets-lists", backdrop, openLists},
        {"widgets-notices", backdropWithTip, openNotices},
        {"widgets-desk", backdrop, openDeskNotices},
    };
    return pages;
}
