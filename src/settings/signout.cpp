#include "settings/signout.h"

#include <utility>

#include "app/roof.h"
#include "messages/composer/drafts.h"
#include "modals/pieces.h"
#include "modals/stack.h"
#include "modals/unanswered.h"
#include "net/session.h"
#include "people/gamemode.h"
#include "plugins/plugins.h"
#include "ui/window.h"
#include "voice/calls.h"

void signOut(const std::wstring& message) {
    setGameMode(false); // or others would still see its status, and me in the call
    leaveVoice();
    g_net.send(Pkt("logout")); // or the service would go on sending what this account may see
    signedOut(message, message.empty());
}

// Adds a warning if there is unfinished work: signing out deletes its copy on the disk, so the next run won't have it.
static std::wstring withLossWarning(const std::wstring& text) {
    const bool loses = !unsentRecords().empty() || plWorkAtRisk();
    return text + (loses ? L" Anything you haven't sent or saved will be lost when Quorvel closes." : L"");
}

void askToSignOut() {
    confirmBox(L"Sign out?", withLossWarning(L"You'll need your password to get back in on this device."),
               L"Yes, sign out", false, false, [] { signOut(); });
}

static bool g_requestSent = false; // closing the dialog doesn't take the request back

static void signOutEverywhere() {
    if (g_net.state != NET_UP) {
        g_mo.msg = L"You're offline, so your other devices can't be signed out.";
        return;
    }
    g_requestSent = true;
    setGameMode(false);
    leaveVoice();
    dialogSend(Pkt("logout_all"));
    g_net.send(Pkt("ping").s("t", RECEIPT));
    expectOutcome([] { return false; }); // if another connection brings my records, I am not signed out
}

void askToSignOutEverywhere() {
    confirmBox(L"Sign out everywhere?",
               withLossWarning(L"Every device, this one included, will have to sign in again."), L"Yes, sign out", true,
               false, signOutEverywhere);
}

void signOutRequestRead() {
    constexpr unsigned REFUSAL_MS = 2000; // a refusal may still arrive within this time
    if (g_requestSent) SetTimer(g_hwnd, TIMER_SIGN_OUT, REFUSAL_MS, nullptr);
}

bool signedOutEverywhere() {
    if (!std::exchange(g_requestSent, false)) return false;
    signedOut(L"You signed out on all devices.", true);
    return true;
}

void notSignedOutEverywhere() {
    g_requestSent = false;
    KillTimer(g_hwnd, TIMER_SIGN_OUT); // or it would confirm the next request
}
