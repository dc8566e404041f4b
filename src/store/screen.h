// Which screen the main window shows.
// Everyone reads it, on the UI thread.
// Only goScreen of auth/screens.h writes it.
#pragma once

enum class Scr : int {
    Loading = 0, // signing in with the stored token
    SignIn = 1,
    Register = 2,
    TwoFactor = 3,
    Main = 4,
    VerifyEmail = 5,
    ResetPassword = 6,
    Maintenance = 7,
};
extern Scr g_scr;
extern unsigned g_scrTick; // ptick() when it came up; its entrance runs from there
