#include "messages/view/sight.h"

#include "messages/notices.h"
#include "messages/view/jumps.h"
#include "messages/view/list.h"
#include "modals/stack.h"
#include "people/presence.h"
#include "platform/keyboard.h"
#include "store/pages.h"
#include "store/screen.h"
#include "store/unread.h"
#include "ui/ui.h"

// The user can see the messages that are in view, which may be older ones.
static bool isWatched(long long cid) {
    const bool shown = cid && cid == g_selChan && chanStateOf(cid).shownAt == g_paintAt;
    return shown && appActive() && g_mo.kind == Mo::None && !qv::keyboardIsTaken() && !g_away;
}

bool inSight(long long cid) { return isWatched(cid) && showsNewest(cid); }

// True if the newest messages of the open channel are in sight, and the view isn't about to jump to an older one. Not
// while they have to be loaded again after a lost connection.
static bool seesNewest() {
    const ChanState& chan = chanStateOf(g_selChan);
    const bool jumpsAway = g_selChan == g_jumpCid && g_jumpMid && g_jumpMid != PRESENT;
    return chan.loaded && chan.renewBefore != PRESENT && !jumpsAway && inSight(g_selChan);
}

void reviewSight() {
    static long long reading = 0; // the channel that was in sight before: what arrives there gets no "NEW" line
    const long long cid = seesNewest() ? g_selChan : 0;
    const bool goesOn = std::exchange(reading, cid) == cid;
    if (!cid) return;
    const long long newest = newestIn(cid), before = readUpTo(cid, newest);
    if (before >= newest) return;
    if (!goesOn) g_newSince[cid] = before;
    repaint();
}

void reviewMentions() {
    const long long cid = g_selChan;
    if (!isWatched(cid)) return;
    std::vector<Msg>& unseen = unseenMentions(cid);
    std::erase_if(unseen, [cid](const Msg& m) { return isMessageInView(cid, m.mid); });
    // The search for missed messages may find more of them.
    if (!unseen.empty() && seesNewest() && !looksForMissed(cid)) tellMentionsAbove(unseen, cid);
}
