// Voice rooms and calls: joining and leaving, and the state of my call. messages/call shows them.
// Sound itself is in audio.h.
// Called by navigation, menus, the chat page and the packet handlers. UI thread, except where a line says otherwise.
#pragma once
#include <atomic>
#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "ui/window.h"

struct VoiceState;

// ---- my call ----

// The voice channel or conversation that the window shows as my call; 0 for none. It stays set while the client rejoins
// after a lost connection. Records from the service never change it.
extern long long g_myVoice;

// Where the service has me. Changed only in calls.cpp.
enum class CallState {
    OUTSIDE,         // in no room. If the window shows a call, the client joins it
    INSIDE,          // in the call that the window shows: people there hear me
    WRONG_ROOM,      // in a room that I no longer want: I have chosen another one, but that is not answered yet
    CONNECTION_LOST, // unknown until the next connection has brought all records; no room can be joined before
};
extern CallState g_callState;
inline bool insideCall() { return g_callState == CallState::INSIDE; }

// Switching rooms: the old call goes on until the service lets me into the new room. If it refuses, I stay where I am.
//
// If the connection is lost, the client joins my call again. If I was switching rooms, that is now the new room:
// - At first nobody hears me, and my screen share ends. The window shows the room as my call, with "Reconnecting...".
// - When the next connection has brought all records, the client joins the room. If that is refused, the call ends.
// - If the records show that I have joined a call with another device meanwhile, the call ends here with a notice.
// - Only if the service had already ignored the switch for 10 seconds does the client return to the old room.

extern uint32_t g_voiceJoinedAt;       // tick
extern std::atomic<bool> g_voiceSpeak; // I may speak in the call, not only listen. Read by any thread
extern bool g_voiceCanStream;          // I may share my screen in the call
extern long long g_ringCid;            // the conversation whose call rings (messages/call/ring), or 0

// Opens and closes the microphone and the screen share of the call; nothing else does. They are only open while the
// window shows the call and a way to end it, and nothing that the user has ended starts again by itself. Also joins the
// call again where CallState says so, and decides whether I may speak and share. Called after each packet, each change
// of the connection, before each frame and once a second.
void reviewCall();

// Joins a call. Asks first if I am in another one, unless `force`. My state changes only when the service answers.
// Works in the main screen only, because no other screen shows the call.
void joinVoice(long long cid, bool force);
// Asks whether to leave the current call, if there is another one, and then calls `enter`.
void leaveOtherCall(long long cid, const std::function<void()>& enter);
bool entersCall(long long cid);                    // I am joining it, or "Switch calls?" is open for it
void sendVoiceState();                             // tells the service whether I am muted or deafened
std::vector<long long> roomMembers(long long cid); // sorted by the time of joining
bool aloneInCall();                                // in a conversation whose other member is not in the call
bool hasCall();                                    // in a call on this device, or joining one

// Both save the preferences, tell the service and repaint.
void toggleMute();
void toggleDeaf();

// ---- events from the service and the connection ----

bool enterRoom(long long cid); // the service lets me in; then the caller starts g_udpv. False: I'm not joining any more
void setCallRights(bool speak, bool stream); // what that answer allows me; called after the records that come with it
long long joinRefused();                     // returns the room that was asked for
void joinMayBeRefused();                     // something was refused, but the service doesn't say what
void setJoinTime(long long jt);              // `jt` of my own record when it comes alone, not with all records
void pauseCall();                            // the connection is lost, or there is a new one
void returnToCall();                         // all records have arrived: on a new connection, or after maintenance
void showCallMovedNotice();                  // I have joined a call with another device
std::optional<long long> joinedAgo(const VoiceState& state); // in ms; nothing if the service sends no clock times

// ---- leaving ----

void leaveVoice();                  // tells the service; a pending join is given up, too
void localVoiceCleanup(bool chime); // ends the call on this side only; also used when the service has ended it

// ---- on the screen ----

bool microphoneIsOff();       // muted by me, or I may not speak in this call
std::wstring microphoneTip(); // tooltip of the mute button
