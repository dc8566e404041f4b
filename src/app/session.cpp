// The session's token and its end, and the screens before and after a sign-in.
#include "app/session.h"

#include "app/actions.h"
#include "app/modal.h"
#include "app/notices.h"
#include "app/screen.h"
#include "app/text.h"
#include "auth/captcha.h"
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
#include "net/session.h"
#include "servers/actions.h"
#include "servers/navigation.h"
#include "servers/presence.h"
#include "settings/settings.h"
#include "ui/ui.h"
#include "voice/audio.h"
#include "voice/calls.h"
#include "voice/share.h"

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

// ---- leaving voice ----

void leaveVoice() {
    if (!g_myVoice) return;
    g_net.send(Pkt{"voice_leave", {}});
    g_voice.erase(g_me.id);
    localVoiceCleanup(true);
}

void localVoiceCleanup(bool chime) {
    if (g_streaming) g_caster.stop();
    g_streaming = g_stageFull = false;
    g_myVoice = g_watching = 0;
    g_viewers = 0;
    g_audio.stopCapture();
    g_udpv.stop();
    if (chime) {
        g_audio.chime(CHIME_LEFT, false);
        g_audio.stopWhenIdle = true; // after the sound
    } else {
        g_audio.stopPlayback();
    }
    g_audio.clearSpeakers();
    dropStreams();
    g_selfPreview.reset();
    repaint();
}

// ---- screens ----

static int firstField(Scr scr) {
    switch (scr) {
    case Scr::SignIn: return FIELD_LOGIN;
    case Scr::Register: return FIELD_REG_EMAIL;
    case Scr::TwoFactor: return FIELD_LOGIN_CODE;
    case Scr::VerifyEmail: return FIELD_VERIFY_CODE;
    case Scr::ResetPassword: return FIELD_FORGOT_EMAIL + g_forgotStage;
    default: return -1;
    }
}

void goScreen(Scr scr) {
    if (scr != g_scr) {
        g_scr = scr;
        g_scrTick = ptick();
        g_formErr.clear();
        g_formInfo.clear();
        g_busy = false;
        g_scroll[SCROLL_START] = g_scrollTo[SCROLL_START] = 0;
        startAnim();
        if (scr == Scr::SignIn || scr == Scr::Register) requestCaptcha();
    }
    g_focusField = firstField(scr);
    repaint();
}
