// What the service says about itself and about my session: maintenance, updates, ad pages; and the stored sign-in.
// Written by the dispatcher, read by start screens, notices and dialogs.
// UI thread, but for updateCleanup.
#pragma once
#include <cstdint>
#include <string>

// ---- maintenance ----

enum MaintPhase { MAINT_NONE = 0, MAINT_PLANNED = 1, MAINT_ON = 2 };

struct MaintState {
    int phase = MAINT_NONE;
    long long startsAt = 0; // seconds since the epoch; 0 while it is on
    long long backAt = 0;   // 0 when not announced
    std::wstring title, text;
    bool exempt = false;    // this account may go on
    bool dismissed = false; // the notice was closed; a new announcement shows it again
    bool bypass = false;    // the user left the maintenance screen to sign in anyway
    int warned = 99;        // countdown step announced last, 99 for none
};
extern MaintState g_mt;

// ---- updates: offered here, installed by the user ----

struct UpdState {
    int build = 0; // 0: no offer
    long long size = 0;
    long long requiredFrom = 0; // 0: never
    std::string hash;
    std::wstring notes;
    bool required = false;
    bool dismissed = false; // "Later", which holds until a newer build is offered
    std::string url;        // always https
};
extern UpdState g_upd;

// Body of a thread of its own: deletes the old executable, which may be locked for a while.
void updateCleanup(std::wstring path);

// ---- what the greeting switches on ----

extern bool g_gifsOn;   // the GIF picker is offered
extern bool g_gifKlipy; // by which of two providers
extern bool g_tosNeed;  // new terms must be accepted first

// ---- addresses and places ----

// True for http and https addresses without blanks and control characters. Ask it before opening any address that came
// from the service: the desktop would start other handlers for other schemes.
bool isWebAddress(const std::string& url);

int localCountry(); // row of COUNTRIES for this system, the United States when unknown

// ---- the stored sign-in ----
// session.dat holds the token, session.host the host that issued it, so that no other server is ever handed the token.

extern std::string g_token; // of this run; empty when there is no session

void keepSignIn();        // stores the token of this run, while the window goes on
void finishSignIn();      // what found no room before may find it at the end
void forgetSignIn();      // likewise; keeps the token of another host
bool takeSignInFailure(); // it could not be stored, which is told once; what was stored before is still there

// On any thread, and as slow as the disk.
std::string storedToken(); // empty unless the present host issued it
bool storeToken(const std::string& token);
void dropStoredToken();

// Signs in with the token of this run or the stored one. False when there is none: someone must sign in.
bool sendResume();
