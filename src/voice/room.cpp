// A voice room on the screen: who is in it, the way in and out, and the way to its chat.
#include "base/text.h"
#include "modals/stack.h"
#include "net/session.h"
#include "servers/menus.h"
#include "servers/sidebar.h"
#include "store/prefs.h"
#include "store/records.h"
#include "ui/ui.h"
#include "voice/audio.h"
#include "voice/calls.h"
#include "voice/share.h"

namespace {

// Sizes before scaling: each use passes them through px().
const int HEAD = 64, FOOT = 96, GAP = 14;

void showChannels() {
    g_hideChannels = false;
    repaint();
}

void paintHead(const RECT& r, long long cid, const Channel& c) {
    int x = r.left + px(24), y = r.top + px(13);
    if (g_hideChannels) {
        iconButton({x, y, x + px(38), y + px(38)}, Ic::ChevronRight, showChannels, false, 0, L"Show channels", 18);
        x += px(48);
    }
    icon(Ic::Volume2, float(x), r.top + 22 * g_dpi, 20 * g_dpi, GREEN);
    // The button starts 164 from the right edge, so a long name ends 16 before it.
    int end = r.right - px(180);
    txt(W(c.name), {x + px(30), r.top, end, r.top + px(HEAD)}, F[FONT_TITLE], C.text);
    button(
        {r.right - px(164), y, r.right - px(24), y + px(38)}, L"Open chat", BtnKind::Neutral,
        [cid] { openVoiceChat(cid); }, Ic::MessageSquare);
}

void paintPerson(const RECT& tile, long long uid, long long gid) {
    // The avatar takes two fifths of the tile's shorter side, within limits: at a scale of 1, a
    // tile of 360 x 270 gives 108, which is cut to 96.
    int w = tile.right - tile.left, h = tile.bottom - tile.top,
        size = std::clamp(std::min(w, h) * 2 / 5, px(32), px(96));
    bool speaking = g_audio.speaking(uid);
    const VoiceState& state = voiceOf(uid);
    fillR(tile, 16 * g_dpi, C.raised);
    strokeR(tile, 16 * g_dpi, speaking ? GREEN : C.border, speaking ? 2 * g_dpi : 1);
    int cx = (tile.left + tile.right) / 2, top = tile.top + (h - size) / 2 - px(10);
    avatar(cx - size / 2, top, size, uid, wname(uid), "", C.raised, speaking);

    // For myself the local settings count instead of the state in the records. Whoever is deafened
    // also counts as muted.
    bool mute = uid == g_me.id ? g_prefs.mute || g_prefs.deaf : state.mute || state.deaf;
    bool deaf = uid == g_me.id ? g_prefs.deaf : state.deaf;
    std::wstring name = wname(uid);
    // Both a flag and a width: 0 means no icon, otherwise it is the room that the icon takes to
    // the left of the name. `smute` counts for me too, because g_prefs doesn't contain it.
    int marks = mute || state.smute ? px(20) : 0;
    int tw = std::min(textSize(F[FONT_LABEL], name), w - px(24) - marks), x = cx - (tw + marks) / 2,
        y = tile.bottom - px(34);
    if (marks) icon(deaf ? Ic::HeadphoneOff : Ic::MicOff, float(x), y + 3 * g_dpi, 15 * g_dpi, RED);
    txt(name, {x + marks, y, x + marks + tw + px(2), y + px(22)}, F[FONT_LABEL], C.text);
    if (state.stream) badge(tile.right - px(48), tile.top + px(10), L"LIVE", RED);
    hit(tile, {}, [gid, uid] { memberMenu(gid, uid); });
}

// As many columns as make the largest tiles of about 4 : 3.
void paintPeople(const RECT& area, const std::vector<long long>& people, long long gid) {
    // Tries each number of columns and keeps the one with the widest tile. Example: 5 people in
    // 1000 x 600 with a gap of 14. Two columns need 3 rows, whose height allows a width of 253;
    // three need 2 rows and allow 324, limited by the width; four allow 239. So it takes 3
    // columns, with tiles of 324 x 243.
    int n = int(people.size()), w = area.right - area.left, h = area.bottom - area.top, gap = px(GAP);
    int columns = 1, best = 0;
    for (int c = 1; c <= n; c++) {
        int rows = (n + c - 1) / c;
        int side = std::min((w - gap * (c - 1)) / c, (h - gap * (rows - 1)) / rows * 4 / 3);
        // On a tie the smaller number of columns stays.
        if (side > best) {
            best = side;
            columns = c;
        }
    }
    // The limit of 360 applies after the columns are chosen, so it shrinks the tiles of a small
    // group but doesn't rearrange them.
    int rows = (n + columns - 1) / columns, tw = std::min(best, px(360)), th = tw * 3 / 4;
    int y = area.top + (h - rows * th - (rows - 1) * gap) / 2;
    for (int row = 0; row < rows; row++) {
        // The last row may be shorter, and is centred by its own count: in the example above, its
        // 2 tiles start at 169.
        int in = std::min(columns, n - row * columns), x = area.left + (w - in * tw - (in - 1) * gap) / 2;
        for (int i = 0; i < in; i++) {
            paintPerson({x, y, x + tw, y + th}, people[size_t(row * columns + i)], gid);
            x += tw + gap;
        }
        y += th + gap;
    }
}

std::wstring callLine() {
    std::wstring line = fmtClock(int(GetTickCount() - g_voiceJoinedAt));
    int ping = g_net.pingMs;
    // A negative ping means that there is no measurement to show.
    return ping < 0 ? line : line + L"  \u2022  " + std::to_wstring(ping) + L" ms";
}

void toggleFullscreen() {
    g_streamFs = !g_streamFs;
    // Counts as a pointer move, so that the buttons are visible for STREAM_CONTROLS_MS after the
    // switch.
    g_fsMoveAt = GetTickCount();
    repaint();
}

} // namespace

void shareOrStop() {
    if (g_streaming) stopStream();
    else openModal(Mo::ShareScreen);
}

void voiceControls(RECT r, bool compact) {
    // Must equal the number of add() calls below, because the row is centred before the first
    // button is placed. Four buttons of 48 with gaps of 12 take 228.
    int size = px(compact ? 52 : 48), gap = px(12), buttons = 4 + (g_watching != 0);
    int x = (r.left + r.right - buttons * size - (buttons - 1) * gap) / 2, y = (r.top + r.bottom - size) / 2;
    // Places a button at x and moves x on, so the order of the calls is the order on the screen.
    auto add = [&](Ic glyph, COLORREF ground, COLORREF colour, const wchar_t* label, std::function<void()> onClick) {
        RECT b{x, y, x + size, y + size};
        fillR(b, size / 2.0f, mix(ground, WHITE, 0.1f * hovT(b)));
        icon(glyph, x + (size - 20 * g_dpi) / 2, y + (size - 20 * g_dpi) / 2, 20 * g_dpi, colour);
        tip(b, label);
        hit(b, std::move(onClick));
        x += size + gap;
    };
    COLORREF ground = compact ? RGB(0x2A, 0x2C, 0x33) : C.hover, ink = compact ? WHITE : C.text;
    bool silent = g_prefs.mute || g_prefs.deaf;
    add(silent ? Ic::MicOff : Ic::Mic, ground, silent ? RED : ink, g_prefs.mute ? L"Unmute" : L"Mute", toggleMute);
    add(g_prefs.deaf ? Ic::HeadphoneOff : Ic::Headphones, ground, g_prefs.deaf ? RED : ink,
        g_prefs.deaf ? L"Undeafen" : L"Deafen", toggleDeaf);
    // g_streaming is tested too, so that a running share can still be stopped after the permission
    // has gone. The third case keeps the button in its place, with a tooltip that gives the reason
    // and a handler that is empty.
    if (g_voiceCanStream || g_streaming)
        add(Ic::Monitor, ground, g_streaming ? GREEN : ink, g_streaming ? L"Stop sharing" : L"Share your screen",
            shareOrStop);
    else add(Ic::Monitor, ground, C.textMuted, L"You can't share your screen here", {});
    if (g_watching)
        add(g_streamFs ? Ic::Minimize2 : Ic::Maximize2, ground, ink, g_streamFs ? L"Leave full screen" : L"Full screen",
            toggleFullscreen);
    add(Ic::PhoneOff, RED, WHITE, L"Disconnect", leaveVoice);
}

void paintVoiceRoom(RECT r, long long cid, bool narrow) {
    const Channel& c = channelOf(cid);
    auto people = roomMembers(cid);
    // When narrow, neither the background nor the head is painted here, and the stage starts at
    // the top of `r`.
    if (!narrow) {
        fillRect(r, C.bg);
        paintHead(r, cid, c);
        r.top += px(HEAD);
    }
    RECT stage{r.left + px(24), r.top + px(narrow ? 16 : 8), r.right - px(24), r.bottom - px(FOOT)};
    if (people.empty()) {
        int y = (stage.top + stage.bottom) / 2;
        txt(L"No one's here yet", {stage.left, y - px(30), stage.right, y}, F[FONT_HEADING], C.text, TEXT_CENTRE);
        txt(L"Join, and others will see that you're around.", {stage.left, y, stage.right, y + px(24)}, F[FONT_SMALL],
            C.textMuted, TEXT_CENTRE);
    } else {
        // A direct conversation belongs to no guild, so its member menus get 0.
        paintPeople(stage, people, c.kind == CH_DM ? 0 : c.gid);
    }

    RECT foot{r.left, r.bottom - px(FOOT), r.right, r.bottom};
    int cx = (r.left + r.right) / 2;
    if (cid == g_myVoice) {
        voiceControls({foot.left, foot.top, foot.right, foot.bottom - px(22)}, false);
        txt(callLine(), {foot.left, foot.bottom - px(28), foot.right, foot.bottom - px(8)}, F[FONT_CAPTION],
            C.textMuted, TEXT_CENTRE);
    } else {
        button(
            {cx - px(80), foot.top + px(20), cx + px(80), foot.top + px(64)}, L"Join", BtnKind::Success,
            [cid] { joinVoice(cid, false); }, Ic::Volume2);
    }
}
