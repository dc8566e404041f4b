// The two tabs of the channel settings. Both edit the draft in g_mo, and send nothing themselves.
// Called by paintChannelSettings. UI thread, inside a frame.
#pragma once
#include "modals/pane.h"
#include "store/records.h"

constexpr long long VIEW_CHANNEL = 0x1; // not in PERMS: set only for channels, by the owner and administrators

void channelOverviewTab(PageColumn& col, const Channel& channel);
void channelPermissionsTab(PageColumn& col, const Channel& channel);

void channelLabel(PageColumn& col, const std::wstring& text); // above a field or a group
void channelNote(PageColumn& col, const std::wstring& text);  // small text
void fillChannelSettings();                                   // fills the draft from the record; drops edits
void saveChannel();                                           // sends what differs from the record
