// For which control a click counts.
#include <gtest/gtest.h>

#include "ui/anim.h"
#include "ui/press.h"

namespace {

constexpr POINT HERE{50, 20};
std::string g_heard;

// One frame. A list has a row for each letter, the first one under the pointer.
struct List {
    std::string rows;
    int top = 0;

    void operator()() const {
        for (size_t i = 0; i < rows.size(); i++)
            hit({0, top + int(i) * 40, 100, top + int(i) * 40 + 40}, [row = rows[i]] { g_heard += row; });
    }
};

void stepper(int value) {
    for (int by : {1, -1})
        hit({by > 0 ? 0 : 200, 0, (by > 0 ? 100 : 300) + value, 40},
            [value, by] { g_heard += std::to_string(by * value); });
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
    UiCtx ctx;

    void SetUp() override {
        g_ctx = &ctx;
        g_heard.clear();
        g_pressedAt -= 10000;
        g_animating = false;
    }
    void TearDown() override { g_ctx = &g_mainCtx; }

    void frame(const std::function<void()>& paint) {
        beginFrame();
        paint();
        endFrame();
    }
    void down() { beginPress(ctx, nullptr, HERE); }
    void up(POINT at = HERE) { runIn(ctx, clickOf(ctx, at).run); }
    void click() { down(), up(); }
    void wait() { // until all has settled
        for (Layout& old : ctx.before) old.goneAt -= 1000;
        g_pressedAt -= 10000;
    }
};

} // namespace

TEST_F(Press, QuickClicksCountOnTheControlThatTheyBeganOn) {
    struct Case {
        const char* what;
        std::vector<std::function<void()>> frames; // a quick click on each
        std::string heard;
    };
    const Case cases[] = {
        {"a button that stays", {button, button, button}, "button button button "},
        {"a stepper, whose action knows its value",
         {[] { stepper(1); }, [] { stepper(2); }, [] { stepper(3); }},
         "123"},
        {"another control at its place", {button, List{"a"}}, "button "},
        {"what lay below a dialog, for an impatient hand", {button, List{"a"}, List{"a"}}, "button "},
        {"the row that moves up when one has left", {List{"abc"}, List{"bc"}}, "a"},
        {"what another search has found", {List{"abc"}, List{"xyz"}}, "a"},
        {"the row that a new one has pushed away", {List{"ab"}, List{"nab"}}, "a"},
        {"the same row after the list has moved a little", {List{"ab"}, List{"ab", -9}}, "aa"},
        {"a row known by its text", {[] { word("x"); }, [] { word("x"); }}, "xx"},
        {"a request", {request, request, request}, "sent "},
    };
    for (const Case& c : cases) {
        SetUp();
        ctx = {};
        for (const auto& paint : c.frames) {
            frame(paint);
            click();
        }
        EXPECT_EQ(g_heard, c.heard) << c.what;
    }
}

TEST_F(Press, TheReleaseDoesWhatWasPressed) {
    frame(List{"abc"});
    down();
    frame(List{"bc"}); // the renewed list comes between
    up();
    EXPECT_EQ(g_heard, "a");

    frame(button);
    g_pressedAt -= 10000;
    down();
    frame(List{"a"});
    up();
    EXPECT_EQ(g_heard, "a") << "another control";

    frame(button);
    g_pressedAt -= 10000;
    down();
    up({50, 60});
    EXPECT_EQ(g_heard, "a") << "beside it";
}

TEST_F(Press, WhatNobodyHasSeenYetTakesNoPress) {
    frame(List{"abc"});
    frame(List{"bc"}); // somebody else has removed the first
    click();
    EXPECT_EQ(g_heard, "");
    wait();
    click();
    EXPECT_EQ(g_heard, "b");

    g_heard.clear();
    frame(List{"bc"});
    frame(List{"x"}); // the only row of a list, too
    g_pressedAt -= 10000;
    click();
    EXPECT_EQ(g_heard, "");

    wait();
    g_heard.clear(); // who turns the wheel looks at what moves
    scrolled(ctx);
    frame(List{"c"});
    g_pressedAt -= 10000;
    click();
    EXPECT_EQ(g_heard, "c");

    for (unsigned age : {100u, 600u}) { // a call rings
        g_heard.clear();
        frame([age] {
            Unasked panel(ptick() - age);
            button();
        });
        g_pressedAt -= 10000;
        click();
        EXPECT_EQ(g_heard, age < 500 ? "" : "button ") << age;
    }

    g_heard.clear(); // who began to select a text had no button in mind
    ctx.scrolledAt -= 1000;
    frame([] { hit({0, 0, 100, 40}, {}, [] {}); });
    frame(button);
    g_pressedAt -= 10000;
    click();
    EXPECT_EQ(g_heard, "");
}
