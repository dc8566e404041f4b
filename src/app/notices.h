// Telling the user about messages, calls and requests: sound, flashing, windows in the corner of the screen, ringing.
// The packet handlers come in. UI thread only.
// Preferences, mutes, status and Game Mode decide what gets through.
#pragma once
#include <deque>
#include <string>

#include "platform/platform.h"

struct Msg;
struct Overlay;

bool wantsNotify(const Msg& msg, long long cid);
void notifyMessage(const Msg& msg, long long cid);
void notifyFriendRequest(long long uid);

struct DeskToast {
    Overlay* overlay = nullptr;
    unsigned born = 0; // a ptick(), unique among the live ones: the notice's key
    int life = 6500;
    long long cid = 0, uid = 0, gid = 0; // the channel it opens, whose picture, whose badge
    std::wstring title, context, body;
    bool call = false; // has Accept and Decline
};
extern std::deque<DeskToast> g_desk; // oldest first, at most four

void deskToast(const std::wstring& title, const std::wstring& context, const std::wstring& body, long long uid,
               long long gid, long long cid, bool call);
void layoutDeskToasts(); // every 100 ms while there are some
void placeDeskToasts();

void openChannel(long long cid); // what a click on a notice does: brings the window up and shows the channel

// Calls. closeRing is the only way a ring ends: answered, declined, given up or signed out.
extern long long g_ringCid;  // the conversation that rings, 0 none
extern long long g_ringFrom; // who calls
extern unsigned g_ringTick;  // ptick() when it began
void showRing(long long cid, long long from);
void closeRing();
void answerCall(long long cid);
void declineCall(long long cid);
bool ringAudible(); // status and Game Mode allow its sound
