#include "messages/view/chat.h"

#include "base/text.h"
#include "messages/call/room.h"
#include "messages/composer/bar.h"
#include "messages/navigation.h"
#include "messages/view/list.h"
#include "messages/view/pins.h"
#include "messages/view/search.h"
#include "messages/view/strip.h"
#include "modals/actions.h"
#include "people/card.h"
#include "people/members.h"
#include "people/presence.h"
#include "store/caches.h"
#include "store/people.h"
#include "store/permissions.h"
#include "store/records.h"
#include "store/screen.h"
#include "ui/ink.h"
#include "ui/ui.h"
#include "voice/calls.h"
#include "voice/share.h"

bool g_showMembers = true;

namespace {

const int HEADER = 64, WIDE = 1080, MEMBERS_W = 264, PROFILE_W = 300;

bool wide() { return g_W >= px(WIDE); }

void togglePanel() {
    g_showMembers = !g_showMembers;
    repaint();
}

void paintNothingHere(const RECT& a) {
    int cx = (a.left + a.right) / 2, y = (a.top + a.bottom) / 2 - px(50);
    txt(L"Nothing here yet", {a.left, y, a.right, y + px(30)}, F[FONT_HEADING], C.text, TEXT_CENTRE);
    txt(L"Create a text channel to start talking.", {a.left, y + px(30), a.right, y + px(54)}, F[FONT_SMALL],
        C.textMuted, TEXT_CENTRE);
    long long gid = g_selGuild;
    if (gid && permsOf(gid, g_me.id) & Perm::ManageChannels)
        button({cx - px(80), y + px(70), cx + px(80), y + px(110)}, L"Create channel", BtnKind::Accent,
               [gid] { openCreateChannel(gid, CH_TEXT, 0); });
}

// Paints the panel beside the chat and returns where the chat ends.
int paintSidePanel(const RECT& a, long long cid, const Channel& c) {
    if (!wide() || !g_showMembers || c.kind == CH_VOICE) return a.right;
    if (c.kind != CH_DM) {
        paintMembers({a.right - px(MEMBERS_W), a.top, a.right, a.bottom}, c.gid);
        return a.right - px(MEMBERS_W);
    }
    if (cid == g_myVoice && stagedStream()) return a.right; // the stream needs the room
    paintDmProfile({a.right - px(PROFILE_W), a.top, a.right, a.bottom}, cid);
    return a.right - px(PROFILE_W);
}

// ---- header: title ----

void showPartner(long long uid, RECT face) { openProfileCard(uid, 0, toScreen(face)); }

void paintPartner(int x, int top, int end, long long peer) {
    needName(peer); // also loads whether I may write to this person
    std::string status = ustatus(peer);
    RECT face{x, top + px(13), x + px(38), top + px(51)};
    avatar(face.left, face.top, px(38), peer, wname(peer), status, C.panel);
    hit(face, [peer](const RECT& r) { showPartner(peer, r); });
    x += px(50);
    txt(wname(peer), {x, top + px(10), std::max(end, x + px(60)), top + px(34)}, F[FONT_HEADING], C.text);
    const User& user = userOf(peer);
    bool custom = !user.custom.empty() && status != "offline";
    txt(custom ? W(user.custom) : statusText(status), {x, top + px(33), std::max(end, x + px(60)), top + px(51)},
        F[FONT_CAPTION], status == "online" ? ink(GREEN) : C.textMuted);
}

std::wstring firstLine(const std::wstring& text) {
    size_t end = text.find(L'\n');
    return end == std::wstring::npos ? text : text.substr(0, end) + L" ...";
}

void paintChannelTitle(int x, int top, int end, long long cid, const Channel& c) {
    std::wstring title = W(c.name), sub = W(c.topic), topic = sub;
    if (c.kind == CH_VOICE) {
        RECT tile{x, top + px(13), x + px(38), top + px(51)};
        COLORREF ground = soft(C.panel, GREEN, 0.18f);
        fillR(tile, 12 * g_dpi, ground);
        icon(Ic::Volume2, x + 10 * g_dpi, tile.top + 10 * g_dpi, 18 * g_dpi, ink(GREEN, ground));
        x += px(50);
        sub = std::to_wstring(roomMembers(cid).size()) + L" in the call";
        const std::wstring whole = L"Chat in " + title;
        if (x + textSize(F[FONT_TITLE], whole) < end) title = whole;
        else sub.clear();
        topic.clear();
    } else if (c.priv) {
        icon(Ic::Lock, float(x), top + (px(HEADER) - 20 * g_dpi) / 2, 20 * g_dpi, C.textDim);
        x += px(28);
    } else {
        title = L"# " + isolated(title);
    }
    int titleEnd = std::min(x + textSize(F[FONT_TITLE], title) + px(4), std::max(end, x + px(60)));
    txt(title, {x, top, titleEnd, top + px(HEADER)}, F[FONT_TITLE], C.text);
    RECT subBox{titleEnd + px(10), top, end, top + px(HEADER)};
    if (sub.empty() || subBox.right - subBox.left < px(40)) return;
    txt(firstLine(sub), subBox, F[FONT_SMALL], C.textMuted);
    if (!topic.empty()) tip(subBox, topic.size() <= 200 ? topic : topic.substr(0, 200) + L"...");
}

// ---- header: controls, placed from the right ----

void outlinedButton(RECT r, Ic glyph, Action onClick, const wchar_t* label) {
    iconButton(r, glyph, std::move(onClick), false, 0, label, 18);
    strokeR(r, 9 * g_dpi, C.border);
}

// Returns the left end of the controls. `listHidden`: there is no panel beside the chat.
int paintControls(int left, int right, int top, long long cid, const Channel& c, bool listHidden) {
    bool narrow = right - left < px(c.kind != CH_TEXT ? 640 : 560); // then the controls shrink
    int w = narrow ? px(120) : std::clamp((right - left) / 3, px(220), px(300)), y = top + px(13), bottom = y + px(38);
    RECT search{right - px(24) - w, y, right - px(24), bottom};
    searchBox(search, cid);
    RECT pins{search.left - px(48), y, search.left - px(10), bottom};
    outlinedButton(
        pins, Ic::Pin, [cid](const RECT& r) { openPins(cid, r); }, L"Pinned messages");
    int end = pins.left - px(8);
    if (c.kind == CH_DM) {
        RECT profile{end - px(38), y, end, bottom};
        const bool shown = wide() && g_showMembers;
        // A narrow window has no room for the panel: there the profile opens as a card.
        const auto open = [peer = c.peer](const RECT& r) {
            if (wide()) togglePanel();
            else showPartner(peer, r);
        };
        iconButton(profile, Ic::User, open, shown, 0, shown ? L"Hide profile" : L"Show profile", 18);
        if (!accountExists(c.peer) && cid != g_myVoice) return profile.left;
        RECT call{profile.left - px(narrow ? 44 : 106), y, profile.left - px(narrow ? 6 : 10), bottom};
        const wchar_t* label = cid == g_myVoice ? L"In call" : L"Call";
        auto join = [cid] { joinVoice(cid, false); };
        if (narrow) iconButton(call, Ic::Phone, join, cid == g_myVoice, ink(GREEN), label, 18);
        else button(call, label, cid == g_myVoice ? BtnKind::Neutral : BtnKind::Success, join, Ic::Phone);
        return call.left;
    }
    if (c.kind == CH_VOICE) {
        bool inCall = cid == g_myVoice;
        button(
            {end - px(150), y, end, bottom}, inCall ? L"Back to the call" : L"Join the call",
            inCall ? BtnKind::Neutral : BtnKind::Success, [cid] { selectChannel(cid); }, Ic::Volume2);
        return end - px(150);
    }
    if (!wide() || !listHidden) return pins.left;
    outlinedButton({end - px(38), y, end, bottom}, Ic::Users, togglePanel, L"Show people");
    return end - px(38);
}

int g_composerH = 0; // height of the composer in the last frame, with the bars above the field

// Paints the call of a conversation above its messages. Returns where the messages begin.
int paintCallStage(const RECT& a, int y, int right, long long cid) {
    if (roomMembers(cid).empty() && cid != g_myVoice) return y;
    bool watching = stagedStream() && cid == g_myVoice;
    int room = a.bottom - y;
    int h = std::min(px(330), std::max(room - g_composerH - px(110), px(112))); // the last messages stay in sight
    if (watching) h = g_stageFull ? room - px(160) : std::min(room * 3 / 5, px(520));
    h = std::min(h, std::max(room - g_composerH, px(112))); // the composer needs room, but so do the call's buttons
    RECT stage{a.left, y, right, y + h};
    fillRect(stage, C.bg);
    hline(a.left, right, stage.bottom, C.alt);
    paintVoiceRoom(stage, cid, true);
    return stage.bottom + 1;
}

} // namespace

void paintChat(RECT a) {
    auto found = g_channels.find(g_selChan);
    if (found == g_channels.end()) return paintNothingHere(a);
    long long cid = found->first;
    const Channel c = found->second; // a copy, because painting may change the records
    if (c.kind == CH_VOICE && cid != g_voiceChat) return paintVoiceRoom(a, cid, false);

    int right = paintSidePanel(a, cid, c);
    int controls = paintControls(a.left, right, a.top, cid, c, right == a.right);
    if (c.kind == CH_DM) paintPartner(a.left + px(24), a.top, controls - px(14), c.peer);
    else paintChannelTitle(a.left + px(24), a.top, controls - px(14), cid, c);
    hline(a.left, right, a.top + px(HEADER), C.alt);

    int y = a.top + px(HEADER) + 1;
    if (int h = paintNotices(a.left + px(24), y + px(14), right - a.left - px(48))) y += h + px(14);
    if (c.kind == CH_DM) y = paintCallStage(a, y, right, cid);
    int listBottom = a.bottom;
    paintComposer({a.left, y, right, a.bottom}, cid, listBottom);
    // A call above the messages adapts to the composer's new height in the next frame.
    g_animating |= std::exchange(g_composerH, int(a.bottom) - listBottom) != a.bottom - listBottom;
    paintMessages({a.left, y, right, listBottom}, cid);
}
