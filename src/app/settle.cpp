// What must hold after every event, as one ordered list. So neither those who change a record nor painters have to see
// to it. Each rule looks at how things are now, not at what has happened.
#include "app/roof.h"
#include "app/shell.h"
#include "base/sleep.h"
#include "messages/call/ring.h"
#include "messages/call/streamview.h"
#include "messages/composer/drafts.h"
#include "messages/composer/outbox.h"
#include "messages/composer/recorder.h"
#include "messages/view/sight.h"
#include "messages/view/strip.h"
#include "messages/view/voiceplayer.h"
#include "modals/actions.h"
#include "modals/invitelink.h"
#include "modals/requests.h"
#include "modals/stack.h"
#include "plugins/maker/inspector/typing.h"
#include "settings/settings.h"
#include "store/records.h"
#include "store/screen.h"
#include "ui/ui.h"
#include "ui/writing.h"
#include "voice/calls.h"
#include "voice/recorder.h"

// ---- what records, plays or rings: goes on only while somebody is there ----

void endWhatIsLive() {
    leaveVoice();
    closeRing();
    leaveVoiceMessage();
    voiceStop();
    settingsCovered(); // stops a microphone test
}

// After the computer has slept, ends the call and offers to join again: nobody wants to be heard in yesterday's call.
static void leaveAfterSleep() {
    const long long left = g_myVoice;
    endWhatIsLive();
    forgetStandstill();
    if (!left) return;
    confirmBox(L"You left the call", L"Your computer was asleep. Join again whenever you like.", L"Join", false, false,
               [left] {
                   if (!onlineOrToast()) return;
                   closeModal();
                   joinVoice(left, false);
               });
}

void reviewLive() {
    if (stoodStill()) leaveAfterSleep();
    if (std::exchange(g_vrec.ended, false)) leaveVoiceMessage();
    reviewCall();
    reviewRing();
}

// ---- dialogs, and whether their subject is still there ----

bool settleDialog() {
    switch (g_mo.kind) {
    case Mo::CreateChannel:
    case Mo::Moderation: return g_guilds.count(g_mo.target);
    case Mo::Settings: settleUserSettings(); return true;
    case Mo::ServerSettings: return settleServerSettings();
    case Mo::ChannelSettings: return settleChannelSettings();
    case Mo::PluginMaker: plTakeBoxes(); return true;
    default: return true;
    }
}

static void settleDialogs() {
    while (!g_moStack.empty()) { // the dialog on hold below a question is visible, too
        std::swap(g_mo, g_moStack.back());
        const bool stays = settleDialog();
        std::swap(g_mo, g_moStack.back());
        if (stays) break;
        closeHeld();
    }
    while (!settleDialog()) closeModal();
}

// ---- the list ----

// What the user sees. Only before a frame: after a packet, records that belong to it may still be missing, and while
// the window is hidden nobody would read the notices and questions.
static void settleScreen() {
    const unsigned dialog = g_mo.id;
    settleDialogs(); // first, because questions wait until no dialog is open
    if (g_scr == Scr::Main) {
        leaveEndedShare();
        warnOfMaintenance();
        decodeAwaited();
        if (g_mo.kind == Mo::None && !g_crop.open) offerStranded();
        if (std::exchange(g_inviteDue, false)) tryPendingInvite(); // it waits for such a question
    }
    if (g_mo.id != dialog) ignoreTyping();
}

void settle(bool frameFollows) {
    if (settleRequests()) repaint(); // first, because the others ask which changes are still pending
    reviewLive();
    workOutbox();
    if (frameFollows) settleScreen(); // nothing new is in sight until the frame has shown it
    else reviewSight();
}
