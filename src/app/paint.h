// One frame of the main window: which layers lie on top of each other.
// The window procedure comes in, once for each WM_PAINT. UI thread only.
// Bottom to top: screen, deferred painters, dialog, incoming call, crop dialog, the closing fade.
#pragma once
#include <string>

#include "ui/window.h"

void paintAll(HDC dc);

extern int g_backdropHit; // hit region behind the open dialog, -1 none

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
