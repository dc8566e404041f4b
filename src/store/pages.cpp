#include "store/pages.h"

#include <algorithm>

#include "net/session.h"

static const size_t SOME = 25; // messages; a page has more

bool historyOutstanding(const ChanState& chan) {
    return chan.loading && int(g_net.answeredUpTo() - chan.askedAt) < int(HISTORY_ANSWER_MS);
}

// The page covers the ids from `from` to `to`, the loaded messages those from `begin` to `end`.
bool joinPage(ChanState& chan, std::vector<Msg>& page, long long before, bool more) {
    std::vector<Msg>& held = chan.msgs;
    const bool live = !chan.loaded || chan.refused; // only messages that arrived by themselves
    const long long from = more && !page.empty() ? page.front().mid : 0, to = before ? before : PRESENT;
    const long long end = chan.end ? chan.end : PRESENT;
    const long long begin = !chan.more && !live ? 0 : held.empty() ? end : held.front().mid;
    if (from > end) {
        chan.gap = from;
        chan.halve = !chan.halve;
    }
    if (from > end || begin > to) return false;
    if (live) {
        std::erase_if(held, [=](const Msg& m) { return m.mid < from; });
        chan.more = true;
    }

    // The page has the newer version of messages that both have. Loaded messages that it lacks were deleted.
    const long long last = page.empty() ? 0 : page.back().mid;
    if (!page.empty()) {
        auto older = std::ranges::find_if(held, [&](const Msg& m) { return m.mid >= page.front().mid; });
        auto newer = std::ranges::find_if(older, held.end(), [&](const Msg& m) { return m.mid > last; });
        if (older != held.begin())
            page.insert(page.begin(), std::move_iterator(held.begin()), std::move_iterator(older));
        page.insert(page.end(), std::move_iterator(newer), std::move_iterator(held.end()));
        held = std::move(page);
    }
    if (!from) chan.more = false;
    if (to <= end) return true;
    chan.end = before;
    chan.halve = last < end && !chan.halve;
    if (!before || chan.gap < before) chan.gap = 0;
    return true;
}

void takePage(ChanState& chan, std::vector<Msg> page, long long before, bool more) {
    chan.msgs = std::move(page);
    chan.more = more;
    chan.end = before;
    chan.gap = chan.again = 0;
    chan.halve = false;
}

void renewPage(ChanState& chan, std::vector<Msg> page, long long before, bool more, long long seen) {
    std::vector<Msg>& held = chan.msgs;
    const long long first = page.empty() ? 0 : page.front().mid;
    chan.again = 0;
    if (chan.end) std::erase_if(held, [&](const Msg& m) { return m.mid >= chan.end; });
    const auto isDeleted = [&](const Msg& m) { return m.mid > page.back().mid && (!before || m.mid < before); };
    if (first) std::erase_if(held, isDeleted);
    if (!before && !held.empty()) chan.end = held.back().mid + 1; // newer ones may be missing in front of the page
    if (!first || !joinPage(chan, page, before, more)) return takePage(chan, std::move(page), before, more);
    if (more && seen && seen < first) return void(chan.again = first);
    std::erase_if(held, [=](const Msg& m) { return m.mid < first; });
    chan.more = more;
}

// Estimates how far the next page may go from the ids of the last loaded messages. The steps grow while no messages are
// found. After a page that went too far, requests alternate between the page before it, which would close the gap, and
// the middle of the gap. So neither a long silence nor a flood of messages costs more than a few pages.
long long nextPageBefore(const ChanState& chan, long long newest) {
    if (chan.gap > chan.end) return chan.halve ? chan.end + (chan.gap - chan.end + 1) / 2 : chan.gap;
    if (chan.msgs.empty()) return 0;
    const std::vector<Msg>& msgs = chan.msgs;
    const long long last = msgs.back().mid, some = msgs[msgs.size() - std::min(msgs.size(), SOME)].mid;
    const long long silence = chan.gap == chan.end ? 0 : chan.end - last;
    const long long before = chan.end + std::max({last - some, 3 * silence, (long long)SOME});
    return before > newest ? 0 : before;
}

long long pageWith(const ChanState& chan, long long mid) {
    if (chan.msgs.empty() || mid > chan.msgs.front().mid) return mid + 1;
    const long long first = chan.msgs.front().mid, some = chan.msgs[std::min(chan.msgs.size(), SOME) - 1].mid;
    return first - mid < some - first ? first : mid + 1;
}

bool coversMessage(const ChanState& chan, long long mid) {
    if (!chan.loaded || chan.refused) return false;
    const bool below = !chan.more || (!chan.msgs.empty() && chan.msgs.front().mid <= mid);
    return below && (!chan.end || mid < chan.end);
}

long long newestIn(long long cid) {
    const std::vector<Msg>& loaded = chanStateOf(cid).msgs;
    const Channel& c = channelOf(cid); // `ack` is greater than `last` if the message was deleted
    return std::max({c.last, c.ack, loaded.empty() ? 0 : loaded.back().mid});
}
