// Sharing my screen and watching the screens of others.
// Called by the call's buttons, the painters of shared screens, and the session. UI thread, except where noted.
#pragma once
#include <atomic>
#include <cstdint>
#include <string>
#include <thread>
#include <vector>

#include "platform/platform.h"

// ---- sharing my screen ----

extern bool g_streaming;
extern int g_viewers;
extern std::atomic<bool> g_selfBig; // my own screen is shown large on the stage

// Controls the worker process, which reads the screen. Posts NOTICE_SHARE_WORKER if that can't start or ends by itself.
struct ShareHost {
    void start(RECT area, int layoutMark, int height, int fps); // `area`: a monitor of the layout with that mark
    void stop();                                                // takes less than a second, even if the worker hangs

    void ponged(uint32_t stamp); // network thread: the answer to a ping, perhaps one that measures a frame

    // Set by any thread, read by the threads of this object.
    std::atomic<bool> keyWanted{false}; // send a frame even if the screen has not changed
    std::atomic<int> kbps{0};           // bit rate that the service asks for; 0 for none

    std::atomic<bool> running{false};
    HANDLE worker = nullptr, toWorker = nullptr, fromWorker = nullptr;
    std::thread link, control;
};
extern ShareHost g_caster;

bool desktopAllowsSharing(); // false under Wayland, where no window can read the screen
inline const wchar_t* const NEEDS_X11 = L"Screen sharing needs an X11 session. Log out and choose the session "
                                        L"\"\x2026 on Xorg\" at the sign-in screen.";

void startStream(int screen, int height, int fps); // also saves height and fps as preferences
void stopStream();

// ---- watching ----

// The stage is the place for one shared screen in the voice room, above the people.
extern long long g_watching; // the person whose screen I watch, or 0
extern bool g_stageFull;     // the stage fills the voice room and hides the people

void watchStream(long long uid); // shows that screen on the stage; with my own id, what I share
void stopWatching();             // empties the stage
void watchAgain();               // back in the call after a lost connection: the service has forgotten what I watch
long long stagedStream();        // the person whose screen is on the stage, or 0

struct SvIn { // a frame as received
    long long uid = 0;
    std::string data;
    int w = 0, h = 0;
    int n = 0;
    std::string codec;
    bool key = false;
};
void expectFrames(long long uid);  // from now on accepts this person's frames; besides my own, only one person's are
void queueScreenFrame(SvIn frame); // network thread; never blocks

bool framesCome(long long uid);         // at least one has arrived
bool drawStream(long long uid, RECT r); // fitted into r; false if there is no picture yet

// Full screen: the screen that I watch fills the window.
extern bool g_streamFs;
extern unsigned g_fsMoveAt;                   // tick of the last pointer move in full screen
constexpr unsigned STREAM_CONTROLS_MS = 2500; // after that move the buttons and the pointer disappear

void dropDecoder(long long uid); // drops all frames of that person
void dropStreams();              // drops all frames
void stopScreenDecoder();        // at shutdown, after the session

extern std::atomic<bool> g_framePosted; // a repaint for a decoded frame is already pending
