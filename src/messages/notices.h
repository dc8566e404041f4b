// Telling the user about messages, calls and requests: sound, flashing, windows in the corner of the screen.
// Called by the packet handlers. UI thread only.
// Preferences, mutes, status and Game Mode decide what gets through.
#pragma once
#include <deque>
#include <functional>
#include <map>
#include <string>
#include <vector>

#include "platform/platform.h"

struct Channel;
struct Msg;
struct Overlay;

bool silenced(int gameBit); // by the desktop; else in Game Mode its own switches decide, otherwise my status
void flashWindow();
void reviewFlash(); // each second: it stops once what it was for has been read, here or elsewhere

bool wantsNotify(const Msg& msg, long long cid);
void notifyMessage(const Msg& msg, long long cid, int others = 0); // with so many more
// Tells of a friend request from this person, once, as soon as the name is known. Called after each change of the
// friendship, because a request that comes after an answered one is news again.
void notifyFriendRequest(long long uid);

// The search for what came while I was away: after each sign-in pages of history are asked for, one at a time, until
// nothing is missing in any channel (store/unread). One notice tells what of it is for me. After a start there is no
// notice but for mentions further up in the open channel, because that shows no number.
void askForMissed(bool starts); // after each sign-in; `starts`: not after a lost connection
// A page has arrived, or was refused: then `page` is empty.
void sawMissed(long long cid, const std::vector<Msg>& page = {}, long long before = 0, bool more = false);
void reviewMissed(); // asks for the next page; called each second, and after a page
void forgetMissed(); // after signing out

struct DeskToast {
    Overlay* overlay = nullptr;
    unsigned born = 0; // a ptick(), unique among the live ones: the notice's key
    int life = 6500;
    long long cid = 0, uid = 0, gid = 0; // the channel it opens, whose picture, whose badge
    long long mid = 0;                   // the message that it tells of
    std::wstring title, context, body;
    bool call = false;           // has Accept and Decline
    std::function<bool()> holds; // whether it is still news
};
extern std::deque<DeskToast> g_desk; // oldest first, at most four

void deskToast(const std::wstring& title, const std::wstring& context, const std::wstring& body, long long uid,
               long long gid, long long cid, bool call, std::function<bool()> holds = {}, long long mid = 0);
void layoutDeskToasts(); // every 100 ms while there are some

// What a click on a notice does: brings the window up and shows the channel, unless a dialog there holds unsaved work.
void openChannel(long long cid, long long mid = 0); // at that message
