/*
 * Paints a voice room from top to bottom: a head, the people or a shared screen, and a foot with
 * the buttons of my call or with "Join". paintVoiceRoom() divides the area and chooses the middle
 * part; paintWatching() then arranges picture and tiles, which streamview.cpp and tiles.cpp paint.
 * Nothing is kept between frames: the layout follows from globals such as g_myVoice, g_watching
 * and g_stageFull, which the clicks change. voiceControls() also serves the bar in full screen.
 */
#include "messages/call/room.h"

#include "base/text.h"
#include "messages/call/streamview.h"
#include "messages/call/tiles.h"
#include "messages/navigation.h"
#include "modals/stack.h"
#include "net/session.h"
#include "store/prefs.h"
#include "store/records.h"
#include "store/screen.h"
#include "store/unread.h"
#include "ui/ink.h"
#include "ui/ui.h"
#include "voice/calls.h"
#include "voice/share.h"

bool g_hideChannels = false;

namespace {

// Sizes here are unscaled and go through px() where they are used.
const int HEAD = 64, FOOT = 96;
const int GAP = 12, ROW_HEIGHT = 88, COLUMN_WIDTH = 140; // of the tiles beside a shared screen
const int LOW = 340; // in a lower area, the tiles are beside the screen, not below it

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
    icon(Ic::Volume2, float(x), r.top + 22 * g_dpi, 20 * g_dpi, ink(GREEN));
    // The name ends 16 px before the chat button, which begins 164 px from the right edge.
    int end = r.right - px(180);
    txt(W(c.name), {x + px(30), r.top, end, r.top + px(HEAD)}, F[FONT_TITLE], C.text);
    button(
        {r.right - px(164), y, r.right - px(24), y + px(38)}, L"Open chat", BtnKind::Neutral,
        [cid] { openVoiceChat(cid); }, Ic::MessageSquare);
    // Painted after the button, because the dot lies on its upper right corner.
    if (hasUnread(cid)) fillCircle(float(r.right - px(27)), float(y + px(3)), 5 * g_dpi, C.accent);
}

// Paints a shared screen and the people, centred together.
void paintWatching(const RECT& area, long long sharer, const std::vector<long long>& people, long long gid) {
    // The enlarged picture takes the whole area, and the tiles are left out.
    if (g_stageFull) return paintStage(sharer, fit16to9(area));
    if (area.bottom - area.top < px(LOW)) {
        RECT stage = fit16to9({area.left, area.top, area.right - px(GAP) - px(COLUMN_WIDTH), area.bottom});
        paintStage(sharer, stage);
        // Measured from the picture, not from the edge of the area, so that both stay together in
        // the middle. In 800 x 300 px, the picture gets 533 of 648 px and begins at 57; the column
        // covers 602 to 742, which leaves 58 px on the right.
        int x = stage.right + px(GAP);
        return paintTileGrid({x, area.top, x + px(COLUMN_WIDTH), area.bottom}, people, gid);
    }
    // Leave a margin, or "Larger" would have no effect in a tall window.
    int margin = (area.right - area.left) / 14;
    RECT stage = fit16to9({area.left + margin, area.top, area.right - margin, area.bottom - px(GAP) - px(ROW_HEIGHT)});
    paintStage(sharer, stage);
    int y = stage.bottom + px(GAP);
    paintTileRow({stage.left, y, stage.right, y + px(ROW_HEIGHT)}, people, gid);
}

std::wstring callLine() {
    if (aloneInCall()) return L"Nobody else is here";
    std::wstring line = fmtClock(int(GetTickCount() - g_voiceJoinedAt));
    // -1 means that there is no ping to show; then the line has just the duration.
    int ping = g_net.answers() ? g_net.pingMs.load() : -1;
    return ping < 0 ? line : line + L"  \u2022  " + std::to_wstring(ping) + L" ms";
}

} // namespace

bool showsMyVoiceRoom() {
    // g_myVoice is tested first, because 0 means no call and could equal a g_selChan of 0. The
    // kind excludes calls in a direct conversation, which have no room page of their own.
    return g_myVoice && g_selChan == g_myVoice && !g_voiceChat && channelOf(g_myVoice).kind == CH_VOICE;
}

void shareOrStop() {
    // Stopping takes effect at once, while starting only opens the dialog.
    if (g_streaming) stopStream();
    else openModal(Mo::ShareScreen);
}

void voiceControls(RECT r, bool compact) {
    int size = px(compact ? 52 : 48), gap = px(12), buttons = 4 + (g_watching != 0);
    int x = (r.left + r.right - buttons * size - (buttons - 1) * gap) / 2, y = (r.top + r.bottom - size) / 2;
    // Adds a button at x and moves x on, so the order of the calls is the order on the screen.
    auto add = [&](Ic glyph, COLORREF ground, COLORREF colour, const std::wstring& label, Action onClick) {
        RECT b{x, y, x + size, y + size};
        fillR(b, size / 2.0f, mix(ground, WHITE, 0.1f * hovT(b)));
        icon(glyph, x + (size - 20 * g_dpi) / 2, y + (size - 20 * g_dpi) / 2, 20 * g_dpi, colour);
        tip(b, label);
        hit(b, std::move(onClick));
        x += size + gap;
    };
    // The bar in full screen is dark in all themes.
    COLORREF ground = compact ? RGB(0x2A, 0x2C, 0x33) : C.hover, plain = compact ? WHITE : C.text;
    COLORREF off = compact ? RED : ink(RED), on = compact ? GREEN : ink(GREEN);
    bool silent = microphoneIsOff();
    add(silent ? Ic::MicOff : Ic::Mic, ground, silent ? off : plain, microphoneTip(), toggleMute);
    add(g_prefs.deaf ? Ic::HeadphoneOff : Ic::Headphones, ground, g_prefs.deaf ? off : plain,
        g_prefs.deaf ? L"Undeafen" : L"Deafen", toggleDeaf);
    // g_streaming is tested too, so that a running share can still be stopped after the permission
    // has gone. Without permission a grey button without an action keeps the place, and the count
    // of 4 stays right.
    if (g_voiceCanStream || g_streaming)
        add(Ic::Monitor, ground, g_streaming ? on : plain, g_streaming ? L"Stop sharing" : L"Share your screen",
            shareOrStop);
    else add(Ic::Monitor, ground, C.textMuted, L"You can't share your screen here", {});
    if (g_watching)
        add(g_streamFs ? Ic::Minimize2 : Ic::Maximize2, ground, plain,
            g_streamFs ? L"Leave full screen" : L"Full screen", toggleStreamFullscreen);
    add(Ic::PhoneOff, RED, WHITE, L"Disconnect", leaveVoice);
}

void paintVoiceRoom(RECT r, long long cid, bool narrow) {
    const Channel& c = channelOf(cid);
    auto people = roomMembers(cid);
    // Conversations belong to no guild, so the tiles get 0.
    long long gid = c.kind == CH_DM ? 0 : c.gid;
    if (!narrow) {
        fillRect(r, C.bg);
        paintHead(r, cid, c);
        r.top += px(HEAD);
    }
    RECT stage{r.left + px(24), r.top + px(narrow ? 16 : 8), r.right - px(24), r.bottom - px(narrow ? FOOT : FOOT + 8)};
    // The tile functions need at least one person: they clamp their columns between 1 and the
    // number of people.
    if (people.empty()) {
        int y = (stage.top + stage.bottom) / 2;
        txt(L"No one's here yet", {stage.left, y - px(30), stage.right, y}, F[FONT_HEADING], C.text, TEXT_CENTRE);
        txt(L"Join, and others will see that you're around.", {stage.left, y, stage.right, y + px(24)}, F[FONT_SMALL],
            C.textMuted, TEXT_CENTRE);
    } else if (cid == g_myVoice && stagedStream()) {
        paintWatching(stage, stagedStream(), people, gid);
    } else {
        paintTileGrid(stage, people, gid);
    }

    RECT foot{r.left, r.bottom - px(FOOT), r.right, r.bottom};
    int cx = (r.left + r.right) / 2;
    if (cid == g_myVoice) {
        // The lowest 22 px are kept free for the line of text: in the other 74 px, buttons of 48
        // px end 61 px below the top of the foot, and the text begins at 68.
        voiceControls({foot.left, foot.top, foot.right, foot.bottom - px(22)}, false);
        txt(callLine(), {foot.left, foot.bottom - px(28), foot.right, foot.bottom - px(8)}, F[FONT_CAPTION],
            C.textMuted, TEXT_CENTRE);
    } else {
        // Passes false, because leaveOtherCall() hasn't asked here, unlike in answerCall().
        button(
            {cx - px(80), foot.top + px(20), cx + px(80), foot.top + px(64)}, L"Join", BtnKind::Success,
            [cid] { joinVoice(cid, false); }, Ic::Volume2);
    }
}
