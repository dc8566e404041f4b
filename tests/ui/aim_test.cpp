// Random clicks on a screen that changes at random. The user aims at a control and presses a moment later. Whatever
// happens in between: no other control may act, and a control that has not moved must always take the press.
// QUOR_AIM_MINUTES runs it for longer with a random seed; QUOR_AIM_START repeats one seed.
#include <gtest/gtest.h>

#include <random>
#include <ranges>

#include "platform/internal.h"
#include "ui/press.h"
#include "ui/stage.h"

namespace {

struct Control {
    std::string name;
    RECT rect; // in the main window's coordinates
};

struct Screen {
    std::vector<Control> controls;
    int goneAt = 0;
    std::optional<POINT> hand; // where the user pressed, if that press replaced this screen
    bool scrolls = false;      // the list was scrolling: what moved a control is then unclear
    bool answered = false;     // it was replaced by a late answer to the user's request
};

struct Aim : testing::Test {
    Stage stage{800, 600};
    std::mt19937 chance;
    int now = 0, next = 0, wheeledAt = 0;

    std::vector<int> rows;
    int scroll = 0, value = 0, gone = 0, asked = 0; // `asked` is the row that the next answer removes
    struct Popup {
        std::shared_ptr<Overlay> o;
        int id;
        bool menu;
    };
    std::vector<Popup> popups;
    std::vector<Screen> past;
    Screen screen;
    std::string heard;
    std::vector<std::string> story;
    int refusedAt = 0; // the last press that did nothing, or acted elsewhere
    POINT refusedPlace = ANYWHERE;

    int upTo(int most) { return int(chance() % unsigned(most + 1)); }
    void tell(const std::string& what) { story.push_back(std::to_string(now) + " " + what); }

    void SetUp() override { g_mainCtx = {}; }
    void TearDown() override { g_overlays.clear(); }

    // ---- what is on the screen ----

    void add(const UiCtx& ctx, const RECT& r, const std::string& name, Action act) {
        hit(r, std::move(act));
        RECT place = r;
        for (const Popup& p : popups)
            if (&p.o->ctx == &ctx) OffsetRect(&place, p.o->x - corner().x, p.o->y - corner().y);
        screen.controls.push_back({name, place});
    }
    static POINT corner() {
        POINT p{};
        ClientToScreen(g_hwnd, &p);
        return p;
    }

    void paint(UiCtx& ctx, const std::function<void()>& painter) {
        g_ctx = &ctx;
        beginFrame();
        painter();
        endFrame();
        g_ctx = &g_mainCtx;
    }

    void paintMain() {
        const RECT list{0, 60, 400, 540};
        for (size_t i = 0; i < rows.size(); i++) {
            const int id = rows[i], top = 60 + int(i) * 34 - scroll;
            RECT r{0, top, 400, top + 34}, seen;
            if (IntersectRect(&seen, &r, &list))
                add(g_mainCtx, seen, "row " + std::to_string(id), [this, id] { heard = "row " + std::to_string(id); });
        }
        add(g_mainCtx, {0, 0, 100, 50}, "opener", [this] { heard = "opener"; });
        add(g_mainCtx, {120, 0, 220, 50}, "stepper",
            [this, v = value] { heard = v == value ? "stepper" : "old value"; });
        add(g_mainCtx, {0, 545, 400, 600}, "send", [this] { heard = "send"; });
    }

    void paintPopup(const Popup& p) {
        const int id = p.id;
        const char* const kind = p.menu ? "choice " : "notice ";
        for (int i = 0; i < (p.menu ? 4 : 1); i++) {
            const std::string name = kind + std::to_string(id) + char('a' + i);
            add(p.o->ctx, {0, i * 35, 200, i * 35 + 35}, name, about(name, [this, name] { heard = name; }));
        }
    }

    void frame(std::optional<POINT> hand = {}) {
        Screen before = std::exchange(screen, {});
        paint(g_mainCtx, [this] { paintMain(); });
        for (const Popup& p : popups) paint(p.o->ctx, [&] { paintPopup(p); });
        before.goneAt = now;
        before.hand = hand;
        before.scrolls = now - wheeledAt < 150; // the scroll lasts 100 ms, and a busy machine adds some
        if (before.scrolls) wheeledAt = now;    // the scroll goes on
        past.push_back(std::move(before));
    }

    static std::string at(const Screen& s, POINT p) {
        std::string name;
        for (const Control& c : s.controls)
            if (PtInRect(&c.rect, p)) name = c.name;
        return name;
    }

    // Returns the control that the user can know to be there: it has lain there long enough, at least until a moment
    // ago.
    std::string knownAt(POINT p) const {
        constexpr int UNSEEN = 250;
        std::string name = at(screen, p);
        for (const Screen& s : past | std::views::reverse) {
            if (at(s, p) == name) continue;
            const int age = now - s.goneAt;
            if (age > (s.hand || s.scrolls || at(s, p).empty() ? 370 : 1470)) break;
            if (age >= UNSEEN) return "";
            name = at(s, p);
        }
        return name;
    }

    static bool hasMoved(const std::string& name, const Screen& from, const Screen& to) {
        const auto before = std::ranges::find(from.controls, name, &Control::name);
        const auto after = std::ranges::find(to.controls, name, &Control::name);
        return before != from.controls.end() && after != to.controls.end() && !EqualRect(&before->rect, &after->rect);
    }

    // True if the press must count: the control has lain there long enough, or came by the user's own press.
    bool mustCount(const std::string& target, POINT p) const {
        const Screen* after = &screen; // what followed on `s`
        for (const Screen& s : past | std::views::reverse) {
            if (now - s.goneAt >= 1600) break;
            const Screen& next = *std::exchange(after, &s);
            const std::string was = at(s, p);
            if (was == target) continue;
            const bool moved = hasMoved(was, s, next) || hasMoved(target, s, next); // else the old control may be meant
            const bool brought = s.hand && !s.answered && !moved;
            return s.hand &&
                   (now - s.goneAt >= 510 || (brought && std::max(abs(p.x - s.hand->x), abs(p.y - s.hand->y)) > 8));
        }
        return true;
    }

    // ---- what happens ----

    // Lets time pass. On a busy machine more time has really passed, so that is added.
    void pass(int ms) {
        const unsigned clock = GetTickCount();
        now += ms + int(clock - std::exchange(lastClock, clock));
        passTime(ms);
    }
    unsigned lastClock = GetTickCount();

    void openPopup(bool menu, POINT at) {
        const POINT origin = corner();
        auto o = std::make_shared<Overlay>(); // without a window of its own, which would take time to open
        o->hwnd = g_hwnd;
        o->x = at.x + origin.x;
        o->y = at.y + origin.y;
        o->w = 200;
        o->h = menu ? 140 : 35;
        o->ctx.awaited = qv_byUser();
        g_overlays.push_back(o.get());
        popups.push_back({o, ++next, menu});
        tell((menu ? "menu " : "notice ") + std::to_string(next));
    }
    void close(size_t i) {
        tell("gone " + std::to_string(popups[i].id));
        std::erase(g_overlays, popups[i].o.get());
        popups.erase(popups.begin() + int(i));
        noteWindows();
    }

    void answer() {
        changeAwaited();
        std::erase(rows, std::exchange(asked, 0));
        tell("answer");
        frame(ANYWHERE);
        past.back().answered = true;
    }

    void somethingElse() { // a change that the user did not cause
        if (asked && upTo(1)) return answer();
        const int what = upTo(5);
        if (what < 3) changeByOthers();
        const size_t i = size_t(upTo(int(rows.size()) - 1));
        if (what == 0) {
            rows.insert(rows.begin() + int(i), ++next);
            tell("new row");
        } else if (what == 1 && rows.size() > 8) {
            rows.erase(rows.begin() + int(i));
            tell("row gone");
        } else if (what == 2) {
            std::swap(rows[i], rows[size_t(upTo(int(rows.size()) - 1))]);
            tell("rows swapped");
        } else if (what == 3 && popups.size() < 3) {
            openPopup(false, {100 + upTo(200), upTo(560)});
        } else if (what > 3) {
            for (size_t k = 0; k < popups.size(); k++)
                if (!popups[k].menu) {
                    if (what == 4) {
                        close(k);
                    } else {
                        popups[k].o->y -= 40;
                        noteWindows();
                        tell("notice moves");
                    }
                    break;
                }
        }
        frame();
    }

    std::string press(POINT p) {
        qvs().inputAt = GetTickCount();
        heard.clear();
        UiCtx* ctx = &g_mainCtx;
        POINT in = p, origin = corner();
        for (const Popup& popup : popups) {
            const auto& o = popup.o;
            const RECT r{o->x - origin.x, o->y - origin.y, o->x - origin.x + o->w, o->y - origin.y + o->h};
            if (PtInRect(&r, p)) {
                ctx = &popup.o->ctx;
                in = {p.x - r.left, p.y - r.top};
            }
        }
        const bool counts = beginPress(*ctx, nullptr, in);
        if (counts) {
            if (ctx == &g_mainCtx)
                for (size_t i = popups.size(); i-- > 0;)
                    if (popups[i].menu) close(i);
            runIn(*ctx, clickOf(*ctx, in));
        }
        const std::string acted = heard;
        tell("pressed " + std::to_string(p.x) + " " + std::to_string(p.y) + ": " + acted);
        if (acted == "opener") openPopup(true, {upTo(500), 60 + upTo(380)});
        if (acted == "stepper") value++;
        if (acted.starts_with("row") && rows.size() > 8 && upTo(1)) {
            const int row = std::stoi(acted.substr(4));
            if (upTo(1)) {
                asked = row;
                tell("asked for it");
            } else {
                std::erase(rows, row);
                tell("done with it");
            }
        }
        for (size_t i = popups.size(); i-- > 0;)
            if (acted.find(" " + std::to_string(popups[i].id)) != std::string::npos && !acted.starts_with("row"))
                close(i);
        qvs().inputAt = 0;
        if (counts) frame(p);
        return acted;
    }

    void turnWheel() {
        changeByUser();
        const int by = upTo(1) ? 30 : -30;
        for (int i = 0; i < 4; i++) {
            pass(16);
            scroll = std::clamp(scroll + by, 0, 200);
            frame(ANYWHERE);
        }
        wheeledAt = now;
        tell("wheel");
    }

    void play(unsigned start) {
        chance.seed(start);
        now = wheeledAt = refusedAt = 0; // `now` would overflow in a long run
        refusedPlace = ANYWHERE;
        past.clear();
        story.clear();
        while (!popups.empty()) close(0);
        rows.clear();
        while (rows.size() < 16) rows.push_back(++next);
        pass(10000);
        frame();
        pass(1000);
        for (int i = 0; i < 60 && !HasFailure(); i++) {
            if (!upTo(5)) turnWheel();
            if (!upTo(1)) pass(upTo(600));
            const Control aim = screen.controls[size_t(upTo(int(screen.controls.size()) - 1))];
            const POINT p{(aim.rect.left + aim.rect.right) / 2 + upTo(20), (aim.rect.top + aim.rect.bottom) / 2};
            const std::string target = at(screen, p);
            tell("aims at " + target);
            movePointer(g_mainCtx, nullptr, p);
            int reaction = 150 + (upTo(1) ? upTo(230) : upTo(1200)); // or the user hesitates
            for (int quiet; (quiet = upTo(500)) < reaction; reaction -= quiet) {
                pass(quiet);
                somethingElse();
            }
            pass(reaction);
            for (int times = upTo(3); times >= 0; times--) { // an impatient user clicks again, with the same target
                const bool isDouble = now - refusedAt < 1050 && std::abs(p.x - refusedPlace.x) < 20 &&
                                      std::abs(p.y - refusedPlace.y) < 20;
                const bool must = at(screen, p) == target && mustCount(target, p) && !isDouble;
                const std::string known = knownAt(p);
                const int before = now;
                const std::string there = at(screen, p), acted = press(p);
                if (acted.empty() || acted != there) {
                    refusedAt = now;
                    refusedPlace = p;
                }
                pass(0);
                const bool stalled = now - before > 20; // a busy machine: the press was judged by a later screen
                if (stalled) continue;
                if (acted.empty() ? must : acted != target && acted != known) {
                    std::string all;
                    for (const std::string& line : story) all += line + "\n";
                    FAIL() << "start " << start << ": aimed at " << target << ", acted: " << acted << "\n" << all;
                }
                pass(50 + upTo(300));
                if (!upTo(3)) somethingElse();
            }
            pass(100);
        }
    }
};

} // namespace

TEST_F(Aim, APressActsOnlyOnTheControlItWasAimedAt) {
    const char *minutes = getenv("QUOR_AIM_MINUTES"), *start = getenv("QUOR_AIM_START");
    const double until = preciseMs() + (minutes ? atof(minutes) * 60000 : 0);
    unsigned life = start ? unsigned(atol(start)) : minutes ? std::random_device()() : 1;
    for (int i = 0; (i < 150 || preciseMs() < until) && !HasFailure(); i++) play(life++);
}
