// The user's preferences, and their file settings.ini.
// Everybody reads g_prefs. Call savePrefs after changing a field. UI thread; the sound engine keeps a copy of its own.
#pragma once
#include <set>
#include <string>

// The fields are named after their lines in the file. There, "sfx" means sound effects, "gm" Game Mode, "srv" servers,
// "dm" direct messages, and "vm" voice messages.
struct Prefs {
    int theme = 0;     // row of THEMES
    int accent = 0;    // row of ACCENTS
    bool game = false; // Game Mode is on
    bool tray = true;  // closing the window only hides it
    bool notify = true;
    bool flash = true; // notices make the task bar flash
    bool idle = true;  // become idle automatically
    bool keep = true;  // stay signed in
    bool sounds = true;
    std::string status = "online"; // "online", "idle", "dnd" or "invisible"; not used, only kept in the file
    float insens = -50;            // microphone threshold in dB, -80 to 0
    float invol = 1, outvol = 1;   // volumes, 0 to 2
    bool ptt = false;              // push to talk, with pttkey
    int pttkey = 'V';
    bool mute = false, deaf = false;
    int res = 720, fps = 10;             // my screen share: height in pixels, and frames per second
    std::set<long long> mchans, mguilds; // muted channels and servers
    std::string indev, outdev;           // sound devices; empty for the system's default
    int sfx = 127;                       // a bit for each group of sounds that is on
    float sfxvol = 0.8f;
    float sfxv[7] = {1, 1, 1, 1, 1, 1, 1}; // volume of each group
    int vkbps = 48;                        // bit rate of my voice, in kbit/s
    int bindVk[4] = {'M', 'D', 'S', 0};    // keys for mute, deafen, screen share and Game Mode; 0 if not set
    int bindMods[4] = {3, 3, 3, 0};        // 1 Alt, 2 Ctrl, 4 Shift, 8 Win
    int gmstatus = 2;                      // status in Game Mode: 0 unchanged, 1 idle, 2 dnd, 3 invisible
    int gmmask = 255;                      // what Game Mode changes: bits GAME_DIRECT and so on
    std::string gmprev;                    // status to restore after Game Mode
    std::string gpuok;                     // not used, only kept in the file
    int share = 2;                         // likewise; it chose the encoder of a screen share
    int dmmode = 0;                        // whose direct messages notify me: NOTIFY_LISTED means dmpeople
    int srvmode = 0;                       // which servers notify me: NOTIFY_LISTED means srvlist
    bool srvevery = false;                 // servers notify me of every message, not only of mentions
    std::set<long long> dmpeople, srvlist;
    int ctheme = -1, caccent = -1; // own colours 0xRRGGBB (Quor+), -1 for none
    bool anim = true;
    float vmvol = 1, vidvol = 1; // volume of voice messages, 0 to 2; vidvol is not used, only kept
    bool dev = false;            // developer mode: menus show ids, and I can make plugins
    bool plcode = false;         // the plugin maker opens in its code view
};
extern Prefs g_prefs;

enum : int { NOTIFY_ALL = 0, NOTIFY_LISTED = 1, NOTIFY_NONE = 2 }; // values of dmmode and srvmode

// Bits of gmmask.
enum : int {
    GAME_DIRECT = 1,
    GAME_SERVERS = 2,
    GAME_FRIENDS = 4,
    GAME_SOUNDS = 8,
    GAME_RING = 0x10,
    GAME_FLASH = 0x20,
    GAME_PICTURES = 0x40, // animated pictures stand still
    GAME_PRIORITY = 0x80,
};

// Saves the preferences soon, on the disk's thread. Cheap enough for each step of a slider.
void savePrefs();
inline void (*g_onPrefsChanged)() = nullptr; // called by savePrefs
void saveWaitingPrefs();                     // called once a second, and when a mouse button is released
bool takePrefsFailure();                     // true once after saving has failed; the old file is still there
void finishPrefs();                          // at exit: returns when everything is on the disk
void loadPrefs();                            // called once at start; without a file the defaults stay

// Convert to and from the text of settings.ini.
std::string prefsText(const Prefs& p);
void readPrefs(const std::string& text, Prefs& p);
