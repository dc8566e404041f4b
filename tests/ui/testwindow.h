// The main window of a test in its own process: opens it, saves its picture, and leaves nothing to the next test.
// Used by the fixtures (MainWindow with the client's window procedure, Stage with its own), one window at a time.
// UI thread; it needs a screen.
#pragma once
#include <cairo.h>

#include "app/shell.h"
#include "platform/internal.h"
#include "ui/ui.h"

inline void registerWindowClass(const wchar_t* name, WNDPROC proc) {
    WNDCLASSEXW cls;
    cls.lpfnWndProc = proc;
    cls.lpszClassName = name;
    RegisterClassExW(&cls);
}

// Opens the window as g_hwnd; popups can open over it.
inline void openTestWindow(const wchar_t* name, WNDPROC proc, SIZE size, DWORD style = WS_POPUP) {
    registerWindowClass(name, proc);
    registerWindowClass(L"QuorvelOverlay", OverlayProc);
    applyTheme();
    g_hwnd = CreateWindowExW(0, name, name, style, 0, 0, size.cx, size.cy, nullptr, nullptr, nullptr, nullptr);
    ShowWindow(g_hwnd, SW_SHOW);
}

inline void closeTestWindow() {
    closeOverlays(~0);
    SetWindowLongPtrW(g_hwnd, GWLP_WNDPROC, LONG_PTR(DefWindowProcW)); // the client's procedure would end the program
    DestroyWindow(g_hwnd);
    g_hwnd = nullptr;
    g_wantFrames = false; // otherwise the next test's window is painted again and again
    qvs().inputAt = 0;    // no input is being handled any more
    for (EditSlot& f : g_f) f = {};
    g_mainCtx = {};
}

// Returns the top left corner of a popup in the main window's coordinates.
inline POINT originOf(HWND window) {
    POINT origin{};
    ClientToScreen(window, &origin);
    ScreenToClient(g_hwnd, &origin);
    return origin;
}

// Saves the window with the popups that lie over it.
inline bool saveTestWindow(const std::string& png) {
    cairo_surface_t* all = cairo_image_surface_create(CAIRO_FORMAT_RGB24, g_W, g_H);
    cairo_t* cr = cairo_create(all);
    auto add = [cr](HWND window) {
        if (!window->surface || !window->visible) return;
        POINT origin = originOf(window);
        cairo_set_source_surface(cr, window->surface, origin.x, origin.y);
        cairo_paint(cr);
    };
    add(g_hwnd);
    for (const Overlay* popup : g_overlays) add(popup->hwnd);
    cairo_destroy(cr);
    bool saved = cairo_surface_write_to_png(all, png.c_str()) == CAIRO_STATUS_SUCCESS;
    cairo_surface_destroy(all);
    return saved;
}
