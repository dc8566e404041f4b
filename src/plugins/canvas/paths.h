// Paths, which identify a node of the plugin being edited: [top, branch, index, branch, index, ...].
// Called by all of the maker, and the service's answers that point at a block. UI thread only.
// Callbacks keep a path and look the node up when they run: a pointer lasts only until the document changes.
#pragma once
#include <string>
#include <vector>

#include "plugins/program/model/document.h"

using PlPath = std::vector<int>; // top: index of an event or function, or PL_DRAFT_TOP plus that of a loose stack

enum : int { PL_BODY = 0, PL_ELSE = 1 }; // branches. An "Otherwise" row has the path of its If, and a flag beside it

PlPath plPathOf(const std::string& text); // as the service writes it: "3/0/2"
PlPath plChild(PlPath parent, int branch, int index);
PlPath plParent(PlPath path); // empty for a top-level entry

// Null if there is no such node.
PlNode* plTop(int top);
PlNode* plAt(const PlPath& path);
std::vector<PlNode>* plListOf(const PlPath& path); // the list that contains the node; the last index is not checked

inline std::vector<PlNode>& plBranch(PlNode& node, int branch) { return branch == PL_BODY ? node.body : node.elseBody; }

std::string plOnOf(const PlPath& path); // type of the event around it: "command", "join", ...; empty in a loose stack
