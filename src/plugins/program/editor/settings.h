// The settings of the plugin being edited: finding them, naming them in blocks, adding one.
// Called by new blocks, block sentences, the Details tab, the setting picker, pasting. UI thread only.
// Each setting has a label box and a hint box on the Details tab, which must be kept in step with it.
#pragma once
#include "plugins/program/model/document.h"

std::string plFirstSet(const std::string& type); // the key of the first setting of that type; empty if there is none

extern const std::vector<PlSet>* g_plSetsView; // the settings of the guide's example that is being drawn, or null

// These two look into g_plSetsView when it is set.
std::wstring plSetLabel(const std::string& key); // "(pick a setting)" for an empty key, "(key?)" for an unknown one
bool plSetIsList(const std::string& key);        // true for a role list

// Returns a setting with the usual label of its type, and a key ("channel1", "list2") that this plugin has never had:
// servers keep the value of a setting under its key, even when the setting is gone.
PlSet plNewSetting(const std::string& type);

// Appends the setting and fills its boxes, without plChanged() or a notice. False if the plugin is full or has the key.
bool plAddSetting(const PlSet& setting);

void plNotifySettingAdded(); // shows a notice that a setting was added automatically

void plLoadSettingBoxes(); // fills the boxes of all settings
void plLoadDetailBoxes();  // the same, and those of name and description
