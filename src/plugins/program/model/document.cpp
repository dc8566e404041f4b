/*
 * Looks things up in a plugin's plain data: an operand or a setting by its key, and a node by its
 * path. A miss is reported as an empty string or null.
 */
#include "plugins/program/model/document.h"

std::string gv(const PlNode& node, const std::string& key) {
    auto it = node.args.find(key);
    return it == node.args.end() ? std::string() : it->second;
}

const PlSet* plSettingOf(const std::vector<PlSet>& settings, const std::string& key) {
    auto it = std::ranges::find(settings, key, &PlSet::key);
    return it == settings.end() ? nullptr : &*it;
}

static PlNode* itemOf(std::vector<PlNode>& list, int index) {
    return index >= 0 && (size_t)index < list.size() ? &list[index] : nullptr;
}

PlNode* plNodeAt(std::vector<PlNode>& handlers, std::vector<PlNode>& drafts, const std::vector<int>& path) {
    if (path.empty()) return nullptr;
    // {10002, 0, 3} takes the third loose stack, then the fourth block of its body.
    PlNode* node = path[0] >= PL_DRAFT_TOP ? itemOf(drafts, path[0] - PL_DRAFT_TOP) : itemOf(handlers, path[0]);
    for (size_t i = 1; node && i + 1 < path.size(); i += 2)
        node = itemOf(path[i] == 0 ? node->body : node->elseBody, path[i + 1]);
    return node;
}
