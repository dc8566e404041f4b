// A call that comes in: its ringing, its panel, and the answer.
// The packet handlers, the frame painter and the notice on the desktop come in. UI thread only.
// closeRing is the only way a ring ends: answered, declined, given up or signed out.
#pragma once
#include "ui/window.h"

extern long long g_ringCid;  // the conversation that rings, 0 none
extern long long g_ringFrom; // who calls
extern unsigned g_ringTick;  // ptick() when it began
void showRing(long long cid, long long from);
void closeRing();
void answerCall(long long cid);
void declineCall(long long cid);
bool ringAudible(); // status and Game Mode allow its sound

// The panel of an incoming call, over the shaded window.
void paintRingPanel();
const COLORREF RING_SHADE = RGB(5, 6, 8);
const unsigned char RING_SHADE_ALPHA = 120;
inline RECT ringPanel() { // where it comes to rest
    int w = px(320), h = px(250), left = (g_W - w) / 2, top = (g_H - h) / 2;
    return {left, top, left + w, top + h};
}
