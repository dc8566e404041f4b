// Caches of what the service sends besides records: files, GIFs, profiles and invites. Also small uploads.
// Called by views that show pictures, profiles or invites; the dispatcher hands over the answers. UI thread only.
#pragma once
#include <cstdint>
#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "net/packet.h"
#include "platform/newfile.h"
#include "platform/platform.h"
#include "store/records.h"

// ---- files of the service ----

enum DlState { DL_NONE = 0, DL_LOADING = 1, DL_READY = 2, DL_FAILED = 3 }; // failed: refused, or not a picture

struct Dl {
    int state = DL_NONE; // also DL_NONE after saving to disk, while paused, and when housekeeping has freed the picture
    std::string bytes;
    long long size = 0;                             // as told by the service
    long long received = 0;                         // bytes; also the offset of the next chunk
    std::deque<std::shared_ptr<qv::NewFile>> saves; // files to save to, one after the other, instead of `bytes`
    std::shared_ptr<Gdiplus::Bitmap> image;         // for display, at most 1024 pixels a side
    std::shared_ptr<Gdiplus::Bitmap> full;          // in full size, only for the image viewer
    std::shared_ptr<Gdiplus::Bitmap> tiny;          // blurred placeholder
    uint32_t lastUse = 0;     // tick of the last frame that painted it; housekeeping keeps what is on the screen
    uint32_t askedAt = 0;     // tick of the request for the pending chunk
    uint32_t fadeAt = 0;      // tick at which the picture began to replace the placeholder; 0 for no fade
    unsigned decodingJob = 0; // number of the pending job; 0 if there is none
    bool icon = false;        // requested as a small picture such as an avatar: if animated, its frames are kept small
    bool onlyWhileShown = false; // the download pauses while the picture is not on the screen
    bool bytesFreed = false;     // the picture was decoded, and `bytes` released
    bool tinyTried = false;      // decoding the message's own tiny preview was tried
};

extern std::map<std::string, Dl> g_dl; // by file id
inline const Dl& dlOf(const std::string& fid) { return lookUp(g_dl, fid); }

// Begins a download: discards bytes received before, keeps the pictures, requests the first chunk.
Dl& startDownload(const std::string& fid);

// Downloads into a file, which replaces `path` only when it is complete. Several saves of one file follow each other.
bool startSave(const std::string& fid, const std::wstring& path); // false if the file can't be created
void dropDownloads();                                             // at sign-out: gives up pending downloads

// Downloads a picture to show, or a voice message. Call it in every frame that needs the file, because it does nothing
// while too many downloads are pending: a message must not wait for more than about half a second behind them. Small
// files (avatars, icons, voice messages) don't wait for photos. The download of a photo that is no longer painted
// pauses, and later continues where it stopped.
void requestPreview(const std::string& fid, bool small = false);

void askForChunk(const std::string& fid, long long offset); // also repeats the request after a lost connection
void measureSpeed(const Dl& dl, size_t bytes);              // called with each chunk that has arrived

// ---- GIFs ----

enum GifState { GIF_NONE = 0, GIF_ASKED = 1, GIF_READY = 2, GIF_FAILED = 3 }; // failed: never requested again

struct GifImg {
    int state = GIF_NONE;
    std::string data;
    std::unique_ptr<Gdiplus::Bitmap> pic;
    uint32_t askedAt = 0;
    uint32_t usedAt = 0;
};

struct GifItem {      // a search result
    std::string prev; // address of the small preview
    std::string url;  // address of the GIF itself, which is sent as the message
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
    int banner = 0;     // number of a preset
    long long created = 0;
    int mutual = 0;      // number of servers that we share
    std::string refusal; // why the service refused to send the profile
};

struct InvInfo {
    int state = 0;   // 0 never requested, 1 requested, 2 answered
    Rec rec;         // the answer as received
    uint32_t at = 0; // tick of the last request or answer
};

extern std::map<long long, Profile> g_profiles;  // by user
extern std::map<std::string, InvInfo> g_invites; // by invite code
extern std::set<long long> g_profilesAsked;      // users whose profile was requested on this connection
inline const Profile& profileOf(long long uid) { return lookUp(g_profiles, uid); }
inline const InvInfo& inviteOf(const std::string& code) { return lookUp(g_invites, code); }

void askProfile(long long uid, long long gid);  // requests it, also if it is loaded
void needProfile(long long uid, long long gid); // requests it if it isn't loaded, once per connection
// True if the name is known. If the service has sent no record of the person, asks for the profile.
bool needName(long long uid);

// ---- small uploads: pictures of accounts, servers and plugins, sent from memory ----

struct SmallUpload {
    std::string key; // chosen by the client; identifies the upload until the service gives the file id
    std::string fid;
    std::string data;
    size_t sent = 0, lastPiece = 0; // in bytes, of the whole file and of the latest piece
    uint32_t lastSentAt = 0;
    std::function<void(const std::string& fid)> done;
    std::string name; // kept with `kind` to start again after a lost connection
    int kind = 0;
};

extern std::vector<SmallUpload> g_small;

enum UploadKind { UP_AVATAR = 1, UP_GUILD_ICON = 2, UP_BANNER = 3, UP_PLUGIN = 4 };

// `done` is called once, when the service has stored the whole file. It is never called if the service refuses.
void smallUpload(const std::string& data, const std::string& name, int kind,
                 std::function<void(const std::string& fid)> done);

// These handle the service's answers. They return false if the answer belongs to the composer's upload.
bool smallUploadReady(const std::string& key, const std::string& fid);
bool smallUploadAck(const std::string& fid);
bool smallUploadDone(const std::string& fid);
bool smallUploadRefused(const std::string& key, const std::string& fid); // either may be empty

void resumeSmallUploads(); // after a lost connection: starts all of them again
