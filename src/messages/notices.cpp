// What gets through to the user, and how loudly. The windows in the corner of the screen are in desktoasts.cpp.
#include "messages/notices.h"

#include "app/roof.h"
#include "base/text.h"
#include "messages/view/jumps.h"
#include "messages/view/sight.h"
#include "modals/stack.h"
#include "servers/navigation.h"
#include "servers/permissions.h"
#include "servers/person.h"
#include "store/messages.h"
#include "store/plain.h"
#include "store/prefs.h"
#include "store/records.h"
#include "store/unread.h"
#include "ui/people.h"
#include "ui/ui.h"
#include "voice/audio.h"
#include "voice/calls.h"
#include "voice/ring.h"
#include "voice/share.h"

bool silenced(int gameBit) { return g_prefs.game ? g_prefs.gmmask & gameBit : g_me.status == "dnd"; }

static void playSound() {
    if (!g_prefs.sounds || !(g_prefs.sfx & 1 << CHIMES_MESSAGES) || (g_prefs.game && g_prefs.gmmask & GAME_SOUNDS))
        return;
    g_audio.startPlayback();
    g_audio.chime(CHIME_MESSAGE, false);
    if (!g_ringCid && !g_myVoice) g_audio.stopWhenIdle = true;
}

void flashWindow() {
    if (!g_prefs.flash || (g_prefs.game && g_prefs.gmmask & GAME_FLASH) || appActive()) return;
    FLASHWINFO info{sizeof info, g_hwnd, FLASHW_TRAY | FLASHW_TIMERNOFG, 3, 0};
    FlashWindowEx(&info);
}

static std::map<long long, long long> g_flashes; // for which message of each channel

void reviewFlash() {
    const auto isRead = [](const auto& flash) { return !isUnread(flash.first, flash.second); };
    if (g_ringCid || !std::erase_if(g_flashes, isRead) || !g_flashes.empty()) return;
    FLASHWINFO none{sizeof none, g_hwnd};
    FlashWindowEx(&none);
}

// ---- messages ----

// `mode`: one of NOTIFY_ALL and so on.
static bool allows(int mode, const std::set<long long>& listed, long long id) {
    return mode == NOTIFY_LISTED ? listed.count(id) > 0 : mode != NOTIFY_NONE;
}

bool wantsNotify(const Msg& msg, long long cid) {
    auto found = g_channels.find(cid);
    if (found == g_channels.end() || friendOf(msg.uid) == "blocked") return false;
    const Channel& channel = found->second;
    if (channel.kind == CH_DM) {
        if (msg.kind || channel.req == 1) return false; // a call rings; a stranger waits until he is looked for
        if (!allows(g_prefs.dmmode, g_prefs.dmpeople, msg.uid)) return false;
        return !g_prefs.mchans.count(cid);
    }
    if (!allows(g_prefs.srvmode, g_prefs.srvlist, channel.gid)) return false;
    return msg.mentionsMe || (g_prefs.srvevery && !chanMuted(cid));
}

static std::wstring shortText(const Msg& msg) {
    constexpr size_t LONGEST = 140;
    const std::wstring text = messageLine(msg.content, msg.att.size());
    return text.size() > LONGEST ? text.substr(0, LONGEST) + L"..." : text;
}

void notifyMessage(const Msg& msg, long long cid, int others) {
    const Channel& channel = channelOf(cid);
    bool direct = channel.kind == CH_DM;
    if (silenced(direct ? GAME_DIRECT : GAME_SERVERS)) return;
    playSound();
    flashWindow();
    g_flashes[cid] = msg.mid;
    if (!g_prefs.notify) return;
    std::wstring context = L"Direct message";
    if (!direct) {
        context = L"#" + isolated(W(channel.name));
        if (g_guilds.count(channel.gid)) context += L"  \x2022  " + isolated(W(guildOf(channel.gid).name));
    }
    if (msg.pli) context = L"Plugin  \x2022  " + context; // whatever its maker has called it
    if (others) context += L"  \x2022  " + std::to_wstring(others) + L" more";
    const auto news = [cid, mid = msg.mid] { return isUnread(cid, mid); };
    deskToast(msg.pli ? W(msg.pl) : wname(msg.uid), context, shortText(msg), msg.pli ? 0 : msg.uid,
              direct ? 0 : channel.gid, cid, false, news, msg.mid);
}

// ---- what came while I was away ----

static struct {
    std::vector<long long> channels; // whose newest page is to come
    long long old = 0;               // up to here it was there when I signed in, and brings no notice
    Msg newest;                      // of those that concern me
    int count = 0;
} g_missed;
static std::set<long long> g_askers; // whose friend request I know of

void forgetMissed() {
    g_missed = {};
    g_askers.clear();
    g_flashes.clear();
}

// Two at a time: what I open meanwhile comes soon.
static void askForPages() {
    for (size_t i = 0; i < 2 && i < g_missed.channels.size(); i++) requestHistory(g_missed.channels[i], 0);
}

void reviewMissed() {
    constexpr unsigned PATIENCE_MS = 10'000; // some pages never come
    const long long next = g_missed.channels.empty() ? 0 : g_missed.channels[0];
    if (next && GetTickCount() - chanStateOf(next).askedAt > PATIENCE_MS) sawMissed(next, {});
}

void askForMissed(bool starts) {
    constexpr size_t MOST = 40;
    if (!isUnread(g_missed.newest.cid, g_missed.newest.mid)) g_missed.newest = {}, g_missed.count = 0;
    if (starts)
        for (const auto& [cid, channel] : g_channels) g_missed.old = std::max(g_missed.old, channel.last);
    const auto rank = [](long long cid) { return std::pair(channelOf(cid).kind == CH_DM, channelOf(cid).last); };
    std::vector<long long>& channels = g_missed.channels = unreadChannels();
    std::erase_if(channels, [](long long cid) { return !hasMissed(cid) || !canIn(cid, Perm::ReadHistory); });
    std::ranges::sort(channels, std::greater(), rank);
    channels.resize(std::min(channels.size(), MOST));
    askForPages();

    for (const auto& [uid, state] : g_friends) {
        if (state != "incoming") continue;
        if (starts) g_askers.insert(uid);
        else notifyFriendRequest(uid);
    }
}

void sawMissed(long long cid, const std::vector<Msg>& page) {
    const std::vector<Msg> missed = heardMissed(page, cid);
    if (!std::erase(g_missed.channels, cid)) return;
    for (const Msg& m : missed) {
        if (m.mid <= g_missed.old || inSight(cid) || !wantsNotify(m, cid)) continue;
        g_missed.count++;
        if (m.mid > g_missed.newest.mid) g_missed.newest = m, g_missed.newest.cid = cid;
    }
    if (!g_missed.channels.empty()) return askForPages();
    const Msg newest = std::exchange(g_missed.newest, {});
    if (const int count = std::exchange(g_missed.count, 0)) notifyMessage(newest, newest.cid, count - 1);
}

void notifyFriendRequest(long long uid) {
    if (!needName(uid) || !g_askers.insert(uid).second || silenced(GAME_FRIENDS)) return;
    playSound();
    const auto waits = [uid] { return friendOf(uid) == "incoming"; };
    toast(L"Friend request", isolated(wname(uid)) + L" wants to be your friend.", C.accent, Ic::UserPlus, 5000, waits);
    if (g_prefs.notify && !appActive())
        deskToast(wname(uid), L"Friend request", L"wants to be your friend", uid, 0, 0, false, waits);
}

void openChannel(long long cid, long long mid) {
    restoreWindow();
    if (!g_channels.count(cid)) return;
    if (holdsWork()) {
        toast(L"Still unread", L"Save or close what is open here, then have a look.", AMBER, Ic::Info, 5000);
        return;
    }
    if (channelOf(cid).kind == CH_VOICE) openVoiceChat(cid); // to read is not to join
    else selectChannel(cid);
    jumpTo(cid, mid);
    g_streamFs = false;
    if (g_mo.kind != Mo::None) closeAllModals(); // only now: the channel that was open before is not read by that
}
