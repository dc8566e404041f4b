#include "messages/view/toolbar.h"

#include <optional>

#include "messages/composer/emojipanel.h"
#include "messages/composer/send.h"
#include "messages/view/menu.h"
#include "messages/view/reactions.h"
#include "messages/view/select.h"
#include "store/messages.h"
#include "ui/ink.h"
#include "ui/nextframe.h"
#include "ui/ui.h"
#include "ui/writing.h"

long long g_hbMid = 0;
RECT g_hbRect;
bool g_hbShown = false;

namespace {

const char* const QR[3] = {"\U0001F525", "\U0001F602", "\U0001F44D"}; // the quick reactions
const int GAP = 9; // between the quick reactions and the other buttons

void quickReaction(RECT r, long long mid, const char* emoji) {
    float over = hovT(r);
    if (over > 0.01f) fillR(r, 8 * g_dpi, C.hover, BYTE(over * 255));
    const int margin = (r.right - r.left - px(20)) / 2;
    drawEmoji(emoji, r.left + margin, r.top + margin, px(20));
    tip(r, L"React");
    hit(r, [mid, emoji] { react(mid, emoji); });
}

// Returns the painters of the buttons from left to right, the reactions first.
std::vector<std::function<void(RECT)>> buttonsFor(const ListView& view, const Msg& msg) {
    const long long mid = msg.mid;
    const bool mine = msg.uid == g_me.id;
    std::vector<std::function<void(RECT)>> all;
    auto add = [&](Ic glyph, const wchar_t* name, Action act, bool on = false) {
        all.push_back([=](RECT r) { iconButton(r, glyph, act, on, 0, name); });
    };
    if (view.mayReact) {
        for (const char* emoji : QR) all.push_back([=](RECT r) { quickReaction(r, mid, emoji); });
        add(Ic::Smile, L"Add reaction", [mid](const RECT& r) { openEmojiPicker(mid, toScreen(r)); });
    }
    add(Ic::Reply, L"Reply", [mid] { startReply(mid); });
    if (mine && view.mayWrite) add(Ic::Pencil, L"Edit", [mid] { editMessage(mid); });
    if (view.mayPin)
        add(
            Ic::Pin, msg.pin ? L"Unpin" : L"Pin message", [mid, on = !msg.pin] { setPinned(mid, on); }, msg.pin);
    if (held(VK_SHIFT) && (mine || view.mayManage))
        all.push_back([mid](RECT r) {
            fillR(r, 8 * g_dpi, soft(C.raised, RED, 0.12f + 0.18f * hovT(r)));
            iconButton(
                r, Ic::Trash2, [mid] { deleteMsg(mid); }, false, ink(RED), L"Delete (Shift: no question)");
        });
    add(Ic::Ellipsis, L"More", about(mid, [msg, rights = ListRights(view)] { messageMenu(msg, rights); }));
    return all;
}

// ---- where it stands ----

struct Height {
    int dy, button, margin; // distance from the row's top, size of a button, space around it; at scale 1
    bool overText = false;  // may cover text if no place is free
};
const Height HEIGHTS[] = {
    {-16, 32, 3},       {-6, 32, 3},  // between two lines of text
    {-38, 32, 3, true},               // above the row
    {2, 32, 3, true},                 // in it
    {-2, 24, 2},        {-25, 24, 2}, // small, between two lines of links
};

struct Place {
    bool left = false; // at the left end, if the right one is not free
    Height height = HEIGHTS[0];
    size_t cut = 0; // number of buttons left out for lack of room
};

// True if no control lies there, and no text either, unless the toolbar may cover that.
bool isFree(RECT box, bool mayCoverText) {
    auto meets = [&box](const RECT& r) {
        RECT common;
        return IntersectRect(&common, &r, &box);
    };
    for (const Hit& h : g_ctx->hits)
        if ((h.click || (h.drag && !h.text)) && meets(h.rect)) return false;
    InflateRect(&box, 0, -px(6)); // the room above and below the letters of a line may be covered
    for (const TBox& text : g_tboxes)
        for (const RtPiece& p : text.layout->pieces)
            if (!mayCoverText && meets({text.x + p.x, text.y + p.y, text.x + p.x + p.w, text.y + p.y + p.h}))
                return false;
    return true;
}

bool hasRested() {
    constexpr int REST = 250; // ms
    const double rest = g_lastInputAt + REST - preciseMs();
    if (rest > 0) frameIn(unsigned(rest) + 1);
    return rest <= 0;
}

// While the mouse button is down the toolbar stays with its message, even if new messages move that.
bool isPressed() { return g_ctx->mouseDown && g_ctx->pressed.click && !g_ctx->drag; }

// Returns the first free place. If that is above the row, over text or too small for all buttons, returns nothing until
// the pointer rests: it may be on its way there, or leave more room.
template <class BoxAt>
std::optional<Place> choosePlace(const ListView& view, const MsgRow& row, size_t buttons, BoxAt boxAt) {
    for (size_t cut = 0; cut < buttons; cut++)
        for (bool overText : {false, true})
            for (bool left : {false, true})
                for (const Height& height : HEIGHTS) {
                    const Place place{left, height, cut};
                    const RECT box = boxAt(place);
                    const bool inView = box.top >= view.area.top;
                    if (!inView || hovered(box) || !isFree(box, overText && height.overText)) continue;
                    const bool hidesNothing = !cut && !overText && box.bottom > row.top;
                    return hidesNothing || hasRested() ? std::optional(place) : std::nullopt;
                }
    return {};
}

} // namespace

bool toolbarHolds() {
    const POINT& p = g_ctx->mouse;
    const bool beside = p.y >= g_hbRect.top && p.y < g_hbRect.bottom;
    return g_hbMid && (isPressed() || (beside && (PtInRect(&g_hbRect, p) || !hasRested())));
}

void paintHoverToolbar(const ListView& view, const Msg& msg, const MsgRow& row) {
    static Place place; // kept while its row stays where it is
    static POINT corner{};
    const auto buttons = buttonsFor(view, msg);
    const size_t quick = view.mayReact ? std::size(QR) : 0;
    auto boxAt = [&](const Place& at) {
        const auto [dy, button, margin, overText] = at.height;
        const int width = int(buttons.size() - at.cut) * px(button) + px(8) + (at.cut < quick ? px(GAP) : 0);
        const int x = at.left ? view.textX : view.area.right - px(24) - width;
        const int top = std::max(row.top, int(view.area.top)) + px(dy); // the row's top may be out of view
        return RECT{x, top, x + width, top + px(button + 2 * margin)};
    };
    if (g_hbMid != msg.mid || (!isPressed() && (corner.x != view.area.right || corner.y != row.top))) {
        const std::optional<Place> chosen = choosePlace(view, row, buttons.size(), boxAt);
        if (!chosen) return;
        place = *chosen;
        corner = {view.area.right, row.top};
    }
    const RECT box = boxAt(place);
    g_hbShown = true;
    g_hbMid = msg.mid;
    g_hbRect = box;

    shadow(box, 11 * g_dpi, px(8), 90);
    fillR(box, 11 * g_dpi, C.raised);
    strokeR(box, 11 * g_dpi, C.border);
    hit(box); // also covers the gaps between the buttons
    const int side = px(place.height.button), top = box.top + px(place.height.margin);
    int x = box.left + px(4);
    for (size_t i = place.cut; i < buttons.size(); i++) {
        if (i == quick && place.cut < quick) {
            fillRect({x + px(4), box.top + px(9), x + px(4) + 1, box.bottom - px(9)}, C.border);
            x += px(GAP);
        }
        buttons[i]({x, top, x + side, top + side});
        x += side;
    }
}
