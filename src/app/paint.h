// One frame of the main window: which layers lie on top of each other, and the views that the shell paints itself.
// The window procedure comes in, once for each WM_PAINT. UI thread only.
// Bottom to top: screen, deferred painters, dialog, incoming call, crop dialog, the closing fade.
#pragma once
#include <string>

#include "ui/window.h"

void paintAll(HDC dc);

void paintRail(int top);                       // the servers at the left edge
void paintBanScreen(RECT area, long long gid); // takes the place of a server that banned me
bool paintStreamFullscreen(RECT area);         // false: the stream has ended, paint the usual layout
void paintRingPanel();

const COLORREF RING_SHADE = RGB(5, 6, 8); // over the rest of the window while a call comes in
const unsigned char RING_SHADE_ALPHA = 120;

// Where the panel of an incoming call comes to rest.
inline RECT ringPanel() {
    int w = px(320), h = px(250), left = (g_W - w) / 2, top = (g_H - h) / 2;
    return {left, top, left + w, top + h};
}

extern int g_backdropHit; // hit region behind the open dialog, -1 none

extern bool g_streamFs;     // the watched screen share fills the window
extern unsigned g_fsMoveAt; // tick of the last mouse move over a full-screen view: its controls hide after a while

// The screen under a dialog is painted once and kept. paintModal copies it; changes make it stale.
extern bool g_bgOk;  // the picture may be used
extern bool g_bgUse; // this frame shows it
extern HDC g_bgDC;
extern int g_bgW, g_bgH;
extern int g_bgKind; // the dialog it was taken under, and when that one opened
extern unsigned g_bgOpen;
extern COLORREF g_bgTheme;
extern double g_bgAt, g_bgDirtyAt; // preciseMs() of the copy, and of the first change after it
extern double g_lastInputAt;
void bgDirty();

// The picture of a dialog that was just closed; it fades out over the next frames.
extern HDC g_snapDC;
extern HBITMAP g_snapBmp;
extern int g_snapW, g_snapH;
extern unsigned g_snapAt; // 0 none

void profDump(double t0, double t1, double t2, double t3); // frame times to quorprof.txt when QUOR_PROF is set
