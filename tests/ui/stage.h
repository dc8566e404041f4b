// A window whose frames are painted by a function, with the real text fields and popups over it: the toolkit without
// the client. Tests and the gallery come in, one at a time; they need a screen.
#pragma once
#include <cairo.h>

#include "app/shell.h"
#include "messages/notices.h"
#include "ui/ui.h"

class Stage {
public:
    // WS_OVERLAPPEDWINDOW makes it a window that the desktop manages and that can have the focus.
    Stage(int w, int h, DWORD style = WS_POPUP) {
        WNDCLASSEXW cls;
        cls.cbSize = sizeof cls;
        cls.lpfnWndProc = proc;
        cls.lpszClassName = L"Stage";
        RegisterClassExW(&cls);
        cls.lpfnWndProc = OverlayProc;
        cls.lpszClassName = L"QuorvelOverlay";
        RegisterClassExW(&cls);
        applyTheme();
        makeFonts();
        g_hwnd = CreateWindowExW(0, L"Stage", L"Stage", style, 0, 0, w, h, nullptr, nullptr, nullptr, nullptr);
        g_W = w;
        g_H = h;
        createFields(g_hwnd);
        setFieldFonts();
        ShowWindow(g_hwnd, SW_SHOW);
        pump();
    }
    ~Stage() {
        painter = {};
        g_desk.clear();
        g_toasts.clear();
        closeOverlays(~0);
        DestroyWindow(g_hwnd);
        g_hwnd = nullptr;
        for (EditSlot& f : g_f) f = {};
        g_mainCtx = {};
    }

    void frame(std::function<void()> paint) {
        painter = std::move(paint);
        InvalidateRect(g_hwnd, nullptr, FALSE);
        UpdateWindow(g_hwnd);
    }

    // Handles the messages that wait.
    void pump() {
        PostMessageW(g_hwnd, WM_APP, 0, 0);
        for (MSG msg; GetMessageW(&msg, nullptr, 0, 0) && msg.message != WM_APP;) {
            TranslateMessage(&msg);
            DispatchMessageW(&msg);
        }
    }

    // Lives on, painting included, until the answer is yes; false when it stayed no.
    template <class Question>
    bool until(Question&& question, int patienceMs = 30000) {
        constexpr UINT_PTR CLOCK = 999;
        SetTimer(g_hwnd, CLOCK, 5, nullptr);
        bool yes = false;
        for (double end = preciseMs() + patienceMs; !(yes = question()) && preciseMs() < end;) {
            MSG msg;
            GetMessageW(&msg, nullptr, 0, 0);
            if (msg.message != WM_TIMER || msg.wParam != CLOCK) DispatchMessageW(&msg);
        }
        KillTimer(g_hwnd, CLOCK);
        return yes;
    }
    void live(int ms) {
        until([] { return false; }, ms);
    }

    // With the popups where they lie over it.
    void save(const std::string& png) const {
        cairo_surface_t* own = g_hwnd->layered ? g_hwnd->composed : g_hwnd->surface;
        cairo_surface_t* all = cairo_image_surface_create(CAIRO_FORMAT_RGB24, g_W, g_H);
        cairo_t* cr = cairo_create(all);
        cairo_set_source_surface(cr, own, 0, 0);
        cairo_paint(cr);
        for (const Overlay* o : g_overlays) {
            if (!o->hwnd->surface || !o->hwnd->visible) continue;
            cairo_set_source_surface(cr, o->hwnd->surface, o->hwnd->rect.left - g_hwnd->rect.left,
                                     o->hwnd->rect.top - g_hwnd->rect.top);
            cairo_paint(cr);
        }
        cairo_destroy(cr);
        cairo_surface_write_to_png(all, png.c_str());
        cairo_surface_destroy(all);
    }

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
