#include "store/unread.h"

#include <algorithm>

#include "net/session.h"
#include "store/pages.h"
#include "store/prefs.h"

namespace {

struct Marks {
    long long read = 0;             // as far as I know; the channel's record has what the service knows
    long long sent = 0;             // what it was told since the last full set of records
    long long passed = 0;           // up to here the marks were taken away
    long long mine = 0;             // written by me, but not where I looked
    long long told = 0;             // one of `news` that came while I was away: its page tells what it is
    long long from = 0, to = 0;     // others that came then may stand between these
    int pages = 0;                  // looked through for them
    std::map<long long, bool> news; // what others wrote above that, and whether it is for me

    long long seen() const { return std::max(read, passed); }
    long long newest() const { return std::max({seen(), mine, news.empty() ? 0 : news.rbegin()->first}); }
    void tidy() { news.erase(news.begin(), news.upper_bound(seen())); }
};
std::map<long long, Marks> g_marks; // of the channels that had something to read in this run

void rise(long long& mid, long long to) { mid = std::max(mid, to); }

Marks& marksOf(long long cid) {
    const auto [found, isNew] = g_marks.try_emplace(cid);
    if (isNew) found->second.read = channelOf(cid).ack;
    return found->second;
}

// A voice room's chat is read here only: the service keeps no mark for it.
void tellRead(long long cid, long long mid) {
    const auto channel = g_channels.find(cid);
    if (channel == g_channels.end() || channel->second.ack >= mid || g_net.state != NET_UP) return;
    if (channel->second.kind != CH_TEXT && channel->second.kind != CH_DM) return;
    channel->second.ack = mid;
    long long& sent = marksOf(cid).sent;
    if (sent >= mid) return; // its record says less all the same, perhaps since that message is deleted
    sent = mid;
    g_net.send(Pkt("ack").s("cid", cid).s("mid", mid));
}

} // namespace

bool chanMuted(long long cid) {
    if (g_prefs.mchans.count(cid)) return true;
    long long gid = channelOf(cid).gid;
    return gid && g_prefs.mguilds.count(gid);
}

bool isUnread(long long cid, long long mid) { return lookUp(g_marks, cid).news.contains(mid); }

bool hasUnread(long long cid) { return !lookUp(g_marks, cid).news.empty() && !chanMuted(cid); }

int countForMe(long long cid) {
    const Channel& c = channelOf(cid);
    if (c.req == 1 || friendOf(c.peer) == "blocked") return 0;
    return int(std::ranges::count_if(lookUp(g_marks, cid).news, [](const auto& m) { return m.second; }));
}

std::vector<long long> unreadChannels() {
    std::vector<long long> found;
    for (auto& [cid, marks] : g_marks)
        if (!marks.news.empty() && g_channels.count(cid)) found.push_back(cid);
    return found;
}

static void addNews(long long cid, long long mid, bool forMe) {
    constexpr size_t MANY = 1000; // by then only what is for me counts
    Marks& marks = marksOf(cid);
    if (marks.news.size() >= MANY) std::erase_if(marks.news, [](const auto& m) { return !m.second; });
    marks.news[mid] |= forMe;
}

// What I did is no news, nor is the end of a call.
static bool isNews(const Msg& m) { return m.uid != g_me.id && m.su != g_me.id && m.kind <= 3; }

// Returns whether it is unread, and I had not heard of it.
static bool count(const Msg& m, long long cid) {
    Marks& marks = marksOf(cid);
    if (marks.told == m.mid) marks.told = marks.to = 0;
    if (!isNews(m)) rise(marks.mine, m.mid);
    if (!isNews(m) || m.mid <= marks.seen()) return false;
    const bool isNew = !marks.news.contains(m.mid);
    addNews(cid, m.mid, (m.mentionsMe || channelOf(cid).kind == CH_DM) && friendOf(m.uid) != "blocked");
    return isNew;
}

void heard(const Msg& m, long long cid, bool late) {
    if (!isNews(m) && ((m.uid == g_me.id && !late) || lookUp(g_marks, cid).news.empty())) readUpTo(cid, m.mid);
    count(m, cid);
}

long long missedBefore(long long cid) {
    const Marks& marks = lookUp(g_marks, cid);
    return !marks.news.empty() && marks.to > std::max(marks.from, marks.seen()) ? marks.to : 0;
}

std::vector<Msg> heardMissed(const std::vector<Msg>& page, long long cid, long long before, bool more) {
    constexpr int MOST_PAGES = 10;
    std::vector<Msg> missed;
    if (!missedBefore(cid) || (page.empty() && !before)) return missed;
    Marks& marks = marksOf(cid);
    const long long to = marks.to; // count() ends the search when it meets `told`, but this is a part of it
    if (!before) marks.news.erase(std::exchange(marks.told, 0)); // it is one of these, or deleted since
    std::ranges::copy_if(page, std::back_inserter(missed), [cid](const Msg& m) { return count(m, cid); });
    marks.to = to;
    if (before && before < to) return missed;                // somebody reads further up
    const bool wasRead = std::max(marks.from, marks.seen()); // of a channel new to me the newest page is enough
    marks.to = more && wasRead && ++marks.pages < MOST_PAGES ? std::min(to, page.front().mid) : 0;
    return missed;
}

void unsaid(long long cid, long long mid) {
    const auto found = g_marks.find(cid);
    if (found == g_marks.end()) return;
    Marks& marks = found->second;
    const auto gone = marks.news.extract(mid);
    if (gone.empty() || marks.told != mid) return;
    marks.news[--marks.told] |= gone.mapped();
    marks.tidy();
}

// Of what was written while I was away the service tells only the newest: in a conversation that is one for me.
void channelTold(long long cid) {
    const Channel& c = channelOf(cid);
    const bool readable = c.kind == CH_TEXT || c.kind == CH_DM;
    if (const auto known = g_marks.find(cid); known != g_marks.end()) { // deleted meanwhile
        Marks& marks = known->second;
        if (g_syncing && readable) marks.news.erase(marks.news.upper_bound(c.last), marks.news.end());
        else if (marks.told > c.last) marks.news.erase(marks.told);
    }
    if (readable && c.last > std::max(c.ack, lookUp(g_marks, cid).newest())) {
        Marks& marks = marksOf(cid);
        if (!missedBefore(cid)) marks.from = marks.newest(), marks.pages = 0; // else it goes on
        addNews(cid, c.last, c.kind == CH_DM);
        marks.told = c.last, marks.to = PRESENT;
    }
    const auto found = g_marks.find(cid);
    if (found == g_marks.end()) return;
    Marks& marks = found->second;
    if (g_syncing) marks.sent = 0;
    rise(marks.read, c.ack);
    marks.tidy();
    tellRead(cid, marks.read);
}

long long readUpTo(long long cid, long long mid) {
    const long long before = std::max(lookUp(g_marks, cid).read, channelOf(cid).ack);
    if (mid > before) {
        Marks& marks = marksOf(cid);
        marks.read = mid;
        marks.tidy();
    }
    tellRead(cid, std::max(mid, before));
    return before;
}

void markRead(long long cid) {
    const auto found = g_marks.find(cid);
    if (found == g_marks.end()) return;
    found->second.passed = found->second.newest();
    found->second.news.clear();
}

void forgetUnread(long long cid) { g_marks.erase(cid); }
void forgetAllUnread() { g_marks.clear(); }
