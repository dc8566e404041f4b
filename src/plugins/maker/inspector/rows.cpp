/*
 * Makes the rows that forms consist of, and the callbacks through which a click changes the block.
 * A builder returns a paint function, which gets the page and the block later; rows with text
 * boxes also report the slots of their fields. Callbacks outlive the paint that made them, so they
 * hold a PlBlockRef taken from the selection at that time and look the block up again when they
 * run. Simple choices write through PlBlockRef::edit, which also reports the change, while setting
 * rows pass the picker a function that finds the value.
 */
#include "plugins/maker/inspector/rows.h"

#include "base/text.h"
#include "messages/composer/emojipanel.h"
#include "plugins/canvas/selection.h"
#include "plugins/canvas/state.h"
#include "plugins/maker/box.h"
#include "plugins/maker/panels.h"
#include "plugins/program/editor/blocks.h"
#include "plugins/program/editor/changes.h"
#include "plugins/program/editor/limits.h"
#include "plugins/program/editor/operands.h"
#include "plugins/program/model/names.h"
#include "plugins/server/cards.h"
#include "ui/ink.h"
#include "ui/ui.h"

// ---- the block of a callback ----

PlBlockRef::PlBlockRef() : path(g_ped.selPath), plugin(g_plResets) {
    // Path and kind come from the selection at this moment, so a reference must be made while its
    // block is the selected one. The kind is kept because the path may lead to a different block
    // later.
    if (const PlNode* block = plAt(path)) kind = block->kind;
}

// Gives the block only if g_plResets hasn't changed, the path still leads somewhere and the block
// there has the remembered kind. Callers must expect null and shouldn't keep the pointer past
// their own edit.
PlNode* PlBlockRef::find() const {
    PlNode* block = plugin == g_plResets ? plAt(path) : nullptr;
    return block && block->kind == kind ? block : nullptr;
}

void PlBlockRef::edit(const std::function<void(PlNode&)>& change) const {
    PlNode* block = find();
    if (!block) return;
    // The change comes first, so that plChanged sees the finished block. If the block is gone,
    // neither happens.
    change(*block);
    plChanged();
}

void PlBlockRef::set(const std::string& key, const std::string& value) const {
    edit([&](PlNode& block) { block.args[key] = value; });
}

static std::function<void()> setter(const std::string& key, const std::string& value) {
    // The reference is made here, when the row is painted or its list opens, and not at the click.
    // The click therefore applies to the block that the row was showing.
    return [block = PlBlockRef(), key, value] { block.set(key, value); };
}

// ---- boxes and explanations ----

static int slotOf(const PlNode& block, const std::string& key) {
    // The key must be the key of one of the block's fields, as the search result is used directly.
    // A form may only ask for boxes that plFields gives for this block.
    std::vector<PlFld> fields = plFields(block);
    return std::ranges::find_if(fields, [&](const PlFld& field) { return key == field.key; })->fieldNo;
}

PlRow plBoxRow(const PlNode& block, const std::wstring& label, const std::string& key, float height) {
    // The slot is looked up once, while the form is built, and both the painting and the returned
    // list of slots use it.
    int slot = slotOf(block, key);
    auto paint = [=](PlPage& page, const PlNode&) {
        page.label(label);
        plField(slot, page.row(height, 10));
    };
    return {paint, {slot}};
}

PlRow plRangeRow(const PlNode& block) {
    int from = slotOf(block, "from"), to = slotOf(block, "to");
    auto paint = [=](PlPage& page, const PlNode&) {
        // Leaves px(30) between the two boxes for the arrow. With px leaving numbers as they are,
        // a page of 290 gives two columns of 130. The arrow is centred on the whole row, which
        // puts it in that gap.
        const int column = (page.w - px(30)) / 2;
        auto left = [&](RECT r) { return RECT{r.left, r.top, r.left + column, r.bottom}; };
        auto right = [&](RECT r) { return RECT{r.right - column, r.top, r.right, r.bottom}; };
        RECT labels = page.row(18, 3), boxes = page.row(36, 10);
        txt(L"From", left(labels), F[FONT_LABEL], C.textDim);
        txt(L"To", right(labels), F[FONT_LABEL], C.textDim);
        plField(from, left(boxes));
        txt(L"→", boxes, F[FONT_SMALL], C.textMuted, TEXT_CENTRE);
        plField(to, right(boxes));
    };
    return {paint, {from, to}};
}

PlRow plHintRow(const std::wstring& text) {
    return {[text](PlPage& page, const PlNode&) {
        // Takes back part of the space under the previous row, so the hint reads as belonging to
        // it. It should directly follow the row it explains.
        page.y -= px(3);
        page.explain(text);
    }};
}

// ---- select boxes ----

static void offerOptions(RECT box, const std::string& key, PlOptions options, int current) {
    std::vector<DdItem> rows;
    for (const PlOption& option : options) rows.push_back({.label = option.label, .action = setter(key, option.value)});
    openDropdown(std::move(rows), box, box.right - box.left, options.size() > 9, current);
}

PlRow plChoiceRow(const std::wstring& label, const std::string& key, PlOptions options) {
    return {[=](PlPage& page, const PlNode& block) {
        auto found = std::ranges::find(options, gv(block, key), &PlOption::value);
        // A value that matches no option shows the first one, so `options` mustn't be empty and
        // its first entry should be the default. This only affects what is shown: the block keeps
        // its value until the user picks something.
        int current = found == options.end() ? 0 : int(found - options.begin());
        page.label(label);
        selectBox(page.row(36, 10), options[size_t(current)].label,
                  about(key, [=](const RECT& r) { offerOptions(r, key, options, current); }));
    }};
}

PlRow plSettingRow(const std::wstring& label, const std::string& key, PlPick pick) {
    return {[=](PlPage& page, const PlNode& block) {
        page.label(label);
        // The picker gets a function and not a pointer, because the block can be moved or deleted
        // while the list is open.
        plPickSetting(page.row(36, 10), key, gv(block, key), pick, [ref = PlBlockRef(), key] {
            PlNode* node = ref.find();
            return node ? &node->args[key] : nullptr;
        });
    }};
}

// ---- chips ----

void plChips(PlPage& page, std::vector<PlChip> chips, bool oneLine) {
    int x = page.x;
    // The first line is taken before any chip is placed, so even an empty list uses up a row.
    // plNamesRow returns early for that reason.
    RECT line = page.row(25, 5);
    for (PlChip& one : chips) {
        // Cut to the page's width, so a very long label still fits on a line of its own.
        int width = std::min(textSize(F[FONT_LABEL], one.label) + px(18), page.w);
        // With a line of 300, a gap of 4 and chips of 120, 100 and 90, the third would start at
        // 228 and end at 318, so it moves to the next line. With oneLine set, it and the chips
        // after it are left out.
        if (x + width > line.right) {
            if (oneLine) break;
            line = page.row(25, 5);
            x = page.x;
        }
        // Lines scrolled out of view aren't drawn, but their space is still counted, so the height
        // of the page doesn't depend on the scroll position.
        if (page.shows(line))
            chip({x, line.top, x + width, line.bottom}, one.label, one.marked, about(one.label, std::move(one.click)));
        x += width + px(4);
    }
    page.y += px(6);
}

PlRow plPresetRow(const std::string& key, PlOptions presets) {
    return {[=](PlPage& page, const PlNode& block) {
        std::vector<PlChip> chips;
        // Marks a preset only when the text in the box is exactly the same: "60" marks it, "60.0"
        // doesn't.
        for (auto [value, label] : presets) chips.push_back({label, gv(block, key) == value, setter(key, value)});
        page.y -= px(3);
        plChips(page, std::move(chips));
    }};
}

PlRow plNamesRow(const std::string& key, bool lists) {
    return {[=](PlPage& page, const PlNode& block) {
        std::vector<PlChip> chips;
        // The name already in the box is left out, since clicking it would change nothing.
        for (const std::string& name : plNamesInUse(lists))
            if (name != gv(block, key)) chips.push_back({W(name), false, setter(key, name)});
        // Has to come before page.y is moved, so that a form without names to offer shows no gap.
        if (chips.empty()) return;
        page.y -= px(3);
        plChips(page, std::move(chips), true);
    }};
}

static void paintEmojis(PlPage& page, const PlNode&) {
    static const char* const USUAL[] = {"👍", "❤️", "✅", "❌", "⭐", "🎉", "👀", "😂"};
    page.y -= px(3);
    const RECT line = page.row(30, 10);
    // The extra px(4) is there because the last emoji needs no gap after it. With px leaving
    // numbers as they are, a page of 280 gives 284 / 8 = 35, so eight boxes of 31 end at 276.
    // Wider pages stop at a pitch of 38.
    const int pitch = std::min(px(38), (page.w + px(4)) / int(std::size(USUAL)));
    RECT r{line.left, line.top, line.left + pitch - px(4), line.bottom};
    for (const char* emoji : USUAL) {
        fillR(r, 8 * g_dpi, mix(C.nav, navHovered(), hovT(r)));
        drawEmoji(emoji, (r.left + r.right - px(20)) / 2, r.top + px(5), px(20));
        hit(r, about(emoji, setter("emoji", emoji)));
        OffsetRect(&r, pitch, 0);
    }
}

PlRow plEmojiRow() { return {paintEmojis}; }

// ---- "Run a function" ----

static void newFunctionFor(const PlBlockRef& call) {
    // Checked before anything is made, so a block that is gone or a full plugin gets no new
    // function.
    if (!call.find() || !plRoomForEvents()) return;
    PlNode function = plNew("on:function", "");
    // The name must be read before the next line moves the function away. The new event goes after
    // the last one, so the indexes of the others stay the same.
    call.set("name", gv(function, "name"));
    plInsertAt({.index = int(g_ped.handlers.size()), .topLevel = true, .valid = true}, std::move(function));
}

static void offerFunctions(const RECT& box) {
    std::vector<DdItem> rows;
    for (const std::string& name : plFunctions(g_ped.handlers))
        rows.push_back({.label = W(name), .icon = Ic::Bot, .action = setter("name", name)});
    rows.push_back(
        {.label = L"New function…", .icon = Ic::Plus, .action = [call = PlBlockRef()] { newFunctionFor(call); }});
    openDropdown(std::move(rows), box, box.right - box.left, false, -1);
}

// Returns the index of the last function with this name, or -1.
static int functionNamed(const std::string& name) {
    auto is = [&](const PlNode& entry) { return gv(entry, "on") == "function" && gv(entry, "name") == name; };
    // Searches from the end and turns the reverse position into an index. Of three events, a match
    // on the last gives 3 - 1 = 2; no match gives 0 - 1 = -1.
    return int(g_ped.handlers.rend() - std::find_if(g_ped.handlers.rbegin(), g_ped.handlers.rend(), is)) - 1;
}

static void paintFunction(PlPage& page, const PlNode& call) {
    const std::string name = gv(call, "name");
    page.label(L"Function");
    RECT box = page.row(36, 10);
    selectBox(box, name.empty() ? L"Pick a function" : W(name), offerFunctions);
    // The button appears only if the function exists, so a call to a deleted or renamed one has
    // nowhere to jump. An event's path is just its index.
    if (int top = functionNamed(name); top >= 0)
        button(
            page.row(32, 10), L"Go to the function", BtnKind::Subtle, [top] { plSelect({top}); }, Ic::ChevronRight);
}

PlRow plFunctionRow() { return {paintFunction}; }

// ---- the empty "Otherwise" part of an If ----

static void showOtherwise(const PlBlockRef& ref, bool show) {
    // The selection changes inside the edit, so it stays put if the block is gone. Adding the part
    // selects it, ready for new blocks; removing it selects the If again.
    ref.edit([&](PlNode& block) {
        if (show) block.args["els"] = "1";
        else block.args.erase("els");
        plSelect(ref.path, show);
    });
}

static void paintOtherwise(PlPage& page, const PlNode& block) {
    // "els" only keeps an empty part visible. Once the part holds blocks there is no button, so
    // this row can't remove them.
    if (!block.elseBody.empty()) return;
    const bool shown = gv(block, "els") == "1";
    button(page.row(32, 10), shown ? L"Remove the empty \"Otherwise\" part" : L"Add an \"Otherwise\" part",
           BtnKind::Subtle, about(shown, [ref = PlBlockRef(), shown] { showOtherwise(ref, !shown); }),
           shown ? Ic::X : Ic::Plus);
}

PlRow plOtherwiseRow() { return {paintOtherwise}; }
