// The message queue; the loop, which handles input, messages, timers and painting one after the other; messages that
// other threads send; and how windows handle messages by default.
#include "platform/inputmethod.h"
#include "platform/internal.h"

// --- Queue ------------------------------------------------------------------------------------------------------

void qv_wake() {
    QvState& s = qvs();
    // One event is enough: the loop clears the flag before it looks for work. While a dialog stops the loop, thousands
    // of events would fill SDL's queue, and the user's input would be lost.
    if (s.wakePending.exchange(true)) return;
    SDL_Event e = {};
    e.type = s.wakeEvent;
    if (SDL_PushEvent(&e) != 1) s.wakePending = false;
}

static void enqueue(const std::variant<MSG, SDL_Event>& next) {
    std::lock_guard lock(qvs().queueMx);
    qvs().queue.push_back(next);
}

static void takeEvent(const SDL_Event& e) {
    QvState& s = qvs();
    if (e.type == s.wakeEvent) {
        s.wakePending = false;
    } else if (e.type == s.pushedEvent) {
        enqueue(s.pushed.front());
        s.pushed.pop_front();
    } else {
        enqueue(e);
    }
}

bool qv_takeEvents() {
    bool uncovered = false;
    for (SDL_Event e; SDL_PollEvent(&e); takeEvent(e))
        uncovered |= e.type == SDL_WINDOWEVENT && e.window.event == SDL_WINDOWEVENT_EXPOSED;
    return uncovered;
}

void qv_postInput(QvWnd* w, UINT msg, WPARAM wParam, LPARAM lParam) {
    const DWORD at = qvs().eventAt ? qvs().eventAt : GetTickCount();
    qvs().translated.push_back({w, msg, wParam, lParam, at, {}});
}

BOOL PostMessageW(HWND w, UINT msg, WPARAM wParam, LPARAM lParam) {
    enqueue(MSG{w, msg, wParam, lParam, GetTickCount(), {}});
    qv_wake();
    return TRUE;
}

void PostQuitMessage(int) {
    qvs().quit = true;
    PostMessageW(nullptr, WM_NULL, 0, 0);
}

void qv_dropMessages(QvWnd* w) {
    auto drop = [w](MSG& m) {
        if (m.hwnd != w) return;
        if (m.message == QV_REMOTE_DATA) delete reinterpret_cast<std::string*>(m.lParam);
        if (m.message == WM_DROPFILES) DragFinish(reinterpret_cast<HDROP>(m.wParam));
        m = {};
    };
    std::lock_guard lock(qvs().queueMx);
    for (MSG& m : qvs().translated) drop(m);
    for (auto& next : qvs().queue)
        if (MSG* m = std::get_if<MSG>(&next)) drop(*m);
}

// The release of a key or button that was held before still counts, and a modifier counts for the next click.
bool qv_isNewInput(const SDL_Event& e, uint32_t* held) {
    if (e.type == SDL_MOUSEBUTTONUP) {
        const uint32_t button = e.button.button <= SDL_BUTTON_X2 ? SDL_BUTTON(e.button.button) : 0;
        return !(std::exchange(*held, *held & ~button) & button);
    }
    if (e.type == SDL_KEYDOWN) return !qv_isModifier(e.key.keysym);
    return e.type == SDL_MOUSEBUTTONDOWN || e.type == SDL_MOUSEWHEEL || e.type == SDL_TEXTINPUT;
}

void qv_dropInput() {
    qv_takeEvents();
    uint32_t held = qvs().held.buttons;
    std::lock_guard lock(qvs().queueMx);
    for (auto& next : qvs().queue)
        if (const SDL_Event* e = std::get_if<SDL_Event>(&next); e && qv_isNewInput(*e, &held)) next = MSG{};
}

// The first entry that can be taken now: while the input method looks at a key, all later input waits.
static auto firstToTake() {
    auto& queue = qvs().queue;
    if (!qv_awaitsMethod()) return queue.begin();
    return std::ranges::find_if(queue, [](auto& next) { return std::holds_alternative<MSG>(next); });
}

enum class Next { message, end, nothing };

static Next takePosted(MSG* msg) {
    QvState& s = qvs();
    for (;;) {
        const bool isInput = !s.translated.empty();
        std::variant<MSG, SDL_Event> next;
        s.inputAt = 0;
        if (isInput) {
            next = s.translated.front();
            s.translated.pop_front();
        } else {
            std::lock_guard lock(s.queueMx);
            const auto first = firstToTake();
            if (first == s.queue.end()) return s.quit ? Next::end : Next::nothing;
            next = *first;
            s.queue.erase(first);
        }
        if (SDL_Event* e = std::get_if<SDL_Event>(&next)) {
            qv_translate(*e);
            continue;
        }
        const MSG& m = std::get<MSG>(next);
        const bool empty = !m.hwnd && !m.message; // dropped, or from PostQuitMessage()
        if (empty && !s.quit) continue;
        if (isInput) s.inputAt = m.time;
        *msg = m;
        return empty ? Next::end : Next::message;
    }
}

static bool nothingToTake() {
    std::lock_guard lock(qvs().queueMx);
    return firstToTake() == qvs().queue.end();
}

// --- Timers -----------------------------------------------------------------------------------------------------

UINT_PTR SetTimer(HWND w, UINT_PTR id, UINT ms, TIMERPROC callback) {
    QvTimer timer{w, id, std::max(1u, ms), 0, callback};
    timer.due = GetTickCount64() + timer.interval;
    for (QvTimer& t : qvs().timers) {
        if (t.hwnd != w || t.id != id) continue;
        t = timer;
        return id;
    }
    qvs().timers.push_back(timer);
    return id;
}

BOOL KillTimer(HWND w, UINT_PTR id) {
    return std::erase_if(qvs().timers, [=](const QvTimer& t) { return t.hwnd == w && t.id == id; }) > 0;
}

void qv_killTimers(QvWnd* w) {
    std::erase_if(qvs().timers, [w](const QvTimer& t) { return t.hwnd == w; });
}

static QvTimer* firstTimer() { // if several are due at the same tick, the one that was set first
    auto& timers = qvs().timers;
    auto first = std::min_element(timers.begin(), timers.end(), [](auto& a, auto& b) { return a.due < b.due; });
    return first == timers.end() ? nullptr : &*first;
}

static bool takeTimer(MSG* msg) {
    ULONGLONG now = GetTickCount64();
    QvTimer* t = firstTimer();
    if (!t || t->due > now) return false;
    t->due = now + t->interval; // a late timer doesn't catch up on missed messages
    *msg = {t->hwnd, WM_TIMER, t->id, reinterpret_cast<LPARAM>(t->callback), DWORD(now), {}};
    return true;
}

// --- The loop ---------------------------------------------------------------------------------------------------

static void paintMarked() {
    QvState& s = qvs();
    for (QvWnd* w : std::vector(s.wins)) // a copy, because painting may change the list
        if (!w->parent && qv_alive(w) && (w->needPaint || w->needCompose)) qv_paintNow(w);
    for (QvWnd* w : std::set(s.needPresent))
        if (qv_alive(w)) qv_present(w);
    s.needPresent.clear();
}

// Waits for an event or the next timer. Returns true if no event came. It waits at most half a second, because SDL's
// queue may have had no room for the event of qv_wake().
static bool waitTimedOut() {
    ULONGLONG now = GetTickCount64(), until = now + 500;
    if (QvTimer* t = firstTimer()) until = std::min(until, t->due);
    SDL_Event e;
    if (until <= now) return false;
    qv_followCaret(); // the last frame may have moved it
    if (!SDL_WaitEventTimeout(&e, int(until - now))) return true;
    takeEvent(e);
    return false;
}

BOOL GetMessageW(MSG* msg, HWND, UINT, UINT) {
    for (bool waited = false;;) {
        if (!waited) qv_takeEvents(); // each call costs half a dozen system calls
        Next next = takePosted(msg);
        if (next != Next::nothing) return next == Next::message;
        if (takeTimer(msg)) return TRUE;
        paintMarked();
        waited = nothingToTake() && waitTimedOut();
    }
}

BOOL TranslateMessage(const MSG*) { return TRUE; } // input.cpp posts the characters

// --- Sends ------------------------------------------------------------------------------------------------------

namespace {
struct Send { // is on the sender's stack until `done`
    MSG call;
    LRESULT result = 0;
    bool done = false;
    std::mutex mx;
    std::condition_variable answered;
};
} // namespace

static LRESULT callWindow(const MSG& m) {
    return qv_alive(m.hwnd) ? m.hwnd->proc(m.hwnd, m.message, m.wParam, m.lParam) : 0;
}

LRESULT DispatchMessageW(const MSG* msg) {
    if (msg->message == WM_TIMER && msg->wParam == QV_SIGHT_TIMER) {
        qv_keepInSight(msg->hwnd);
        return 0;
    }
    if (msg->message == WM_TIMER && msg->wParam == QV_TAP_TIMER) {
        KillTimer(msg->hwnd, QV_TAP_TIMER);
        qv_heldToTalk();
        return 0;
    }
    if (msg->message == QV_REMOTE_DATA) {
        std::unique_ptr<std::string> data(reinterpret_cast<std::string*>(msg->lParam));
        if (qv_alive(msg->hwnd)) qv_ipcHear(msg->hwnd, *data);
        return 0;
    }
    if (msg->message == QV_METHOD_SAID) {
        std::unique_ptr<QvSaid> said(reinterpret_cast<QvSaid*>(msg->lParam));
        qv_hearMethod(*said);
        return 0;
    }
    if (msg->message == QV_REMOTE_SEND) {
        Send* send = reinterpret_cast<Send*>(msg->lParam);
        LRESULT result = callWindow(send->call);
        std::lock_guard lock(send->mx); // also while notifying: the sender destroys `send` as soon as it can
        send->result = result;
        send->done = true;
        send->answered.notify_all();
        return 0;
    }
    return callWindow(*msg);
}

LRESULT SendMessageW(HWND w, UINT msg, WPARAM wParam, LPARAM lParam) {
    if (!qv_alive(w)) return 0;
    MSG call{w, msg, wParam, lParam};
    if (std::this_thread::get_id() == g_uiThread) return callWindow(call);
    Send send;
    send.call = call;
    PostMessageW(nullptr, QV_REMOTE_SEND, 0, reinterpret_cast<LPARAM>(&send));
    std::unique_lock lock(send.mx);
    send.answered.wait(lock, [&] { return send.done; });
    return send.result;
}

BOOL SendMessageTimeoutW(HWND w, UINT msg, WPARAM wParam, LPARAM lParam, UINT, UINT, DWORD_PTR* result) {
    if (w != &qvs().remoteWnd) {
        LRESULT answer = SendMessageW(w, msg, wParam, lParam);
        if (result) *result = DWORD_PTR(answer);
        return TRUE;
    }
    std::string text = msg == WM_CLOSE ? "QUIT" : "SHOW";
    if (msg == WM_COPYDATA) {
        auto copy = reinterpret_cast<const COPYDATASTRUCT*>(lParam);
        text = "DATA " + std::string(static_cast<const char*>(copy->lpData), copy->cbData);
    }
    bool sent = qv_ipcSend(text);
    if (result) *result = sent ? 0xC0DE : 0; // WINDOW_SHOWN in app/shell.h
    return sent;
}

UINT RegisterWindowMessageW(const wchar_t* name) {
    uint32_t hash = 0x811C9DC5;
    for (; *name; name++) hash = (hash ^ uint32_t(*name)) * 16777619;
    return 0xC000 + hash % 0x3FFF;
}

// --- Default answers --------------------------------------------------------------------------------------------

LRESULT CallWindowProcW(WNDPROC proc, HWND w, UINT msg, WPARAM wParam, LPARAM lParam) {
    return (proc ? proc : DefWindowProcW)(w, msg, wParam, lParam);
}

LRESULT DefWindowProcW(HWND w, UINT msg, WPARAM wParam, LPARAM lParam) {
    switch (msg) {
    case WM_SETREDRAW:
        w->redraw = wParam != 0;
        if (w->redraw) InvalidateRect(w, nullptr, FALSE);
        return 0;
    case WM_SETTEXT: qv_setText(w, reinterpret_cast<const wchar_t*>(lParam)); return 1;
    case WM_GETTEXT:
        if (wParam < 1) return 0;
        qv::copyText(reinterpret_cast<wchar_t*>(lParam), wParam, w->text);
        return LRESULT(std::min(w->text.size(), size_t(wParam - 1)));
    case WM_GETTEXTLENGTH: return LRESULT(w->text.size());
    case WM_CLOSE: DestroyWindow(w); return 0;
    case WM_SETCURSOR: SetCursor(LoadCursorW(nullptr, IDC_ARROW)); return 1;
    case WM_MOUSEACTIVATE: return MA_ACTIVATE;
    case WM_SETFONT: w->font = reinterpret_cast<HFONT>(wParam); return 0;
    case WM_GETFONT: return reinterpret_cast<LRESULT>(w->font);
    case WM_CONTEXTMENU:
    case WM_MOUSEWHEEL:
    case WM_MOUSEHWHEEL: return w->parent ? SendMessageW(w->parent, msg, wParam, lParam) : 0;
    case WM_RBUTTONUP: {
        POINT p{GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam)};
        ClientToScreen(w, &p);
        SendMessageW(w, WM_CONTEXTMENU, reinterpret_cast<WPARAM>(w), MAKELPARAM(p.x, p.y));
        return 0;
    }
    }
    return 0;
}
