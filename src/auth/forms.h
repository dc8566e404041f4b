// The five forms of the sign-in card: each paints its content into the card's column and has one action, which its
// button and Enter in its fields share. Called by paintAuth.
// UI thread.
#pragma once
#include "auth/screens.h"
#include "net/packet.h"

void signInForm(AuthColumn& col);
void twoFactorForm(AuthColumn& col);
void registerForm(AuthColumn& col);
void verifyForm(AuthColumn& col);
void resetForm(AuthColumn& col); // both steps, by g_forgotStage

// An action checks the fields, shows the first problem in g_formErr, or sends the request and sets g_busy. Does
// nothing while g_busy: an answered robot check is spent, and a second request would bring its error onto the next
// screen.
void doRegister();

// How an action ends.
void refuseForm(const wchar_t* problem, int field = -1); // what is typed next replaces its text
void sendForm(const Pkt& request);

inline const wchar_t* const OFFLINE = L"Not connected to the server yet.";
inline const wchar_t* const NO_ANSWER = L"Type the characters from the robot check picture.";
