// Makes new blocks, with example operands that suit their place, and tells which kinds of block contain others.
// Called by all that adds a block: palette, quick add, drops, the Variables panel. UI thread only. The examples use the
// settings and names of the plugin being edited.
#pragma once
#include "plugins/program/model/document.h"

// `key` is one of PL_KINDS; `event` is plOnOf() of the place where the block will be inserted.
PlNode plNew(const std::string& key, const std::string& event);

// For blocks that are moved into an event. Some events happen in no channel, so a message "here" would never be sent.
// It is sent to the first channel setting instead, which is added if there is none.
void plGiveChannels(std::vector<PlNode>& blocks, const std::string& event);

// Returns the first of name, name2, name3, ... that no event of this type ("command", "function") has.
std::string plFreeName(const std::string& on, const std::string& name);

bool plIsLoop(const std::string& kind);
bool plHasKids(const PlNode& node); // events, loose stacks, If and the loops

int plCountBlocks(const std::vector<PlNode>& blocks); // including nested ones
