// A window whose frames are painted by a function, with the real text fields over it: the toolkit without the client.
// Tests of fields and the gallery come in, one at a time; they need a screen.
#pragma once
#include <cairo.h>

#include "app/shell.h"
#include "ui/ui.h"

class Stage {
public:
    Stage(int w, int h) {
        static bool registered = false;
        WNDCLASSEXW cls;
        cls.cbSize = sizeof cls;
        cls.lpfnWndProc = proc;
        cls.lpszClassName = L"Stage";
        if (!std::exchange(registered, true)) RegisterClassExW(&cls);
        applyTheme();
        makeFonts();
        g_hwnd = CreateWindowExW(0, L"Stage", L"Stage", WS_POPUP, 0, 0, w, h, nullptr, nullptr, nullptr, nullptr);
        g_W = w;
        g_H = h;
        createFields(g_hwnd);
        setFieldFonts();
        ShowWindow(g_hwnd, SW_SHOW);
        pump();
    }
    ~Stage() {
        painter = {};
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

    void save(const std::string& png) const {
        cairo_surface_write_to_png(g_hwnd->layered ? g_hwnd->composed : g_hwnd->surface, png.c_str());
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
        return DefWindowProcW(w, msg, wp, lp);
    }
};
