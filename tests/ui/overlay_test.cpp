// Popups on a real screen: their position, the keyboard, what closes them, and callbacks that close their own popup.
#include "ui/desk.h"

namespace {

// Callbacks write to `heard`, so a test sees which of them ran, how often, and that others did
// not.
struct Popups : Desk {
    std::string heard;

    // Opens a popup that is one large button.
    Overlay* button(int kind, std::function<void()> click) {
        Overlay* o = popup(kind);
        // Painting registers the region anew in each frame, long after button() has returned, so
        // the callback is captured by value.
        o->paint = [click](RECT client) {
            fillRect(client, RGB(1, 2, 3));
            hit(client, about("face", click));
        };
        return o;
    }
    // A closing popup leaves g_overlays at once, while its window may go on fading. Tests that
    // need the window gone wait for IsWindow() as well.
    bool closed() {
        return stage.until([] { return g_overlays.empty(); });
    }
};

} // namespace

TEST_F(Popups, ShowAtTheirPlaceAndLeaveTheKeyboardToTheWindow) {
    Overlay* o = popup(OV_PICKER);
    // The main window stays active, so the typed letters arrive there and are handed on to the
    // popup.
    o->onChar = [this](wchar_t c) { heard += (char)c; };
    ASSERT_TRUE(stage.until([&] { return o->fadeIn == 1; }));
    EXPECT_TRUE(shows(103, 170)); // within its outline
    EXPECT_TRUE(shows(200, 246));
    EXPECT_FALSE(shows(99, 170));
    EXPECT_FALSE(shows(200, 250));
    EXPECT_FALSE(shows(102, 102)) << "its corners are round";
    EXPECT_TRUE(appActive());
    hand.type("hey");
    EXPECT_TRUE(stage.until([&] { return heard == "hey"; })) << heard;
}

TEST_F(Popups, EscapeClosesTheTopPopupAndAPressOutsideAllOfThem) {
    popup(OV_PICKER);
    popup(OV_MENU, 350, 100);
    // The notice was opened last, yet Escape passes over it and closes the menu below it. The
    // press outside then closes the picker and the card, and again leaves the notice.
    Overlay* notice = popup(OV_NOTICE, 350, 300);
    hand.press("Escape");
    ASSERT_TRUE(stage.until([] { return g_overlays.size() == 2; }));
    EXPECT_EQ(g_overlays[0]->kind, OV_PICKER);
    popup(OV_CARD);
    click({20, 20});
    EXPECT_TRUE(stage.until([] { return g_overlays.size() == 1; }));
    EXPECT_EQ(g_overlays[0], notice);
}

TEST_F(Popups, CloseWhenAnotherWindowIsActivated) {
    popup(OV_MENU);
    stage.live(20);
    lookElsewhere();
    EXPECT_TRUE(closed());
}

// Each way in which a callback can close its own popup; immediately and with a fade.
TEST_F(Popups, MayBeClosedByTheirOwnCallbacks) {
    for (bool atOnce : {false, true}) {
        g_reducedMotion = atOnce;
        Overlay* o = nullptr;
        std::string witness(100, 'x'); // captured by the callbacks, so it is destroyed with them
        // `witness` is read after the popup has been destroyed, so whoever runs a callback must
        // keep it alive until it returns. A hundred characters are too long to be stored within
        // the string object, so they lie in memory that is freed with the callback.
        auto end = [&, witness] {
            destroyOverlay(o);
            heard += witness[99];
        };
        heard.clear();
        o = button(OV_CARD, end);
        painted(o);
        click(in(o, 50, 50));
        EXPECT_TRUE(closed());

        o = popup(OV_CARD);
        // The drag callback already runs at the press, so the popup closes before the button is
        // released.
        o->paint = [end](RECT client) { hit(client)->drag = [end](int, int) { end(); }; };
        painted(o);
        click(in(o, 50, 50));
        EXPECT_TRUE(closed());

        o = popup(OV_PICKER);
        o->onKey = [end](unsigned) { return end(), true; };
        EXPECT_TRUE(overlayKey(VK_RETURN));

        o = popup(OV_PICKER);
        o->onChar = [end](wchar_t) { end(); };
        EXPECT_TRUE(overlayChar(L'a'));

        o = popup(OV_CARD);
        o->paint = [end](RECT) { end(); };
        EXPECT_TRUE(closed());
        // One x for each of the five ways: no callback ran twice, not even the painting one, which
        // would otherwise come again with the next frame.
        EXPECT_EQ(heard, "xxxxx");
        stage.live(200); // the fades end
    }
}

TEST_F(Popups, IgnoreTheMouseWhileTheyClose) {
    int clicks = 0;
    Overlay* o = nullptr;
    o = button(OV_MENU, [&] {
        clicks++;
        destroyOverlay(o);
    });
    ASSERT_TRUE(stage.until([&] { return o->fadeIn == 1; }));
    // The window handle is kept because `o` may no longer be used once the popup has gone.
    HWND wnd = o->hwnd;
    POINT p = in(o, 50, 50);
    // The popup has to be on the screen for a while, or the first click would be held to be meant
    // for what was there before.
    passTime(500);
    hand.doubleClick(p.x, p.y);
    EXPECT_TRUE(closed());
    // The window can still exist during its fade and get messages, but its button must not run
    // again.
    for (UINT msg : {WM_LBUTTONDOWN, WM_LBUTTONUP}) SendMessageW(wnd, msg, 0, MAKELPARAM(50, 50)); // late messages
    EXPECT_TRUE(stage.until([&] { return !IsWindow(wnd); }));
    EXPECT_EQ(clicks, 1);
}

TEST_F(Popups, FollowADragThatLeavesThem) {
    std::vector<int> places;
    Overlay* o = popup(OV_MENU);
    o->paint = [&](RECT client) {
        // The region has both callbacks. A press starts the drag at x = 150, and the release at
        // 350 lies outside the region, so the click must not follow.
        hit(client, [&] { heard = "click"; })->drag = [&](int x, int) { places.push_back(x); };
    };
    painted(o);
    POINT p = in(o, 150, 50);
    std::thread moving([&] { hand.drag(p.x, p.y, p.x + 200, p.y); }); // the window has to follow meanwhile
    EXPECT_TRUE(stage.until([&] { return !places.empty() && places.back() == 350; }));
    moving.join();
    EXPECT_EQ(places.front(), 150);
    // Only when the release has arrived does an empty `heard` prove anything.
    EXPECT_TRUE(stage.until([&] { return !o->ctx.mouseDown; }));
    EXPECT_EQ(heard, "");
}

// The control is a region of the main window that opens a popup for itself.
TEST_F(Popups, AControlOpensAndClosesItsOwnPopup) {
    const RECT control = at(20, 20, 100, 30);
    auto paint = [&] {
        hit(control, [&] {
            RECT r = control;
            OffsetRect(&r, g_hwnd->rect.left, g_hwnd->rect.top);
            // A press on the control lies outside the popup and so closes it; the click that
            // follows would open it again. toggleGuard() recognises this by the control's place on
            // the screen, hence the shift by the window's position.
            if (!toggleGuard(r)) popup(OV_PICKER);
        });
    };
    stage.frame(paint);
    auto open = [] { return !g_overlays.empty(); };
    click({50, 30});
    ASSERT_TRUE(stage.until(open));
    click({50, 30});
    EXPECT_TRUE(closed());
    stage.live(100);
    EXPECT_FALSE(open());

    g_closedAt -= 400; // the double-click time is over, so the next click counts by itself
    click({50, 30});
    ASSERT_TRUE(stage.until(open));
    SendMessageW(g_hwnd, WM_LBUTTONDOWN, 0, MAKELPARAM(50, 30));
    SendMessageW(g_hwnd, WM_LBUTTONUP, 0, MAKELPARAM(50, 30));
    EXPECT_TRUE(open()) << "a double click counts once";
    passTime(500);
    SendMessageW(g_hwnd, WM_LBUTTONDOWN, 0, MAKELPARAM(50, 30));
    // The release comes 450 ms after the press that closed the popup and still belongs to it, so
    // it must not open the popup again.
    stage.live(450); // a slow click
    SendMessageW(g_hwnd, WM_LBUTTONUP, 0, MAKELPARAM(50, 30));
    EXPECT_FALSE(open());
    // The stage goes on painting with the last function it was given, and that one refers to
    // variables of this test.
    stage.frame({});
}

TEST_F(Popups, FadeOutFromTheOpacityTheyHadReached) {
    Overlay* o = popup(OV_MENU);
    // The popup must be caught in the middle of its fade, so this repeats until the opacity lies
    // between 0 and 1.
    while (stage.until([&] { return o->fadeIn > 0; }) && o->fadeIn == 1) { // on a busy machine the fade may be over
        destroyOverlay(o);
        o = popup(OV_MENU);
    }
    HWND wnd = o->hwnd;
    float reached = o->fadeIn;
    destroyOverlay(o);
    int brightest = 0;
    EXPECT_TRUE(stage.until([&] {
        if (IsWindow(wnd) && o->fadeOut > 0) brightest = std::max<int>(brightest, wnd->alpha);
        return !IsWindow(wnd);
    }));
    // A popup closed at 0.4, for example, may never be brighter than 102 while it fades out.
    EXPECT_LE(brightest, 255 * reached);

    auto goesAtOnce = [&] {
        o = popup(OV_MENU);
        stage.live(20);
        wnd = o->hwnd;
        destroyOverlay(o);
        return !IsWindow(wnd);
    };
    EXPECT_FALSE(goesAtOnce());
    translucency.reset(); // without translucency a fade would stay opaque to its end
    EXPECT_TRUE(goesAtOnce());
    g_reducedMotion = true;
    EXPECT_TRUE(goesAtOnce());
    EXPECT_EQ(wnd->alpha, 255);
}

// A card takes only the keys that its handler accepts, and text only with `takesText`; the rest
// goes on to the window. A menu on top swallows everything, so "c" counts as handled but reaches
// nobody.
TEST_F(Popups, KeysGoToTheTopPopupAndCardsLetThemPass) {
    auto takesOnly = [](unsigned key) { return [key](unsigned vk) { return vk == key; }; };
    Overlay* card = popup(OV_CARD);
    card->onKey = takesOnly(VK_DOWN);
    card->onChar = [this](wchar_t c) { heard += (char)c; };
    EXPECT_TRUE(overlayKey(VK_DOWN));
    EXPECT_FALSE(overlayKey(VK_TAB));
    EXPECT_FALSE(overlayChar(L'a'));
    card->takesText = true;
    EXPECT_TRUE(overlayChar(L'b'));
    popup(OV_MENU);
    EXPECT_TRUE(overlayKey(VK_TAB));
    EXPECT_TRUE(overlayChar(L'c'));
    EXPECT_EQ(heard, "b");

    // The key that closes a popup also types a character, which must not reach the next popup.
    EXPECT_TRUE(overlayKey(VK_ESCAPE));
    EXPECT_TRUE(overlayChar(27));
    EXPECT_TRUE(overlayKey(VK_ESCAPE));
    // No popup is left, but the character of the closing Escape is still swallowed. The next one,
    // "d", goes to the window as usual.
    EXPECT_TRUE(overlayChar(27));
    EXPECT_FALSE(overlayChar(L'd'));
    EXPECT_EQ(heard, "b");
}

TEST_F(Popups, GrowInsideTheirScreen) {
    RECT work = workArea({0, 0});
    Overlay* o = createOverlay(OV_CARD, 100, work.bottom - 200, 300, 150, {});
    resizeOverlay(o, 320, 180);
    EXPECT_EQ(o->y, work.bottom - 200);
    resizeOverlay(o, 320, 400);
    // The popup moves up just as far as it needs, to end 8 pixels above the edge: 400 + 8. If it
    // is higher than the work area, its top stays visible.
    EXPECT_EQ(o->y, work.bottom - 408);
    resizeOverlay(o, 320, 5000);
    EXPECT_EQ(o->y, work.top);
    EXPECT_EQ(o->x, 100);
}

TEST_F(Popups, APopupClosedByAKeyCanBeOpenedAgain) {
    const RECT anchor = at(10, 10, 50, 20);
    g_closedAnchor = anchor;
    // The last press is much older than the closing, so a key closed the popup and no click has to
    // be held back.
    g_pressedAt = GetTickCount() - 60000;
    g_closedAt = GetTickCount() - 1000;
    EXPECT_FALSE(toggleGuard(anchor));
}
