// Creates and renames variables and lists, which exist only through the blocks that name them.
// Called by the name box of the Variables panel, by its button or Enter. UI thread only. Creating one adds a block;
// renaming one changes operands and fill-ins in the whole plugin.
#pragma once
#include "plugins/program/model/document.h"

bool plNamesVariable(const PlNode& node, const std::string& key); // true if this operand names a variable or a list

// Returns the allowed name for a variable or a list that the user calls `typed`. Texts in other alphabets, of which no
// letter may stay, get different names, and each one the same name every time.
std::string plNameForVariable(const std::string& typed);

void plVarCommit(); // gives the name in FIELD_VARIABLE_NAME to g_ped.renameFrom, or to a new variable or list
