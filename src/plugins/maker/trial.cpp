// The Test panel: lets the service run one event without posting anything, and lists its steps. Also "Can do".
#include "base/text.h"
#include "modals/requests.h"
#include "plugins/canvas/codebox.h"
#include "plugins/canvas/selection.h"
#include "plugins/canvas/sentences.h"
#include "plugins/canvas/state.h"
#include "plugins/maker/box.h"
#include "plugins/maker/kinds.h"
#include "plugins/maker/page.h"
#include "plugins/maker/panels.h"
#include "plugins/program/editor/requests.h"
#include "plugins/program/json/value.h"
#include "plugins/server/cards.h"
#include "ui/ink.h"
#include "ui/ui.h"

namespace {

// ---- what is tried ----

void chooseEvent(int index) {
    withdraw("pl_test"); // or the previous event's steps would appear for this one
    // The withdrawn run won't report back here, and a flag left set would keep the Run test button
    // disabled.
    g_ped.testing = false;
    g_ped.testEvent = index;
    g_ped.testSteps.clear();
    g_ped.testLit.clear();
    g_ped.testErr.clear();
    // -1 stands for "not run yet". From 0 on, paintResult() says that the event ran without
    // visible effect, if there are no steps or error to show.
    g_ped.testStepCount = -1;
}

void offerEvents(RECT box) {
    std::vector<DdItem> rows;
    // rows.size() is read before the row is added, so each action captures the position of its own
    // event in g_ped.handlers. The rows must therefore keep the order of the handlers, with none
    // left out.
    for (const PlNode& event : g_ped.handlers)
        rows.push_back({.label = plEventLabel(event),
                        .colour = plNodeColor(event),
                        .action = [index = int(rows.size())] { chooseEvent(index); }});
    openDropdown(std::move(rows), box, box.right - box.left, g_ped.handlers.size() > 8, plEventToTest());
}

// Returns the label of the text field for the event's input; empty if the event has none.
std::wstring textLabel(const PlNode& event) {
    const std::string on = gv(event, "on");
    if (on == "command") return L"Words after /" + isolated(W(gv(event, "name"))) + L"  ({args})";
    if (on == "function") return L"Words for {args}";
    if (on == "message") return L"The message";
    // A reaction event that names its emoji needs no input; only one without an emoji asks for it.
    // Other events that aren't listed above have no text field.
    return on == "reaction" && gv(event, "emoji").empty() ? L"The emoji" : L"";
}

void paintRoleAnswer(PlPage& page) {
    auto ofRoles = [](const PlSet& setting) { return setting.type == "role" || setting.type == "roles"; };
    // The choice is offered only if the plugin has a setting for one or several roles; whether a
    // condition uses it isn't checked.
    if (std::ranges::none_of(g_ped.settings, ofRoles)) return;
    RECT r = page.row(28, 10);
    r.right = r.left + px(210);
    chip(r, g_ped.testRoles ? L"\"Has role\" is true" : L"\"Has role\" is not true", g_ped.testRoles,
         [] { g_ped.testRoles = !g_ped.testRoles; });
    tip(r, L"A test has no roles of its own - choose what \"the person has a role\" conditions answer");
}

void paintInputs(PlPage& page, const PlNode& event) {
    page.label(L"Event to test");
    selectBox(page.row(36, 10), plEventLabel(event), offerEvents);
    // The label also decides whether there is a field at all: an empty one skips both.
    if (std::wstring label = textLabel(event); !label.empty()) {
        page.label(label);
        plField(FIELD_TEST_TEXT, page.row(36, 10), plRunTest);
    }
    paintRoleAnswer(page);
    button(page.row(38, 12), g_ped.testing ? L"Running…" : L"Run test   (F5)", BtnKind::Accent, plRunTest, Ic::Play,
           !g_ped.testing);
}

// ---- what it would do ----

void showBlock(const PlPath& path) {
    const PlNode* block = plAt(path);
    // The path comes from a test result, and the plugin may have been edited since, so the block
    // may no longer exist.
    if (!block) return;
    // On the canvas the block is selected; in code mode its line is shown instead, and a block
    // without a positive line number is ignored.
    if (!g_ped.codeMode) plSelect(path);
    else if (int line = int(toI(gv(*block, "__line"))); line > 0) plCodeShowLine(line);
}

void paintError(PlPage& page) {
    const std::wstring error = W(g_ped.testErr);
    // Measured with the same insets that are taken off again before the text is drawn, 12 px at
    // the sides and 9 above. If they differed, the text would wrap differently and might not fit
    // its box.
    RECT box{page.x, page.y, page.x + page.w,
             page.y + measureTextH(error, F[FONT_SMALL], page.w - 2 * px(12)) + 2 * px(9)};
    page.y = box.bottom + px(10);
    fillR(box, 10 * g_dpi, soft(C.panel, RED, 0.13f));
    strokeR(box, 10 * g_dpi, RED, 1, 120);
    box = {box.left + px(12), box.top + px(9), box.right - px(12), box.bottom};
    txt(error, box, F[FONT_SMALL], ink(RED), DT_WORDBREAK);
    if (g_ped.errPath.empty()) return;
    RECT r = page.row(32, 12);
    r.right = r.left + px(150);
    // The callback keeps a copy of the path, as g_ped.errPath may have changed by the time of the
    // click.
    button(r, L"Show the block", BtnKind::Neutral, about(g_ped.errPath, [path = g_ped.errPath] { showBlock(path); }));
}

// How a kind of step is drawn. stepHeights() and paintStep() both take the font from here, so that
// the measured height fits the text that is painted.
struct StepLook {
    Ic icon;
    COLORREF colour;
    bool strong = false; // for steps that people in the server would notice

    HFONT font() const { return F[strong ? FONT_SMALL : FONT_CAPTION]; }
};

StepLook lookOf(const std::string& kind) {
    if (kind == "say") return {Ic::SendHorizontal, plCatColor("Messages"), true};
    if (kind == "act") return {Ic::Tag, plCatColor("Roles"), true};
    if (kind == "warn") return {Ic::Info, RED, true};
    if (kind == "var") return {Ic::Pencil, plCatColor("Variables")};
    if (kind == "data") return {Ic::Folder, plCatColor("Saved data")};
    if (kind == "if") return {Ic::SlidersHorizontal, plCatColor("Logic")};
    // Kinds not listed above still get a line, in the muted style.
    return {Ic::Info, C.textMuted};
}

// Measures the steps only once for each width, as a run may have a thousand of them.
const std::vector<int>& stepHeights(int width) {
    static std::pair<int, float> measuredFor;
    std::vector<int>& heights = g_ped.testStepHeights;
    // exchange() stores the new pair and returns the old one, so the heights are dropped whenever
    // the width or the scale differs from the last call. Going from 300 to 320 px measures
    // everything again, as the lines wrap elsewhere.
    if (std::pair now{width, g_dpi}; std::exchange(measuredFor, now) != now) heights.clear();
    // Continues after the last height already known, so a frame in which nothing has changed
    // measures nothing.
    for (size_t i = heights.size(); i < g_ped.testSteps.size(); i++) {
        const Rec& step = g_ped.testSteps[i];
        heights.push_back(textHeight(W(rg(step, "text")), lookOf(rg(step, "kind")).font(), width));
    }
    return heights;
}

void paintStep(RECT r, const Rec& step, int textW) {
    const StepLook look = lookOf(rg(step, "kind"));
    const HFONT font = look.font();
    const int left = r.left + px(32);
    const float h = hovT(r), size = 14 * g_dpi;
    if (look.strong) fillR(r, 8 * g_dpi, soft(C.panel, look.colour, 0.1f + 0.06f * h));
    else if (h > 0.01f) fillR(r, 8 * g_dpi, C.hover, (unsigned char)(255 * h));
    // Centred on the first line of text, not on the whole step: with a line height of 18 and an
    // icon of 14, it sits (18 - 14) / 2 = 2 px below the top of the text.
    icon(look.icon, r.left + 9 * g_dpi, r.top + px(6) + (lineHeight(font) - size) / 2, size, ink(look.colour));
    txt(W(rg(step, "text")), {left, r.top + px(6), left + textW, r.bottom}, font, look.strong ? C.text : C.textDim,
        DT_WORDBREAK);
    const PlPath at = plPathOf(rg(step, "at"));
    // Without a path there is no block to show. In code mode the steps aren't clickable either.
    if (at.empty() || g_ped.codeMode) return;
    hit(r, about(at, [at] { showBlock(at); }));
    tip(r, L"Click to show the block that did this");
}

void paintSteps(PlPage& page) {
    page.label(L"What happens");
    page.y += px(2);
    // A step's band starts 6 px left of the page and its text 32 px further in, at page.x + 26.
    // Taking 28 off the width makes the text end 2 px before the right edge of the page.
    const int textW = page.w - px(28);
    const std::vector<int>& heights = stepHeights(textW);
    for (size_t i = 0; i < g_ped.testSteps.size(); i++) {
        const RECT r{page.x - px(6), page.y, page.x + page.w + px(6), page.y + heights[i] + px(12)};
        // Moved on before the visibility test, so that steps outside the view still take up their
        // room and the later ones keep their places.
        page.y = r.bottom + px(3);
        if (page.shows(r)) paintStep(r, g_ped.testSteps[i], textW);
    }
    page.y += px(8);
}

void paintResult(PlPage& page) {
    // The order matters: an error hides the steps, and steps that are already there stay visible
    // during a run. With neither, a run in progress shows nothing, and the hint appears only when
    // no run is going on.
    if (!g_ped.testErr.empty()) return paintError(page);
    if (!g_ped.testSteps.empty()) return paintSteps(page);
    if (g_ped.testing) return;
    page.explain(g_ped.testStepCount >= 0
                     ? L"It ran, but nothing visible happened - no message, role or saved value."
                     : L"Press Run test to see, step by step, what this event would do. Nothing is posted, "
                       L"deleted, saved or changed.");
}

void paintSavedData(PlPage& page) {
    PJ data;
    // Without readable data, or with an empty object, the whole section is left out, along with
    // its button. Clearing the data therefore makes it disappear.
    if (!pjRead(g_ped.testData, data) || data.members.empty()) return;
    page.rule();
    page.label(L"Saved data in this test");
    for (const auto& [key, value] : data.members) page.pair(plOneLine(key), C.textDim, plOneLine(value.str()), C.text);
    page.y += px(4);
    RECT r = page.row(30, 12);
    r.right = r.left + px(170);
    button(
        r, L"Clear test data", BtnKind::Subtle, [] { g_ped.testData = "{}"; }, Ic::Trash2);
}

} // namespace

void plPaintTest(RECT r) {
    PlPage page(r, SCROLL_PANEL);
    // This return also protects the lookup below, which needs at least one event to index.
    if (g_ped.handlers.empty())
        return page.explain(L"Add an event first - then you can try it here without posting anything.");
    paintInputs(page, g_ped.handlers[size_t(plEventToTest())]);
    paintResult(page);
    paintSavedData(page);
    page.rule();
    page.explain(L"A test never posts, deletes or changes anything, and it doesn't wait. {user} is you; channels and "
                 L"roles the admin would pick are shown by their setting's label. Saved values live only in this "
                 L"test, so counters keep counting until you clear them.");
}

void plPaintCanDo(RECT r) {
    PlPage page(r, SCROLL_PANEL);
    page.heading(L"What it can do");
    page.y = plDrawCaps(page.x, page.y + px(2), page.w, g_ped.checked ? g_ped.caps : "", g_ped.settings) + px(10);
    page.explain(L"Server admins see this list before adding your plugin - Quorvel works it out from your code.");
}
