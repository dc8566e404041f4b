#include "settings/signout.h"

#include <utility>

#include "app/roof.h"
#include "messages/composer/drafts.h"
#include "modals/dialogs.h"
#include "modals/stack.h"
#include "modals/unanswered.h"
#include "net/session.h"
#include "plugins/plugins.h"
#include "settings/gamemode.h"
#include "ui/window.h"
#include "voice/calls.h"

void signOut(const std::wstring& message) {
    setGameMode(false); // or others would still see its status, and me in the call
    leaveVoice();
    g_net.send(Pkt("logout")); // or the service would go on sending what this account may see
    signedOut(message, message.empty());
}

// Adds a warning if there is unfinished work, because signing out deletes it.
static std::wstring withLosses(const std::wstring& text) {
    const bool loses = !unsentRecords().empty() || plWorkAtRisk();
    return text + (loses ? L" What you haven't sent or saved yet is gone once Quorvel closes." : L"");
}

void askToSignOut() {
    confirmBox(L"Sign out?", withLosses(L"You'll need your password to get back in on this device."), L"Yes, sign out",
               false, false, [] { signOut(); });
}

static bool g_asked = false; // the request was sent; closing the dialog doesn't take it back

static void signOutEverywhere() {
    if (g_net.state != NET_UP) {
        g_mo.msg = L"You're offline, so your other devices can't be signed out.";
        return;
    }
    g_asked = true;
    setGameMode(false);
    leaveVoice();
    dialogSend(Pkt("logout_all"));
    g_net.send(Pkt("ping").s("t", RECEIPT));
    expectOutcome([] { return false; }); // if records arrive again, my session still works
}

void askToSignOutEverywhere() {
    confirmBox(L"Sign out everywhere?", withLosses(L"Every device, this one included, will have to sign in again."),
               L"Yes, sign out", true, false, signOutEverywhere);
}

void signOutHeard() {
    constexpr unsigned WORD_MS = 2000; // time for a refusal
    if (g_asked) SetTimer(g_hwnd, TIMER_SIGN_OUT, WORD_MS, nullptr);
}

bool signedOutEverywhere() {
    if (!std::exchange(g_asked, false)) return false;
    signedOut(L"You signed out on all devices.", true);
    return true;
}

void notSignedOutEverywhere() {
    g_asked = false;
    KillTimer(g_hwnd, TIMER_SIGN_OUT); // or it would confirm the next request
}
