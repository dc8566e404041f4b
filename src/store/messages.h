// Messages: what a message record becomes, and the loaded messages of each channel.
// The dispatcher builds and stores them; the message view, search, pins and the composer read them.
// UI thread only.
#pragma once
#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "store/records.h"

struct RtLayout; // the message view's laid-out text

struct Att {
    std::string fid; // file id, the key of the download cache
    std::string name;
    std::wstring wname; // the same for display
    long long size = 0;
    bool spoiler = false;
    bool preview = false; // the service can show the file as a picture
    int w = 0, h = 0;
    std::string th; // a tiny JPEG in base64, may be empty
};

struct Reaction {
    std::string emoji;
    std::vector<long long> users;
};

struct Msg {
    long long mid = 0;
    long long uid = 0;   // author, 0 for most system lines
    long long ts = 0;    // milliseconds since the epoch
    long long reply = 0; // the message it answers
    long long ru = 0;    // and that one's author
    long long su = 0;    // whom a system line is about
    long long cid = 0;
    int kind = 0;           // 0 written by someone, anything else a system line
    std::string content;    // as sent, with markup
    std::wstring text;      // to show: content without its first invite link
    std::wstring replyText; // the answered message in one plain line
    bool edited = false;
    bool mentionsMe = false;
    bool ev = false; // @everyone and @here count in it
    bool rd = false; // the answered message was deleted
    bool ra = false;
    bool pin = false;
    std::vector<Att> att;
    std::vector<Reaction> rx;
    std::shared_ptr<RtLayout> layout; // cached by the message view; copies share it
    int layoutW = -1;                 // the width it was made for
    uint32_t seenTick = 0;            // last frame that showed the message
    long long pli = 0;                // plugin installation that posted it; the rest is its dress
    std::string pl;                   // plugin name
    std::string via;                  // "user id|command" when a command called for it
    std::string plimg;                // picture, file id
    int plic = 0;                     // icon
};

// The loaded part of a channel's messages: one stretch without gaps, up to the newest but for who reads far back. The
// rest comes page by page, see pages.h.
struct ChanState {
    std::vector<Msg> msgs;  // oldest first
    bool loaded = false;    // a page has arrived
    bool loading = false;   // a page is asked for
    bool more = false;      // the service has older ones
    long long end = 0;      // all before this id are there, and newer ones may follow; 0: they go up to the newest
    long long gap = 0;      // the next known one after them; what lies between is not known yet
    bool halve = false;     // go half the way to it, and not up to it
    long long again = 0;    // of an earlier connection: the page before this id is to take their place
    bool refused = false;   // it did not give the first page: what is there has arrived by itself
    std::vector<Msg> since; // what was told while the newest page was on its way, and is perhaps not in it
    uint32_t askedAt = 0;
    int height = 0;       // of the painted list, in pixels
    uint32_t shownAt = 0; // last frame that showed the channel
};

extern std::map<long long, ChanState> g_chan; // by channel
inline const ChanState& chanStateOf(long long cid) { return lookUp(g_chan, cid); }

Msg makeMsg(const Rec& rec);

// Messages from the records beginning with index `first`; records without a message id are left out.
std::vector<Msg> parseMsgs(const std::vector<Rec>& records, size_t first);
