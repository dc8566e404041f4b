#include "messages/view/jumps.h"

#include "messages/composer/drafts.h"
#include "messages/navigation.h"
#include "messages/view/list.h"
#include "store/pages.h"
#include "store/screen.h"
#include "store/unread.h"
#include "ui/nextframe.h"
#include "ui/ui.h"

long long g_jumpCid = 0, g_jumpMid = 0;

namespace {

const unsigned JUMP_MS = 30000;  // a jump gives up after this without an answer
const unsigned JUMP_SHOWS = 400; // after this the pill says that the page is loading

struct {
    unsigned began = 0, typed = 0; // tick and g_lettersTyped at the start
} g_jump;
float g_placedAt = 0; // target of the scroll offset when the client last moved the view

void startJump(long long cid, long long mid) {
    g_jumpCid = cid;
    g_jumpMid = mid;
    g_jump = {GetTickCount(), g_lettersTyped};
    viewPlaced();
    repaint();
}

void tellNotFound() {
    g_jumpMid = 0;
    toast(L"Message not found", L"It may have been deleted.", AMBER, Ic::Info, 3000);
}

bool readsFarBack(long long cid) {
    const bool far = chanStateOf(cid).missingFrom || g_scrollTo[SCROLL_MESSAGES] > px(400);
    return far || (!showsNewest(cid) && std::ranges::count(unreadChannels(), cid)); // unread messages below
}

} // namespace

void jumpTo(long long cid, long long mid) {
    if (!cid || !mid) return;
    if (cid != g_selChan) letEditsWait(cid); // the user wants to see that message, not to resume an edit
    if (channelOf(cid).kind == CH_VOICE) {
        if (g_voiceChat != cid) openVoiceChat(cid);
    } else if (cid != g_selChan) {
        selectChannel(cid);
    }
    startJump(cid, mid);
}

void loadNewest(long long cid) {
    const ChanState& chan = chanStateOf(cid);
    if (chan.missingFrom) startJump(cid, PRESENT);
    else if (!chan.loaded || chan.refused) requestHistory(cid, 0);
}

void showPresent() {
    g_jumpMid = 0;
    g_scrollTo[SCROLL_MESSAGES] = 0;
    if (chanStateOf(g_selChan).missingFrom) startJump(g_selChan, PRESENT);
    repaint();
}

bool bringsJump(long long cid, long long before, const std::vector<Msg>& page) {
    if (cid != g_jumpCid || !reviewJump(cid)) return false;
    if (g_jumpMid == PRESENT) return !before;
    if (before != g_jumpMid + 1) return false; // not the page that ends with that message
    const bool there = !page.empty() && page.back().mid == g_jumpMid;
    if (!there) tellNotFound();
    return there;
}

bool endJump(long long cid) { return cid == g_jumpCid && std::exchange(g_jumpMid, 0); }

void viewPlaced() { g_placedAt = g_scrollTo[SCROLL_MESSAGES]; }
bool userScrolled() { return std::abs(g_scrollTo[SCROLL_MESSAGES] - g_placedAt) > 1; } // a touchpad may move by less

// A jump ends if the user scrolls, types or opens another channel meanwhile. But typing doesn't end a jump to the
// newest messages: a user who has just sent a message may write the next one while they load.
bool reviewJump(long long cid) {
    const bool writes = g_jumpMid != PRESENT && g_jump.typed != g_lettersTyped;
    if (cid != g_jumpCid || userScrolled() || writes) g_jumpMid = 0;
    return g_jumpMid;
}

long long pageForJump(const ChanState& chan) {
    if (g_jumpMid && coversMessage(chan, g_jumpMid)) tellNotFound();
    if (GetTickCount() - g_jump.began >= JUMP_MS) g_jumpMid = 0;
    return g_jumpMid && g_jumpMid != PRESENT ? pageWith(chan, g_jumpMid) : g_jumpMid;
}

void paintPresentPill(const RECT& a, long long cid) {
    if (g_jumpMid) frameIn(JUMP_SHOWS);
    const bool loads = g_jumpMid && GetTickCount() - g_jump.began >= JUMP_SHOWS;
    if (!loads && !readsFarBack(cid)) return;
    int w = px(160), x = (a.left + a.right - w) / 2, y = a.bottom - px(44);
    RECT pill{x, y, x + w, y + px(32)};
    shadow(pill, 16 * g_dpi, px(10), 120);
    fillR(pill, 16 * g_dpi, mix(C.accent, C.accentHover, hovT(pill)));
    txt(loads ? L"Loading..." : L"Jump to present", pill, F[FONT_LABEL], C.onAccent, TEXT_CENTRE);
    hit(pill, showPresent);
}
