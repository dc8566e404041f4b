#include "plugins/canvas/history.h"

#include "base/text.h"
#include "plugins/canvas/state.h"
#include "plugins/program/editor/operands.h"
#include "plugins/program/editor/settings.h"
#include "plugins/program/json/form.h"
#include "plugins/program/text/language.h"
#include "ui/window.h"

static const size_t MOST_STEPS = 120;

void plSnapshot() {
    std::string state = plState();
    if (!g_ped.undo.empty() && g_ped.undo.back() == state) return;
    g_ped.undo.push_back(std::move(state));
    if (g_ped.undo.size() > MOST_STEPS) g_ped.undo.erase(g_ped.undo.begin());
    g_ped.redo.clear();
}

static std::vector<std::string> eventTexts() {
    std::vector<std::string> texts;
    for (const PlNode& event : g_ped.handlers) texts.push_back(plToText({}, {event}));
    return texts;
}

// Events have no ids: a fold is kept if there is an event with the same text. A changed event is unfolded, to show it.
static void followFolds(const std::vector<std::string>& before) {
    const std::vector<std::string> now = eventTexts();
    for (size_t top : std::exchange(g_ped.folded, {})) {
        if (top >= before.size()) continue;
        bool stayed = top < now.size() && now[top] == before[top];
        size_t place = stayed ? top : size_t(std::ranges::find(now, before[top]) - now.begin());
        if (place < now.size()) g_ped.folded.insert(int(place));
    }
}

// Restores the state of the last undo step.
static void plRestore() {
    const std::string& state = g_ped.undo.back();
    const size_t gap = state.find(PL_STATE_GAP);
    const std::vector<std::string> before = eventTexts();
    plFromJson(state.substr(0, gap), g_ped.settings, g_ped.handlers, g_ped.drafts);
    followFolds(before);
    if (std::vector<std::string> details = splitOn(state.substr(gap + 1), PL_META_GAP); details.size() == 4) {
        g_ped.name = details[0];
        g_ped.descr = details[1];
        g_ped.icon = int(toI(details[2]));
        g_ped.img = details[3];
    }
    g_ped.undo.back() = plState(); // if reading it has changed a detail, that must not count as an edit

    if (!plAt(g_ped.selPath)) g_ped.selPath.clear();
    g_ped.selElse = false; // the path may lead to another block now
    g_ped.lastField = -1;
    g_ped.changes++;
    g_ped.testLit.clear();
    plLoadDetailBoxes();
    plLoadFields();
    SetTimer(g_hwnd, TIMER_PLUGIN_CHECK, 300, nullptr);
    repaint();
}

void plUndo() {
    if (g_ped.undo.empty()) return;
    plSnapshot(); // edits since the last step become a step of their own
    if (g_ped.undo.size() < 2) return;
    g_ped.redo.push_back(std::move(g_ped.undo.back()));
    g_ped.undo.pop_back();
    plRestore();
}

void plRedo() {
    if (g_ped.redo.empty()) return;
    plSnapshot(); // such edits empty the redo list, and must not be overwritten
    if (g_ped.redo.empty()) return;
    g_ped.undo.push_back(std::move(g_ped.redo.back()));
    g_ped.redo.pop_back();
    plRestore();
}
