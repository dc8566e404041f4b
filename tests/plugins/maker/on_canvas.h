// The maker with access to its canvas: where the last frame drew a block, and a short outline of the plugin.
// Used by tests of the canvas, of dragging and of the edits.
// A block is grabbed by its icon, where no operand's field lies.
#pragma once
#include "plugins/canvas/selection.h"
#include "plugins/canvas/view.h"
#include "plugins/maker/maker.h"

struct OnCanvas : Maker {
    static constexpr const char* FOUR = "on join {\n send 1\n send 2\n send 3\n send 4\n}\n";

    static PlRowInfo row(const PlPath& path, bool otherwise = false) {
        for (const PlRowInfo& row : g_plRows)
            if (row.path == path && row.otherwise == otherwise) return row;
        ADD_FAILURE() << "no row " << testing::PrintToString(path);
        return {};
    }
    static POINT grip(POINT corner) { return {corner.x + 20, corner.y + 20}; }
    static POINT cornerOf(const PlPath& path) { return {row(path).x, row(path).y}; }
    static POINT gripOf(const PlPath& path) { return grip(cornerOf(path)); }
    static POINT freeGround() { return {g_plView.right - 250, g_plView.top + 300}; }

    // Describes blocks as "on{1 if{2}else{3}} stack{4}": a message by its text, all others by their kind.
    static std::string outline(const std::vector<PlNode>& list) {
        std::string text;
        for (const PlNode& node : list) {
            text += (text.empty() ? "" : " ") + (node.kind == "send" ? gv(node, "text") : node.kind);
            if (!node.body.empty()) text += "{" + outline(node.body) + "}";
            if (!node.elseBody.empty()) text += "else{" + outline(node.elseBody) + "}";
        }
        return text;
    }
    static std::string outline() {
        return outline(g_ped.handlers) + (g_ped.drafts.empty() ? "" : " ") + outline(g_ped.drafts);
    }
};
