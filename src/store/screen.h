// What the main window shows: the screen, and the open server and channel. Read by everybody, on the UI thread.
// To change them, call goScreen (auth/screens.h) or messages/navigation.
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
extern unsigned g_scrTick; // ptick() when the screen was opened; its animations start then

extern long long g_selGuild; // 0: the home view
extern long long g_selChan;  // 0: none
