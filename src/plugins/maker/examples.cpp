/*
 * Turns the guide's example code into blocks and text, paints both forms, and adds an example to
 * the user's plugin on a click. Painting and adding start from plExample, which compiles each code
 * once and keeps the result. When painting, every size is measured first, then the frames are
 * drawn, and page.y moves on even for what is scrolled out of view. When adding, a copy of the
 * compiled example is fitted to the names and settings in g_ped, the limits are asked, and only
 * then is the plugin changed, as text in code mode and as blocks otherwise.
 */
#include "plugins/maker/examples.h"

#include "base/text.h"
#include "plugins/canvas/codebox.h"
#include "plugins/canvas/layout.h"
#include "plugins/canvas/lifecycle.h"
#include "plugins/canvas/selection.h"
#include "plugins/canvas/state.h"
#include "plugins/maker/codeview.h"
#include "plugins/plugins.h"
#include "plugins/program/editor/blocks.h"
#include "plugins/program/editor/changes.h"
#include "plugins/program/editor/limits.h"
#include "plugins/program/editor/settings.h"
#include "plugins/program/json/form.h"
#include "plugins/program/text/language.h"
#include "ui/ui.h"

namespace {

// The compiled form of an example. If ok is false, the code did not compile, and plAddExample
// refuses to use the other two fields.
struct PlExample {
    std::vector<PlSet> settings;
    std::vector<PlNode> handlers;
    bool ok = false;
};

// Compiles at the first request and answers from the cache afterwards, so painting the same
// example again costs only a lookup. A failed compile is remembered too and not tried again. The
// key is the pointer and not the text, so code has to be a constant that lives as long as the
// program. Entries of a std::map don't move when others are added, so callers may keep the
// returned reference.
const PlExample& plExample(const char* code) {
    static std::map<const char*, PlExample> cache;
    auto [at, isNew] = cache.try_emplace(code);
    PlExample& example = at->second;
    std::string error;
    int line = 0;
    if (isNew) example.ok = plCompile(code, example.settings, example.handlers, error, line);
    return example;
}

// ---- adding an example to the plugin ----

void renameCalls(std::vector<PlNode>& blocks, const std::string& from, const std::string& to) {
    // Goes down into both branches, because a call can sit at any depth inside an if or a loop.
    // Only the name argument of a call block changes; other texts that happen to equal the name
    // stay as they are.
    for (PlNode& block : blocks) {
        if (block.kind == "call" && gv(block, "name") == from) block.args["name"] = to;
        renameCalls(block.body, from, to);
        renameCalls(block.elseBody, from, to);
    }
}

// Only hasrole keeps the key of a setting in its operand a. For other conditions a can be an
// ordinary text that equals the key by chance, so it isn't touched. The kids are searched at every
// depth.
void renameSetting(PlCond& cond, const std::string& from, const std::string& to) {
    if (cond.op == "hasrole" && cond.a == from) cond.a = to;
    for (PlCond& kid : cond.kids) renameSetting(kid, from, to);
}

// Changes both ways in which a block refers to a setting: an argument that is the key itself, and
// a fill-in inside a longer text. From "news" to "news2", the operand news becomes news2 and "See
// {set.news}" becomes "See {set.news2}".
void renameSetting(std::vector<PlNode>& nodes, const std::string& from, const std::string& to) {
    const std::string fillIn = "{set." + from + "}";
    for (PlNode& node : nodes) {
        for (auto& [key, value] : node.args) {
            // These operands hold the key of a setting. The "to" of a "for" is a number.
            if (value == from && (key == "ch" || key == "role" || (key == "to" && node.kind == "send"))) value = to;
            // Searches from the start after each replacement until none is left. This ends only
            // because from and to differ: the closing bracket keeps "{set.news}" from being found
            // inside "{set.news2}". With equal names it would never end, so callers must pass a
            // new name.
            for (size_t at; (at = value.find(fillIn)) != value.npos;)
                value.replace(at, fillIn.size(), "{set." + to + "}");
        }
        renameSetting(node.cond, from, to);
        renameSetting(node.body, from, to);
        renameSetting(node.elseBody, from, to);
    }
}

// Returns the first of key, key2, key3 that is free, or whose setting has the same type and can be used instead.
std::string keyFor(const PlSet& setting) {
    // Numbers are added to the original key, which gives news, news2, news3 and not news23. If the
    // plugin has a text setting called news and the example needs a channel called news, the
    // result is news2, unless that is taken by yet another type. A channel called news would be
    // shared instead, and the key stays unchanged.
    std::string key = setting.key;
    const PlSet* taken;
    for (int n = 2; (taken = plSettingOf(g_ped.settings, key)) && taken->type != setting.type; n++)
        key = setting.key + std::to_string(n);
    return key;
}

// Returns the example without the settings that the plugin already has, and with names that are free in the plugin.
PlExample fittedToPlugin(PlExample example) {
    // std::exchange stores the new key in the setting and hands the old one to renameSetting, so
    // the setting and the blocks that use it change together. Settings that keep their key are
    // skipped, which also meets the rule that renameSetting needs two different names.
    for (PlSet& setting : example.settings)
        if (std::string key = keyFor(setting); key != setting.key)
            renameSetting(example.handlers, std::exchange(setting.key, key), key);
    // Has to come after the renaming. By now a key that the plugin already has belongs to a
    // setting of the same type, so the example's own copy can go and its blocks use the plugin's.
    // Done earlier, it would also drop settings that merely share a key with one of another type.
    std::erase_if(example.settings, [](const PlSet& setting) { return plSettingOf(g_ped.settings, setting.key); });
    for (PlNode& handler : example.handlers) {
        // Both are copies, because the name in args is overwritten below while the old one is
        // still needed to find the calls.
        const std::string on = gv(handler, "on"), name = gv(handler, "name");
        if (on != "command" && on != "function") continue;
        handler.args["name"] = plFreeName(on, name);
        // Searches all handlers of the example and not just the later ones, since a command may
        // stand before or after the function that it calls.
        if (on == "function") renameCalls(example.handlers, name, gv(handler, "name"));
    }
    return example;
}

// The caller has already fitted the names and checked the limits. The selection goes to the last
// new handler: two handlers added to a plugin with three make five, and index 4 is selected.
// plChanged comes last, when settings, handlers and selection are all in place.
void addAsBlocks(const PlExample& example) {
    for (const PlSet& setting : example.settings) plAddSetting(setting);
    for (const PlNode& handler : example.handlers) g_ped.handlers.push_back(handler);
    plSelect({int(g_ped.handlers.size()) - 1});
    plChanged();
}

// ---- showing an example ----

constexpr int FRAME_PAD = 14, STACK_GAP = 34, COLUMN_GAP = 16, TWO_COLUMNS_FROM = 760;

// Returns the widest extent of the blocks, or 0 for an empty list. Each level of nesting adds one
// indent, except the event itself, whose blocks start at its own left edge. A block in an if
// inside an event is therefore counted with one indent, and in an if within that if with two.
int widthOf(const std::vector<PlNode>& nodes) {
    int width = 0;
    for (const PlNode& node : nodes) {
        const int inside = std::max(widthOf(node.body), widthOf(node.elseBody));
        width = std::max({width, plStackWidth(node), inside + (node.kind == "on" ? 0 : px(PL_INDENT))});
    }
    return width;
}

// Returns the height of their frame.
int layBlocks(const PlExample& example, const PlLay& lay, int x, int top) {
    int y = top + px(FRAME_PAD + PL_HAT);
    for (const PlNode& handler : example.handlers)
        y += int(plLayStack(lay, handler, {}, float(x + px(FRAME_PAD)), float(y))) + px(STACK_GAP);
    // The loop adds a gap after every stack, so the last one is taken off before the tab and the
    // lower padding are added. At scale 1, stacks of 100 and 50 pixels give 14 + 100 + 34 + 50 +
    // 14 = 212, plus PL_HAT and PL_TAB.
    return y - px(STACK_GAP) + px(PL_TAB + FRAME_PAD) - top;
}

void paintBlocks(const PlPage& page, const PlExample& example, RECT frame) {
    if (!page.shows(frame)) return;
    strokeR(frame, 12 * g_dpi, C.alt);
    // Blocks can't wrap, so a stack wider than the frame is cut off here. One pixel less on the
    // right keeps the border visible. The clip lasts until the end of the function and so covers
    // the drawing below.
    Clip clip({frame.left, frame.top, frame.right - px(1), frame.bottom});
    layBlocks(example, {.visible = page.area}, frame.left, frame.top);
}

void paintCode(const PlPage& page, const std::wstring& code, RECT box) {
    if (!page.shows(box)) return;
    fillR(box, 12 * g_dpi, C.nav);
    strokeR(box, 12 * g_dpi, C.alt);
    // The text width has to be the same as in the measuring call of paintBothForms. Otherwise
    // lines would wrap differently and the box would have the wrong height.
    plDrawCode(code, box.left + px(FRAME_PAD), box.top + px(12), box.right - box.left - 2 * px(FRAME_PAD), true);
}

// Side by side if the page is wide, and if the blocks, which can't wrap, leave enough room for the code.
void paintBothForms(PlPage& page, const PlGuideItem& item) {
    const PlExample& example = plExample(item.code);
    const std::wstring code = W(item.code);
    // Set before the first measurement and cleared after the last drawing, so that both see the
    // settings of this example and not another list. A return added in between would leave the
    // pointer set for whatever is painted next.
    g_plSetsView = &example.settings;
    const int gap = px(COLUMN_GAP), right = page.x + page.w;
    // The blocks get half of the page, or more if they need it, up to three fifths. At scale 1 and
    // a page of 1000, half is 492. Blocks of 560 need 588 with padding, which is below 600, so the
    // code stands beside them with 396. Blocks of 580 need 608, and the code goes below.
    const int blocksW = std::max((page.w - gap) / 2, widthOf(example.handlers) + 2 * px(FRAME_PAD));
    const bool beside = page.w >= px(TWO_COLUMNS_FROM) && blocksW <= page.w * 3 / 5;

    // With draw off, layBlocks only measures. It is given 0 as its top, and since it returns a
    // height and not a position, the result can be added to page.y.
    RECT frame{page.x, page.y, beside ? page.x + blocksW : right, page.y + layBlocks(example, {.draw = false}, 0, 0)};
    // The bottom stays 0 for the moment, because the height of the code depends on how it wraps at
    // this width.
    RECT box{beside ? frame.right + gap : page.x, beside ? frame.top : frame.bottom + px(12), right, 0};
    box.bottom = box.top + plDrawCode(code, 0, 0, box.right - box.left - 2 * px(FRAME_PAD), false) + 2 * px(12);
    // Side by side, both boxes take the height of the taller one so that their lower edges line
    // up.
    if (beside) frame.bottom = box.bottom = std::max(frame.bottom, box.bottom);
    paintBlocks(page, example, frame);
    paintCode(page, code, box);
    g_plSetsView = nullptr;
    page.y = box.bottom + px(10);
}

} // namespace

// Without an open plugin the example becomes a new draft and needs no fitting. With one, nothing
// in the plugin's settings or handlers is added to until both limits have been asked, so an
// example is never added by half. An example that didn't compile does nothing.
void plAddExample(const char* code) {
    const PlExample& written = plExample(code);
    if (!written.ok) return;
    if (!g_ped.open) {
        plOpenDraft({.name = "My plugin", .code = plCodeJsonOf(written.settings, written.handlers)});
        return;
    }
    // Text typed in code mode may be newer than the compiled settings and handlers in g_ped. They
    // are brought up to date first, since the fitting below compares names with them.
    plCodeChanged();
    // The example is passed by value, so the renaming works on a copy and the cached one keeps the
    // names shown in the guide.
    const PlExample example = fittedToPlugin(written);
    if (!plRoomForEvents(int(example.handlers.size()))) return;
    // Asked after the fitting, so only settings that are really new count. An example that shares
    // all of its settings with the plugin doesn't ask at all.
    if (!example.settings.empty() && !plRoomForSettings(int(example.settings.size()))) return;
    g_ped.tab = PL_TAB_BUILD;
    const PlDeclared declared(g_ped.settings); // the example may use some of them
    if (g_ped.codeMode) plCodeAppend(plToText(example.settings, example.handlers));
    else addAsBlocks(example);
    toast(L"Added to your plugin", L"Change it as you like.", GREEN, Ic::Check, 2200);
}

void plGuideParagraph(PlPage& page, const wchar_t* text, float gap) {
    constexpr int LONGEST_LINE = 860;
    if (!*text) return;
    // The lower bound of 10 keeps the width positive in a very narrow page. The height is measured
    // even for text out of view, because everything below depends on it.
    const int width = std::clamp(page.w, 10, px(LONGEST_LINE)), height = measureTextH(text, F[FONT_SMALL], width);
    const RECT r{page.x, page.y, page.x + width, page.y + height + px(2)};
    if (page.shows(r)) txt(text, r, F[FONT_SMALL], C.textDim, DT_WORDBREAK);
    page.y += height + px(gap);
}

void plGuideItem(PlPage& page, const PlGuideItem& item) {
    // The row is taken before the visibility test, here and for the buttons below. Skipping it for
    // hidden titles would change the length of the page while it scrolls.
    if (RECT title = page.row(24, 4); page.shows(title)) txt(item.title, title, F[FONT_BODY_STRONG], C.text);
    plGuideParagraph(page, item.text, 10);
    paintBothForms(page, item);
    const RECT row = page.row(32, 22);
    if (!page.shows(row)) return;
    // The click comes after painting has ended, so the action keeps its own copy of the code
    // pointer. A reference to item could be gone by then, because a search paints items from a
    // temporary list.
    button(
        {row.left, row.top, row.left + px(210), row.bottom},
        g_ped.open ? L"Add to my plugin" : L"Start a plugin from this", BtnKind::Neutral,
        [code = item.code] { plAddExample(code); }, Ic::Plus);
    button(
        {row.left + px(218), row.top, row.left + px(348), row.bottom}, L"Copy code", BtnKind::Subtle,
        [code = item.code] { plCopyCode(W(code)); }, Ic::Copy);
}
