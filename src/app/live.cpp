// What records, plays or rings: goes on only while somebody is there.
#include "app/roof.h"
#include "app/shell.h"
#include "base/sleep.h"
#include "messages/call/ring.h"
#include "messages/composer/recorder.h"
#include "messages/view/voiceplayer.h"
#include "modals/actions.h"
#include "modals/stack.h"
#include "settings/settings.h"
#include "voice/calls.h"
#include "voice/recorder.h"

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
