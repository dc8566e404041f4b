#include "voice/share.h"

#include "net/session.h"
#include "platform/capture.h"
#include "store/prefs.h"
#include "store/records.h"
#include "ui/theme.h"
#include "ui/toasts.h"
#include "ui/window.h"
#include "voice/audio.h"
#include "voice/calls.h"

bool g_streamFs = false;
unsigned g_fsMoveAt = 0;
bool g_streaming = false, g_stageFull = false;
int g_viewers = 0;
std::atomic<bool> g_selfBig{false}, g_framePosted{false};

bool desktopAllowsSharing() {
    static const bool readable = screenIsReadable(); // asked only once, because the dialog needs it in every frame
    return readable;
}

void startStream(int screen, int height, int fps) {
    g_prefs.res = height;
    g_prefs.fps = fps;
    savePrefs();
    // The call may have ended or changed since the dialog was opened.
    if (!g_audio.forVoice || !g_voiceCanStream || g_streaming) return;
    if (!desktopAllowsSharing()) return toast(L"Your screen can't be shared", NEEDS_X11, AMBER, Ic::Monitor, 9000);
    const MonitorLayout layout = monitorLayout();
    if (size_t(screen) >= layout.monitors.size()) return;
    g_caster.kbps = 0; // before the request, because its answer may set a bit rate
    g_caster.keyWanted = false;
    g_net.send(Pkt("stream_start").s("h", height).s("fps", fps));
    g_streaming = true;
    g_selfBig = false;
    expectFrames(g_me.id);
    g_caster.start(layout.monitors[size_t(screen)], layout.mark, height, fps);
    g_audio.chime(CHIME_SHARE_ON, false);
    repaint();
}

void stopStream() {
    if (!g_streaming) return;
    g_caster.stop();
    g_streaming = false;
    g_net.send(Pkt{"stream_stop", {}});
    g_viewers = 0;
    g_selfBig = false;
    dropDecoder(g_me.id);
    g_audio.chime(CHIME_SHARE_OFF, false);
    repaint();
}
