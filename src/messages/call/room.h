// The voice room, which the chat page shows in place of messages, and the buttons of my call.
// Called by the chat page and the sidebar. UI thread.
#pragma once
#include "platform/platform.h"

extern bool g_hideChannels; // no column beside the voice room that I am in, which has the same controls

void paintVoiceRoom(RECT r, long long cid, bool narrow); // narrow: above a conversation
bool showsMyVoiceRoom();                                 // the window shows the voice room that I am in, not its chat
void shareOrStop();                                      // starts or stops sharing my screen
// Buttons: mute, deafen, share, full screen, leave. `compact`: for the bar in full screen.
void voiceControls(RECT r, bool compact);
