#include "store/unread.h"

#include <algorithm>

#include "net/session.h"
#include "store/pages.h"
#include "store/prefs.h"

namespace {

// Messages from `first` up to the one before `end` may be missing, because they were written while I was away.
struct Gap {
    long long first, end;
};

struct Marks {
    long long read = 0;             // newest message that I have read
    long long known = 0;            // newest message that exists, as far as I know
    long long fromRecord = 0;       // newest message, if unread and known only from the channel's record; otherwise 0
    std::map<long long, bool> news; // unread messages of others; true: for me
    std::vector<Msg> unseen;        // mentions that have not been in view on any device
    std::vector<Gap> gaps;          // oldest first
    int pages = 0;                  // number of pages that have arrived to close them

    bool any() const { return fromRecord || !news.empty(); }
    bool mayMiss(long long mid) const {
        return std::ranges::any_of(gaps, [mid](const Gap& gap) { return gap.first <= mid && mid < gap.end; });
    }

    void readTo(long long mid) {
        read = std::max(read, mid);
        known = std::max(known, read);
        if (fromRecord <= read) fromRecord = 0;
        news.erase(news.begin(), news.upper_bound(read));
    }
    // Unlike readTo(), ends the search for missing messages: on the other device I may have seen them all.
    void readElsewhere(long long mid) {
        if (mid <= read) return;
        readTo(mid);
        std::erase_if(unseen, [mid](const Msg& m) { return m.mid <= mid; });
        closeGaps(0, mid + 1);
    }
    void addGap(long long first, long long end) {
        if (first < end) gaps.push_back({first, end});
    }
    void closeGaps(long long first, long long end) { // keeps what is before `first`, and from `end` on
        for (const Gap& gap : std::exchange(gaps, {})) {
            addGap(gap.first, std::min(gap.end, first));
            addGap(std::max(gap.first, end), gap.end);
        }
    }
};
std::map<long long, Marks> g_marks; // by channel

Marks& marksOf(long long cid) {
    const auto [found, isNew] = g_marks.try_emplace(cid);
    if (isNew) found->second.readTo(channelOf(cid).ack);
    return found->second;
}

// The service keeps no read mark for the chat of a voice channel.
bool hasReadMark(const Channel& c) { return c.kind == CH_TEXT || c.kind == CH_DM; }

void sendRead(long long cid) {
    const long long mid = marksOf(cid).read;
    const auto channel = g_channels.find(cid);
    if (channel == g_channels.end() || !hasReadMark(channel->second)) return;
    if (channel->second.ack >= mid || g_net.state != NET_UP) return;
    channel->second.ack = mid;
    g_net.send(Pkt("ack").s("cid", cid).s("mid", mid));
}

// My own actions are no news, and neither is the end of a call.
bool isNews(const Msg& m) { return m.uid != g_me.id && m.su != g_me.id && m.kind <= 3; }

bool isForMe(const Msg& m, long long cid) {
    return (m.mentionsMe || channelOf(cid).kind == CH_DM) && friendOf(m.uid) != "blocked";
}

// Returns false if the message was known already.
bool addNews(Marks& marks, const Msg& m, long long cid) {
    constexpr size_t MANY = 1000; // with more, only messages for me are kept
    if (marks.news.size() >= MANY) std::erase_if(marks.news, [](const auto& old) { return !old.second; });
    const auto [place, isNew] = marks.news.try_emplace(m.mid);
    place->second |= isForMe(m, cid);
    if (isNew && m.mentionsMe) marks.unseen.push_back(m);
    return isNew;
}

} // namespace

bool chanMuted(long long cid) {
    if (g_prefs.mchans.count(cid)) return true;
    long long gid = channelOf(cid).gid;
    return gid && g_prefs.mguilds.count(gid);
}

bool isUnread(long long cid, long long mid) { return lookUp(g_marks, cid).news.contains(mid); }

bool hasUnread(long long cid) { return lookUp(g_marks, cid).any() && !chanMuted(cid); }

int countForMe(long long cid) {
    const Channel& c = channelOf(cid);
    if (c.req == 1 || friendOf(c.peer) == "blocked") return 0; // message requests are silent
    const Marks& marks = lookUp(g_marks, cid);
    const bool isForMeByRecord = marks.fromRecord && c.kind == CH_DM;
    return isForMeByRecord + int(std::ranges::count_if(marks.news, [](const auto& m) { return m.second; }));
}

std::vector<long long> unreadChannels() {
    std::vector<long long> found;
    for (auto& [cid, marks] : g_marks)
        if (marks.any() && g_channels.count(cid)) found.push_back(cid);
    return found;
}

void messageArrived(const Msg& m, long long cid, bool sentHere) {
    Marks& marks = marksOf(cid);
    marks.known = std::max(marks.known, m.mid);
    if (marks.fromRecord == m.mid) marks.fromRecord = 0; // the channel's record arrived first
    if (m.uid == g_me.id && !sentHere) marks.readElsewhere(m.mid);
    else if (isNews(m) && m.mid > marks.read) addNews(marks, m, cid);
    else if (!isNews(m) && !marks.any()) marks.readTo(m.mid); // a channel that was read stays so
    sendRead(cid);
}

void messageDeleted(long long cid, long long mid) {
    if (const auto found = g_marks.find(cid); found != g_marks.end()) found->second.news.erase(mid);
}

void channelRecordArrived(long long cid) {
    Channel& c = g_channels[cid];
    if (!hasReadMark(c)) return;
    Marks& marks = marksOf(cid);
    if (g_syncing) { // newer ones were deleted while I was away
        marks.news.erase(marks.news.upper_bound(c.last), marks.news.end());
        std::erase_if(marks.unseen, [&c](const Msg& m) { return m.mid > c.last; });
    }
    if (marks.fromRecord > c.last) marks.fromRecord = c.last > marks.read ? c.last : 0; // that message was deleted
    if (c.last > marks.known) {
        // While I am connected, the messages themselves arrive, too, unless the channel is new to me.
        if (marks.gaps.empty()) marks.pages = 0;
        if (g_syncing || !marks.known) marks.addGap(marks.known + 1, c.last + 1);
        marks.fromRecord = marks.known = c.last;
    }
    marks.readElsewhere(c.ack);
    // The service may not know what I read without a connection. If the message that I read was deleted, later records
    // may name an older one: then there is nothing to tell the service.
    if (!g_syncing) c.ack = std::max(c.ack, marks.read);
    sendRead(cid);
}

long long missedBefore(long long cid) {
    const std::vector<Gap>& gaps = lookUp(g_marks, cid).gaps;
    return gaps.empty() ? 0 : gaps.back().end;
}

std::vector<Msg> pageArrived(const std::vector<Msg>& page, long long cid, long long before, bool more) {
    constexpr int MOST_PAGES = 10;
    std::vector<Msg> news;
    if (page.empty() && !before) return news; // the request was refused
    Marks& marks = marksOf(cid);
    // Messages from before I joined the server are not for me. The channel's unread mark stays until I open it.
    const long long joined = memberOf(channelOf(cid).gid, g_me.id).joined;
    const auto isOld = [joined](const Msg& m) { return m.ts / 1000 < joined; };
    for (const Msg& m : page) {
        if (!isNews(m) || isOld(m) || !(marks.mayMiss(m.mid) || m.mid == marks.fromRecord)) continue;
        if ((m.mid > marks.read || isForMe(m, cid)) && addNews(marks, m, cid)) news.push_back(m);
    }
    const long long end = before ? before : PRESENT;
    if (marks.fromRecord < end && !page.empty() && !isOld(page.back()))
        marks.fromRecord = 0; // in this page, or deleted
    marks.closeGaps(more && !isOld(page.front()) ? page.front().mid : 0, end);
    if (++marks.pages >= MOST_PAGES) marks.gaps.clear();
    return news;
}

void giveUpMissed(long long cid) { marksOf(cid).gaps.clear(); }

long long readUpTo(long long cid, long long mid) {
    Marks& marks = marksOf(cid);
    // A mention that was found late is further up than what I had read.
    const long long before = marks.news.empty() ? marks.read : std::min(marks.read, marks.news.begin()->first - 1);
    marks.readTo(mid);
    // In a server, mentions are still looked for further up. In a conversation, every missing message would count.
    if (channelOf(cid).kind == CH_DM) marks.gaps.clear();
    sendRead(cid);
    return before;
}

std::vector<Msg>& unseenMentions(long long cid) { return marksOf(cid).unseen; }

void hideMarks(long long cid) {
    Marks& marks = marksOf(cid);
    marks.unseen.clear();
    marks.fromRecord = 0;
    marks.news.clear();
    marks.gaps.clear();
}

void forgetUnread(long long cid) { g_marks.erase(cid); }
void forgetAllUnread() { g_marks.clear(); }
