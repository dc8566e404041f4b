// The user's preferences and the file they live in.
// Everyone reads g_prefs; whoever changes a field on the UI thread calls savePrefs afterwards.
// UI thread; the sound engine keeps a copy for its threads.
#pragma once
#include <set>
#include <string>

struct Prefs {
    int theme = 0;  // row of THEMES
    int accent = 0; // row of ACCENTS
    bool game = false;
    bool tray = true; // closing the window hides it
    bool notify = true;
    bool flash = true;
    bool idle = true; // set me idle by itself
    bool keep = true; // stay signed in
    bool sounds = true;
    std::string status = "online"; // "online", "idle", "dnd" or "invisible"
    float insens = -50;            // dB, -80 to 0
    float invol = 1, outvol = 1;   // 0 to 2
    bool ptt = false;
    int pttkey = 'V';
    bool mute = false, deaf = false;
    int res = 720, fps = 10;             // of my screen share
    std::set<long long> mchans, mguilds; // muted
    std::string indev, outdev;           // empty: the system's choice
    int sfx = 127;                       // one bit for each group of sounds
    float sfxvol = 0.8f;
    float sfxv[7] = {1, 1, 1, 1, 1, 1, 1};
    int vkbps = 48;
    int bindVk[4] = {'M', 'D', 'S', 0}; // shortcuts: mute, deafen, share the screen, Game Mode; 0 not set
    int bindMods[4] = {3, 3, 3, 0};     // 1 Alt, 2 Ctrl, 4 Shift, 8 Win
    int gmstatus = 2;                   // Game Mode's status: 0 keep, 1 idle, 2 dnd, 3 invisible
    int gmmask = 255;                   // what Game Mode changes: see GameMode below
    std::string gmprev;                 // the status to return to
    std::string gpuok;
    int share = 2;         // encoder of my screen share, 0 is JPEG
    int dmmode = 0;        // who may notify by direct message; the listed are dmpeople
    int srvmode = 0;       // which servers may; the listed are srvlist
    bool srvevery = false; // there every message counts, not only mentions
    std::set<long long> dmpeople, srvlist;
    int ctheme = -1, caccent = -1; // own colours 0xRRGGBB (Quor+), -1 none
    bool anim = true;
    float vmvol = 1, vidvol = 1; // 0 to 2
    bool dev = false;
    bool plcode = false; // the plugin maker opens in its code view
};
extern Prefs g_prefs;

enum : int { NOTIFY_ALL = 0, NOTIFY_LISTED = 1, NOTIFY_NONE = 2 }; // dmmode and srvmode

// Bits of gmmask
enum : int {
    GAME_DIRECT = 1,
    GAME_SERVERS = 2,
    GAME_FRIENDS = 4,
    GAME_SOUNDS = 8,
    GAME_RING = 0x10,
    GAME_FLASH = 0x20,
    GAME_PICTURES = 0x40, // animated ones stand still
    GAME_PRIORITY = 0x80,
};

// Soon, on a thread of its own: the disk takes its time, and a slider asks for it with every move.
void savePrefs();
inline void (*g_onPrefsChanged)() = nullptr; // savePrefs calls it
void saveWaitingPrefs();                     // once a second, and when the mouse lets go
bool takePrefsFailure();                     // true once after the disk has refused them; the old file is still there
void finishPrefs();                          // at the end: everything is on disk when it returns
void loadPrefs();                            // once, at start-up; without a file the defaults stay

// The text of settings.ini, apart from the file.
std::string prefsText(const Prefs& p);
void readPrefs(const std::string& text, Prefs& p);
