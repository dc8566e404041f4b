// What lies behind a dialog: the kept picture of the screen, and that of a dialog which was just closed.
// The frame painter and the dialogs come in, and whoever changes something behind a dialog. UI thread only.
// Keeping the picture is what lets a dialog stay quick over a busy screen.
#pragma once
#include "platform/platform.h"

extern int g_backdropHit; // hit region behind the open dialog, -1 none

// The screen under a dialog is painted once and kept. paintModal copies it; changes make it stale.
extern bool g_bgOk;  // the picture may be used
extern bool g_bgUse; // this frame shows it
extern HDC g_bgDC;
extern HBITMAP g_bgBmp;
extern int g_bgW, g_bgH;
extern int g_bgKind; // the dialog it was taken under, and when that one opened
extern unsigned g_bgOpen;
extern COLORREF g_bgTheme;
extern double g_bgAt, g_bgDirtyAt; // preciseMs() of the copy, and of the first change after it
extern double g_lastInputAt;
void bgDirty();
inline bool bgStale() { return g_bgDirtyAt > g_bgAt; }

// The picture of a dialog that was just closed; it fades out over the next frames.
extern HDC g_snapDC;
extern HBITMAP g_snapBmp;
extern int g_snapW, g_snapH;
extern unsigned g_snapAt; // 0 none

void forgetBackdrops(); // both pictures; under an open dialog the next frame takes one anew
