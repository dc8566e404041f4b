// How one node of the plugin being edited is named: [top, branch, index, branch, index, ...].
// Called by all of the maker, and the service's answers that point at a block. UI thread only.
// Callbacks keep a path and look the node up when they run: a pointer lasts only until the document changes.
#pragma once
#include <string>
#include <vector>

#include "plugins/program/model/document.h"

using PlPath = std::vector<int>; // top: events and functions count from 0, loose stacks from PL_DRAFT_TOP

enum : int { PL_BODY = 0, PL_ELSE = 1 }; // a branch. The "Otherwise" row itself has its If's path, and a flag

PlPath plPathOf(const std::string& text); // as the service writes it: "3/0/2"
PlPath plChild(PlPath parent, int branch, int index);
PlPath plParent(PlPath path); // empty for a top-level entry

// Null when there is no such node.
PlNode* plTop(int top);
PlNode* plAt(const PlPath& path);
std::vector<PlNode>* plListOf(const PlPath& path); // that holds the node; the path's last number is not checked

inline std::vector<PlNode>& plBranch(PlNode& node, int branch) { return branch == PL_BODY ? node.body : node.elseBody; }

std::string plOnOf(const PlPath& path); // the event it lies in: "command", "join", ...; empty in a loose stack
