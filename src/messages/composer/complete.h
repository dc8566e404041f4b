// Completes what is typed in the composer: "/" commands, "@" people, ":" emoji, "#" channels.
// Called by the composer in each frame and for each key, and when a server's plugin commands arrive. UI thread.
#pragma once
#include <map>
#include <set>
#include <string>
#include <vector>

#include "net/packet.h"
#include "platform/platform.h"

struct AcItem {
    enum : int { Emoji = 0, Member = 1, Everyone = 2, Channel = 3, Command = 4, Heading = 9 };
    enum Fit { Whole, Begins, Inside, None }; // how the typed text matches the name
    int kind = 0;
    Fit fit = Begins;
    long long id = 0; // of the user or channel; row in EMOJIS; number of a command's icon
    std::wstring label;
    std::wstring detail;
    std::wstring insert; // replaces the typed word
};

struct AcState {
    std::vector<AcItem> rows; // empty if there is nothing to offer
    int sel = -1;
    bool picked = false;    // chosen with the arrow keys
    int start = 0, end = 0; // range of the word in the composer's text
    std::wstring title, typed;
    POINT pointerAtKey{-1, -1}; // where the pointer was at the last key: it selects rows only after it has moved
    int scroll = 0;             // used if the window is too low for all rows
};
extern AcState g_ac;

extern std::map<long long, std::vector<Rec>> g_plCmds; // for each server: records with name, desc, icon, plugin
// Servers whose commands were requested; a negative id: request them again at the next "/".
extern std::set<long long> g_plCmdsReq;

void acCompute();           // updates g_ac for the word before the caret
void acMove(int step);      // skips headings and wraps around
bool acApply(bool byEnter); // inserts the selected row; returns false if there is none, or if Enter should send
void acDismiss();           // Escape: offers nothing more for this word

void paintCompletion(RECT box); // painted last, over everything else

bool startsWithI(const std::wstring& text, const std::wstring& prefix);
