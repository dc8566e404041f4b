// The select box in which the user chooses one of the plugin's settings for a block, or adds a new one.
#include "base/text.h"
#include "plugins/canvas/state.h"
#include "plugins/maker/inspector/rows.h"
#include "plugins/program/editor/changes.h"
#include "plugins/program/editor/limits.h"
#include "plugins/program/editor/settings.h"
#include "ui/ui.h"

namespace {

constexpr int LIST_W = 360; // at least: a list as narrow as the panel would show only eight letters of a label

using Operand = std::function<std::string*()>;

// Asks for the value's address at the moment of the click. The list may have been open while the
// block went away; the operand then gives null, and nothing is written or reported as a change.
void choose(const Operand& operand, const std::string& key) {
    std::string* value = operand();
    if (!value) return;
    *value = key;
    plChanged();
}

void chooseNew(const Operand& operand, const std::string& type, bool notify) {
    // Both checks come before the setting is made, so a vanished block or a full plugin doesn't
    // leave behind a setting that no block uses.
    if (!operand() || !plRoomForSettings()) return;
    const PlSet setting = plNewSetting(type);
    plAddSetting(setting);
    // choose() fetches the address again instead of reusing one from before the setting was added.
    choose(operand, setting.key);
    if (notify) plNotifySettingAdded();
}

DdItem settingItem(const PlSet& setting, const Operand& operand) {
    // The action copies the key, as the entry in g_ped.settings may have moved or gone before the
    // click.
    return {.label = W(setting.label),
            .right = setting.type == "roles" ? L"role list" : L"picked by the admin",
            .icon = setting.type == "channel" ? Ic::Hash : Ic::Tag,
            .action = [operand, key = setting.key] { choose(operand, key); }};
}

DdItem newItem(const std::string& type, const Operand& operand, bool notify) {
    return {.label = type == "channel" ? L"New channel setting…"
                     : type == "roles" ? L"New role list setting…"
                                       : L"New role setting…",
            .icon = Ic::Plus,
            .action = [=] { chooseNew(operand, type, notify); }};
}

// Lists the built-in choice, then the settings that fit, then the ways to add one. For type "role"
// with withLists, that means roles and role lists mixed in the order of the settings, followed by
// two "New" rows.
void offerSettings(RECT box, const PlPick& pick, const Operand& operand) {
    std::vector<DdItem> rows;
    if (pick.builtIn) rows.push_back({.label = pick.builtIn, .action = [=] { choose(operand, pick.builtInValue); }});
    for (const PlSet& setting : g_ped.settings)
        if (setting.type == pick.type || (pick.withLists && setting.type == "roles"))
            rows.push_back(settingItem(setting, operand));
    rows.push_back(newItem(pick.type, operand, true));
    if (pick.withLists) rows.push_back(newItem("roles", operand, false));
    // Widens the list to the left and keeps its right edge. With px leaving numbers as they are, a
    // box from 720 to 1000 gives a list from 640 to 1000; a box wider than 360 keeps its own
    // width.
    box.left = std::min<int>(box.left, box.right - px(LIST_W));
    openDropdown(std::move(rows), box, box.right - box.left, false, -1);
}

} // namespace

void plPickSetting(RECT box, const std::string& name, const std::string& value, const PlPick& pick, Operand operand) {
    // An empty value counts as the built-in choice only if there is one. Without it, plSetLabel
    // supplies the text for an empty value too.
    bool builtIn = pick.builtIn && (value.empty() || value == pick.builtInValue);
    selectBox(box, builtIn ? pick.builtIn : plSetLabel(value),
              about(name, [=](const RECT& r) { offerSettings(r, pick, operand); }));
}
