// Incoming calls: ringing, the panel, and answering. The newest call is shown; when it ends, an earlier one is shown
// again if its caller still waits.
// Called by the packet dispatcher, the frame painter and the notice on the desktop. UI thread.
#pragma once
#include <map>

#include "ui/window.h"

struct VoiceState;

extern long long g_ringFrom; // the caller
extern unsigned g_ringTick;  // ptick() when the call was shown
void showRing(long long cid, long long from);
void endRing(long long cid); // cancelled, declined, or answered on another device
void closeRing();            // ends all calls, because nobody is there
void reviewRing();           // removes calls that have ended without a word from the service; called by reviewLive
void repeatRingSound();      // called by TIMER_RING
// Compares the records of a new connection with `before`, the g_voice of the last one: removes callers that have given
// up meanwhile, and adds new ones.
void updateCallersAfterReconnect(const std::map<long long, VoiceState>& before);
void answerCall(long long cid);
void declineCall(long long cid);
bool ringAudible(); // whether the user's status and Game Mode allow the sound

// The panel of an incoming call, over the darkened window.
void paintRingPanel();
const COLORREF RING_SHADE = RGB(5, 6, 8);
const unsigned char RING_SHADE_ALPHA = 120;
inline RECT ringPanel() { // its place after the opening animation
    int w = px(320), h = px(250), left = (g_W - w) / 2, top = (g_H - h) / 2;
    return {left, top, left + w, top + h};
}
