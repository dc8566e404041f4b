/*
 * Paints the column of calls now running in voice channels. With each paint liveCalls() builds the
 * list anew from the voice states, and paintCall() draws one card for each call, with a preview if
 * somebody shares a screen, and returns its height so that the next card can go below. Nothing is
 * kept between paints.
 */
#include "base/text.h"
#include "messages/call/tiles.h"
#include "messages/navigation.h"
#include "people/badges.h"
#include "servers/home.h"
#include "store/records.h"
#include "ui/ink.h"
#include "ui/ui.h"
#include "voice/calls.h"
#include "voice/share.h"

namespace {

struct Call {
    long long cid = 0;
    std::vector<long long> members;
    long long streamer = 0; // the first member who shares a screen
};

std::vector<Call> liveCalls() {
    // A set, because several people in one room must give one call. It also orders the rooms by
    // id, which decides between equals in the sort below.
    std::set<long long> rooms;
    for (auto& [uid, state] : g_voice)
        if (channelOf(state.cid).kind == CH_VOICE) rooms.insert(state.cid);
    std::vector<Call> calls;
    for (long long cid : rooms) {
        Call call{cid, roomMembers(cid)};
        for (long long uid : call.members) {
            // My own sharing is read from g_streaming, that of others from their voice state.
            if (!(uid == g_me.id ? g_streaming : voiceOf(uid).stream)) continue;
            call.streamer = uid;
            break;
        }
        calls.push_back(std::move(call));
    }
    // Compares with `>` for descending order: shared screens first, then the larger calls. Two
    // people with a screen come before nine without.
    std::stable_sort(calls.begin(), calls.end(), [](const Call& a, const Call& b) {
        return std::make_pair(a.streamer != 0, a.members.size()) > std::make_pair(b.streamer != 0, b.members.size());
    });
    return calls;
}

void paintPreview(RECT box, long long streamer) {
    fillR(box, 12 * g_dpi, RGB(11, 12, 14));
    int w = box.right - box.left - px(4), h = box.bottom - box.top - px(4);
    // The largest 16:9 picture that fits: in 240 x 96 the height limits the width to 96 * 16 / 9 =
    // 170, which gives a height of 95.
    int pw = std::min(w, h * 16 / 9), ph = pw * 9 / 16, cx = (box.left + box.right) / 2,
        cy = (box.top + box.bottom) / 2;
    RECT picture{cx - pw / 2, cy - ph / 2, cx - pw / 2 + pw, cy - ph / 2 + ph};
    if (g_watching != streamer || !drawStream(streamer, picture))
        icon(Ic::Monitor, cx - 16 * g_dpi, box.top + 26 * g_dpi, 32 * g_dpi, C.textMuted);
    std::wstring label = isolated(wname(streamer)) + L"'s screen";
    int top = box.bottom - px(28), left = box.left + px(8);
    RECT pill{left, top, std::min(left + textSize(F[FONT_CAPTION], label) + px(16), int(box.right) - px(8)),
              top + px(22)};
    fillR(pill, 7 * g_dpi, BLACK, 170);
    txt(label, pill, F[FONT_CAPTION], WHITE, TEXT_CENTRE | DT_END_ELLIPSIS);
}

std::wstring namesOf(const std::vector<long long>& members) {
    std::wstring names;
    // Three names at most: five members give three names and " +2".
    for (size_t i = 0; i < members.size() && i < 3; i++) names += (i ? L", " : L"") + isolated(wname(members[i]));
    if (members.size() > 3) names += L" +" + std::to_wstring(members.size() - 3);
    return names;
}

void paintMembersRow(int l, int r, int y, const Call& call) {
    int shown = std::min(int(call.members.size()), 4);
    for (int i = 0; i < shown; i++) {
        voiceAvatar(l + px(14) + i * px(20), y + px(2), px(28), call.members[size_t(i)], C.raised);
    }
    txt(namesOf(call.members), {l + px(28) + shown * px(20), y, l + px(190), y + px(32)}, F[FONT_CAPTION], C.textDim);
    // Copied for the handler, since `call` belongs to a list that is gone when the paint ends.
    long long cid = call.cid;
    if (cid == g_myVoice)
        txt(L"You're here", {r - px(100), y, r - px(14), y + px(32)}, F[FONT_CAPTION], ink(GREEN), TEXT_RIGHT);
    else button({r - px(76), y, r - px(14), y + px(32)}, L"Join", BtnKind::Success, [cid] { selectChannel(cid); });
}

int paintCall(int l, int r, int y, const Call& call) { // returns the height
    const Channel& c = channelOf(call.cid);
    const Guild& g = guildOf(c.gid);
    // The members row starts at 172 with a preview and at 62 without; its height of 32 and a
    // margin of 10 make 214 and 104.
    int h = px(call.streamer ? 214 : 104);
    RECT card{l, y, r, y + h};
    fillR(card, 16 * g_dpi, C.raised);
    strokeR(card, 16 * g_dpi, C.border);
    drawGuildIcon(g, l + px(14), y + px(14), px(36), 11 * g_dpi);
    txt(W(c.name), {l + px(60), y + px(13), l + px(202), y + px(33)}, F[FONT_BODY_STRONG], C.text);
    txt(W(g.name), {l + px(60), y + px(33), l + px(202), y + px(51)}, F[FONT_CAPTION], C.textMuted);
    int row = y + px(62);
    if (call.streamer) {
        badge(r - px(52), y + px(20), L"LIVE", RED);
        paintPreview({l + px(14), y + px(62), r - px(14), y + px(162)}, call.streamer);
        row = y + px(172);
    }
    paintMembersRow(l, r, row, call);
    return h;
}

} // namespace

void paintHappening(RECT col) {
    fillRect(col, C.nav);
    int l = col.left + px(14), r = col.right - px(14), y = col.top + px(58);
    txt(L"Happening now", {l + px(4), col.top + px(18), r, col.top + px(44)}, F[FONT_HEADING], C.text);
    auto calls = liveCalls();
    if (calls.empty()) {
        txt(L"Nothing live right now. Calls and screen shares in your servers show up here.",
            {l + px(4), y, r - px(4), y + px(60)}, F[FONT_SMALL], C.textMuted, DT_WORDBREAK);
        return;
    }
    RECT list{col.left, y, col.right, col.bottom};
    Clip clip(list);
    // Click regions added from here on are cut to the list at the end, so a card that is half out
    // of view can't be clicked outside it.
    size_t regions = g_ctx->hits.size();
    for (size_t i = 0; i < calls.size() && y < col.bottom; i++) y += paintCall(l, r, y, calls[i]) + px(12);
    clipHits(regions, list);
}
