// Voice rooms and calls: being in one, its state, and the parts of the window that show it.
// Called by navigation, menus, the chat frame and the packets of the service; sound itself is in audio.h.
// UI thread, except where a line says otherwise.
#pragma once
#include <atomic>
#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "ui/window.h"

struct VoiceState;

// The voice channel or conversation that the window shows as my call: I am in it, or on the way back into it after a
// lost connection. 0 for none; never changed by a record.
extern long long g_myVoice;
extern uint32_t g_voiceJoinedAt;       // tick
extern std::atomic<bool> g_voiceSpeak; // may I speak now? False: listen only. The microphone thread reads it, too
extern bool g_voiceCanStream;          // sharing a screen is allowed there now

// Sound and screen leave this program only while its window shows my call and a way to end it, and what I have ended
// does not come back by itself. This is the one place that opens and closes the microphone and the share of a call, and
// that knows whether I may speak and share there. It is asked after each packet, each change of the connection, before
// each frame and once a second.
void reviewCall();

// All that listens, plays or rings ends: nobody is there, or nothing shows it any more. A recording waits as a draft.
void endWhatIsLive();

// Without `force` asks first when I am in another call. My state changes only with the service's answer. From the main
// screen only: no other one shows the call.
void joinVoice(long long cid, bool force);
void leaveOtherCall(long long cid, const std::function<void()>& enter); // that question alone, if there is another
bool entersCall(long long cid);                    // chosen and not answered yet, or the question is open
void openVoiceChat(long long cid);                 // the channel's text, without joining it
void sendVoiceState();                             // my mute and deafen switches
std::vector<long long> roomMembers(long long cid); // in the order in which they joined
bool aloneInCall();                                // with one person, who is not there
bool hasCall();                                    // on this device, or on the way into one

// Each saves the preferences, tells the service and repaints.
void toggleMute();
void toggleDeaf();

// ---- what the service and the connection say of it ----

bool enterRoom(long long cid);            // false: I have hung up since I asked, or never did
void rightsTold(bool speak, bool stream); // with its answer, after the records of that
long long joinRefused();                  // the room that was asked for
bool insideCall();                        // not on the way back into it
void joinTimeTold(long long jt);          // with my own record, but not with all of them
void pauseCall();                         // the connection is lost, and with it all answers: the next one leads back
// All records have come. When they show that I have joined with another device since, the call is over here.
void returnToCall();
void callTakenElsewhere();                                   // tells the user
std::optional<long long> joinedAgo(const VoiceState& state); // in ms; nothing when the service tells no such time

// ---- leaving ----

void leaveVoice();                  // tells the service; a join that is still unanswered is given up, too
void localVoiceCleanup(bool chime); // this side's half; also when the service ended it

// ---- on the screen ----

bool microphoneIsOff();                                  // by me, or because I may not speak in this call
std::wstring microphoneTip();                            // for the button that switches it
void paintVoiceRoom(RECT r, long long cid, bool narrow); // narrow: the stage above a conversation
bool beforeMyRoom();                      // the content is the voice room that I am in, with its controls, not its chat
void shareOrStop();                       // my screen
void voiceControls(RECT r, bool compact); // mute, deafen, share, full screen, leave
