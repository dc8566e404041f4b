// The two tabs of the channel settings. Both edit the copy of the channel in g_mo and send nothing themselves.
// Called by paintChannelSettings, with the column of the pane.
// UI thread, inside a frame.
#pragma once
#include "settings/pane.h"
#include "store/records.h"

constexpr long long VIEW_CHANNEL = 0x1; // no role holds it by itself: it has no row in PERMS

void channelOverviewTab(PageColumn& col, const Channel& channel);
void channelPermissionsTab(PageColumn& col, const Channel& channel);

void channelLabel(PageColumn& col, const std::wstring& text); // above a field or a group
void channelNote(PageColumn& col, const std::wstring& text);  // small, wrapped
void fillChannelSettings();                                   // the open ones, from the record: edits are dropped
void saveChannel();                                           // what differs from the record, if anything does
