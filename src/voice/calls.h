// Voice rooms and calls: being in one, its state, and the parts of the window that show it.
// Comes in here: navigation, menus, the chat frame and the packets of the service; sound itself is in audio.h.
// UI thread, except where a line says otherwise.
#pragma once
#include <atomic>
#include <cstdint>
#include <vector>

#include "ui/window.h"

extern long long g_myVoice;      // the voice channel or conversation I am in, 0 for none; never changed by a record
extern uint32_t g_voiceJoinedAt; // tick
extern std::atomic<bool> g_voiceSpeak; // false: listen only. The microphone thread reads it, too
extern bool g_voiceCanStream;          // sharing a screen is allowed there
extern long long g_quietJoin;          // where I return after a lost connection, without a sound; 0 once answered

// Without `force` asks first when I am in another call. My state changes only with the service's answer. From the main
// screen only: no other one shows the call.
void joinVoice(long long cid, bool force);
bool takeJoinAnswer(long long cid);                // false: I have hung up since I asked, which ends that call too
void openVoiceChat(long long cid);                 // the channel's text, without joining it
void sendVoiceState();                             // my mute and deafen switches
std::vector<long long> roomMembers(long long cid); // in the order in which they joined

// Each saves the preferences, tells the service and repaints.
void toggleMute();
void toggleDeaf();

// ---- leaving ----

void leaveVoice();                  // tells the service; a join that is still unanswered is given up, too
void localVoiceCleanup(bool chime); // this side's half; also when the service ended it

// ---- on the screen ----

void paintVoiceRoom(RECT r, long long cid, bool narrow); // narrow: the stage above a conversation
void shareOrStop();                                      // my screen
void voiceControls(RECT r, bool compact);                // mute, deafen, share, full screen, leave
