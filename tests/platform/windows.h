// A window that records its messages, and a message loop that runs until a condition holds.
#pragma once
#include <gtest/gtest.h>

#include <functional>
#include <map>
#include <optional>
#include <vector>

#include "platform/instance.h"
#include "platform/internal.h"

using Answer = std::function<std::optional<LRESULT>(const MSG&)>; // nothing: the default answer

struct Make {
    DWORD style = WS_OVERLAPPEDWINDOW | WS_VISIBLE, exStyle = 0;
    HWND parent = nullptr;
    int x = 100, y = 100, width = 300, height = 200;
    const wchar_t* cls = L"Recorder";
    Answer answer;
};

struct Window {
    HWND w = nullptr;
    std::vector<MSG> heard;
    Answer answer;

    explicit Window(const Make& m = {}) : answer(m.answer) {
        WNDCLASSEXW record;
        record.style = m.cls == std::wstring(L"Recorder") ? UINT(CS_DBLCLKS) : 0;
        record.lpfnWndProc = proc;
        record.lpszClassName = m.cls;
        RegisterClassExW(&record);
        w = CreateWindowExW(m.exStyle, m.cls, L"Test", m.style, m.x, m.y, m.width, m.height, m.parent, nullptr, nullptr,
                            this);
    }
    ~Window() {
        DestroyWindow(w);
        if (!qvs().wins.empty()) return;
        // The last window has gone, so the test ends: what it has pressed must not be held in the next one.
        qvs().held = {};
        for (auto& key : qvs().keys) key = 0;
        qvs().staleButtons = 0;
        qvs().lostPlace.reset();
    }
    Window(const Window&) = delete;

    int count(UINT msg) const {
        return int(std::count_if(heard.begin(), heard.end(), [=](const MSG& m) { return m.message == msg; }));
    }
    const MSG* last(UINT msg) const {
        for (size_t i = heard.size(); i-- > 0;)
            if (heard[i].message == msg) return &heard[i];
        return nullptr;
    }

private:
    static LRESULT proc(HWND w, UINT msg, WPARAM wParam, LPARAM lParam) {
        if (msg == WM_NCCREATE) {
            auto create = reinterpret_cast<CREATESTRUCTW*>(lParam);
            SetWindowLongPtrW(w, GWLP_USERDATA, reinterpret_cast<LONG_PTR>(create->lpCreateParams));
        }
        auto self = reinterpret_cast<Window*>(GetWindowLongPtrW(w, GWLP_USERDATA));
        const MSG m{w, msg, wParam, lParam};
        self->heard.push_back(m);
        std::optional<LRESULT> answer = self->answer ? self->answer(m) : std::nullopt;
        return answer ? *answer : DefWindowProcW(w, msg, wParam, lParam);
    }
};

// Runs the message loop until the question is answered with true. Returns false after the timeout.
template <class Question>
bool runUntil(Question&& question, int patienceMs = 30000) {
    const ULONGLONG end = GetTickCount64() + ULONGLONG(patienceMs);
    SetTimer(nullptr, 1, 2, nullptr); // so that the question is also asked while no message arrives
    bool yes;
    for (MSG msg; !(yes = question()) && GetTickCount64() < end && GetMessageW(&msg, nullptr, 0, 0);)
        DispatchMessageW(&msg);
    KillTimer(nullptr, 1);
    return yes;
}
inline void runFor(int ms) {
    runUntil([] { return false; }, ms);
}

// Gives a window the keyboard, and returns when the client has heard of it. Before that, the client may still have to
// hear that an earlier test's window has lost the keyboard: then it counts no key as held.
inline bool bringKeyboard(const Window& to) {
    SetForegroundWindow(to.w);
    return runUntil([&] { return to.last(WM_ACTIVATE) && to.last(WM_ACTIVATE)->wParam; });
}

// Fills the whole client area; for use in WM_PAINT.
inline void paintAll(HWND w, COLORREF colour) {
    PAINTSTRUCT ps;
    HDC dc = BeginPaint(w, &ps);
    HBRUSH brush = CreateSolidBrush(colour);
    FillRect(dc, &ps.rcPaint, brush);
    DeleteObject(brush);
    EndPaint(w, &ps);
}
