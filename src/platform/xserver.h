// What display.cpp and front.cpp ask and tell the X server about windows. UI thread only.
#pragma once
#include <X11/Xlib.h>

#include "platform/internal.h"

struct QvX11 { // a top-level window as the X server knows it; null and 0 if there is none
    Display* display = nullptr;
    Window window = 0;
};
QvX11 qv_onX11(QvWnd* w);
void qv_shapeInput(QvWnd* w); // lets the mouse through a top-level window that has WS_EX_TRANSPARENT
std::vector<unsigned long> qv_numbersOf(Display* display, Window w, const char* property); // empty if it has none
void qv_tellWindowManager(Display* display, Window about, const char* what, std::initializer_list<long> details);
