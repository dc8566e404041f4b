#include "app/packets/dispatcher.h"

#include <deque>
#include <set>

#include "app/shell.h"
#include "auth/forms.h"
#include "auth/screens.h"
#include "base/text.h"
#include "messages/composer/gifpanel.h"
#include "messages/composer/outbox.h"
#include "messages/composer/send.h"
#include "messages/view/pins.h"
#include "messages/view/search.h"
#include "modals/asked.h"
#include "modals/unanswered.h"
#include "net/session.h"
#include "people/presence.h"
#include "plugins/plugins.h"
#include "settings/server/answers.h"
#include "store/caches.h"
#include "store/pace.h"
#include "store/screen.h"
#include "ui/ui.h"
#include "ui/writing.h"
#include "voice/calls.h"

// True if the user has asked for the packet and done nothing else since: the next letters are for what it opens. Nobody
// waits for records after a lost connection.
static bool isExpected(const Pkt& p) {
    const bool again = p.type == "ready" && g_scr == Scr::Main;
    return !again && !request().type.empty() && !hasGoneOn();
}

static void handle(Pkt& p) {
    if (isNameless(p)) joinMayBeRefused();
    const Answering answering(p, isTextUnanswered());
    if (senderSignedOut()) return;
    KeyTarget before = keyTarget();
    const bool expected = isExpected(p), editsLast = g_editsLast;
    if (p.type == "ok" || p.type == "error") {
        if (p.g("ctx") == "presence") followStatus();
        onReply(p);
    } else if (p.type.starts_with("pl_")) {
        plOnPacket(p);
    } else {
        // The busiest families first. What none of them knows is ignored.
        (void)(onMessagePacket(p) || onRecordPacket(p) || onVoicePacket(p) || onCachePacket(p) || onNoticePacket(p) ||
               onAccountPacket(p));
    }
    settleWishes(p);
    settle();
    const bool waited = editsLast && !g_editsLast;                    // for the last message, to edit it
    if (!before.dialog && before.thing < 0) before.thing = g_editing; // the edited text was posted, and got an id
    if (keyTarget() == before) return;
    if (expected || waited) heedTyping();
    else ignoreTyping();
}

// True if the packet names a new server or channel whose record has not arrived yet.
static bool isEarly(const Pkt& p) {
    static const std::set<std::string> places = {"guild_create", "guild_join", "channel_create", "dm_open"};
    const long long gid = toI(p.g("gid")), cid = toI(p.g("cid"));
    return p.type == "ok" && places.contains(p.g("ctx")) &&
           ((gid && !g_guilds.count(gid)) || (cid && !g_channels.count(cid)));
}

// True if the packet would open a dialog over the text that the user is writing, or remove the composer. Then it waits.
static bool interrupts(const Pkt& p) {
    static const std::set<std::string> types = {"kicked", "mod_notice", "update"};
    return mayBeWriting() && g_me.id && (types.count(p.type) || p.g("ctx") == "update" || refuses(p, "dm_request"));
}

static std::deque<std::pair<unsigned, Pkt>> g_early; // packets that have to wait, with the ticks of their arrival

bool removalNoticeWaits() {
    return std::ranges::any_of(g_early, [](const auto& early) { return early.second.type == "kicked"; });
}

// Handles the packets that need not wait any longer.
static void handleEarly() {
    if (!g_me.id) g_early.clear(); // the user has signed out since
    constexpr unsigned LONGEST_MS = 2000;
    for (size_t i = 0; i < g_early.size();) {
        auto& [at, answer] = g_early[i];
        if (interrupts(answer) || (isEarly(answer) && GetTickCount() - at < LONGEST_MS)) {
            i++;
            continue;
        }
        Pkt p = std::move(answer);
        g_early.erase(g_early.begin() + long(i));
        handle(p);
    }
}

void onPacket(Pkt& p) {
    if (isEarly(p) || interrupts(p)) {
        if (refuses(p, "dm_request")) p.s("ctx", "dm_request"); // later, it might seem to refuse another request
        g_early.emplace_back(GetTickCount(), p);
        return;
    }
    handle(p);
    handleEarly();
}

// ---- after a lost connection ----

void stopWaiting() {
    // Answers are forgotten with their requests. Notices go on waiting until the user has stopped typing.
    std::erase_if(g_early, [](const auto& early) { return early.second.type == "ok"; });
    if (g_busy) g_formErr = ANSWER_LOST;
    g_recordsOutdated = true;
    dialogsLostConnection();
    plStopWaiting();
    forgetRequests(); // last, because the functions above ask which requests still wait
}

void stopWaitingInVain() {
    handleEarly();
    if (!markLateRequests()) return;
    if (g_busy.inVain()) refuseForm(NEVER_ANSWERED);
    if (g_scr == Scr::Loading && !g_me.id) goScreen(Scr::SignIn); // the token is kept: a late answer still signs in
    dialogsWaitInVain();
    plWaitInVain();
    repaint();
}

static void resumeDownloads() {
    for (const auto& [fid, dl] : g_dl) // complete ones are still being decoded or written
        if (dl.state == DL_LOADING && (!dl.size || dl.received < dl.size)) askForChunk(fid, dl.received);
}

void resumePanels() {
    if (g_pinsCid > 0 && !g_pinsLoaded) g_net.send(Pkt("pins_get").s("cid", g_pinsCid));
    if (g_searchCid > 0 && !g_searchLoaded) g_net.send(Pkt("msg_search").s("cid", g_searchCid).s("q", g_searchQ));
    if (g_gifLoading) g_net.send(Pkt{"gif_search", {}}.s("q", g_gifQuery));
}

void resumeRequests() {
    resumeDownloads();
    resumePanels();
    reloadServerList();
    for (auto& [code, invite] : g_invites)
        if (invite.state == 1) invite.state = 0; // not answered: its card asks again in its next frame
    g_profilesAsked.clear();
    dialogsGotRecords();
    plResume();

    const size_t pictures = g_small.size();
    resumeSmallUploads();
    if (g_small.size() < pictures)
        toast(L"Your picture wasn't uploaded", L"The connection was lost twice during the upload. Try another one.",
              AMBER, Ic::Upload, 9000);
    g_uploadPace = {}; // the new connection may be faster or slower
}
