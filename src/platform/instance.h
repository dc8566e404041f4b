// The client that already runs for this user, as a second start sees it. Called by the start of the program.
// Most of what they say goes through FindWindowW and SendMessageTimeoutW; WM_CLOSE arrives with the meaning below.
#pragma once
#include <string>

#include "platform/types.h"

// The class of the client's main window. A second start looks for it, and dropped files, the end of the session and a
// new scale are reported to it.
constexpr wchar_t QV_MAIN_CLASS[] = L"QuorvelWindow";

constexpr WPARAM QV_CLOSE_QUITS = 2; // of WM_CLOSE: the user means the program, not its window

std::wstring qv_otherScreen(); // where its window is, such as ":1"; empty when that is our own screen
