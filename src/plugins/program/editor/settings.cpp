/*
 * Looks up, creates and appends settings, and refills their boxes on the Details tab. Look-ups for
 * block sentences go through findSetting() and can be diverted to an example, while creating and
 * adding work on g_ped.settings. A new setting takes two steps: plNewSetting() picks a free key,
 * and plAddSetting() stores it and records the key as used.
 */
#include "plugins/program/editor/settings.h"

#include "base/text.h"
#include "plugins/canvas/state.h"
#include "plugins/maker/box.h"
#include "plugins/program/editor/limits.h"
#include "ui/fields.h"
#include "ui/theme.h"
#include "ui/toasts.h"

const std::vector<PlSet>* g_plSetsView = nullptr;

std::string plFirstSet(const std::string& type) {
    for (const PlSet& setting : g_ped.settings)
        if (setting.type == type) return setting.key;
    return "";
}

static const PlSet* findSetting(const std::string& key) {
    return plSettingOf(g_plSetsView ? *g_plSetsView : g_ped.settings, key);
}

std::wstring plSetLabel(const std::string& key) {
    if (key.empty()) return L"(pick a setting)";
    const PlSet* setting = findSetting(key);
    return W(setting ? setting->label : "(" + key + "?)");
}

bool plSetIsList(const std::string& key) {
    const PlSet* setting = findSetting(key);
    return setting && setting->type == "roles";
}

static const char* usualLabel(const std::string& type) {
    if (type == "channel") return "Channel";
    if (type == "roles") return "Roles to pick from";
    return type == "text" ? "Text" : "Role";
}

PlSet plNewSetting(const std::string& type) {
    std::string stem = type == "roles" ? "list" : type;
    // The "_" keeps version and number apart: without it, version 1 with number 11 and version 11
    // with number 1 would both end in "111". A second role list at version 3 becomes "list3_2".
    if (g_ped.version) stem += std::to_string(g_ped.version) + "_"; // differs from the keys of all earlier versions
    std::string key;
    // Does not reserve the key: two calls without plAddSetting() in between return the same one.
    for (int n = 1; key.empty() || plSettingOf(g_ped.settings, key) || g_ped.keysGiven.contains(key); n++)
        key = stem + std::to_string(n);
    return {key, type, usualLabel(type), ""};
}

bool plAddSetting(const PlSet& setting) {
    if (g_ped.settings.size() >= PL_MAX_SETTINGS || plSettingOf(g_ped.settings, setting.key)) return false;
    g_ped.settings.push_back(setting);
    g_ped.keysGiven.insert(setting.key);
    plLoadSettingBoxes();
    return true;
}

void plNotifySettingAdded() {
    toast(L"Setting added", L"Rename it on the Details & settings tab - that's what admins see.", C.textMuted, Ic::Info,
          3000);
}

void plLoadSettingBoxes() {
    // Runs over all boxes, not just the used ones, so that the text of a removed setting doesn't
    // stay behind.
    for (int i = 0; i < PL_MAX_SETTINGS; i++) {
        PlSet setting = i < (int)g_ped.settings.size() ? g_ped.settings[i] : PlSet{};
        plPutBox(FIELD_SETTING_LABEL + i, setting.label);
        plPutBox(FIELD_SETTING_HINT + i, setting.hint);
    }
}

void plLoadDetailBoxes() {
    plPutBox(FIELD_PLUGIN_NAME, g_ped.name);
    plPutBox(FIELD_PLUGIN_TEXT, g_ped.descr);
    plLoadSettingBoxes();
}
