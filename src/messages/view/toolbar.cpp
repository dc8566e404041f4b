#include "messages/view/toolbar.h"

#include "messages/composer/emojipanel.h"
#include "messages/composer/send.h"
#include "messages/view/menu.h"
#include "messages/view/reactions.h"
#include "messages/view/richtext.h"
#include "store/messages.h"
#include "ui/ink.h"
#include "ui/ui.h"

long long g_hbMid = 0;
RECT g_hbRect;
bool g_hbShown = false, g_hbShift = false, g_hbTimer = false;

namespace {

const char* const QR[3] = {"\U0001F525", "\U0001F602", "\U0001F44D"}; // the quick reactions
const int BUTTON = 32, GAP = 9;

bool shiftHeld() { return GetKeyState(VK_SHIFT) & 0x8000; }

void quickReaction(RECT r, long long mid, const char* emoji) {
    float over = hovT(r);
    if (over > 0.01f) fillR(r, 8 * g_dpi, C.hover, BYTE(over * 255));
    drawEmoji(emoji, r.left + px(6), r.top + px(6), px(20));
    tip(r, L"React");
    hit(r, [mid, emoji] { react(mid, emoji); });
}

void pickAt(long long mid, const RECT& r) { openEmojiPicker(mid, toScreen(r)); }

void editById(long long mid) {
    if (const Msg* msg = findMsg(mid)) startEdit(*msg);
}

} // namespace

// It is higher than a row, and leaves the beginnings of two texts free: its own and that of the message above.
static POINT placeOf(const ListView& view, const Msg& msg, const Msg* above, const MsgRow& row, int width) {
    const int right = view.area.right - px(24) - width, high = row.top - px(16);
    const bool leftward = beginsRight(msg), aboveRight = above && beginsRight(*above);
    if (row.header) return {right, aboveRight ? row.top + px(2) : high}; // its text begins further down
    // Where the one above begins at this side it keeps to its own line.
    return {leftward ? view.textX : right, above && leftward != aboveRight ? row.top - px(6) : high};
}

void paintHoverToolbar(const ListView& view, const Msg& msg, const Msg* above, const MsgRow& row) {
    long long mid = msg.mid;
    bool mine = msg.uid == g_me.id, mayDelete = shiftHeld() && (mine || view.mayManage);
    int buttons = 2 + mine + view.mayPin + mayDelete + (view.mayReact ? 4 : 0);
    int width = buttons * px(BUTTON) + px(8) + (view.mayReact ? px(GAP) : 0);
    auto [left, top] = placeOf(view, msg, above, row, width);
    if (top < view.area.top) top = std::max(row.top, int(view.area.top)) + px(2); // no room above the first row
    RECT box{left, top, left + width, top + px(38)};

    g_hbShown = true;
    g_hbShift = shiftHeld();
    g_hbMid = mid;
    g_hbRect = box;
    if (!g_hbTimer) {
        SetTimer(g_hwnd, TIMER_SHIFT, 60, nullptr);
        g_hbTimer = true;
    }

    shadow(box, 11 * g_dpi, px(8), 90);
    fillR(box, 11 * g_dpi, C.raised);
    strokeR(box, 11 * g_dpi, C.border);
    hit(box); // the gaps between the buttons belong to it, too
    int x = left + px(4);
    auto next = [&] {
        RECT r{x, top + px(3), x + px(BUTTON), top + px(3) + px(BUTTON)};
        x += px(BUTTON);
        return r;
    };
    if (view.mayReact) {
        for (const char* emoji : QR) quickReaction(next(), mid, emoji);
        fillRect({x + px(4), top + px(9), x + px(4) + 1, box.bottom - px(9)}, C.border);
        x += px(GAP);
        iconButton(
            next(), Ic::Smile, [mid](const RECT& r) { pickAt(mid, r); }, false, 0, L"Add reaction");
    }
    iconButton(
        next(), Ic::Reply, [mid] { startReply(mid); }, false, 0, L"Reply");
    if (mine)
        iconButton(
            next(), Ic::Pencil, [mid] { editById(mid); }, false, 0, L"Edit");
    if (view.mayPin)
        iconButton(
            next(), Ic::Pin, [mid, on = !msg.pin] { setPinned(mid, on); }, msg.pin, 0,
            msg.pin ? L"Unpin" : L"Pin message");
    if (mayDelete) {
        RECT r = next();
        fillR(r, 8 * g_dpi, soft(C.raised, RED, 0.12f + 0.18f * hovT(r)));
        iconButton(
            r, Ic::Trash2, [mid] { deleteMsg(mid); }, false, ink(RED), L"Delete (Shift: no question)");
    }
    iconButton(next(), Ic::Ellipsis, about(mid, [msg, manage = view.mayManage] { messageMenu(msg, manage); }), false, 0,
               L"More");
}

void hoverToolbarTick() {
    if (g_hbShown) {
        if (shiftHeld() != g_hbShift) repaint();
        return;
    }
    KillTimer(g_hwnd, TIMER_SHIFT);
    g_hbTimer = false;
}
