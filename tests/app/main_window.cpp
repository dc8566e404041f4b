/*
 * Drives a real window by sending messages straight to its window procedure, with no message loop.
 * Mouse and key actions pass through send() to dispatch(), which stamps the input time around the
 * call, and then frame() paints. While painting, a tap on text drawing collects each text with its
 * place in `texts`, and find(), shows() and textsIn() read only that list. A change made directly
 * to the client's state is therefore invisible to them until the next frame(). TearDown() puts
 * back the globals that a test may have changed, because they outlive the fixture.
 */
#include "app/main_window.h"

#include <SDL.h>

#include "app/shell.h"
#include "base/text.h"
#include "messages/composer/drafts.h"
#include "messages/view/richtext.h"
#include "modals/asked.h"
#include "modals/filedialog.h"
#include "store/prefs.h"
#include "store/screen.h"
#include "ui/moved.h"
#include "ui/testwindow.h"
#include "ui/writing.h"

// ---- the window ----

void MainWindow::SetUp() {
    Store::SetUp();
    g_reducedMotion = true;
    openTestWindow(L"QuorvelWindow", WndProc, firstSize, lookedAt ? WS_OVERLAPPEDWINDOW : WS_POPUP);
    SetFocus(g_hwnd);
    // Activation arrives as an event, so this pumps events for up to 500 rounds of 10 ms, about 5
    // seconds. A window that is not looked at skips the wait.
    for (int i = 0; i < 500 && lookedAt && !appActive(); i++, Sleep(10)) SDL_PumpEvents();
    // Checks both ways: a window that should stay in the background must not have become active
    // either.
    ASSERT_EQ(appActive(), lookedAt);
}

void MainWindow::TearDown() {
    g_me.id = 0; // drafts of this test must not be saved
    unsentSignedOut();
    g_focusField = -1;
    for (int i = 0; i < SCROLL_COUNT; i++) g_scroll[i] = g_scrollTo[i] = 0;
    g_mo = {};
    g_net.sent = {};
    forgetRequests();
    Store::TearDown();
    closeTestWindow();
    g_prefs = {};
    g_scr = Scr::Loading;
    g_reducedMotion = false;
    rtFontsReset();
}

void MainWindow::frame() {
    openFileDialogs(); // no message loop handles what was posted
    auto paint = [this](HWND window) {
        // The rectangle arrives in the coordinates of the painted window. Adding the window's
        // origin puts popup texts and main window texts into one system, which mouse() undoes
        // again.
        g_textTap = [this, origin = originOf(window)](const std::wstring& text, RECT r) {
            OffsetRect(&r, origin.x, origin.y);
            texts.emplace_back(U(text), r);
        };
        InvalidateRect(window, nullptr, FALSE);
        // Paints before it returns. Invalidating alone would leave the paint waiting for a message
        // loop.
        UpdateWindow(window);
        // The tap captures `this` and a local origin, so it must not stay set after the paint.
        g_textTap = nullptr;
    };
    for (int i = 0; i < 2; i++) { // what the first frame changes shows in the second
        // Drops the texts of the first round, or each text would be listed twice.
        texts.clear();
        paint(g_hwnd);
    }
    // Popups come after the window, so their texts end up last in the list. find() relies on this
    // order.
    for (Overlay* popup : g_overlays) paint(popup->hwnd);
}

void MainWindow::fire(unsigned timer) {
    onTimer(timer);
    frame();
}

void MainWindow::resize(int width, int height) {
    SetWindowPos(g_hwnd, nullptr, 0, 0, width, height, SWP_NOZORDER | SWP_NOACTIVATE);
    SendMessageW(g_hwnd, WM_SIZE, 0, MAKELPARAM(width, height));
    frame();
}

void MainWindow::theme(int index) {
    g_prefs.theme = index;
    applyTheme();
    themeChanged();
    frame();
}

// ---- what the window shows ----

void MainWindow::picture(const std::string& name) {
    EXPECT_EQ(lostWhenMoved([this] { frame(); }), "") << name;
    std::filesystem::path folder = std::filesystem::path(QV_CLIENT).parent_path() / "../../shots";
    std::filesystem::create_directories(folder);
    EXPECT_TRUE(saveTestWindow(folder / (name + ".png")));
}

std::optional<RECT> MainWindow::find(const std::string& text, RECT within) {
    // Searches backwards, so a dialog's button is found before a menu row or title with the same
    // words that was drawn earlier.
    for (auto it = texts.rbegin(); it != texts.rend(); ++it)
        if (it->first == text && PtInRect(&within, middle(it->second))) return it->second;
    return {};
}

bool MainWindow::shows(const std::string& part) {
    return std::ranges::any_of(texts, [&](const auto& text) { return text.first.find(part) != std::string::npos; });
}

std::string MainWindow::textsIn(RECT within) {
    std::string all;
    for (const auto& [text, r] : texts)
        if (PtInRect(&within, middle(r))) all += text + "\n";
    return all;
}

bool MainWindow::toasted(const std::string& titleOrText) {
    std::wstring wanted = W(titleOrText);
    return std::ranges::any_of(g_toasts, [&](const Toast& t) { return t.title == wanted || t.text == wanted; });
}

// ---- mouse and keyboard ----

static void dispatch(const MSG& m) {
    qvs().inputAt = GetTickCount();
    // The message is noted before it is handled, so the handler already sees it as the current
    // one.
    noteMessage(m);
    SendMessageW(m.hwnd, m.message, m.wParam, m.lParam);
    qvs().inputAt = 0;
}

void MainWindow::handle(HWND to, UINT message, WPARAM wp, LPARAM lp) {
    const MSG m{to, message, wp, lp, GetTickCount()};
    qvs().inputAt = m.time; // isUnmeantKey asks which keys are held
    if (!isUnmeantKey(m)) dispatch(m);
    // dispatch() clears this itself, but it does not run when the key is ignored.
    qvs().inputAt = 0;
}

void MainWindow::send(HWND to, UINT message, WPARAM wp, LPARAM lp, int held) {
    qvs().held.mods = (held & CTRL ? KMOD_LCTRL : 0) | (held & SHIFT ? KMOD_LSHIFT : 0) | (held & ALT ? KMOD_LALT : 0);
    dispatch({to, message, wp, lp});
    // Held keys last for one message only. A later one starts with none unless it passes them
    // again.
    qvs().held = {};
}

void MainWindow::mouse(UINT message, POINT at) {
    HWND to = g_hwnd;
    for (const Overlay* popup : g_overlays) {
        RECT r;
        GetClientRect(popup->hwnd, &r);
        POINT origin = originOf(popup->hwnd);
        OffsetRect(&r, origin.x, origin.y);
        // Popups later in the list win where several overlap. While a button is held in the main
        // window, messages keep going there, so a drag that crosses a popup is not interrupted.
        if ((popup->kind & OV_ANCHORED) && !g_mainCtx.mouseDown && PtInRect(&r, at)) to = popup->hwnd;
    }
    POINT origin = originOf(to);
    // Converts to the target's own coordinates: for a popup at 300, 200 the point 310, 220 becomes
    // 10, 20.
    send(to, message, 0, MAKELPARAM(at.x - origin.x, at.y - origin.y), modifiers);
    frame();
}

void MainWindow::move(POINT at) { mouse(WM_MOUSEMOVE, at); }

void MainWindow::press(POINT at) {
    move(at);
    // Counts as a single click by a user who has read what the window shows.
    passTime(10000);
    mouse(WM_LBUTTONDOWN, at);
}

void MainWindow::release(POINT at) {
    mouse(WM_LBUTTONUP, at);
    g_pressedAt -= 1000; // no letters follow: what waits for them may come
}

void MainWindow::click(POINT at) {
    press(at);
    release(at);
}

void MainWindow::doubleClick(POINT at, const std::function<void()>& between) {
    click(at);
    between();
    // Sent without press(), which would let time pass between the two clicks.
    mouse(WM_LBUTTONDOWN, at);
    release(at);
}

void MainWindow::click(const std::string& text, RECT within) {
    std::optional<RECT> r = find(text, within);
    ASSERT_TRUE(r) << "not on the screen: " << text;
    click(middle(*r));
}

void MainWindow::rightClick(POINT at) {
    move(at);
    passTime(10000);
    mouse(WM_RBUTTONDOWN, at);
    mouse(WM_RBUTTONUP, at);
}

void MainWindow::drag(POINT from, POINT to) {
    press(from);
    // Stops halfway, so from 0, 0 to 100, 40 the window also handles and paints 50, 20.
    move({(from.x + to.x) / 2, (from.y + to.y) / 2});
    move(to);
    release(to);
}

// Asked again for each message, because a key press may move the focus before its character or
// release is sent.
static HWND keyboard() { return GetFocus() ? GetFocus() : g_hwnd; }

void MainWindow::key(int vk, int held) {
    send(keyboard(), held & ALT ? WM_SYSKEYDOWN : WM_KEYDOWN, WPARAM(vk), 1, held);
    bool writes = vk == VK_RETURN || vk == VK_BACK || vk == VK_TAB;
    // No loop translates keys into characters here, so the character is sent by hand. For these
    // three keys the key code and the character code are the same number.
    if (writes && !(held & (CTRL | ALT))) send(keyboard(), WM_CHAR, WPARAM(vk), 1, held);
    if (vk == VK_OEM_2 && held == CTRL) send(keyboard(), WM_CHAR, CHAR_CTRL_SLASH, 1, held);
    send(keyboard(), held & ALT ? WM_SYSKEYUP : WM_KEYUP, WPARAM(vk), 1, held);
    frame();
}

void MainWindow::type(const std::string& text) {
    for (wchar_t c : W(text)) {
        if (c == L'\n') {
            // A line break goes through key(), so that handlers of the key press see Enter as well
            // as its character.
            key(VK_RETURN);
            continue;
        }
        send(keyboard(), WM_CHAR, WPARAM(c), 1, 0);
        frame();
    }
}

void MainWindow::fill(int slot, const std::string& text) {
    ASSERT_TRUE(g_f[slot].shown) << "box " << slot << " does not show";
    SetFocus(g_f[slot].hwnd);
    // From 0 to -1 selects the whole text, which the next message then replaces.
    SendMessageW(g_f[slot].hwnd, EM_SETSEL, 0, -1);
    SendMessageW(g_f[slot].hwnd, EM_REPLACESEL, TRUE, (LPARAM)W(text).c_str());
    frame();
}
