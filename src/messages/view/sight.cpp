#include "messages/view/sight.h"

#include "messages/notices.h"
#include "messages/view/jumps.h"
#include "messages/view/list.h"
#include "modals/stack.h"
#include "platform/keyboard.h"
#include "servers/navigation.h"
#include "servers/presence.h"
#include "store/pages.h"
#include "store/unread.h"
#include "ui/ui.h"

bool inSight(long long cid) {
    const bool shown = cid && cid == g_selChan && chanStateOf(cid).shownAt == g_paintAt && showsNewest(cid);
    return shown && appActive() && g_mo.kind == Mo::None && !qv::keyboardIsTaken() && !g_away;
}

void reviewSight() {
    static long long looking = 0; // what comes while one looks is not marked as new
    const long long cid = g_selChan;
    const bool there = chanStateOf(cid).loaded && chanStateOf(cid).again != PRESENT; // the newest ones are
    const bool leaves = cid == g_jumpCid && g_jumpMid && g_jumpMid != PRESENT;       // them, for an older one
    const bool looks = there && !leaves && !seeksMissed(cid) && inSight(cid);
    const bool before = std::exchange(looking, looks ? cid : 0) == cid;
    if (!looking) return;
    const long long newest = newestIn(cid), from = readUpTo(cid, newest);
    if (from >= newest) return;
    if (!before) g_newSince[cid] = from;
    repaint();
}
