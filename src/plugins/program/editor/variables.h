// Creates and renames variables and lists, which exist only through the blocks that name them.
// Called by the name box of the Variables panel, by its button or Enter. UI thread only. To create one adds a block; a
// renaming changes operands and fill-ins in the whole plugin.
#pragma once
#include "plugins/program/model/document.h"

bool plNamesVariable(const PlNode& node, const std::string& key); // true if it names a variable or a list

void plVarCommit(); // uses the name in FIELD_VARIABLE_NAME; g_ped.renameFrom and nameBoxList tell what for
