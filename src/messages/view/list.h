// The message list: measures the loaded messages, paints the visible ones from the bottom up, and keeps the view in
// place. Called by the chat page and the voice room (paintMessages), and by all that needs to know what is in view. For
// jumps see jumps.h. UI thread.
//
// Why did the view jump? If the user didn't scroll:
// - The user has opened the channel, or sent a message (`jumpToEnd`, composer/send.cpp): the newest messages show.
// - The view was at its lower end: there it follows each new message.
// - A jump was pending, and its message has been loaded: the view glides there. It starts near the message if the page
//   has replaced what was in view. A new connection may begin a jump, too: back to the message that was in view.
// - Something in view has come, gone or grown: placeView() keeps only the text in the middle of the view in place, or
//   the message whose toolbar is under the pointer. The rest moves.
//
// Who asks for older messages? askForPages(), when the user comes near the oldest loaded message, for a jump, and after
// a new connection. In the background messages/notices does, too: it looks for what was written while I was away.
#pragma once
#include <cstdint>
#include <map>

#include "platform/platform.h"
#include "store/messages.h"

void paintMessages(RECT area, long long cid);

bool showsNewest(long long cid); // the channel's newest message is in view, or will be when it is painted

long long messageInView(long long cid); // the message in the middle of the view; 0 at the lower end of the list
void forgetList(); // called after signing out: the next account must not begin where this one was reading
long long firstInView(long long cid);               // the topmost visible message, 0 for none
bool isMessageInView(long long cid, long long mid); // not if the view only glides past it
// Takes the loaded messages out of g_chan, to be shown until the new connection has loaded them again. Called at
// "ready", before the records are cleared.
ChanState keptInView(long long cid);

extern long long g_flashMid; // the message that flashes after a jump
extern unsigned g_flashAt;

extern std::map<long long, uint32_t> g_msgBorn;   // message -> tick of its arrival, while it is animated
extern std::map<long long, long long> g_newSince; // channel -> message after which the "NEW" line stands

// What I may do with the messages of a channel. Their toolbar and menu offer only that.
struct ListRights {
    bool mayWrite = false;
    bool mayReact = false;
    bool mayPin = false;
    bool mayManage = false; // may delete other people's messages
};

// Computed once for each frame, for all rows.
struct ListView : ListRights {
    RECT area{};                // the place of the list in the window
    long long cid = 0, gid = 0; // gid 0: a direct conversation
    int textX = 0, textW = 0;   // left edge and width of the messages' texts
};
