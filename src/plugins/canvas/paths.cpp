/*
 * Converts paths to and from their parts and resolves them in g_ped, where the first number
 * chooses between events and loose stacks.
 */
#include "plugins/canvas/paths.h"

#include <algorithm>
#include <climits>

#include "base/text.h"
#include "plugins/canvas/state.h"

PlPath plPathOf(const std::string& text) {
    PlPath path;
    // A number too large for an int is limited, not wrapped round to another index.
    for (const std::string& piece : splitOn(text, '/'))
        path.push_back((int)std::clamp<long long>(toI(piece), INT_MIN, INT_MAX));
    return path;
}

PlPath plChild(PlPath parent, int branch, int index) {
    parent.push_back(branch);
    parent.push_back(index);
    return parent;
}

PlPath plParent(PlPath path) {
    // Drops one branch and index pair: [3, 0, 2] becomes [3], and [3] becomes empty.
    path.resize(path.size() < 3 ? 0 : path.size() - 2);
    return path;
}

PlNode* plAt(const PlPath& path) { return plNodeAt(g_ped.handlers, g_ped.drafts, path); }

PlNode* plTop(int top) { return plAt({top}); }

std::vector<PlNode>* plListOf(const PlPath& path) {
    if (path.size() == 1) return path[0] < PL_DRAFT_TOP ? &g_ped.handlers : &g_ped.drafts;
    PlNode* parent = plAt(plParent(path));
    return parent ? &plBranch(*parent, path[path.size() - 2]) : nullptr;
}

std::string plOnOf(const PlPath& path) {
    const PlNode* event = path.empty() || path[0] >= PL_DRAFT_TOP ? nullptr : plTop(path[0]);
    return event ? gv(*event, "on") : "";
}
