// Remembers what was on the screen during the last seconds, and who has changed it. `refusal` compares each press with
// that, by the rules that press.h explains.
#include "ui/press.h"

#include <deque>
#include <optional>
#include <ranges>

#include "ui/overlay.h"
#include "ui/witness.h"

unsigned g_pressedAt = 0, g_choices = 0;
MousePress g_mousePress = MousePress::COUNTS;
bool g_clickMissed = false;

constexpr int FASTEST_MS = 250;    // nobody notices a change and reacts in less time
constexpr int REACTION_MS = 400;   // users need this long to notice a change
constexpr int STOPPING_MS = 500;   // and this long until the finger has stopped
constexpr int ON_THE_WAY_MS = 600; // the hand needs this long from the keyboard to a control
constexpr int AIMING_MS = 1000;    // users may need this long to choose a control and press it
constexpr int RESTING_MS = 1500;   // for this long a resting pointer may still be aimed at what was replaced
constexpr int MEMORY_MS = 5000;    // older changes are forgotten
constexpr int ELSEWHERE = 40;      // no hand slips so far during a double click

using Spots = std::vector<Spot>; // in the order of painting: the last one is on top

// ---- comparing controls ----

static Spot spotOf(const Hit& h) {
    const Action& act = h.click ? h.click : h.second;
    const bool slider = h.drag && !h.text; // has no action that identifies it
    const RECT window{0, 0, g_W, g_H};     // beside a dialog a click closes it
    return {h.rect, act.line, act.line ? act.thing : slider, h.click.owner, h.click && !EqualRect(&h.rect, &window)};
}

static bool farApart(POINT a, POINT b, int distance = 8) {
    return std::max(std::abs(a.x - b.x), std::abs(a.y - b.y)) >= px(distance);
}
// One common corner is enough: a control's width may change with its text.
static bool samePlace(const RECT& a, const RECT& b) {
    return !farApart({a.left, a.top}, {b.left, b.top}) || !farApart({a.right, a.bottom}, {b.right, b.bottom});
}

static bool sameSize(const RECT& a, const RECT& b) {
    return a.right - a.left == b.right - b.left && a.bottom - a.top == b.bottom - b.top;
}

static bool sameKind(const Spot& a, const Spot& b) { return a.line == b.line && a.owner == b.owner; }
static bool same(const Spot& a, const Spot& b) {
    const bool slider = !a.line && a.thing;
    return sameKind(a, b) && a.thing == b.thing && (!slider || samePlace(a.rect, b.rect));
}
static bool unmoved(const Spot& a, const Spot& b) { return same(a, b) && EqualRect(&a.rect, &b.rect); }

// ---- what is on the screen, in pixels of the main window's client area ----

static POINT onScreen(const UiCtx& ctx, POINT p) {
    for (const Overlay* o : g_overlays)
        if (&o->ctx == &ctx) ScreenToClient(g_hwnd, &(p = {p.x + o->x, p.y + o->y}));
    return p;
}

static POINT cursor() {
    POINT at;
    GetCursorPos(&at);
    ScreenToClient(g_hwnd, &at);
    return at;
}

// The background of a window is where it has no control.
static Spot backgroundOf(const UiCtx& ctx) { return {{}, &ctx == &g_mainCtx ? nullptr : &ctx}; }
static bool isBackground(const Spot& s) {
    return (!s.line && !s.thing) || std::ranges::any_of(g_overlays, [&](auto* o) { return s.line == &o->ctx; });
}

static Spot spotAt(const UiCtx& ctx, POINT p) {
    const int i = hitIndexAt(ctx, p);
    return i < 0 ? backgroundOf(ctx) : spotOf(ctx.hits[i]);
}

// Leaves out popups through which the mouse passes.
static Spots allSpots() {
    Spots all = g_mainCtx.spots;
    for (const Overlay* o : g_overlays) {
        if (!IsWindowVisible(o->hwnd) || GetWindowLongPtrW(o->hwnd, GWL_EXSTYLE) & WS_EX_TRANSPARENT) continue;
        const POINT origin = onScreen(o->ctx, {});
        size_t i = all.size();
        all.push_back(backgroundOf(o->ctx));
        all.back().rect = {0, 0, o->w, o->h};
        all.insert(all.end(), o->ctx.spots.begin(), o->ctx.spots.end());
        for (; i < all.size(); i++) OffsetRect(&all[i].rect, origin.x, origin.y);
    }
    return all;
}

// Returns the top control at `p`, or the one that lies `below` layers under it.
static const Spot& spotIn(const Spots& spots, POINT p, int below = 0) {
    static const Spot background;
    for (const Spot& s : spots | std::views::reverse)
        if (PtInRect(&s.rect, p) && !below--) return s;
    return background;
}

// ---- what the user does ----

static unsigned g_newsCount = 1; // counts the changes that came by themselves

// The last input: a key, a turn of the wheel, a press, a drag or a release.
static struct {
    POINT pointer = ANYWHERE;
    unsigned at = 0;
    unsigned news = 0;     // g_newsCount at that time
    bool answered = false; // an answer has arrived since, and `at` is its time
    bool enter = false;    // it was the Enter key
} g_lastInput;
static unsigned g_enterAt = 0; // tick at which Enter was pressed last

// The last press, without those that only repeat it.
static struct {
    POINT pointer = ANYWHERE;
    unsigned at = 0;
    int onceMs = 0; // for so long, a press at the same place does nothing
    bool refused = false;
    bool missed = false; // it did nothing, but may have been meant for a control
    bool isDown = false; // the button has not been released yet
    bool inMain = false; // it counted, and was in the main window
    bool left = false;   // and then the pointer went elsewhere, so it may be back for something new
    int slowMs = 0;      // for how much longer than usual it was held: such a hand also double-clicks more slowly
    Spot aim{};          // if it counted: the control
} g_lastPress;
void clickOnce(int ms) { g_lastPress.onceMs = ms; }
int heldMs() { return int(GetTickCount() - qv_late() - g_lastPress.at); }

static POINT g_pointer = ANYWHERE; // where the pointer rests
static unsigned g_restsSince = 0;
static void notePointer(POINT p, unsigned when) {
    if (farApart(g_pointer, p)) {
        g_pointer = p;
        g_restsSince = when;
    }
}
static bool hasMoved(unsigned since, POINT to) { return farApart(g_pointer, to) || int(g_restsSince - since) > 0; }

static unsigned g_windowCameAt = 0;
void windowCame() {
    g_windowCameAt = GetTickCount();
    notePointer(cursor(), g_windowCameAt);
}

static bool g_newsToo = false; // others have changed something since the last input, and since the last frame
void changeByUser(POINT pointer) {
    g_lastInput = {pointer, unsigned(GetTickCount()), g_newsCount, false};
    g_newsToo = false;
}
void changeByOthers() {
    g_newsCount++;
    g_newsToo = true;
}
void changeAwaited() {
    g_lastInput.at = GetTickCount();
    g_mainCtx.awaited = true;
    if (!qv_byUser()) { // an answer may arrive at any time, as news does
        g_newsCount++;
        g_lastInput.answered = true;
    }
}

constexpr UINT KEYS_AND_WHEEL[] = {WM_KEYDOWN, WM_SYSKEYDOWN, WM_CHAR, WM_HOTKEY, WM_MOUSEWHEEL, WM_MOUSEHWHEEL};

void paintNewsBefore(const MSG& m) {
    if (!g_newsToo || !g_hwnd || !std::ranges::count(KEYS_AND_WHEEL, m.message)) return;
    InvalidateRect(g_hwnd, nullptr, FALSE);
    UpdateWindow(g_hwnd);
}

void noteInput(const MSG& m) {
    constexpr UINT MARKING[] = {WM_LBUTTONDOWN, WM_LBUTTONDBLCLK, WM_LBUTTONUP};
    if (std::ranges::count(KEYS_AND_WHEEL, m.message)) {
        changeByUser();
        g_lastInput.enter = m.wParam == VK_RETURN && (m.message == WM_KEYDOWN || m.message == WM_CHAR);
        if (g_lastInput.enter) g_enterAt = g_lastInput.at;
    }
    // A user who types or scrolls between two presses means something new by the second one.
    const bool writesOrScrolls = (m.message == WM_CHAR && m.wParam > L' ') || m.message == WM_MOUSEWHEEL;
    if (writesOrScrolls && !g_lastPress.isDown) g_lastPress = {};
    if (m.message == WM_LBUTTONUP && std::exchange(g_lastPress.isDown, false)) {
        constexpr int USUAL_MS = 150;
        g_lastPress.slowMs = std::max(0, heldMs() - USUAL_MS);
    }
    const bool inTextField = GetWindowLongPtrW(m.hwnd, GWL_STYLE) & WS_CHILD; // for other controls beginPress decides
    if (inTextField && std::ranges::count(MARKING, m.message)) {
        changeByUser(cursor());
        g_mousePress = MousePress::COUNTS;
        g_clickMissed = false;
    }
}

// ---- what was on the screen before, and who has changed it ----

enum class Cause {
    USER,    // a press, a key or the wheel
    POINTER, // the row under the pointer shows its buttons
    MIXED,   // the user was scrolling when news came: either may have moved the list
    ANSWER,  // the answer to a request of the user
    OTHERS,  // other people, or a timer
};
static bool cameByItself(Cause c) { return c == Cause::ANSWER || c == Cause::OTHERS; }

struct Change {
    Spots before;
    unsigned at;
    Cause cause;
    POINT pointer; // where the user's last input was
    bool byEnter;  // that input was the Enter key, and it or its answer came just before
    bool withNews; // others have changed something in the same frame
};
static std::deque<Change> g_changes; // the oldest one first
static Spots g_screen;               // as it is since the last change
static unsigned g_frameAt = 0;       // tick of the main window's last frame

// Remembers what was on the screen before, and why that has changed. Returns false if nothing has.
static bool noteScreen(Cause cause, POINT pointer, bool withNews = false) {
    const unsigned now = GetTickCount();
    Spots spots = allSpots();
    if (std::ranges::equal(spots, g_screen, unmoved)) return false;
    const bool byEnter = g_lastInput.enter && int(now - g_lastInput.at) < REACTION_MS;
    g_changes.push_back({std::exchange(g_screen, std::move(spots)), now, cause, pointer, byEnter, withNews});
    while (int(now - g_changes.front().at) > MEMORY_MS) g_changes.pop_front();
    return true;
}

// True while a key or the wheel moves a list, which takes many frames.
static bool isScrolling(unsigned now) {
    constexpr int PAUSE_MS = 100;
    const bool goesOn = !g_changes.empty() && !cameByItself(g_changes.back().cause);
    const unsigned movedAt = std::max(g_lastInput.at, goesOn ? g_changes.back().at : 0);
    // ANYWHERE: the last input was a key, the wheel or a drag.
    return !g_lastInput.answered && g_lastInput.pointer.x == ANYWHERE.x && int(now - movedAt) < PAUSE_MS;
}

// True while what has come by itself still slides into its place, which takes many frames.
static bool isSliding(unsigned now) {
    constexpr int PAUSE_MS = 100;
    if (g_changes.empty() || !cameByItself(g_changes.back().cause)) return false;
    const unsigned movedAt = g_changes.back().at;
    const int sinceInput = int(movedAt - g_lastInput.at);
    return int(now - movedAt) < PAUSE_MS && (sinceInput > 0 || (g_lastInput.answered && !sinceInput));
}

void noteFrame(UiCtx& ctx) {
    const unsigned now = GetTickCount(), lastFrameAt = &ctx == &g_mainCtx ? std::exchange(g_frameAt, now) : now;
    const bool withNews = &ctx == &g_mainCtx && std::exchange(g_newsToo, false);
    const unsigned newsShown = std::exchange(ctx.newsShown, g_newsCount);
    const bool awaited = std::exchange(ctx.awaited, false), hoverChanged = std::exchange(ctx.hoverChanged, false);
    // No news has come since the last frame, or none since the last input.
    const bool noNews = std::max(newsShown, g_lastInput.news) == g_newsCount;
    // True if the frame may show the result of the last input. On a slow machine the first frame after it comes late.
    const bool afterInput = int(now - g_lastInput.at) < REACTION_MS || int(g_lastInput.at - lastFrameAt) >= 0;

    const bool opens = !newsShown; // the first frame of a popup
    Cause cause = Cause::OTHERS;
    if (opens) cause = awaited ? Cause::USER : Cause::OTHERS;
    else if (noNews && hoverChanged) cause = Cause::POINTER;
    else if (noNews && afterInput) cause = Cause::USER;
    else if (afterInput && isScrolling(now)) cause = awaited ? Cause::USER : Cause::MIXED;
    else if (awaited) cause = Cause::ANSWER;
    if (cause == Cause::USER && isSliding(now)) cause = g_changes.back().cause;

    if (std::ranges::equal(ctx.hits, ctx.spots, unmoved, spotOf)) return; // so it is in most frames
    ctx.spots.clear();
    for (const Hit& h : ctx.hits) ctx.spots.push_back(spotOf(h));
    // If the pointer has changed the screen without a recent input, its own move counts as the input.
    const bool byPointer = cause == Cause::POINTER && !afterInput;
    noteScreen(cause, byPointer ? onScreen(ctx, ctx.mouse) : g_lastInput.pointer, withNews);
}

void noteWindows() {
    if (!g_mainCtx.mouseInside) notePointer(cursor(), GetTickCount()); // outside the window its moves send no messages
    if (noteScreen(qv_byUser() ? Cause::USER : Cause::OTHERS, g_lastInput.pointer)) tellSoon();
}

// ---- does a press count? ----

// Returns the last change that put `now` at `p` in place of another control, or null if there was none lately.
// `unasked`: `now` has opened by itself, so it also counts if nothing was there before.
static const Change* changeTo(const Spot& now, POINT p, unsigned when, bool unasked) {
    for (const Change& change : g_changes | std::views::reverse) {
        const int age = int(when - change.at);
        if (age >= MEMORY_MS) break;
        const Spot& then = spotIn(change.before, p);
        const bool wasFree = isBackground(then) && age >= REACTION_MS; // there was nothing that the press could mean
        if (!same(then, now) && (unasked || !wasFree)) return &change;
    }
    return nullptr;
}

// True if `now` is the control that was at `p` before, with a new value, which changes an action that captures it. It
// is no row that has moved here: a stepper has two controls of a kind, a list may have more, and its other rows stay.
static bool hasNewValue(const Spots& before, const Spot& now, POINT p) {
    const Spot& then = spotIn(before, p);
    auto ofKind = [&](const Spot& s) { return sameKind(s, now); };
    auto stays = [&](const Spot& s, const Spot& other) { return ofKind(s) && same(s, other); };
    return ofKind(then) && samePlace(then.rect, now.rect) && std::ranges::count_if(before, ofKind) <= 2 &&
           std::ranges::find_first_of(before, g_screen, stays) == before.end() &&
           same(spotIn(before, p, 1), spotIn(g_screen, p, 1)); // and not the same button on another row
}

static bool contains(const Spots& spots, const Spot& s) {
    return std::ranges::any_of(spots, [&s](const Spot& other) { return same(s, other); });
}

// True if the user's last click, made elsewhere a moment ago, has moved the control that was at `p`, and the hand was
// still aimed at it. For example, a person whose messages have been read leaves the rail, and all below move up.
static bool hasMovedAim(const Change& change, const Spot& now, POINT p, unsigned when) {
    constexpr int CORRECTION_MS = 700; // from one press to the next
    const int pause = int(when - g_lastPress.at) - g_lastPress.slowMs;
    if (change.pointer.x == ANYWHERE.x || pause >= CORRECTION_MS) return false;
    const auto next = std::ranges::find(g_changes, &change, [](const Change& c) { return &c; }) + 1;
    const Spots& after = next == g_changes.end() ? g_screen : next->before;
    const Spot& then = spotIn(change.before, p);
    const auto stays = [&](const Spot& s) { return same(s, then) && samePlace(s.rect, then.rect); };
    const auto moved = std::ranges::find_if(after, [&](const Spot& s) { return same(s, then); });
    if (!then.clicks || moved == after.end() || std::ranges::any_of(after, stays)) return false;
    // New rows that have pushed it down are expected: a click on a header opens them.
    return moved->rect.top <= then.rect.top || contains(change.before, now);
}

// True if the user expects `now` at `p`, because it came from an input elsewhere or has only got a new value. A second
// press on a control that has just gone still means that control, even if the pointer has slipped on it, unless the
// first press has brought something new there.
static bool isExpected(const Change& change, const Spot& now, POINT p, unsigned when) {
    const Spot& then = spotIn(change.before, p);
    const RECT& place = spotIn(g_screen, p).rect;
    const auto wasElsewhere = [&](const Spot& s) { return same(s, now) && !samePlace(s.rect, place); };
    const bool movedHere = now.clicks && std::ranges::any_of(change.before, wasElsewhere);
    const bool pressedAgain = (change.cause == Cause::ANSWER || movedHere) && !isBackground(then) &&
                              same(spotIn(change.before, change.pointer), then);
    return (farApart(change.pointer, p) && !pressedAgain && !hasMovedAim(change, now, p, when)) ||
           hasNewValue(change.before, now, p);
}

// True if an answer or others have just moved away the row that was at `p`, and not opened a dialog over it. The
// buttons of the next row follow a frame later, as if the pointer had brought them.
static bool hasSlid(const Spot& now, POINT p, unsigned when) {
    bool newButtons = false;
    const Spot* next = &now; // what was at `p` after the change
    for (const Change& change : g_changes | std::views::reverse) {
        if (int(when - change.at) >= REACTION_MS) break;
        const Spot& then = spotIn(change.before, p);
        if (same(then, *std::exchange(next, &then)) || same(then, now)) continue; // nothing has changed at `p`
        if (change.cause == Cause::USER || change.cause == Cause::MIXED) break;
        auto elsewhere = [&then](const Spot& s) { return same(s, then) && !samePlace(s.rect, then.rect); };
        if (change.cause == Cause::POINTER) newButtons = true;
        else if (sameKind(then, now) || (newButtons && sameKind(then, spotIn(g_screen, p, 1))) ||
                 (!newButtons && !isBackground(then) && std::ranges::any_of(g_screen, elsewhere)))
            return newButtons || !hasNewValue(change.before, now, p);
    }
    return false;
}

// True for a press at the same place as the last one, less than `ms` later, if the pointer hasn't been elsewhere.
static bool repeatsPress(POINT at, unsigned when, int ms, int slip = 8) {
    const bool inTime = int(when - g_lastPress.at) - g_lastPress.slowMs < ms;
    return inTime && !g_lastPress.left && !farApart(g_lastPress.pointer, at, slip);
}

constexpr const char *COUNTS = nullptr, *JUST_CAME = "just came", *SLID = "slid", *BY_OTHERS = "by others";
// Returns the first rule that refuses a press made at the tick `when`, or null if the press counts.
static const char* refusal(const UiCtx& ctx, POINT p, unsigned when) {
    const POINT at = onScreen(ctx, p);

    // Meant for the program that the window has covered.
    if (when - g_windowCameAt < unsigned(RESTING_MS) && !hasMoved(g_windowCameAt, at)) return "window came";
    // The second half of a double click would send a request again, or hit what the refused first half didn't mean.
    if (repeatsPress(at, when, g_lastPress.onceMs)) return "twice";

    const Spot now = spotAt(ctx, p);
    const int i = hitIndexAt(ctx, p);
    const bool unasked = i >= 0 && ctx.hits[i].justOpened; // belongs to something that has opened by itself
    const Change* change = changeTo(now, at, when, unasked);
    if (!change) return COUNTS;
    const int age = int(when - change->at);
    const bool ownDoing = !unasked && change->cause != Cause::MIXED && change->cause != Cause::OTHERS;
    // Enter may send a text and open another conversation, while the hand is already moving to the next person.
    const bool onTheWay = change->byEnter && std::max(age, int(when - g_enterAt)) < ON_THE_WAY_MS;
    const bool unseen = onTheWay || age < STOPPING_MS;
    const bool expected = ownDoing && !change->withNews && isExpected(*change, now, at, when);

    // The finger was already moving towards the control that was there before.
    if (unseen && (change->byEnter || !expected)) return JUST_CAME;
    // The user was aiming at the row that has moved away.
    if (hasSlid(now, at, when)) return SLID;

    const bool sameTask = ownDoing && sameKind(spotIn(change->before, at), now); // clearing a list row by row
    if (expected || sameTask || hasMoved(change->at, at)) return COUNTS;
    // The pointer rests, and may still be aimed at what was replaced.
    if (unasked || cameByItself(change->cause)) return age < RESTING_MS ? BY_OTHERS : COUNTS;
    // The click has brought another row under the pointer. It shows its buttons only because the pointer is there.
    const Spot& row = spotIn(g_screen, at, 1);
    return change->cause == Cause::MIXED || isBackground(row) || same(spotIn(change->before, at, 1), row) ? COUNTS
                                                                                                          : "next row";
}

// Returns the control that was at `p` until others or an answer replaced it, less than `reaction` ms before the press.
// Returns an empty Spot if the user may have aimed at something else.
static Spot aimedAt(POINT p, unsigned when, int reaction) {
    Spot aim, next = spotIn(g_screen, p);
    for (const Change& change : g_changes | std::views::reverse) {
        const int age = int(when - change.at);
        if (age >= (hasMoved(change.at, p) ? AIMING_MS : RESTING_MS)) break; // before the user chose
        const Spot& then = spotIn(change.before, p);
        if (same(then, std::exchange(next, then))) continue; // nothing has changed at `p`
        if (age >= reaction || !cameByItself(change.cause)) return {};
        aim = then;
    }
    return aim;
}

// Returns the control at which the user has aimed, if it is elsewhere now, whole and uncovered, and has an `act`.
static std::optional<Hit> movedFrom(const UiCtx& ctx, POINT p, unsigned when, Action Hit::*act) {
    const POINT at = onScreen(ctx, p);
    const bool menu = act == &Hit::second; // which alone does no harm
    const Spot aim = aimedAt(at, when, menu ? REACTION_MS : FASTEST_MS);
    // Rows may show a button under the pointer, and the press may be meant for that.
    const Spot& here = spotIn(g_screen, at);
    const bool forButton = !menu && here.clicks && !sameKind(here, aim);
    if (isBackground(aim) || forButton) return {};

    std::vector<const UiCtx*> windows{&ctx};
    for (const Overlay* o : g_overlays) // a notice makes room for the next one
        if (&o->ctx != &ctx) windows.push_back(&o->ctx);
    std::optional<Hit> moved;
    for (const UiCtx* window : windows)
        for (const Hit& h : window->hits) {
            if (!(h.*act) || !same(spotOf(h), aim) || !sameSize(h.rect, aim.rect)) continue;
            const POINT to = onScreen(*window, {h.rect.left, h.rect.top});
            const Spot& top = spotIn(g_screen, {at.x + to.x - aim.rect.left, at.y + to.y - aim.rect.top});
            if (!same(top, aim)) continue;         // something covers it
            moved = {aim.rect, h.click, h.second}; // not its drag, which would begin beside it
        }
    const POINT corner = onScreen(ctx, {});
    if (moved) OffsetRect(&moved->rect, -corner.x, -corner.y); // where it was: the release is expected there
    return moved;
}

// Returns the control for which a press counts, which is an empty one on the background, or nothing if it is refused.
static std::optional<Hit> pressedAt(const UiCtx& ctx, POINT p, unsigned when, Action Hit::*act) {
    const char* why = refusal(ctx, p, when);
    if (why == JUST_CAME || why == SLID) return movedFrom(ctx, p, when, act);
    // In a lively channel, the pointer often rests on a message that has just moved there.
    const bool opensMenu = act == &Hit::second && why == BY_OTHERS;
    if (why && !opensMenu) return {};
    const int i = hitIndexAt(ctx, p);
    return i < 0 ? Hit{} : ctx.hits[i];
}

// True if an answer or news has put something else at `p` since the last press, and the user has had time to notice it.
static bool newsWasNoticed(POINT p, unsigned when) {
    const Spots* after = &g_screen; // what the change led to
    for (const Change& change : g_changes | std::views::reverse) {
        if (int(change.at - g_lastPress.at) < 0) break;
        const bool changed = !same(spotIn(change.before, p), spotIn(*std::exchange(after, &change.before), p));
        if (changed && cameByItself(change.cause) && int(when - change.at) >= REACTION_MS) return true;
    }
    return false;
}

// True if a refused press only repeats the last one, as in a double click, or because the user is impatient.
static bool meansLastPress(POINT p, unsigned when) {
    if (repeatsPress(p, when, DOUBLE_CLICK_MS)) return true;
    const int patience = g_lastPress.refused ? g_lastPress.onceMs : RESTING_MS;
    return repeatsPress(p, when, patience) && !newsWasNoticed(p, when);
}

// True if a press at `p` may be meant for a control that a click uses: one that is there, or was a moment ago.
static bool mayMeanControl(POINT p, unsigned when) {
    return spotIn(g_screen, p).clicks || std::ranges::any_of(g_changes, [&](const Change& change) {
               return int(when - change.at) < AIMING_MS && spotIn(change.before, p).clicks;
           });
}

// True if Enter has just opened another conversation, for example, and the user aims at a control that was at `p`.
static bool wasRemovedByEnter(POINT p, unsigned when) {
    return std::ranges::any_of(g_changes, [&](const Change& change) {
        return change.byEnter && int(when - change.at) < AIMING_MS && spotIn(change.before, p).clicks;
    });
}

// Tries 7 x 3 points of the control, because a rule may refuse presses on only a part of it.
const char* refusalOn(const UiCtx& ctx, const Hit& h) {
    constexpr int PARTS = 8;
    const unsigned now = GetTickCount();
    const RECT& r = h.rect;
    const char* why = PtInRect(&r, ctx.mouse) ? refusal(ctx, ctx.mouse, now) : COUNTS; // the pointer may rest there
    for (int x = 1; x < PARTS && !why; x++)
        for (int y = 1; y < PARTS && !why; y += 3)
            why = refusal(ctx, {r.left + (r.right - r.left) * x / PARTS, r.top + (r.bottom - r.top) * y / PARTS}, now);
    return why;
}

void passTime(int ms) {
    for (Change& change : g_changes) change.at -= ms;
    for (unsigned* at :
         {&g_lastInput.at, &g_lastPress.at, &g_restsSince, &g_frameAt, &g_windowCameAt, &g_pressedAt, &g_enterAt})
        *at -= ms;
}

bool isSecondHalf() { return repeatsPress(cursor(), GetTickCount() - qv_late(), DOUBLE_CLICK_MS); }

// ---- press and release ----

bool movePointer(UiCtx& ctx, HWND wnd, POINT p) {
    const bool inMain = &ctx == &g_mainCtx;
    notePointer(inMain ? p : cursor(), GetTickCount() - qv_late()); // a popup may be moving itself
    const bool aims = inMain && g_lastPress.inMain && !ctx.mouseDown;
    g_lastPress.left |= aims && farApart(g_lastPress.pointer, p, ELSEWHERE);
    bool shows = crossesZone(ctx, p);
    ctx.mouse = p;
    if (!std::exchange(ctx.mouseInside, true)) {
        TRACKMOUSEEVENT leave{sizeof leave, TME_LEAVE, wnd, 0};
        TrackMouseEvent(&leave);
    }
    const bool drags = ctx.mouseDown && ctx.drag;
    if (drags) {
        changeByUser();
        runIn(ctx, ctx.drag, int(p.x), int(p.y));
    }
    const int i = hitIndexAt(ctx, p);
    shows |= std::exchange(ctx.hover, i) != i;
    ctx.hoverChanged |= shows;
    return shows || drags;
}

constexpr int SLIP = 16; // so far apart the two halves of a double click may be, in pixels at scale 1

// True if a press on `pressed` is the second half of a double click that has slipped off its control, which may have
// gone with its menu or notice. If something else is now exactly in its place, such as its new value or the next row of
// a list, that is no slip, unless the first half has called clickOnce.
static bool slipsOff(const std::optional<Hit>& pressed, POINT at, unsigned when) {
    const Spot& aim = g_lastPress.aim;
    const int once = g_lastPress.onceMs;
    const bool onControl = aim.clicks || g_lastPress.missed;
    if (!onControl || !repeatsPress(at, when, std::clamp(once, DOUBLE_CLICK_MS, SLOW_DOUBLE_MS), SLIP)) return false;
    if (!pressed) return farApart(g_lastPress.pointer, at); // refused, perhaps because of what the first half has moved
    return pressed->click && !same(spotOf(*pressed), aim) && (once || !samePlace(spotIn(g_screen, at).rect, aim.rect));
}

bool beginPress(UiCtx& ctx, HWND wnd, POINT p) {
    const unsigned now = GetTickCount(), when = now - qv_late();
    std::optional<Hit> pressed = pressedAt(ctx, p, when, &Hit::click);
    const POINT at = onScreen(ctx, p);
    // A user who clicks on a server and immediately on the place of its channel hasn't seen that the first click was
    // missed.
    const bool unseen = g_lastPress.refused && g_lastPress.missed && int(when - g_lastPress.at) < FASTEST_MS;
    if (unseen && pressed && pressed->click && farApart(g_lastPress.pointer, at, ELSEWHERE)) {
        g_lastPress = {at, when, AIMING_MS, true, true, true};
        g_mousePress = MousePress::REFUSED;
        g_clickMissed = true;
        return false;
    }
    if (slipsOff(pressed, at, when)) {
        constexpr int SEEING_MS = 300; // after this time, the press may be meant for what is there now
        const Spot &aim = g_lastPress.aim, &here = spotIn(g_screen, at);
        const bool another = !PtInRect(&aim.rect, at) || (sameKind(here, aim) && !same(here, aim));
        g_clickMissed = g_lastPress.missed || (another && !repeatsPress(at, when, SEEING_MS, SLIP));
        g_mousePress = g_clickMissed ? MousePress::REFUSED : MousePress::REPEATS;
        return false;
    }
    if (!pressed) {
        if (!meansLastPress(at, when)) // another press here will still mean the old control
            g_lastPress = {at, when, AIMING_MS, true, mayMeanControl(at, when), true};
        // Too late for a double click: it may be meant for the next row, which the last press has moved here.
        const bool unclear = !g_lastPress.refused && repeatsPress(at, when, g_lastPress.onceMs) &&
                             !repeatsPress(at, when, SLOW_DOUBLE_MS);
        g_mousePress = g_lastPress.refused ? MousePress::REFUSED : MousePress::REPEATS;
        g_clickMissed = g_lastPress.missed || unclear;
        return false;
    }
    ctx.pressed = *pressed;
    ctx.mouseDown = true;
    ctx.drag = ctx.pressed.drag;
    g_pressedAt = now;
    g_mousePress = MousePress::COUNTS;
    constexpr int INSISTS_MS = 2000; // after a missed press, users press again for the same control
    const bool again =
        g_lastPress.missed && int(when - g_lastPress.at) < INSISTS_MS && !farApart(g_lastPress.pointer, at, ELSEWHERE);
    g_clickMissed = !pressed->click && (again || wasRemovedByEnter(at, when));
    // A double click is one choice.
    g_choices += pressed->click && (g_lastPress.left || farApart(g_lastPress.pointer, at));
    // If the control has just moved away, another one may lie here.
    g_lastPress = {at, when, same(spotOf(*pressed), spotAt(ctx, p)) ? 0 : SLOW_DOUBLE_MS};
    g_lastPress.isDown = true;
    g_lastPress.inMain = &ctx == &g_mainCtx;
    g_lastPress.aim = spotOf(*pressed);
    const POINT corner = onScreen(ctx, {});
    OffsetRect(&g_lastPress.aim.rect, corner.x, corner.y);
    changeByUser(at);
    SetCapture(wnd);
    return true;
}

void endPress(UiCtx& ctx) {
    ctx.mouseDown = false;
    ctx.drag = nullptr;
    ctx.pressed = {};
    ReleaseCapture();
}

// Returns the action of the pressed control if the pointer is still on it, wherever the control is by now. If the
// control has gone, another one of its kind in its place will do.
static std::function<void()> release(const UiCtx& ctx, const Hit& pressed, const Action& act, POINT p, POINT from) {
    if (!act) return {};
    const Spot then = spotOf(pressed), now = spotAt(ctx, p);
    std::optional<RECT> place; // the nearest one: an author's name may appear several times
    auto distance = [&](const RECT& r) { return std::abs(r.left - then.rect.left) + std::abs(r.top - then.rect.top); };
    for (const Hit& h : ctx.hits)
        if (same(spotOf(h), then) && (!place || distance(h.rect) < distance(*place))) place = h.rect;
    const bool stayed = !farApart(from, onScreen(ctx, p)); // a notice may have moved itself
    const bool stillOn = place ? now.owner == then.owner && (stayed || PtInRect(&then.rect, p) || PtInRect(&*place, p))
                               : sameKind(then, now) && (stayed || samePlace(then.rect, now.rect));
    if (!stillOn) return {};
    changeByUser(onScreen(ctx, p));
    return [run = act.run, place = place.value_or(pressed.rect)] { run(place); };
}

std::function<void()> clickOf(UiCtx& ctx, POINT p) {
    const Hit pressed = std::move(ctx.pressed);
    endPress(ctx);
    auto click = release(ctx, pressed, pressed.click, p, g_lastPress.pointer);
    // The pointer has slipped off the control. A user who has changed his mind holds the button for longer.
    constexpr int SLOW_HAND_MS = 1000;
    const bool quick = heldMs() < SLOW_HAND_MS;
    if (!click && pressed.click && quick) g_clickMissed = g_lastPress.missed = true;
    return click;
}

static Hit g_second;
static POINT g_secondAt;

bool beginSecond(const UiCtx& ctx, POINT p) {
    std::optional<Hit> pressed = pressedAt(ctx, p, GetTickCount() - qv_late(), &Hit::second);
    g_secondAt = onScreen(ctx, p);
    g_mousePress = pressed ? MousePress::COUNTS : MousePress::REFUSED;
    g_clickMissed = !pressed;
    if (pressed) changeByUser(g_secondAt);
    g_second = pressed.value_or(Hit{});
    return pressed.has_value();
}

std::function<void()> secondOf(const UiCtx& ctx, POINT p) {
    const Hit pressed = std::exchange(g_second, {});
    return release(ctx, pressed, pressed.second, p, g_secondAt);
}
