// For a second start of the program: it talks to the running client with FindWindowW and SendMessageTimeoutW.
#pragma once
#include <string>

#include "platform/types.h"

// Class of the client's main window. A second start looks for it. Log-out and a new scale are reported to that window.
constexpr wchar_t QV_MAIN_CLASS[] = L"QuorvelWindow";

// wParam of WM_CLOSE. 0: the user closes the window, which may only hide it.
constexpr WPARAM QV_CLOSE_ENDING = 1; // the session of the desktop ends, or the user has confirmed: never asks
constexpr WPARAM QV_CLOSE_QUITS = 2;  // the user quits the program, not just its window

std::wstring qv_otherScreen(); // X display of the running client, such as ":1"; empty if it is our own
