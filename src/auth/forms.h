// The five forms of the sign-in card. Each one paints its content into the card's column. It has one action, for its
// button and for Enter in its fields. Called by paintAuth. UI thread.
#pragma once
#include "auth/screens.h"
#include "net/packet.h"

void signInForm(AuthColumn& col);
void twoFactorForm(AuthColumn& col);
void registerForm(AuthColumn& col);
void verifyForm(AuthColumn& col);
void resetForm(AuthColumn& col); // for both steps, see g_forgotStage

// An action checks the fields. It shows the first problem in g_formErr, or sends the request and sets g_busy. It does
// nothing while g_busy is set: the answer to a robot check is valid only once, and the error for a second request would
// appear on the next screen.
void doRegister();

constexpr bool LINK_QUIET = true, LINK_ACCENT = false, LINK_LEFT = false, LINK_RIGHT = true; // for authLink()

// The two ways in which an action ends.
void refuseForm(const wchar_t* problem, int field = -1); // shows the problem, and selects the field's text; -1: none
void sendForm(const Pkt& request);

inline const wchar_t* const OFFLINE = L"Not connected to the server yet.";
inline const wchar_t* const NO_ANSWER = L"Type the characters from the robot check picture.";
