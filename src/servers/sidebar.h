// The channel column right of the rail: header, channels or conversations, voice panel, user panel.
// Called by the frame painter; the row painters are called by paintSidebar alone. UI thread, inside a frame.
#pragma once
#include <set>

#include "platform/platform.h"

extern std::set<long long> g_collapsed; // folded categories, kept in memory only

void paintSidebar(int x, int top);     // px(272) wide, down to the window's end
void paintSidebarFoot(int x, int top); // only the two panels at its bottom

// Each paints one row. paintSidebar adds the drag slots, because rows out of view need one, too.
void sidebarCategoryRow(int y, int x, int w, long long cid, long long gid, bool canManage);
void sidebarChannelRow(int y, int x, int w, long long cid, bool canManage);
void voiceCard(RECT r, long long cid, long long gid, bool canManage);

// Paints selection, hover and unread mark behind a row.
COLORREF sidebarRow(RECT r, bool selected, bool unread); // returns the background colour
void unreadMark(RECT r);

// The two panels at the column's foot.
void voicePanel(int x, int w);
void userPanel(int x, int w);
