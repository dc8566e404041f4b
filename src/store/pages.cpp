#include "store/pages.h"

#include <algorithm>

#include "net/session.h"

static const size_t SOME = 25; // messages; a page has more

bool historyOutstanding(const ChanState& chan) {
    return chan.loading && int(g_net.answeredUpTo() - chan.askedAt) < int(HISTORY_ANSWER_MS);
}

bool joinPage(ChanState& chan, std::vector<Msg>& page, long long before, bool more) {
    std::vector<Msg>& loaded = chan.msgs;
    const bool onlyArrived = !chan.loaded || chan.refused; // only messages that arrived by themselves
    const long long pageBegin = more && !page.empty() ? page.front().mid : 0, pageEnd = before ? before : PRESENT;
    const long long loadedEnd = chan.missingFrom ? chan.missingFrom : PRESENT;
    const long long loadedBegin = !chan.more && !onlyArrived ? 0 : loaded.empty() ? loadedEnd : loaded.front().mid;
    if (pageBegin > loadedEnd) { // the page went too far
        chan.gapEnd = pageBegin;
        chan.tryMiddle = !chan.tryMiddle; // nextPageBefore says why
    }
    if (pageBegin > loadedEnd || loadedBegin > pageEnd) return false;
    if (onlyArrived) { // other messages may be missing between the older ones and the page
        std::erase_if(loaded, [=](const Msg& m) { return m.mid < pageBegin; });
        chan.more = true;
    }

    // The page has the newer version of messages that both have. Loaded messages that it lacks were deleted.
    const long long last = page.empty() ? 0 : page.back().mid;
    if (!page.empty()) {
        auto older = std::ranges::find_if(loaded, [&](const Msg& m) { return m.mid >= page.front().mid; });
        auto newer = std::ranges::find_if(older, loaded.end(), [&](const Msg& m) { return m.mid > last; });
        if (older != loaded.begin())
            page.insert(page.begin(), std::move_iterator(loaded.begin()), std::move_iterator(older));
        page.insert(page.end(), std::move_iterator(newer), std::move_iterator(loaded.end()));
        loaded = std::move(page);
    }
    if (!pageBegin) chan.more = false;
    if (pageEnd <= loadedEnd) return true; // the loaded messages end where they did
    chan.missingFrom = before;
    chan.tryMiddle = last < loadedEnd && !chan.tryMiddle; // alternates while pages bring nothing newer
    if (!before || chan.gapEnd < before) chan.gapEnd = 0; // if equal, nextPageBefore knows that messages follow here
    return true;
}

void takePage(ChanState& chan, std::vector<Msg> page, long long before, bool more) {
    chan.msgs = std::move(page);
    chan.more = more;
    chan.missingFrom = before;
    chan.gapEnd = chan.renewBefore = 0;
    chan.tryMiddle = false;
}

void renewPage(ChanState& chan, std::vector<Msg> page, long long before, bool more, long long seen) {
    std::vector<Msg>& loaded = chan.msgs;
    const long long first = page.empty() ? 0 : page.front().mid;
    chan.renewBefore = 0;
    // Those after the page are from the earlier connection, too. They stayed only until it arrived.
    if (chan.missingFrom) std::erase_if(loaded, [&](const Msg& m) { return m.mid >= chan.missingFrom; });
    // The page has all messages up to `before`, or up to the newest.
    const auto isDeleted = [&](const Msg& m) { return m.mid > page.back().mid && (!before || m.mid < before); };
    if (first) std::erase_if(loaded, isDeleted);
    if (!before && !loaded.empty()) chan.missingFrom = loaded.back().mid + 1; // there may be a gap before the page
    if (!first || !joinPage(chan, page, before, more)) return takePage(chan, std::move(page), before, more);
    if (more && seen && seen < first) {
        chan.renewBefore = first;
        return;
    }
    std::erase_if(loaded, [=](const Msg& m) { return m.mid < first; });
    chan.more = more;
}

// Estimates from the ids of the last loaded messages where the next page should end. The steps grow while no messages
// are found. After a page that went too far, requests alternate between the page before it, which would close the gap,
// and the middle of the gap. So neither a long silence nor a flood of messages costs more than a few pages.
long long nextPageBefore(const ChanState& chan, long long newest) {
    if (chan.gapEnd > chan.missingFrom)
        return chan.tryMiddle ? chan.missingFrom + (chan.gapEnd - chan.missingFrom + 1) / 2 : chan.gapEnd;
    if (chan.msgs.empty()) return 0;
    const std::vector<Msg>& msgs = chan.msgs;
    const long long last = msgs.back().mid, earlier = msgs[msgs.size() - std::min(msgs.size(), SOME)].mid;
    // If a gap was just closed, messages are known to follow immediately.
    const long long silence = chan.gapEnd == chan.missingFrom ? 0 : chan.missingFrom - last;
    const long long before = chan.missingFrom + std::max({last - earlier, 3 * silence, (long long)SOME});
    return before > newest ? 0 : before;
}

long long pageWith(const ChanState& chan, long long mid) {
    if (chan.msgs.empty() || mid > chan.msgs.front().mid) return mid + 1;
    const long long first = chan.msgs.front().mid, later = chan.msgs[std::min(chan.msgs.size(), SOME) - 1].mid;
    return first - mid < later - first ? first : mid + 1;
}

bool coversMessage(const ChanState& chan, long long mid) {
    if (!chan.loaded || chan.refused) return false;
    // Neither older than the loaded messages, nor newer.
    const bool below = !chan.more || (!chan.msgs.empty() && chan.msgs.front().mid <= mid);
    return below && (!chan.missingFrom || mid < chan.missingFrom);
}

long long newestIn(long long cid) {
    const std::vector<Msg>& loaded = chanStateOf(cid).msgs;
    const Channel& c = channelOf(cid); // `ack` is greater than `last` if what I read last was deleted
    return std::max({c.last, c.ack, loaded.empty() ? 0 : loaded.back().mid});
}
