// Messages: new, changed, deleted, older pages, and the answers to pins and search.
#include "app/packets/dispatcher.h"

#include "base/text.h"
#include "messages/composer/drafts.h"
#include "messages/composer/send.h"
#include "messages/navigation.h"
#include "messages/notices.h"
#include "messages/view/jumps.h"
#include "messages/view/list.h"
#include "messages/view/menu.h"
#include "messages/view/pins.h"
#include "messages/view/richtext.h"
#include "messages/view/search.h"
#include "messages/view/sight.h"
#include "messages/view/voiceplayer.h"
#include "modals/asked.h"
#include "store/clock.h"
#include "store/pages.h"
#include "store/permissions.h"
#include "store/plain.h"
#include "store/unread.h"
#include "ui/anim.h"
#include "ui/window.h"

// ---- a new message ----

static void onMsg(const Pkt& p) {
    std::vector<Msg> built = parseMsgs(p.records, 0); // record 0 is the message
    if (built.empty()) return;
    const Msg& m = built.front();
    long long cid = toI(p.g("cid"));
    heardTime(m.ts, true); // true: it was posted just now

    ChanState& chan = g_chan[cid];
    std::vector<Msg>& msgs = chan.msgs;
    const auto place = std::ranges::lower_bound(msgs, m.mid, {}, &Msg::mid);
    // True if the message continues the loaded ones. Otherwise it will come again, in a page.
    const bool follows = chan.renewBefore != PRESENT && (!chan.missingFrom || m.mid < chan.missingFrom);
    if (follows && (place == msgs.end() || place->mid != m.mid)) {
        msgs.insert(place, m);
        g_msgBorn[m.mid] = GetTickCount();
    }
    if (!follows && chan.loading) chan.arrivedMeanwhile.push_back(m);
    g_activity[cid] = m.ts;
    auto channel = g_channels.find(cid);
    if (channel != g_channels.end()) {
        channel->second.last = std::max(channel->second.last, m.mid);
        channel->second.hidden = false;
    }

    messageArrived(m, cid, waitsInOutbox(cid));
    auto typing = g_typing.find(cid);
    if (typing != g_typing.end()) typing->second.erase(m.uid);

    if (m.uid == g_me.id) sawPosted(m);
    else if (isUnread(cid, m.mid) && !inSight(cid) && wantsNotify(m, cid)) notifyMessage(m, cid);
    repaint();
}

// ---- changes ----

// Returns all lists that may have a message of the channel, and repaints the popups that show pins and search results.
static std::vector<std::vector<Msg>*> listsWith(long long cid) {
    invalidateCards();
    std::vector<std::vector<Msg>*> lists{&g_pins, &g_searchRes, &unseenMentions(cid)};
    if (auto chan = g_chan.find(cid); chan != g_chan.end())
        lists.insert(lists.end(), {&chan->second.msgs, &chan->second.arrivedMeanwhile});
    return lists;
}

static void onMsgUpdate(const Pkt& p) {
    if (p.records.empty()) return;
    const Msg m = makeMsg(p.records.front());
    const std::wstring quote = messageLine(m.content);
    bool otherWords = false;
    for (std::vector<Msg>* list : listsWith(toI(p.g("cid")))) {
        for (Msg& old : *list) {
            if (old.reply == m.mid) old.replyText = quote;
            if (old.mid != m.mid) continue;
            otherWords |= old.content != m.content;
            bool mentioned = old.mentionsMe; // an edit doesn't take that back
            old = m;
            old.mentionsMe |= mentioned;
        }
    }
    if (!m.pin) std::erase_if(g_pins, [&](const Msg& pin) { return pin.mid == m.mid; });
    if (otherWords) hideSpoilers(m.mid);
    if (m.uid == g_me.id) sawChanged(m, otherWords);
    editedMeanwhile(m);
    if (m.pin) pinned(m.mid);
    repaint();
}

static void onMsgDel(const Pkt& p) {
    long long mid = toI(p.g("mid"));
    messageIsGone(mid);
    if (const Msg* gone = findMsg(mid)) voiceGone(gone->att);
    messageDeleted(toI(p.g("cid")), mid);
    for (std::vector<Msg>* list : listsWith(toI(p.g("cid")))) {
        std::erase_if(*list, [mid](const Msg& m) { return m.mid == mid; });
        for (Msg& m : *list) {
            if (m.reply != mid) continue;
            m.rd = true; // the answered message has been deleted
            m.ru = 0;
        }
    }
    repaint();
}

// ---- pages ----

// The page continues the loaded messages. If a jump waits for the page, it may replace them.
static void onHistory(const Pkt& p) {
    const long long cid = toI(p.g("cid")), before = toI(request().g("before"));
    ChanState& chan = g_chan[cid];
    if (before && !chan.loaded) return;              // the user has jumped to the newest messages since
    std::vector<Msg> page = parseMsgs(p.records, 1); // record 0 has the fields of the packet
    const bool older = !page.empty() && (!before || page.front().mid < before); // else it would be requested forever
    const bool more = older && p.g("more") == "1", first = !chan.loaded;
    const bool jump = bringsJump(cid, before, page);
    const bool isToShow = !before || cid == g_selChan; // otherwise it only tells what I have missed
    sawMissed(cid, page, before, more);
    if ((before ? before : PRESENT) == chan.renewBefore)
        renewPage(chan, std::move(page), before, more, firstInView(cid));
    else if (isToShow && !joinPage(chan, page, before, more) && jump) takePage(chan, std::move(page), before, more);

    if (!before)
        for (Msg& m : std::exchange(chan.arrivedMeanwhile, {}))
            if (!chan.missingFrom && (chan.msgs.empty() || chan.msgs.back().mid < m.mid))
                chan.msgs.push_back(std::move(m));

    chan.loaded = true;
    chan.loading = false;
    chan.refused = false;
    if (!chan.msgs.empty()) {
        const long long newest = channelOf(cid).last;
        if (newest && chan.msgs.back().mid >= newest) chan.missingFrom = 0;
        heardTime(chan.msgs.back().ts, false); // false: it may be old
        long long& activity = g_activity[cid];
        activity = std::max(activity, chan.msgs.back().ts);
    }
    if (cid == g_selChan) {
        if (first) g_contentTick = GetTickCount();
        startAnim();
    }
    if (g_editsLast && cid == g_selChan && !chan.missingFrom) editLastOwn();
    sawPage(cid);
    if (cid != g_selChan || (showsNewest(cid) && !g_jumpMid)) reviewMissed(); // else the user needs other pages first
    repaint();
}

void historyRefused(long long cid) {
    ChanState& chan = g_chan[cid];
    // The loaded messages end too early, and I may not read the rest: the list begins again with the next new message.
    if (chan.renewBefore == PRESENT || (cid == g_jumpCid && g_jumpMid == PRESENT)) chan = {.loading = true};
    if (endJump(cid)) chan.loading = false;
    else chan.askedAt = GetTickCount(); // as after a page that does not come: it is asked for again after a while
    if (!chan.loaded) {
        chan.loaded = chan.refused = true;
        chan.more = canIn(cid, Perm::ReadHistory); // without this right nothing older can be loaded
    }
    sawNoPage(cid);
    sawMissed(cid);
    repaint();
}

static void onPins(const Pkt& p) {
    if (toI(p.g("cid")) != g_pinsCid) return;
    g_pins = parseMsgs(p.records, 1); // record 0 has the fields of the packet
    g_pinsLoaded = true;
    invalidateCards();
}

static void onSearch(const Pkt& p) {
    if (toI(p.g("cid")) != g_searchCid || p.g("q") != g_searchQ) return;
    g_searchRes = parseMsgs(p.records, 1); // record 0 has the fields of the packet
    g_searchMore = p.g("more") == "1";
    g_searchLoaded = true;
    invalidateCards();
}

bool onMessagePacket(Pkt& p) {
    if (p.type == "msg") onMsg(p);
    else if (p.type == "msg_update") onMsgUpdate(p);
    else if (p.type == "msg_del") onMsgDel(p);
    else if (p.type == "history") onHistory(p);
    else if (p.type == "pins") onPins(p);
    else if (p.type == "search") onSearch(p);
    else return false;
    return true;
}
