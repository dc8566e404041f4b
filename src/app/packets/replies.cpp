// Answers to requests. "ctx" names the request; two tables say what its success and its refusal do. For other
// requests only the text is shown: after a success as a notice, after a refusal where the request was made.
#include "app/packets/dispatcher.h"

#include <variant>

#include "auth/captcha.h"
#include "auth/screens.h"
#include "base/text.h"
#include "messages/composer/drafts.h"
#include "messages/composer/gifpanel.h"
#include "messages/composer/send.h"
#include "messages/composer/upload.h"
#include "messages/navigation.h"
#include "messages/view/jumps.h"
#include "messages/view/menu.h"
#include "messages/view/pins.h"
#include "messages/view/search.h"
#include "modals/ad.h"
#include "modals/asked.h"
#include "modals/follow.h"
#include "modals/invitelink.h"
#include "modals/pane.h"
#include "modals/stack.h"
#include "plugins/plugins.h"
#include "servers/sidebar.h"
#include "settings/server/answers.h"
#include "settings/signout.h"
#include "store/account.h"
#include "store/caches.h"
#include "store/records.h"
#include "store/screen.h"
#include "ui/focus.h"
#include "ui/press.h"
#include "ui/ui.h"
#include "ui/writing.h"
#include "voice/calls.h"
#include "voice/share.h"

using Handler = void (*)(const Pkt& p);                               // afterwards the text is shown as usual
using TextHandler = void (*)(const Pkt& p, const std::wstring& text); // shows the text itself, or ignores it
using Effects = std::map<std::string, std::variant<TextHandler, Handler>>;

// ---- tools ----

static void doneToast(const std::wstring& text, unsigned ms) {
    if (!text.empty()) toast(text, L"", GREEN, Ic::Check, ms);
}

// Shows the text on the page that has sent the request, or as a notice if the user has left that page.
static void showInSettings(const std::wstring& text, bool bad) {
    if (!pageStillShows()) {
        if (bad) toastErr(text);
        else if (!text.empty()) doneToast(text, 2600);
        return;
    }
    bool refused = g_settingsMsgBad && !g_settingsMsg.empty();
    if (refused && !bad) return; // Save can send several requests: a later success must not hide an error
    g_settingsMsg = text;
    g_settingsMsgBad = bad;
}

// True if the field still has the text that was sent, not one typed since. Also true if the request isn't known.
static bool holdsSent(int slot, const char* key) {
    const std::string sent = request().g(key);
    return request().type.empty() || fstr(slot) == sent || trim(fstr(slot)) == sent || nameIn(slot) == sent ||
           codeIn(slot) == sent || inviteCode(fstr(slot)) == sent;
}
static void emptySent(std::initializer_list<std::pair<int, const char*>> fields) {
    for (auto [slot, key] : fields)
        if (holdsSent(slot, key)) fset(slot, L"");
}

// Marks those fields of the settings as saved that still have the text that was sent.
static void draftsSaved() {
    static const std::multimap<std::string, std::pair<int, const char*>> fields = {
        {"guild_update", {FIELD_GUILD_NAME, "name"}},     {"guild_update", {FIELD_GUILD_TEXT, "desc"}},
        {"role_update", {FIELD_ROLE_NAME, "name"}},       {"role_update", {FIELD_ROLE_TAG, "tag"}},
        {"channel_update", {FIELD_CHANNEL_NAME, "name"}}, {"channel_update", {FIELD_CHANNEL_TOPIC, "topic"}},
        {"guild_welcome", {FIELD_JOIN_TEXT, "jmsg"}},     {"guild_welcome", {FIELD_LEAVE_TEXT, "lmsg"}}};
    const auto [first, last] = fields.equal_range(request().type);
    for (auto field = first; field != last; ++field)
        if (pageStillShows() && fstr(field->second.first) == request().g(field->second.second))
            fieldSaved(field->second.first);
}

// ---- what a success does ----

static void okModeration(const Pkt&) { closeAskingDialog(Mo::Moderation); }

static void okSettings(const Pkt&, const std::wstring& text) { showInSettings(text, false); }

static void okEmail(const Pkt& p, const std::wstring& text) {
    const std::string email = p.g("email").empty() ? request().g("email") : p.g("email");
    if (email.empty()) return; // the new address has to be confirmed with a code first
    g_me.email = email;
    g_emailPending.clear();
    emptySent({{FIELD_EMAIL_CODE, "confirm"}});
    if (askedHere() && !typedSince()) clearFields({FIELD_NEW_EMAIL, FIELD_EMAIL_PASSWORD, FIELD_ACCOUNT_CODE});
    showInSettings(text, false);
}

static void okPassword(const Pkt&, const std::wstring& text) {
    emptySent({{FIELD_OLD_PASSWORD, "old"},
               {FIELD_NEW_PASSWORD, "new"},
               {FIELD_NEW_PASSWORD2, "new"},
               {FIELD_ACCOUNT_CODE, "code"}});
    showInSettings(text, false);
}

static void okProfile(const Pkt& p, const std::wstring& text) {
    Rec now = p.records.front();
    // Fields that the answer leaves out are as they were sent.
    if (!request().records.empty()) now.insert(request().records[0].begin(), request().records[0].end());
    g_me.bio = rg(now, "bio");
    g_me.pronouns = rg(now, "pronouns");
    g_me.banner = (int)toI(rg(now, "banner"));
    if (!rg(now, "display").empty()) g_me.display = tidyName(rg(now, "display"));
    if (holdsSent(FIELD_DISPLAY_NAME, "display")) fset(FIELD_DISPLAY_NAME, W(g_me.display));
    if (holdsSent(FIELD_PRONOUNS, "pronouns")) fset(FIELD_PRONOUNS, W(g_me.pronouns));
    if (holdsSent(FIELD_BIO, "bio")) fset(FIELD_BIO, W(g_me.bio));
    showInSettings(text, false);
}

// True if the user still waits for the new server or channel: open it. Otherwise a notice says that it is in the list.
static bool opensNew(Mo dialog, const std::wstring& name, const Pkt& answer) {
    const bool waits = askedHere() && !hasGoneOn();
    closeAskingDialog(dialog);
    if (!waits && answer.g("msg").empty()) doneToast(isolated(name) + L" is in your list", 3500);
    return waits;
}

static void okNewGuild(const Pkt& p) {
    const long long gid = toI(p.g("gid"));
    if (opensNew(Mo::AddServer, W(guildOf(gid).name), p)) selectGuild(gid);
}

static void okNewChannel(const Pkt& p) {
    const long long cid = toI(p.g("cid"));
    const bool shows = opensNew(Mo::CreateChannel, W(channelOf(cid).name), p);
    if (!shows) return;
    if (p.g("type") == "text") return selectChannel(cid); // which would join a voice channel
    g_collapsed.erase(channelOf(cid).parent);
    scrollToRow(SCROLL_SIDEBAR, cid);
}

// In the channel settings a success is told by a notice. Only errors stand on the page.
static void okChannel(const Pkt&, const std::wstring& text) {
    const ModalState* settings = askingDialog();
    const bool open = settings && settings->kind == Mo::ChannelSettings;
    showInSettings(open && pageStillShows() ? L"" : text, false);
    if (open && pageStillShows()) doneToast(text, 2200);
}

static void okChannelPerms(const Pkt&, const std::wstring& text) { doneToast(text, 2200); }

// The conversation's record may never come. If only one conversation waits for its id, this answer tells it.
static void okDm(const Pkt& p) {
    const long long named = toI(p.g("cid")), asked = toI(request().g("uid"));
    const auto begun = std::ranges::count_if(g_channels, [](const auto& c) { return c.first < 0; });
    if (named && !g_channels.count(named) && g_channels.count(-asked) && begun == 1) {
        g_channels[named] = g_channels[-asked];
        conversationIdTold(named);
    }
    const bool calls = request().g("call") == "1" && askedHere();
    if (!calls || g_selChan != (named ? named : conversationWith(asked))) return;
    if (!cameLate()) return joinVoice(g_selChan, true);                 // true: leaveOtherCall() has asked
    const bool again = g_selChan == g_myVoice || entersCall(g_selChan); // the user has pressed the button again
    if (!again) toastErr(L"The call didn't go through. Please try again.");
}

static void okFriend(const Pkt&) { emptySent({{FIELD_ADD_FRIEND, "username"}}); }

static void okInviteGone(const Pkt&) { reloadServerList(SERVER_PAGE_INVITES); }
static void okBanDecided(const Pkt&) { reloadServerList(SERVER_PAGE_BANS); }
static void okUndone(const Pkt&) {
    auditUndone(toI(request().g("id")));
    reloadServerList(SERVER_PAGE_AUDIT);
}

// The role's record may come later: the minus tells the page to wait for it.
static void okNewRole(const Pkt& p, const std::wstring&) {
    ModalState* settings = askingDialog();
    if (settings && pageStillShows() && !typedSince()) settings->roleSel = -toI(p.g("rid"));
}

static void okSignOut(const Pkt&, const std::wstring&) { signedOutEverywhere(); }

static void okTransfer(const Pkt&) { closeAskingDialog(Mo::Confirm); }

static void okNewPassword(const Pkt&, const std::wstring& text) {
    // The sign-in form still holds the password that did not work.
    clearFields({FIELD_FORGOT_CODE, FIELD_FORGOT_PASSWORD, FIELD_FORGOT_PASSWORD2});
    if (!typedSince()) clearFields({FIELD_LOGIN_PASSWORD});
    g_forgotStage = 0; // asks for the address
    if (askedHere()) goScreen(Scr::SignIn);
    g_formInfo = text;
}

static const Effects& successes() {
    static const Effects table = {
        {"ban", okModeration},         {"ban_appeal", okModeration},      {"kick", okModeration},
        {"member_mute", okModeration}, {"change_email", okEmail},         {"change_password", okPassword},
        {"profile", okProfile},        {"guild_update", okSettings},      {"role_update", okSettings},
        {"guild_create", okNewGuild},  {"guild_join", okNewGuild},        {"channel_create", okNewChannel},
        {"channel_update", okChannel}, {"channel_perms", okChannelPerms}, {"dm_open", okDm},
        {"friend_add", okFriend},      {"invite_delete", okInviteGone},   {"role_create", okNewRole},
        {"transfer", okTransfer},      {"pw_reset", okNewPassword},       {"unban", okBanDecided},
        {"appeal_deny", okBanDecided}, {"audit_revert", okUndone},        {"logout_all", okSignOut},
    };
    return table;
}

// ---- what a refusal does ----

// What a refusal tells only in its words. Only reasonOf() reads them.
struct Reason {
    bool signInAgain, adExpired;      // the service has fixed words for these
    bool password, newPassword, code; // a guess at what was wrong or missing
};

static Reason reasonOf(const Pkt& refusal) {
    const std::string text = refusal.g("msg"), lower = lowerAscii(text);
    const auto names = [&](const char* word) { return lower.find(word) != lower.npos; };
    const auto lacks = {"new pass", "short", "least", "character", "weak", "strong", "common"};
    const char* again = refusal.g("ctx") == "login2fa" ? "again" : "Sign in again";
    return {.signInAgain = text.find(again) != text.npos,
            .adExpired = text.find("expired") != text.npos,
            .password = names("password"),
            .newPassword = std::ranges::any_of(lacks, names) && !names("code"),
            .code = names("code")};
}

static void formError(const std::wstring& text) {
    g_busy = false;
    g_formErr = text;
    g_formInfo.clear();
    repaint();
}

// Says nothing if the user has gone on to another form.
static void noSignIn(const Pkt&, const std::wstring& text) {
    if (!onSameScreen()) return;
    requestCaptcha(); // each captcha can be answered only once
    formError(text);
}

static void noCode(const Pkt&, const std::wstring& text) {
    if (onSameScreen()) formError(text);
}

// For a code that belongs to a sign-in, whose ticket may have expired.
static void noLoginCode(const Pkt& p, const std::wstring& text) {
    if (!onSameScreen()) return;
    formError(text);
    if (!reasonOf(p).signInAgain) return;
    goScreen(Scr::SignIn);
    g_formErr = text;
}

static void noResume(const Pkt& p, const std::wstring&) { sessionEnded(W(p.g("msg"))); } // may be empty

// Maintenance refuses every request, without naming it. What is open is asked for again after the next sign-in.
static void noMaintenance(const Pkt&, const std::wstring&) {
    g_mt.phase = MAINT_ON;
    g_mt.bypass = false;
    stopWaiting();
    notSignedOutEverywhere();
    goScreen(Scr::Maintenance);
}

static void noUpdate(const Pkt&, const std::wstring&) {
    g_upd.required = true;
    if (g_mo.kind != Mo::Update) openUnasked(Mo::Update);
    g_mo.required = true;
    g_busy = false;
    repaint();
}

static void noAd(const Pkt&, const std::wstring& text) {
    g_ad.claiming = false;
    showInSettings(text, true);
    repaint();
}

// Loads the list again, because somebody else may have changed the row first.
static void noRow(const Pkt&, const std::wstring& text) {
    toastErr(text);
    reloadServerList();
}

static void noAdReward(const Pkt& p, const std::wstring& text) {
    g_ad.claiming = false;
    g_ad.msg = text;
    if (reasonOf(p).adExpired) {
        g_ad = {};
        if (g_mo.kind == Mo::Ad) tryCloseModal();
        toastErr(text);
    }
    repaint();
}

static void noGifs(const Pkt&, const std::wstring& text) {
    g_gifLoading = false;
    g_gifErr = text;
    for (Overlay* popup : g_overlays) InvalidateRect(popup->hwnd, nullptr, FALSE);
}

static void noUpload(const Pkt&, const std::wstring& text) {
    const bool small = smallUploadRefused(request().g("key"), request().g("fid"));
    if (!small && (uploadRefused(request(), text) || !request().type.empty())) return;
    if (!small) g_small.clear(); // the refusal names no upload: gives up all small ones
    toastErr(text);
}

// I may not be allowed to read what was written before. New messages are shown all the same.
static void noHistory(const Pkt&, const std::wstring& text) {
    static std::set<long long> told;
    const long long cid = toI(request().g("cid"));
    const bool sought = g_jumpMid && g_jumpCid == cid;
    historyRefused(cid);
    if (cid == g_selChan && (told.insert(cid).second || sought)) toastErr(text);
}

static void noPins(const Pkt&, const std::wstring& text) {
    g_pinsRefusal = text;
    g_pinsLoaded = true;
    invalidateCards();
}

static void noSearch(const Pkt&, const std::wstring& text) {
    g_searchRefusal = text;
    g_searchLoaded = true;
    invalidateCards();
}

// The invite's card shows the reason, unless the invite is known already.
static void noInvite(const Pkt&, const std::wstring& text) {
    InvInfo& invite = g_invites[request().g("code")];
    invite.state = 2; // answered
    invite.at = GetTickCount();
    if (invite.rec.empty()) invite.rec = {{"bad", "1"}, {"why", U(text)}};
    repaint();
}

// Cards and profiles of this person show the reason.
static void noProfile(const Pkt&, const std::wstring& text) {
    if (long long uid = toI(request().g("uid"))) g_profiles[uid].refusal = U(text);
    invalidateCards();
    repaint();
}

// After the following handlers the text is shown as usual. They end or take back what was waiting for a success.

static void stopShare(const Pkt&) { stopStream(); }

static void stopWatch(const Pkt&) {
    const bool meant = request().type.empty() || toI(request().g("uid")) == g_watching;
    if (meant) g_watching = 0;
}

// A voice channel is selected before the service lets me in, so the selection goes back. But its chat may stay open.
static void notInVoice(const Pkt&) {
    const Channel& chosen = channelOf(g_selChan);
    if (joinRefused() != g_selChan || chosen.kind != CH_VOICE || g_selChan == g_voiceChat) return;
    if (!g_myVoice || channelOf(g_myVoice).gid != chosen.gid) return selectChannel(usualChannel(chosen.gid));
    g_selChan = g_myVoice;
    composerFollows();
}

static void noDm(const Pkt&) {
    const long long cid = -toI(request().g("uid")); // as long as the conversation has no id of its own
    if (!g_channels.count(cid)) return;
    g_chan[cid] = {.loaded = true, .refused = true};
    sawNoPage(cid);
}

static void notAccepted(const Pkt&) {
    const auto found = g_channels.find(toI(request().g("cid")));
    if (found != g_channels.end() && request().g("accept") == "1") found->second.req = 1; // ask again
}
static void noPin(const Pkt&) { pinRefused(); }
static void noSignOut(const Pkt&) { notSignedOutEverywhere(); }

static const Effects& refusals() {
    static const Effects table = {
        {"pw_reset_begin", noCode},    {"resend_code", noCode},    {"logout_all", noSignOut},
        {"verify_email", noLoginCode}, {"resume", noResume},       {"login2fa", noLoginCode},
        {"login", noSignIn},           {"register", noSignIn},     {"pw_reset", noCode},
        {"invite_info", noInvite},     {"pins_get", noPins},       {"msg_search", noSearch},
        {"history", noHistory},        {"profile_get", noProfile}, {"gif_search", noGifs},
        {"ad_finish", noAdReward},     {"ad_start", noAd},         {"appeal_deny", noRow},
        {"audit_revert", noRow},       {"unban", noRow},           {"invite_delete", noRow},
        {"stream_watch", stopWatch},   {"voice_join", notInVoice}, {"stream_start", stopShare},
        {"dm_request", notAccepted},   {"dm_open", noDm},          {"pin", noPin},
        {"upload", noUpload},          {"upload_begin", noUpload}, {"upload_chunk", noUpload},
        {"maint", noMaintenance},      {"update", noUpdate},
    };
    return table;
}

// ---- routing ----

// True if the handler has decided about the text.
static bool run(const Effects& effects, const Pkt& p, const std::wstring& text) {
    const auto effect = effects.find(p.g("ctx"));
    if (effect == effects.end()) return false;
    if (const TextHandler* shows = std::get_if<TextHandler>(&effect->second)) {
        (*shows)(p, text);
        return true;
    }
    std::get<Handler>(effect->second)(p);
    return false;
}

static void onOk(const Pkt& p, const std::wstring& text) {
    draftsSaved();
    const bool shown = run(successes(), p, text);
    if (text.empty()) runWhenDone();
    else if (!shown) doneToast(text, 2600);
    repaint();
}

static void onError(const Pkt& p, const std::wstring& text) {
    if (run(refusals(), p, text)) return;
    ModalState* dialog = askingDialog();
    // Two-factor authentication may have been switched on elsewhere: from now on the dialog asks for a code.
    if (dialog && !request().records.empty() && request().records[0].count("code")) dialog->needCode = true;
    if (!dialog || !pageStillShows()) {
        toastErr(text);
    } else if (dialog->kind == Mo::Settings || dialog->kind == Mo::ServerSettings) {
        showInSettings(text, true);
    } else {
        dialog->msg = text;
    }
    invalidateCards();
    repaint();
}

// Selects the text that was refused, so that typing replaces it: in a password field the old one can't be seen. The
// reason may name the password, a code, or what a new password lacks. Otherwise the first field that was sent counts.
static void selectRefused(const Reason& reason) {
    static const std::pair<int, const char*> fields[] = {
        {FIELD_CAPTCHA, "cap"},        {FIELD_LOGIN_PASSWORD, "password"}, {FIELD_REG_PASSWORD, "password"},
        {FIELD_AD_CAPTCHA, "cap"},     {FIELD_LOGIN_CODE, "code"},         {FIELD_VERIFY_CODE, "code"},
        {FIELD_FORGOT_CODE, "code"},   {FIELD_FORGOT_PASSWORD, "new"},     {FIELD_FORGOT_EMAIL, "email"},
        {FIELD_ACCOUNT_CODE, "code"},  {FIELD_NEW_EMAIL, "email"},         {FIELD_EMAIL_PASSWORD, "password"},
        {FIELD_EMAIL_CODE, "confirm"}, {FIELD_OLD_PASSWORD, "old"},        {FIELD_ADD_FRIEND, "username"},
        {FIELD_DIALOG, "code"},        {FIELD_DIALOG_CODE, "code"},        {FIELD_DIALOG_PASSWORD, "password"},
        {FIELD_NEW_PASSWORD, "new"},
    };
    int refused = -1;
    for (auto [slot, key] : fields) {
        if (!g_f[slot].shown || request().g(key).empty() || !holdsSent(slot, key)) continue;
        const bool isBetter = refused < 0 || (reason.password && !g_f[refused].password) ||
                              (reason.newPassword && slot == FIELD_NEW_PASSWORD);
        if (isBetter) refused = slot;
    }
    if (refused < 0 || !askedHere() || hasGoneOn()) return;
    const bool lacksCode =
        reason.code && !reason.password && request().records[0].count("code") && request().g("code").empty();
    if (lacksCode) refused = g_mo.kind == Mo::Settings ? FIELD_ACCOUNT_CODE : FIELD_DIALOG_CODE; // may show only now
    tabInto(refused);
}

void onReply(Pkt& p) {
    std::string ctx = p.g("ctx");
    std::wstring text = W(p.g("msg"));
    bool ok = p.type == "ok";
    if (!ok && text.empty()) text = L"Quorvel refused this without giving a reason.";
    if (sawAnswer(ctx, ok, request())) return; // before plOnResult(), which handles answers to commands
    if (!ok) {
        if (awaitedByUser() && !hasGoneOn()) clickOnce(); // the second press of a double click would clear the reason
        selectRefused(reasonOf(p));
    }
    if (plOnResult(ctx, ok, text)) return;
    if (ok) onOk(p, text);
    else onError(p, text);
}
