#include "settings/signout.h"

#include <utility>

#include "app/roof.h"
#include "modals/dialogs.h"
#include "modals/stack.h"
#include "modals/unanswered.h"
#include "net/session.h"
#include "ui/window.h"
#include "voice/calls.h"

static bool g_asked = false; // outlives the question: cancelling it does not call the request back

static void signOutEverywhere() {
    if (g_net.state != NET_UP) {
        g_mo.msg = L"You're offline, so your other devices can't be signed out.";
        return;
    }
    g_asked = true;
    leaveVoice();
    dialogSend(Pkt("logout_all"));
    g_net.send(Pkt("ping").s("t", RECEIPT));
    expectOutcome([] { return false; }); // only a session that is still good gets records again
}

void askToSignOutEverywhere() {
    confirmBox(L"Sign out everywhere?", L"Every device, this one included, will have to sign in again.",
               L"Yes, sign out", true, false, signOutEverywhere);
}

void signOutHeard() {
    constexpr unsigned WORD_MS = 2000; // in which a refusal may follow
    if (g_asked) SetTimer(g_hwnd, TIMER_SIGN_OUT, WORD_MS, nullptr);
}

bool signedOutEverywhere() {
    if (!std::exchange(g_asked, false)) return false;
    signedOut(L"You signed out on all devices.", true);
    return true;
}

void notSignedOutEverywhere() {
    g_asked = false;
    KillTimer(g_hwnd, TIMER_SIGN_OUT); // it would answer the next time
}
