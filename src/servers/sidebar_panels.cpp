/*
 * Paints the two panels at the foot of the channel column: the state of my call, and my own
 * profile with the buttons for microphone, sound and settings. Both are placed from the window's
 * lower end, so they need only x and a width. voicePanel reduces connection and ping to one
 * Quality, whose colour then tints the ground, outline, bars and title alike. Nothing is kept
 * between frames; each one reads the state of session, audio and preferences anew.
 */
#include "base/text.h"
#include "messages/call/room.h"
#include "messages/navigation.h"
#include "modals/actions.h"
#include "net/session.h"
#include "people/presence.h"
#include "servers/sidebar.h"
#include "store/prefs.h"
#include "store/records.h"
#include "ui/ink.h"
#include "ui/ui.h"
#include "voice/audio.h"
#include "voice/calls.h"
#include "voice/share.h"

namespace {

struct Quality {
    int bars; // 0 to 4
    COLORREF colour;
    const wchar_t* word;
};

Quality connectionQuality(bool connected, int ping) {
    if (!connected) return {0, AMBER, L""};
    // Each limit belongs to the next step: 149 gives three bars, 150 gives two.
    if (ping < 80) return {4, GREEN, L" - excellent"};
    if (ping < 150) return {3, RGB(0xB8, 0xD2, 0x3A), L" - good"};
    if (ping < 250) return {2, AMBER, L" - so-so"};
    return {1, RED, L" - bad"};
}

// Checked in this order, since a ping says nothing without a connection, and a negative one stands
// for no measurement yet. 95 gives "Ping 95 ms - good".
std::wstring pingTip(bool connected, int ping, const Quality& quality) {
    if (!connected) return L"Connection lost - reconnecting";
    if (ping < 0) return L"Measuring ping...";
    return L"Ping " + std::to_wstring(ping) + L" ms" + quality.word;
}

std::wstring placeOfCall() {
    const Channel& c = channelOf(g_myVoice);
    if (aloneInCall()) return L"Nobody else is here";
    if (c.kind == CH_DM) return L"Call with " + isolated(wname(c.peer));
    std::wstring guild = W(guildOf(c.gid).name);
    // The slash appears only together with a server name, so an empty name leaves the channel
    // alone.
    return isolated(W(c.name)) + (guild.empty() ? L"" : L" / " + guild);
}

} // namespace

void voicePanel(int x, int w) {
    // 56 high, ending 6 above the user panel, which begins 66 above the window's end.
    RECT r{x, g_H - px(128), x + w, g_H - px(72)};
    bool connected = g_net.answers() && insideCall();
    bool unheard = connected && g_audio.mutedBySystem && !g_audio.prefs.mute;
    int ping = g_net.pingMs;
    Quality quality = connectionQuality(connected, ping);
    // Changes the colour alone. The number of bars still shows the connection.
    if (unheard) quality.colour = AMBER;
    COLORREF ground = soft(C.nav, quality.colour, 0.14f);
    fillR(r, 14 * g_dpi, ground);
    strokeR(r, 14 * g_dpi, soft(C.nav, quality.colour, 0.4f));

    for (int i = 0; i < 4; i++) {
        float h = (4 + 3.3f * i) * g_dpi;
        fillRF(r.left + (14 + 4.5f * i) * g_dpi, r.top + 33 * g_dpi - h, 3 * g_dpi, h, 1.2f * g_dpi,
               quality.bars > i ? quality.colour : C.border);
    }
    std::wstring title = unheard ? L"Mic is muted" : connected ? L"Voice connected" : L"Reconnecting...";
    // Measured, because the tip below covers the bars and exactly this title.
    int tx = r.left + px(40), tw = textSize(F[FONT_LABEL], title) + px(4);
    txt(title, {tx, r.top + px(7), tx + tw, r.top + px(27)}, F[FONT_LABEL], ink(quality.colour, ground));
    tip({r.left + px(12), r.top + px(6), tx + tw, r.top + px(28)},
        unheard ? L"Your system has muted your microphone" : pingTip(connected, ping, quality));

    // Ends at 40 + 124 = 164; in a panel 248 wide the first button begins at 172.
    RECT place{tx, r.top + px(27), tx + px(124), r.top + px(45)};
    txt(placeOfCall(), place, F[FONT_CAPTION], mix(C.textDim, C.text, hovT(place)));
    hit(place, [] { selectChannel(g_myVoice); });

    auto square = [&](int fromRight) {
        int bx = r.right - px(fromRight), by = r.top + px(10);
        return RECT{bx, by, bx + px(32), by + px(32)};
    };
    iconButton(square(76), Ic::Monitor, shareOrStop, g_streaming, 0,
               g_streaming ? L"Stop sharing" : L"Share your screen", 18);
    iconButton(square(40), Ic::PhoneOff, leaveVoice, false, ink(RED, ground), L"Disconnect", 18);
}

void userPanel(int x, int w) {
    RECT r{x, g_H - px(66), x + w, g_H - px(10)};
    fillR(r, 14 * g_dpi, C.raised);
    // Ends at 132, before the first button at 248 - 110 = 138, so the two regions don't overlap.
    RECT profile{r.left + px(6), r.top + px(6), r.left + px(132), r.bottom - px(6)};
    float over = hovT(profile);
    if (over > 0.01f) fillR(profile, 10 * g_dpi, C.hover, BYTE(255 * over));
    hit(profile, statusMenu);

    bool silent = microphoneIsOff();
    bool speaking = g_myVoice && !silent && g_audio.speaking(g_me.id);
    const std::string status = ustatus(g_me.id), &custom = userOf(g_me.id).custom;
    // Gets the same mix of colours as the ground that fades in behind it.
    avatar(profile.left + px(4), (profile.top + profile.bottom - px(34)) / 2, px(34), g_me.id, wname(g_me.id), status,
           mix(C.raised, C.hover, over), speaking);
    int tx = profile.left + px(46), end = profile.right - px(2);
    txt(wname(g_me.id), {tx, profile.top + px(3), end, profile.top + px(23)}, F[FONT_LABEL], C.text);
    const std::wstring below = custom.empty() ? statusText(status) : W(custom);
    // Game Mode hides the custom status, and that in turn hides the plain one.
    txt(g_prefs.game ? L"Game Mode" : below, {tx, profile.top + px(22), end, profile.top + px(38)}, F[FONT_CAPTION],
        C.textMuted);

    auto square = [&](int fromRight) {
        int bx = r.right - px(fromRight), by = r.top + px(12);
        return RECT{bx, by, bx + px(32), by + px(32)};
    };
    iconButton(square(110), silent ? Ic::MicOff : Ic::Mic, toggleMute, false, silent ? ink(RED) : 0, microphoneTip(),
               18);
    iconButton(square(74), g_prefs.deaf ? Ic::HeadphoneOff : Ic::Headphones, toggleDeaf, false,
               g_prefs.deaf ? ink(RED) : 0, g_prefs.deaf ? L"Undeafen" : L"Deafen", 18);
    iconButton(square(38), Ic::Settings, openUserSettings, false, 0, L"User settings", 18);
}
