// What the service says about itself and about my account: maintenance, updates, terms; and the stored sign-in.
// Written by the dispatcher, read by start screens, notices and dialogs.
// UI thread, except where a comment says otherwise.
#pragma once
#include <cstdint>
#include <string>

// ---- maintenance ----

enum MaintPhase { MAINT_NONE = 0, MAINT_PLANNED = 1, MAINT_ON = 2 };

struct MaintState {
    int phase = MAINT_NONE;
    long long startsAt = 0; // seconds since the epoch; 0 while maintenance is on
    long long backAt = 0;   // 0 if the service has not announced it
    std::wstring title, text;
    bool exempt = false;    // this account may be used during maintenance
    bool dismissed = false; // the user closed the notice; a new announcement shows it again
    bool bypass = false;    // the user left the maintenance screen to sign in anyway
    int warned = 99;        // minutes of the last countdown notice: 15, 5 or 1; 99 if there was none
};
extern MaintState g_mt;

// ---- updates: offered here, installed by the user ----

struct UpdState {
    int build = 0; // 0 if no update is offered
    long long size = 0;
    long long requiredFrom = 0; // seconds since the epoch; 0 if no date is set
    std::string hash;
    std::wstring notes;
    bool required = false;  // the service refuses this version from now on
    bool dismissed = false; // the user chose "Later", which holds until a newer build is offered
    std::string url;        // always https
};
extern UpdState g_upd;

// Deletes the executable that an update has replaced. Runs on its own thread: the file may be locked for a while.
void updateCleanup(std::wstring path);

// ---- what the service switches on when it greets the client ----

extern bool g_gifsOn;   // the GIF picker is available
extern bool g_gifKlipy; // true: KLIPY, false: GIPHY
extern bool g_tosNeed;  // the user must accept new terms first

// ---- addresses and countries ----

// True for http and https addresses without spaces and control characters. Check any address that came from the service
// before opening it: for other schemes the desktop would start other programs.
bool isWebAddress(const std::string& url);

int localCountry(); // row of COUNTRIES for this system; the United States if unknown

// ---- the stored sign-in ----
// session.dat holds the token, session.host the host that issued it, so that the token is never sent to another host.

extern std::string g_token; // sign-in token of this run; empty if there is none

void keepSignIn();        // stores g_token on the disk's thread
void finishSignIn();      // at exit: tries again to store the token if that has failed
void forgetSignIn();      // deletes the stored token on the disk's thread, unless another host issued it
bool takeSignInFailure(); // true once after storing has failed; the previous token is still stored

// May be called on any thread. As slow as the disk.
std::string storedToken(); // empty if there is none, or if another host issued it
bool storeToken(const std::string& token);
void dropStoredToken();

// Signs in with g_token or the stored token. False if there is none: then the user must sign in.
bool sendResume();
