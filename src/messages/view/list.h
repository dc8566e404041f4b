// The message list: measures the loaded messages, paints the visible ones from the bottom up, keeps the view still.
// Comes in here: chat page and voice room (paintMessages), whatever jumps to a message (jumpTo).
// UI thread.
#pragma once
#include <cstdint>
#include <map>

#include "platform/platform.h"
#include "store/messages.h"

void paintMessages(RECT area, long long cid);

// A channel's newest messages, which need not be loaded: when it is opened, and for who reads far back.
void loadNewest(long long cid);
void showPresent();
bool showsNewest(long long cid); // its newest message reaches into the view, or will as soon as it is painted

// Opens the channel (a voice channel's chat, without joining the call), loads the page of the message, centres and
// flashes it. Either id 0: nothing.
void jumpTo(long long cid, long long mid);
// For the dispatcher: a jump waits for this page, and its message is there. If it is not, its reader is told.
bool bringsJump(long long cid, long long before, const std::vector<Msg>& page);
bool endJump(long long cid); // the service gives no page; false when no jump waited for it

// The message in the middle of the view while it is scrolled up, else 0.
long long messageInView(long long cid);
long long firstInView(long long cid); // the topmost one, 0 for none
// The loaded messages for a new connection, under which one reads on: they are asked for again.
ChanState keptInView(long long cid);

extern long long g_jumpCid, g_jumpMid; // the pending jump
extern long long g_flashMid;           // the message that flashes after a jump
extern unsigned g_flashAt;

// Written when messages arrive and when I read them.
extern std::map<long long, uint32_t> g_msgBorn;   // message -> tick of its arrival, for the way it appears
extern std::map<long long, long long> g_newSince; // channel -> message after which the "new" line stands

// What I may do with the messages of a channel; their tools and menus offer nothing else.
struct ListRights {
    bool mayReact = false;
    bool mayPin = false;
    bool mayManage = false; // may delete other people's messages
};

// What the list works out once for a frame and hands to each row.
struct ListView : ListRights {
    RECT area{};                // every region of a row is cut to it
    long long cid = 0, gid = 0; // gid 0: a direct conversation
    int textX = 0, textW = 0;
};
