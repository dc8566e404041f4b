// Not written yet: keys, requests, history, and the frame, of which only the Build tab and the guide show.
#include "modals/stack.h"
#include "plugins/canvas/history.h"
#include "plugins/canvas/lifecycle.h"
#include "plugins/canvas/state.h"
#include "plugins/maker/build.h"
#include "plugins/maker/frame.h"
#include "plugins/maker/guide.h"
#include "plugins/plugins.h"
#include "plugins/program/editor/operands.h"
#include "plugins/program/editor/requests.h"
#include "plugins/program/editor/settings.h"
#include "plugins/program/editor/variables.h"
#include "plugins/program/json/form.h"
#include "ui/window.h"

bool g_plFill = false;
bool g_plGuideOnly = false;

bool plKey(unsigned) { return false; }
bool plChar(wchar_t) { return false; }
bool plFieldKey(int, WPARAM) { return false; }
bool plWheel(POINT, int, bool) { return false; }

void plSendCheck() {}
void plSave() {}
void plRunTest() {}
void plVarCommit() {}

void plSnapshot() {}
void plUndo() {}
void plRedo() {}

// The reset comes before anything is filled in, and the boxes are loaded last, when the name, the
// settings and the selection are in place.
bool plOpenDraft(const PlOpening& plugin) {
    plReset();
    g_ped.open = true;
    g_ped.pid = plugin.pid;
    g_ped.name = plugin.name;
    plFromJson(plugin.code, g_ped.settings, g_ped.handlers, g_ped.drafts);
    // Without handlers there is no block at {0}, so the selection stays as plReset() left it.
    if (!g_ped.handlers.empty()) g_ped.selPath = {0};
    plLoadDetailBoxes();
    plLoadFields();
    return true;
}
bool plDirty() { return g_ped.open; }
// `then` has already run when this returns, so the caller can't rely on what it knew about the
// plugin before.
void plAskDiscard(std::function<void()> then) { then(); }
void plBackTarget() { closeModal(); }

void openPluginMaker() { openModal(Mo::PluginMaker); }

void paintPluginMaker(RECT r) {
    r.top += px(59);
    // While a plugin is open, its tab alone decides and g_plGuideOnly has no effect. Without a
    // plugin, nothing is painted unless that flag is set.
    if (g_ped.open ? g_ped.tab == PL_TAB_GUIDE : g_plGuideOnly) plPaintGuide(r);
    else if (g_ped.open && g_ped.tab == PL_TAB_BUILD) plPaintBuild(r, r.left + px(100));
}
