// The channel column right of the rail: header, channels or conversations, voice panel, user panel.
// Called by the frame painter; the row painters are called by paintSidebar alone.
// UI thread, inside a frame.
#pragma once
#include <set>

#include "platform/platform.h"

extern std::set<long long> g_collapsed; // folded categories, kept in memory only
extern bool g_hideChannels;             // no column beside the room that I am in, which has the controls, too

void paintSidebar(int x, int top);     // 272 wide, down to the window's end
void paintSidebarFoot(int x, int top); // without what lies above the two panels

// The painters of one row each. They append no drag slot: paintSidebar does it for every row, painted or not.
void sidebarCategoryRow(int y, int x, int w, long long cid, long long gid, bool canManage);
void sidebarChannelRow(int y, int x, int w, long long cid, bool canManage);
void voiceCard(RECT r, long long cid, long long gid, bool canManage);

// Selection, hover and the unread pill behind a row.
COLORREF sidebarRow(RECT r, bool selected, bool unread); // gives its ground
void unreadMark(RECT r);

// The two panels at the column's foot.
void voicePanel(int x, int w);
void userPanel(int x, int w);
