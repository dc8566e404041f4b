// Tells the user about messages, calls and friend requests: by sound, by flashing, and by notices in the corner of the
// screen. Preferences, mutes, my status and Game Mode decide what gets through.
// Called by the packet handlers. UI thread only.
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

bool silenced(int gameBit); // by the desktop, by this switch of Game Mode, or without Game Mode by my status
void flashWindow();
void reviewFlash(); // ends the flashing when its messages have been read, on any device; called each second

bool wantsNotify(const Msg& msg, long long cid);
void notifyMessage(const Msg& msg, long long cid, int others = 0); // `others`: further messages that it mentions
// Shows one notice for mentions of me that have become read with their channel but were never in view. It makes no
// sound, because the user is there. Empties `unseen`, unless notices have to wait.
void tellMentionsAbove(std::vector<Msg>& unseen, long long cid);
// Shows a notice if this person asks to be my friend, once, as soon as the name is known. Called after each change of
// the friendship, because a request that comes after an answered one is news again.
void notifyFriendRequest(long long uid);

// Looks for messages that were written while I was away: requests pages of history, one at a time, until no channel
// misses any (store/unread). One notice tells about those that are for me. After a start there is no notice.
void askForMissed(bool starts);     // called after each sign-in; `starts`: not after a lost connection
bool looksForMissed(long long cid); // in older pages of this channel
// A page has arrived, or was refused if `page` is empty. `before`: as in its request. `more`: there are older messages.
void sawMissed(long long cid, const std::vector<Msg>& page = {}, long long before = 0, bool more = false);
void reviewMissed(); // requests the next page; called each second, and after a page
void forgetMissed(); // called after signing out

struct DeskToast {
    Overlay* overlay = nullptr;
    unsigned born = 0;                   // a ptick() that no other notice has: its key
    int life = 6500;                     // ms
    long long cid = 0, uid = 0, gid = 0; // a click opens this channel; pictures of this person and server
    long long mid = 0;                   // the message in the channel
    std::wstring title, context, body;
    bool call = false;           // has the buttons Accept and Decline
    std::function<bool()> holds; // false once it is no longer news: then it disappears
};
extern std::deque<DeskToast> g_desk; // oldest first, at most four

void deskToast(const std::wstring& title, const std::wstring& context, const std::wstring& body, long long uid,
               long long gid, long long cid, bool call, std::function<bool()> holds = {}, long long mid = 0);
void layoutDeskToasts(); // called every 100 ms while there are notices

// Brings the window to the front and shows the channel, at this message, unless an open dialog has unsaved work.
void openChannel(long long cid, long long mid = 0);
