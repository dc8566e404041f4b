// The start screens: what the main window shows until someone is signed in (loading, maintenance, and the card that
// holds one form). Called by the frame painter, the forms, and the packet handlers that fill the forms' state.
// UI thread.
#pragma once
#include <functional>
#include <string>

#include "modals/awaited.h"
#include "platform/platform.h"
#include "store/screen.h"
#include "ui/action.h"
#include "ui/icons.h"

// What the forms and the service's answers tell each other. goScreen clears the first three.
extern std::wstring g_formErr;
extern std::wstring g_formInfo; // shown only while g_formErr is empty
extern Awaited g_busy;          // what a form has sent; its actions do nothing meanwhile

extern std::string g_ticket;        // pending e-mail verification or second factor
extern std::string g_verifyEmail;   // where the verification code went
extern std::string g_forgotEmail;   // password reset: the address as the service confirmed it
extern unsigned char g_forgotStage; // password reset: 0 asks for the address, 1 for code and new password

extern int g_unameOk; // the typed user name: 0 not known, 1 available, 2 taken
extern std::wstring g_unameMsg;
extern bool g_regAge, g_regTos;    // the two boxes of the register form
extern bool g_mailOn;              // the service sends e-mails: passwords can be reset
extern std::string g_emailPending; // settings: the new address that waits for its code

// Draws the screen of g_scr over the whole window; never called for the main content.
void paintAuth();

// ---- the screens without a card ----

void paintLoading();
void paintMaintenance();
float authEntrance(float ms); // 0 to 1: how far the screen has moved into its place; it takes so long

// ---- what forms are made of ----

// The column in which a form draws itself downwards: every piece below moves y.
struct AuthColumn {
    int x = 0, y = 0, w = 0;

    RECT row(int height) const; // across the column, at y; the height at scale 1
};

void authTitle(AuthColumn& col, const wchar_t* title, int step);
void authLabel(AuthColumn& col, const wchar_t* text, bool optional = false);
void authText(AuthColumn& col, const std::wstring& text, COLORREF colour, int gap); // wrapped; nothing when empty
void authMessages(AuthColumn& col); // the information line or the error line
void authReveal(const RECT& r);     // scrolls a card that is taller than the window

// The tinted icon tile, the title under it and a wrapped text, as the cards that ask for a code begin.
void authHeading(AuthColumn& col, Ic badge, const wchar_t* title, const std::wstring& text);

// Returns the field's frame. `step` is the way from its top to the next piece.
RECT authField(AuthColumn& col, int slot, int height, int step, std::function<void()> onEnter,
               bool roomForIcon = false);

// The picture of the robot check and the field for its answer.
void authRobotCheck(AuthColumn& col, std::function<void()> onEnter);

// A new password with its meter and its confirmation, in `slot` and the one after it.
struct NewPassword {
    int slot;
    const wchar_t *label, *confirmLabel;
    std::string username, email; // must not occur in it
};
void authNewPassword(AuthColumn& col, const NewPassword& what, std::function<void()> onEnter);

// The form's main button: disabled while offline and while g_busy, when it reads `busy`.
void authButton(AuthColumn& col, const wchar_t* label, const wchar_t* busy, Action action);

// A text link in a 20 high box. `quiet` links are grey, the others have the accent colour.
void authLink(RECT box, const wchar_t* label, bool quiet, bool right, Action action);

void goScreen(Scr scr); // also clears the form's messages and focuses its first field
