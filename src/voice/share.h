// Sharing my screen and watching the screens of others.
// Called by the call controls, the stream views, and the session with frames and pacing hints.
// UI thread, except where a line says otherwise.
#pragma once
#include <atomic>
#include <cstdint>
#include <string>
#include <thread>
#include <vector>

#include "platform/platform.h"

// ---- my screen ----

extern bool g_streaming;
extern int g_viewers;
extern std::atomic<bool> g_selfBig; // my own preview is shown large

// The link to the worker process. When that ends by itself or cannot be started, NOTICE_SHARE_WORKER is posted.
struct ShareHost {
    void start(RECT area, int layoutMark, int height, int fps); // a monitor in that MonitorLayout
    void stop();                                                // within a second, whatever state the worker is in

    void ponged(uint32_t stamp); // network thread; some pings are the host's, who measures the line with them

    // Written by any thread, taken up by the host's own threads.
    std::atomic<bool> keyWanted{false}; // a frame is wanted, though the screen may be still
    std::atomic<int> kbps{0};           // wanted bit rate, 0 for none given

    std::atomic<bool> running{false};
    HANDLE worker = nullptr, toWorker = nullptr, fromWorker = nullptr;
    std::thread link, control;
};
extern ShareHost g_caster;

bool desktopAllowsSharing(); // a Wayland desktop lets no window read the screen
inline const wchar_t* const NEEDS_X11 = L"Screen sharing needs an X11 session. Log out and choose the session "
                                        L"\"\x2026 on Xorg\" at the sign-in screen.";

void startStream(int screen, int height, int fps); // and remembers the choice
void stopStream();

// ---- screens of others ----

extern long long g_watching; // whose share I watch, 0 for none
extern bool g_stageFull;     // it fills the voice room's stage

void watchStream(long long uid); // puts it on the stage, in place of what was there; my own id shows my preview
void stopWatching();             // empties the stage
void watchAgain();               // back in the call after a lost connection, with which the service forgot it
long long stagedStream();        // whose screen is there, 0 for none

struct SvIn { // one frame as it came
    long long uid = 0;
    std::string data;
    int w = 0, h = 0;
    int n = 0;
    std::string codec;
    bool key = false;
};
void expectFrames(long long uid);  // of all others, frames are dropped: I watch one screen, and see my own
void queueScreenFrame(SvIn frame); // network thread; never blocks

bool framesCome(long long uid);         // one at least
bool drawStream(long long uid, RECT r); // fitted into r; false: no picture yet

// Full screen: the watched share fills the window.
extern bool g_streamFs;
extern unsigned g_fsMoveAt;                   // tick of the last mouse move over it
constexpr unsigned STREAM_CONTROLS_MS = 2500; // after that move its controls and the pointer hide
void toggleStreamFullscreen();
bool paintStreamFullscreen(RECT area); // false: the stream has ended, paint the usual layout

void dropDecoder(long long uid); // forgets that person's frames, shown and waiting
void dropStreams();              // everyone's
void stopScreenDecoder();        // at shutdown, after the session

extern std::atomic<bool> g_framePosted; // a repaint for a decoded frame is already on its way
