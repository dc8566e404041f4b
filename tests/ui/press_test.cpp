// Which control a click counts for.
#include <gtest/gtest.h>

#include "platform/internal.h"
#include "ui/anim.h"
#include "ui/overlay.h"
#include "ui/press.h"

namespace {

constexpr POINT HERE{50, 20};
std::string g_heard;

// A frame with a list: one row for each letter, the first one under the pointer.
struct List {
    std::string rows;
    int top = 0, height = 40;

    void operator()() const {
        for (size_t i = 0; i < rows.size(); i++)
            hit({0, top + int(i) * height, 100, top + int(i) * height + height}, [row = rows[i]] { g_heard += row; });
    }
};

// A list that shows a tool only in the row under the pointer.
std::function<void()> tooled(const char* rows) {
    return [rows] {
        List{rows}();
        hit({40, 0, 100, 40}, [row = toupper(*rows)] { g_heard += char(row); });
    };
}

void stepper(int value) {
    for (int by : {1, -1})
        hit({by > 0 ? 0 : 200, 0, (by > 0 ? 100 : 300) + value, 40},
            [value, by] { g_heard += std::to_string(by * value); });
}
// Two volume sliders, one above the other.
std::function<void()> sliders(int top) {
    return [top] {
        for (int i : {0, 1})
            hit({0, top + i * 40, 100, top + i * 40 + 40})->drag = [i](int, int) { g_heard += char('a' + i); };
    };
}
// The author's name above each of two messages. A click opens the profile card beside the pressed name.
void names() {
    for (int top : {-80, 0})
        hit({0, top, 100, top + 40}, [](const RECT& r) { g_heard += "card at " + std::to_string(r.top) + " "; });
}
void word(const char* text) {
    hit({0, 0, 100, 40}, about(text, [text = std::string(text)] { g_heard += text; }));
}
void button() {
    hit({0, 0, 100, 40}, [] { g_heard += "button "; });
}
void request() {
    hit({0, 0, 100, 40}, [] {
        g_heard += "sent ";
        clickOnce();
    });
}

struct Press : testing::Test {
    POINT hand = HERE;

    void SetUp() override {
        g_ctx = &g_mainCtx;
        g_mainCtx = {};
        g_heard.clear();
        g_animating = false;
        moveTo(hand = HERE);
        passTime(10000);
    }

    void moveTo(POINT p) { movePointer(g_mainCtx, nullptr, p); }

    void frame(const std::function<void()>& paint) {
        beginFrame();
        paint();
        endFrame();
    }
    void news(const std::function<void()>& paint) { // somebody else has changed the screen
        changeByOthers();
        frame(paint);
    }
    void old(const std::function<void()>& paint) { // this frame has been on the screen for long
        frame(paint);
        passTime(10000);
    }
    void down() {
        if (beginPress(g_mainCtx, nullptr, hand)) runIn(g_mainCtx, g_mainCtx.drag, int(hand.x), int(hand.y));
    }
    void up(POINT at) { runIn(g_mainCtx, clickOf(g_mainCtx, at)); }
    void up() { up(hand); }
    void click() {
        down();
        up();
    }
    std::string heard() { return std::exchange(g_heard, {}); }
};

} // namespace

TEST_F(Press, QuickClicksCountOnlyOnTheControlOfTheFirstClick) {
    struct Case {
        const char* what;
        std::vector<std::function<void()>> frames; // a quick click on each of them
        std::string heard;
    };
    const Case cases[] = {
        {"a button that stays", {button, button, button}, "button button button "},
        {"a stepper, whose action knows its value",
         {[] { stepper(1); }, [] { stepper(2); }, [] { stepper(3); }},
         "123"},
        {"another control at its place", {button, List{"a"}}, "button "},
        {"what lay below a dialog, after three clicks", {button, List{"a"}, List{"a"}}, "button "},
        {"the row that moves up when one has left", {List{"abc"}, List{"bc"}}, "a"},
        {"the tool of that row", {tooled("abc"), tooled("bc")}, "A"},
        {"what another search has found", {List{"abc"}, List{"xyz"}}, "a"},
        {"the row that a new one has pushed away", {List{"ab"}, List{"nab"}}, "a"},
        {"the same row after the list has moved a little", {List{"ab"}, List{"ab", -9}}, "aa"},
        {"a row known by its text", {[] { word("x"); }, [] { word("x"); }}, "xx"},
        {"a request", {request, request, request}, "sent "},
        {"a slider, and the one below when the page has moved", {sliders(0), sliders(-20)}, "a"},
        {"one of two names that do the same", {names}, "card at 0 "},
    };
    for (const Case& c : cases) {
        SetUp();
        old(c.frames[0]);
        for (const auto& paint : c.frames) {
            frame(paint);
            click();
        }
        EXPECT_EQ(heard(), c.heard) << c.what;
    }
}

TEST_F(Press, TheReleaseDoesWhatWasPressed) {
    old(List{"abc"});
    down();
    news(List{"bc"}); // the list is updated between press and release
    up();
    EXPECT_EQ(heard(), "a");

    old(List{"abc"});
    down();
    news(List{"nabc", -10}); // and the pressed row has been pushed away
    up();
    EXPECT_EQ(heard(), "a");

    old(button);
    down();
    news(List{"a"});
    up();
    EXPECT_EQ(heard(), "") << "another control";

    old(button);
    down();
    up({50, 60});
    EXPECT_EQ(heard(), "") << "beside it";
}

TEST_F(Press, ANoticeThatMovesDuringAClickIsStillClicked) {
    Overlay notice;
    g_overlays = {&notice};
    g_ctx = &notice.ctx;
    old(button);
    beginPress(notice.ctx, nullptr, HERE);
    notice.y -= 60; // makes room for the next one
    runIn(notice.ctx, clickOf(notice.ctx, {HERE.x, HERE.y + 60}));
    EXPECT_EQ(heard(), "button ");
    g_overlays.clear();
    g_ctx = &g_mainCtx;
}

TEST_F(Press, TheRightButtonOpensTheMenuOfWhatWasPressed) {
    auto people = [](const char* names) {
        return [names] {
            for (int i = 0; names[i]; i++)
                hit({0, i * 40, 100, i * 40 + 40}, {}, [name = names[i]] { g_heard += name; });
        };
    };
    auto rightClick = [&](const std::function<void()>& between) {
        beginSecond(g_mainCtx, HERE);
        between();
        runIn(g_mainCtx, secondOf(g_mainCtx, HERE));
        return heard();
    };
    old(people("abc"));
    EXPECT_EQ(rightClick([&] { news(people("xabc")); }), "a");
    passTime(300);
    EXPECT_EQ(rightClick([] {}), "a") << "x has only just appeared, and a has moved";
    passTime(200);
    EXPECT_EQ(rightClick([] {}), "x") << "a menu does no harm, so it opens sooner than a click counts";
}

TEST_F(Press, AControlThatJustAppearedTakesNoPress) {
    old(List{"abc"});
    news(List{"bc"});
    click();
    EXPECT_EQ(heard(), "");
    passTime(1500);
    click();
    EXPECT_EQ(heard(), "b");

    old(List{"bc"});
    news(List{"x"}); // also if it is the only row of a list
    click();
    EXPECT_EQ(heard(), "");

    old(List{"ab"});
    noteInput({nullptr, WM_MOUSEWHEEL}); // the user looks at what the wheel moves
    frame(List{"ab", -40});
    click();
    EXPECT_EQ(heard(), "b");

    old(List{"ab"});
    changeByOthers(); // news before the wheel turned
    changeByUser();
    frame(List{"ab", -40});
    click();
    EXPECT_EQ(heard(), "b");

    QvWnd field;
    field.style = WS_CHILD;
    old(List{"ab"});
    noteInput({&field, WM_LBUTTONUP}); // a word was selected, and "Bold" appears beside it
    frame(button);
    click();
    EXPECT_EQ(heard(), "button ");

    old([] { hit({0, 0, 100, 40})->drag = [](int, int) {}; }); // a press on a slider was not aimed at a button
    news(button);
    click();
    EXPECT_EQ(heard(), "");
}

TEST_F(Press, AControlThatOthersPutUnderARestingPointerTakesNoPress) {
    auto nothing = [] { hit({200, 0, 300, 40}); };
    auto ring = [] { // a call rings where there was nothing to press
        Unasked panel(ptick() - 600);
        button();
    };
    auto everywhere = [] { hit({-9999, -9999, 9999, 9999}, [] { g_heard += "button "; }); };
    enum By { OTHERS, ANSWER, SELF, SLOWLY, LINK };
    struct Case {
        const char* what;
        std::function<void()> before, after;
        By by;
        bool moves;
        std::string heard;
    };
    const Case cases[] = {
        {"the next row, after another user has deleted one", List{"abc"}, List{"bc"}, OTHERS, false, ""},
        {"the same, after the pointer has moved away and back", List{"abc"}, List{"bc"}, OTHERS, true, "b"},
        {"a button in a free place", nothing, button, OTHERS, false, "button "},
        {"a call", nothing, ring, OTHERS, false, ""},
        {"a call, after the pointer has moved away and back", nothing, ring, OTHERS, true, "button "},
        {"what the answer to a click brings", button, List{"a"}, ANSWER, false, ""},
        {"the next row of a list that the user empties", List{"abc"}, List{"bc"}, ANSWER, false, "b"},
        {"what a click has brought", button, List{"a"}, SELF, false, "a"},
        {"the same on a slow machine", button, List{"a"}, SLOWLY, false, "a"},
        {"the tool of a row that a click has brought", button, tooled("a"), SELF, false, ""},
        {"the window, which a link has brought over another program", everywhere, everywhere, LINK, false, ""},
        {"the same, after the pointer has moved away and back", everywhere, everywhere, LINK, true, "button "},
    };
    for (const Case& c : cases) {
        SetUp();
        old(c.before);
        if (c.by == OTHERS) {
            changeByOthers();
        } else if (c.by == LINK) {
            windowCame();
            GetCursorPos(&hand);
            ScreenToClient(g_hwnd, &hand);
        } else {
            click();
        }
        heard();
        if (c.by == SLOWLY) passTime(600);
        if (c.by == ANSWER) {
            passTime(600);
            changeAwaited();
        }
        frame(c.after);
        passTime(100);
        if (c.moves) {
            moveTo({hand.x + 100, hand.y});
            moveTo(hand);
        }
        passTime(500);
        click();
        EXPECT_EQ(heard(), c.heard) << c.what;
    }
}

// ui/press.h explains the names.
TEST_F(Press, ARefusedPressNamesItsRule) {
    const std::pair<const char*, std::function<void()>> cases[] = {
        {"window came",
         [&] {
             GetCursorPos(&hand);
             ScreenToClient(g_hwnd, &hand);
             old([&] { hit({hand.x - 4, hand.y - 4, hand.x + 4, hand.y + 4}, [] {}); });
             windowCame();
         }},
        {"twice", [&] { old(request), click(); }},
        {"just came", [&] { old(button), news(List{"a"}); }},
        {"slid",
         [&] {
             old(List{"abc", -40});
             changeByUser({300, 300}); // the user has answered a request and waits
             passTime(600);
             changeAwaited();
             frame(List{"bc", -40});
         }},
        {"by others", [&] { old(button), news(List{"a"}), passTime(600); }},
        {"next row", [&] { old(button), click(), frame(tooled("a")), passTime(600); }},
    };
    for (const auto& [rule, happens] : cases) {
        SetUp();
        happens();
        const char* why = refusalOn(g_mainCtx, g_mainCtx.hits.at(size_t(hitIndexAt(g_mainCtx, hand))));
        EXPECT_STREQ(why, rule);
        passTime(5000);
        EXPECT_FALSE(refusalOn(g_mainCtx, g_mainCtx.hits.back())) << rule;
    }
}

// The user has answered the first of three requests, or sent a message, and has moved the pointer since.
TEST_F(Press, AControlJustMovedByOthersOrAnAnswerTakesNoPress) {
    auto tool = [](char row) { return [row] { hit({0, 0, 100, 40}, [row] { g_heard += row; }); }; };
    auto bare = [] { hit({0, -20, 100, 60}, {}, [] { g_heard += "menu"; }); };
    struct Case {
        const char* what;
        std::function<void()> before, between, after;
        std::string soon, late; // what a press does 0.2 and 1.2 s later
    };
    const Case cases[] = {
        {"the next request", List{"abc", -40}, {}, List{"bc", -40}, "b", "c"},
        {"another kind of row",
         [] {
             List{"ab", -40}();
             hit({0, 40, 100, 80}, [] { g_heard += "other"; });
         },
         {},
         [] {
             List{"b", -40}();
             hit({0, 0, 100, 40}, [] { g_heard += "other"; });
         },
         "",
         "other"},
        {"the tool of a row, which disappears for one frame", tool('a'), bare, tool('b'), "", "b"},
        {"a dialog that the answer opens", List{"abc", 40}, {}, button, "button ", "button "},
    };
    for (const Case& c : cases)
        for (bool asked : {true, false}) {
            if (!asked && !c.between) continue; // changes by others are never something that the user aimed at
            SetUp();
            old(c.before);
            changeByUser({300, 300});
            passTime(600);
            moveTo({HERE.x + 20, HERE.y});
            moveTo(HERE);
            if (asked) changeAwaited();
            else changeByOthers();
            if (c.between) {
                frame(c.between);
                g_mainCtx.mouse = {HERE.x + 40, HERE.y};
                g_mainCtx.hoverChanged = true;
            }
            frame(c.after);
            passTime(200);
            click();
            EXPECT_EQ(heard(), c.soon) << c.what;
            passTime(1000); // longer than between the two presses of a double click
            click();
            EXPECT_EQ(heard(), c.late) << c.what;
        }
}

// The user has asked for something elsewhere, so the answer alone would be no surprise.
TEST_F(Press, AnAnswerDoesNotExcuseNewsThatCameWithIt) {
    for (const bool news : {false, true}) {
        SetUp();
        old(button);
        changeByUser({300, 300});
        passTime(600);
        changeAwaited();
        if (news) changeByOthers();
        frame(List{"ab"});
        passTime(300);
        click();
        EXPECT_EQ(heard(), news ? "" : "a");
    }
    // But the user still accepts one request after the other.
    SetUp();
    old(List{"ab"});
    click();
    passTime(120);
    changeAwaited();
    changeByOthers();
    frame(List{"b"});
    passTime(580);
    click();
    EXPECT_EQ(heard(), "ab");
}

TEST_F(Press, NewsDuringAClickDoesNotSpoilTheNextOne) {
    old(List{"abc"});
    down();
    changeByOthers(); // somebody comes online, which is shown a little later
    up();
    frame(List{"xyz"});
    passTime(300);
    moveTo(hand = {HERE.x, 100});
    click();
    EXPECT_EQ(heard(), "az");
}

TEST_F(Press, ADoubleClickThatSlipsOffItsControlIsStillMeantForIt) {
    const std::function<void()> list = List{"abc"}, nameAboveMention = [] {
        word("name");
        hit({0, 40, 100, 60}, [] { g_heard += "mention"; });
    };
    const struct {
        const std::function<void()>& frame;
        int held, firstEnds, second; // the controls meet at 40
        const char* heard;
    } clicks[] = {
        {list, 0, 46, 46, ""},
        {list, 0, 46, 38, "a"},
        {list, 0, 46, 100, "c"},
        {list, 0, 36, 46, "a"},
        {list, 600, 36, 46, "a"},
        {list, 0, 36, 100, "ac"},
        {nameAboveMention, 0, 36, 46, "name"},
    };
    for (const auto& [frame, held, firstEnds, second, result] : clicks) {
        SetUp();
        old(frame);
        moveTo(hand = {HERE.x, 36});
        down();
        passTime(held);
        noteInput({g_hwnd, WM_LBUTTONUP});
        up({HERE.x, firstEnds});
        passTime(60);
        moveTo(hand = {HERE.x, second});
        click();
        EXPECT_EQ(heard(), result) << held << ", " << firstEnds << ", " << second;
    }
    for (const auto& [left, missed] : {std::pair{110, true}, {180, false}}) { // 180: on purpose beside it
        SetUp();
        old(List{"a"});
        moveTo(hand = {95, 20});
        down();
        up({left, 20});
        moveTo(hand = {left, 20});
        click();
        EXPECT_EQ(g_clickMissed, missed) << left;
    }
}

// A click on a row of a menu or on a notice closes it.
TEST_F(Press, ADoubleClickThatSlipsDoesNotHitWhatLayBelow) {
    const struct {
        int once, pause, slip;
        const char* heard;
    } clicks[] = {{0, 150, 0, "a"},   {0, 150, 10, "a"},   {0, 150, 30, "ab"},  {0, 600, 10, "ab"},
                  {700, 600, 0, "a"}, {700, 600, 10, "a"}, {700, 800, 10, "ab"}};
    for (const auto& [once, pause, slip, result] : clicks) {
        SetUp();
        old([&] {
            hit({0, 0, 100, 40}, [&] {
                g_heard += "a";
                if (once) clickOnce(once);
            });
        });
        click();
        frame([] { hit({0, -40, 200, 200}, [] { g_heard += "b"; }); });
        passTime(pause);
        moveTo(hand = {HERE.x + slip, HERE.y});
        click();
        EXPECT_EQ(heard(), result) << once << ", " << pause << ", " << slip;
        EXPECT_FALSE(g_clickMissed);
    }
}

// The first click opens a server, and the second one is aimed at the place where its channel will be.
TEST_F(Press, AClickJustAfterAMissedOneIsMissedToo) {
    for (const auto& [pause, result] : {std::pair{200, ""}, {400, "c"}}) {
        SetUp();
        old(List{"abc"});
        news(List{"xyc"});
        passTime(50);
        click();
        EXPECT_EQ(heard(), "") << "a has gone";
        passTime(pause);
        moveTo(hand = {HERE.x, 100});
        click();
        EXPECT_EQ(heard(), result);
        EXPECT_EQ(g_clickMissed, pause == 200);
        passTime(200);
        click();
        EXPECT_EQ(heard(), result) << "the second half of a double click";
    }
}

TEST_F(Press, ADoubleClickThatSlipsIsRefusedAsAWhole) {
    old(List{"ab"});
    news(List{"nab"});
    passTime(350);
    click();
    passTime(180);
    moveTo(hand = {HERE.x + 10, HERE.y});
    click();
    EXPECT_EQ(heard(), "");
    EXPECT_TRUE(g_clickMissed);
}

// An unread person leaves the rail.
TEST_F(Press, AShakyDoubleClickOnARowThatGoesIsNoMissedClickIfItIsQuick) {
    const struct {
        int pause, slip;
        bool missed;
    } clicks[] = {{200, 12, false}, {200, -12, false}, {400, 12, true}, {400, -12, true}}; // 400: may be meant for b
    for (const auto& [pause, slip, missed] : clicks) {
        SetUp();
        old(List{"ab"});
        moveTo(hand = {HERE.x, 36}); // the row ends at 40
        click();
        clickOnce(1000);
        frame(List{"b"});
        passTime(pause);
        moveTo(hand = {HERE.x, 36 + slip});
        click();
        EXPECT_EQ(heard(), "a");
        EXPECT_EQ(g_clickMissed, missed) << pause << ", " << slip;
    }
}

TEST_F(Press, ADoubleClickWithASlowHandDoesNotHitTheNextRow) {
    old(List{"ab"});
    news(List{"nab"});
    passTime(10);
    moveTo({HERE.x + 20, HERE.y}), moveTo(HERE);
    passTime(100);
    down();
    passTime(600);
    noteInput({g_hwnd, WM_LBUTTONUP});
    up();
    EXPECT_EQ(heard(), "a");
    passTime(250);
    click();
    EXPECT_EQ(heard(), "");
    passTime(1000);
    click();
    EXPECT_EQ(heard(), "n");
}

// The first click removes a notice a moment later. Somebody writes elsewhere in between.
TEST_F(Press, NewsElsewhereDoesNotTurnASlowDoubleClickIntoAClickForTheNextControl) {
    const auto notice = [] {
        hit({0, 0, 100, 40}, [] {
            g_heard += "opened";
            clickOnce(SLOW_DOUBLE_MS);
        });
    };
    old(notice);
    click();
    EXPECT_EQ(heard(), "opened");
    news([&] { notice(), List{"n", 200}(); });
    passTime(60);
    frame([] { List{"b"}(), List{"n", 200}(); });
    passTime(500);
    click();
    EXPECT_EQ(heard(), "");
    EXPECT_EQ(g_mousePress, MousePress::REPEATS) << "what is typed now is for what the notice has opened";
}

// The user corrects a wrong click. But the row of that click has left the list, and the others have moved up.
TEST_F(Press, TheNextClickDoesNotHitTheRowThatTheLastClickHasJustMovedThere) {
    const auto list = [](const char* rows, bool elsewhere) {
        return [=] { List{rows}(), elsewhere ? hit({200, 0, 300, 40}, [] { g_heard += "a"; }) : nullptr; };
    };
    for (const bool elsewhere : {false, true}) // the same person may be in another list, whose rows stay
        for (const auto& [pause, result] : {std::pair{300, ""}, {450, ""}, {550, "d"}}) {
            SetUp();
            old(list("abc", elsewhere));
            moveTo(hand = {elsewhere ? 250 : HERE.x, 15});
            down();
            if (elsewhere) passTime(500); // a slow hand
            noteInput({g_hwnd, WM_LBUTTONUP});
            up({hand.x, 25}); // the hand is already moving on
            EXPECT_EQ(heard(), "a");
            frame(list("bcd", elsewhere));
            passTime(pause);
            moveTo(hand = {HERE.x, 100});
            click();
            EXPECT_EQ(heard(), result) << "after " << pause << " ms";
        }
}

// The user has clicked on the wrong row, moves to the right one, and sees that it has moved up meanwhile.
TEST_F(Press, AClickCountsAgainOnceThePointerHasBeenElsewhere) {
    for (const auto& [way, result] : {std::pair{5, ""}, {50, "b"}}) { // 5: a slow double click
        SetUp();
        old([] { hit({0, 0, 100, 40}, [] { g_heard += "a", clickOnce(1000); }), hit({0, 40, 100, 80}, [] {}); });
        click();
        EXPECT_EQ(heard(), "a");
        frame(List{"b"});
        passTime(300);
        moveTo({hand.x, hand.y + way});
        moveTo(hand);
        passTime(350);
        click();
        EXPECT_EQ(heard(), result) << way;
    }
}

// A menu covers one of two names of the same person; a header opens new rows above the next header.
TEST_F(Press, AQuickClickCountsOnWhatTheLastClickHasOpened) {
    const auto control = [](const char* what, int top, int left = 0) {
        hit({left, top, left + 100, top + 40}, about(what, [what] { g_heard += what; }));
    };
    const auto names = [&] { control("o", 0, 200), control("person", 40), control("person", 200); };
    const std::pair<std::function<void()>, std::function<void()>> cases[] = {
        {names, [&] { names(), control("c", 40); }},
        {[&] { control("o", 0, 200), control("next", 40); },
         [&] { control("o", 0, 200), control("c", 40), control("next", 80); }},
    };
    for (const auto& [before, after] : cases) {
        SetUp();
        old(before);
        moveTo(hand = {250, 20});
        click();
        frame(after);
        passTime(300);
        moveTo(hand = {HERE.x, 60});
        click();
        EXPECT_EQ(heard(), "oc");
    }
}

// A trembling hand: the second half of the double click lies 15 px beside the first one.
TEST_F(Press, AShakyDoubleClickDoesNotHitTheNextRow) {
    old(List{"ab"});
    click();
    frame(List{"b"});
    passTime(200);
    moveTo(hand = {HERE.x + 15, HERE.y});
    click();
    EXPECT_EQ(heard(), "a");
    passTime(1100);
    click();
    EXPECT_EQ(heard(), "b");
}

// The user aims at a, and notices too late that the list has moved.
TEST_F(Press, TheSecondHalfOfADoubleClickDoesNotHitWhatTheFirstHalfDidNotMean) {
    old(List{"ab"});
    news(List{"nab"});
    passTime(10);
    moveTo({HERE.x + 20, HERE.y}), moveTo(HERE);
    for (const auto& [pause, result] : {std::pair{300, ""}, {600, ""}, {700, "n"}}) {
        passTime(pause);
        click();
        EXPECT_EQ(heard(), result);
    }
}

// Enter has sent a text from a card and opened another conversation. The hand is already moving to the next person.
TEST_F(Press, AClickJustAfterEnterDoesNotHitWhatItHasBrought) {
    for (const bool byPointer : {false, true}) {
        SetUp();
        old(List{"ab"});
        moveTo({300, 300});
        noteInput({g_hwnd, WM_KEYDOWN, VK_RETURN, 1});
        passTime(byPointer ? 5000 : 50);
        if (byPointer) g_mainCtx.hoverChanged = true; // a message shows its buttons
        moveTo(HERE);
        frame(List{"xy"});
        passTime(byPointer ? 500 : 450);
        click();
        EXPECT_EQ(heard(), byPointer ? "x" : "");
    }
}

// The service takes long to close the dialog, and meanwhile the hand has reached the mouse.
TEST_F(Press, AClickLongAfterEnterCounts) {
    old(button);
    moveTo({300, 300});
    noteInput({g_hwnd, WM_KEYDOWN, VK_RETURN, 1});
    passTime(800);
    changeAwaited();
    frame([] { word("word"); });
    moveTo(HERE);
    passTime(550);
    click();
    EXPECT_EQ(heard(), "word");
}

TEST_F(Press, FollowsARowThatOthersHaveJustMoved) {
    auto covered = [] {
        List{"nab"}();
        hit({0, 0, 100, 200}, [] { g_heard += "dialog"; });
    };
    struct Case {
        const char* what;
        std::vector<std::function<void()>> news; // the user aims at a, the first row of "ab"
        int pause;                               // after each of them
        std::string heard;
    };
    const Case cases[] = {
        {"pushed down", {List{"nab"}}, 100, "a"},
        {"so long ago that the user may have seen it", {List{"nab"}}, 300, ""},
        {"moved twice", {List{"nab"}, List{"mnab"}}, 100, "a"},
        {"moved twice, the first time long ago", {List{"nab"}, List{"mnab"}}, 200, ""},
        {"gone", {List{"nb"}}, 100, ""},
        {"covered", {covered}, 100, ""},
        {"one of two that do the same", {List{"naa"}}, 100, "a"},
        {"of another size", {List{"nab", 0, 50}}, 100, ""},
    };
    for (const Case& c : cases) {
        SetUp();
        old(List{"ab"});
        for (const auto& paint : c.news) {
            news(paint);
            passTime(c.pause);
        }
        click();
        EXPECT_EQ(heard(), c.heard) << c.what;
        passTime(200); // the second half of a double click
        click();
        EXPECT_EQ(heard(), "") << c.what;
    }
}

// The user has just pressed a key. The new row is the user's own message, or somebody else's.
TEST_F(Press, FollowsARowWhileANewOneSlidesIn) {
    for (const bool own : {true, false}) {
        SetUp();
        old(List{"ab"});
        changeByUser();
        passTime(150);
        if (own) changeAwaited();
        news(List{"nab", -35});
        for (const int top : {-20, 0}) {
            passTime(30);
            frame(List{"nab", top});
        }
        click();
        EXPECT_EQ(heard(), "a") << own;
    }
}

// The pointer slips while the user waits, or just after the answer.
TEST_F(Press, ARepeatedPressDoesNotHitWhatReplacedTheControl) {
    for (const bool early : {true, false}) {
        SetUp();
        old(button);
        click();
        passTime(600);
        if (early) moveTo(hand = {HERE.x + 30, HERE.y});
        changeAwaited();
        frame(List{"a"});
        if (!early) moveTo(hand = {HERE.x + 30, HERE.y});
        passTime(300);
        click();
        EXPECT_EQ(heard(), "button ") << early;
        passTime(1300);
        click();
        EXPECT_EQ(heard(), "a") << early;
    }
}

// News keeps arriving meanwhile.
TEST_F(Press, ARowThatTheUserScrolledToTakesPresses) {
    const auto pictures = [](int top) { // each one in a message
        return [top] {
            for (int i = 0; i < 4; i++) hit({0, top + i * 40, 300, top + i * 40 + 40}, {}, [i] { (void)i; });
            List{"abcd", top}();
        };
    };
    old(pictures(0));
    for (int top : {-10, -25, -40}) {
        changeByUser();
        news(pictures(top));
    }
    passTime(500);
    click();
    EXPECT_EQ(heard(), "b");
}

// The second message is no news for what the first one has brought.
TEST_F(Press, AnotherEnterDoesNotMakeOldControlsNew) {
    old(button);
    noteInput({g_hwnd, WM_KEYDOWN, VK_RETURN, 1});
    frame(List{"a"});
    passTime(3000);
    noteInput({g_hwnd, WM_KEYDOWN, VK_RETURN, 1});
    passTime(500);
    click();
    EXPECT_EQ(heard(), "a");
}

// The user empties a list by clicking at one place, faster than the list shows what is left.
TEST_F(Press, ARefusedPressDoesNotExtendTheWait) {
    std::string rows = "abcdef";
    old(List{rows});
    for (int i = 0; i < 8; i++) {
        click();
        passTime(50);
        if (g_heard.ends_with(rows[0])) {
            changeAwaited();
            frame(List{rows.erase(0, 1)});
        }
        passTime(250);
    }
    EXPECT_EQ(heard(), "abcd");

    old(request);
    for (int i = 0; i < 4; i++) {
        click();
        passTime(300);
    }
    EXPECT_EQ(heard(), "sent sent ");
}

// The pointer makes tools appear beside it. A list that moves at the same moment was not moved by the pointer.
TEST_F(Press, AToolShownByHoveringTakesAPressOnceThePointerIsOnIt) {
    auto list = [](int top, bool tool) {
        return [top, tool] {
            List{"ab", top}();
            if (tool) word("tool");
        };
    };
    for (auto [entry, brings, act] : {std::tuple{HERE, false, ""}, // the tool appeared under the resting pointer
                                      std::tuple{POINT{90, 20}, true, ""}, std::tuple{POINT{90, 20}, false, "tool"}}) {
        old(list(0, false));
        g_mainCtx.mouse = entry;
        g_mainCtx.hoverChanged = true;
        (brings ? news(list(-40, true)) : frame(list(0, true)));
        click();
        EXPECT_EQ(heard(), act) << entry.x << brings;
    }
}
