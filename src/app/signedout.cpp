// Signs out: ends and forgets everything that belongs to the account.
#include "app/packets/dispatcher.h"

#include "app/roof.h"
#include "app/unfinished.h"
#include "auth/screens.h"
#include "messages/composer/drafts.h"
#include "messages/composer/emojipanel.h"
#include "messages/composer/gifpanel.h"
#include "messages/notices.h"
#include "messages/view/list.h"
#include "messages/view/pins.h"
#include "messages/view/search.h"
#include "modals/pane.h"
#include "modals/requests.h"
#include "modals/stack.h"
#include "modals/unanswered.h"
#include "plugins/canvas/lifecycle.h"
#include "plugins/plugins.h"
#include "settings/settings.h"
#include "store/account.h"
#include "store/caches.h"
#include "store/messages.h"
#include "store/people.h"
#include "store/screen.h"
#include "store/unread.h"
#include "ui/ui.h"
#include "voice/audio.h"
#include "voice/calls.h"

void resetData() {
    g_users.clear();
    g_recordsRev++;
    peopleChanged();
    g_guilds.clear();
    g_roles.clear();
    g_channels.clear();
    g_members.clear();
    g_friends.clear();
    g_chan.clear();
    g_typing.clear();
    g_activity.clear();
    g_voice.clear();
    g_profiles.clear();
}

// Drops what waits to be sent: the next account must not send it.
static void dropUnsent() {
    g_small.clear();
    g_crop = {};
    g_searchCid = g_pinsCid = 0; // or resumePanels() would ask again
    forgetGifSearch();
    forgetOutcome();
}

// Clears everything that the user has typed, except the name, which the next sign-in needs again.
static void forgetTyped() {
    for (int slot = 0; slot < FIELD_COUNT; slot++) {
        if (plKeepsField(slot)) continue;
        if (slot != FIELD_LOGIN && slot != FIELD_TERMS && !ftext(slot).empty()) fset(slot, L"");
        SendMessageW(g_f[slot].hwnd, EM_EMPTYUNDOBUFFER, 0, 0); // otherwise Undo would bring it back
        if (g_f[slot].revealed) revealPassword(slot, false);
    }
    g_regAge = g_regTos = false;
}

void signedOut(const std::wstring& message, bool chosen) {
    if (g_myVoice) localVoiceCleanup(false); // the service has ended it already
    endWhatIsLive();
    {
        std::lock_guard lock(g_audio.m);
        g_audio.localMute.clear();
        g_audio.gains.clear();
    }
    g_desk.clear();
    g_toasts.clear();
    closeOverlays(~0); // they are about this account; the notice of plSignedOut() comes later and stays
    g_token.clear();
    forgetSignIn();
    if (chosen) dropUnfinished();
    else finishUnfinished();
    abandonRequests();
    unsentSignedOut();
    resetData();
    g_recordsOutdated = true; // even if the connection stays, the answers to sent texts don't reach this account
    forgetAllUnread();
    forgetMissed();
    dropUnsent();
    plSignedOut();
    dropDownloads();
    g_selChan = g_selGuild = 0;
    forgetList();
    closeAllModals(); // before g_me is reset: the settings restore unsaved values there
    g_me = {};
    g_myReports.clear();
    g_myNotices.clear();
    g_myRepAsked = 0;
    g_emailPending.clear();
    g_recentEmoji.clear();
    g_invites.clear(); // they may say that this account is banned
    forgetTyped();
    goScreen(Scr::SignIn);
    g_formErr = message;
    if (message.empty() || appActive()) return;
    deskToast(L"Signed out", L"", message, 0, 0, 0, false, [] { return !appActive(); });
    flashWindow();
}
