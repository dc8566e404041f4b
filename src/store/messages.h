// Messages: converts message records, and holds the loaded messages of each channel.
// Written by the dispatcher; read by the message view, search, pins and the composer. UI thread only.
#pragma once
#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "store/records.h"

struct RtLayout; // the message view's laid-out text

struct Att {
    std::string fid; // file id, key in g_dl
    std::string name;
    std::wstring wname; // `name` for display
    long long size = 0;
    bool spoiler = false;
    bool preview = false; // the service can show the file as a picture
    int w = 0, h = 0;
    std::string th; // tiny JPEG in base64, may be empty
};

struct Reaction {
    std::string emoji;
    std::vector<long long> users;
};

struct Msg {
    long long mid = 0;
    long long uid = 0;   // author; 0 for most system messages
    long long ts = 0;    // milliseconds since the epoch
    long long reply = 0; // id of the message that this one answers
    long long ru = 0;    // author of that message
    long long su = 0;    // user that a system message is about
    long long cid = 0;
    int kind = 0;           // 0 for a written message. System messages: 1 joined, 2 left, 3 call, 4 end of a call
    std::string content;    // as sent, with markup
    std::wstring text;      // for display: `content` without its first invite link
    std::wstring replyText; // the answered message as one plain line
    bool edited = false;
    bool mentionsMe = false;
    bool ev = false; // @everyone and @here in its text count as mentions
    bool rd = false; // the answered message has been deleted
    bool ra = false; // stored as received, but not used
    bool pin = false;
    std::vector<Att> att;
    std::vector<Reaction> rx;
    std::shared_ptr<RtLayout> layout; // cached by the message view; copies share it
    int layoutW = -1;                 // width for which `layout` was made
    uint32_t seenTick = 0;            // tick of the last frame that showed the message
    long long pli = 0; // plugin installation that posted it, 0 if none did; the fields below are set only then
    std::string pl;    // plugin name
    std::string via;   // "user id|command" if it answers a command
    std::string plimg; // the plugin's picture, file id
    int plic = 0;      // the plugin's icon, row of PL_ICONS
};

// The loaded messages of a channel: one stretch without gaps. It reaches up to the newest message, unless the user
// reads far back. The rest is loaded page by page, see pages.h.
struct ChanState {
    std::vector<Msg> msgs;     // oldest first
    bool loaded = false;       // a page has arrived, or was refused
    bool loading = false;      // a page was requested
    bool more = false;         // the service has older messages
    long long missingFrom = 0; // newer messages, from this id on, are not loaded; 0 if the newest ones are
    long long gapEnd = 0;   // it is not known which messages lie between `missingFrom` and this id; 0 for no such gap
    bool tryMiddle = false; // the next request tries the middle of the gap instead of its end
    long long renewBefore = 0; // after a lost connection: the page before this id will replace the messages; else 0
    bool refused = false;      // the service refused the first page: only messages that arrived by themselves are here
    std::vector<Msg> arrivedMeanwhile; // while the newest page was pending, so they may not be in it
    uint32_t askedAt = 0;
    int height = 0;       // of the painted list, in pixels
    uint32_t shownAt = 0; // tick of the last frame that showed the channel
};

extern std::map<long long, ChanState> g_chan; // by channel
inline const ChanState& chanStateOf(long long cid) { return lookUp(g_chan, cid); }

Msg makeMsg(const Rec& rec);

// Converts the records from index `first` on: 1 if the packet has fields of its own, which are record 0. Skips records
// without a message id.
std::vector<Msg> parseMsgs(const std::vector<Rec>& records, size_t first);
