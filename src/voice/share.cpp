#include "voice/share.h"

#include "net/session.h"
#include "store/prefs.h"
#include "store/records.h"
#include "ui/window.h"
#include "voice/audio.h"

int g_shareSafeNote = 0;
bool g_streamFs = false;
unsigned g_fsMoveAt = 0;
bool g_streaming = false, g_stageFull = false, g_streamDirect = false;
int g_viewers = 0;
std::atomic<bool> g_selfBig{false}, g_framePosted{false};
bool g_shareWorker = false;
HANDLE g_workerOut = nullptr;
std::atomic<unsigned long long> g_workerBacklog{0};
std::atomic<int> g_workerQd{-1};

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
    g_selfPreview.reset();
    g_selfBig = false;
    dropDecoder(g_me.id);
    g_audio.chime(CHIME_SHARE_OFF, false);
    repaint();
}
