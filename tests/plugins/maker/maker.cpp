/*
 * Puts the maker into a known state around each test: SetUp ends on the painted start screen,
 * TearDown clears globals that would otherwise reach the next test, and open() and program()
 * translate between program text and the edited model.
 */
#include "plugins/maker/maker.h"

#include "base/text.h"
#include "plugins/canvas/lifecycle.h"
#include "plugins/canvas/view.h"
#include "plugins/maker/frame.h"
#include "plugins/plugins.h"
#include "plugins/program/json/form.h"
#include "plugins/program/text/language.h"
#include "store/prefs.h"

void Maker::SetUp() {
    MainWindow::SetUp();
    g_prefs.dev = true;
    openPluginMaker();
    frame();
    // Drops what opening the maker has sent, so tests see only their own packets.
    sent();
}

void Maker::TearDown() {
    plReset();
    plSignedOut(); // the next test waits for no answer
    g_plRows.clear();
    g_plStacks.clear();
    g_plFill = g_plGuideOnly = false;
    MainWindow::TearDown();
}

void Maker::open(const std::string& code, long long pid) {
    std::vector<PlSet> settings;
    std::vector<PlNode> handlers;
    std::string error;
    int line = 0;
    // Empty code skips the compiler and gives a plugin without events.
    ASSERT_TRUE(code.empty() || plCompile(code, settings, handlers, error, line)) << "line " << line << ": " << error;
    PlOpening plugin;
    plugin.pid = pid;
    plugin.name = "My plugin";
    plugin.code = plCodeJsonOf(settings, handlers);
    ASSERT_TRUE(plOpenDraft(plugin));
    frame();
}

std::string Maker::program() { return plToText(g_ped.settings, g_ped.handlers); }
