// Making and renaming variables and lists, which exist only through the blocks that name them.
// Called by the name box of the Variables panel, by its button or Enter. UI thread only.
// A new one is a new block; a rename rewrites operands and fill-ins all over the plugin.
#pragma once
#include "plugins/program/model/document.h"

bool plNamesVariable(const PlNode& node, const std::string& key); // that operand is the name of a variable or list

void plVarCommit(); // takes FIELD_VARIABLE_NAME, for what g_ped.renameFrom, nameBox and nameBoxList ask
