// New blocks, which arrive filled with example operands that suit their place, and what kinds of block hold others.
// Called by whatever adds a block: palette, quick add, drops, the Variables panel. UI thread only.
// The examples use the settings and names of the plugin being edited.
#pragma once
#include "plugins/program/model/document.h"

// `key` is one of PL_KINDS; `event` is plOnOf() of the place that the block will have.
PlNode plNew(const std::string& key, const std::string& event);

// For blocks that come into an event: some happen in no channel, and a message "here" would never be sent. It goes to
// the first channel setting, which is added when there is none.
void plGiveChannels(std::vector<PlNode>& blocks, const std::string& event);

// The first of name, name2, name3, ... that no event of this sort ("command", "function") has.
std::string plFreeName(const std::string& on, const std::string& name);

bool plIsLoop(const std::string& kind);
bool plHasKids(const PlNode& node); // events, loose stacks, If and the loops

int plCountBlocks(const std::vector<PlNode>& blocks); // with all that they hold
