// The message list: measures the loaded messages, paints the visible ones from the bottom up, keeps the view still.
// Called by chat page and voice room (paintMessages), whoever asks what is in view. For jumps see jumps.h.
// UI thread.
//
// Why did the view jump? Without the user it moves only in placeView():
// - At its lower end it moves on to each new message.
// - The message of a jump has been loaded: the view glides there, or starts near it if its page is a new one.
// - Elsewhere the scroll offset follows every change above, below or of the composer, so that the text stays in place.
// Who asks for older messages? askForPages(), when the user comes near the oldest loaded one.
#pragma once
#include <cstdint>
#include <map>

#include "platform/platform.h"
#include "store/messages.h"

void paintMessages(RECT area, long long cid);

bool showsNewest(long long cid); // its newest message reaches into the view, or will as soon as it is painted

// The message in the middle of the view while it is scrolled up, else 0.
long long messageInView(long long cid);
long long firstInView(long long cid); // the topmost one, 0 for none
// The loaded messages for a new connection, under which one reads on: they are asked for again.
ChanState keptInView(long long cid);

extern long long g_flashMid; // the message that flashes after a jump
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
