// The settings as other parts of the client see them: pages, painters and small helpers.
// Called by the dispatcher, by menus that open a page, and by the stack of dialogs. UI thread.
#pragma once
#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "net/packet.h"
#include "platform/platform.h"

// ---- the settings window ----

extern std::vector<Rec> g_myReports; // what I have reported
extern std::vector<Rec> g_myNotices; // what moderators have told me
extern uint32_t g_myRepAsked;        // tick of the last request for both; 0: request them immediately

void openServerSettings(long long gid, int tab = 0); // `tab`: a ServerPage
void openChannelSettings(long long cid);

void settingsCovered(); // another dialog opens above: ends a microphone test and the recording of keys

// My own record has arrived. `changed`: unlike the last one. The open profile page requests what it doesn't contain.
void myRecordArrived(bool changed);

// ---- called by settle() before each frame of their dialog ----

void settleUserSettings();
bool settleServerSettings(); // false: they have to close
bool settleChannelSettings();

// ---- painters, called by paintModal in each frame of their dialog ----

void paintUserSettings(RECT r);
void paintServerSettings(RECT r);  // of g_mo.target
void paintChannelSettings(RECT r); // the same for a channel or category
void paintFullProfile(RECT r);     // of g_mo.uid
SIZE fullProfileSize();

// ---- channels that only their category hides from everyone ----

struct Channel;
bool movingShows(const Channel& c, long long category); // everyone would see it in that category (0: in none)
// Asks before a change that shows the channel, or the channels of a category.
void askToShow(const Channel& c, const std::function<void()>& change);
std::wstring whatDeletingShows(long long category); // a sentence for the question, or nothing

// ---- helpers ----

std::wstring maskEmail(const std::wstring& address); // "m***@example.org"
std::wstring bindLabel(int slot);                    // keys of a global shortcut, as "Ctrl+Alt+M"
