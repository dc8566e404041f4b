// Completion of what is typed: "/" commands, "@" people, ":" emoji, "#" channels.
// Called by the composer in each frame and at each change of the text, the field's keys, the plugin packets.
// UI thread.
#pragma once
#include <map>
#include <set>
#include <string>
#include <vector>

#include "net/packet.h"
#include "platform/platform.h"

struct AcItem {
    enum : int { Emoji = 0, Member = 1, Everyone = 2, Channel = 3, Command = 4, Heading = 9 };
    enum Fit { Whole, Begins, Inside, None }; // what is typed of its name
    int kind = 0;
    Fit fit = Begins;
    long long id = 0; // user, channel, row of EMOJIS, or a command's icon number
    std::wstring label;
    std::wstring detail;
    std::wstring insert; // replaces the typed word
};

struct AcState {
    std::vector<AcItem> rows; // empty: nothing to offer
    int sel = -1;
    bool picked = false;    // with the arrows
    int start = 0, end = 0; // the word in the field's text
    std::wstring title, typed;
    POINT keyedAt{-1, -1}; // where the mouse stood at the last key: it leads only after it has moved
    int scroll = 0;        // in a window too low for all rows
};
extern AcState g_ac;

extern std::map<long long, std::vector<Rec>> g_plCmds; // a server's plugin commands: name, desc, icon, plugin
extern std::set<long long> g_plCmdsReq;                // servers that were asked; negative: the next "/" asks again

void acCompute();
void acMove(int step);      // skips headings and wraps
bool acApply(bool byEnter); // inserts the chosen row; false when there is none, or Enter is to send
void acDismiss();           // Escape: nothing more for this word

void paintCompletion(RECT box); // over everything else, at the end of the frame

bool startsWithI(const std::wstring& text, const std::wstring& prefix);
