/*
 * Sends the open plugin to be checked, saved or tried out. A save compiles pending code and asks
 * about notes that would be lost; then save() either sends the packet or parks it in
 * g_ped.heldSave while the user's list is requested, and plSendHeldSave() compares versions before
 * it goes out. g_ped.saving covers both waits, and g_plResets tells whether a late confirmation
 * still belongs to the document that was open.
 */
#include "plugins/program/editor/requests.h"

#include "base/text.h"
#include "modals/actions.h"
#include "modals/stack.h"
#include "net/session.h"
#include "plugins/canvas/codebox.h"
#include "plugins/canvas/history.h"
#include "plugins/canvas/lifecycle.h"
#include "plugins/canvas/state.h"
#include "plugins/maker/page.h"
#include "plugins/plugins.h"
#include "plugins/server/state.h"
#include "ui/ui.h"

int g_plSaveInDoubt = -1;

void plSendCheck() {
    if (!findModal(Mo::PluginMaker) || !g_ped.open) return;
    if (!g_ped.codeMode) plSnapshot(); // the code box has its own undo
    else if (!g_ped.codeErr.empty()) return;
    std::string json = plJson();
    // Both parts are needed: an equal text is sent again as long as g_ped.checked is not set.
    if (g_ped.checked && json == g_ped.checkedJson) return;
    g_net.send(Pkt("pl_check").s("code", json));
    g_ped.checkedJson = std::move(json);
}

// Compiles what was typed last, which may not have been done yet.
static bool codeIsBroken() {
    if (!g_ped.codeMode) return false;
    // Must run before codeErr and codeErrLine are read, here and in the notices of the callers, or
    // they would describe an older text.
    plCodeChanged();
    return !g_ped.codeErr.empty();
}

static bool maySave() {
    if (codeIsBroken()) {
        toastErr(L"Fix the problem in the code first (line " + std::to_wstring(g_ped.codeErrLine) + L").");
        return false;
    }
    if (!onlineOrToast()) return false;
    // The doubt is tied to one value of g_plResets, so it stops blocking as soon as that counter
    // differs.
    if (g_plSaveInDoubt != g_plResets) return true;
    toast(L"Not sent", L"Quorvel is still checking whether your last save went through.", AMBER, Ic::Info, 4500);
    return false;
}

static void send(Pkt save) {
    g_net.send(save.s("pid", g_ped.pid)); // set again: 0 by now if the plugin was deleted elsewhere
    g_ped.saving = true;
    repaint();
}

static void save() {
    // Records what this save contains, because the document can change while the list or the
    // answer is awaited.
    g_ped.sentJson = plJson();
    g_ped.sentMeta = plMeta();
    g_ped.sentText = g_ped.codeMode ? plCodeGet() : L"";
    Pkt packet = Pkt("pl_save").s("pid", g_ped.pid).s("name", g_ped.name).s("descr", g_ped.descr);
    packet.s("icon", g_ped.icon).s("img", g_ped.img).s("code", g_ped.sentJson);
    // Nobody can have saved a newer version of a new plugin, except this user with a save that is still unanswered:
    // that answer comes before the list, and tells the plugin's id. Without it, this save would make a second plugin.
    if (!g_ped.pid && !g_ped.saving.inVain()) return send(std::move(packet));
    g_ped.heldSave = std::move(packet);
    plAskMine();
    // Set although nothing has been sent yet: it makes plSave() return early, so a second click
    // can't replace the held packet.
    g_ped.saving = true;
    repaint();
}

void plSave() {
    if (!g_ped.open || g_ped.saving) return;
    auto after = std::exchange(g_plAfterSave, nullptr); // must not run after another save, if this one doesn't happen
    if (!maySave()) return;
    plConfirmLosingNotes(L"Save without them", g_ped.savedText, [after] {
        g_plAfterSave = after;
        save();
    });
}

void plSendHeldSave() {
    std::optional<Pkt> held = std::exchange(g_ped.heldSave, {});
    if (!held) return;
    const Rec* newest = plMine(g_ped.pid);
    // A plugin that is not in the list counts as version 0, so its save goes out without a
    // question. Opened at version 3, a listed 3 is sent at once and a listed 4 opens the box.
    const int version = newest ? int(toI(rg(*newest, "latest"))) : 0;
    if (version <= g_ped.version) return send(std::move(*held));
    confirmBox(L"Replace the newer version?",
               L"Version " + std::to_wstring(version) + L" of " + isolated(W(g_ped.name)) +
                   L" was saved on another device after you opened it here. If you save yours, servers get it instead.",
               L"Replace it", true, false,
               [plugin = g_plResets, version, save = *held, after = std::exchange(g_plAfterSave, nullptr)] {
                   closeModal();
                   if (plugin != g_plResets || !onlineOrToast()) return;
                   // The user has accepted this version, so a later save asks again only if the
                   // list shows a still newer one.
                   g_ped.version = version;
                   g_plAfterSave = after;
                   send(save);
               });
    g_mo.altButton = L"Open that one";
    g_mo.altAction = [] {
        closeModal();
        plOpenSaved();
    };
}

int plEventToTest() {
    auto exists = [](int i) { return i >= 0 && i < int(g_ped.handlers.size()); };
    // The stored choice may point past the end after events were removed. With 3 events, testEvent
    // 5 and a selection starting with 2, the result is 2.
    if (exists(g_ped.testEvent)) return g_ped.testEvent;
    return !g_ped.selPath.empty() && exists(g_ped.selPath[0]) ? g_ped.selPath[0] : 0;
}

void plRunTest() {
    if (!g_ped.open) return;
    if (codeIsBroken())
        return toast(L"Fix the problem first", L"Line " + std::to_wstring(g_ped.codeErrLine) + L": " + W(g_ped.codeErr),
                     AMBER, Ic::Info, 3000);
    // Has to come before plEventToTest(), which returns 0 even when there is no event 0.
    if (g_ped.handlers.empty())
        return toast(L"Nothing to test yet", L"Add an event first.", C.textMuted, Ic::Info, 2000);
    if (!onlineOrToast()) return;
    g_ped.tab = PL_TAB_BUILD;
    g_ped.panel = PL_PANEL_TEST;
    g_ped.testEvent = plEventToTest();
    g_ped.testErr.clear();
    plScrollToTop(SCROLL_PANEL);
    Pkt test = Pkt("pl_test").s("code", plJson()).s("h", g_ped.testEvent).s("text", fstr(FIELD_TEST_TEXT));
    g_net.send(test.s("roles", int(g_ped.testRoles)).s("data", g_ped.testData));
    g_ped.testing = true;
    repaint();
}
