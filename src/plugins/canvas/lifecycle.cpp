#include "plugins/canvas/lifecycle.h"

#include "app/roof.h"
#include "base/text.h"
#include "messages/view/rows.h"
#include "modals/stack.h"
#include "plugins/canvas/codebox.h"
#include "plugins/canvas/codetext.h"
#include "plugins/canvas/history.h"
#include "plugins/canvas/state.h"
#include "plugins/maker/frame.h"
#include "plugins/maker/page.h"
#include "plugins/plugins.h"
#include "plugins/program/editor/operands.h"
#include "plugins/program/editor/requests.h"
#include "plugins/program/editor/settings.h"
#include "plugins/program/json/form.h"
#include "plugins/server/state.h"
#include "store/prefs.h"
#include "store/records.h"
#include "ui/ui.h"

static long long g_openedBy = 0; // id of the user who opened the plugin

// Closes the plugin, and with it an open menu, a drag and the user's typing. They were not meant for the next plugin,
// which may open by itself once this one is saved.
static void closePlugin() {
    if (g_mo.kind == Mo::PluginMaker) {
        closeOverlays(OV_ANCHORED);
        if (g_mainCtx.mouseDown) abandonPress();
        g_focusField = -1;
        SetFocus(g_hwnd);
    }
    plReset();
}

bool plOpenDraft(const PlOpening& plugin) {
    std::vector<PlSet> settings;
    std::vector<PlNode> handlers, drafts;
    if (!plFromJson(plugin.code, settings, handlers, drafts)) { // an empty document would be saved over it
        toastErr(L"This plugin couldn't be read.");
        return false;
    }
    closePlugin();
    g_openedBy = g_me.id;
    g_plGuideOnly = false;
    g_ped.open = true;
    g_ped.pid = plugin.pid;
    g_ped.version = plugin.latest;
    g_ped.published = plugin.published;
    g_ped.installs = plugin.installs;
    g_ped.name = plugin.name;
    g_ped.descr = plugin.descr;
    g_ped.icon = plugin.icon;
    g_ped.img = plugin.img;
    g_ped.settings = std::move(settings);
    g_ped.handlers = std::move(handlers);
    g_ped.drafts = std::move(drafts);
    if (plugin.pid) {
        g_ped.savedJson = plJson();
        g_ped.savedMeta = plMeta();
    }
    if (!g_ped.handlers.empty()) g_ped.selPath = {0};

    plLoadDetailBoxes();
    plLoadFields();
    plSnapshot();
    clearFields({FIELD_PALETTE_SEARCH, FIELD_GUIDE_SEARCH, FIELD_CODE_FIND}); // what was searched for the last plugin
    plScrollToTop(SCROLL_PANEL2);
    if (g_prefs.plcode) plSetMode(true);
    SetTimer(g_hwnd, TIMER_PLUGIN_CHECK, 150, nullptr);
    repaint();
    return true;
}

void plShowStartScreen() {
    closePlugin();
    g_plGuideOnly = false;
}

bool plKeepsField(int slot) { return g_ped.open && isMakerField(slot); }

void plForgetOthersWork() {
    if (!g_ped.open || g_openedBy == g_me.id) return;
    closePlugin();
    for (int slot = 0; slot < FIELD_COUNT; slot++)
        if (isMakerField(slot)) fset(slot, L"");
}

static PlOpening openingOf(const Rec& plugin) {
    auto number = [&](const char* key) { return int(toI(rg(plugin, key))); };
    return {toI(rg(plugin, "pid")), rg(plugin, "name"),          rg(plugin, "descr"),
            number("icon"),         rg(plugin, "img"),           rg(plugin, "code"),
            number("latest"),       rg(plugin, "public") == "1", number("installs")};
}

// ---- unsaved work ----

bool plDirty() {
    if (!g_ped.open) return false;
    if (!g_ped.pid) return true;
    if (std::exchange(g_ped.dirtyAt, g_ped.changes) != g_ped.changes)
        g_ped.dirty = plTextUnsaved() || plMeta() != g_ped.savedMeta || plJson() != g_ped.savedJson;
    return g_ped.dirty;
}

bool plWorkAtRisk() { return plDirty(); }

void plOpenSaved() {
    const Rec* saved = plMine(g_ped.pid);
    if (!saved || !plOpenDraft(openingOf(*saved))) plShowStartScreen();
}

void plAskDiscard(std::function<void()> then) {
    if (plCodeEdited()) plCodeChanged(); // the last letters may not have been compiled yet
    if (!plDirty()) return then();
    std::wstring name = g_ped.name.empty() ? L"This plugin" : isolated(W(g_ped.name));
    confirmBox(L"Save your changes?",
               name + L" has changes you haven't saved. If you close without saving, they're gone.", L"Save and close",
               false, false, [then] {
                   closeModal();
                   g_plAfterSave = then;
                   plSave();
               });
    g_mo.altButton = L"Discard";
    g_mo.altAction = [then] {
        closeModal();
        plOpenSaved(); // without the edits, because the plugin stays open when only the maker closes
        then();
    };
}

// ---- for the next run ----

std::shared_ptr<const Rec> plUnfinished() {
    static std::shared_ptr<const Rec> made;
    static std::tuple<int, int, bool, bool> madeFor;
    const bool wanted = plDirty();
    const bool unanswered = g_ped.saving || g_ped.saving.inVain() || g_plSaveInDoubt == g_plResets;
    const std::tuple now{g_plResets, g_ped.changes, wanted, unanswered};
    if (std::exchange(madeFor, now) == now) return made;
    if (!wanted) return made = nullptr;
    auto number = [](long long n) { return std::to_string(n); };
    // "k" tells this record from other unfinished work.
    Rec work{{"k", "plugin"},        {"pid", number(g_ped.pid)},       {"name", g_ped.name},
             {"descr", g_ped.descr}, {"icon", number(g_ped.icon)},     {"img", g_ped.img},
             {"code", plJson()},     {"latest", number(g_ped.version)}};
    if (g_ped.published) work["public"] = "1";
    if (unanswered && g_ped.sentJson == work["code"]) work["sent"] = "1"; // it may be saved already
    if (plTextUnsaved()) work["text"] = U(plCodeGet());
    return made = std::make_shared<const Rec>(std::move(work));
}

void plReopenUnfinished(const Rec& work) {
    if (g_ped.open) return;
    const HWND focus = GetFocus();
    if (!plOpenDraft(openingOf(work))) return;
    g_ped.savedJson.clear(); // the service has an older version
    g_ped.dirtyAt = -1;
    if (const std::wstring text = W(rg(work, "text")); !text.empty()) {
        plSetMode(true);
        plCodeReplace(0, -1, text); // -1: up to the end
        plCodeChanged();
    }
    SetFocus(focus); // plOpenDraft has moved it, but the maker is closed
    if (rg(work, "sent").empty()) return;
    g_ped.sentJson = plJson();
    g_ped.sentMeta = plMeta();
    g_plSaveInDoubt = g_plResets;
    plAskMine(); // the list tells whether it was saved
}

// ---- "My plugins" ----

// Looks the plugin up only now, because a newer list may have arrived since the menu was opened.
static void openMine(long long pid) {
    if (const Rec* plugin = plMine(pid)) plOpenDraft(openingOf(*plugin));
}

static DdItem mineRow(const Rec& record) {
    const PlOpening plugin = openingOf(record);
    const wchar_t* state = rg(record, "removed") == "1" ? L" • removed"
                           : plugin.published           ? L" • published"
                                                        : L" • private";
    return {.label = W(plugin.name),
            .right = L"v" + std::to_wstring(plugin.latest) + state,
            .icon = PL_ICONS[std::clamp(plugin.icon, 0, int(std::size(PL_ICONS)) - 1)],
            .action = [pid = plugin.pid] {
                if (!g_ped.open || g_ped.pid != pid) plAskDiscard([pid] { openMine(pid); });
            }};
}

void plMineMenu(RECT anchor) {
    plAskMine();
    std::vector<DdItem> rows{
        {.label = L"New plugin", .right = L"start from a template", .icon = Ic::Plus, .action = [] {
             plAskDiscard(plShowStartScreen);
         }}};
    if (!g_plMineLoaded) rows.push_back({L"Loading your plugins…"});
    for (const Rec& plugin : g_plMine) rows.push_back(mineRow(plugin));
    bool many = rows.size() > 10;
    openDropdown(std::move(rows), anchor, px(320), many, -1);
}
