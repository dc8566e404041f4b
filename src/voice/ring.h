// Calls that come in: their ringing, their panel, and the answer. The newest one rings; when it ends, the one before is
// shown again, if its caller still waits.
// Called by the packet handlers, the frame painter and the notice on the desktop. UI thread only.
#pragma once
#include <map>

#include "ui/window.h"

struct VoiceState;

extern long long g_ringCid;  // the conversation that rings, 0 none
extern long long g_ringFrom; // who calls
extern unsigned g_ringTick;  // ptick() when it began
void showRing(long long cid, long long from);
void endRing(long long cid); // given up, declined, or answered on another device
void closeRing();            // all of them: nobody is there
void reviewRing();           // some end without a word; asked by reviewCall
void ringAgain();            // TIMER_RING
// All records have come anew: they tell who has given up meanwhile, and who has called. `before`: g_voice until then.
void callersAfterLoss(const std::map<long long, VoiceState>& before);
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
