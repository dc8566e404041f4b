// Which control a click counts for.
#include <gtest/gtest.h>

#include "ui/overlay.h"
#include "ui/press.h"
#include "ui/writing.h"

namespace {

// Lies inside the first row, which is 100 wide and 40 high, and also inside the buttons that cover
// a part of it.
constexpr POINT HERE{50, 20};
std::string g_heard;

using Painter = std::function<void()>;

// A frame with a list: one row for each letter, the first one under the pointer.
struct List {
    std::string rows;
    // With -40 the first row lies above the pointer and the second one under it.
    int top = 0;

    // The callbacks capture the letter but not the position, so a row that moves remains the same
    // control. A click notes the letter, a right click its capital.
    void operator()() const {
        for (size_t i = 0; i < rows.size(); i++)
            hit(
                {0, top + int(i) * 40, 100, top + int(i) * 40 + 40}, [row = rows[i]] { g_heard += row; },
                [row = rows[i]] { g_heard += char(toupper(row)); });
    }
};

// A list that shows a button only in the row under the pointer.
Painter tooled(const char* rows) {
    return [rows] {
        List{rows}();
        // Registered after the rows, so it takes the mouse from the first row where the two
        // overlap, as it does at HERE.
        hit({40, 0, 100, 40}, [row = *rows] { g_heard += std::string("x") + row; });
    };
}
void slider() {
    // Has no click, only a drag, which already notes its "s" at the press.
    hit({0, 0, 100, 40})->drag = [](int, int) { g_heard += "s"; };
}
void button() {
    hit({0, 0, 100, 40}, [] { g_heard += "button "; });
}
void opener() { // of a menu
    hit({0, 0, 100, 40}, [] {
        g_heard += "opened ";
        // Lets the second click of a double click pass without effect, although the same button is
        // still there.
        clickOnce();
    });
}
void dialog() {
    List{"ab"}();
    // The backdrop covers the list and the button covers the backdrop, so a click at HERE confirms
    // and one elsewhere closes. Their owner sets them apart from the list below.
    hit({0, 0, g_W, g_H}, [] { g_heard += "closed "; })->click.owner = 1;
    hit({20, 0, 100, 40}, [] { g_heard += "confirmed "; })->click.owner = 1;
}

struct Press : testing::Test {
    void SetUp() override {
        g_ctx = &g_mainCtx;
        // Tests with many cases call SetUp() themselves, so nothing of the previous case may
        // survive here: neither its regions nor its press.
        g_mainCtx = {};
        g_W = 800;
        g_H = 600;
        g_heard.clear();
        movePointer(g_mainCtx, nullptr, HERE);
        later(10000);
    }

    void frame(const Painter& paint) {
        beginFrame();
        paint();
        endFrame();
    }
    void old(const Painter& paint) { // this frame has been on the screen for long
        frame(paint);
        later(10000);
    }
    void news(const Painter& paint) { // somebody else changes the screen
        // An empty message stands for an event that is no input of the user, so the frame after it
        // counts as changed by others.
        noteMessage({});
        frame(paint);
    }
    void later(int ms) {
        passTime(ms);
        heedTyping();
    }
    // A whole click: the press, which also runs the drag if there is one, then `between`, then the
    // release at `to` or at the same place. Returns what the callbacks noted and clears it, so
    // each click is judged by itself.
    static std::string click(
        POINT from = HERE, std::optional<POINT> to = {}, const Painter& between = [] {}) {
        if (beginPress(g_mainCtx, nullptr, from)) runIn(g_mainCtx, g_mainCtx.drag, int(from.x), int(from.y));
        between();
        runIn(g_mainCtx, clickOf(g_mainCtx, to.value_or(from)));
        return std::exchange(g_heard, {});
    }
    static std::string rightClick() {
        beginSecond(g_mainCtx, HERE);
        runIn(g_mainCtx, secondOf(g_mainCtx, HERE));
        return std::exchange(g_heard, {});
    }
    static bool ignoresText() { return isTypingIgnored(); }
};

} // namespace

TEST_F(Press, CountsForWhatWasThereBeforeOthersChangedIt) {
    const auto notice = [] { List{"nab"}(); };
    // `soon` is expected 300 ms after the change and `late` after 500 ms. When "nab" replaces
    // "ab", the early click still means a, which has moved down, and the late one means n. If the
    // old control has gone, the early click does nothing rather than hit its successor.
    const struct {
        const char* what;
        Painter before, after;
        std::string soon, late;
    } cases[] = {
        {"a row that moves down", List{"ab"}, notice, "a", "n"},
        {"a row that moves up", List{"nab", -40}, List{"ab", -40}, "a", "b"},
        {"a row that has gone", List{"ab"}, List{"b"}, "", "b"},
        {"a row that stays", List{"ab"}, List{"an"}, "a", "a"},
        {"a row whose button appears, because the pointer has come", List{"ab"}, tooled("ab"), "xa", "xa"},
        {"a button on a row that has gone", tooled("ab"), tooled("b"), "", "xb"},
        {"a row under a new dialog", List{"ab"}, dialog, "", "confirmed "},
        {"a free place, where a button appears under the pointer", [] {}, button, "button ", "button "},
        {"a free place, where a dialog opens", [] {}, dialog, "", "confirmed "},
    };
    for (const auto& c : cases)
        for (const bool soon : {true, false}) {
            SetUp();
            old(c.before);
            news(c.after);
            later(soon ? 300 : 500);
            EXPECT_EQ(click(), soon ? c.soon : c.late) << c.what;
            // After a click that came to nothing, typing is ignored as well, since it would follow
            // from an action that never happened.
            EXPECT_EQ(ignoresText(), soon && c.soon.empty()) << c.what;
        }
    old(List{"ab"});
    news(List{"nab"});
    EXPECT_EQ(rightClick(), "A");
}

// What the user's own input brings to the screen is expected by him, so a click on it counts at
// once.
TEST_F(Press, CountsForWhatTheUserHasBroughtThere) {
    const std::pair<const char*, Painter> inputs[] = {
        {"the wheel",
         [] {
             noteMessage({nullptr, WM_MOUSEWHEEL});
         }},
        {"Esc",
         [] {
             noteMessage({nullptr, WM_KEYDOWN, VK_ESCAPE});
         }},
        {"a click elsewhere",
         [] {
             // The list covers only 100 by 80 pixels, so this click hits no control; it still
             // counts as input.
             click({300, 300});
         }},
        {"a right click in a text field, which opens its menu",
         [] {
             QvWnd field;
             field.style = WS_CHILD;
             noteMessage({&field, WM_RBUTTONDOWN});
         }},
        {"a new size of the window",
         [] {
             noteMessage({nullptr, WM_SIZE});
         }},
    };
    for (const auto& [what, input] : inputs)
        for (const bool withNews : {true, false}) { // others write all the time
            SetUp();
            old(List{"ab"});
            input();
            // A change by others right after the input must not take away its effect.
            if (withNews) noteMessage({});
            frame(List{"xy"});
            EXPECT_EQ(click(), "x") << what << withNews;
        }
    old(List{"ab"});
    noteMessage({nullptr, WM_KEYDOWN, VK_RETURN});
    frame(List{"nab"});
    EXPECT_EQ(click(), "a") << "the user looks at the composer, not at the list that Enter changes";
}

// The clicks follow each other so quickly that a later one counts only if it meets the control of
// the first. After "abc" has become "bc", the second click would hit b and is dropped, so only "a"
// is heard.
TEST_F(Press, ADoubleClickCountsOnlyForOneControl) {
    const struct {
        const char* what;
        std::vector<Painter> frames; // a quick click on each of them
        std::string heard;
    } cases[] = {
        {"a button that stays", {button, button, button}, "button button button "},
        {"a slider", {slider, slider}, "ss"},
        {"the next row", {List{"abc"}, List{"bc"}}, "a"},
        {"a button on the next row", {tooled("abc"), tooled("bc")}, "xa"},
        {"what another search has found", {List{"abc"}, button}, "a"},
        {"a button that the first click has brought there", {List{"abc"}, tooled("abc")}, "a"},
        {"what lay below a dialog", {dialog, List{"ab"}}, "confirmed "},
        {"a dialog that the first click has opened", {List{"ab"}, dialog}, "a"},
        {"a menu's button", {opener, opener}, "opened "},
    };
    for (const auto& c : cases) {
        SetUp();
        std::string heard;
        old(c.frames[0]);
        for (const Painter& paint : c.frames) {
            news(paint);
            later(100);
            heard += click();
        }
        EXPECT_EQ(heard, c.heard) << c.what;
        // Unlike a single click that fails, the dropped second click leaves typing alone, because
        // the first one has worked.
        EXPECT_FALSE(ignoresText()) << "what is typed is for what the first click has opened";
        // After this pause the next click is no longer a part of the double click and has to work.
        later(400);
        EXPECT_NE(click(), "") << c.what;
    }
}

// The press decides on the control, and the release only confirms it. In the first case n lies
// under the pointer at the release, but a was pressed and is heard.
TEST_F(Press, TheReleaseDoesWhatWasPressed) {
    const struct {
        const char* what;
        POINT release;
        Painter between;
        std::string heard;
    } cases[] = {
        {"moved by others", HERE, List{"nabc"}, "a"},
        {"gone", HERE, List{"bc"}, ""},
        {"on the same control", {90, 38}, List{"abc"}, "a"},
        {"beside it", {50, 60}, List{"abc"}, ""},
    };
    for (const auto& c : cases) {
        old(List{"abc"});
        // The change comes between press and release, so it is the release that has to find the
        // pressed control again.
        EXPECT_EQ(click(HERE, c.release, [&] { news(c.between); }), c.heard) << c.what;
        EXPECT_EQ(ignoresText(), c.heard.empty()) << c.what;
    }
}

TEST_F(Press, AClickMeantForAnotherProgramDoesNothing) {
    old(button);
    // The window has only just come, so a click right after that was aimed at what was there
    // before; half a second later it counts.
    windowCame();
    EXPECT_EQ(click(), "");
    later(500);
    EXPECT_EQ(click(), "button ");
}
