// Decides what gets through to the user, and how. The notices in the corner of the screen are in desktoasts.cpp.
#include "messages/notices.h"

#include "app/roof.h"
#include "base/text.h"
#include "messages/composer/drafts.h"
#include "messages/navigation.h"
#include "messages/view/jumps.h"
#include "messages/view/list.h"
#include "messages/view/sight.h"
#include "modals/stack.h"
#include "net/session.h"
#include "platform/keyboard.h"
#include "store/caches.h"
#include "store/messages.h"
#include "store/pages.h"
#include "store/permissions.h"
#include "store/plain.h"
#include "store/prefs.h"
#include "store/records.h"
#include "store/screen.h"
#include "store/unread.h"
#include "ui/ui.h"
#include "ui/writing.h"
#include "voice/audio.h"
#include "voice/calls.h"
#include "voice/share.h"

bool silenced(int gameBit) {
    return qv::wantsQuiet() || (g_prefs.game ? g_prefs.gmmask & gameBit : g_me.status == "dnd");
}

static void playSound() {
    if (!g_prefs.sounds || !(g_prefs.sfx & 1 << CHIMES_MESSAGES) || (g_prefs.game && g_prefs.gmmask & GAME_SOUNDS))
        return;
    g_audio.startPlayback();
    g_audio.chime(CHIME_MESSAGE, false);
    if (!g_ringCid && !g_myVoice) g_audio.stopWhenIdle = true; // a call keeps playback running
}

void flashWindow() {
    if (!g_prefs.flash || (g_prefs.game && g_prefs.gmmask & GAME_FLASH) || appActive()) return;
    FLASHWINFO info{sizeof info, g_hwnd, FLASHW_TRAY | FLASHW_TIMERNOFG, 3, 0};
    FlashWindowEx(&info);
}

static std::map<long long, long long> g_flashes; // channel -> message for which the window flashes

// While a call rings, the window goes on flashing for that.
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
        if (msg.kind || channel.req == 1) return false; // calls ring instead; message requests are silent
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

static bool silencedIn(long long cid) { return silenced(channelOf(cid).kind == CH_DM ? GAME_DIRECT : GAME_SERVERS); }

static void showNotice(const Msg& msg, long long cid, int others) {
    if (!g_prefs.notify) return;
    const Channel& channel = channelOf(cid);
    const bool direct = channel.kind == CH_DM;
    std::wstring context = L"Direct message";
    if (!direct) {
        context = L"#" + isolated(W(channel.name));
        if (g_guilds.count(channel.gid)) context += L"  \x2022  " + isolated(W(guildOf(channel.gid).name));
    }
    if (msg.pli) context = L"Plugin  \x2022  " + context; // its name may look like that of a person
    if (others) context += L"  \x2022  " + std::to_wstring(others) + L" more";
    // A mention above the view counts as read although the user hasn't seen it: its notice stays until it is in view.
    const auto holds = [cid, mid = msg.mid, above = !isUnread(cid, msg.mid)]() mutable {
        if (cid == g_selChan) above = mid < firstInView(cid);
        return above || isUnread(cid, mid);
    };
    deskToast(msg.pli ? W(msg.pl) : wname(msg.uid), context, shortText(msg), msg.pli ? 0 : msg.uid,
              direct ? 0 : channel.gid, cid, false, holds, msg.mid);
}

void notifyMessage(const Msg& msg, long long cid, int others) {
    if (silencedIn(cid)) return;
    playSound();
    flashWindow();
    g_flashes[cid] = msg.mid;
    showNotice(msg, cid, others);
}

void tellMentionsAbove(std::vector<Msg>& unseen, long long cid) {
    if (silencedIn(cid)) return; // told when that ends
    std::vector<Msg> mentions = std::exchange(unseen, {});
    const auto needsNone = [cid](const Msg& m) {
        return !wantsNotify(m, cid) || std::ranges::count(g_desk, m.mid, &DeskToast::mid); // its own is still shown
    };
    std::erase_if(mentions, needsNone);
    if (mentions.empty()) return;
    showNotice(*std::ranges::max_element(mentions, {}, &Msg::mid), cid, int(mentions.size()) - 1);
}

// ---- messages that were written while I was away ----

static struct {
    std::vector<long long> channels; // those that miss messages, the next one first
    long long awaited = 0;           // the channel whose page is pending
    unsigned awaitedAt = 0;          // tick
    int pages = 0;                   // number of pages that have arrived since the sign-in
    int unopenedPages = 0;           // those of channels that I have never opened
    long long newestAtStart = 0;     // newest message when the program started: no notices for older ones
    std::vector<Msg> untold;         // for the next notice
} g_missed;
static std::set<long long> g_toldAskers; // people whose friend request is open but needs no notice any more

void forgetMissed() {
    g_missed = {};
    g_toldAskers.clear();
    g_flashes.clear();
}

static bool asksToBeFriend(long long uid) { return friendOf(uid) == "incoming"; }

static void tellMissed() {
    std::vector<Msg> news = std::exchange(g_missed.untold, {});
    std::erase_if(news, [](const Msg& m) { return !isUnread(m.cid, m.mid); });
    if (news.empty()) return;
    const Msg& newest = *std::ranges::max_element(news, {}, &Msg::mid);
    notifyMessage(newest, newest.cid, int(news.size()) - 1);
}

// Channels that I have never opened come last: a server may have dozens, with long histories. Every conversation counts
// as opened, because it has begun with a message to me.
static bool wasOpened(long long cid) { return channelOf(cid).ack || channelOf(cid).kind == CH_DM; }

void reviewMissed() {
    constexpr unsigned PATIENCE_MS = 10'000; // then the page counts as refused
    constexpr int MOST_PAGES = 200, MOST_UNOPENED = 20;
    constexpr int FIRST_PAGES = 20; // enough for most conversations, which come first: time for a first notice
    if (g_net.state != NET_UP) return;
    std::vector<long long>& channels = g_missed.channels;
    std::erase_if(channels, std::not_fn(missedBefore)); // found, or read meanwhile on any device
    std::ranges::stable_partition(channels, wasOpened);
    const bool onlyUnopened = !channels.empty() && !wasOpened(channels[0]);
    if (g_missed.pages >= MOST_PAGES || (onlyUnopened && g_missed.unopenedPages >= MOST_UNOPENED))
        for (const long long cid : std::exchange(channels, {})) giveUpMissed(cid);
    if (channels.empty() || g_missed.pages == FIRST_PAGES) tellMissed();
    if (channels.empty()) return;
    // The open channel goes first.
    if (const auto open = std::ranges::find(channels, g_selChan); open != channels.end())
        std::rotate(channels.begin(), open, open + 1);
    const long long cid = channels[0];
    if (std::exchange(g_missed.awaited, cid) != cid) g_missed.awaitedAt = GetTickCount();
    const ChanState& chan = chanStateOf(cid);
    if (historyOutstanding(chan)) return;
    if (GetTickCount() - g_missed.awaitedAt > PATIENCE_MS) return sawMissed(cid);
    requestHistory(cid, chan.loaded ? missedBefore(cid) : 0); // 0: the newest page
}

bool looksForMissed(long long cid) { return std::ranges::count(g_missed.channels, cid) > 0; }

void askForMissed(bool starts) {
    if (starts)
        for (const auto& [cid, channel] : g_channels)
            g_missed.newestAtStart = std::max(g_missed.newestAtStart, channel.last);
    std::vector<long long>& channels = g_missed.channels;
    channels.clear();
    for (const auto& [cid, channel] : g_channels)
        if (missedBefore(cid) && canIn(cid, Perm::ReadHistory)) channels.push_back(cid);
    std::ranges::sort(channels, std::greater(), [](long long cid) {
        return std::tuple(!chanMuted(cid), channelOf(cid).kind == CH_DM, channelOf(cid).last);
    });
    g_missed.awaited = g_missed.pages = g_missed.unopenedPages = 0;
    reviewMissed();

    std::erase_if(g_toldAskers, std::not_fn(asksToBeFriend)); // answered on another device meanwhile
    for (const auto& [uid, state] : g_friends) {
        if (state != "incoming") continue;
        if (starts) g_toldAskers.insert(uid);
        else notifyFriendRequest(uid);
    }
}

void sawMissed(long long cid, const std::vector<Msg>& page, long long before, bool more) {
    std::vector<Msg> news = pageArrived(page, cid, before, more);
    std::vector<long long>& channels = g_missed.channels;
    if (std::ranges::count(channels, cid) == 0) return;
    for (Msg& m : news) {
        if (m.mid <= g_missed.newestAtStart || inSight(cid) || !wantsNotify(m, cid)) continue;
        m.cid = cid;
        g_missed.untold.push_back(std::move(m));
    }
    if (cid != channels[0]) return; // not the page for which reviewMissed() waits
    channels.erase(channels.begin());
    if (!page.empty()) channels.push_back(cid); // may miss more, but the other channels come first
    g_missed.awaited = 0;
    g_missed.pages++;
    g_missed.unopenedPages += !wasOpened(cid);
}

void notifyFriendRequest(long long uid) {
    if (!asksToBeFriend(uid)) {
        g_toldAskers.erase(uid);
        return;
    }
    if (!needName(uid) || !g_toldAskers.insert(uid).second || silenced(GAME_FRIENDS)) return;
    playSound();
    const auto holds = [uid] { return asksToBeFriend(uid); };
    toast(L"Friend request", isolated(wname(uid)) + L" wants to be your friend.", C.accent, Ic::UserPlus, 5000, holds);
    if (g_prefs.notify && !appActive())
        deskToast(wname(uid), L"Friend request", L"wants to be your friend", uid, 0, 0, false, holds);
}

void openChannel(long long cid, long long mid) {
    restoreWindow();
    const bool known = g_channels.count(cid); // false for the notice of a friend request, for example
    if (g_scr == Scr::Main && (!known || holdsWork())) ignoreTyping(); // the next text may be for that person
    if (!known) return;
    if (holdsWork()) {
        toast(L"Still unread", L"Save or close what's open here to see the message.", AMBER, Ic::Info, 5000);
        return;
    }
    closeOverlays(OV_ANCHORED); // also if the channel is open already: a card would get what is typed for the channel
    if (mid || cid != g_selChan) letEditsWait(cid);          // the user wants to see a message, not to resume an edit
    if (channelOf(cid).kind == CH_VOICE) openVoiceChat(cid); // only the chat, without joining the call
    else selectChannel(cid);
    jumpTo(cid, mid);
    g_streamFs = false;
    if (g_mo.kind != Mo::None) closeAllModals(); // only now, or the channel that was open before would become read
}
