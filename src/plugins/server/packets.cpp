// Handles the service's packets about plugins, and what a lost connection or a sign-out means for pending requests.
#include "base/text.h"
#include "messages/composer/complete.h"
#include "modals/asked.h"
#include "modals/stack.h"
#include "plugins/canvas/codebox.h"
#include "plugins/canvas/lifecycle.h"
#include "plugins/canvas/selection.h"
#include "plugins/canvas/state.h"
#include "plugins/maker/inspector/typing.h"
#include "plugins/plugins.h"
#include "plugins/program/editor/requests.h"
#include "plugins/program/json/form.h"
#include "plugins/server/views.h"

static std::vector<Rec> recordsWith(const Pkt& p, const char* key) {
    std::vector<Rec> found;
    for (const Rec& record : p.records)
        if (record.count(key)) found.push_back(record);
    return found;
}

// ---- a server's plugins ----

static bool settingsOpen() { // true also while they are on hold below a question
    const ModalState* settings = findModal(Mo::ServerSettings);
    return settings && g_plv.gid && settings->target == g_plv.gid;
}

// Updates the open form from the new list, or closes it if the plugin was removed or already updated.
static void followForm() {
    if (g_plv.view != PLV_FORM || g_plv.formMode == PLFORM_ADD) return;
    auto now = std::ranges::find(g_plv.installed, g_plv.formIid, [](const Rec& rec) { return toI(rg(rec, "iid")); });
    if (now == g_plv.installed.end()) return plShowView(PLV_INSTALLED);
    if (g_plv.formMode == PLFORM_UPDATE && !now->count("newcaps")) return plShowView(PLV_INSTALLED);
    plFollowForm(*now);
}

// True if the form for adding a plugin is open, and the server already has that plugin.
static bool addedAlready() {
    auto same = [](const Rec& plugin) { return rg(plugin, "pid") == rg(g_plv.formPlugin, "pid"); };
    return g_plv.view == PLV_FORM && g_plv.formMode == PLFORM_ADD && std::ranges::any_of(g_plv.installed, same);
}

static bool g_formInDoubt = false; // a form was open when the connection was lost: it may have been sent

static void onServer(const Pkt& p) {
    if (toI(p.g("gid")) != g_plv.gid) return;
    g_plv.info = p.records.empty() ? Rec() : p.records[0];
    g_plv.installed = recordsWith(p, "iid");
    g_plv.loaded = true;
    followForm();
    if (g_plv.storageForm && rg(g_plv.info, "ext") == "1") plCloseStorageForm(); // "ext": it is linked now
    if (std::exchange(g_formInDoubt, false) && addedAlready()) plShowView(PLV_INSTALLED);
}

static void onChanged(const Pkt& p) {
    if (!g_plv.gid || toI(p.g("gid")) != g_plv.gid) return;
    if (settingsOpen()) plAskServer();
    else g_plv.outdated = true;
}

static void onLibrary(const Pkt& p) {
    g_plv.library = recordsWith(p, "pid");
    g_plv.libHeights.clear();
}

static void onLogs(const Pkt& p) {
    if (toI(p.g("iid")) == g_plv.logIid) g_plv.logLines = p.g("lines");
}

static void onCommands(const Pkt& p) {
    std::vector<Rec>& commands = g_plCmds[toI(p.g("gid"))];
    commands.clear();
    for (const Rec& rec : p.records)
        if (!rg(rec, "name").empty()) commands.push_back(rec);
    acCompute();
}

static void onCommandsChanged(const Pkt& p) { // the client asks for them again when the user next types "/"
    g_plCmds.erase(toI(p.g("gid")));
    g_plCmdsReq.erase(toI(p.g("gid")));
}

// ---- the plugin maker ----

static bool isOpenInMaker(const Rec& plugin) { return g_ped.open && toI(rg(plugin, "pid")) == g_ped.pid; }

static void markSaved(long long pid, int version) {
    g_ped.pid = pid;
    g_ped.version = version;
    g_ped.savedJson = g_ped.sentJson;
    g_ped.savedMeta = g_ped.sentMeta;
    if (!g_ped.sentText.empty()) g_ped.savedText = g_ped.sentText; // empty: it was not sent from this code
    g_ped.dirtyAt = -1;
}

// True if this plugin in the list is the one whose save got no answer: it is new, or newer, and has the same content.
static bool isLostSave(const Rec& plugin) {
    auto same = [&](const Rec& known) { return rg(known, "pid") == rg(plugin, "pid"); };
    bool newer = g_ped.pid ? toI(rg(plugin, "pid")) == g_ped.pid && toI(rg(plugin, "latest")) > g_ped.version
                           : std::ranges::none_of(g_plMine, same);
    std::vector<PlSet> settings;
    std::vector<PlNode> handlers, drafts;
    return newer && trim(rg(plugin, "name")) == trim(g_ped.sentMeta.substr(0, g_ped.sentMeta.find(PL_META_GAP))) &&
           plFromJson(rg(plugin, "code"), settings, handlers, drafts) &&
           plCodeJsonOf(settings, handlers, &drafts) == g_ped.sentJson;
}

// Finds out from the list of my plugins what became of a save or a deletion whose answer was lost.
static void settleDoubts(const std::vector<Rec>& mine) {
    if (std::exchange(g_plSaveInDoubt, -1) == g_plResets) {
        auto saved = std::ranges::find_if(mine, isLostSave);
        if (saved != mine.end()) markSaved(toI(rg(*saved, "pid")), (int)toI(rg(*saved, "latest")));
        else toast(L"Not saved", L"Your last save didn't get through. Please save again.", AMBER, Ic::Info, 6000);
    }
    if (g_plDeleteOf == g_plResets && std::ranges::none_of(mine, isOpenInMaker)) plShowStartScreen();
}

// Updates the open plugin if it was saved or deleted on another device.
static void followMine() {
    if (!g_ped.open || !g_ped.pid) return;
    const Rec* plugin = plMine(g_ped.pid);
    if (!plugin) { // deleted: saving it will make a new one
        g_ped.pid = g_ped.version = g_ped.installs = 0;
        g_ped.published = false;
        return;
    }
    g_ped.published = rg(*plugin, "public") == "1";
    g_ped.installs = (int)toI(rg(*plugin, "installs"));
    // A newer version is not opened below a question or in a closed maker. When the maker opens, the list comes again.
    if (toI(rg(*plugin, "latest")) <= g_ped.version || g_mo.kind != Mo::PluginMaker) return;
    plTakeBoxes();
    if (plTextUnsaved()) plCodeChanged(); // counts the last letters as a change, for plDirty()
    if (plDirty()) return;
    const int tab = g_ped.tab;
    plOpenSaved();
    g_ped.tab = tab;
}

static void onMine(const Pkt& p) {
    std::vector<Rec> mine = recordsWith(p, "pid");
    settleDoubts(mine);
    g_plMine = std::move(mine);
    g_plMineLoaded = true;
    followMine();
    plSendHeldSave();
}

// True if the answered request is a save of the plugin that is open now. Closing a plugin withdraws its requests.
static bool savesOpenPlugin() { return request().type == "pl_save" && !isWithdrawn(); }

// True if the answered save has the text that was sent last. If the answer takes more than ten seconds, the user may
// have saved again, and the newer text isn't safe yet.
static bool savesLastText() {
    std::string meta;
    for (const char* key : {"name", "descr", "icon"}) meta += request().g(key) + PL_META_GAP;
    return request().g("code") == g_ped.sentJson && meta + request().g("img") == g_ped.sentMeta;
}

// Puts the saved plugin into the list of my plugins, so that "My plugins" opens it until the service sends a new list.
static void keepSaved(Rec plugin, const Pkt& answer) {
    plugin["pid"] = answer.g("pid");
    plugin["latest"] = answer.g("ver");
    auto same = [&](const Rec& known) { return rg(known, "pid") == rg(plugin, "pid"); };
    auto known = std::ranges::find_if(g_plMine, same);
    if (known == g_plMine.end()) known = g_plMine.insert(known, Rec());
    plugin.merge(*known); // keeps fields that the request hasn't got, such as whether it is published
    *known = std::move(plugin);
}

static void takeSaved(const Pkt& p) {
    markSaved(toI(p.g("pid")), (int)toI(p.g("ver")));
    if (plJson() != g_ped.savedJson) return; // edited meanwhile: the new version gets a check of its own
    g_ped.checkedJson = g_ped.savedJson;     // no check is needed: the answer tells the caps, too
    g_ped.checked = true;
    g_ped.caps = p.g("caps");
    g_ped.checkErr.clear();
    g_ped.errPath.clear();
    g_ped.checkErrLine = 0;
}

static void onSaved(const Pkt& p) {
    std::function<void()> waiting;
    if (savesOpenPlugin() && savesLastText()) {
        takeSaved(p);
        waiting = std::exchange(g_plAfterSave, nullptr);
    } else if (savesOpenPlugin()) {
        g_ped.pid = toI(p.g("pid"));
        g_ped.version = int(toI(p.g("ver")));
    }
    if (request().type == "pl_save") keepSaved(request().records[0], p); // also if that plugin is closed by now
    std::wstring title = L"Saved version " + W(p.g("ver"));
    if (waiting) toast(title, L"", GREEN, Ic::Check, 2600);
    else toast(title, L"Servers get it now - or approve it first if it can do more.", GREEN, Ic::Check, 3200);
    plAskMine();
    // Runs it now, or asks first if something was edited meanwhile. A user who is in another dialog by now stays there.
    if (!waiting || (g_mo.kind != Mo::PluginMaker && g_mo.kind != Mo::None)) return;
    plAskDiscard(std::move(waiting));
    if (g_mo.kind == Mo::PluginMaker) plDeselect(); // keys that the user still types were meant for the previous plugin
}

static void onChecked(const Pkt& p) {
    if (isWithdrawn() || !g_ped.open) return;
    g_ped.checked = true;
    g_ped.checkRefused = false;
    g_ped.checkErr = p.g("err");
    g_ped.caps = p.g("caps");
    g_ped.errPath = plPathOf(p.g("at"));
    const PlNode* block = g_ped.checkErr.empty() ? nullptr : plAt(g_ped.errPath);
    g_ped.checkErrLine = block ? (int)toI(gv(*block, "__line")) : 0;
}

static void onTested(const Pkt& p) {
    if (isWithdrawn()) return;
    g_ped.testErr = p.g("err");
    g_ped.testSteps.clear();
    g_ped.testStepHeights.clear();
    g_ped.testLit.clear();
    if (!g_ped.testErr.empty()) { // keeps the variables and data of the last successful run
        g_ped.testStepCount = -1;
        if (!p.g("at").empty()) g_ped.errPath = plPathOf(p.g("at"));
        return;
    }
    g_ped.testVars = plValsFrom(p.g("vars"));
    g_ped.testFills = plValsFrom(p.g("fills"));
    g_ped.testData = p.g("data").empty() ? "{}" : p.g("data");
    g_ped.testStepCount = (int)toI(p.g("steps"));
    for (const Rec& step : p.records) {
        if (rg(step, "k") != "t") continue; // the kind of record that tells a step
        g_ped.testSteps.push_back(step);
        if (PlPath at = plPathOf(rg(step, "at")); !at.empty()) g_ped.testLit.insert(at);
    }
}

bool plOnPacket(Pkt& p) {
    static const std::map<std::string, void (*)(const Pkt&)> handlers = {
        {"pl_server", onServer}, {"pl_changed", onChanged}, {"pl_library", onLibrary},
        {"pl_logs", onLogs},     {"pl_cmds", onCommands},   {"pl_cmds_changed", onCommandsChanged},
        {"pl_mine", onMine},     {"pl_saved", onSaved},     {"pl_checked", onChecked},
        {"pl_tested", onTested},
    };
    auto handler = handlers.find(p.type);
    if (handler == handlers.end()) return false;
    handler->second(p);
    repaint();
    return true;
}

// ---- "ok" and "error" ----

static bool isStorage(const std::string& ctx) { return ctx == "pl_storage_set" || ctx == "pl_storage_unlink"; }

// True if the open form is the one that was sent. If it has been changed since, it must stay open to be sent again,
// except when it adds a plugin: that is done only once.
static bool isOfForm(const Pkt& sent) {
    if (g_plv.view != PLV_FORM) return false;
    if (g_plv.formMode == PLFORM_ADD)
        return sent.g("gid") == std::to_string(g_plv.gid) && sent.g("pid") == rg(g_plv.formPlugin, "pid");
    return sent.g("iid") == std::to_string(g_plv.formIid) && sent.g("values") == plFormJson();
}

static void succeeded(const std::string& ctx, const std::wstring& message) {
    if (isStorage(ctx)) {
        if (request().g("gid") == std::to_string(g_plv.gid)) plCloseStorageForm();
    } else if (ctx == "pl_publish") {
        if (!isWithdrawn()) g_ped.published = !g_ped.published; // until the new list of my plugins comes
        plAskMine();
    } else if (ctx == "pl_delete") {
        if (g_plDeleteOf == g_plResets) { // the deleted plugin is still open
            std::erase_if(g_plMine, isOpenInMaker);
            plShowStartScreen();
        }
        plAskMine();
    } else if (ctx == "pl_install" || ctx == "pl_config" || ctx == "pl_update") {
        if (isOfForm(request())) plShowView(PLV_INSTALLED);
    }
    // "Saved" needs no notice: the page shows the change itself.
    if (!message.empty() && message != L"Saved") toast(message, L"", GREEN, Ic::Check, 2400);
}

static void refused(const std::string& ctx, const std::wstring& message) {
    if (savesOpenPlugin()) g_plAfterSave = nullptr;
    if (ctx == "pl_delete") g_plDeleteOf = -1;
    if (ctx == "pl_mine") { // saving goes on without the list
        g_plSaveInDoubt = -1;
        plSendHeldSave();
    }
    if (ctx == "pl_check" && !isWithdrawn()) {
        constexpr unsigned AGAIN_AFTER_MS = 5000;
        g_ped.checkedJson.clear();
        SetTimer(g_hwnd, TIMER_PLUGIN_CHECK, AGAIN_AFTER_MS, nullptr);
        if (std::exchange(g_ped.checkRefused, true)) return; // the user already knows
    }
    if (ctx == "pl_cmds") g_plCmdsReq.insert(-toI(request().g("gid"))); // minus: asks again at the next "/"
    if (ctx == "pl_server" || ctx == "pl_library" || ctx == "pl_logs") g_plv.refusal = message;
    if (!isStorage(ctx) || g_mo.kind != Mo::ServerSettings) return toastErr(message);
    g_settingsMsg = message;
    g_settingsMsgBad = true;
    plScrollToTop(); // to the status line
}

bool plOnResult(const std::string& ctx, bool ok, const std::wstring& message) {
    if (ctx == "command") return ok; // a command shows its effect by itself, a refusal has to be shown
    if (!ctx.starts_with("pl_")) return false;
    if (ctx == "pl_storage_busy") toast(message, L"", C.textMuted, Ic::Folder, 2000); // answers no request
    else if (ok) succeeded(ctx, message);
    else refused(ctx, message);
    repaint();
    return true;
}

// ---- the connection ----

void plStopWaiting() {
    if (g_ped.saving || g_ped.saving.inVain()) g_plSaveInDoubt = g_plResets;
    g_formInDoubt = g_plv.view == PLV_FORM;
    g_ped.saving = g_ped.testing = false;
    g_ped.heldSave.reset();
    g_ped.checkedJson.clear(); // so that plResume() has the plugin checked again
    g_plAfterSave = nullptr;
}

void plWaitInVain() {
    if (!g_ped.heldSave || g_ped.saving) return; // `saving` ends by itself when the list does not come in time
    g_ped.heldSave.reset();                      // or the list of my plugins would still send it later
    g_plAfterSave = nullptr;
    toastErr(L"Quorvel didn't answer, so your plugin isn't saved yet.");
}

void plResume() {
    plForgetOthersWork();
    g_plCmdsReq.clear();
    if (g_ped.open) SetTimer(g_hwnd, TIMER_PLUGIN_CHECK, 150, nullptr);
    if (findModal(Mo::PluginMaker) || g_plMineLoaded || g_plSaveInDoubt == g_plResets) plAskMine();
    g_plv.outdated = g_plv.gid != 0;
    if (!settingsOpen()) return;
    plAskServer();
    if (g_plv.view == PLV_LIBRARY) plAskLibrary();
    if (g_plv.view == PLV_LOG) plAskLog();
}

void plSignedOut() {
    if (plWorkAtRisk())
        toast(L"Your plugin isn't saved", L"It stays in the maker until Quorvel closes or someone else signs in.",
              AMBER, Ic::Info, 10000);
    plStopWaiting();
    g_plv = {};
    g_plMine.clear();
    g_plMineLoaded = false;
    g_plCmds.clear();
    g_plCmdsReq.clear();
    clearFields({FIELD_STORAGE_SECRET, FIELD_LIBRARY_SEARCH});
}
