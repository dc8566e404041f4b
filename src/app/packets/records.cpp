// Records that come, change and go after the sign-in, and who is typing.
#include "app/packets/dispatcher.h"

#include "base/text.h"
#include "messages/navigation.h"
#include "store/clock.h"
#include "store/messages.h"
#include "store/order.h"
#include "store/people.h"
#include "store/screen.h"
#include "ui/nextframe.h"
#include "ui/theme.h"
#include "ui/window.h"

static const uint32_t TYPING_SHOWN = 6000;

// `first` is 1 if the packet has fields of its own, which are record 0.
static void applyFrom(const Pkt& p, size_t first) {
    for (size_t i = first; i < p.records.size(); i++) applyRec(p.records[i]);
}

// Permissions and bans can remove the open channel: then another one opens, and unfinished text becomes a draft.
static void followSelection() {
    if (g_channels.count(g_selChan)) return;
    const bool shows = g_selGuild && !guildOf(g_selGuild).locked;
    const long long next = shows ? usualChannel(g_selGuild) : 0;
    if (next == g_selChan) return;
    selectChannel(next);
}

static void changed() {
    followSelection();
    invalidateCards();
    repaint();
}

static void onSync(const Pkt& p) {
    constexpr unsigned PRESENCE_MS = 500; // in a large server presences change all the time
    const unsigned revision = g_recordsRev;
    bool before = g_me.plusUntil > serviceNow();
    applyFrom(p, 0);
    if (g_recordsRev == revision) { // only presences have changed
        invalidateCards();
        return frameIn(PRESENCE_MS);
    }
    if (before != (g_me.plusUntil > serviceNow())) { // custom colours belong to Quor+
        applyTheme();
        themeChanged();
    }
    changed();
}

// Replaces everything that is known of one server.
static void onGuild(const Pkt& p) {
    long long gid = toI(p.g("gid"));
    std::set<long long> old, now, talking;
    for (const auto& [cid, channel] : g_channels)
        if (channel.gid == gid && channel.kind != CH_DM) old.insert(cid);
    for (size_t i = 1; i < p.records.size(); i++) {
        const Rec& rec = p.records[i];
        if (rg(rec, "k") == "c") now.insert(toI(rg(rec, "cid")));     // a channel
        if (rg(rec, "k") == "v") talking.insert(toI(rg(rec, "uid"))); // a voice state
    }

    std::erase_if(g_roles, [gid](const auto& role) { return role.second.gid == gid; });
    g_members.erase(gid);
    peopleChanged();
    // People who are still in a voice channel keep their old record until the new one comes: they have not just joined.
    std::erase_if(g_voice, [&](const auto& v) { return old.count(v.second.cid) && !talking.count(v.first); });
    for (long long cid : old)
        if (!now.count(cid)) forgetChannel(cid);
    applyFrom(p, 1);
    changed();
}

static void onTyping(const Pkt& p) {
    g_typing[toI(p.g("cid"))][toI(p.g("uid"))] = GetTickCount() + TYPING_SHOWN;
    if (g_hwnd) SetTimer(g_hwnd, TIMER_TYPING, 500, nullptr);
    repaint();
}

bool onRecordPacket(Pkt& p) {
    if (p.type == "sync") {
        onSync(p);
    } else if (p.type == "vs") { // voice states: who is in which voice channel
        applyFrom(p, 0);
        changed();
    } else if (p.type == "remove") {
        for (const Rec& rec : p.records) removeRecord(rec);
        changed();
    } else if (p.type == "guild") {
        onGuild(p);
    } else if (p.type == "guild_order") {
        g_guildOrder = csvToIds(p.g("order"));
        repaint();
    } else if (p.type == "typing") {
        onTyping(p);
    } else {
        return false;
    }
    return true;
}
