// Sharing my screen and watching the screens of others.
// Comes in here: the call controls, the stream views, and the session with frames and pacing hints.
// UI thread, except where a line says otherwise.
#pragma once
#include <atomic>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "net/packet.h"
#include "platform/platform.h"

// ---- my screen ----

extern bool g_streaming;
extern int g_viewers;
extern int g_shareSafeNote; // which note on a safer screen share to show once; 0 none
extern std::unique_ptr<Gdiplus::Bitmap> g_selfPreview;
extern std::atomic<bool> g_selfBig; // my own preview is shown large

struct ShareHost {
    bool restartSafer(); // false: no safer way is left
    void stop();

    // Written by the network thread, taken up by the host's own threads.
    std::atomic<bool> keyWanted{false}; // the next frame must stand alone
    std::atomic<bool> jpegOnly{false};
    std::atomic<int> kbps{0}; // wanted bit rate, 0 for none given
    std::atomic<int> mode{0}; // 0 JPEG, 1 the system's encoder, 2 the graphics card's
};
extern ShareHost g_caster;

struct Monitor {
    RECT rect; // in screen pixels
    std::wstring name;
};
std::vector<Monitor> listMonitors();

void startStream(int screen, int height, int fps); // and remembers the choice
void stopStream();
void startStreamNow(int monitor, int height, int fps);

// ---- the worker process that captures it ----

struct Caster {
    void start(RECT area, int height, int fps);
    void stop(); // ends and joins its threads

    std::atomic<bool> keyWanted{false};
    std::atomic<bool> jpegOnly{false};
    std::atomic<int> kbps{0};
    std::atomic<unsigned> kbpsAt{0}; // tick of the last change
};
extern Caster g_capture;

extern bool g_shareWorker; // this process is the worker
extern HANDLE g_workerOut;
extern std::atomic<unsigned long long> g_workerBacklog; // bytes that the client still has queued for the network
extern std::atomic<int> g_workerQd;                     // how long they wait, in ms; -1 not reported

// Packets over a pipe, framed as on the wire. False: the other end is gone, or what came is no frame.
bool pipeRead(HANDLE pipe, std::string& body); // for decode()
bool pipeWrite(HANDLE pipe, const Pkt& p);

// ---- screens of others ----

extern long long g_watching; // whose share I watch, 0 for none
extern bool g_stageFull;     // it fills the voice room's stage
extern bool g_streamDirect;  // set only while the full-screen view draws

struct SvIn { // one frame as it came
    long long uid = 0;
    std::string data;
    int w = 0, h = 0;
    int n = 0;
    std::string codec;
    bool key = false;
};
void queueScreenFrame(SvIn frame); // network thread; never blocks

bool drawStream(long long uid, RECT r); // false: no picture yet

// Full screen: the watched share fills the window.
extern bool g_streamFs;
extern unsigned g_fsMoveAt;                   // tick of the last mouse move over it
constexpr unsigned STREAM_CONTROLS_MS = 2500; // after that move its controls and the pointer hide
bool paintStreamFullscreen(RECT area);        // false: the stream has ended, paint the usual layout

void stopWatching();
void dropDecoder(long long uid); // forgets that person's frames, shown and waiting
void dropStreams();              // everyone's
void stopScreenDecoder();        // at shutdown, after the session

extern std::atomic<bool> g_framePosted; // a repaint for a decoded frame is already on its way
