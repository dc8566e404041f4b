// The start screens, which the main window shows until the user is signed in: loading, maintenance, and a card with a
// form. Called by the frame painter, the forms, and the packet handlers that fill in the forms' state. UI thread.
#pragma once
#include <functional>
#include <string>

#include "modals/awaited.h"
#include "platform/platform.h"
#include "store/screen.h"
#include "ui/action.h"
#include "ui/icons.h"

// State shared by the forms and the handlers of the service's answers. goScreen clears the first three.
extern std::wstring g_formErr;
extern std::wstring g_formInfo; // shown only while g_formErr is empty
extern Awaited g_busy;          // the request that a form has sent; until its answer, forms send no other

extern std::string g_ticket;        // from the service: identifies the pending email verification or two-factor sign-in
extern std::string g_verifyEmail;   // address to which the verification code was sent
extern std::string g_forgotEmail;   // password reset: the address, as confirmed by the service
extern unsigned char g_forgotStage; // password reset: 0 asks for the address, 1 for the code and a new password

extern int g_unameOk;           // is the typed user name free? 0 not known, 1 free, 2 taken
extern std::wstring g_unameMsg; // the service's answer to that
extern bool g_regAge, g_regTos; // the two checkboxes of the register form
extern bool g_mailOn;           // the service can send emails, so passwords can be reset

// Paints the start screen g_scr over the whole window. Not called for Scr::Main.
void paintAuth();

// ---- the screens without a card ----

void paintLoading();
void paintMaintenance();
float authEntrance(float ms); // progress of the opening animation from 0 to 1; `ms` is its duration

// ---- parts of forms ----

// The column in which a form is drawn from top to bottom: every function below moves `y` down.
struct AuthColumn {
    int x = 0, y = 0, w = 0;

    RECT row(int height) const; // the full width from `y` on. All heights and steps below are at scale 1
};

void authTitle(AuthColumn& col, const wchar_t* title, int step);
void authLabel(AuthColumn& col, const wchar_t* text, bool optional = false);
void authText(AuthColumn& col, const std::wstring& text, COLORREF colour, int gap); // wrapped; nothing if empty
void authMessages(AuthColumn& col);                                                 // shows g_formErr or g_formInfo
void authReveal(const RECT& r); // scrolls until `r` is visible, if the card is higher than the window

// The head of cards that ask for a code: an icon, the title below it, and a text.
void authHeading(AuthColumn& col, Ic badge, const wchar_t* title, const std::wstring& text);

// Returns the field's frame. `step` is the distance from its top to the next part.
RECT authField(AuthColumn& col, int slot, int height, int step, std::function<void()> onEnter,
               bool roomForIcon = false);

// The picture of the robot check, and the field for the answer.
void authRobotCheck(AuthColumn& col, std::function<void()> onEnter);

// Fields for a new password and its confirmation, with a strength meter. Uses the fields `slot` and `slot` + 1.
struct NewPassword {
    int slot;
    const wchar_t *label, *confirmLabel;
    std::string username, email; // must not occur in the password
};
void authNewPassword(AuthColumn& col, const NewPassword& what, std::function<void()> onEnter);

// The form's main button. Disabled while offline and while g_busy is set; then its text is `busy`.
void authButton(AuthColumn& col, const wchar_t* label, const wchar_t* busy, Action action);

// A text link in a box 20 high. `quiet` links are grey, others have the accent colour.
void authLink(RECT box, const wchar_t* label, bool quiet, bool right, Action action);

void goScreen(Scr scr); // also clears the form's messages, and moves the keyboard to its first field
