#include "messages/view/reactions.h"

#include "base/text.h"
#include "messages/composer/emojipanel.h"
#include "messages/view/menu.h"
#include "modals/actions.h"
#include "modals/requests.h"
#include "store/messages.h"
#include "ui/ink.h"
#include "ui/ui.h"

namespace {

const int CHIP_H = 28, GAP = 6;

bool isMine(const Reaction& r) { return std::find(r.users.begin(), r.users.end(), g_me.id) != r.users.end(); }

// Returns the request that would set my reaction to what the records say already, for latest() and sendWhole().
Pkt storedReaction(long long mid, const std::string& emoji) {
    bool on = false;
    if (const Msg* msg = findMsg(mid))
        for (const Reaction& r : msg->rx) on |= r.emoji == emoji && isMine(r);
    return Pkt("react").s("mid", mid).s("emoji", emoji).s("on", on ? 1 : 0);
}

std::map<long long, std::set<std::string>> g_reacted; // reactions that I have changed in this run, by message

// Returns the message's reactions, with my own as I have changed them, even if the service hasn't answered yet.
std::vector<Reaction> shownReactions(const Msg& msg) {
    std::vector<Reaction> all = msg.rx;
    for (const std::string& emoji : lookUp(g_reacted, msg.mid)) {
        auto chip = std::ranges::find(all, emoji, &Reaction::emoji);
        if (chip == all.end()) chip = all.insert(chip, {emoji, {}});
        std::erase(chip->users, g_me.id);
        if (latest(storedReaction(msg.mid, emoji)).g("on") == "1") chip->users.push_back(g_me.id);
        if (chip->users.empty()) all.erase(chip);
    }
    return all;
}

std::wstring whoReacted(const Reaction& r) {
    const size_t NAMED = 6;
    std::wstring text;
    for (size_t i = 0; i < r.users.size() && i < NAMED; i++) text += (i ? L", " : L"") + isolated(wname(r.users[i]));
    if (r.users.size() > NAMED) text += L" and " + std::to_wstring(r.users.size() - NAMED) + L" more";
    return text + L" reacted";
}

void drawChip(RECT chip, long long mid, const Reaction& r, bool interactive) {
    bool mine = isMine(r);
    float over = hovT(chip);
    fillR(chip, 9 * g_dpi, mine ? soft(C.panel, C.accent, 0.18f) : mix(C.nav, C.raised, over));
    strokeR(chip, 9 * g_dpi, mine ? C.accent : mix(C.alt, C.border, over));
    drawEmoji(r.emoji, chip.left + px(8), (chip.top + chip.bottom - px(20)) / 2, px(20));
    txt(std::to_wstring(r.users.size()), {chip.left + px(32), chip.top, chip.right - px(2), chip.bottom}, F[FONT_LABEL],
        mine ? ink(C.accentHover, soft(C.panel, C.accent, 0.18f)) : C.textDim);
    if (hovered(chip)) tip(chip, whoReacted(r));
    if (!interactive) return;
    hit(chip, about(std::to_string(mid) + r.emoji, [mid, emoji = r.emoji] { react(mid, emoji); }));
}

void drawAddButton(RECT r, long long mid) {
    float over = hovT(r);
    if (over > 0.01f) {
        fillR(r, 9 * g_dpi, C.raised, BYTE(255 * over));
        strokeR(r, 9 * g_dpi, C.border, 1, BYTE(255 * over));
    }
    icon(Ic::Smile, r.left + 8 * g_dpi, r.top + 5 * g_dpi, 18 * g_dpi, mix(C.textMuted, C.text, over));
    tip(r, L"Add reaction");
    hit(r, [mid](const RECT& button) { openEmojiPicker(mid, toScreen(button)); });
}

} // namespace

int reactionRow(const Msg& msg, int x, int y, int width, bool draw, bool interactive) {
    const std::vector<Reaction> reactions = shownReactions(msg);
    if (reactions.empty()) return 0;
    int cx = x, cy = y;
    auto next = [&](int w) {
        if (cx + w > x + width && cx > x) {
            cx = x;
            cy += px(CHIP_H) + px(GAP);
        }
        RECT r{cx, cy, cx + w, cy + px(CHIP_H)};
        cx += w + px(GAP);
        return r;
    };
    for (const Reaction& r : reactions) {
        RECT chip = next(px(20) + textSize(F[FONT_LABEL], std::to_wstring(r.users.size())) + px(24));
        if (draw) drawChip(chip, msg.mid, r, interactive);
    }
    if (interactive) {
        RECT add = next(px(34));
        if (draw) drawAddButton(add, msg.mid);
    }
    return cy + px(CHIP_H) - y;
}

void react(long long mid, const std::string& emoji) {
    if (!onlineOrToast()) return;
    g_reacted[mid].insert(emoji);
    auto stored = [mid, emoji] { return storedReaction(mid, emoji); };
    sendWhole(stored, stored().s("on", latest(stored()).g("on") == "1" ? 0 : 1));
}

void openEmojiPicker(long long mid, RECT anchor) {
    openEmojiPanel(
        anchor, [mid](const std::string& emoji) { react(mid, emoji); }, L"Add reaction");
}
