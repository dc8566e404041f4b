// The notices in the corner of the screen. Each record of g_desk has one popup; the record is deleted first.
#include "app/roof.h"
#include "base/text.h"
#include "messages/call/ring.h"
#include "messages/notices.h"
#include "modals/filedialog.h"
#include "modals/stack.h"
#include "people/badges.h"
#include "store/caches.h"
#include "store/records.h"
#include "ui/people.h"
#include "ui/ui.h"

std::deque<DeskToast> g_desk;

constexpr size_t MOST = 4;               // at a time
constexpr int SLIDES = 300, FADES = 240; // ms
constexpr int WIDTH = 358, TEXT_LEFT_EDGE = 68, TEXT_WIDTH = WIDTH - 84;

static int ageOf(const DeskToast& d) { return (int)(ptick() - d.born); }

// True while a notice slides in or fades out, and so needs every frame. In between the frames of the timer are enough.
static bool isAnimated(const DeskToast& d) {
    constexpr int TICK = 150; // longer than the timer's interval, so that the beginning of the fade isn't missed
    int age = ageOf(d);
    return age <= SLIDES || age > d.life - TICK;
}

// ---- actions ----

// Lets the notice fade out from now on.
static void dismiss(DeskToast& d) {
    d.life = std::min(d.life, ageOf(d));
    passMouseThrough(d.overlay);
}

static void dismiss(unsigned born) {
    for (DeskToast& d : g_desk)
        if (d.born == born) dismiss(d);
}

static void dropToast(size_t i) {
    Overlay* popup = g_desk[i].overlay;
    g_desk.erase(g_desk.begin() + i);
    destroyOverlay(popup);
}

// Removes a clicked notice before the main window comes to the front. The window manager i3 gives the keyboard to the
// window beneath one that closes, so there the notice must not fade out.
static void dismissClicked(unsigned born) {
    if (qv_windowManager() != "i3") return dismiss(born);
    for (size_t i = g_desk.size(); i-- > 0;)
        if (g_desk[i].born == born) dropToast(i);
}

// ---- drawing ----

static void paintHeader(int width, unsigned born) {
    int left = px(14), top = px(13), side = px(18);
    fillR({left, top, left + side, top + side}, 5 * g_dpi, C.accent);
    icon(Ic::MessageSquare, left + 3 * g_dpi, top + 3 * g_dpi, 12 * g_dpi, WHITE);
    txt(L"Quorvel", {px(40), top, width, top + side}, F[FONT_LABEL], C.textDim);
    txt(L"now", {px(48) + textSize(F[FONT_LABEL], L"Quorvel"), top, width, top + side}, F[FONT_CAPTION], C.textMuted);
    int size = px(26), x = width - px(36), y = px(9);
    iconButton(
        {x, y, x + size, y + size}, Ic::X, [born] { dismiss(born); }, false, 0, L"", 13);
}

static void paintServerMark(long long gid, int x, int y) {
    int frame = px(2), side = px(18);
    fillR({x - frame, y - frame, x + side + frame, y + side + frame}, 7 * g_dpi, C.raised);
    drawGuildIcon(guildOf(gid), x, y, side, 5 * g_dpi, F[FONT_TAG], mix(C.raised, C.text, 0.16f), C.text);
}

static void paintPicture(const DeskToast& d) {
    int x = px(14), y = px(42), size = px(42);
    if (d.uid) {
        avatar(x, y, size, d.uid, wname(d.uid));
    } else {
        fillCircle(x + size / 2.0f, y + size / 2.0f, size / 2.0f, soft(C.raised, C.accent, 0.25f));
        icon(Ic::Info, x + 11 * g_dpi, y + 11 * g_dpi, 20 * g_dpi, C.accent);
    }
    if (g_guilds.count(d.gid)) paintServerMark(d.gid, x + px(26), y + px(26));
}

static void paintText(const DeskToast& d, const RECT& client) {
    int left = px(TEXT_LEFT_EDGE), right = client.right - px(16), y = px(40);
    needName(d.uid);
    txt(d.uid ? wname(d.uid) : d.title, {left, y, right, y + px(20)}, F[FONT_BODY_STRONG], C.text);
    y += px(20);
    if (!d.context.empty()) {
        txt(d.context, {left, y, right, y + px(18)}, F[FONT_SMALL], C.textMuted);
        y += px(18);
    }
    y += px(4);
    int bottom = std::min<int>(y + px(60), client.bottom - px(d.call ? 60 : 12));
    txt(d.body, {left, y, right, bottom}, F[FONT_SMALL], C.textDim, DT_WORDBREAK | DT_EDITCONTROL | DT_END_ELLIPSIS);
}

static void callButton(const RECT& r, const std::wstring& label, Ic ic, COLORREF colour, Action onClick) {
    int text = textSize(F[FONT_BUTTON], label), mark = px(18), gap = px(8),
        x = (r.left + r.right - mark - gap - text) / 2;
    fillR(r, 9 * g_dpi, mix(colour, WHITE, 0.12f * hovT(r)));
    icon(ic, x, (r.top + r.bottom - mark) / 2.0f, mark, WHITE);
    txt(label, {x + mark + gap, r.top, r.right, r.bottom}, F[FONT_BUTTON], WHITE);
    hit(r, std::move(onClick));
}

static void paintCallButtons(const DeskToast& d, const RECT& client) {
    int side = px(14), gap = px(8), bottom = client.bottom - px(16), top = bottom - px(38);
    int width = (client.right - 2 * side - gap) / 2;
    callButton({side, top, side + width, bottom}, L"Accept", Ic::Phone, GREEN, [born = d.born, cid = d.cid] {
        dismissClicked(born);
        restoreWindow();
        answerCall(cid);
    });
    callButton({client.right - side - width, top, client.right - side, bottom}, L"Decline", Ic::PhoneOff, RED,
               [born = d.born, cid = d.cid] {
                   dismiss(born);
                   declineCall(cid);
               });
}

// Returns the screen that shows the main window, or the first one if that is hidden.
static RECT deskArea() {
    RECT window{};
    if (IsWindowVisible(g_hwnd) && !IsIconic(g_hwnd)) GetWindowRect(g_hwnd, &window);
    return workArea({(window.left + window.right) / 2, (window.top + window.bottom) / 2});
}

// The lower end of the main window, where the user writes and saves: no notice may cover it. While there are notices it
// stays the same, even if another program comes to the front, so that none moves when the user wants to click.
static RECT g_keptClear;

static void placeDeskToasts() {
    RECT work = deskArea();
    const bool fades = std::ranges::any_of(g_desk, [](const DeskToast& d) { return ageOf(d) > d.life; });
    if (appActive() && !fades) {                                             // a clicked notice fades out in its place
        const bool dialog = g_mo.kind != Mo::None && unsavedBarTop() == g_H; // the buttons of a dialog are further up
        const RECT clear = dialog ? RECT{0, INT_MAX, 0, 0} : areaBelowToasts(); // INT_MAX: no area
        g_keptClear = {clear.left, std::min(clear.top, g_keptClear.top), clear.right, clear.bottom};
    }
    // A file dialog has its buttons at the top or bottom, so notices stay above the middle.
    int bottom = fileDialogOpen() ? (work.top + work.bottom) / 2 : work.bottom - px(16);
    for (size_t i = g_desk.size(); i-- > 0;) {
        const DeskToast& d = g_desk[i];
        Overlay* o = d.overlay;
        int age = ageOf(d);
        float in = g_reducedMotion ? 1 : 1 - powf(1 - std::min(1.0f, age / (float)SLIDES), 4);
        float out = age <= d.life ? 0 : std::min(1.0f, (age - d.life) / (float)FADES);
        int x = work.right + (int)(px(60) * (1 - powf(1 - out, 4)) + px(40) * (1 - in)) - px(16) - o->w;
        int y = bottom - o->h;
        const RECT place{work.right - px(16) - o->w, y, work.right, bottom};
        if (RECT both; IntersectRect(&both, &place, &g_keptClear)) y = g_keptClear.top - o->h;
        if (x != o->x || y != o->y) {
            o->x = x;
            o->y = y;
            o->movedAt = GetTickCount();
            SetWindowPos(o->hwnd, nullptr, x, y, 0, 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
        }
        if (out > 0) SetLayeredWindowAttributes(o->hwnd, 0, (BYTE)((1 - out) * 255), LWA_ALPHA);
        bottom = y - px(10);
    }
}

static void paintDeskToast(unsigned born, const RECT& client) {
    auto found = std::find_if(g_desk.begin(), g_desk.end(), [=](const DeskToast& d) { return d.born == born; });
    if (found == g_desk.end()) return;
    const DeskToast& d = *found;
    if (d.call) hit(client); // only its buttons do something
    else
        hit(client, [born, cid = d.cid, mid = d.mid] {
            dismissClicked(born);
            openChannel(cid, mid);
        });
    paintPicture(d);
    paintText(d, client);
    if (d.call) paintCallButtons(d, client);
    paintHeader(client.right, born);
    g_animating |= isAnimated(d);
    placeDeskToasts();
}

// ---- opening and closing ----

static POINT g_pointer;
static unsigned g_pointerMovedAt; // a ptick()

static void followPointer() {
    const POINT before = g_pointer;
    GetCursorPos(&g_pointer);
    if (g_pointer.x != before.x || g_pointer.y != before.y) g_pointerMovedAt = ptick();
}

// True if the pointer keeps the notice open. A pointer that hasn't moved since the notice opened is there by chance.
// Over a Wayland program, GetCursorPos returns where the pointer left our windows: at rest it counts only for a while.
static bool pointsAt(const DeskToast& d) {
    constexpr unsigned KEEPS = 10000; // ms
    RECT r;
    GetWindowRect(d.overlay->hwnd, &r);
    return PtInRect(&r, g_pointer) && g_pointerMovedAt > d.born && ptick() - g_pointerMovedAt < KEEPS;
}

static int bodyHeight(const std::wstring& text) {
    int line = lineHeight(F[FONT_SMALL]);
    return std::min(measureTextH(text, F[FONT_SMALL], px(TEXT_WIDTH)), px(60) / line * line); // whole lines
}

void deskToast(const std::wstring& title, const std::wstring& context, const std::wstring& body, long long uid,
               long long gid, long long cid, bool call, std::function<bool()> holds, long long mid) {
    constexpr int OFF_SCREEN = -3000; // until it is placed
    followPointer();
    while (g_desk.size() >= MOST) {
        // The oldest one closes, but not that of a call, nor one at which the user points. There is at most one of
        // each.
        const auto oldest = std::ranges::find_if(g_desk, [](const DeskToast& d) { return !d.call && !pointsAt(d); });
        if (mid && ageOf(*oldest) < SLIDES) return; // too many messages at once: shows only the first ones
        dropToast(size_t(oldest - g_desk.begin()));
    }
    if (g_desk.empty()) g_keptClear = {0, INT_MAX, 0, 0};
    DeskToast d;
    d.born = ptick();
    for (const DeskToast& other : g_desk) d.born += other.born == d.born; // makes the key unique
    d.life = call ? 15000 : 6500;
    d.cid = cid;
    d.mid = mid;
    d.uid = uid;
    d.gid = gid;
    d.title = title;
    d.context = context;
    d.body = body;
    d.call = call;
    d.holds = std::move(holds);

    int h = px(42) + px(20) + px(16) + (call ? px(52) : 0) + (context.empty() ? 0 : px(18)); // header, name, margin
    if (!body.empty()) h += px(4) + bodyHeight(body);
    h = std::max(h, px(42) + px(42) + px(14)); // room for the picture
    g_overlayDesktop = true;
    d.overlay = createOverlay(OV_NOTICE | (call ? OV_CALL : 0), OFF_SCREEN, OFF_SCREEN, px(WIDTH), h,
                              [born = d.born](RECT client) { paintDeskToast(born, client); });
    g_overlayDesktop = false;
    g_desk.push_back(std::move(d));
    SetTimer(g_hwnd, TIMER_DESK, 100, nullptr);
    layoutDeskToasts();
}

void layoutDeskToasts() {
    constexpr int SETTLES = 500, STAYS = 1500; // ms; at first the pointer may be there by chance
    followPointer();
    for (size_t i = g_desk.size(); i-- > 0;) {
        DeskToast& d = g_desk[i];
        int age = ageOf(d);
        const bool over = pointsAt(d);
        if (over && age > SETTLES && age < d.life) d.life = std::max(d.life, age + STAYS);
        else if (!over && age < d.life && d.holds && !d.holds()) dismiss(d);
        if (age > d.life + FADES + 20) dropToast(i);
        else InvalidateRect(d.overlay->hwnd, nullptr, FALSE);
    }
    if (g_desk.empty()) KillTimer(g_hwnd, TIMER_DESK);
    else placeDeskToasts();
}
