// What the client keeps of the service besides records: files, GIFs, profiles, invites; and small uploads.
// Called by whoever shows a picture, a profile or an invite; the dispatcher brings the answers.
// UI thread only.
#pragma once
#include <cstdint>
#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "net/packet.h"
#include "platform/newfile.h"
#include "platform/platform.h"
#include "store/records.h"

// ---- files of the service ----

enum DlState { DL_NONE = 0, DL_LOADING = 1, DL_READY = 2, DL_FAILED = 3 }; // failed: refused, or not a picture

struct Dl {
    int state = DL_NONE; // also "none" after a save to disk, and when housekeeping thinned it
    std::string bytes;
    long long size = 0;                             // announced by the service
    long long received = 0;                         // also the offset of the next chunk
    std::deque<std::shared_ptr<qv::NewFile>> saves; // goes into the first of these instead of `bytes`, then the next
    std::shared_ptr<Gdiplus::Bitmap> image;         // to show, 1024 pixels a side at most
    std::shared_ptr<Gdiplus::Bitmap> full;          // full size, for the image viewer only
    std::shared_ptr<Gdiplus::Bitmap> tiny;          // blurred placeholder
    uint32_t lastUse = 0;    // painters stamp it with the frame's tick: housekeeping spares it then
    uint32_t askedAt = 0;    // tick of the request for the chunk that is on its way
    uint32_t fadeAt = 0;     // when the picture took the placeholder's place, 0 for no fade
    unsigned decoding = 0;   // complete, and on its way to a picture: the number of that work
    bool icon = false;       // asked for as an avatar or the like: if it moves, its frames are kept small
    bool pauses = false;     // goes on only while it is drawn
    bool bytesFreed = false; // the picture was decoded and its bytes released
    bool tinyTried = false;  // the message's own tiny preview was decoded once
};

extern std::map<std::string, Dl> g_dl; // by file id
inline const Dl& dlOf(const std::string& fid) { return lookUp(g_dl, fid); }

// Every download begins here: forgets bytes received before, keeps the pictures, asks for the first chunk.
Dl& startDownload(const std::string& fid);

// The same into a file, which takes the place of `path` only when it is whole. Each of several places gets its own.
bool startSave(const std::string& fid, const std::wstring& path); // false: the file cannot be made
void dropDownloads();                                             // at sign-out: what is on its way is given up

// The same for what is to be shown. Call it in every frame that wants it: only so many are on their way at a time that
// a message has to wait for about half a second behind them. The others are taken up later. What is small (faces,
// icons, voice messages) does not wait for photos; a photo that is no longer drawn pauses, and then goes on where it
// was.
void requestPreview(const std::string& fid, bool small = false);

void askForChunk(const std::string& fid, long long offset); // also after a lost connection
void measureLine(const Dl& dl, size_t bytes);               // they have come

// ---- GIFs ----

enum GifState { GIF_NONE = 0, GIF_ASKED = 1, GIF_READY = 2, GIF_FAILED = 3 }; // failed: never asked for again

struct GifImg {
    int state = GIF_NONE;
    std::string data;
    std::unique_ptr<Gdiplus::Bitmap> pic;
    uint32_t askedAt = 0;
    uint32_t usedAt = 0;
};

struct GifItem {      // one search result
    std::string prev; // address of the small preview
    std::string url;
    std::string title;
    int w = 0, h = 0;
};

extern std::map<std::string, GifImg> g_gifs; // by address
extern std::vector<GifItem> g_gifResults;

// ---- profiles and invites ----

struct Profile {
    bool loaded = false;
    std::string name, display, bio, pronouns;
    std::string avatar; // file id
    int banner = 0;     // preset
    long long created = 0;
    int mutual = 0;      // number of servers shared with me
    std::string refusal; // why the service tells nothing
};

struct InvInfo {
    int state = 0;   // 0 never asked, 1 asked, 2 answered
    Rec rec;         // the answer as sent
    uint32_t at = 0; // tick of the last question or answer
};

extern std::map<long long, Profile> g_profiles;  // by user
extern std::map<std::string, InvInfo> g_invites; // by invite code
inline const Profile& profileOf(long long uid) { return lookUp(g_profiles, uid); }
inline const InvInfo& inviteOf(const std::string& code) { return lookUp(g_invites, code); }

// ---- small uploads: pictures of accounts, servers and plugins, sent from memory ----

struct SmallUpload {
    std::string key; // ours, until the service gives the file id
    std::string fid;
    std::string data;
    size_t sent = 0, lastPiece = 0; // bytes
    uint32_t lastSentAt = 0;
    std::function<void(const std::string& fid)> done;
    std::string name; // name and kind are kept to begin anew after a lost connection
    int kind = 0;
};

extern std::vector<SmallUpload> g_small;

enum UploadKind { UP_AVATAR = 1, UP_GUILD_ICON = 2, UP_BANNER = 3, UP_PLUGIN = 4 };

// `done` is called once, when the service has stored the whole file. After a refusal it is never called.
void smallUpload(const std::string& data, const std::string& name, int kind,
                 std::function<void(const std::string& fid)> done);

// The service's answers. False: the answer belongs to the composer's upload.
bool smallUploadReady(const std::string& key, const std::string& fid);
bool smallUploadAck(const std::string& fid);
bool smallUploadDone(const std::string& fid);
bool smallUploadRefused(const std::string& key, const std::string& fid); // either will do

void resumeSmallUploads(); // after a lost connection: all of them from the start
