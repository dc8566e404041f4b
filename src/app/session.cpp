// The session's token on disk, and what a sign-out forgets.
#include "app/session.h"

#include "app/actions.h"
#include "app/modal.h"
#include "app/notices.h"
#include "app/screen.h"
#include "app/text.h"
#include "auth/screens.h"
#include "messages/composer/kept.h"
#include "messages/composer/pending.h"
#include "messages/composer/recorder.h"
#include "messages/composer/send.h"
#include "messages/composer/upload.h"
#include "messages/view/voiceplayer.h"
#include "net/account.h"
#include "net/caches.h"
#include "net/messages.h"
#include "servers/actions.h"
#include "servers/navigation.h"
#include "servers/presence.h"
#include "settings/settings.h"
#include "ui/ui.h"
#include "voice/calls.h"

// ---- protected files ----

std::string loadSecret(const std::wstring& name) {
    std::string blob;
    if (!readFile(appDir() + L"\\" + name, blob) || blob.empty()) return "";
    DATA_BLOB in{(DWORD)blob.size(), (BYTE*)blob.data()}, out;
    if (!CryptUnprotectData(&in, nullptr, nullptr, nullptr, nullptr, CRYPTPROTECT_UI_FORBIDDEN, &out)) return "";
    std::string secret((const char*)out.pbData, out.cbData);
    explicit_bzero(out.pbData, out.cbData);
    LocalFree(out.pbData);
    return secret;
}

bool saveSecret(const std::wstring& name, const std::string& data) {
    std::wstring path = appDir() + L"\\" + name;
    if (data.empty()) return DeleteFileW(path.c_str());
    DATA_BLOB in{(DWORD)data.size(), (BYTE*)data.data()}, out;
    if (!CryptProtectData(&in, L"Quorvel", nullptr, nullptr, nullptr, CRYPTPROTECT_UI_FORBIDDEN, &out)) return false;
    bool saved = writeFile(path, std::string((const char*)out.pbData, out.cbData));
    LocalFree(out.pbData);
    return saved;
}

// ---- signing out ----

void resetData() {
    g_users.clear();
    g_recordsRev++;
    g_guilds.clear();
    g_roles.clear();
    g_channels.clear();
    g_members.clear();
    g_friends.clear();
    g_chan.clear();
    g_unread.clear();
    g_mentions.clear();
    g_typing.clear();
    g_activity.clear();
    g_voice.clear();
    g_profiles.clear();
}

// What waits to be sent: the next account must not send it.
static void dropUnsent() {
    if (g_vrecActive) finishVoiceMessage(false);
    if (g_up.file) fclose(g_up.file);
    g_up = {};
    g_small.clear();
    g_pending.clear();
    g_pendingDm.clear();
    g_editing = g_replyTo = 0;
    g_crop = {};
    forgetKept();
    forgetKeptStatus();
}

void signedOut(const std::wstring& message) {
    if (g_myVoice) localVoiceCleanup(false);
    voiceStop();
    closeRing();
    g_token.clear();
    dropStoredToken();
    resetData();
    dropUnsent();
    g_me = {};
    g_autoIdled = false;
    g_selChan = g_selGuild = 0;
    g_myReports.clear();
    g_myNotices.clear();
    g_myRepAsked = 0;
    g_emailPending.clear();
    g_moStack.clear(); // a dialog on hold would come back over the sign-in screen
    closeModal();
    closeOverlays(OV_ANCHORED);
    clearFields({FIELD_LOGIN_PASSWORD, FIELD_COMPOSER});
    if (g_hwnd) SetWindowTextW(g_hwnd, L"Quorvel"); // without my name
    goScreen(Scr::SignIn);
    g_formErr = message;
}
