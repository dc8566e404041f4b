// A window whose frames are painted by a function, with the real text fields and popups over it: the toolkit without
// the client. Used by tests and the gallery, one at a time; they need a screen.
#pragma once
#include "messages/notices.h"
#include "ui/testwindow.h"

class Stage {
public:
    // WS_OVERLAPPEDWINDOW makes it a window that the desktop manages and that can have the focus.
    Stage(int w, int h, DWORD style = WS_POPUP) {
        makeFonts();
        openTestWindow(L"Stage", proc, {w, h}, style);
        g_W = w;
        g_H = h;
        createFields(g_hwnd);
        setFieldFonts();
        pump();
    }
    ~Stage() {
        painter = {};
        g_desk.clear();
        g_toasts.clear();
        closeTestWindow();
    }

    void frame(std::function<void()> paint) {
        painter = std::move(paint);
        InvalidateRect(g_hwnd, nullptr, FALSE);
        UpdateWindow(g_hwnd);
    }

    // Handles all waiting messages.
    void pump() {
        PostMessageW(g_hwnd, WM_APP, 0, 0);
        for (MSG msg; GetMessageW(&msg, nullptr, 0, 0) && msg.message != WM_APP;) {
            TranslateMessage(&msg);
            noteMessage(msg);
            DispatchMessageW(&msg);
        }
    }

    // Runs the message loop, with painting, until the question is answered with true. Returns false after the timeout.
    template <class Question>
    bool until(Question&& question, int patienceMs = 30000) {
        constexpr UINT_PTR CLOCK = 999;
        SetTimer(g_hwnd, CLOCK, 5, nullptr);
        bool yes = false;
        for (double end = preciseMs() + patienceMs; !(yes = question()) && preciseMs() < end;) {
            MSG msg;
            GetMessageW(&msg, nullptr, 0, 0);
            if (msg.message == WM_TIMER && msg.wParam == CLOCK) continue;
            noteMessage(msg);
            DispatchMessageW(&msg);
        }
        KillTimer(g_hwnd, CLOCK);
        return yes;
    }
    void live(int ms) {
        until([] { return false; }, ms);
    }

    void save(const std::string& png) const { saveTestWindow(png); }

private:
    static inline std::function<void()> painter;

    static void paint(HWND w) {
        PAINTSTRUCT ps;
        g_dc = BeginPaint(w, &ps);
        {
            Gdiplus::Graphics graphics(g_dc);
            graphics.SetSmoothingMode(Gdiplus::SmoothingModeAntiAlias);
            g_g = &graphics;
            g_ctx = &g_mainCtx;
            beginFrame();
            g_paintAt = GetTickCount(); // what an earlier test has drawn is no longer on the screen
            g_scrollAreas.clear();
            g_tab.clear();
            for (EditSlot& f : g_f) f.placed = false;
            fillRect({0, 0, g_W, g_H}, C.panel);
            if (painter) painter();
            endFrame();
        }
        g_g = nullptr;
        g_dc = nullptr;
        EndPaint(w, &ps);
        applyFields(w);
        updateTooltip();
    }

    static LRESULT CALLBACK proc(HWND w, UINT msg, WPARAM wp, LPARAM lp) {
        if (msg == WM_PAINT) {
            paint(w);
            return 0;
        }
        if (msg == WM_CTLCOLOREDIT || msg == WM_CTLCOLORSTATIC) {
            COLORREF back = g_f[((HWND)lp)->id - FIELD_ID].lastBg;
            SetTextColor((HDC)wp, C.text);
            SetBkColor((HDC)wp, back);
            return (LRESULT)brushFor(back);
        }
        if (msg == WM_TIMER) onTimer((unsigned)wp);
        if (msg == WM_ACTIVATEAPP && !wp) closeOverlays(OV_ANCHORED | OV_TIP);
        if (auto answer = onInput(w, msg, wp, lp)) return *answer;
        return DefWindowProcW(w, msg, wp, lp);
    }
};
