// Applies the service's records to the store, and updates the screens that show them.
#include "app/packets/dispatcher.h"
#include "base/text.h"
#include "messages/call/ring.h"
#include "messages/composer/drafts.h"
#include "messages/navigation.h"
#include "messages/notices.h"
#include "messages/view/jumps.h"
#include "messages/view/voiceplayer.h"
#include "modals/stack.h"
#include "people/presence.h"
#include "settings/settings.h"
#include "store/messages.h"
#include "store/people.h"
#include "store/records.h"
#include "store/screen.h"
#include "store/unread.h"
#include "ui/overlay.h"
#include "ui/theme.h"
#include "ui/toasts.h"
#include "voice/audio.h"
#include "voice/calls.h"
#include "voice/share.h"

// ---- fields ----

static long long num(const Rec& rec, const char* key) { return toI(rg(rec, key)); }
static bool flag(const Rec& rec, const char* key) { return rg(rec, key) == "1"; }

static int channelKind(const std::string& type) {
    return type == "dm" ? CH_DM : type == "voice" ? CH_VOICE : type == "category" ? CH_CATEGORY : CH_TEXT;
}

// "role:allow:deny;role:allow:deny"; an item that lacks a colon is left out.
static std::map<long long, std::pair<long long, long long>> overrides(const std::string& text) {
    std::map<long long, std::pair<long long, long long>> result;
    for (const std::string& item : splitOn(text, ';')) {
        size_t allow = item.find(':');
        size_t deny = allow == std::string::npos ? allow : item.find(':', allow + 1);
        if (deny == std::string::npos) continue;
        result[toI(item.substr(0, allow))] = {toI(item.substr(allow + 1, deny - allow - 1)),
                                              toI(item.substr(deny + 1))};
    }
    return result;
}

// ---- one record of each kind ----

void forgetChannel(long long cid) {
    g_channels.erase(cid);
    for (const Msg& m : chanStateOf(cid).msgs) voiceGone(m.att);
    g_chan.erase(cid);
    forgetUnread(cid);
    std::erase_if(g_voice, [cid](const auto& person) { return person.second.cid == cid; }); // no record removes them
}

// Forgets their messages, too: the service no longer sends new ones, so the lists would have gaps.
static void forgetChannelsOf(long long gid) {
    for (auto it = g_channels.begin(); it != g_channels.end();) {
        const auto here = it++;
        if (here->second.gid == gid && here->second.kind != CH_DM) forgetChannel(here->first);
    }
}

static void applyGuild(const Rec& rec) {
    long long gid = num(rec, "gid");
    Guild& g = g_guilds[gid];
    g.name = tidyName(rg(rec, "name"));
    g.owner = num(rec, "owner");
    g.desc = rg(rec, "desc");
    g.icon = rg(rec, "icon");
    g.badge = (int)num(rec, "badge");
    g.def = flag(rec, "def");
    g.ar = rg(rec, "ar");
    g.jon = flag(rec, "jon");
    g.jcid = num(rec, "jcid");
    g.jmsg = rg(rec, "jmsg");
    g.lon = flag(rec, "lon");
    g.lcid = num(rec, "lcid");
    g.lmsg = rg(rec, "lmsg");
    g.created = num(rec, "created");
    g.boosted = flag(rec, "boosted");
    g.boosts = (int)num(rec, "boosts");
    g.crown = rg(rec, "crown") != "0"; // shown if the record leaves it out
    g.locked = flag(rec, "locked");
    g.breason = rg(rec, "breason");
    g.bby = rg(rec, "bby");
    g.bexp = num(rec, "bexp");
    g.bts = num(rec, "bts");
    g.appeal = (int)num(rec, "appeal");
    g.appealtxt = rg(rec, "appealtxt");
    if (!g.locked) return;
    forgetChannelsOf(gid);
    g_members.erase(gid);
    peopleChanged();
}

void conversationIdTold(long long cid) {
    if (!conversationGotId(cid)) return;
    g_channels[cid].req = 0; // the user has begun it, so there is no request to accept
    if (cid == g_selChan) loadNewest(cid);
    resumePanels(); // pins and search had to wait for the id
}

static void applyChannel(const Rec& rec) {
    long long cid = num(rec, "cid");
    Channel& c = g_channels[cid];
    c.gid = num(rec, "gid");
    c.name = tidyName(rg(rec, "name"));
    c.kind = channelKind(rg(rec, "type"));
    c.peer = num(rec, "peer");
    c.topic = rg(rec, "topic");
    c.slow = (int)num(rec, "slow");
    c.limit = (int)num(rec, "limit");
    c.parent = num(rec, "parent");
    c.pos = num(rec, "pos");
    c.priv = flag(rec, "priv");
    c.roles = csvToIds(rg(rec, "roles"));
    c.ro = flag(rec, "ro");
    c.perms = num(rec, "perms");
    // A record that tells of another change, such as a new name, may leave these out.
    if (rec.count("last")) c.last = num(rec, "last");
    if (rec.count("ack")) c.ack = num(rec, "ack");
    c.req = (int)num(rec, "req");
    c.preq = (int)num(rec, "preq");
    c.hidden = flag(rec, "hidden") && c.last <= c.ack; // otherwise there is a new message since I closed it
    c.ovr = overrides(rg(rec, "ovr"));
    channelRecordArrived(cid);
    if (c.peer) conversationIdTold(cid);
}

// While the profile page edits the banner colour in g_me, its dialog keeps the one that the service has.
static void applyMyBanner(int colour) {
    for (ModalState* dialog : openDialogs()) {
        int& saved = dialog->savedBannerColor;
        if (saved == -2) continue; // this dialog doesn't edit the colour
        if (g_me.bcol == saved) g_me.bcol = colour;
        saved = colour;
        return;
    }
    g_me.bcol = colour;
}

static void applyMe(const Rec& rec, const User& u) {
    g_me.display = u.display;
    followStatus();
    g_me.avatar = u.avatar;
    g_me.bimg = u.bimg;
    applyMyBanner(u.bcol);
    if (!rec.count("earned")) return; // the short record that everyone gets
    g_me.earned = num(rec, "earned");
    g_me.badgesHidden = num(rec, "bh");
    g_me.plusUntil = num(rec, "plus");
    g_me.boostGuild = num(rec, "boost");
    g_me.adProgress = (int)num(rec, "adp");
    g_me.adNext = num(rec, "adw");
    if (rec.count("dmp")) {
        g_me.dmPolicy = (int)num(rec, "dmp");
        std::vector<long long> allowed = csvToIds(rg(rec, "dmallow"));
        g_me.dmAllow = {allowed.begin(), allowed.end()};
    }
    g_me.founder = flag(rec, "founder");
}

static void applyUser(const Rec& rec) {
    long long uid = num(rec, "uid");
    const auto [known, isNew] = g_users.try_emplace(uid);
    User u;
    u.name = tidyName(rg(rec, "name"));
    u.display = tidyName(rg(rec, "display"));
    u.status = rg(rec, "status");
    u.custom = rg(rec, "custom");
    u.avatar = rg(rec, "avatar");
    u.act = rg(rec, "act");
    u.badges = num(rec, "badges");
    u.bimg = rg(rec, "bimg");
    u.bcol = rec.count("bcol") ? (int)num(rec, "bcol") : -1;
    std::swap(known->second, u); // from here on `u` is the previous record
    personChanged(uid);
    if (uid == g_me.id) {
        applyMe(rec, known->second);
        if (!g_syncing) myRecordArrived(u != known->second);
    }
    // Changes of presence don't count: in a large server they happen all the time.
    std::tie(u.status, u.custom, u.act) = std::tie(known->second.status, known->second.custom, known->second.act);
    if (isNew || uid == g_me.id || u != known->second) g_recordsRev++;
}

static void applyMember(const Rec& rec) {
    personChanged(num(rec, "uid"));
    Member& m = g_members[num(rec, "gid")][num(rec, "uid")];
    m.roles = csvToIds(rg(rec, "roles"));
    m.joined = num(rec, "joined");
    m.mu = num(rec, "mu");
    m.mr = rg(rec, "mr");
    m.mby = rg(rec, "mby");
    m.lk = flag(rec, "lk");
}

static void applyFriend(const Rec& rec) {
    long long uid = num(rec, "uid");
    g_friends[uid] = rg(rec, "state");
    if (!g_syncing) notifyFriendRequest(uid);
}

static void applyRole(const Rec& rec) {
    peopleChanged();
    Role& r = g_roles[num(rec, "rid")];
    r.gid = num(rec, "gid");
    r.name = tidyName(rg(rec, "name"));
    r.color = num(rec, "color");
    r.perms = num(rec, "perms");
    r.pos = num(rec, "pos");
    r.hoist = flag(rec, "hoist");
    r.def = flag(rec, "def");
    r.icon = (int)num(rec, "icon");
    r.tag = rg(rec, "tag");
}

static void applyVoice(const Rec& rec) {
    long long uid = num(rec, "uid"), named = num(rec, "cid");
    const VoiceState before = voiceOf(uid);
    long long cid = rg(rec, "on") == "0" ? 0 : named;
    // Someone who changes channels may be reported to leave the old one after joining the new one.
    if (!cid && before.cid && before.cid != named) return;

    bool streams = false;
    if (cid) {
        if (uid == g_me.id) endRing(cid); // I have answered, perhaps on another device
        VoiceState& v = g_voice[uid];
        v.cid = cid;
        v.mute = flag(rec, "mute");
        v.deaf = flag(rec, "deaf");
        v.smute = flag(rec, "smute");
        v.stream = streams = flag(rec, "stream");
        if (long long joined = num(rec, "jt")) {
            v.jt = joined;
            if (uid == g_me.id && !g_syncing) setJoinTime(joined);
        }
    } else {
        g_voice.erase(uid);
    }

    if (uid != g_me.id) {
        // After a lost connection all records come again, so nobody has just joined.
        if (g_myVoice && !g_syncing && cid != before.cid) {
            if (cid == g_myVoice) g_audio.chime(CHIME_OTHER_JOINED, false);
            if (before.cid == g_myVoice) g_audio.chime(CHIME_OTHER_LEFT, false);
        }
        if (cid && g_hwnd) SetTimer(g_hwnd, TIMER_VOICE, 120, nullptr);
    }
    if (uid == g_watching && !streams) {
        g_watching = 0;
        g_stageFull = false;
    }
}

void applyRec(const Rec& rec) {
    std::string kind = rg(rec, "k");
    if (kind != "u") g_recordsRev++; // applyUser() leaves out changes of presence
    if (kind == "g") applyGuild(rec);
    if (kind == "c") applyChannel(rec);
    if (kind == "u") applyUser(rec);
    if (kind == "m") applyMember(rec);
    if (kind == "f") applyFriend(rec);
    if (kind == "r") applyRole(rec);
    if (kind == "v") applyVoice(rec);
}

// ---- removal ----

// The notice of a kick or ban is open. It stays when the server's removal follows.
static bool removalNoticeOpen() { return g_mo.kind == Mo::Confirm && g_mo.okOnly; }

// True if the open dialog is about this server, or may be: the question before deleting a server doesn't say which.
static bool dialogConcerns(long long gid) {
    if (g_mo.kind != Mo::ServerSettings && g_mo.kind != Mo::Confirm) return false;
    return g_mo.target == gid || (!g_mo.target && g_mo.codeAction == "delete_server") ||
           (!g_moStack.empty() && g_moStack.back().target == gid);
}

static void removeGuild(long long gid) {
    bool known = g_guilds.count(gid);
    std::wstring name = W(guildOf(gid).name);
    g_guilds.erase(gid);
    g_members.erase(gid);
    peopleChanged();
    std::erase_if(g_roles, [gid](const auto& role) { return role.second.gid == gid; });
    forgetChannelsOf(gid);
    if (gid == g_selGuild) {
        g_selGuild = 0;
        selectChannel(0);
    }
    if (dialogConcerns(gid) && !removalNoticeOpen()) closeAllModals();
    if (known && !removalNoticeOpen() && !removalNoticeWaits())
        toast(isolated(name), L"You're no longer in this server.", C.textMuted, Ic::Info, 4500);
}

void removeRecord(const Rec& rec) {
    g_recordsRev++;
    std::string kind = rg(rec, "k"); // as in applyRec()
    if (kind == "c") forgetChannel(num(rec, "cid"));
    if (kind == "g") removeGuild(num(rec, "gid"));
    if (kind == "f") {
        g_friends.erase(num(rec, "uid"));
        notifyFriendRequest(num(rec, "uid"));
    }
    if (kind == "m") {
        personChanged(num(rec, "uid"));
        auto members = g_members.find(num(rec, "gid"));
        if (members != g_members.end()) members->second.erase(num(rec, "uid"));
    }
    if (kind == "r") {
        g_roles.erase(num(rec, "rid"));
        peopleChanged();
    }
}

void invalidateCards() {
    for (Overlay* popup : g_overlays)
        if (popup->kind & (OV_CARD | OV_MENU)) InvalidateRect(popup->hwnd, nullptr, FALSE);
}
