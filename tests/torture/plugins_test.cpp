// The Plugins tab and the maker.
#include "torture/errand.h"

#include "app/shell.h"
#include "modals/actions.h"
#include "plugins/canvas/codebox.h"
#include "plugins/canvas/selection.h"
#include "plugins/canvas/state.h"
#include "plugins/plugins.h"
#include "plugins/server/state.h"
#include "settings/settings.h"
#include "store/prefs.h"

namespace {

struct Plugins : Torture {
    // This runs before `SetUp`, so the library has its plugin before the client first connects.
    // All attempts of a test share it. Its one setting is the "Word" that the user fills in when
    // adding it.
    Plugins() {
        service.publishPlugin("Doorbell", R"({"settings":[{"key":"word","type":"text","label":"Word"}],)"
                                          R"("handlers":[{"on":"join","do":[]}]})");
    }
    void openTab() {
        g_prefs.dev = false;
        openServerSettings(gid, SERVER_PAGE_PLUGINS);
        frame();
        settle();
    }
    void openLibrary() {
        openTab();
        // The window outlives each attempt, so "door" from the previous one is removed before the
        // library opens.
        clearFields({FIELD_LIBRARY_SEARCH});
        submit("Browse plugins");
        write(FIELD_LIBRARY_SEARCH, "door");
    }
    // Timers don't fire by themselves here, so the check of the fresh template is fired and
    // settled by hand. Its packets are then out of the way before `attempt` begins to cut the
    // connection.
    void openTemplate() {
        g_prefs.dev = true;
        g_prefs.plcode = false;
        openPluginMaker();
        frame();
        settle();
        click("Hello");
        fire(TIMER_PLUGIN_CHECK);
        settle();
    }
    void rename(const std::string& to) {
        click("Details");
        write(FIELD_PLUGIN_NAME, to);
    }
    void openReply() {
        openTemplate();
        plSelect({0, PL_BODY, 0});
        frame();
    }
    // `openTemplate` turns the code view off each time, so Ctrl+E starts from the same state in
    // every attempt. The text goes in as keystrokes and not through `write`, so `attempt` doesn't
    // compare it afterwards; a test must look at the code itself.
    void typeCode(const std::string& text) {
        openTemplate();
        key('E', CTRL);
        key(VK_END, CTRL);
        type(text);
    }
    static bool savedWith(const std::string& part) {
        return savedOnce(1) && rg(g_plMine[0], "code").find(part) != std::string::npos;
    }
    // The list and the editor must agree on one plugin and its version. A save that was carried
    // out twice would leave a second plugin or a higher version. The size is checked first because
    // the other conditions read the first entry.
    static bool savedOnce(int version) {
        return g_plMine.size() == 1 && toI(rg(g_plMine[0], "pid")) == g_ped.pid && g_ped.version == version &&
               toI(rg(g_plMine[0], "latest")) == version;
    }
};

} // namespace

// ---- the tab ----

TEST_F(Plugins, LibrarySearchFindsAPlugin) {
    run({[&] { openLibrary(); }, presses("Search"), [&] { return g_plv.library.size() == 1 && find("Doorbell"); }, ""});
}

TEST_F(Plugins, PluginIsAddedOnce) {
    run({[&] {
             openLibrary();
             submit("Search");
             click("Add to server");
             write(FIELD_SETTING_VALUE, "Ding");
             g_plv.consent = true;
         },
         presses("Add plugin"), [&] { return g_plv.installed.size() == 1 && shows("Word: Ding"); }, "pl_install"});
}

TEST_F(Plugins, StorageIsLinked) {
    run({[&] {
             openTab();
             click("Link my storage");
             write(FIELD_STORAGE, "store.example");
             write(FIELD_STORAGE + 2, "boats");
             // Position and target are set alike, so the page doesn't glide; the frame then lays
             // out the fields at the new position before the secret is written.
             g_scroll[SCROLL_SETTINGS] = g_scrollTo[SCROLL_SETTINGS] = 300;
             frame();
             write(FIELD_STORAGE_SECRET, "secret");
         },
         presses("Check and link"), [&] { return find("Unlink storage") && fstr(FIELD_STORAGE_SECRET).empty(); },
         "pl_storage_set"});
}

// ---- the maker ----

TEST_F(Plugins, NewPluginIsSavedOnce) {
    run({[&] {
             openTemplate();
             rename("Greeter");
         },
         presses("Save"), [&] { return savedOnce(1) && shows("• saved"); }, "pl_save"});
}

TEST_F(Plugins, NextVersionIsSavedOnce) {
    run({[&] {
             openTemplate();
             // This makes version 1 while the connection is good, so the errand itself must end at
             // exactly version 2.
             submit("Save");
             rename("Greeter");
         },
         presses("Save"), [&] { return savedOnce(2) && shows("• saved"); }, "pl_save"});
}

TEST_F(Plugins, TestRunShowsItsSteps) {
    run({[&] { openTemplate(); }, presses("Test   F5"), [&] { return !g_ped.testSteps.empty(); }, "pl_test"});
}

// The test does not restore the keyboard focus after a lost connection: it must have stayed in the field.
TEST_F(Plugins, SavingKeepsTheFocusInTheInspector) {
    run({[&] {
             openReply();
             write(FIELD_OPERAND_LONG, "Ahoy");
         },
         [&] { key('S', CTRL); }, [&] { return savedWith("Ahoy") && GetFocus() == g_f[FIELD_OPERAND_LONG].hwnd; },
         "pl_save"});
}

TEST_F(Plugins, SavingTypedCodeKeepsTheFocus) {
    run({[&] { typeCode("on leave {"); }, [&] { key('S', CTRL); },
         [&] { return savedWith("leave") && plCodeGet().ends_with(L"on leave {}") && GetFocus() == g_plCodeWnd; },
         "pl_save"});
}

TEST_F(Plugins, TypedCodeIsChecked) {
    auto pause = [&] { // after a reconnect the client must start the timer again by itself
        fire(TIMER_PLUGIN_CODE);
        // `KillTimer` succeeds only if the client had set the timer. Each turn plays one due
        // check; if its connection is lost and the client sets the timer again, another turn
        // follows. Without a new timer the loop ends, and a check that was lost leaves `caps`
        // without "members".
        while (KillTimer(g_hwnd, TIMER_PLUGIN_CHECK)) {
            fire(TIMER_PLUGIN_CHECK);
            settle();
        }
    };
    run({[&] { typeCode("on leave {"); }, pause, [&] { return g_ped.caps.find("members") != std::string::npos; }, ""});
}

TEST_F(Plugins, PluginIsPublished) {
    run({[&] {
             openTemplate();
             submit("Save");
             click("Publish");
         },
         [&] {
             RECT row = find("Show it in the plugin library").value();
             // The point is worked out from two texts nearby: if "Testing" begins at x = 600, the
             // click lands at 525, level with the bottom of the row's label.
             click(POINT{find("Testing").value().left - 75, row.bottom}); // the switch has no text
             click("Publish");
         },
         [&] { return g_ped.published && g_mo.kind == Mo::PluginMaker; }, "pl_publish"});
}

TEST_F(Plugins, PluginIsDeleted) {
    run({[&] {
             openTemplate();
             submit("Save");
             click("Publish");
         },
         [&] {
             // Both clicks are one press to `attempt`, so together they may send only one
             // "pl_delete".
             click("Delete");
             click("Delete");
         },
         [&] { return !g_ped.open && g_plMine.empty(); }, "pl_delete"});
}
