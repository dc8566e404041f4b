// The rows in which a block is edited: boxes, choices, chips and explanations.
// The forms of the blocks are lists of these; the inspector paints the selected block's. UI thread only.
// Rows only read the block. Typed text is stored before they are made (typing.h); clicks change it through PlBlockRef.
#pragma once
#include <functional>
#include <span>

#include "plugins/canvas/paths.h"
#include "plugins/maker/page.h"

// The selected block, for a callback that runs later.
class PlBlockRef {
public:
    PlBlockRef();

    PlNode* find() const; // null if it no longer exists, or another kind of block is in its place
    void edit(const std::function<void(PlNode&)>& change) const; // then calls plChanged(); does nothing if it is gone
    void set(const std::string& key, const std::string& value) const;

    PlPath path;

private:
    std::string kind;
    int plugin; // g_plResets at that time
};

struct PlRow {
    std::function<void(PlPage&, const PlNode&)> paint;
    std::vector<int> boxes = {}; // slots of its text boxes
};
using PlForm = std::vector<PlRow>;

PlForm plFormOf(const PlNode& block); // all rows for this block as it is now

struct PlOption {
    const char* value;
    const wchar_t* label;
};
using PlOptions = std::span<const PlOption>; // a constant table

// Which of the plugin's settings can be chosen for an operand.
struct PlPick {
    std::string type;
    bool withLists = false;           // role lists as well
    const wchar_t* builtIn = nullptr; // label of a first choice that is not a setting
    std::string builtInValue = {};
};

// `key` is the operand that the row edits.
PlRow plBoxRow(const PlNode& block, const std::wstring& label, const std::string& key, float height = 36);
PlRow plRangeRow(const PlNode& block); // "from" and "to", side by side
PlRow plChoiceRow(const std::wstring& label, const std::string& key, PlOptions options);
PlRow plSettingRow(const std::wstring& label, const std::string& key, PlPick pick);
PlRow plPresetRow(const std::string& key, PlOptions presets);
PlRow plNamesRow(const std::string& key, bool lists); // the variables, or lists, that the plugin has already
PlRow plEmojiRow();
PlRow plFunctionRow();
PlRow plConditionRow(const PlNode& block);
PlRow plOtherwiseRow();
PlRow plHintRow(const std::wstring& text); // close to the row above it

// Paints a select box for a setting's key. After a choice `operand` returns the text to change, or null if it is gone.
void plPickSetting(RECT box, const std::string& name, const std::string& value, const PlPick& pick,
                   std::function<std::string*()> operand);

struct PlChip {
    std::wstring label;
    bool marked;
    std::function<void()> click;
};
void plChips(PlPage& page, std::vector<PlChip> chips, bool oneLine = false); // otherwise in as many rows as needed
