// Voice messages that are being recorded, and what becomes of them. Called by the composer, the main window and
// sign-out. UI thread.
#pragma once

extern bool g_vrecActive;   // the composer shows the recorder
extern bool g_vrecShown;    // the recorder was painted in this frame
extern long long g_vrecCid; // the channel for which it records

void startVoiceMessage(long long cid);

// Returns true if the message was sent. It is not if it is shorter than half a second, or while offline or uploading.
bool finishVoiceMessage(bool send);

// To be called when the composer disappears: stops the recording and keeps it as a draft. `tells`: with a notice.
void leaveVoiceMessage(bool tells = true);
