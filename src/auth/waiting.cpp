// The two screens without a form: automatic sign-in, and maintenance.
#include <ctime>

#include "auth/screens.h"
#include "base/diskwork.h"
#include "base/text.h"
#include "net/session.h"
#include "store/account.h"
#include "store/screen.h"
#include "ui/ink.h"
#include "ui/moving.h"
#include "ui/nextframe.h"
#include "ui/ui.h"

static void centred(const std::wstring& text, int y, int height, HFONT font, COLORREF colour) {
    txt(text, {0, y, g_W, y + px(height)}, font, colour, TEXT_CENTRE | DT_END_ELLIPSIS);
}

static const int LOW_WINDOW = 480; // lower windows have no room for the large icon

// ---- loading ----

// A segment that moves back and forth, and slows down at both ends.
static void activityBar(int cx, int y) {
    constexpr double WAY_MS = 1400;
    constexpr float TRACK = 220, SEGMENT = 88;
    // Goes from 0 to 2 in 2800 ms; the second half is mirrored below, so the segment returns the
    // way it came. At 350 ms p and u are 0.25, but `at` is only 0.156, because the curve is flat
    // at both ends.
    double p = fmod(preciseMs() / WAY_MS, 2);
    float u = (float)(p < 1 ? p : 2 - p), at = u * u * (3 - 2 * u);
    float left = cx - TRACK / 2 * g_dpi;
    fillRF(left, y, TRACK * g_dpi, 4 * g_dpi, 2 * g_dpi, mix(C.raised, C.border, 0.5f));
    fillRF(left + (TRACK - SEGMENT) * at * g_dpi, y, SEGMENT * g_dpi, 4 * g_dpi, 2 * g_dpi, C.accent);
    // The added pixels cover the fractions that the casts to int cut off.
    moveIn({(int)left, y, (int)(left + TRACK * g_dpi) + 1, y + px(4) + 1}); // only the bar: this may take long
}

static std::wstring tipFile() { return appDir() + L"\\tip.txt"; }

// Returns the number of the last tip that an earlier start has shown, or any number if it could not be saved.
static size_t lastTip() {
    // readFile() leaves this value alone if it fails, so the current time then serves as the
    // number.
    std::string tip = std::to_string(time(nullptr));
    readFile(tipFile(), tip);
    return size_t(toI(tip));
}

// So that the next start goes on with another tip.
static void keepTip(size_t tip) {
    // The lambda copies the number, because it runs on the disk's thread, perhaps after this
    // function has returned. Dropping the future doesn't wait for the work.
    onDisk([=] { return writeFile(tipFile(), std::to_string(tip)); });
}

static const wchar_t* currentTip() {
    static const wchar_t* const TIPS[] = {
        L"Did you know? Right-click a person to change how loud they are for you.",
        L"Did you know? Hold Shift over a message to delete it without asking.",
        L"Did you know? Search with from:, has:image or before: to find old messages fast.",
        L"Did you know? Game Mode can mute pop-ups and sounds while you play.",
        L"Did you know? Ctrl + , opens Settings.",
        L"Did you know? Drag a picture into the chat to send it.",
        L"Did you know? Server owners can hide their crown in Server settings > Overview.",
    };
    constexpr unsigned EACH_MS = 7000;
    // Read only once, at the first call, so that keepTip() below can't shift the sequence while
    // the program runs.
    static const size_t first = lastTip() + 1;
    // No remainder reaches this value, so the first call saves its tip too.
    static size_t kept = std::size(TIPS); // none yet
    // Moves on every 7 seconds and wraps around: with 6 in the file, `first` is 7 and 7 % 7 shows
    // tip 0, then tip 1 after 7000 ms.
    const size_t tip = (first + (ptick() - g_scrTick) / EACH_MS) % std::size(TIPS);
    if (tip != kept) keepTip(kept = tip);
    return TIPS[tip];
}

void paintLoading() {
    fillRect({0, 0, g_W, g_H}, C.panel);
    if (authEntrance(300) < 1) g_animating = true;
    else frameIn(1000);                                          // for the next tip
    const int mark = g_H < px(LOW_WINDOW) ? 0 : px(96) + px(22); // the name, the bar and the text take 102
    // The content starts 10 lower and rises into place as authEntrance() approaches 1. The last 20
    // keep it above the middle.
    int cx = g_W / 2, y = (g_H - px(102) - mark) / 2 + (int)(px(10) * (1 - authEntrance(300))) - px(20);
    if (mark) drawImageShape(appLogo(), cx - px(48), y, px(96), 24 * g_dpi);
    y += mark;
    centred(L"Quorvel", y, 34, F[FONT_DISPLAY], C.text);
    y += px(34) + px(22);
    activityBar(cx, y);
    y += px(4) + px(22);

    bool connected = g_net.answers();
    std::wstring trouble = connected ? L"" : W(g_net.statusText());
    std::wstring text = connected ? L"Signing you in..." : trouble.empty() ? L"Connecting to the server..." : trouble;
    // Leaves 16 free on each side in a narrow window: with a width of 400 at a scale of 1, half is
    // 184.
    int half = std::min(px(260), cx - px(16));
    RECT r{cx - half, y, cx + half, y + std::max(px(20), textHeight(text, F[FONT_BODY], 2 * half))};
    txt(text, r, F[FONT_BODY], trouble.empty() ? C.textDim : ink(AMBER), DT_CENTER | DT_WORDBREAK);
    if (!trouble.empty()) {
        int top = r.bottom + px(16);
        button(
            {cx - px(70), top, cx + px(70), top + px(38)}, L"Try again", BtnKind::Neutral, [] { g_net.retryNow(); },
            Ic::RotateCw);
    }
    centred(currentTip(), g_H - px(72), 20, F[FONT_CAPTION], C.textMuted);
    centred(L"Build " + std::to_wstring(CLIENT_BUILD), g_H - px(50), 20, F[FONT_CAPTION], C.textMuted);
}

// ---- maintenance ----

static void backAtPill(int cx, int y, long long left) {
    struct Piece {
        std::wstring text;
        HFONT font;
        COLORREF colour;
    } pieces[] = {{L"Expected back ", F[FONT_BODY], C.text},
                  {fmtWhen(g_mt.backAt), F[FONT_BODY_STRONG], C.text},
                  {L"  (" + fmtLeft(left) + L")", F[FONT_SMALL], C.textMuted}};
    // The icon and its margins take 46 on the left, and 20 stay free on the right. The pieces are
    // measured before drawing because the pill's left edge depends on their sum.
    int w = px(18) + px(48);
    for (const Piece& piece : pieces) w += textSize(piece.font, piece.text);
    // Adding w to the left edge keeps the full width when w is odd: 301 gives cx - 150 to cx +
    // 151.
    RECT pill{cx - w / 2, y, cx - w / 2 + w, y + px(44)};
    fillR(pill, 12 * g_dpi, C.raised);
    strokeR(pill, 12 * g_dpi, C.border);
    icon(Ic::Clock, pill.left + 18 * g_dpi, y + 13 * g_dpi, 18 * g_dpi, ink(AMBER));
    int x = pill.left + px(46);
    for (const Piece& piece : pieces) {
        int width = textSize(piece.font, piece.text);
        txt(piece.text, {x, pill.top, x + width, pill.bottom}, piece.font, piece.colour, DT_VCENTER | DT_SINGLELINE);
        x += width;
    }
}

static void signInAnyway() {
    g_mt.bypass = true;
    goScreen(Scr::SignIn);
}

// If maintenance is still on, the next request brings this screen back: the sign-in, or the one for a robot check.
static void tryAgain() {
    g_net.retryNow();
    // sendResume() is called only if the connection is up; the sign-in form opens only if it then
    // returns false.
    goScreen(g_net.state == NET_UP && !sendResume() ? Scr::SignIn : Scr::Loading);
}

void paintMaintenance() {
    fillRect({0, 0, g_W, g_H}, C.panel);
    if (authEntrance(300) < 1) g_animating = true;
    else frameIn(1000); // for the remaining time
    std::wstring title = g_mt.title.empty() ? L"Quorvel is under maintenance" : g_mt.title;
    std::wstring text = g_mt.text.empty() ? L"We're working on Quorvel right now. It will be back soon." : g_mt.text;
    int cx = g_W / 2, w = std::max(px(10), std::min(px(560), g_W - px(48))), left = cx - w / 2;
    int titleHeight = textHeight(title, F[FONT_DISPLAY], w), height = textHeight(text, F[FONT_BODY], w);
    long long rest = g_mt.backAt - time(nullptr);
    // Includes the gap below the pill, so both vanish once the announced time has passed.
    int pill = rest > 0 ? px(44) + px(24) : 0;

    const int mark = g_H < px(LOW_WINDOW) ? 0 : px(96) + px(30);
    // Adds up the same steps by which y moves below; a change to one needs the same change to the
    // other.
    int block = mark + titleHeight + px(14) + height + px(22) + pill + px(20) + px(28) + px(38);
    // At a scale of 1, a block of 500 in a window of 480 is 52 too high with its margins; the text
    // gives up that much, but no more than its own height.
    const int over = std::clamp(block + px(32) - g_H, 0, height); // the text is cut to make room for the buttons
    height -= over;
    // `block` still contains the part that was cut, so it is added back: (480 - 500 + 52) / 2 =
    // 16, half of the margin.
    int y = (g_H - block + over) / 2 + (int)(px(10) * (1 - authEntrance(300)));
    if (mark) {
        fillR({cx - px(48), y, cx + px(48), y + px(96)}, 28 * g_dpi, mix(C.panel, AMBER, C.light ? 0.14f : 0.2f));
        icon(Ic::Wrench, cx - 22 * g_dpi, y + 26 * g_dpi, 44 * g_dpi, ink(AMBER));
    }
    y += mark;
    txt(title, {left, y, left + w, y + titleHeight}, F[FONT_DISPLAY], C.text, DT_CENTER | DT_WORDBREAK);
    y += titleHeight + px(14);
    txt(text, {left, y, left + w, y + height}, F[FONT_BODY], C.textDim, DT_CENTER | DT_WORDBREAK | DT_END_ELLIPSIS);
    y += height + px(22);
    if (pill) backAtPill(cx, y, rest);
    y += pill;
    centred(L"Quorvel signs you back in by itself when it's done.", y, 20, F[FONT_SMALL], C.textMuted);
    y += px(20) + px(28);

    int x = cx - (px(118) + px(10) + px(178)) / 2, bottom = y + px(38);
    button({x, y, x + px(118), bottom}, L"Try again", BtnKind::Accent, tryAgain, Ic::RotateCw);
    x += px(118) + px(10);
    button({x, y, x + px(178), bottom}, L"Staff member? Sign in", BtnKind::Neutral, signInAnyway);
}
