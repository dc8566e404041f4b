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

std::vector<Monitor> listMonitors() {
    std::vector<Monitor> all;
    auto add = [](HMONITOR, HDC, RECT* rect, LPARAM list) -> BOOL {
        auto& monitors = *reinterpret_cast<std::vector<Monitor>*>(list);
        monitors.push_back({*rect, L"Screen " + std::to_wstring(monitors.size() + 1)});
        return TRUE;
    };
    EnumDisplayMonitors(nullptr, nullptr, add, reinterpret_cast<LPARAM>(&all));
    return all;
}

bool desktopAllowsSharing() {
    static const bool readable = screenIsReadable(); // the dialog asks in every frame
    return readable;
}

void startStreamNow(int monitor, int height, int fps) {
    std::vector<Monitor> monitors = listMonitors();
    if (!g_audio.forVoice || !g_voiceCanStream || g_streaming || size_t(monitor) >= monitors.size()) return;
    if (!desktopAllowsSharing()) return toast(NEEDS_X11, L"", AMBER, Ic::Monitor, 5000);
    g_caster.kbps = 0; // before the request: the service may answer it with a rate
    g_caster.keyWanted = false;
    g_net.send(Pkt("stream_start").s("h", height).s("fps", fps));
    g_streaming = true;
    g_selfBig = false;
    expectFrames(g_me.id);
    g_caster.start(monitors[size_t(monitor)].rect, height, fps);
    g_audio.chime(CHIME_SHARE_ON, false);
    repaint();
}

void startStream(int screen, int height, int fps) {
    int screens = (int)listMonitors().size();
    if (!screens) return;
    g_prefs.res = height;
    g_prefs.fps = fps;
    savePrefs();
    startStreamNow(std::clamp(screen, 0, screens - 1), height, fps);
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
